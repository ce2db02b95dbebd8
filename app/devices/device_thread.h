#pragma once

#include <functional>
#include <memory>

// Does what may take long, one thing after another: listing, opening and closing devices. The UI thread
// starts the work and later runs what it gave back.
class DeviceThread {
 public:
  using Then = std::function<void()>;
  enum class Mode { kThread, kAtOnce };  // the second one for tests

  explicit DeviceThread(Mode mode);
  ~DeviceThread();  // doesn't wait for work that hangs: it must hold all that it uses

  // [UI thread] Only when idle.
  void Run(std::function<Then()> work);
  bool IsBusy() const;
  void Poll();  // runs what finished work gave back
  // True when nothing is left to do, what the work gave back included.
  bool WaitUntilIdle(double seconds);

 private:
  struct Shared;
  std::shared_ptr<Shared> mShared;
  const Mode mMode;
};
