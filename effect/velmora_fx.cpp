/*
 * Stands between the host, the editor and the engine on the audio thread. Edits and loaded sounds
 * change mState and mLinks under mStateMutex and post what the engine needs as finished changes on
 * mQueue; parameter values are only marked in mChanged. ProcessBlock starts with TakeChanges,
 * which runs the queue and then copies the marked values. Another sound goes through Adopt with
 * both locks held, mStateMutex taken before mDoor. The host is told after the locks are released.
 */
#include "effect/velmora_fx.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "framework/x11/work_area.h"
#include "instrument/effects/delay_time.h"
#include "instrument/effects/fx_room.h"
#include "instrument/params/effect_parameters.h"
#include "support/dsp/denormals.h"
#include "support/paths.h"

using namespace iplug;

namespace velmora_fx {
namespace {

constexpr int kDelayTime = kFirstFXParam + PedalParam::kDelayTime;  // two side by side
constexpr int kDelaySync = kFirstFXParam + PedalParam::kDelaySync;

Config MakeConfig() {
  Config config;
  config.nParams = kNumEffectParams;
  config.pluginName = config.productName = "Velmora FX V " VELMORA_FX_VERSION;
  config.mfrName = "Dovrane";
  config.vendorVersion = VELMORA_FX_VERSION_NUMBER;
  config.latency = EffectRows::kLatency;
  config.editorWidth = 1700;
  config.editorHeight = 900;
  config.editorMinWidth = 566;
  config.editorMinHeight = 300;
  config.editorMaxWidth = 5100;
  config.editorMaxHeight = 2700;
  return config;
}

// The lanes of arpeggiators reach their own layers only.
EffectEngine::Links PlayedLinks(const LinkModel& model) {
  EffectEngine::Links result;
  std::vector<FXLink> effects;
  for (const Link& link : model.ToGlobals()) {
    const LinkSource& from = link.source;
    if (from.kind == LinkSource::kArp) continue;
    // One bit for each linked LFO: index 2 sets the value 4 in its layer's mask. This comes before
    // the split below, so links to the masters count too.
    if (from.kind == LinkSource::kLfo) result.lfos[from.block] |= 1u << from.index;
    if (link.param < kFirstFXParam) {
      result.masters.push_back(link);
      continue;
    }
    const FXLink::Source source = from.kind == LinkSource::kMacro         ? FXLink::kMacro
                                  : from.kind == LinkSource::kPerformance ? FXLink::kPerformance
                                                                          : FXLink::kLfo;
    effects.push_back({link.param, source, from.index, std::max(from.block, 0), link.amount});
  }
  result.effects = FXLinks(effects);
  return result;
}

// A sound of the effect starts right with its parameter values and has no mark of its own, so the
// other kind is told by its first four letters.
bool IsSoundOfTheInstrument(const IByteChunk& chunk, int pos) {
  char begin[4] = {};
  return chunk.Get(&begin, pos) >= 0 && std::equal(begin, begin + 4, "VLST");
}

}  // namespace

VelmoraFX::VelmoraFX(IProjectHost& host) : HostedPlugin(host, MakeConfig()) {
  EnsureFolderStructure();
  mWaiting.reserve(kMostWaiting);
  DeclareVelmoraFXParams(*this);
  // The engine gets values only through marks, so the first TakeChanges hands over all the
  // defaults.
  mChanged.MarkAll();
  SendWaves();
}

// The window goes while the members that an editor reads still exist; the base class's destructor
// runs after they are gone.
VelmoraFX::~VelmoraFX() {
  CloseWindow();
}

// --- Sound

void VelmoraFX::OnReset() {
  {
    // The room depends on the sample rate. Its change is queued first, so that TakeChanges can run
    // it before Reset.
    const std::lock_guard lock(mStateMutex);
    MakeRoom();
  }
  MakeLayers();
  TakeChanges();  // no sound runs
  mEngine.Reset(SampleRate());
}

// Echoes in time with a slow song need more memory than a delay has by itself. It is made where the values
// are set, and for the slowest song: an export makes no other call. [with the state's lock]
void VelmoraFX::MakeRoom() {
  constexpr double kSlowestTempo = 20;
  if (!GetParam(kDelaySync)->Bool()) return;
  double seconds = 0;
  for (const int time : {kDelayTime, kDelayTime + 1})
    seconds = std::max(seconds, DelaySeconds(GetParam(time)->Value(), true, kSlowestTempo));
  // Rounded up, and one frame more: 3 seconds at 48000 Hz give 144001. Room only grows, so a
  // shorter time returns below without allocating.
  const int frames = static_cast<int>(std::ceil(seconds * SampleRate())) + 1;
  if (frames <= mRoom) return;
  mRoom = frames;
  Change([this, room = std::make_shared<FXRoom>(frames)] { mEngine.TakeRoom(*room); });
}

void VelmoraFX::OnParamChangeUI(int paramIdx, EParamSource source) {
  // A touch that ends at the value noted by BeforeParamChangeFromUI has changed nothing, so it
  // doesn't set the flag.
  if (source == kUI && GetParam(paramIdx)->Value() != mBeforeHand) mIsUnsaved = true;
  OnValueFromHost(paramIdx);
}

void VelmoraFX::OnValueFromHost(int paramIdx) {
  if (paramIdx < kDelayTime || paramIdx > kDelaySync) return;
  const std::lock_guard lock(mStateMutex);
  MakeRoom();
}

void VelmoraFX::TakeChanges() {
  // When the door is closed nothing is lost, as queue and marks keep what they have for the next
  // block. An export can't skip a turn, or its file would go on with the old sound.
  std::unique_lock door(mDoor, std::defer_lock);
  if (IsRenderingOffline()) {
    door.lock();
  } else if (!door.try_lock()) {
    return;
  }
  // The order matters: rows, links, waves and BeginAnew of a new sound come first, then its
  // values, and the waiting notes last.
  mQueue.Run();
  mChanged.Take([this](int param) { mEngine.SetParam(param, GetParam(param)->Value()); });
  if (mEngine.Notes() && !mWaiting.empty()) PlayWaiting();
}

void VelmoraFX::ProcessBlock(double** inputs, double** outputs, int nFrames) {
  if (!outputs || !outputs[0] || !outputs[1]) return;
  const NoDenormals quick;
  TakeChanges();
  // A single connected channel feeds both sides, as min(1, 0) picks channel 0 again. With none,
  // rendering starts from silence.
  const int channels = inputs ? NChannelsConnected(ERoute::kInput) : 0;
  for (int c = 0; c < 2; ++c) {
    const double* input = channels == 0 ? nullptr : inputs[std::min(c, channels - 1)];
    if (input) {
      std::copy_n(input, nFrames, outputs[c]);
    } else {
      std::fill_n(outputs[c], nFrames, 0.0);
    }
  }
  const TimeInfo& time = GetTimeInfo();
  // mBeat is also set while the song plays, so the free clock goes on from where the song stopped.
  const SongClock clock{time.playing ? time.beat : mBeat, time.tempo, time.playing};
  mEngine.Render(outputs[0], outputs[1], nFrames, clock);
  // 480 frames at 48000 Hz and two beats a second add 0.02 beats.
  mBeat = clock.beat + nFrames / SampleRate() * clock.BeatsPerSecond();
}

// --- The sound as it is edited

void VelmoraFX::SendRows() {
  Change([this, order = EffectRows::Order(mState.rows)] { mEngine.SetOrder(order); });
}

void VelmoraFX::SendLinks() {
  Change([this, links = PlayedLinks(mLinks)]() mutable { mEngine.SwapLinks(links); });
  SendLayerLinks();
}

void VelmoraFX::SendWaves() {
  LayerLfos::Waves waves;
  // Wave 0 is the oscillator's, so LFO q finds its table at 1 + q.
  for (int l = 0; l < kNumBlocks; ++l)
    for (int q = 0; q < 4; ++q) waves[l][q] = mState.layers[l].waves[1 + q].table;
  Change([this, waves]() mutable { mEngine.SwapWaves(waves); });
  SendLayerWaves();
}

FXStages VelmoraFX::GetRows() const {
  const std::lock_guard lock(mStateMutex);
  return mState.rows;
}

void VelmoraFX::SetRows(const FXStages& rows) {
  {
    const std::lock_guard lock(mStateMutex);
    mState.rows = CleanRows(rows);
    ++mEdition;
    // Posted with the lock still held, so that edits reach the queue in the order in which they
    // reached the state.
    SendRows();
  }
  // Not under the lock: a host that saves at once comes to SaveSound, and one thread can't take a
  // std::mutex twice.
  Changed();
}

std::vector<Link> VelmoraFX::ListLinks() const {
  const std::lock_guard lock(mStateMutex);
  return mLinks.List();
}

bool VelmoraFX::CanLink(const LinkSource& source, int param) const {
  constexpr ParamRange kPedals{kFirstFXParam, kFirstFXParam + PedalParam::kReverbPage - 1};
  const bool isLfo = source.kind == LinkSource::kLfo;
  // A parameter with a block passes for each kind of source. Beyond those, LFOs reach macros and
  // pedals, and macros reach pedals only. mLinks.CanLink still has to agree.
  const bool isFollowed = kVelmoraFXParams.PlaceOf(param).block >= 0 || (isLfo && MacroOfParam(param) >= 0) ||
                          ((isLfo || source.kind == LinkSource::kMacro) && kPedals.Has(param));
  const std::lock_guard lock(mStateMutex);
  return mLinks.Has(source, param) || (isFollowed && mLinks.CanLink(source, param));
}

bool VelmoraFX::SetLink(const LinkSource& source, int param, double amount) {
  {
    const std::lock_guard lock(mStateMutex);
    if (!mLinks.Set(source, param, amount)) return false;
    ++mEdition;
    SendLinks();
  }
  Changed();
  return true;
}

void VelmoraFX::Changed() {
  mIsUnsaved = true;
  mHasChanged = mOpenChanges > 0;
  if (!mHasChanged) Project().StateChanged();
}

void VelmoraFX::EndChange() {
  // Only the outermost end tells the host: with two changes open, the first call leaves 1 and
  // stays silent, the second reaches 0.
  if (--mOpenChanges == 0 && std::exchange(mHasChanged, false)) Project().StateChanged();
}

std::array<std::string, kLinkMacros> VelmoraFX::MacroNames() const {
  const std::lock_guard lock(mStateMutex);
  return mState.macroNames;
}

void VelmoraFX::SetMacroName(int macro, const std::string& name) {
  {
    const std::lock_guard lock(mStateMutex);
    mState.macroNames[macro] = name;
    ++mEdition;
    GetParam(GlobalParam::kMacro + macro)->SetName(name);
  }
  Project().NamesChanged();
  Changed();
}

std::array<LayerView, kNumBlocks> VelmoraFX::LayerViews() const {
  const std::lock_guard lock(mStateMutex);
  std::array<LayerView, kNumBlocks> views;
  for (size_t l = 0; l < views.size(); ++l) views[l] = mState.layers[l].view;
  return views;
}

void VelmoraFX::ShowLayer(int layer, const LayerView& view) {
  const std::lock_guard lock(mStateMutex);
  mState.layers[static_cast<size_t>(layer)].view = view;
  ++mEdition;
}

CustomWaveform VelmoraFX::LayerWave(int layer, int wave) const {
  const std::lock_guard lock(mStateMutex);
  return mState.layers[static_cast<size_t>(layer)].waves[static_cast<size_t>(wave)];
}

void VelmoraFX::DrawLayerWave(int layer, int wave, std::vector<CustomWaveform::Point> points) {
  CustomWaveform drawn;
  drawn.points = std::move(points);
  // Worked out before the lock, so a host that saves meanwhile needn't wait for it.
  drawn.GenerateLUT();
  {
    const std::lock_guard lock(mStateMutex);
    mState.layers[static_cast<size_t>(layer)].waves[static_cast<size_t>(wave)] = std::move(drawn);
    ++mEdition;
    SendWaves();
  }
  Changed();
}

void VelmoraFX::ResetToDefaults() {
  {
    const auto links = std::make_unique<LinkTables>();
    const std::lock_guard lock(mStateMutex);
    // Held from the first default until Adopt has marked everything, so TakeChanges can't meet a
    // mixture of old and new values.
    const std::lock_guard door(mDoor);
    for (int i = 0; i < ParamCount(); ++i) GetParam(i)->SetToDefault();
    Adopt({}, *links);
  }
  mIsUnsaved = false;
  TellAll();
}

std::string VelmoraFX::LoadSound(const IByteChunk& chunk) {
  if (IsSoundOfTheInstrument(chunk, 0)) return "This sound was made with Velmora. VelmoraFX can't play it.";
  if (UnserializeState(chunk, 0) < 0) return "This is no sound of VelmoraFX, or a part of it is missing.";
  // A preset holds no SoundOrigin, so UnserializeState has judged by IsFirstSound. Just loaded,
  // the sound counts as unchanged.
  mIsUnsaved = false;
  TellAll();
  return "";
}

void VelmoraFX::OnPreset(const std::string& path) {
  {
    const std::lock_guard lock(mStateMutex);
    mPreset = path.empty()
                  ? ""
                  : std::filesystem::path(path).lexically_relative(mPresets.GetPresetsRootPath()).string();
  }
  Project().StateChanged();
}

// [with the state's lock]
std::string VelmoraFX::PresetPath() const {
  if (mPreset.empty()) return "";
  // A preset outside the folder is stored with steps upwards, which are taken out here: /a/presets
  // and ../other/x give /a/other/x.
  return (std::filesystem::path(mPresets.GetPresetsRootPath()) / mPreset).lexically_normal().string();
}

void VelmoraFX::OnPresetGone() {
  const std::lock_guard lock(mStateMutex);
  mIsUnsaved = !IsFirstSound();
}

// [with the state's lock] The one that a new effect has, and that is always there again.
bool VelmoraFX::IsFirstSound() const {
  static const SoundState kFirst;
  for (int i = 0; i < ParamCount(); ++i)
    if (GetParam(i)->Value() != GetParam(i)->GetDefault()) return false;
  const auto hasFirstWaves = [](const SoundState::Layer& layer) {
    // All layers start out alike, so the waves of the first one serve for each.
    const auto& first = kFirst.layers[0].waves;
    return std::equal(layer.waves.begin(), layer.waves.end(), first.begin(),
                      [](const CustomWaveform& a, const CustomWaveform& b) { return a.points == b.points; });
  };
  return mState.rows == kFirst.rows && mState.macroNames == kFirst.macroNames && mLinks.List().empty() &&
         std::all_of(mState.layers.begin(), mState.layers.end(), hasFirstWaves);
}

void VelmoraFX::TellAll() {
  for (int i = 0; i < ParamCount(); ++i) SendParameterValueFromAPI(i, 0, true);
  Project().ValuesChanged();
  Project().NamesChanged();
}

// --- State

bool VelmoraFX::SaveSound(IByteChunk& chunk) const {
  const std::lock_guard lock(mStateMutex);
  if (!SerializeParams(chunk)) return false;
  WriteSoundState(mState, mLinks.Tables(), chunk);
  return true;
}

bool VelmoraFX::SerializeState(IByteChunk& chunk) const {
  if (!SaveSound(chunk)) return false;
  const std::lock_guard lock(mStateMutex);
  WriteSoundOrigin({mPreset, mIsUnsaved}, chunk);
  return true;
}

int VelmoraFX::UnserializeState(const IByteChunk& chunk, int pos) {
  constexpr int kValues = kNumEffectParams * static_cast<int>(sizeof(double));
  if (IsSoundOfTheInstrument(chunk, pos) || !chunk.Holds(kValues, pos)) return -1;
  const std::lock_guard lock(mStateMutex);
  // Reading fills copies, so the sound that plays stays untouched until Adopt, and gives what the
  // chunk lacks.
  SoundState state = mState;
  const auto links = std::make_unique<LinkTables>(mLinks.Tables());
  const int end = ReadSoundState(chunk, pos + kValues, state, *links);
  const std::optional<SoundOrigin> origin = ReadSoundOrigin(chunk, end);
  mPreset = origin ? origin->preset : "";
  std::error_code ignored;
  // With an error code, a failed look at the disk throws nothing and counts as gone.
  const bool isGone = !mPreset.empty() && !std::filesystem::exists(PresetPath(), ignored);
  // Taken only after the chunk is read and the file looked for, to keep the door closed briefly.
  const std::lock_guard door(mDoor);
  UnserializeParams(chunk, pos);
  Adopt(state, *links);
  // A project that names its preset keeps its own flag, unless the file is gone, which makes the
  // sound unsaved. Without an origin, only the first sound counts as saved.
  mIsUnsaved = origin ? origin->isChanged || isGone : !IsFirstSound();
  return chunk.Size();
}

// [with both locks] The values are stored; here comes the rest.
void VelmoraFX::Adopt(const SoundState& state, const LinkTables& links) {
  mState = state;
  mLinks.Replace(links);
  for (int m = 0; m < kLinkMacros; ++m) GetParam(GlobalParam::kMacro + m)->SetName(mState.macroNames[m]);
  SendRows();
  SendLinks();
  SendWaves();
  MakeRoom();
  // Posted behind rows, links, waves and room, so the engine begins anew with those of the new
  // sound. The marks bring the values afterwards.
  Change([this] { mEngine.BeginAnew(); });
  mChanged.MarkAll();
  ++mEdition;
  // OnIdle tells the editor, because a host may come here on a thread of its own.
  mIsNewSound = true;
}

// --- Host and editor

void VelmoraFX::GetBusName(ERoute direction, int, int, std::string& name) const {
  name = direction == ERoute::kInput ? "Main Input" : "Master";
}

void VelmoraFX::OnIdle() {
  MakeLayers();
  if (mLayers) mLayers->FreeUnused();
  mQueue.Free();
  // Cleared before the work, so a sound that arrives meanwhile is met at the next idle call.
  if (mIsNewSound.exchange(false)) {
    {
      // Released before onNewSound, whose listener may call getters that take the same lock.
      const std::lock_guard lock(mStateMutex);
      mPresets.Follow(PresetPath());
    }
    if (onNewSound) onNewSound();
  }
  if (onIdle) onIdle();
}

void VelmoraFX::SetEditorFactory(std::function<std::unique_ptr<IEditorView>()> make,
                                 std::function<void(igraphics::IGraphics*)> layOut) {
  mMakeGraphicsFunc = std::move(make);
  mLayoutFunc = std::move(layOut);
}

EditorSettings VelmoraFX::WindowSettings() const {
  if (const EditorSettings last = LoadSettings(GetSettingsPath()); last.isChosen) return last;
  int width = 0, height = 0;
  igraphics::x11::GetMonitorWorkArea(nullptr, 1, width, height);
  return FirstSettings(width, height, igraphics::x11::GetDesktopFactor());
}

void VelmoraFX::RememberWindow(const EditorSettings& settings) {
  SaveSettings(GetSettingsPath(), settings);
}

std::pair<int, int> VelmoraFX::EditorSize() const {
  const EditorSettings settings = WindowSettings();
  const auto pixels = [&](float units) {
    // The 0.01 helps products that fall just short of a whole pixel: 1529.9999 would be cut to
    // 1529, and becomes 1530.
    return static_cast<int>(std::floor(units) * settings.scale + 0.01f);
  };
  return {pixels(settings.width), pixels(settings.height + EditorSettings::kHeader)};
}

}  // namespace velmora_fx
