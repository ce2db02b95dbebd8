#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "tests/vst3_host/objects.h"

// A small host that has the habits of real ones.
namespace host {

// A plug-in's bundle, loaded into this process.
class Module {
 public:
  explicit Module(const std::string& bundle, v3_funknown** context = nullptr);
  ~Module();  // after all its instances
  Module(const Module&) = delete;
  Module& operator=(const Module&) = delete;

  v3_plugin_factory** Factory() const { return mFactory; }
  const std::string& Failure() const { return mFailure; }

 private:
  void* mLibrary = nullptr;
  v3_plugin_factory** mFactory = nullptr;
  std::string mFailure;
};

struct Sound {
  explicit Sound(size_t frames = 0) : left(frames), right(frames) {}
  std::vector<float> left, right;
  int Frames() const { return static_cast<int>(left.size()); }
  bool operator==(const Sound&) const = default;
};

// A parameter's line through the song. Its points count frames from the start of a sound.
struct Line {
  uint32_t param;
  std::vector<Queue::Point> points;
  double At(int frame) const;
};

struct Transport {
  bool plays = true;
  double tempo = 120;
};

class Instance {
 public:
  explicit Instance(const Module& module);
  ~Instance();
  Instance(const Instance&) = delete;
  Instance& operator=(const Instance&) = delete;

  void Start(double rate = 48000, int mostFrames = 1024, bool offline = false);
  void Stop();
  // Plays the sound through the plug-in, in the same memory, in buffers of this size.
  Sound Play(Sound sound, int buffer, const std::vector<Line>& lines = {});
  void GoTo(int64_t frame) { mPosition = frame; }  // of the song
  v3_result Process(v3_process_data& data) { return processor->process(processor.Get(), &data); }

  Bytes Save();
  bool Load(const Bytes& state);
  // As a host that tells the editor's side of a value.
  void Set(uint32_t param, double value) {
    controller->set_parameter_normalised(controller.Get(), param, value);
  }
  double Get(uint32_t param) { return controller->get_parameter_normalised(controller.Get(), param); }

  Transport transport;
  Handler handler;
  Ref<v3_component> component;
  Ref<v3_audio_processor> processor;
  Ref<v3_edit_controller> controller;

 private:
  double mRate = 48000;
  int64_t mPosition = 0;
};

// The plug-in's editor in a window of the host.
class Editor : public Counted<Editor> {
 public:
  Editor(Instance& instance, Loop& loop, bool offersLoop = true);
  ~Editor() { Close(); }
  bool IsOpen() const { return mIsOpen; }
  uint32_t Window() const { return mWindow; }
  int CountKeys();       // that the host has heard since the last call
  void DestroyWindow();  // before the plug-in hears of it
  void MoveToNewWindow();
  void Close();
  bool allowsSizes = true;
  std::function<void()> onSize;                            // in place of an answer
  std::function<v3_view_rect(v3_view_rect wanted)> gives;  // another size than was asked for
  bool answersLate = false;                                // only with Answer
  void Answer();
  // As a window that is never smaller than this. The host agrees to less, and comes back with the window's
  // size when it has laid that out. It takes a new least size only from an editor that can't be resized.
  std::optional<v3_view_rect> least;
  void LayOut();
  v3_view_rect size{};

  v3_result QueryInterface(const uint8_t* id, void** object);
  v3_result Resize(v3_plugin_view** view, v3_view_rect* wanted);

 private:
  void MakeWindow();

  Loop& mLoop;
  const bool mOffersLoop;
  Face<Editor> mFrame;
  v3_plugin_view** mView = nullptr;
  void* mDisplay = nullptr;
  uint32_t mWindow = 0;
  bool mIsOpen = false;
};

}  // namespace host
