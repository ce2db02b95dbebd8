/*
 * Keeps one decoded sample for each path and publishes its parts to other threads through atomic
 * flags. Find and MakeOctaves leave the decoding to the worker, while Get does it on the calling
 * thread; all three end in Decode, which loads a sample only once. Clear moves samples to
 * mCleared, where they wait until FreeUnused finds them without owners and holders.
 */
#include "instrument/core/song/clip_samples.h"

#include "support/sample_octaves.h"

namespace {
constexpr double kUsualRate = 48000;  // files of much higher ones are always played fast
}

std::shared_ptr<ClipSample> ClipSamples::Sample(const std::string& path, bool& isNew) {
  std::lock_guard lock(mMutex);
  std::shared_ptr<ClipSample>& sample = mSamples[path];
  isNew = !sample;
  if (isNew) sample = std::make_shared<ClipSample>();
  return sample;
}

std::shared_ptr<const ClipSample> ClipSamples::Find(const std::string& path) {
  bool isNew;
  auto sample = Sample(path, isNew);
  // The job shares ownership of the sample, so it can finish even if Clear drops the path
  // meanwhile.
  if (isNew) mWorker.Post([this, sample, path] { Decode(*sample, path); }, mStop.get_token());
  return sample;
}

void ClipSamples::MakeOctaves(const std::string& path) {
  bool isNew;
  const auto sample = Sample(path, isNew);
  if (sample->mWantsOctaves.exchange(true)) return;
  mWorker.Post(
      [this, sample, path] {
        Decode(*sample, path);
        AddOctaves(*sample);
      },
      mStop.get_token());
}

void ClipSamples::AddOctaves(ClipSample& sample) {
  std::lock_guard lock(sample.mMutex);
  if (!sample.mBuffer || sample.mHasOctaves) return;
  sample.mOctaves = ::MakeOctaves(*sample.mBuffer);
  sample.mHasOctaves.store(true, std::memory_order_release);
}

std::shared_ptr<const SampleBuffer> ClipSamples::Get(const std::string& path) {
  if (path.empty()) return {};
  bool isNew;
  const auto sample = Sample(path, isNew);
  Decode(*sample, path);
  if (sample->mWantsOctaves) AddOctaves(*sample);
  return sample->mBuffer;
}

void ClipSamples::Clear() {
  std::lock_guard lock(mMutex);
  for (auto& [path, sample] : mSamples) mCleared.push_back(std::move(sample));
  mSamples.clear();
}

void ClipSamples::FreeUnused() {
  std::lock_guard lock(mMutex);
  std::erase_if(mCleared, [](const auto& sample) {
    // The one reference left is that of mCleared itself. What sounds is counted in mHolders
    // instead.
    return sample.use_count() == 1 && sample->mHolders.load(std::memory_order_acquire) == 0;
  });
}

void ClipSamples::Decode(ClipSample& sample, const std::string& path) const {
  std::lock_guard lock(sample.mMutex);
  if (std::exchange(sample.mTried, true)) return;
  sample.mBuffer = mLoad(path);
  if (!sample.mBuffer || sample.mBuffer->frameCount <= 0) return;
  const SampleBuffer& buffer = *sample.mBuffer;
  sample.mSource = {.left = buffer.left.data(),
                    .right = buffer.right.empty() ? nullptr : buffer.right.data(),
                    .frames = buffer.frameCount,
                    .sampleRate = buffer.sampleRate};
  sample.mAttacks = velmora_seq::FindAttacks(sample.mSource);
  sample.mSource.attacks = sample.mAttacks;
  // The limit is 67200 Hz: a file of 96000 gets its octaves at once, one of 48000 only on request.
  if (buffer.sampleRate > 1.4 * kUsualRate) {
    sample.mOctaves = ::MakeOctaves(buffer);
    sample.mHasOctaves.store(true, std::memory_order_release);
  }
  // Set last, so that whoever sees it also sees the buffer, source and attacks written above.
  sample.mReady.store(true, std::memory_order_release);
}
