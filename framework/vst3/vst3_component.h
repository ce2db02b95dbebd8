#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

#include "framework/plugin/hosted_plugin.h"
#include "framework/vst3/automation.h"
#include "framework/vst3/interface.h"
#include "framework/vst3/vst3_host.h"

namespace iplug::vst3 {

// A plug-in as a host sees it: component, processor and controller in one object with one count of
// references. It has a stereo input and a stereo output.
class Vst3Component {
 public:
  using MakePlugin = std::function<std::unique_ptr<HostedPlugin>(IProjectHost&)>;
  // `context` is what the host gave the module, or null. The first reference belongs to the caller.
  Vst3Component(const MakePlugin& make, v3_funknown** context);

  HostedPlugin& GetPlugin() { return *mPlugin; }
  Vst3Host& Host() { return mHost; }
  // The host's loop: from the frame around the editor, if there is one, else from what the host gave before.
  Ref<v3_run_loop> FindRunLoop(void* frame) const;
  // There is one editor at a time: a second one takes over, and the first one stays empty.
  void TakeView(Vst3View& view);
  void OnViewClosed(const Vst3View& view);

  // --- What every interface has
  v3_result QueryInterface(const uint8_t* id, void** object);
  uint32_t AddRef() { return ++mReferences; }
  uint32_t Release();
  v3_result Initialize(v3_funknown** context);
  v3_result Terminate();

  // --- Component
  v3_result GetControllerClass(uint8_t*) { return V3_NOT_IMPLEMENTED; }  // it is this one
  v3_result SetIoMode(int32_t) { return V3_NOT_IMPLEMENTED; }
  int32_t GetBusCount(int32_t media, int32_t) { return media == V3_AUDIO ? 1 : 0; }
  v3_result GetBusInfo(int32_t media, int32_t direction, int32_t index, v3_bus_info* info);
  v3_result GetRoutingInfo(v3_routing_info*, v3_routing_info*) { return V3_NOT_IMPLEMENTED; }
  v3_result ActivateBus(int32_t media, int32_t direction, int32_t index, v3_bool active);
  v3_result SetActive(v3_bool active);
  v3_result SetState(v3_bstream** stream);  // [any thread], as the next one
  v3_result GetState(v3_bstream** stream);

  // --- Processor
  v3_result SetArrangements(uint64_t* inputs, int32_t numInputs, uint64_t* outputs, int32_t numOutputs);
  v3_result GetArrangement(int32_t direction, int32_t index, uint64_t* arrangement);
  v3_result CanProcess(int32_t sampleSize) { return sampleSize == V3_SAMPLE_32 ? V3_OK : V3_FALSE; }
  uint32_t GetLatency() { return static_cast<uint32_t>(mPlugin->GetLatency()); }
  v3_result SetupProcessing(v3_process_setup* setup);
  v3_result SetProcessing(v3_bool) { return V3_OK; }
  v3_result Process(v3_process_data* data);  // [audio thread]
  uint32_t GetTail() { return static_cast<uint32_t>(mPlugin->TailFrames()); }
  uint32_t GetTimeNeeds();

  // --- Controller. The component's state is all there is.
  v3_result SetComponentState(v3_bstream**) { return V3_OK; }
  v3_result SetControllerState(v3_bstream**) { return V3_OK; }
  v3_result GetControllerState(v3_bstream**) { return V3_OK; }
  int32_t GetParamCount() { return mPlugin->ParamCount(); }
  v3_result GetParamInfo(int32_t index, v3_param_info* info);
  v3_result ValueToText(uint32_t id, double normalized, int16_t* text);
  v3_result TextToValue(uint32_t id, int16_t* text, double* normalized);
  double ToPlain(uint32_t id, double normalized);
  double ToNormalized(uint32_t id, double plain);
  double GetParam(uint32_t id);
  v3_result SetParam(uint32_t id, double normalized);
  v3_result SetHandler(v3_component_handler** handler);
  v3_plugin_view** CreateView(const char* name);

 private:
  // Nothing inside depends on the host's buffers: longer ones are cut.
  static constexpr int kMostFrames = 1024;

  ~Vst3Component();
  const IParam* Param(uint32_t id) const { return mPlugin->GetParam(static_cast<int>(id)); }
  std::vector<int> ListParams() const;
  bool IsShown(int param) const;
  Automation::Song TakeTime(const v3_process_context* context, int frames);
  void Render(const v3_audio_bus_buffers* in, v3_audio_bus_buffers* out, int frame, int frames);

  std::atomic<uint32_t> mReferences{1};
  Face<Vst3Component> mComponent, mProcessor, mController, mTimeNeeds;
  Ref<v3_funknown> mModuleContext, mContext;
  Vst3Host mHost;
  std::unique_ptr<HostedPlugin> mPlugin;
  const std::vector<int> mParamList;  // numbers in the order that the host sees
  Automation mAutomation;
  Vst3View* mView = nullptr;

  v3_process_setup mSetup{V3_REALTIME, V3_SAMPLE_32, kMostFrames, 44100};
  bool mIsActive = false;
  TimeInfo mTime;
  int64_t mNextFrame = 0;                                // of the song, if it goes on
  double mIn[2][kMostFrames]{}, mOut[2][kMostFrames]{};  // cleared: the first buffer finds their memory ready
};

}  // namespace iplug::vst3
