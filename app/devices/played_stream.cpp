/*
 * Runs the instrument inside the driver's callback: a buffer is cleared, cut into pieces that fit,
 * given its input, rendered in doubles, limited, faded and written as floats. Connect prepares all
 * buffers before it opens the door with mClosed; Disconnect shuts it and waits for a call in
 * progress. After the buffer that fades out, mSilent keeps the instrument from being called again.
 */
#include "app/devices/played_stream.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

#include "app/devices/separate_input.h"
#include "framework/plugin/plugin.h"
#include "support/dsp/denormals.h"

using iplug::ERoute;

namespace {
// This is 100 dB below full scale.
constexpr double kAudible = 1e-5;
}

PlayedStream::PlayedStream(int inputChannels, int outputChannels)
    : mInputChannels(inputChannels), mOutputChannels(outputChannels) {}

void PlayedStream::Connect(iplug::Plugin& plug, int frames) {
  const auto prepare = [&](int channels, std::vector<std::vector<double>>& buffers,
                           std::vector<double*>& pointers) {
    // All memory is taken here, so that the audio thread finds its buffers ready. The pointers
    // stay valid until the next Connect.
    buffers.assign(channels, std::vector<double>(frames));
    pointers.clear();
    for (auto& buffer : buffers) pointers.push_back(buffer.data());
  };
  prepare(plug.NChannelsConnected(ERoute::kInput), mIn, mInPointers);
  prepare(plug.NChannelsConnected(ERoute::kOutput), mOut, mOutPointers);
  mNoInput.assign(mIn.size(), nullptr);
  mPlug = &plug;
  mFrames = frames;
  mLimiter.Reset(plug.SampleRate());
  mFadeIn = true;
  // Must come last: this atomic store hands the plain fields above to the audio thread.
  mClosed = false;
}

// The audio thread says that it is inside before it looks whether it may be; the others close the door before
// they look whether somebody is inside. So one of them always sees the other.
void PlayedStream::WaitUntilOutside() const {
  while (mInside) std::this_thread::sleep_for(std::chrono::microseconds(200));
}

void PlayedStream::Disconnect() {
  mClosed = true;
  WaitUntilOutside();
}

void PlayedStream::SetSeparateInput(std::shared_ptr<SeparateInput> input) {
  // The audio thread may still be reading from the old input, so mInput, which keeps that one
  // alive, is replaced only after the wait.
  mInputInUse = input.get();
  WaitUntilOutside();
  mInput = std::move(input);
}

void PlayedStream::OnAudio(const float* const* inputs, float* const* outputs, int frames) {
  for (int c = 0; c < mOutputChannels; ++c) std::fill_n(outputs[c], frames, 0.0f);
  mInside = true;
  if (mSilent) {
    mSilentFrames += frames;
  } else if (!mClosed) {
    const NoDenormals noDenormals;
    // Read once for the whole buffer: a request that arrives between two pieces waits for the next
    // buffer and gets a full ramp.
    const bool fadeOut = mFadeOut;
    // With mFrames at 512, a buffer of 700 is played as 512 and 188.
    for (int start = 0; start < frames; start += mFrames) {
      Play(inputs, outputs, start, std::min(mFrames, frames - start), frames, fadeOut);
    }
    mFadeIn = false;
    mSilent = fadeOut;
  }
  mInside = false;
  mFramesPlayed += frames;
}

void PlayedStream::Play(const float* const* inputs, float* const* outputs, int start, int frames,
                        int bufferFrames, bool fadeOut) {
  SeparateInput* const separate = mInputInUse;
  if (separate) {
    if (mPlug->TakeSettleInputs()) separate->Settle();
    separate->Read(mInPointers.data(), frames, mLatency.load(std::memory_order_relaxed));
    const double delay = separate->Delay() * mPlug->SampleRate();
    // A delay of 0.01 s at 48000 gives 480 frames; exactly 0 is passed on as -1.
    mPlug->SetInputDelay(delay == 0 ? -1 : std::max(0, static_cast<int>(std::lround(delay))));
  } else if (mInputChannels > 0) {
    // Instrument channels beyond those of the stream repeat its first one, so a mono input is
    // heard on both sides.
    for (size_t c = 0; c < mIn.size(); ++c)
      std::copy_n(inputs[c < static_cast<size_t>(mInputChannels) ? c : 0] + start, frames, mIn[c].data());
  }
  for (auto& out : mOut) std::fill_n(out.data(), frames, 0.0);

  // A microphone that is silent isn't the same as none.
  const bool hasInput = separate || mInputChannels > 0;
  mPlug->AppProcess(hasInput ? mInPointers.data() : mNoInput.data(), mOutPointers.data(), frames);

  const int channels = std::min(mOutputChannels, static_cast<int>(mOut.size()));
  double loudest = 0;
  for (int i = 0; i < frames; ++i) {
    // One gain for all channels of a frame keeps the balance between them.
    double peak = 0;
    for (int c = 0; c < channels; ++c) peak = std::max(peak, std::fabs(mOut[c][i]));
    loudest = std::max(loudest, peak);
    double gain = mLimiter.GainFor(peak);
    // Counted over the whole buffer, so the pieces join. With 256 frames the rise goes from 0 to
    // 255/256, and the fall from 255/256 to 0.
    if (mFadeIn) gain *= static_cast<double>(start + i) / bufferFrames;
    if (fadeOut) gain *= static_cast<double>(bufferFrames - 1 - start - i) / bufferFrames;
    for (int c = 0; c < channels; ++c) outputs[c][start + i] = static_cast<float>(mOut[c][i] * gain);
  }
  // mFramesPlayed grows only at the end of OnAudio, hence the offset within the buffer.
  if (loudest > kAudible) mLastHeard = mFramesPlayed + start + frames;
}
