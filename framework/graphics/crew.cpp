/*
 * Shares the pieces of one job between the calling thread and sleeping helpers. Do publishes the
 * job under the mutex and wakes the helpers; all of them then draw piece numbers from the atomic
 * mNext until none are left. Do returns only when mHelping is back to 0, because the helpers work
 * through a pointer to the caller's function. How long that last wait took decides whether the
 * next jobs run without help.
 */
#include "framework/graphics/crew.h"

#include <algorithm>
#include <chrono>
#include <system_error>
#include <utility>

namespace iplug::igraphics {
namespace {

constexpr double kLongWait = 4;  // milliseconds

int HelpersFor(unsigned cores) {
  // Six cores give one helper. An unknown number of cores is reported as 0 and gives none.
  return cores >= 8 ? 2 : cores >= 4 ? 1 : 0;
}

}  // namespace

Crew::Crew() : mHelpers(HelpersFor(std::thread::hardware_concurrency())) {}

Crew::~Crew() {
  {
    // Under the lock, so that no helper can miss the change between its check and its sleep.
    const std::lock_guard lock(mMutex);
    mEnds = true;
  }
  mWorkCame.notify_all();
  for (std::thread& thread : mThreads) thread.join();
}

void Crew::NoteWait(double milliseconds) {
  if (milliseconds > kLongWait) {
    // Slow waits in a row cost 4, 16 and then 32 jobs alone; each short wait takes one off the
    // next penalty, down to 4.
    mAlone = mNextAlone;
    mNextAlone = std::min(4 * mNextAlone, kMostAlone);
  } else {
    mNextAlone = std::max(mNextAlone - 1, kLeastAlone);
  }
}

void Crew::StartHelpers() {
  try {
    while (static_cast<int>(mThreads.size()) < mHelpers) mThreads.emplace_back([this] { Help(); });
  } catch (const std::system_error&) {  // there are no more: it goes on with those that came
    mHelpers = static_cast<int>(mThreads.size());
  }
}

// No exception may end a helper, since the program would end with it, or leave while others still work.
template <class F>
void Crew::Try(F&& part) {
  try {
    part();
  } catch (...) {
    const std::lock_guard lock(mMutex);
    mProblem = std::current_exception();
  }
}

void Crew::Do(int count, const std::function<void(int piece)>& work) {
  if (mAlone == 0) StartHelpers();
  if (mHelpers == 0 || mAlone > 0) {
    mAlone = std::max(mAlone - 1, 0);
    for (int piece = 0; piece < count; ++piece) work(piece);
    return;
  }
  {
    const std::lock_guard lock(mMutex);
    mWork = &work;
    mCount = count;
    mNext = 0;
  }
  mWorkCame.notify_all();
  Try([&] {
    for (int piece = mNext++; piece < count; piece = mNext++) work(piece);
  });
  const auto start = std::chrono::steady_clock::now();
  std::unique_lock lock(mMutex);
  // Cleared before the wait, which releases the lock and could let a late helper in.
  mWork = nullptr;  // whoever wakes up only now has nothing to do
  mHelpersLeft.wait(lock, [this] { return mHelping == 0; });
  NoteWait(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
  // The exchange also empties mProblem, so the next job starts without it.
  if (mProblem) std::rethrow_exception(std::exchange(mProblem, nullptr));
}

void Crew::Help() {
  std::unique_lock lock(mMutex);
  while (true) {
    mWorkCame.wait(lock, [this] { return mEnds || (mWork && mNext < mCount); });
    if (mEnds) return;
    const std::function<void(int)>& work = *mWork;
    const int count = mCount;
    // Counted before the lock is released: from here on Do can't return, and `work` stays valid.
    ++mHelping;
    lock.unlock();
    Try([&] {
      for (int piece = mNext++; piece < count; piece = mNext++) work(piece);
    });
    lock.lock();
    if (--mHelping == 0) mHelpersLeft.notify_one();
  }
}

}  // namespace iplug::igraphics
