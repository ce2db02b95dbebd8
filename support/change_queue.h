#pragma once

#include <atomic>
#include <memory>
#include <type_traits>
#include <utility>

// Changes on their way to the audio thread, which carries them out in their order. A change is a call that
// brings along all it needs, finished, and swaps it in; what it took out goes with it, and is freed later.
//
//   queue.Post([&engine, links = MakeLinks()]() mutable { std::swap(engine.links, links); });
class ChangeQueue {
 public:
  ChangeQueue() = default;
  ~ChangeQueue();
  ChangeQueue(const ChangeQueue&) = delete;
  ChangeQueue& operator=(const ChangeQueue&) = delete;

  template <class F>
  void Post(F&& change) {
    Push(mWaiting, new Call<std::decay_t<F>>(std::forward<F>(change)));
  }
  bool Waits() const { return mWaiting.load(std::memory_order_relaxed); }
  // [one thread at a time] Carries out what waits. A change that calls this goes on alone.
  void Run();
  // [not the audio thread] Frees what was carried out.
  void Free() { Delete(mDone.exchange(nullptr, std::memory_order_acquire)); }

 private:
  struct Change {
    virtual ~Change() = default;
    virtual void Run() = 0;
    Change* next = nullptr;
  };
  template <class F>
  struct Call final : Change {
    explicit Call(F&& f) : call(std::move(f)) {}
    explicit Call(const F& f) : call(f) {}
    void Run() override { call(); }
    F call;
  };
  static void Push(std::atomic<Change*>& list, Change* change);
  static void Delete(Change* list);

  std::atomic<Change*> mWaiting{nullptr}, mDone{nullptr};  // the newest first
  bool mRuns = false;
};
