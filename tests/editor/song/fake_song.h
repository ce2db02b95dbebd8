/*
 * Stands in for the instrument behind the song editor and keeps everything in public fields that a
 * test can set or read. The editor fetches the song with its generation, changes its copy and
 * hands it back with that generation, and the update is taken only if nothing has moved on in
 * between. Edits are kept as pairs of before and after for Undo. The transport doesn't run: a
 * scheduled jump waits in now until the test calls Jump.
 */
#pragma once

#include <string>
#include <vector>

#include "editor/song/song_services.h"
#include "instrument/sequencer/clips.h"
#include "instrument/sequencer/limits.h"

namespace editor {

// An instrument that only holds a song, and a transport that stands where it was put.
class FakeSong : public SongServices {
 public:
  explicit FakeSong(velmora_seq::Project project = {}) : song(std::move(project)) {}

  uint64_t EditGeneration() const override { return generation; }
  velmora_seq::Project GetMidiSequencerProject(uint64_t* known) const override {
    *known = generation;
    return song;
  }
  // Returns the new generation, or 0 for a refusal, which is no valid generation since counting
  // starts at 1. From generation 1 an update with base 1 returns 2; another one with base 1 is
  // then refused, as is a song that WhyUnfit objects to.
  uint64_t UpdateMidiSequencerProject(const velmora_seq::Project& project, uint64_t base) override {
    if (base != generation || !velmora_seq::WhyUnfit(project).empty()) return 0;
    song = project;
    ++installs;
    return ++generation;
  }
  // An edit that changed nothing leaves no step, so tests can count steps as real edits.
  void RecordMidiSequencerHistory(const velmora_seq::Project& before, const velmora_seq::Project& after,
                                  bool) override {
    if (!velmora_seq::Equal(before, after, false)) steps.push_back({before, after});
  }
  void FlushMidiSequencerHistory() override {}
  std::pair<int, int> GetMidiSeqTimeSignature() const override { return {song.meterNum, song.meterDen}; }
  double GetMidiSeqTempo() const override { return song.tempo; }
  void SetMidiSeqTempo(double bpm) override {
    Change([&](velmora_seq::Project& its) { SetTempo(its, bpm); });
  }
  void SetMidiSeqTimeSignature(int numerator, int denominator) override {
    song.meterNum = numerator;
    song.meterDen = denominator;
  }
  double Swing() const override { return swing; }
  velmora_seq::FileMusic& FromFiles() override { return files; }
  bool IsFactorySong() const override { return velmora_seq::Equal(song, factory, true); }
  void RecordCopyAction(const std::function<void()>& action) override { action(); }

  velmora_seq::BlockTies Ties() const override { return ties; }
  bool IsBlockModulator(int block) const override { return ties.feeds[block] != 0; }
  // With split at -1 no block matches and each one has the full range of keys.
  std::pair<int, int> KeysOf(int block) const override { return block == split ? splitKeys : keys; }
  int BlocksOn() const override { return on; }
  void SwitchBlocksOn(int blocks, bool) override { on |= blocks; }
  void SwitchBlocksOff(int blocks) override { on &= ~blocks; }
  int PlainBlocks() const override { return plain; }
  void ResetOSCParameters(int mask) override { wasReset |= mask; }
  std::optional<float> CarryLane(velmora_seq::AutomationEnvelope&, int, int) const override { return 0.5f; }
  void SetTrackFocus(int block) override { focus = block; }
  void ClearTrackFocus() override { focus = -1; }

  double TrackLevel(int row) const override { return levels[row]; }
  double DefaultTrackLevel(int) const override { return 0.5; }
  void SetTrackLevel(int row, double level) override { levels[row] = level; }
  // Begin and End have to pair up: openLevels is back at 0 when no level is being dragged.
  void BeginTrackLevel(int) override { ++openLevels; }
  void EndTrackLevel(int) override { --openLevels; }
  float Meter(int) const override { return 0.25f; }

  PlayMoment Now() const override { return now; }
  // The whole moment is replaced, so a waiting jump and play-once fall back to their defaults.
  void SetMidiSequencerTransport(bool play, double beat) override { now = {.playing = play, .beat = beat}; }
  // A new loop also drops a waiting jump and play-once.
  void SetMidiSequencerTransportLoop(double start, double end) override {
    loopStart = start;
    loopEnd = end;
    now.jump = -1;
    now.once = false;
  }
  // The beat stays where it is until Jump; the loop that comes with it is kept apart in
  // waitingStart and waitingEnd.
  void ScheduleMidiSequencerTransport(double beat, double, double start, double end) override {
    now.jump = beat;
    waitingStart = start;
    waitingEnd = end;
  }
  void ScheduleMidiSequencerTransportWithPlayOnce(double beat, double, double, double, double) override {
    now.jump = beat;
    now.once = true;
  }
  void CancelScheduledMidiSequencerTransport() override { now.jump = -1; }
  void SetMidiSequencerPlayOnce(bool on, double, double, double) override { now.once = on; }
  void SetMidiSequencerInputMask(int mask) override { inputMask = mask; }
  // A note-on counts up and any other message down, so 0 means that each note was released.
  void SendMidiSequencerEvent(int block, const iplug::IMidiMsg& msg, int) override {
    sounding += msg.IsNoteOn() ? 1 : -1;
    lastBlock = block;
  }

  std::shared_ptr<const SampleBuffer> SampleOf(const std::string&) override { return sample; }
  void SetAudioTrackVolume(int, float) override {}
  void SetAudioTrackItemOffset(int, int, float) override {}

  double Seconds() const override { return seconds; }
  void Tell(std::string_view problem) override { told = problem; }

  // The transport reaches the boundary that a jump waits for.
  void Jump() {
    // The beat is taken before the jump is cleared. With no jump waiting it would become -1.
    now.beat = now.jump;
    now.jump = -1;
  }
  // What somebody else does to the song.
  template <class F>
  void Change(F change) {
    // The generation moves on, so an update based on the song as it was before gets refused.
    change(song);
    ++generation;
  }
  // Needs at least one step. It brings back the song but not the blocks that are on, which tests
  // have to reset themselves.
  void Undo() {
    song = velmora_seq::RestoreEdit(song, steps.back().before);
    steps.pop_back();
    ++generation;
  }

  velmora_seq::Project song;
  velmora_seq::Project factory;  // as it came with the sound
  velmora_seq::FileMusic files;
  std::shared_ptr<const SampleBuffer> sample;  // of every audio clip, once it has been read
  uint64_t generation = 1;
  // Counts accepted updates; Change and Undo don't add to it.
  int installs = 0;
  std::vector<velmora_seq::ProjectEdit> steps;
  velmora_seq::BlockTies ties;
  int on = 1, plain = 0xFF;  // blocks, bit by bit
  PlayMoment now;
  double loopStart = 0, loopEnd = 0, waitingStart = 0, waitingEnd = 0;
  std::pair<int, int> keys{0, 127}, splitKeys;
  int split = -1;  // the block that has those
  double levels[9] = {};
  int openLevels = 0, wasReset = 0, focus = -1, inputMask = -1, sounding = 0, lastBlock = -1;
  double seconds = 100, swing = 0;
  std::string told;
};

}  // namespace editor
