#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>

#include "framework/plugin/byte_chunk.h"
#include "framework/plugin/editor_view.h"
#include "framework/plugin/host.h"
#include "framework/plugin/midi_msg.h"
#include "framework/plugin/midi_queue.h"
#include "framework/plugin/param.h"

namespace iplug {

struct IKeyPress;

// A plug-in: its parameters, its sound and what its editor may ask of it. Derived classes override the
// virtuals of the first two groups; a host (the standalone program, or a plug-in wrapper) drives the last
// one.
//
// How a value travels:
//   call                          stores  OnParamChange  OnParamChangeUI  controls       host
//   SendParameterValueFromUI      yes     yes            yes, kUI         (the sender's) yes
//   SendParameterValueFromDelegate no     no             yes, kDelegate   all, at once   no
//   SendParameterValueFromAPI     no      no             no               next idle tick no
//   IParam::Set and Store         yes     no             no               no             no
//   SetParameterFromHost          yes     yes, at once   next idle tick   next idle tick -
class Plugin {
 public:
  Plugin(const InstanceInfo& info, const Config& config);
  virtual ~Plugin();
  Plugin(const Plugin&) = delete;
  Plugin& operator=(const Plugin&) = delete;

  // --- Sound -----------------------------------------------------------------------------------------------
  virtual void ProcessBlock(double** inputs, double** outputs, int nFrames);  // the base writes silence
  virtual void ProcessMidiMsg(const IMidiMsg& msg) {}
  virtual void ProcessSysEx(int offset, const uint8_t* data, int size) {}
  virtual void OnReset() {}  // rate and block size are set, no callback runs
  virtual void OnActivate(bool active) {}

  // --- Parameters, state and editor ------------------------------------------------------------------------
  virtual void OnParamChange(int paramIdx) {}                         // on the thread that changed it
  virtual void OnParamChangeUI(int paramIdx, EParamSource source) {}  // [UI thread]
  virtual void BeforeParamChangeFromUI(int paramIdx) {}               // its old value is still there
  virtual void BeginInformHostOfParamChangeFromUI(int paramIdx);      // a gesture opens; overrides call this
  virtual void EndInformHostOfParamChangeFromUI(int paramIdx);        // and closes
  virtual void OnIdle() {}                                            // every 20 ms, editor open or not
  virtual void OnUIOpen() {}
  virtual void OnUIClose() {}  // all controls still exist
  virtual bool OnKeyDown(const IKeyPress& key) { return false; }
  virtual bool OnMessage(int msgTag, int ctrlTag, int size, const void* data) { return false; }
  virtual bool SerializeState(IByteChunk& chunk) const { return SerializeParams(chunk); }
  virtual int UnserializeState(const IByteChunk& chunk, int pos) { return UnserializeParams(chunk, pos); }
  virtual void OnRestoreState() {}
  virtual void Autosave() {}
  virtual void GetBusName(ERoute direction, int bus, int nBuses, std::string& name) const {}
  virtual bool CheckAudioInputPermissions() { return true; }
  virtual bool IsRenderingOffline() const { return false; }  // the program then keeps its devices as they are
  virtual void PushInputAudio(const float* left, const float* right, int nFrames) {}
  virtual void SetInputAudioRouteUsesBluetooth(bool uses) {}
  virtual bool OnHostRequestingAboutBox() { return false; }  // false: the host shows its own
  virtual bool OnHostRequestingProductHelp() { return false; }

  int ParamCount() const { return mParamCount; }
  IParam* GetParam(int paramIdx) { return InRange(paramIdx) ? &mParams[paramIdx] : nullptr; }
  const IParam* GetParam(int paramIdx) const { return InRange(paramIdx) ? &mParams[paramIdx] : nullptr; }

  void SendParameterValueFromUI(int paramIdx, double normalized);
  void SendParameterValueFromDelegate(int paramIdx, double value, bool normalized);
  void SendParameterValueFromAPI(int paramIdx, double value, bool normalized);
  void DirtyParametersFromUI();  // tells the host all values
  void OnParamReset(EParamSource source);
  bool SerializeParams(IByteChunk& chunk) const;            // every value as a double, in index order
  int UnserializeParams(const IByteChunk& chunk, int pos);  // all or nothing; the next position or -1

