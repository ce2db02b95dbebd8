/*
 * Implements the objects that the host hands to a plug-in: a stream, parameter changes, a handler
 * for edits and a run loop. A Face ties a constant table of functions to its object, and the
 * plug-in's calls go through that table to the methods. Counting references deletes nothing here,
 * since the test owns the objects and has to keep them as long as the plug-in may use them. The
 * loop has no thread: sockets and timers are served while RunUntil runs, on its caller's thread.
 */
#include "tests/vst3_host/objects.h"

#include <poll.h>

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace host {
namespace {

// A steady clock, so that setting the system's time doesn't disturb timers or deadlines.
int64_t Now() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

// The common end of the QueryInterface methods. An unknown id sets the target to null and counts
// no reference.
template <class Object>
v3_result Answer(Object& object, Face<Object>* face, void** target) {
  *target = face;
  if (!face) return V3_NO_INTERFACE;
  object.AddRef();
  return V3_OK;
}

// The functions of v3_funknown have to come first in a table, followed by those of the interface.
struct StreamTable : v3_funknown {
  v3_bstream stream;
};
struct HandlerTable : v3_funknown {
  v3_component_handler handler;
};
struct ProjectTable : v3_funknown {
  v3_component_handler2 project;
};

constexpr StreamTable kStream{
    {kUnknown<Stream>},
    {kCall<&Stream::Read>, kCall<&Stream::Write>, kCall<&Stream::Seek>, kCall<&Stream::Tell>}};
constexpr v3_param_value_queue_cpp kQueue{
    {kUnknown<Queue>},
    {kCall<&Queue::GetId>, kCall<&Queue::GetCount>, kCall<&Queue::GetPoint>, kCall<&Queue::AddPoint>}};
constexpr v3_param_changes_cpp kChanges{
    {kUnknown<Changes>}, {kCall<&Changes::GetCount>, kCall<&Changes::GetQueue>, kCall<&Changes::AddQueue>}};
constexpr HandlerTable kHandler{
    {kUnknown<Handler>},
    {kCall<&Handler::Begin>, kCall<&Handler::Perform>, kCall<&Handler::End>, kCall<&Handler::Restart>}};
constexpr ProjectTable kProject{
    {kUnknown<Handler>},
    {kCall<&Handler::SetDirty>, kCall<&Handler::OpenEditor>, kCall<&Handler::Group>, kCall<&Handler::Group>}};
constexpr v3_run_loop_cpp kLoop{
    {kUnknown<Loop>},
    {kCall<&Loop::AddSocket>, kCall<&Loop::RemoveSocket>, kCall<&Loop::AddTimer>, kCall<&Loop::RemoveTimer>}};

}  // namespace

// --- Stream

Stream::Stream(Bytes content) : bytes(std::move(content)), mFace{&kStream, this} {}

v3_result Stream::QueryInterface(const uint8_t* id, void** object) {
  return Answer(*this, IsOneOf(id, v3_funknown_iid, v3_bstream_iid) ? &mFace : nullptr, object);
}

constexpr int32_t kAtOnce = 777;

// Hands out at most 777 bytes, so the plug-in has to go on asking. A state of 2000 bytes comes as
// 777, 777 and 446, and then as 0 with V3_FALSE, which is how the end shows.
v3_result Stream::Read(void* buffer, int32_t size, int32_t* read) {
  *read = std::min({size, kAtOnce, static_cast<int32_t>(bytes.size() - mAt)});
  std::copy_n(bytes.data() + mAt, *read, static_cast<uint8_t*>(buffer));
  mAt += static_cast<size_t>(*read);
  return *read > 0 ? V3_OK : V3_FALSE;
}

// Takes at most 777 bytes and still answers V3_OK, so the caller has to look at written and send
// the rest. The bytes go to the end, wherever reading has come to.
v3_result Stream::Write(void* buffer, int32_t size, int32_t* written) {
  *written = std::min(size, kAtOnce);
  bytes.insert(bytes.end(), static_cast<uint8_t*>(buffer), static_cast<uint8_t*>(buffer) + *written);
  return V3_OK;
}

// --- Values

Queue::Queue(uint32_t id, std::vector<Point> values)
    : param(id), points(std::move(values)), mFace{&kQueue, this} {}

v3_result Queue::QueryInterface(const uint8_t* id, void** object) {
  return Answer(*this, IsOneOf(id, v3_funknown_iid, v3_param_value_queue_iid) ? &mFace : nullptr, object);
}

v3_result Queue::GetPoint(int32_t index, int32_t* frame, double* value) {
  if (index < 0 || index >= GetCount()) return V3_FALSE;
  std::tie(*frame, *value) = points[static_cast<size_t>(index)];
  return V3_OK;
}

// The queues are borrowed and have to live as long as this object.
Changes::Changes(std::vector<Queue*> all) : mQueues(std::move(all)), mFace{&kChanges, this} {}

v3_result Changes::QueryInterface(const uint8_t* id, void** object) {
  return Answer(*this, IsOneOf(id, v3_funknown_iid, v3_param_changes_iid) ? &mFace : nullptr, object);
}

// --- Edits

Handler::Handler() : mFace{&kHandler, this}, mProject{&kProject, this} {}

v3_result Handler::QueryInterface(const uint8_t* id, void** object) {
  return Answer(*this,
                IsOneOf(id, v3_funknown_iid, v3_component_handler_iid) ? &mFace
                : IsOneOf(id, v3_component_handler2_iid)               ? &mProject
                                                                       : nullptr,
                object);
}

v3_result Handler::Perform(uint32_t param, double value) {
  char text[64];
  std::snprintf(text, sizeof(text), "%u = %.2f", param, value);
  // Runs before the edit is written down, so whatever the plug-in says in reply stands before it
  // in the list.
  if (onEdit) onEdit(param, value);
  return Say(text);
}

// --- Loop

Loop::Loop() : mFace{&kLoop, this} {}

Loop::~Loop() {
  // Gives back the references to handlers that the plug-in hasn't removed.
  for (const auto& [handler, timer] : mTimers) v3_cpp_obj_unref(handler);
  for (const auto& [handler, socket] : mSockets) v3_cpp_obj_unref(handler);
}

v3_result Loop::QueryInterface(const uint8_t* id, void** object) {
  return Answer(*this, IsOneOf(id, v3_funknown_iid, v3_run_loop_iid) ? &mFace : nullptr, object);
}

v3_result Loop::AddSocket(v3_event_handler** handler, int socket) {
  v3_cpp_obj_ref(handler);
  mSockets[handler] = socket;
  return V3_OK;
}

v3_result Loop::RemoveSocket(v3_event_handler** handler) {
  if (mSockets.erase(handler) == 0) return V3_FALSE;
  v3_cpp_obj_unref(handler);
  return V3_OK;
}

v3_result Loop::AddTimer(v3_timer_handler** handler, uint64_t milliseconds) {
  v3_cpp_obj_ref(handler);
  // Due at once: the first call comes in the next round, not after a whole interval.
  mTimers[handler] = {static_cast<int64_t>(milliseconds), Now()};
  return V3_OK;
}

v3_result Loop::RemoveTimer(v3_timer_handler** handler) {
  if (mTimers.erase(handler) == 0) return V3_FALSE;
  v3_cpp_obj_unref(handler);
  return V3_OK;
}

// Asks the condition before the clock, so one that holds already gives true even with no time
// left.
bool Loop::RunUntil(const std::function<bool()>& holds, int milliseconds) {
  const int64_t end = Now() + milliseconds;
  while (!holds()) {
    if (Now() >= end) return false;
    // Works on copies, because a handler may add or remove others while it is called.
    std::vector<pollfd> sockets;
    std::vector<v3_event_handler**> handlers;
    for (const auto& [handler, socket] : mSockets) {
      sockets.push_back({socket, POLLIN, 0});
      handlers.push_back(handler);
    }
    // Waits 5 ms at most, so that timers and the condition get their turn. Without sockets it is
    // just a pause.
    poll(sockets.data(), sockets.size(), 5);
    for (size_t i = 0; i < sockets.size(); ++i) {
      // A handler called earlier in this round may have removed this one, whose pointer may then
      // be stale. Errors and hang-ups are passed on like data.
      if (sockets[i].revents && mSockets.count(handlers[i]))
        v3_cpp_obj(handlers[i])->on_fd_is_set(handlers[i], sockets[i].fd);
    }
    std::vector<v3_timer_handler**> due;
    for (auto& [handler, timer] : mTimers) {
      if (Now() < timer.next) continue;
      // Counted from now and not from when it was due, so a timer of 20 ms that comes 100 ms late
      // is called once and doesn't catch up.
      timer.next = Now() + timer.every;
      due.push_back(handler);
    }
    for (v3_timer_handler** handler : due) {
      if (mTimers.count(handler)) v3_cpp_obj(handler)->on_timer(handler);
    }
  }
  return true;
}

}  // namespace host
