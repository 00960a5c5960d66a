/*
 * Hosts a VST3 module behind the interface of ModuleHost, and also gives direct access to the
 * plug-in's own interfaces. The host is the other side of the conversation, too: Link, Loop and
 * Frame are members that the plug-in calls and counts references to, and they pass what they hear
 * to the host.
 */
#pragma once

#include <map>

#include "framework/modules/Vst3Object.h"
#include "support/ModuleFile.h"
#include "support/ModuleHost.h"

class Vst3Host : public ModuleHost {
 public:
  Vst3Host(double sampleRate, const std::string& module);
  ~Vst3Host() override;

  int ParameterCount() override { return mController->GetParameterCount(); }
  std::vector<int> ListParameters();  // their ids, in the order of the module
  Parameter Describe(int param) override;
  void Set(int param, double normalised) override;
  bool SetByText(int param, const std::string& text) override;
  std::vector<uint8_t> Save() override;
  bool Restore(const std::vector<uint8_t>& state) override;
  Size EditorSize() override;
  bool OpenEditor(uint32_t window) override;
  void CloseEditor() override;
  void Idle() override;  // calls back for each file that is readable, as a host's loop does

  // These lend the plug-in's objects without a new reference, so they are good only as long as the
  // host lives.
  iplug::vst3::Factory& Factory() { return *mFactory; }
  iplug::vst3::Component& Component() { return *mComponent; }
  iplug::vst3::AudioProcessor& Processor() { return *mProcessor; }
  iplug::vst3::View& View();  // of the editor; made when first needed
  int References() { return mLink.Count() + mFrame.Count() + mLoop.Count(); }  // to the host

 private:
  // The host's own objects live in it, whoever refers to them.
  template <typename... Interfaces>
  struct Own : iplug::vst3::Shared<Interfaces...> {
    explicit Own(Vst3Host& host) : host(host) {}
    // Does nothing, because these objects are members: they go with the host, not with the last
    // reference.
    void Delete() override {}
    // Release returns what is left after the extra AddRef is undone. One of these is taken as the
    // object's own, so 0 means that the plug-in holds none.
    int Count() {
      this->AddRef();
      return int(this->Release()) - 1;
    }
    Vst3Host& host;
  };
  struct Link : Own<iplug::vst3::ComponentHandler, iplug::vst3::ComponentHandler2> {
    using Own::Own;
    iplug::vst3::Result BeginEdit(uint32_t id) override;
    iplug::vst3::Result PerformEdit(uint32_t id, double value) override;
    iplug::vst3::Result EndEdit(uint32_t id) override;
    // Accepted without any effect, so a list of parameters that is already cached stays as it is.
    iplug::vst3::Result RestartComponent(int32_t) override { return iplug::vst3::kOk; }
    iplug::vst3::Result SetDirty(uint8_t on) override;
    iplug::vst3::Result RequestOpenEditor(const char*) override { return iplug::vst3::kNo; }
    iplug::vst3::Result StartGroupEdit() override { return iplug::vst3::kOk; }
    iplug::vst3::Result FinishGroupEdit() override { return iplug::vst3::kOk; }
  };
  struct Loop : Own<iplug::vst3::RunLoop> {
    using Own::Own;
    using Handler = iplug::vst3::EventHandler;
    iplug::vst3::Result RegisterEventHandler(Handler* handler, int32_t file) override;
    iplug::vst3::Result UnregisterEventHandler(Handler* handler) override;
    iplug::vst3::Result RegisterTimer(iplug::vst3::TimerHandler*, uint64_t) override;
    iplug::vst3::Result UnregisterTimer(iplug::vst3::TimerHandler*) override;
    // The files to watch, by the handler to call. Idle reads it.
    std::map<Handler*, int> files;
  };
  struct Frame : Own<iplug::vst3::Frame> {
    using Own::Own;
    iplug::vst3::Result QueryInterface(const iplug::vst3::Id& id, void** object) override;
    iplug::vst3::Result ResizeView(iplug::vst3::View* view, iplug::vst3::Rect* size) override;
  };

  void Connect();
  uint32_t IdOfController(int channel, int controller);
  void Play(Block& block) override;

  // The order of the members matters. They are destroyed from last to first, so even if the
  // constructor throws, the interfaces are released first, then the host's objects they may refer
  // to, and the module is unloaded last.
  const ModuleFile mModule;
  // Empty until the first Describe.
  std::vector<int> mListed;
  Link mLink{*this};
  Loop mLoop{*this};
  Frame mFrame{*this};
  iplug::vst3::Kept<iplug::vst3::Factory> mFactory;
  iplug::vst3::Kept<iplug::vst3::Component> mComponent;
  iplug::vst3::Kept<iplug::vst3::AudioProcessor> mProcessor;
  iplug::vst3::Kept<iplug::vst3::EditController> mController;
  iplug::vst3::Kept<iplug::vst3::MidiMapping> mMapping;
  // Null while no editor has been made; View fills it and CloseEditor clears it.
  iplug::vst3::Kept<iplug::vst3::View> mView;
};
