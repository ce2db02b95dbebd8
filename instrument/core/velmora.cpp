/*
 * Builds the instrument and connects its parts, starts it, takes it down, and carries problems to
 * the terminal and to message boxes. MakePlug uses the public constructor, which lets the private
 * one create everything and only then prepares folders and loads settings and the autosave. Report
 * and Tell share one mutex; what Tell queues stays until ShowNextMessage finds an open window.
 */
#include "instrument/core/velmora.h"

#include <cstdio>

#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/audio/effects_part.h"
#include "instrument/core/audio/waiting_midi.h"
#include "instrument/core/display_previews.h"
#include "instrument/core/editor_link.h"
#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/performance/tap_tempo.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/settings.h"
#include "instrument/core/song/offline_render.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song/song_player.h"
#include "instrument/core/state/autosave_file.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/edit_state.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/links/link_model.h"
#include "instrument/params/parameters.h"
#include "instrument/synth/waves/wave_tables.h"
#include "support/paths.h"
#include "support/unfinished_files.h"
#include "support/worker_queue.h"

namespace {

// Packs four letters into one int, the first in the highest byte: "Vlmr" gives 0x566C6D72. The 5
// counts the closing null, so a literal of another length doesn't compile.
constexpr int FourCharacters(const char (&code)[5]) {
  return code[0] << 24 | code[1] << 16 | code[2] << 8 | code[3];
}

iplug::Config InstrumentConfig() {
  iplug::Config config;
  config.nParams = kNumParams;
  config.pluginName = config.productName = "Velmora V " VELMORA_VERSION;
  config.mfrName = "Dovrane";
  config.vendorVersion = VELMORA_VERSION_NUMBER;
  config.uniqueID = FourCharacters("Vlmr");
  config.mfrID = FourCharacters("Dvrn");
  config.doesMidiIn = true;
  config.doesMPE = true;
  config.isInstrument = true;
  config.editorWidth = 1700;
  config.editorHeight = 900;
  // A third of the default size, with 1700 / 3 cut down to 566; the maximum is three times the
  // default.
  config.editorMinWidth = 566;
  config.editorMinHeight = 300;
  config.editorMaxWidth = 5100;
  config.editorMaxHeight = 2700;
  config.bundleID = "com.dovrane.velmora";
  return config;
}

}  // namespace

std::unique_ptr<Velmora> MakePlug(const iplug::InstanceInfo& info) {
  GetAWTables(DataRoot("Velmora"));  // finds its waves there from the second start on
  return std::make_unique<Velmora>(info);
}

Velmora::Velmora(const iplug::InstanceInfo& info) : Velmora(info, nullptr) {
  EnsureFolderStructure();
  RemoveUnfinishedFiles(mFolders->root);
  NoteUnfinishedFilesIn(mFolders->root);
  mRecorder->SaveWhatIsLeft();
  InstallBundledFactoryContent();
  mPresets->ScanPresets();
  LoadSettings();
  // Taken before the autosave is loaded; IsHeld compares with mStart while a sound has no preset
  // path.
  mStart = CurrentSound();
  LoadAutosavePreset();
}

// Members are built in the order of their declaration in the header, whatever this list says. The
// engine needs the view, the keys and effects need the engine, and the desks get a Velmora whose
// later members don't exist yet. With a lender, the data root is the lender's.
Velmora::Velmora(const iplug::InstanceInfo& info, const Velmora* lender)
    : Plugin(info, InstrumentConfig()),
      mOwnSettings(std::make_unique<Settings>()),
      mSettings(*mOwnSettings),
      mDetails(std::make_unique<SoundDetails>()),
      mFolders(std::make_unique<DataFolders>(lender ? lender->mFolders->root : DataRoot("Velmora"))),
      mLinks(std::make_unique<LinkModel>()),
      mView(std::make_unique<EngineView>()),
      mEngine(std::make_unique<AudioEngine>(*mView)),
      mKeys(std::make_unique<MidiDispatch>(*mEngine)),
      mEffects(std::make_unique<EffectsPart>(mEngine->synth, mEngine->master, mDetails->fxStages)),
      mSampleDesk(std::make_unique<SampleDesk>(*this)),
      mSongDesk(std::make_unique<SongDesk>(*this, lender ? lender->mSongDesk.get() : nullptr)),
      mTaps(std::make_unique<TapTempoFinder>()),
      mWaitingMidi(std::make_unique<WaitingMidi>()),
      mPresets(std::make_unique<PresetManager>(*this)),
      mDisplayPreviews(std::make_unique<DisplayPreviews>()),
      mEdits(std::make_unique<EditState>()),
      mRecorder(std::make_unique<OutputRecorder>(
          OutputRecorder::Folders{mFolders->recorded, mFolders->root, mFolders->userSamples},
          [this](const std::string& text) {
            Report(text);
            Tell("Recording", text);
          })),
      mAutosaveFile(std::make_unique<AutosaveFile>()),
      mSaver(std::make_unique<WorkerQueue>("autosave")) {
  DeclareInstrumentParams(*this);
  // NaN stands for no value; without this the arrays would hold ordinary numbers that read as set
  // by the song.
  ForgetSongValues();
  // The engine is made before the effects and the song desk, so it gets plain pointers to them
  // here. It doesn't own them, and they are destroyed before it.
  mEngine->effects = mEffects.get();
  mEngine->synth.modulatorEffects = mEffects.get();
  mEngine->sequencer = &Song().Player();
  mChangedParams.MarkAll();
}

// By now the stream is closed.
Velmora::~Velmora() {
  CloseWindow();  // it shows what goes now
  // Waits for the render, since the members it may still use are destroyed next.
  CancelOfflineRender(true);
}

VelmoraDSP<double>& Velmora::Block(int block) {
  return mEngine->synth.Block(block);
}
const VelmoraDSP<double>& Velmora::Block(int block) const {
  return mEngine->synth.Block(block);
}

void Velmora::SetEditorFactory(std::function<std::unique_ptr<iplug::IEditorView>()> makeGraphics,
                               std::function<void(iplug::igraphics::IGraphics*)> layout) {
  mMakeGraphicsFunc = std::move(makeGraphics);
  mLayoutFunc = std::move(layout);
}

void Velmora::RedrawEditor() const {
  if (mEditorLink) mEditorLink->RedrawAll();
}

void Velmora::Report(const std::string& problem) {
  std::lock_guard lock(mReportMutex);
  // insert gives true only for a new text, so a repeated problem is printed once per instrument.
  if (mReported.insert(problem).second) std::printf("[Velmora] Error: %s\n", problem.c_str());
}

void Velmora::Tell(const std::string& caption, const std::string& text) {
  std::lock_guard lock(mReportMutex);
  mMessages.emplace_back(caption, text);
}

// One at a time: the next waits for the next tick.
void Velmora::ShowNextMessage() {
  // Declared outside the block so that the lock is released before the message is shown; other
  // threads can go on calling Report and Tell meanwhile.
  std::pair<std::string, std::string> message;
  {
    std::lock_guard lock(mReportMutex);
    if (mMessages.empty() || !mEditorLink) return;
    message = std::move(mMessages.front());
    mMessages.erase(mMessages.begin());
  }
  std::printf("[Velmora] Error: %s dialog shown: %s\n", message.first.c_str(), message.second.c_str());
  mEditorLink->ShowMessage(message.first, message.second);
}
