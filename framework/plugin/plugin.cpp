/*
 * Carries parameter values between editor, host and sound, and runs the editor's opening and
 * closing and the standalone program's buffers. A change from the editor is passed on at once.
 * SetParameterFromHost and SendParameterValueFromAPI instead leave flags in mPending and
 * mAnyPending, which IdleTick collects on the UI thread, so these calls touch no control
 * themselves. MIDI from the editor travels the other way, through a queue that AppProcess empties
 * before it asks for sound. Host and editor may both be absent; calls meant for them are then
 * skipped.
 */
#include "framework/plugin/plugin.h"

#include <cmath>

#include "framework/plugin/buffer_midi.h"

namespace iplug {

Plugin::Plugin(const InstanceInfo& info, const Config& config)
    : mConfig(config),
      mHost(info.host),
      mParamCount(config.nParams),
      mParams(new IParam[config.nParams]),
      mPending(new std::atomic<uint8_t>[config.nParams]()),
      mLatency(config.latency) {}

Plugin::~Plugin() {}

void Plugin::ProcessBlock(double**, double** outputs, int nFrames) {
  for (int c = 0; c < NChannelsConnected(ERoute::kOutput); ++c) {
    if (outputs[c]) std::fill_n(outputs[c], nFrames, 0.0);
  }
}

void Plugin::BeginInformHostOfParamChangeFromUI(int paramIdx) {
  if (mHost) mHost->BeginEdit(paramIdx);
}

void Plugin::EndInformHostOfParamChangeFromUI(int paramIdx) {
  if (mHost) mHost->EndEdit(paramIdx);
}

void Plugin::SendParameterValueFromUI(int paramIdx, double normalized) {
  IParam* param = GetParam(paramIdx);
  if (!param) return;
  BeforeParamChangeFromUI(paramIdx);
  // Set rounds to the step even where FromNormalized doesn't: from 0 to 10 in steps of 1, 0.33 is
  // stored as 3, and the host is told 0.3.
  param->Set(param->FromNormalized(normalized));
  OnParamChange(paramIdx);
  OnParamChangeUI(paramIdx, kUI);
  if (mHost) mHost->ParamEdited(paramIdx, param->GetNormalized());
}

void Plugin::SendParameterValueFromDelegate(int paramIdx, double value, bool normalized) {
  const IParam* param = GetParam(paramIdx);
  if (!param) return;
  OnParamChangeUI(paramIdx, kDelegate);
  if (mView) mView->ShowParameterValue(paramIdx, normalized ? value : param->ToNormalized(value));
}

// The value is read when it is shown: by then a newer one may have come.
void Plugin::SendParameterValueFromAPI(int paramIdx, double, bool) {
  if (!InRange(paramIdx)) return;
  // The parameter's own flag is set before mAnyPending, so an idle tick that sees the second also
  // finds the first.
  mPending[paramIdx].fetch_or(kShow, std::memory_order_release);
  mAnyPending.store(true, std::memory_order_release);
}

void Plugin::SetParameterFromHost(int paramIdx, double normalized) {
  IParam* param = GetParam(paramIdx);
  if (!param) return;
  param->SetNormalized(normalized);
  OnParamChange(paramIdx);
  mPending[paramIdx].fetch_or(kShow | kTellUI, std::memory_order_release);
  mAnyPending.store(true, std::memory_order_release);
}

void Plugin::DirtyParametersFromUI() {
  if (!mHost) return;
  for (int i = 0; i < mParamCount; ++i) mHost->ParamEdited(i, mParams[i].GetNormalized());
}

void Plugin::OnParamReset(EParamSource) {
  for (int i = 0; i < mParamCount; ++i) OnParamChange(i);
}

bool Plugin::SerializeParams(IByteChunk& chunk) const {
  for (int i = 0; i < mParamCount; ++i) chunk.Put(mParams[i].Value());
  return true;
}

int Plugin::UnserializeParams(const IByteChunk& chunk, int pos) {
  // Checking the whole length first leaves every parameter untouched when the chunk is too short.
  if (!chunk.Holds(int64_t{mParamCount} * sizeof(double), pos)) return -1;
  for (int i = 0; i < mParamCount; ++i) {
    double value = 0.0;
    pos = chunk.Get(&value, pos);
    // Clamped but not rounded, so that automated values between steps survive saving. Nobody is
    // notified here; OnParamReset calls OnParamChange for all.
    mParams[i].Store(std::isfinite(value) ? std::clamp(value, mParams[i].GetMin(), mParams[i].GetMax())
                                          : mParams[i].GetDefault());
  }
  return pos;
}

void Plugin::SendMidiMsgFromUI(const IMidiMsg& msg) {
  mUIMidi.Push(msg);
}

void Plugin::SetLatency(int frames) {
  mLatency = frames;
  if (mHost) mHost->LatencyChanged(frames);
}

void Plugin::SetSampleRate(double rate) {
  if (std::isfinite(rate) && rate > 0.0) mSampleRate = rate;
}

void Plugin::AppProcess(double** inputs, double** outputs, int nFrames) {
  {
    BufferMidi buffer(nFrames, [this](const IMidiMsg& msg) { ProcessMidiMsg(msg); });
    IMidiMsg msg;
    for (MidiQueue* queue : {&mDeviceMidi, &mUIMidi}) {
      while (queue->Pop(msg)) buffer.Add(msg);
      if (queue->TakeLostEnd()) {
        // Which note lost its end is unknown, so all 16 channels are told to end theirs.
        for (int c = 0; c < 16; ++c) buffer.Add(IMidiMsg::ControlChange(IMidiMsg::kAllNotesOff, 0, 0, c));
      }
    }
  }
  SysExMsg sysEx;
  while (mDeviceSysEx.Pop(sysEx)) ProcessSysEx(sysEx.mOffset, sysEx.mData, sysEx.mSize);
  ProcessBlock(inputs, outputs, nFrames);
}

void Plugin::DropWaitingNoteOns() {
  mDeviceMidi.DropNoteOns();
  mUIMidi.DropNoteOns();
}

bool Plugin::OpenWindow(void* parent) {
  if (mView || !mMakeGraphicsFunc) return false;
  mView = mMakeGraphicsFunc();
  if (!mView) return false;
  // The layout runs before the window is shown, and with mView already set, so Graphics() works
  // inside it.
  RunLayout(mView->AsGraphics());
  if (!mView->OpenWindow(parent)) {
    mView.reset();
    return false;
  }
  OnUIOpen();
  return true;
}

void Plugin::CloseWindow() {
  if (!mView) return;
  mView->CloseWindow();
  OnUIClose();
  // The move empties mView, so the view is called through a reference. From then on Graphics()
  // gives null, and the view itself decides when it is deleted.
  IEditorView& view = *mView;
  view.Retire(std::move(mView));
}

void Plugin::OnParentWindowResize(int width, int height) {
  if (mView) mView->OnParentWindowResize(width, height);
}

void Plugin::IdleTick() {
  // Cleared before the scan: a change that arrives meanwhile sets it again and is handled at the
  // next tick. Clearing it afterwards could lose that change.
  if (mAnyPending.exchange(false, std::memory_order_acq_rel)) {
    for (int i = 0; i < mParamCount; ++i) {
      if (mPending[i].load(std::memory_order_relaxed) == 0) continue;
      // The flags are taken before the value is read, so a change after the reading has set them
      // anew.
      const uint8_t pending = mPending[i].exchange(0, std::memory_order_acq_rel);
      if (pending & kTellUI) OnParamChangeUI(i, kHost);
      if (mView) mView->ShowParameterValue(i, mParams[i].GetNormalized());
    }
  }
  OnIdle();
}

}  // namespace iplug
