/*
 * Wraps a PulseAudio main loop and one context on it. Answers are dispatched inside WaitUntil or
 * Iterate, so their callbacks run on whichever thread calls these, and nothing moves between
 * calls.
 */
#include "app/devices/pulse_client.h"

#include "support/steady_clock.h"

namespace {

constexpr double kPatience = 3.0;  // seconds
constexpr int kStep = 100000;      // microseconds

}  // namespace

PulseClient::PulseClient() : mLoop(pa_mainloop_new()) {
  mContext = pa_context_new(pa_mainloop_get_api(mLoop), "Velmora");
}

PulseClient::~PulseClient() {
  pa_context_disconnect(mContext);
  pa_context_unref(mContext);
  pa_mainloop_free(mLoop);
}

bool PulseClient::Connect() {
  return pa_context_connect(mContext, nullptr, PA_CONTEXT_NOFLAGS, nullptr) >= 0 &&
         WaitUntil([this] { return IsConnected(); });
}

bool PulseClient::IsConnected() const {
  return pa_context_get_state(mContext) == PA_CONTEXT_READY;
}

bool PulseClient::WaitUntil(const std::function<bool()>& done) {
  const double end = SteadySeconds() + kPatience;
  while (!done()) {
    // Each poll sleeps for a tenth of a second at most, so the deadline is checked even when the
    // server stays silent.
    if (!PA_CONTEXT_IS_GOOD(pa_context_get_state(mContext)) || SteadySeconds() > end) return false;
    if (pa_mainloop_prepare(mLoop, kStep) < 0 || pa_mainloop_poll(mLoop) < 0) return false;
    pa_mainloop_dispatch(mLoop);
  }
  return true;
}

void PulseClient::Iterate() {
  pa_mainloop_iterate(mLoop, 1, nullptr);
}

void PulseClient::Wake() {
  pa_mainloop_wakeup(mLoop);
}