  void SendMidiMsgFromUI(const IMidiMsg& msg);  // [UI thread] to the next buffer
  igraphics::IGraphics* Graphics() const { return mView ? mView->AsGraphics() : nullptr; }

  const Config& GetConfig() const { return mConfig; }
  double SampleRate() const { return mSampleRate; }
  int BlockSize() const { return mBlockSize; }  // 0 before audio runs
  int NChannelsConnected(ERoute direction) const { return mChannels[direction == ERoute::kOutput]; }
  const TimeInfo& GetTimeInfo() const { return mTimeInfo; }
  void SetLatency(int frames);
  int GetLatency() const { return mLatency; }
  // How much later the inputs bring back what the outputs play, in frames; 0 in a host, which knows it
  // itself, negative until it is known.
  void SetInputDelay(int frames) { mInputDelay.store(frames, std::memory_order_relaxed); }  // [any thread]
  int InputDelay() const { return mInputDelay.load(std::memory_order_relaxed); }
  // Whoever begins to record the inputs wants that delay to stay as it is. The program takes it up once.
  // [any thread]
  void SettleInputs() { mSettlesInputs = true; }
  bool TakeSettleInputs() { return mSettlesInputs && mSettlesInputs.exchange(false); }

  // --- For the host ----------------------------------------------------------------------------------------
  void SetSampleRate(double rate);  // 0 keeps the old one
  void SetBlockSize(int frames) { mBlockSize = frames; }
  void SetChannelConnections(ERoute direction, int count) { mChannels[direction == ERoute::kOutput] = count; }
  void SetTimeInfo(const TimeInfo& info) { mTimeInfo = info; }
  void SetParameterFromHost(int paramIdx, double normalized);  // [audio thread]
  bool RestartAudio() { return mHost && mHost->RestartAudio(); }
  void SendMidiMsg(const IMidiMsg& msg) {  // out of the program
    if (mHost) mHost->SendMidiMsg(msg);
  }

  MidiQueue& DeviceMidi() { return mDeviceMidi; }     // filled by the MIDI thread
  SysExQueue& DeviceSysEx() { return mDeviceSysEx; }  // likewise
  // [audio thread] One buffer of the standalone program: waiting MIDI, then the sound.
  void AppProcess(double** inputs, double** outputs, int nFrames);
  void DropWaitingNoteOns();  // before a stream starts

  bool OpenWindow(void* parent);
  void RunLayout(igraphics::IGraphics* graphics) {
    if (mLayoutFunc) mLayoutFunc(graphics);
  }
  void CloseWindow();
  void OnParentWindowResize(int width, int height);
  void IdleTick();  // [UI thread] every 20 ms: news from the audio thread to the editor, then OnIdle

 protected:
  std::function<std::unique_ptr<IEditorView>()> mMakeGraphicsFunc;
  std::function<void(igraphics::IGraphics*)> mLayoutFunc;
  IPluginHost* Host() const { return mHost; }

 private:
  bool InRange(int paramIdx) const { return paramIdx >= 0 && paramIdx < mParamCount; }

  // What the next idle tick has to show of a parameter.
  enum Pending : uint8_t { kShow = 1, kTellUI = 2 };

  const Config mConfig;
  IPluginHost* const mHost;
  const int mParamCount;
  std::unique_ptr<IParam[]> mParams;
  std::unique_ptr<std::atomic<uint8_t>[]> mPending;
  std::atomic<bool> mAnyPending{false};
  std::unique_ptr<IEditorView> mView;

  MidiQueue mDeviceMidi, mUIMidi;
  SysExQueue mDeviceSysEx;

  double mSampleRate = 44100.0;
  int mBlockSize = 0;
  int mChannels[2] = {2, 2};
  int mLatency = 0;
  std::atomic<int> mInputDelay{0};
  std::atomic<bool> mSettlesInputs{false};
  TimeInfo mTimeInfo;
};

// The names under which the roles of a plug-in are known.
using IPlugAPP = Plugin;
using IPlugProcessor = Plugin;
using IPluginBase = Plugin;
using IEditorDelegate = Plugin;
using IGEditorDelegate = Plugin;

}  // namespace iplug
