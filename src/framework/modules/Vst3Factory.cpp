// What a VST3 host finds in the module: a factory that describes the plug-in and makes it.
#include "framework/modules/HostText.h"
#include "framework/modules/Vst3Plugin.h"

namespace iplug::vst3 {

namespace {

class Vst3Factory final : public Shared<Factory> {
 public:
  Result QueryInterface(const Id& id, void** object) override {
    const bool later = id == kSecondId || id == kThirdId;
    return Shared::QueryInterface(later ? kId : id, object);
  }

  Result GetFactoryInfo(FactoryInfo* info) override {
    if (!info) return kInvalidArgument;
    *info = {};
    WriteText(Parts().config.maker, info->maker);
    info->flags = FactoryInfo::kUnicode;
    return kOk;
  }

  int32_t CountClasses() override { return 1; }
  Result GetClassInfo(int32_t index, ClassInfo* info) override { return Describe(index, info); }
  Result GetClassInfo2(int32_t index, FullClassInfo<char>* info) override {
    return DescribeFully(index, info);
  }
  Result GetClassInfoUnicode(int32_t index, FullClassInfo<char16_t>* info) override {
    return DescribeFully(index, info);
  }

  Result CreateInstance(const Id* classId, const Id* interfaceId, void** object) override {
    if (!object) return kInvalidArgument;
    *object = nullptr;
    if (!classId || !interfaceId || *classId != PluginId()) return kInvalidArgument;
    const Kept<Component> plugin(MakeInstance([this] { return new Vst3Plugin(mHost.get()); }));
    return plugin ? plugin->QueryInterface(*interfaceId, object) : kInternalError;
  }

  Result SetHostContext(Object* host) override {
    mHost = Keep(host);
    return kOk;
  }

 private:
  void Delete() override {}  // one for as long as the module is loaded

  static Id PluginId() {
    return {0xF2AEE70D, 0x00DE4F4E, Parts().config.makerCode, Parts().config.pluginCode};
  }

  static std::string Version() {
    const uint32_t version = Parts().config.version;
    return std::to_string(version >> 16) + "." + std::to_string(version >> 8 & 255) + "." +
           std::to_string(version & 255);
  }

  template <typename Info>
  static Result Describe(int32_t index, Info* info) {
    if (index != 0 || !info) return kInvalidArgument;
    *info = {};
    info->id = PluginId();
    info->instances = kAnyNumber;
    WriteText(kProcessorCategory, info->category);
    WriteText(Parts().config.name, info->name);
    return kOk;
  }

  template <typename Info>
  static Result DescribeFully(int32_t index, Info* info) {
    const Result result = Describe(index, info);
    if (result != kOk) return result;
    WriteText(Parts().category, info->subCategories);
    WriteText(Parts().config.maker, info->maker);
    WriteText(Version(), info->version);
    WriteText("VST 3.7.2", info->interfaceVersion);
    return kOk;
  }

  Kept<Object> mHost;
};

// Never deleted: at the end of the process, the host's objects may have gone before it.
Vst3Factory& TheFactory() {
  static Vst3Factory& factory = *new Vst3Factory;
  return factory;
}

}  // namespace

}  // namespace iplug::vst3

// ---- What the module exports ----

#define EXPORT extern "C" __attribute__((visibility("default")))

// The first call and the last.
EXPORT bool ModuleEntry(void* /*library*/) { return true; }
EXPORT bool ModuleExit() {
  iplug::vst3::TheFactory().SetHostContext(nullptr);
  return true;
}

EXPORT iplug::vst3::Factory* GetPluginFactory() {
  iplug::vst3::TheFactory().AddRef();
  return &iplug::vst3::TheFactory();
}
