#pragma once

#include <array>
#include <memory>
#include <vector>

#include "instrument/core/song/clip_samples.h"
#include "instrument/effects/units/glide.h"
#include "instrument/sequencer/plan.h"

// An audio track as the sound needs it.
struct PlayedTrack {
  struct Clip {
    double start = 0, end = 0;  // beats
    double offset = 0;          // where in the sample it begins, in beats
    double rate = 1;            // sample time per time of the song
    bool resample = true, reverse = false;
    int item = 0;  // its place in the project
    std::shared_ptr<const ClipSample> sample;
    std::vector<velmora_seq::AudioCrossfade> fades;
  };
  std::vector<Clip> clips;     // by their start
  std::vector<double> latest;  // the latest end of the clips up to this one
  bool muted = false, soloed = false;
  double gain = 1;
  velmora_seq::AutomationEnvelope volume, pan;  // without points: none
};
using PlayedTracks = std::vector<PlayedTrack>;

// Asks for the files of all clips.
PlayedTracks MakePlayedTracks(const velmora_seq::Project& project, ClipSamples& samples);

// Plays the clips of the audio tracks. What is cut off in the middle of a sound fades in a few milliseconds,
// and so does the end of a clip that was cut out of its sample, or of a sample that breaks off; its beginning
// takes less than one. Where one clip goes on where another ended, nothing is heard. [audio thread]
class ClipMixer {
 public:
  // A stretch of the song in which the beats run on evenly.
  struct Run {
    bool playing = false;
    double beat = 0;  // of the first frame
    double beatsPerFrame = 0;
    double length = 0;  // of the song
    velmora_seq::BeatRange loop;
    int frames = 0;
    double sampleRate = 44100;
    bool soloed = false;  // only soloed tracks are heard
  };

  ClipMixer();

  // Leaves what it replaces in its place.
  void Install(PlayedTracks& tracks);
  PlayedTracks& Tracks() { return mTracks; }
  int Count() const { return static_cast<int>(mTracks.size()); }
  bool RingsOut() const { return !mVoices.empty(); }
  bool HasClips(int track) const { return track < Count() && !mTracks[track].clips.empty(); }

  // Adds the track's sound to the rows and gives its peak.
  double Mix(int track, const Run& run, double* left, double* right);

 private:
  static constexpr int kMostVoices = 512;
  static constexpr int kMostFrames = 1024;

  // A sample that sounds. It belongs to no clip, but to whichever goes on from where it is.
  struct Voice {
    int track = 0;
    bool resample = true;
    const ClipSample* sample = nullptr;
    velmora_seq::ClipSource source;
    double elapsed = 0, step = 1, start = 0, rate = 1;  // as in AudioTimeStretch
    double Position() const { return elapsed * rate + start; }
    int until = 0;     // the frame of this run up to which it has played
    int fadedIn = 0;   // frames since then, as far as they matter
    int fadeIn = 0;    // how many it takes
    int fadeOut = -1;  // frames left, once nobody goes on with it
    double gain = 1;   // at the last frame
    velmora_seq::AudioTimeStretch stretch;
  };

  using Gains = std::array<double, 2>;  // left and right
  struct Channel {
    Glide fader{1};
    Gains sides{1, 1};
  };

  static Gains Sides(const PlayedTrack& track, const Run& run, int frame);
  double AddRows(int track, const Run& run, double* left, double* right);
  static Voice VoiceOf(int track, const PlayedTrack::Clip& clip, const Run& run);
  void PlayClip(int track, const PlayedTrack::Clip& clip, const Run& run);
  static bool IsFollowed(const PlayedTrack& track, const PlayedTrack::Clip& clip, const Run& run);
  Voice* FindVoice(const Voice& wanted, int frame);
  static bool LeadsInto(const Voice& voice, const Voice& next);
  bool TakesOver(const Voice& wanted, int frame);
  bool BreaksOff(const Voice& voice, const PlayedTrack::Clip& clip, const Run& run) const;
  void Play(Voice& voice, int from, int to, const PlayedTrack::Clip* clip, bool closes, const Run& run);
  void FadeOut(Voice& voice, const Run& run);
  bool Sounds(int track) const;
  template <class F>
  void EndVoices(F&& ends);

  PlayedTracks mTracks;
  std::vector<Channel> mChannels;  // one for each track
  std::vector<Voice> mVoices;
  std::vector<float> mRows[2];
};
