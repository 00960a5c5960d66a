/*
 * Finds controls by tag and marks them for redrawing, so callers need to know neither the editor
 * nor its controls.
 */
#include "ui/shell/RedrawControls.h"

#include "dsp/Slots.h"
#include "framework/graphics/IGraphics.h"
#include "ui/shell/ControlTags.h"

namespace zarvine {

namespace {

// Does nothing without an open editor or a control of that tag. `triggerAction` also runs the
// control's action.
void Redraw(const iplug::PluginBase& plugin, int tag, bool triggerAction = false) {
  iplug::igraphics::IGraphics* graphics = plugin.GetUI();
  if (!graphics) return;
  if (auto* control = graphics->GetControlWithTag(tag)) control->SetDirty(triggerAction);
}

}  // namespace

void RedrawHistoryButtons(iplug::PluginBase& plugin) {
  for (int tag : {kTagUndo, kTagRedo, kTagCompactUndo, kTagCompactRedo}) {
    Redraw(plugin, tag);
  }
}

void RedrawPresetName(iplug::PluginBase& plugin) { Redraw(plugin, kTagPresetDisplay); }

void RedrawWaveforms(iplug::PluginBase& plugin) {
  // Here the action is wanted: a mere redraw would show the old samples.
  for (int o = 0; o < kOscillators; ++o) Redraw(plugin, kTagWaveform + o, true);
}

// Both the keyboard and its highlight button depend on the mask.
void RedrawNoteMask(iplug::PluginBase& plugin, int oscillator) {
  Redraw(plugin, kTagNoteMask + oscillator);
  Redraw(plugin, kTagNoteHighlight + oscillator);
}

void RedrawAll(iplug::PluginBase& plugin) {
  if (plugin.GetUI()) plugin.GetUI()->SetAllControlsDirty();
}

}  // namespace zarvine
