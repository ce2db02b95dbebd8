#pragma once

namespace iplug {

// Place of a meter that no control shows: it keeps the calls of the audio road and sends nothing.
template <int MaxChannels = 2, int QueueSize = 64>
class IPeakAvgSender {
 public:
  void Reset(double sampleRate) {}
  void ProcessBlock(double** inputs, int nFrames, int ctrlTag, int nChans, int firstChan) {}
};

}  // namespace iplug
