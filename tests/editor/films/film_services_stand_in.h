/*
 * Answers an instrument's interface from plain public fields, so that a test sets what its caller
 * will read and looks afterwards at what the caller did. Queries read the blocks, tracks, speeds
 * and rate, while commands leave their trace in fields such as edited, shown, edits and told. No
 * dialog opens: the question and its callback wait in a list until the test calls the callback
 * itself.
 */
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "editor/films/film_services.h"

namespace editor {

// An instrument that says what a test wants.
struct FilmServicesStandIn : FilmServices {
  struct Block {
    bool on = false;
    FilmFollower::Film film;
    double place = 0;
    PlayMode mode;
    std::string picture;
  };

  bool IsOn(int block) const override { return blocks[block].on; }
  bool PlaysSample(int) const override { return true; }
  // A block below zero means none and gets an empty film. IsOn, PlaceOf and ModeOf have no such
  // way out and need 0 to 7.
  FilmFollower::Film FilmOf(int block) const override {
    return block < 0 ? FilmFollower::Film{} : blocks[block].film;
  }
  double PlaceOf(int block) const override { return blocks[block].place; }
  PlayMode ModeOf(int block) const override { return blocks[block].mode; }
  Picture PictureOf(int block) const override { return {block < 0 ? "" : blocks[block].picture, ""}; }
  PictureLook LookOf(int) const override { return {}; }
  void EditPicture(int block) override { edited = block; }

  std::vector<Track> Tracks() const override { return tracks; }
  void ShowWaves(uint32_t newBlocks, uint32_t newTracks) override { shown = {newBlocks, newTracks}; }
  const VideoSynthWaves& Waves() const override { return *waves; }
  float SpeedOf(int source) const override { return speeds[source]; }
  void SetSpeed(int source, float speed) override {
    speeds[source] = speed;
    // Counts calls, so setting a source to the speed it already has is an edit as well.
    ++edits;
  }
  double SampleRate() const override { return rate; }
  int BufferFrames() const override { return 512; }

  // The assignment is also the answer, so a take begins whenever one is asked for.
  bool BeginTake(int) override { return isTaken = true; }
  void EndTake() override { isTaken = false; }
  void DrainTake(std::vector<float>& samples, std::vector<float>& places) override {
    // A vector that was moved from may hold anything, so both are cleared below. Without that a
    // second drain could hand out the same samples again.
    samples = std::move(heard);
    places = std::move(seen);
    heard.clear();
    seen.clear();
  }
  std::filesystem::path TakeFolder() const override { return folder; }
  void Tell(const std::string& text) override { told += text; }
  void Ask(const std::string& question, std::function<void(bool yes)> then) override {
    questions.push_back({question, std::move(then)});
  }
  void AskWhereToSave(const std::string& name, const std::string& ending,
                      std::function<void(const std::filesystem::path&)> then) override {
    // The name is kept as a dialog would offer it: "take" and "wav" become "take.wav".
    offers.push_back({name + "." + ending, std::move(then)});
  }

  std::array<Block, 8> blocks;
  std::vector<Track> tracks;
  std::pair<uint32_t, uint32_t> shown;
  std::unique_ptr<VideoSynthWaves> waves = std::make_unique<VideoSynthWaves>();
  // Filled in a lambda because an initializer of {1} would set the first speed and leave the other
  // 23 at 0.
  std::array<float, 24> speeds = [] {
    std::array<float, 24> all;
    all.fill(1);
    return all;
  }();
  // -1 says that no picture was sent to be edited, since 0 is a block.
  int edits = 0, edited = -1;
  std::vector<float> heard, seen;
  bool isTaken = false;
  double rate = 48000;
  std::filesystem::path folder;
  // Dialogs that are open.
  struct Question {
    std::string text;
    std::function<void(bool yes)> answer;
  };
  struct Offer {
    std::string name;
    std::function<void(const std::filesystem::path&)> answer;
  };
  std::vector<Question> questions;
  std::vector<Offer> offers;
  std::string told;
};

}  // namespace editor
