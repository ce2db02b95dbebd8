#pragma once

#include <atomic>
#include <condition_variable>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

namespace iplug::igraphics {

// A few threads that help the UI thread with what can be cut into pieces. They start with the first piece of
// work and sleep between the frames. Most cores stay free: the sound needs them more. Where others keep the
// machine busy, a helper may be held up in the middle of its piece: then the UI thread works alone for a few
// frames.
class Crew {
 public:
  Crew();
  ~Crew();
  Crew(const Crew&) = delete;
  Crew& operator=(const Crew&) = delete;

  int Size() const { return mHelpers + 1; }  // with the caller
  // Calls work(0) to work(count - 1), several at a time and in any order, also on this thread. Returns when
  // all are done. When one of them throws, the others may be left out, and it is thrown here.
  void Do(int count, const std::function<void(int piece)>& work);

 private:
  static constexpr int kLeastAlone = 4, kMostAlone = 32;

  void StartHelpers();
  void Help();
  template <class F>
  void Try(F&& part);
  void NoteWait(double milliseconds);

  int mHelpers;
  std::vector<std::thread> mThreads;
  std::mutex mMutex;
  std::condition_variable mWorkCame, mHelpersLeft;
  const std::function<void(int)>* mWork = nullptr;  // null: nothing to do
  int mCount = 0, mHelping = 0;
  int mAlone = 0, mNextAlone = kLeastAlone;  // jobs without help, from now on and after the next wait
  std::atomic<int> mNext{0};
  bool mEnds = false;
  std::exception_ptr mProblem;  // of the work at hand
};

}  // namespace iplug::igraphics
