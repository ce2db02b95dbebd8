#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "instrument/media/picture_worker.h"

namespace editor {

// What the picture editor asks of the instrument. [UI thread]
class PictureServices {
 public:
  virtual ~PictureServices() = default;

  struct Target {
    std::string picture;
    std::optional<ImageSampleParameters> settings;  // of an earlier visit
    PictureTurn turn = kUpright;
  };
  virtual Target TargetOf(int block) = 0;  // what was to be opened for it last
  virtual double SampleRate() const = 0;

  virtual void Play(const std::vector<float>& samples, double sampleRate) = 0;
  virtual void Stop() = 0;
  virtual int PlayPlace() const = 0;  // in frames; -1 when nothing plays

  // Becomes a sample of its own that the block plays, as one undo step. It is written in the background.
  virtual void Import(int block, std::shared_ptr<const PictureWorker::Sound> sound) = 0;
  // Once that is over: what went wrong, empty for nothing. Before and afterwards there is no answer.
  virtual std::optional<std::string> Imported() = 0;
  virtual void StopImport() = 0;  // nothing of it stays
};

}  // namespace editor
