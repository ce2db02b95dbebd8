#pragma once

#include <gtest/gtest.h>

#include <cmath>

#include "instrument/core/editor_link.h"
#include "instrument/core/film_editor_link.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/saved_sound.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/numbers/param_ids.h"
#include "support/files.h"
#include "support/wav_writer.h"

// Reads all messages, and answers every dialog with the same path.
class EditorStandIn : public IEditorLink, public IFilmEditorLink {
 public:
  void RedrawAll() override {}
  void ReleasePressedKeys() override {}
  void ShowMessage(const std::string& caption, const std::string& text) override {
    messages += caption + ": " + text + "\n";
  }
  void AskWhereToSave(const std::string& name, const std::string& folder, const std::string& ending,
                      std::function<void(const std::string&)> then) override {
    asked = folder + "/" + name + "." + ending;
    then(answer);
  }
  double VideoSynthShape() const override { return 0; }

  std::string messages, asked, answer;
};

// An instrument with folders of its own, empty at first.
class PresetsTest : public ::testing::Test {
 protected:
  PresetsTest() {
    std::filesystem::remove_all(mBase);
    Restart();
  }
  ~PresetsTest() override { setenv("VELMORA_DATA_ROOT", mBase.c_str(), 1); }

  void Restart() {
    mVelmora = MakePlug({});
    mVelmora->SetEditorLink(&mEditor);
  }
  // As on a friend's machine. The folder of the first one is gone then.
  void MoveElsewhere() {
    mVelmora = nullptr;  // it may be saving its work there
    const std::filesystem::path other = mBase / "elsewhere";
    setenv("VELMORA_DATA_ROOT", other.c_str(), 1);
    std::filesystem::remove_all(mFolders.root);
    mFolders = DataFolders(other / "Velmora");
    Restart();
  }

  PresetManager& Presets() { return mVelmora->Presets(); }
  // What an import or export that has begun comes to.
  bool Done(bool hasBegun) { return Presets().GetTransfers().Finish().isDone && hasBegun; }
  size_t Arrived(bool hasBegun) { return hasBegun ? Presets().GetTransfers().Finish().presets.size() : 0; }
  std::string Messages() {
    for (int i = 0; i < 20; ++i) mVelmora->OnIdle();
    return std::exchange(mEditor.messages, {});
  }
  // The names of all files in and below a folder, sorted.
  static std::string FilesIn(const std::filesystem::path& folder) {
    std::set<std::string> names;
    if (std::filesystem::exists(folder)) {
      for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
        if (!entry.is_directory()) names.insert(entry.path().lexically_relative(folder));
      }
    }
    std::string text;
    for (const std::string& name : names) text += name + ", ";
    return text;
  }
  static void Put(const std::filesystem::path& file, const std::string& bytes = "x") {
    ASSERT_TRUE(WriteFile(file, bytes));
  }
  static std::string Get(const std::filesystem::path& file) {
    std::string bytes;
    EXPECT_TRUE(ReadFile(file, 1 << 28, bytes)) << file;
    return bytes;
  }
  static std::string PutTone(const std::filesystem::path& file, double hz) {
    std::vector<float> samples(24000);
    for (size_t i = 0; i < samples.size(); ++i)
      samples[i] = static_cast<float>(std::sin(hz * i * 6.283185 / 48000));
    EXPECT_TRUE(WriteWav(file, WavFormat::Pcm16, 1, 48000, samples.data(), samples.size()));
    return file;
  }
  // A sound that is easily told from others.
  void Tune(double hz) {
    mVelmora->SendParameterValueFromUI(GlobalParam::kTune,
                                       mVelmora->GetParam(GlobalParam::kTune)->ToNormalized(hz));
  }
  double Tuning() const { return mVelmora->GetParam(GlobalParam::kTune)->Value(); }

  const std::filesystem::path mBase = getenv("VELMORA_DATA_ROOT");
  DataFolders mFolders{mBase / "Velmora"};
  EditorStandIn mEditor;
  std::unique_ptr<Velmora> mVelmora;
};
