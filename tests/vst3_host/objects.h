#pragma once

#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "framework/vst3/interface.h"

// What a host hands over with its calls.
namespace host {

using namespace iplug::vst3;
using Bytes = std::vector<uint8_t>;

// Counts how many references the plug-in holds. It belongs to the test all the same.
template <class Object>
class Counted {
 public:
  uint32_t AddRef() { return static_cast<uint32_t>(++references); }
  uint32_t Release() { return static_cast<uint32_t>(--references); }
  int references = 0;
};

// Gives and takes only a few bytes at a time, and knows no length.
class Stream : public Counted<Stream> {
 public:
  explicit Stream(Bytes content = {});
  v3_bstream** Get() { return reinterpret_cast<v3_bstream**>(&mFace); }
  Bytes bytes;

  v3_result QueryInterface(const uint8_t* id, void** object);
  v3_result Read(void* buffer, int32_t size, int32_t* read);
  v3_result Write(void* buffer, int32_t size, int32_t* written);
  v3_result Seek(int64_t, int32_t, int64_t*) { return V3_NOT_IMPLEMENTED; }
  v3_result Tell(int64_t*) { return V3_NOT_IMPLEMENTED; }

 private:
  Face<Stream> mFace;
  size_t mAt = 0;
};

// Values of one parameter within a buffer. It may well have none.
class Queue : public Counted<Queue> {
 public:
  using Point = std::pair<int, double>;
  Queue(uint32_t id, std::vector<Point> values);
  v3_param_value_queue** Get() { return reinterpret_cast<v3_param_value_queue**>(&mFace); }

  v3_result QueryInterface(const uint8_t* id, void** object);
  uint32_t GetId() { return param; }
  int32_t GetCount() { return static_cast<int32_t>(points.size()); }
  v3_result GetPoint(int32_t index, int32_t* frame, double* value);
  v3_result AddPoint(int32_t, double, int32_t*) { return V3_NOT_IMPLEMENTED; }

  const uint32_t param;
  const std::vector<Point> points;

 private:
  Face<Queue> mFace;
};

class Changes : public Counted<Changes> {
 public:
  explicit Changes(std::vector<Queue*> all);
  v3_param_changes** Get() { return reinterpret_cast<v3_param_changes**>(&mFace); }

  v3_result QueryInterface(const uint8_t* id, void** object);
  int32_t GetCount() { return static_cast<int32_t>(mQueues.size()); }
  v3_param_value_queue** GetQueue(int32_t index) { return mQueues[static_cast<size_t>(index)]->Get(); }
  v3_param_value_queue** AddQueue(uint32_t*, int32_t*) { return nullptr; }

 private:
  std::vector<Queue*> mQueues;
  Face<Changes> mFace;
};

// Writes down what the plug-in tells of its editor: "begin 0", "0 = 0.50", "end 0", "restart 8", "dirty".
class Handler : public Counted<Handler> {
 public:
  Handler();
  v3_component_handler** Get() { return reinterpret_cast<v3_component_handler**>(&mFace); }
  std::vector<std::string> Take() { return std::exchange(mSaid, {}); }
  // Called with every edited value: hosts send it back to the plug-in.
  std::function<void(uint32_t param, double value)> onEdit;

  v3_result QueryInterface(const uint8_t* id, void** object);
  v3_result Begin(uint32_t param) { return Say("begin " + std::to_string(param)); }
  v3_result Perform(uint32_t param, double value);
  v3_result End(uint32_t param) { return Say("end " + std::to_string(param)); }
  v3_result Restart(int32_t what) { return Say("restart " + std::to_string(what)); }
  v3_result SetDirty(v3_bool) { return Say("dirty"); }
  v3_result OpenEditor(const char*) { return V3_NOT_IMPLEMENTED; }
  v3_result Group() { return V3_NOT_IMPLEMENTED; }

 private:
  v3_result Say(const std::string& what) {
    mSaid.push_back(what);
    return V3_OK;
  }
  Face<Handler> mFace, mProject;
  std::vector<std::string> mSaid;
};

// The host's loop. The plug-in's own threads, if it had any, would not be missed.
class Loop : public Counted<Loop> {
 public:
  Loop();
  ~Loop();
  v3_run_loop** Get() { return reinterpret_cast<v3_run_loop**>(&mFace); }
  bool RunUntil(const std::function<bool()>& holds, int milliseconds = 120'000);  // false when it never does
  void Run(int milliseconds) {
    RunUntil([] { return false; }, milliseconds);
  }
  bool IsIdle() const { return mTimers.empty() && mSockets.empty(); }

  v3_result QueryInterface(const uint8_t* id, void** object);
  v3_result AddSocket(v3_event_handler** handler, int socket);
  v3_result RemoveSocket(v3_event_handler** handler);
  v3_result AddTimer(v3_timer_handler** handler, uint64_t milliseconds);
  v3_result RemoveTimer(v3_timer_handler** handler);

 private:
  struct Timer {
    int64_t every, next;
  };
  Face<Loop> mFace;
  std::map<v3_timer_handler**, Timer> mTimers;
  std::map<v3_event_handler**, int> mSockets;
};

}  // namespace host
