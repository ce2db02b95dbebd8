#pragma once

#include <pulse/pulseaudio.h>

#include <functional>

// A connection to the PulseAudio server, or to PipeWire in its name. It runs only while somebody iterates it,
// so no call hangs with a server that does. One thread at a time.
class PulseClient {
 public:
  PulseClient();
  ~PulseClient();
  PulseClient(const PulseClient&) = delete;
  PulseClient& operator=(const PulseClient&) = delete;

  bool Connect();  // waits some seconds at most
  bool IsConnected() const;
  // Lets the connection work until this is true. False: it broke, or took too long.
  bool WaitUntil(const std::function<bool()>& done);
  void Iterate();  // does what there is to do, or waits for it
  void Wake();     // [any thread] ends that waiting

  pa_context* Context() const { return mContext; }

 private:
  pa_mainloop* mLoop;
  pa_context* mContext;
};
