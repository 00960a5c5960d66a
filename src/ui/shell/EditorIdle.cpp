#include "ui/shell/EditorIdle.h"

#include "plugin/Zarvine.h"
#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/shell/Editor.h"
#include "ui/shell/HintOverlay.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

void EditorIdle::Tick() {
  Zarvine& plugin = mEditor.plugin;
  mEditor.ServeRequests(plugin.requests.TakeAll());
  plugin.ShowAutomatedParams();
  mEditor.keyboard->UpdateLitKeys();
  mEditor.envelopePreviews.EndOld(plugin.history.paramGroupOpen);
  mEditor.sequencer->IdleTick();
  mEditor.hints->OnIdle();
}

}  // namespace zarvine
