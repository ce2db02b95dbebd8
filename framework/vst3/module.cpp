/*
 * Answers the host's search for plug-ins with one shared factory that describes a single class and
 * makes its instances. PluginFactory hands out a counted reference; the host reads the
 * descriptions, may leave its context, and creates components, which get the context that is there
 * at that moment. One mutex guards the factory's pointer and count, another one the making of
 * instances.
 */
#include "framework/vst3/module.h"

#include <mutex>

#include "framework/vst3/interface.h"
#include "framework/vst3/vst3_component.h"

namespace iplug::vst3 {
namespace {

constexpr char kCategory[] = "Audio Module Class", kInterfaceVersion[] = "VST 3.8.0";
constexpr int32_t kUnicode = 16, kManyInstances = 0x7FFFFFFF;

// What the host asks for plug-ins. It goes with its last reference; the next call makes another one.
class Factory {
 public:
  static Factory* Get(const Module& module);
  void* AsObject() { return &mFace; }

  v3_result QueryInterface(const uint8_t* id, void** object);
  uint32_t AddRef();
  uint32_t Release();
  v3_result GetInfo(v3_factory_info* info);
  int32_t CountClasses() { return 1; }
  v3_result GetClass(int32_t index, v3_class_info* info);
  v3_result GetClass2(int32_t index, v3_class_info_2* info);
  v3_result GetClass3(int32_t index, v3_class_info_3* info);
  v3_result Create(const uint8_t* classId, const uint8_t* interfaceId, void** object);
  v3_result SetHostContext(v3_funknown** context);

 private:
  explicit Factory(const Module& module);
  template <class Info>
  bool Describe(int32_t index, Info* info) const;

  // Static, because it has to outlast the factory: Release still holds it after taking the last
  // one out of sFactory.
  static std::mutex sMutex;
  static Factory* sFactory;

  const Module& mModule;
  // The host keeps the address of this, so a Factory must not be moved or copied.
  Face<Factory> mFace;
  uint32_t mReferences = 0;
  Ref<v3_funknown> mContext;
};

std::mutex Factory::sMutex;
Factory* Factory::sFactory = nullptr;

// Each newer form only adds functions behind the older ones, so one table, and one Face, serves
// all four interface ids.
constexpr v3_plugin_factory_cpp kTable{{kUnknown<Factory>},
                                       {kCall<&Factory::GetInfo>, kCall<&Factory::CountClasses>,
                                        kCall<&Factory::GetClass>, kCall<&Factory::Create>},
                                       {kCall<&Factory::GetClass2>},
                                       {kCall<&Factory::GetClass3>, kCall<&Factory::SetHostContext>}};

Factory::Factory(const Module& module) : mModule(module), mFace{&kTable, this} {}

Factory* Factory::Get(const Module& module) {
  const std::lock_guard lock(sMutex);
  if (!sFactory) sFactory = new Factory(module);
  ++sFactory->mReferences;
  return sFactory;
}

uint32_t Factory::AddRef() {
  const std::lock_guard lock(sMutex);
  return ++mReferences;
}

uint32_t Factory::Release() {
  // Declared before the lock, so destroyed after it: the factory goes, and gives back the host's
  // context, once the mutex is free again.
  std::unique_ptr<Factory> last;
  const std::lock_guard lock(sMutex);
  if (--mReferences > 0) return mReferences;
  last.reset(std::exchange(sFactory, nullptr));
  return 0;
}

v3_result Factory::QueryInterface(const uint8_t* id, void** object) {
  const bool known =
      IsOneOf(id, v3_funknown_iid, v3_plugin_factory_iid, v3_plugin_factory_2_iid, v3_plugin_factory_3_iid);
  *object = known ? &mFace : nullptr;
  if (!known) return V3_NO_INTERFACE;
  AddRef();
  return V3_OK;
}

v3_result Factory::GetInfo(v3_factory_info* info) {
  if (!info) return V3_INVALID_ARG;
  *info = {};
  WriteText(mModule.vendor, info->vendor);
  WriteText(mModule.url, info->url);
  WriteText(mModule.email, info->email);
  info->flags = kUnicode;
  return V3_OK;
}

// What all three forms begin with.
template <class Info>
bool Factory::Describe(int32_t index, Info* info) const {
  if (index != 0 || !info) return false;
  *info = {};
  // The highest byte of each number comes first: 0x11223344 gives 11, 22, 33, 44 on every machine.
  for (int i = 0; i < 16; ++i)
    info->class_id[i] = static_cast<uint8_t>(mModule.id[i / 4] >> (24 - i % 4 * 8));
  info->cardinality = kManyInstances;
  WriteText(kCategory, info->category);
  WriteText(mModule.name, info->name);
  // The oldest form has none of these fields.
  if constexpr (!std::is_same_v<Info, v3_class_info>) {
    info->class_flags = V3_SIMPLE_MODE;
    WriteText(mModule.kind, info->sub_categories);
    WriteText(mModule.version, info->version);
    WriteText(kInterfaceVersion, info->sdk_version);
  }
  return true;
}

v3_result Factory::GetClass(int32_t index, v3_class_info* info) {
  return Describe(index, info) ? V3_OK : V3_INVALID_ARG;
}

v3_result Factory::GetClass2(int32_t index, v3_class_info_2* info) {
  return Describe(index, info) ? V3_OK : V3_INVALID_ARG;
}

v3_result Factory::GetClass3(int32_t index, v3_class_info_3* info) {
  return Describe(index, info) ? V3_OK : V3_INVALID_ARG;
}

// Instances are made one after the other, whichever threads ask.
v3_result Factory::Create(const uint8_t* classId, const uint8_t* interfaceId, void** object) {
  static std::mutex making;
  v3_class_info known;
  if (!object || !classId || !interfaceId) return V3_INVALID_ARG;
  *object = nullptr;
  // Compares with the same bytes that the host was told, so the conversion of the id stands in one
  // place.
  if (!Describe(0, &known) || !v3_tuid_match(classId, known.class_id)) return V3_NO_INTERFACE;
  const std::lock_guard lock(making);
  // The factory's own lock isn't held here, so references can be counted while a plug-in is being
  // built.
  auto* component = new Vst3Component(mModule.make, mContext.Get());
  const v3_result result = component->QueryInterface(interfaceId, object);
  // Gives back the maker's reference; the one that QueryInterface added stays with the host.
  component->Release();
  return result;
}

v3_result Factory::SetHostContext(v3_funknown** context) {
  // The old context is swapped into the temporary, which releases it. Null leaves none.
  mContext = Ref<v3_funknown>(context);
  return V3_OK;
}

}  // namespace

void* PluginFactory(const Module& module) {
  return Factory::Get(module)->AsObject();
}

}  // namespace iplug::vst3
