/*
 * Makes takes, exports and song renders while another thread asks for sound, breaks in at a random
 * moment and checks what is left. A round begins one kind of work, plays random keys, causes one
 * trouble and then finishes: dialogs are answered until nothing is being made. Afterwards the
 * instrument must fall silent and the files on disk must be whole. Random choices come from one
 * seeded generator, though the timing of the threads still differs from run to run. The device
 * thread has to stop before the instrument goes and before the test itself asks for sound.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <random>
#include <thread>

#include "editor/films/film_tabs.h"
#include "editor/films/video_sample_overlay.h"
#include "editor/open_window.h"
#include "editor/song/midi_seq_overlay.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/song/offline_render.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/media/film_files.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/songs.h"
#include "support/files.h"
#include "support/temporary_folder.h"

namespace editor {
namespace {

using iplug::IMidiMsg;

constexpr int kFrames = 256;

// Asks for the sound on a thread of its own, as a device does, but faster: a take has something to show soon.
class Device {
 public:
  explicit Device(Velmora& velmora) : mThread([this, &velmora] { Run(velmora); }) {}
  ~Device() {
    mRuns = false;
    mThread.join();
  }

 private:
  void Run(Velmora& velmora) {
    std::vector<double> samples(4 * kFrames);
    double* in[] = {&samples[0], &samples[kFrames]};
    double* out[] = {&samples[2 * kFrames], &samples[3 * kFrames]};
    while (mRuns) {
      velmora.AppProcess(in, out, kFrames);
      // 256 frames last 5.3 ms at 48000, so with a pause of 0.6 ms they can be asked for several
      // times faster than they would be heard.
      std::this_thread::sleep_for(std::chrono::microseconds(600));
    }
  }
  // Declared before the thread, so the flag is set before Run() first reads it.
  std::atomic<bool> mRuns{true};
  std::thread mThread;
};

// Somebody makes films and breaks off what is being made, again and again.
class FilmHands : public testing::TestWithParam<int> {
 protected:
  enum Work { kTake, kExport, kSound, kSongFilm, kWorks };
  enum Trouble { kPreset, kDefaults, kUndo, kOtherBlock, kOtherFilm, kPanic, kClosedWindow, kTroubles };

  // The preset is saved after the film is loaded into block 0, so kPreset later loads a sound that
  // was made with a film. The device starts last: rate, block size and song are set while its
  // thread doesn't ask for sound yet.
  FilmHands() {
    Velmora& velmora = open->velmora;
    velmora.SetSampleRate(48000);
    velmora.SetBlockSize(kFrames);
    velmora.OnReset();
    velmora_seq::Project song;
    song.length = 2;
    song.loopEnd = 0.5f;  // and so long is each render
    song.tracks[0].items = {velmora_seq::MakeItem(0, 2, {velmora_seq::MakeNote(0, 1, 60)})};
    velmora.Song().UpdateMidiSequencerProject(song, 0);
    LoadFilm(0);
    EXPECT_TRUE(velmora.Presets().SavePreset("Film"));
    mPreset = velmora.Presets().GetCurrentPresetPath();
    mDevice = std::make_unique<Device>(velmora);
  }
  ~FilmHands() override { mDevice = nullptr; }

  // From 0 to n - 1; n must be above 0, since it divides.
  int Below(int n) { return static_cast<int>(mRandom() % static_cast<unsigned>(n)); }
  template <class T>
  T& Find() {
    for (int i = 0; i < open->Graphics().NControls(); ++i)
      if (auto* control = dynamic_cast<T*>(open->Graphics().GetControl(i))) return *control;
    throw std::runtime_error("there is no such control");
  }
  void Frame() {
    open->velmora.IdleTick();
    open->Window().Advance(1. / 60);
  }
  // Keys are struck and let go meanwhile.
  void Play(int milliseconds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
    while (std::chrono::steady_clock::now() < end) {
      const int key = 50 + Below(12);
      open->velmora.SendMidiMsgFromUI(Below(2) ? IMidiMsg::NoteOn(key, 100) : IMidiMsg::NoteOff(key));
      Frame();
      std::this_thread::sleep_for(std::chrono::milliseconds(Below(4)));
    }
  }

  void LoadFilm(int block) {
    open->velmora.Samples().LoadSampleFile(block, mFilm);
    open->velmora.SendParameterValueFromUI(BlockParamIndex(block, BlockParam::kWaveform), 1);
    open->velmora.SendParameterValueFromUI(BlockParamIndex(block, BlockParam::kOscOn), 1);
  }

  // --- What is made
  bool FilmSays(const char* hint) {
    const auto& panel = Find<VideoSampleOverlay>();
    const auto box = panel.GetRECT();
    return panel.HintAt(box.R - 98, box.T + 19).starts_with(hint);
  }
  void PressFilmButton() {
    const auto box = Find<VideoSampleOverlay>().GetRECT();
    open->Window().Click(box.R - 98, box.T + 19);
  }
  void BeginTake() {
    // The trouble of an earlier round may have taken the film or the waveform away, so both are
    // set up again before the take.
    if (!open->velmora.Samples().HasSampleVideo(0)) LoadFilm(0);
    open->velmora.SendParameterValueFromUI(BlockParamIndex(0, BlockParam::kWaveform), 1);
    Frame();
    open->Window().Click(Find<VideoWaveformTab>());
    ASSERT_TRUE(open->Until([this] { return FilmSays("Export:"); }));
    PressFilmButton();
    ASSERT_TRUE(FilmSays("Stop Recording"));
  }
  void BeginRender(bool film) {
    const std::string target = mTargets / (film ? "song.mp4" : "song.wav");
    // An older file already stands at the target, so a broken render can be told from a finished
    // one: the old bytes either stay or are replaced.
    ASSERT_TRUE(WriteFile(target, kOlder));
    open->Window().Click(*open->Graphics().GetControlWithTag(Tag::kSong));
    Frame();
    const auto& box = Find<MidiSeqOverlay>().Tools().places.Of(SongButton::kRender);
    open->Window().Click(box.MidX(), box.MidY());
    open->Choose(film ? "AV Render to File" : "Render to File");
    ASSERT_TRUE(open->Until([this] { return open->Graphics().IsDialogOpen(); }));
    open->Graphics().AnswerDialog(target);
    if (open->Graphics().IsDialogOpen()) open->Graphics().AnswerDialog("Replace");
    // A render of half a second may be over before it is seen running; then the changed file shows
    // that it took place.
    ASSERT_TRUE(open->Until([&] { return IsRendering() || !IsOlder(target); }));
  }
  void Begin(Work work) {
    switch (work) {
      case kTake:
        return BeginTake();
      case kExport:
        // An export begins as a take; the second press of the button ends it and leaves its film
        // to be written.
        BeginTake();
        Play(10 + Below(100));
        PressFilmButton();
        ASSERT_TRUE(FilmSays("Export:"));
        return;
      default:
        BeginRender(work == kSongFilm);
    }
  }
  bool IsRendering() {
    const OfflineRender* render = open->velmora.GetOfflineRender();
    return render && render->IsRunning();
  }
  bool IsMaking() { return IsRendering() || HasTake(); }
  // Whose film isn't whole yet.
  bool HasTake() {
    std::error_code error;
    // Without a Temp folder the iterator equals the end, so there is no take. Names that start
    // with a dot count as unfinished films.
    const std::filesystem::directory_iterator files(open->velmora.mFolders->root / "Temp", error);
    return std::any_of(begin(files), end(files),
                       [](const auto& file) { return file.path().filename().string().starts_with('.'); });
  }

  // --- What comes between
  void Break(Trouble trouble) {
    Velmora& velmora = open->velmora;
    switch (trouble) {
      case kPreset:
        EXPECT_TRUE(velmora.Presets().LoadPreset(mPreset));
        break;
      case kDefaults:
        velmora.ResetToDefaults();
        break;
      case kUndo:
        for (int i = Below(5); i >= 0; --i) velmora.UndoParamChange();
        for (int i = Below(5); i > 0; --i) velmora.RedoParamChange();
        break;
      case kOtherBlock:
        LoadFilm(1);
        velmora.Samples().AttachVideoToSample(1, mFilm, 0.2, 0.8, false, true);
        break;
      case kOtherFilm:
        velmora.Samples().AttachVideoToSample(0, mFilm, 0.1 * Below(5), 1, false, Below(2));
        break;
      case kPanic:
        velmora.Panic();
        break;
      default:
        velmora.CloseWindow();
        EXPECT_FALSE(IsRendering());
        velmora.OpenWindow(nullptr);
    }
  }

  // --- What is left
  bool IsOlder(const std::filesystem::path& file) {
    std::string bytes;
    return ReadFile(file, 1 << 28, bytes) && bytes == kOlder;
  }
  void Answer() {
    auto& g = open->Graphics();
    // The kinds of answer are tried in turn until the dialog takes one, so the test need not know
    // which dialog is open.
    const std::string target = Below(4) ? FreePath(mTargets / "take.mp4").string() : "";
    for (const std::string& answer : {target, std::string("OK"), std::string(Below(2) ? "Yes" : "No")})
      if (g.AnswerDialog(answer)) return;
    ADD_FAILURE() << "nothing answers this dialog";
  }
  void Finish() {
    if (FilmSays("Stop Recording")) PressFilmButton();
    int calm = 0;  // frames: an older take may ask only now
    EXPECT_TRUE(open->Until([&] {
      const bool isOpen = open->Graphics().IsDialogOpen();
      if (isOpen) Answer();
      // Six calm frames in a row are needed; a dialog or unfinished work starts the count again.
      calm = isOpen || IsMaking() ? 0 : calm + 1;
      return calm > 5;
    }));
    // One card after the other.
    const auto isBare = [this] {
      return Find<MidiSeqOverlay>().IsHidden() && Find<VideoSampleOverlay>().IsHidden();
    };
    for (int i = 0; i < 4 && !isBare(); ++i) open->Window().Key(iplug::kVK_ESCAPE);
    EXPECT_TRUE(isBare());
  }
  void ExpectSilence() {
    for (int key = 50; key < 62; ++key) open->velmora.SendMidiMsgFromUI(IMidiMsg::NoteOff(key));
    // The device stops so that the test alone asks for sound. Two seconds let the tails fade
    // before a tenth of a second is measured.
    mDevice = nullptr;
    open->Play(2);
    EXPECT_LT(open->Play(0.1).Peak(), 1e-4);
    mDevice = std::make_unique<Device>(open->velmora);
  }
  void ExpectWholeFiles() {
    const std::filesystem::path temp = open->velmora.mFolders->root / "Temp";
    for (const auto& folder : {mTargets.Path(), temp}) {
      if (!std::filesystem::exists(folder)) continue;
      for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        const std::string name = entry.path().filename();
        // A file that still has the older bytes was not replaced, which is allowed after a broken
        // render. Otherwise an .mp4 must open as a film, and the one other name accepted is
        // song.wav, so a leftover of another kind fails the test.
        if (IsOlder(entry.path())) continue;
        std::string error;
        if (name.ends_with(".mp4"))
          EXPECT_TRUE(VelmoraVideoMedia::CreateReader(entry.path(), error, 0, false)) << name << error;
        else
          EXPECT_EQ(name, "song.wav");
      }
    }
  }

  static constexpr char kOlder[] = "an older one";
  // The seeds of different runs don't meet: random seed 0 gives 1 to 4 for the four parameters,
  // and 7 gives 701 to 704.
  std::minstd_rand mRandom{static_cast<unsigned>(GetParam()) + 1 +
                           100 * static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed())};
  const TemporaryFolder mTargets;
  const std::string mFilm = FilmPath(kLongGroups);
  std::string mPreset;
  std::unique_ptr<OpenVelmora> open =
      std::make_unique<OpenVelmora>(iplug::igraphics::IGraphics::Setup{1200, 800, 1, "resources"});
  std::unique_ptr<Device> mDevice;
};

// Another run: --gtest_shuffle --gtest_random_seed=N.
TEST_P(FilmHands, BreakOffTakesExportsAndRendersAtAnyMoment) {
  int broken[kWorks] = {};
  // Eight rounds, two for each kind of work: round 5 is an export. A failure ends the loop, since
  // later rounds could start from a broken state.
  for (int round = 0; round < 2 * kWorks && !HasFailure(); ++round) {
    const auto work = static_cast<Work>(round % kWorks);
    const auto trouble = static_cast<Trouble>(Below(kTroubles));
    SCOPED_TRACE("round " + std::to_string(round) + ": " + std::to_string(work) + " and " +
                 std::to_string(trouble));
    // A fatal failure in a helper leaves just that helper, so it has to be passed on here.
    ASSERT_NO_FATAL_FAILURE(Begin(work));
    Play(Below(60));
    // Counts the rounds in which the trouble really met unfinished work; the random wait may have
    // outlasted it.
    broken[work] += IsMaking();
    Break(trouble);
    Play(Below(20));
    Finish();
    ExpectSilence();
    ExpectWholeFiles();
  }
  for (int work = 0; work < kWorks; ++work)
    RecordProperty("broken off, kind " + std::to_string(work), broken[work]);
  // The program ends in the middle of the last one.
  ASSERT_NO_FATAL_FAILURE(Begin(static_cast<Work>(GetParam() % kWorks)));
  Play(Below(30));
  // The sound thread refers to the instrument, so it has to end before the instrument is
  // destroyed.
  mDevice = nullptr;
  open = nullptr;
}

// Parameters 0 to 3 differ in their seed and in the kind of work during which the program ends.
INSTANTIATE_TEST_SUITE_P(Seeds, FilmHands, testing::Range(0, 4));

}  // namespace
}  // namespace editor
