/*
 * Moves each change from the waiting list through Run to the done list, which Free empties.
 * Changes still waiting at destruction are deleted without being run.
 */
#include "support/change_queue.h"

ChangeQueue::~ChangeQueue() {
  Delete(mWaiting);
  Free();
}

void ChangeQueue::Push(std::atomic<Change*>& list, Change* change) {
  change->next = list.load(std::memory_order_relaxed);
  // A failed exchange puts the current head into change->next, so the loop needs no body.
  while (!list.compare_exchange_weak(change->next, change, std::memory_order_release,
                                     std::memory_order_relaxed)) {
  }
}

void ChangeQueue::Delete(Change* list) {
  while (list) delete std::exchange(list, list->next);
}

void ChangeQueue::Run() {
  if (mRuns || !Waits()) return;
  mRuns = true;
  Change* newest = mWaiting.exchange(nullptr, std::memory_order_acquire);
  Change* oldest = nullptr;
  // Turns newest first into oldest first: C, B, A becomes A, B, C.
  while (newest) {
    Change* change = std::exchange(newest, newest->next);
    change->next = std::exchange(oldest, change);
  }
  while (oldest) {
    Change* change = std::exchange(oldest, oldest->next);
    change->Run();
    Push(mDone, change);
  }
  mRuns = false;
}
