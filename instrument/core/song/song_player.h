#pragma once

#include <array>
#include <functional>
#include <optional>
#include <vector>

#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/performance/metronome.h"
#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/song/clip_mixer.h"
#include "instrument/core/song/mic_take.h"
#include "instrument/core/song/output_recorder.h"
#include "instrument/sequencer/transport.h"

// A song as the sound needs it. Made away from the state lock, then swapped in.
struct PlayedSong {
  struct Meter {
    int beats = 4, unit = 4;
  };

  PlayedSong() = default;
  PlayedSong(const velmora_seq::Project& project, ClipSamples& samples);

  velmora_seq::Plan plan;
  Meter meter;
  // Those that move something. Muted rows leave their knobs alone.
  std::array<std::vector<velmora_seq::AutomationEnvelope>, velmora_seq::kTracks> lanes;
  velmora_seq::TrackSwitches switches;  // the solo of the blocks' tracks is that of their parameter
  PlayedTracks tracks;
};

// The song in the road of the sound: its transport, its notes and the knobs that it moves.
// [with the state lock held]
class SongPlayer final : public ISequencerPart {
 public:
  // Moves a knob, from 0 to 1, and lets go of it when its lane is gone, or of all when the song stops. Then
  // what rings out sounds as it did, or a fade-out would end with a burst: `hear` brings the knobs to the
  // sound.
  struct Knobs {
    std::function<void(int param, double normalized)> turn;
    std::function<void(int param)> leave;
    std::function<void()> leaveAll, hear;
  };
  SongPlayer(AudioEngine& engine, MidiDispatch& keys, SequencerState& state, MicTake& mic, Knobs knobs);

  void Start(double beat);
  void Stop(double beat);
  // Somebody plays, whatever still rings out.
  void HearKnobs() {
    if (std::exchange(mRingsOut, false)) mKnobs.hear();
  }
  // Leaves what it replaces in its place.
  void Install(PlayedSong& song);
  void FollowAudioSolos();
  // Comes before the keys of the next slice: moves the knobs that the song moves, which may change how keys
  // are played, says where they lie in the song, and hands over its own notes.
  void PrepareKeys(int frames);
  // A slice ends there: the song goes elsewhere, or begins after a count-in.
  int FramesToJump() const;
  SongMoment Now() const;

  void Begin(const Slice& slice, SongClock& transport) override;
  bool IsAnyTrackSoloed() const override { return mSwitches.audioSoloed; }
  bool MixSidechain(const Slice& slice, double* left, double* right) override;
  void MixTracks(const Slice& slice) override;
  void MixMetronome(const Slice& slice) override;
  void Record(const Slice& slice) override;

  velmora_seq::Transport transport;
  ClipMixer clips;
  MetronomeEngine metronome;
  PlayedSong::Meter meter;
  std::shared_ptr<OutputRecording> recording;  // to be swapped; null for none
  bool offline = false;                        // somebody renders: nobody plays or listens
  int inputDelay = 0;                          // of the device, in frames

 private:
  void FollowSwitches();
  MetronomeEngine::Song MetronomeSong() const;
  bool HasLane(int target) const;
  void PlayAutomation();
  void PlayLane(int track, const velmora_seq::AutomationEnvelope& lane, float beat);
  std::optional<Wheels::Whose> RecordedWheels() const;
  double MixTrack(int track, double* left, double* right);

  AudioEngine& mEngine;
  MidiDispatch& mKeys;
  SequencerState& mState;
  MicTake& mMic;
  const Knobs mKnobs;
  std::array<std::vector<velmora_seq::AutomationEnvelope>, velmora_seq::kTracks> mLanes;
  velmora_seq::TrackSwitches mSwitches;
  Wheels::Lines mWheels;       // as the song has them now
  double mElapsed = 0;         // of the transport, at the first frame
  double mSeconds = 0;         // that were played
  bool mRestartsArps = false;  // with the next slice
  bool mRingsOut = false;      // with the knobs as the song has left them
  ClipMixer::Run mRun;         // where the song is in this slice
  std::array<double, AudioEngine::kMaxFrames> mBeats;
  std::array<std::array<double, AudioEngine::kMaxFrames>, 2> mAlone;  // the track that is mixed
};
