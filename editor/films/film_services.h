#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "instrument/media/film_follower.h"
#include "instrument/media/image_sample_parameters.h"
#include "instrument/media/pictures/picture.h"
#include "instrument/media/video_synth_waveform.h"

namespace editor {

// What the film panel asks of the instrument. [UI thread]
class FilmServices {
 public:
  virtual ~FilmServices() = default;

  // --- A block
  virtual bool IsOn(int block) const = 0;
  virtual bool PlaysSample(int block) const = 0;  // and not another wave
  // The film and the part of it that the block plays; without a path when it plays none.
  virtual FilmFollower::Film FilmOf(int block) const = 0;
  virtual double PlaceOf(int block) const = 0;  // of the film, 0 to 1 of that part, at rest too
  struct PlayMode {
    bool loops = false, pingPong = false, reverse = false;
    bool operator==(const PlayMode&) const = default;
  };
  virtual PlayMode ModeOf(int block) const = 0;

  // One picture looks different with each sample that was made from it.
  struct Picture {
    std::string path, sample;  // empty for none
    bool operator==(const Picture&) const = default;
  };
  virtual Picture PictureOf(int block) const = 0;
  struct PictureLook {
    ImageSampleParameters settings;
    PictureTurn turn = kUpright;
  };
  virtual PictureLook LookOf(int block) const = 0;  // reads a file
  virtual void EditPicture(int block) = 0;

  // --- All that sounds. Sources count from the blocks on to the audio tracks.
  struct Track {
    int index;
    std::string name;
    bool operator==(const Track&) const = default;
  };
  virtual std::vector<Track> Tracks() const = 0;
  virtual void ShowWaves(uint32_t blocks, uint32_t tracks) = 0;  // bit by bit; only these are written
  virtual const VideoSynthWaves& Waves() const = 0;
  virtual float SpeedOf(int source) const = 0;
  virtual void SetSpeed(int source, float speed) = 0;  // one undo step
  virtual double SampleRate() const = 0;
  virtual int BufferFrames() const = 0;

  // --- Takes: the output and the block's place in its film, as long as one is recorded.
  virtual bool BeginTake(int block) = 0;
  virtual void EndTake() = 0;
  // What has come since the last call, and before the rate that SampleRate gives now; a place of -1 stands
  // for rest.
  virtual void DrainTake(std::vector<float>& samples, std::vector<float>& places) = 0;
  virtual std::filesystem::path TakeFolder() const = 0;

  // --- Dialogs. They answer later, and never when the window closes before.
  virtual void Tell(const std::string& text) = 0;
  virtual void Ask(const std::string& question, std::function<void(bool yes)> then) = 0;
  // Gives the whole path with its ending, empty when the user doesn't want to.
  virtual void AskWhereToSave(const std::string& name, const std::string& ending,
                              std::function<void(const std::filesystem::path& target)> then) = 0;
};

}  // namespace editor
