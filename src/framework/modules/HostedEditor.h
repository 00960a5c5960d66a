#pragma once

#include "framework/core/PluginBase.h"
#include "framework/modules/ModuleParts.h"

namespace iplug {

// The editor in a host's window. Where it asks for another size, one of its own handlers waits for
// the answer: a host that closes it meanwhile, to open another, has it closed right afterwards. UI
// thread.
class HostedEditor {
 public:
  explicit HostedEditor(PluginBase& plugin) : mPlugin(plugin) {}

  bool Open(void* window) {
    if (mCloses) Close();
    return !mCloses && mPlugin.OpenEditor(window);
  }
  void Close() {
    mCloses = mAsks;
    if (!mCloses) return mPlugin.CloseEditor();
    mPlugin.Post([this] {
      if (mCloses) Close();
    });
  }
  template <typename Ask>
  bool AskForSize(Ask ask) {
    mAsks = true;
    const bool accepted = AskHost(ask);
    mAsks = false;
    return accepted && !mCloses;
  }

 private:
  PluginBase& mPlugin;
  bool mAsks = false, mCloses = false;
};

}  // namespace iplug
