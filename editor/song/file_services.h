#pragma once

#include <functional>
#include <string>

#include "support/sample_library.h"

namespace editor {

// What files of the song ask of the instrument. What the instrument has too bears the name that it has there.
// [UI thread]
class FileServices {
 public:
  virtual ~FileServices() = default;

  // --- Sounds
  virtual SampleLibrary Samples() const = 0;
  struct Sound {
    std::string path, problem;
    double seconds = 0;
  };
  using Then = std::function<void(const Sound& sound)>;
  // Reads a file in the background. One from elsewhere gets a copy among the user's samples.
  virtual void FetchSound(const std::string& path, bool fromElsewhere, Then then) = 0;
  virtual void Follow() = 0;  // once a frame: this is where `then` runs

  // --- Renders
  virtual bool IsRenderRunning() const = 0;
  virtual float RenderProgress() const = 0;  // 0 to 1
  struct Rendered {
    bool isComplete = false;
    std::string problem;  // empty also when it was cancelled
    double level = 1;     // of a track that plays it as loud as the song
    double raised = 0;    // by so many decibels the file is louder
  };
  using Done = std::function<void(const Rendered& rendered)>;
  // A film is that of the video synth. What a track will play goes through "Master Vol" there.
  enum class RenderKind { kTrack, kFile, kFilm };
  // False when one runs already. `done` is called by Follow.
  virtual bool StartOfflineRender(double start, double end, const std::string& path, Done done,
                                  RenderKind kind) = 0;
  virtual void CancelOfflineRender() = 0;
  virtual std::string RenderFolder() const = 0;  // for those that become clips
};

}  // namespace editor
