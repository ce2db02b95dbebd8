/*
 * Puts one plug-in behind four interfaces of a single object: component, audio processor, edit
 * controller and time needs. SetupProcessing only stores the setup, and SetActive passes it on to
 * the plug-in; until then Process writes silence. Each buffer goes through TakeTime, then
 * Automation's Begin, Advance and End, with Render called for the pieces in between. Values also
 * come from the editor's side by SetParam, which has to give way to newer ones from automation,
 * since both reach the same parameters.
 */
#include "framework/vst3/vst3_component.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "framework/vst3/stream.h"
#include "framework/vst3/vst3_view.h"

namespace iplug::vst3 {
namespace {

using C = Vst3Component;

constexpr v3_plugin_base kBase{kCall<&C::Initialize>, kCall<&C::Terminate>};
constexpr v3_component_cpp kComponentTable{
    {kUnknown<C>},
    kBase,
    {kCall<&C::GetControllerClass>, kCall<&C::SetIoMode>, kCall<&C::GetBusCount>, kCall<&C::GetBusInfo>,
     kCall<&C::GetRoutingInfo>, kCall<&C::ActivateBus>, kCall<&C::SetActive>, kCall<&C::SetState>,
     kCall<&C::GetState>}};
constexpr v3_audio_processor_cpp kProcessorTable{
    {kUnknown<C>},
    {kCall<&C::SetArrangements>, kCall<&C::GetArrangement>, kCall<&C::CanProcess>, kCall<&C::GetLatency>,
     kCall<&C::SetupProcessing>, kCall<&C::SetProcessing>, kCall<&C::Process>, kCall<&C::GetTail>}};
constexpr v3_process_context_requirements_cpp kTimeNeedsTable{{kUnknown<C>}, {kCall<&C::GetTimeNeeds>}};
constexpr v3_edit_controller_cpp kControllerTable{
    {kUnknown<C>},
    kBase,
    {kCall<&C::SetComponentState>, kCall<&C::SetControllerState>, kCall<&C::GetControllerState>,
     kCall<&C::GetParamCount>, kCall<&C::GetParamInfo>, kCall<&C::ValueToText>, kCall<&C::TextToValue>,
     kCall<&C::ToPlain>, kCall<&C::ToNormalized>, kCall<&C::GetParam>, kCall<&C::SetParam>,
     kCall<&C::SetHandler>, kCall<&C::CreateView>}};

constexpr uint64_t kStereo = V3_SPEAKER_L | V3_SPEAKER_R;

// A single NaN or infinity from the host could stay in a filter's feedback for good, so it becomes
// silence.
double Finite(double value) {
  return std::isfinite(value) ? value : 0;
}

}  // namespace

// The order of declaration in the class decides, not this list: mHost has to exist before mPlugin,
// which is made with it, and mPlugin before mParamList and mAutomation, which are built from it.
Vst3Component::Vst3Component(const MakePlugin& make, v3_funknown** context)
    : mComponent{&kComponentTable, this},
      mProcessor{&kProcessorTable, this},
      mController{&kControllerTable, this},
      mTimeNeeds{&kTimeNeedsTable, this},
      mModuleContext(context),
      mPlugin(make(mHost)),
      mParamList(ListParams()),
      mAutomation(*mPlugin, mHost) {
  mHost.SetParamCount(mPlugin->ParamCount());
}

Vst3Component::~Vst3Component() {
  Terminate();
}

uint32_t Vst3Component::Release() {
  // Kept in a local, because no member may be read after the delete.
  const uint32_t left = --mReferences;
  if (left == 0) delete this;
  return left;
}

v3_result Vst3Component::QueryInterface(const uint8_t* id, void** object) {
  // Whichever face is asked, v3_funknown gives the address of mComponent: hosts compare it to see
  // whether two interfaces belong to one object.
  Face<Vst3Component>* face = IsOneOf(id, v3_funknown_iid, v3_plugin_base_iid, v3_component_iid) ? &mComponent
                              : IsOneOf(id, v3_audio_processor_iid)                              ? &mProcessor
                              : IsOneOf(id, v3_edit_controller_iid)              ? &mController
                              : IsOneOf(id, v3_process_context_requirements_iid) ? &mTimeNeeds
                                                                                 : nullptr;
  *object = face;
  if (!face) return V3_NO_INTERFACE;
  AddRef();
  return V3_OK;
}

v3_result Vst3Component::Initialize(v3_funknown** context) {
  // The component's and the controller's table both lead here. A host that starts both sides gets
  // V3_FALSE the second time, and the first context stays.
  if (mContext) return V3_FALSE;
  mContext = Ref<v3_funknown>(context);
  return V3_OK;
}

// The destructor calls this too, so it has to bear being run twice. The view goes first, while the
// plug-in is still active and the handler connected.
v3_result Vst3Component::Terminate() {
  if (mView) mView->Removed();
  SetActive(false);
  mHost.Connect(nullptr);
  mContext = {};
  return V3_OK;
}

Ref<v3_run_loop> Vst3Component::FindRunLoop(void* frame) const {
  // The first one with a run loop wins, the view's frame before the two contexts. Null entries
  // just give an empty Ref.
  for (void* from : {frame, static_cast<void*>(mModuleContext.Get()), static_cast<void*>(mContext.Get())}) {
    Ref<v3_run_loop> loop(from, v3_run_loop_iid);
    if (loop) return loop;
  }
  return {};
}

// --- Buses

v3_result Vst3Component::GetBusInfo(int32_t media, int32_t direction, int32_t index, v3_bus_info* info) {
  // There is one stereo audio bus in each direction; other media, such as events, have none.
  if (media != V3_AUDIO || index != 0 || !info) return V3_INVALID_ARG;
  std::string name;
  mPlugin->GetBusName(direction == V3_INPUT ? ERoute::kInput : ERoute::kOutput, index, 1, name);
  *info = {media, direction, 2, {}, V3_MAIN, V3_DEFAULT_ACTIVE};
  WriteText(name.empty() ? (direction == V3_INPUT ? "Input" : "Output") : name, info->bus_name);
  return V3_OK;
}

v3_result Vst3Component::ActivateBus(int32_t media, int32_t, int32_t index, v3_bool) {
  return media == V3_AUDIO && index == 0 ? V3_OK : V3_INVALID_ARG;
}

v3_result Vst3Component::SetArrangements(uint64_t* inputs, int32_t numInputs, uint64_t* outputs,
                                         int32_t numOutputs) {
  // Only stereo in and stereo out is taken. After V3_FALSE a host can ask GetArrangement for what
  // it gets instead.
  return numInputs == 1 && numOutputs == 1 && inputs && outputs && *inputs == kStereo && *outputs == kStereo
             ? V3_OK
             : V3_FALSE;
}

v3_result Vst3Component::GetArrangement(int32_t, int32_t index, uint64_t* arrangement) {
  if (index != 0 || !arrangement) return V3_INVALID_ARG;
  *arrangement = kStereo;
  return V3_OK;
}

// --- State

v3_result Vst3Component::GetState(v3_bstream** stream) {
  IByteChunk chunk;
  // Stops at the first step that fails, so nothing is written to the stream when the plug-in can't
  // give its state.
  return stream && mPlugin->SerializeState(chunk) && WriteAll(stream, chunk) ? V3_OK : V3_INTERNAL_ERR;
}

v3_result Vst3Component::SetState(v3_bstream** stream) {
  IByteChunk chunk;
  if (!stream || !ReadAll(stream, chunk) || mPlugin->UnserializeState(chunk, 0) < 0) return V3_FALSE;
  mPlugin->OnRestoreState();
  for (int i = 0; i < mPlugin->ParamCount(); ++i) mPlugin->SendParameterValueFromAPI(i, 0, true);
  return V3_OK;
}

// --- Sound

v3_result Vst3Component::SetupProcessing(v3_process_setup* setup) {
  constexpr double kLeastRate = 1000, kMostRate = 2e6;  // memory and filters follow it
  if (!setup || CanProcess(setup->symbolic_sample_size) != V3_OK) return V3_FALSE;
  // Written as a negated range so that NaN is refused as well: each comparison with it is false.
  if (!(setup->sample_rate >= kLeastRate && setup->sample_rate <= kMostRate)) return V3_FALSE;
  // The plug-in hears of this with the next SetActive that switches it on.
  mSetup = *setup;
  return V3_OK;
}

v3_result Vst3Component::SetActive(v3_bool active) {
  // A repeated call must not reset the sound, nor tell the plug-in twice.
  if (mIsActive == (active != 0)) return V3_OK;
  if (active) {
    mPlugin->SetSampleRate(mSetup.sample_rate);
    // Longer buffers are no trouble: Process cuts them into pieces of at most kMostFrames.
    mPlugin->SetBlockSize(std::clamp(mSetup.max_block_size, 1, kMostFrames));
    mPlugin->SetRenderingOffline(mSetup.process_mode == V3_OFFLINE);
    // Comes after rate, block size and mode, so that the reset already finds the new ones.
    mPlugin->OnReset();
  }
  mIsActive = active != 0;
  mPlugin->OnActivate(mIsActive);
  return V3_OK;
}

uint32_t Vst3Component::GetTimeNeeds() {
  // TakeTime reads tempo, position in quarters and playing state from the context; hosts may leave
  // out what isn't asked for.
  return V3_PROCESS_CTX_NEED_TEMPO | V3_PROCESS_CTX_NEED_PROJECT_TIME | V3_PROCESS_CTX_NEED_TRANSPORT_STATE;
}

Automation::Song Vst3Component::TakeTime(const v3_process_context* context, int frames) {
  using Song = Automation::Song;
  // Done before the check for null, so that a buffer without a context counts as stopped and the
  // next playing one as a start.
  const bool played = std::exchange(mTime.playing, context && (context->state & V3_PROCESS_CTX_PLAYING));
  if (!context) return Song::kRests;
  // What isn't valid or finite leaves the last known value in mTime.
  const auto knows = [&](uint32_t flag, double value) {
    return (context->state & flag) && std::isfinite(value);
  };
  if (knows(V3_PROCESS_CTX_TEMPO_VALID, context->bpm) && context->bpm > 0) mTime.tempo = context->bpm;
  if (knows(V3_PROCESS_CTX_PROJECT_TIME_VALID, context->project_time_quarters))
    mTime.beat = context->project_time_quarters;
  if (context->state & V3_PROCESS_CTX_TIME_SIG_VALID) {
    mTime.numerator = context->time_sig_numerator;
    mTime.denominator = context->time_sig_denom;
  }
  // Some hosts don't count to the frame, or not at all.
  const int64_t now = context->project_time_in_samples, away = std::abs(now - mNextFrame);
  // Where the next buffer should begin: at rest, the same place again.
  mNextFrame = now + (mTime.playing ? frames : 0);
  // After 512 frames from 1000, the next buffer is expected at 1512. One at 1512 plays on, and so
  // does one at 1000 again, 512 away, from a host that doesn't count. One at 48000 is a jump, as
  // is the first buffer after a rest.
  if (mTime.playing) return played && away <= frames ? Song::kPlaysOn : Song::kJumps;
  // At rest there is nothing to count, so any difference means that the position was moved.
  return away == 0 ? Song::kRests : Song::kJumps;
}

v3_result Vst3Component::Process(v3_process_data* data) {
  if (!data || data->symbolic_sample_size != V3_SAMPLE_32) return V3_INVALID_ARG;
  // Has to run before Begin, which needs to know what the song does, and once per buffer, because
  // it moves mNextFrame.
  const Automation::Song song = TakeTime(data->ctx, data->nframes);
  mAutomation.Begin(data->input_params, song, data->nframes);
  const v3_audio_bus_buffers* in = data->num_input_buses > 0 ? data->inputs : nullptr;
  v3_audio_bus_buffers* out = data->num_output_buses > 0 ? data->outputs : nullptr;
  // Without an output nothing is rendered, but Begin and End still run, so the values that came
  // along aren't lost.
  const int frames = out && out->channel_buffers_32 ? data->nframes : 0;
  // Begins with all channels marked silent, two of them as binary 11, and Render clears the bits
  // of those that sound. The limit of 63 is there because shifting by 64 is undefined.
  if (frames > 0) out->channel_silence_bitset = (uint64_t{1} << std::clamp(out->num_channels, 0, 63)) - 1;
  for (int frame = 0; frame < frames;) {
    // A piece ends where a value has to be set anew, or after kMostFrames, whichever comes first.
    const int end = std::min(mAutomation.Advance(frame, frames), frame + kMostFrames);
    Render(in, out, frame, end - frame);
    // Moves the beat along within the buffer, so that each piece starts at its own place: at tempo
    // 120 and a rate of 44100, 441 frames are 0.02 beats.
    mTime.beat += mTime.playing ? (end - frame) * mTime.tempo / 60 / mPlugin->SampleRate() : 0;
    frame = end;
  }
  mAutomation.End();
  return V3_OK;
}

// Input and output may be the same memory.
void Vst3Component::Render(const v3_audio_bus_buffers* in, v3_audio_bus_buffers* out, int frame, int frames) {
  double* inputs[] = {mIn[0], mIn[1]};
  double* outputs[] = {mOut[0], mOut[1]};
  int connected = 0;
  // Both inputs are copied before any output is written; otherwise shared memory would be
  // overwritten before it was read.
  for (int c = 0; c < 2; ++c) {
    const bool has = in && in->channel_buffers_32 && c < in->num_channels && in->channel_buffers_32[c];
    if (has) {
      std::transform(in->channel_buffers_32[c] + frame, in->channel_buffers_32[c] + frame + frames, mIn[c],
                     Finite);
      // Counts up to the last channel present: with only the right one there, it is 2, and the
      // left one is zeros.
      connected = c + 1;
    } else {
      std::fill_n(mIn[c], frames, 0.0);
    }
  }
  if (mIsActive) {
    mPlugin->SetChannelConnections(ERoute::kInput, connected);
    mPlugin->SetTimeInfo(mTime);
    mPlugin->ProcessBlock(inputs, outputs, frames);
  }
  for (int c = 0; c < out->num_channels; ++c) {
    float* target = out->channel_buffers_32[c];
    if (!target) continue;
    // Channels beyond the second, and all of them while inactive, are cleared, since the host's
    // memory may hold anything. Their silence bits stay set.
    if (c >= 2 || !mIsActive) {
      std::fill_n(target + frame, frames, 0.f);
      continue;
    }
    bool silent = true;
    for (int i = 0; i < frames; ++i) {
      target[frame + i] = static_cast<float>(mOut[c][i]);
      // Compared after the conversion to float, as that is what the host gets: a double too small
      // for it counts as silent.
      silent &= target[frame + i] == 0;
    }
    // Bits are only cleared here, never set, so one piece with sound is enough to mark the channel
    // for the whole buffer.
    if (!silent) out->channel_silence_bitset &= ~(uint64_t{1} << c);
  }
}

// --- Parameters

// Hosts show as many as they have room for, so the list begins with those that can be automated. They know
// each by its number, wherever it stands.
std::vector<int> Vst3Component::ListParams() const {
  std::vector<int> list(static_cast<size_t>(mPlugin->ParamCount()));
  std::iota(list.begin(), list.end(), 0);
  // Stable, so that both groups keep their order: of 0, 1, 2, 3 with 1 not shown, the list becomes
  // 0, 2, 3, 1.
  std::stable_partition(list.begin(), list.end(), [this](int param) { return IsShown(param); });
  return list;
}

bool Vst3Component::IsShown(int param) const {
  const IParam& about = *mPlugin->GetParam(param);
  return about.Type() != IParam::kTypeNone && about.GetCanAutomate();
}

v3_result Vst3Component::GetParamInfo(int32_t index, v3_param_info* info) {
  if (index < 0 || index >= mPlugin->ParamCount() || !info) return V3_INVALID_ARG;
  // The index is a place in the list, the number is the parameter. In the list 0, 2, 3, 1, index 1
  // reports id 2, and all other calls come with that id.
  const int number = mParamList[static_cast<size_t>(index)];
  const IParam* param = mPlugin->GetParam(number);
  *info = {};
  info->param_id = static_cast<v3_param_id>(number);
  info->default_normalised_value = param->ToNormalized(param->GetDefault());
  if (param->Type() == IParam::kTypeNone) {  // only keeps the numbers of the others in place
    WriteText(std::to_string(number), info->title);
    info->flags = V3_PARAM_IS_HIDDEN;
    return V3_OK;
  }
  WriteText(param->GetName(), info->title);
  WriteText(param->GetName(), info->short_title);
  WriteText(param->GetLabel(), info->units);
  // Steps, not values: a list from 0 to 3 has four entries and three steps. For kTypeDouble it
  // stays 0, which means continuous.
  if (param->Type() != IParam::kTypeDouble)
    info->step_count = static_cast<int32_t>(param->GetMax() - param->GetMin());
  // "Read only" would be the honest word, too, but some hosts list those all the same.
  info->flags = !IsShown(number)                     ? V3_PARAM_IS_HIDDEN
                : param->Type() == IParam::kTypeEnum ? V3_PARAM_CAN_AUTOMATE | V3_PARAM_IS_LIST
                                                     : V3_PARAM_CAN_AUTOMATE;
  return V3_OK;
}

v3_result Vst3Component::ValueToText(uint32_t id, double normalized, int16_t* text) {
  const IParam* param = Param(id);
  if (!param || !text) return V3_INVALID_ARG;
  // Texts of this interface have room for 128 units, the closing zero included.
  WriteText(param->DisplayText(param->FromNormalized(normalized)), text, 128);
  return V3_OK;
}

v3_result Vst3Component::TextToValue(uint32_t id, int16_t* text, double* normalized) {
  const IParam* param = Param(id);
  if (!param || !text || !normalized) return V3_INVALID_ARG;
  const auto value = param->StringToValue(ReadText(text, 128));
  // Text that is no value leaves the host's number untouched.
  if (!value) return V3_FALSE;
  *normalized = param->ToNormalized(*value);
  return V3_OK;
}

double Vst3Component::ToPlain(uint32_t id, double normalized) {
  const IParam* param = Param(id);
  // The result has no room for an error, so an unknown id gives the number back as it came.
  return param ? param->FromNormalized(normalized) : normalized;
}

double Vst3Component::ToNormalized(uint32_t id, double plain) {
  const IParam* param = Param(id);
  return param ? param->ToNormalized(plain) : plain;
}

double Vst3Component::GetParam(uint32_t id) {
  const IParam* param = Param(id);
  return param ? param->GetNormalized() : 0;
}

v3_result Vst3Component::SetParam(uint32_t id, double normalized) {
  const IParam* param = Param(id);
  if (!param || param->Type() == IParam::kTypeNone) return V3_INVALID_ARG;
  const int index = static_cast<int>(id);
  // Dropped, yet answered with V3_OK: a parameter that is held, or that the sound has moved on
  // from, would otherwise jump back to an older value.
  if (mHost.IsHeld(index) || mAutomation.IsAhead(index)) return V3_OK;
  // An echo of the present value ends here, before the plug-in is told of a change.
  if (Automation::Has(*param, normalized)) return V3_OK;
  mPlugin->SetParameterFromHost(index, normalized);
  mPlugin->OnValueFromHost(index);
  // Told only when no song movement can explain the value, as lanes send theirs by this same way.
  if (mAutomation.MayComeByHand()) mPlugin->OnTurnedInHost(index);
  return V3_OK;
}

// --- Editor

v3_result Vst3Component::SetHandler(v3_component_handler** handler) {
  mHost.Connect(handler);
  return V3_OK;
}

v3_plugin_view** Vst3Component::CreateView(const char* name) {
  // Compares the text, not the pointer. Any other name gets null, and so does a plug-in without an
  // editor.
  if (!mPlugin->GetConfig().hasEditor || !name || std::string_view(name) != "editor") return nullptr;
  return (new Vst3View(*this))->AsView();
}

void Vst3Component::TakeView(Vst3View& view) {
  // One view at a time: the old one is removed before mView points to the new one, so that its
  // closing can't clear the newcomer.
  if (mView) mView->Removed();
  mView = &view;
  mHost.SetView(&view);
}

void Vst3Component::OnViewClosed(const Vst3View& view) {
  // A view that closes after another has taken its place must leave that one connected.
  if (mView != &view) return;
  mView = nullptr;
  mHost.SetView(nullptr);
}

}  // namespace iplug::vst3
