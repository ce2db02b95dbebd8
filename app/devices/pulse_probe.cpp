/*
 * Makes a throwaway connection to the PulseAudio server to see whether it becomes ready, and tears
 * it down again whatever the outcome. The main loop is driven by hand in short steps, so a silent
 * server costs about three seconds instead of hanging the caller.
 */
#include "app/devices/pulse_probe.h"

#include <pulse/pulseaudio.h>

#include "support/steady_clock.h"

namespace {

constexpr double kPatience = 3.0;  // seconds
constexpr int kStep = 100000;      // microseconds

bool Connects(pa_mainloop* loop, pa_context* context) {
  const double end = SteadySeconds() + kPatience;
  if (pa_context_connect(context, nullptr, PA_CONTEXT_NOFLAGS, nullptr) < 0) return false;
  while (PA_CONTEXT_IS_GOOD(pa_context_get_state(context)) && SteadySeconds() < end) {
    if (pa_context_get_state(context) == PA_CONTEXT_READY) return true;
    if (pa_mainloop_prepare(loop, kStep) < 0 || pa_mainloop_poll(loop) < 0) return false;
    pa_mainloop_dispatch(loop);
  }
  return false;
}

}  // namespace

bool PulseAnswers() {
  pa_mainloop* loop = pa_mainloop_new();
  if (!loop) return false;
  pa_context* context = pa_context_new(pa_mainloop_get_api(loop), "Velmora");
  const bool answers = context && Connects(loop, context);
  if (context) {
    // Goes before the main loop, whose interface the context uses.
    pa_context_disconnect(context);
    pa_context_unref(context);
  }
  pa_mainloop_free(loop);
  return answers;
}
