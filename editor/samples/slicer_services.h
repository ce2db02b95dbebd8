#pragma once

#include <memory>
#include <string>

#include "support/sample_buffer.h"

namespace editor {

// What the slicer asks of the instrument. [UI thread]
class SlicerServices {
 public:
  virtual ~SlicerServices() = default;

  // What is to be cut: the file that was brought, or else what the block plays.
  struct Source {
    std::string path;                           // empty for nothing
    double start = 0, end = 1;                  // of a film, the part that the block plays
    std::shared_ptr<const SampleBuffer> sound;  // only when there is no file any more
  };
  virtual Source SourceFor(int block) = 0;

  // --- Listening to a part of a sound, as fractions of it
  virtual void PlayPreview(std::shared_ptr<const SampleBuffer> sound, double start, double end) = 0;
  virtual void MovePreview(const SampleBuffer& sound, double start, double end) = 0;
  virtual void StopPreview() = 0;
  virtual int PreviewFrame() const = 0;  // -1: it is silent

  // --- Making a sample of a part, in the background. Its film is cut too.
  struct Slice {
    std::string path;
    std::shared_ptr<const SampleBuffer> sound;
    double start = 0, end = 1;
  };
  virtual void Make(int block, const Slice& slice) = 0;
  virtual void StopMaking() = 0;  // nothing of it stays
  struct Making {
    enum { kNothing, kRuns, kFailed, kDone } state = kNothing;
    float progress = 0;
    std::string error;  // for the user
  };
  virtual Making Now() = 0;
  virtual void FreeStopped() = 0;  // now and then: what was stopped ends a little later

  virtual void ShowFilmOf(int block) = 0;  // if it has one
};

}  // namespace editor
