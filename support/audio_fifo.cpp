/*
 * Moves tagged stereo frames through a ring whose counts aren't wrapped; a frame's place is its
 * count modulo the capacity. TryPush announces, stores the frames, then raises the written count.
 * PopAvailableInterleaved copies first and checks the announcement afterwards. Push, pop and Clear
 * reach the storage through a Visit, which Init waits for.
 */
#include "support/audio_fifo.h"

#include <algorithm>
#include <thread>

class AudioFIFO::Visit {
 public:
  explicit Visit(AudioFIFO& fifo) : mFifo(fifo) {
    mFifo.mVisitors.fetch_add(1);  // must be seen before the storage is looked at
    mStorage = mFifo.mOpen.load();
  }
  ~Visit() { mFifo.mVisitors.fetch_sub(1); }
  Visit(const Visit&) = delete;
  Visit& operator=(const Visit&) = delete;
  explicit operator bool() const { return mStorage != nullptr; }
  Storage* operator->() const { return mStorage; }

 private:
  AudioFIFO& mFifo;
  Storage* mStorage;
};

void AudioFIFO::Init(uint64_t capacity) {
  auto storage = capacity > 0 ? std::make_unique<Storage>(capacity) : nullptr;
  // Must come before the visitors are counted: a visit is either seen by the loop or finds null.
  // The old storage is freed on return, through the local pointer.
  mOpen.store(nullptr);
  while (mVisitors.load() > 0) std::this_thread::yield();
  mStorage.swap(storage);
  mOpen.store(mStorage.get());
}

void AudioFIFO::Clear() {
  const Visit storage(*this);
  if (storage) storage->forgotten.store(storage->written.load());
}

template <class T>
bool AudioFIFO::TryPush(const T* left, const T* right, uint64_t frames, float startTag, float endTag,
                        bool ramp) {
  const Visit storage(*this);
  if (!storage) return false;
  const auto isValid = [](float tag) { return tag >= 0 && tag <= 1; };
  const bool ramps = ramp && isValid(startTag) && isValid(endTag) && frames > 1;
  // From 0 to 1 over 5 frames the step is 0.25, so the last frame gets 1 exactly. A single frame
  // would divide by zero.
  const float step = ramps ? (endTag - startTag) / static_cast<float>(frames - 1) : 0;
  const float first = ramps || !isValid(endTag) ? startTag : endTag;
  // Whoever sees one of the new samples also sees the announcement.
  constexpr auto release = std::memory_order_release;

  const uint64_t start = storage->written.load(std::memory_order_relaxed);
  storage->announced.store(start + frames, release);
  // Of 10 frames into a capacity of 8, the first 2 would be overwritten by the same push. They
  // still count, for the place and for the ramp.
  const uint64_t skipped = frames - std::min(frames, storage->capacity);
  uint64_t place = (start + skipped) % storage->capacity;
  for (uint64_t i = skipped; i < frames; ++i) {
    Frame& frame = storage->frames[place];
    const float l = left ? static_cast<float>(left[i]) : 0;
    frame.left.store(l, release);
    frame.right.store(right ? static_cast<float>(right[i]) : l, release);
    frame.tag.store(first + step * static_cast<float>(i), release);
    if (++place == storage->capacity) place = 0;
  }
  storage->written.store(start + frames, release);
  return true;
}

template bool AudioFIFO::TryPush(const float*, const float*, uint64_t, float, float, bool);
template bool AudioFIFO::TryPush(const double*, const double*, uint64_t, float, float, bool);

uint64_t AudioFIFO::PopAvailableInterleaved(std::vector<float>& samples, uint64_t maximum,
                                            std::vector<float>* tags) {
  samples.clear();
  if (tags) tags->clear();
  const Visit storage(*this);
  if (!storage) return 0;
  constexpr auto acquire = std::memory_order_acquire;
  const auto oldest = [&](uint64_t written) { return written - std::min(written, storage->capacity); };

  const uint64_t written = storage->written.load(acquire);
  const uint64_t start = std::max({storage->read, oldest(written), storage->forgotten.load()});
  // A Clear that comes after `written` was loaded can put start beyond it; the inner min then
  // gives 0 frames instead of an underflow.
  const uint64_t end = start + std::min(maximum, written - std::min(start, written));
  samples.reserve(2 * (end - start));
  for (uint64_t i = start; i < end; ++i) {
    const Frame& frame = storage->frames[i % storage->capacity];
    samples.push_back(frame.left.load(acquire));
    samples.push_back(frame.right.load(acquire));
    if (tags) tags->push_back(frame.tag.load(acquire));
  }
  storage->read = end;

  // With a capacity of 8, say frames 0 to 3 were copied and the writer has announced 10 by now:
  // frames below 2 may be overwritten, so 2 are dropped and 2 returned.
  const uint64_t intact = std::clamp(oldest(storage->announced.load(acquire)), start, end);
  const auto lost = static_cast<std::ptrdiff_t>(intact - start);
  samples.erase(samples.begin(), samples.begin() + 2 * lost);
  if (tags) tags->erase(tags->begin(), tags->begin() + lost);
  return end - intact;
}
