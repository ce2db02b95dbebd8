#pragma once

#include <atomic>
#include <memory>
#include <utility>
#include <vector>

// An object that one thread replaces while the audio thread uses it. Nothing is changed once it is here, and
// the audio thread never frees what it lets go of.
template <class T>
class Handover {
 public:
  // [not the audio thread, one at a time]
  void Replace(std::shared_ptr<const T> value) {
    Keep(value);
    Put(std::move(value));
    FreeUnused();
  }
  // The same in two steps, for what has to change together with other things: first here...
  void Keep(std::shared_ptr<const T> value) {
    mKept.push_back(value);
    mNewest = std::move(value);
  }
  // ... then on the audio thread.
  void Put(std::shared_ptr<const T> value) {
    mCurrent.store(std::move(value));
    mGeneration.fetch_add(1);
  }
  // [as above] What the audio thread still held when it was replaced. For the idle tick.
  void FreeUnused() {
    std::erase_if(mKept, [](const auto& kept) { return kept.use_count() <= 1; });
  }
  // [any thread]
  std::shared_ptr<const T> Load() const { return mCurrent.load(); }
  int Generation() const { return mGeneration.load(); }
  // [not the audio thread] The last one kept, though it may still be on its way.
  const std::shared_ptr<const T>& Newest() const { return mNewest; }

 private:
  std::vector<std::shared_ptr<const T>> mKept;
  std::shared_ptr<const T> mNewest;
  std::atomic<std::shared_ptr<const T>> mCurrent;
  std::atomic<int> mGeneration{0};
};

// The audio thread's end: looks only when something has changed.
template <class T>
class Received {
 public:
  // True when there is a new object.
  bool Refresh(const Handover<T>& from) {
    if (from.Generation() == mGeneration) return false;
    mGeneration = from.Generation();
    mValue = from.Load();
    return true;
  }
  const T* Get() const { return mValue.get(); }
  const std::shared_ptr<const T>& Shared() const { return mValue; }

 private:
  std::shared_ptr<const T> mValue;
  int mGeneration = -1;
};
