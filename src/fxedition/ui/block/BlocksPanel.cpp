/*
 * Builds the blocks into one scrolling strip and keeps them in step with the plugin. Which page is
 * open is held in the plugin as one bit for each block, not in the controls; changes go there
 * first, and SyncBlockViews then carries them to buttons and layout. Build must run before
 * everything else, since the other methods use the strip and the wave editor unchecked.
 */
#include "fxedition/ui/block/BlocksPanel.h"

#include <deque>

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/ControlTags.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/block/BlockBuilder.h"
#include "fxedition/ui/block/CustomWaveEditor.h"
#include "fxedition/ui/block/PluginScrollControl.h"
#include "fxedition/ui/links/ModulatableKnob.h"

namespace fxedition {

ZarvineFX& BlocksPanel::Effects() const { return mEditor.plugin; }

void BlocksPanel::Build() {
  strip = mEditor.graphics.AttachControl(new PluginScrollControl);
  // All builders have to live until the links are made. A deque doesn't move its elements as it
  // grows, so references to earlier builders stay valid.
  std::deque<BlockBuilder> blocks;
  for (int b = 0; b < kBlocks; ++b) BuildBlock(blocks.emplace_back(*this, mEditor.graphics, b));
  for (BlockBuilder& block : blocks) block.AddLinks();  // their lists reach into the next block
  // Attached after the strip, so that it lies above the blocks.
  mWaveEditor = mEditor.graphics.AttachControl(new CustomWaveEditor);
  mWaveEditor->Hide(true);
  // Looks the page buttons up by tag, so the blocks must exist by now.
  SyncBlockViews();
}

void BlocksPanel::Layout() {
  const IRECT content = mEditor.Content();
  strip->SetTargetAndDrawRECTs(content);
  strip->Hide(mEditor.IsBoardShown());
  strip->UpdateChildLayout();
  for (ModulatableKnob* knob : knobs) knob->visiblePart = content;  // their dials lie above all
  mWaveEditor->PlaceIn(content);
  // The wave editor isn't part of the strip and wouldn't vanish with it.
  if (mEditor.IsBoardShown()) EndDrawing();
}

void BlocksPanel::Idle() {
  if (strip->IsHidden()) return;
  strip->StepScrollAnimation();
  for (BlockView* view : mShownViews.Among(views, mEditor.graphics)) view->OnIdleTick();
}

void BlocksPanel::OnParamChange(int param, int /*source*/) {
  if (strip->IsHidden() || !FxParamLayout::IsBlockParam(param)) return;
  // The parameters of the blocks start at 0 and lie block by block: kBlockSlots + 3 is slot 3 of
  // block 1.
  const int slot = param % kBlockSlots;
  RedrawBlock(param / kBlockSlots);
  if (slot == kSlotSolo || slot == kSlotOscOn) mEditor.RedrawAll();  // they darken the others
}

void BlocksPanel::RedrawBlock(int block) {
  for (BlockView* view : mShownViews.Among(views, mEditor.graphics)) {
    if (view->block == block) view->SetDirty(false);
  }
}

void BlocksPanel::OnStateLoaded() {
  // The wave being drawn may have been replaced by the loaded state.
  EndDrawing();
  SyncBlockViews();
}

void BlocksPanel::OnWheel(float x, float y, const IMouseMod& mod, float notches) {
  strip->OnMouseWheel(x, y, mod, notches);
}

// ---- What a block shows ----

void BlocksPanel::ShowVocoder(int block, bool show) {
  ShowPage(block, kSlotVocoder, mEditor.plugin.vocoderView, mEditor.plugin.driveCrushView, show);
}
void BlocksPanel::ShowDrive(int block, bool show) {
  ShowPage(block, kSlotFxOn, mEditor.plugin.driveCrushView, mEditor.plugin.vocoderView, show);
}

// Who wants to see an effect wants to hear it.
void BlocksPanel::ShowPage(int block, int slot, iplug::Relaxed<int>& pages,
                           iplug::Relaxed<int>& others, bool show) {
  const int bit = 1 << block, param = FxParamLayout::Block(block, slot);
  // For block 2 the bit is 4: showing turns 1 into 5, hiding turns it back.
  pages = show ? pages | bit : pages & ~bit;
  if (show) {
    // Only one page can be open; with both bits set, IsPageShown would show the drive.
    others = others & ~bit;
    // Hiding the page leaves the effect on.
    if (mEditor.plugin.ParamValue(param) <= 0.5) mEditor.plugin.SendParameterValueFromUI(param, 1);
  }
  SyncBlockViews();
}

void BlocksPanel::SyncBlockViews() {
  for (int b = 0; b < kBlocks; ++b) {
    const auto set = [&](int tag, int pages) {
      // Set as if by the plugin, so that the button's action doesn't run and call ShowPage again.
      mEditor.graphics.GetControlWithTag(tag + b)->SetValueFromDelegate(pages >> b & 1);
    };
    set(kTagVocoderView, mEditor.plugin.vocoderView);
    set(kTagDriveCrushView, mEditor.plugin.driveCrushView);
  }
  strip->UpdateChildLayout();
  mEditor.RedrawAll();
}

void BlocksPanel::ShowLfo(int block, int lfo) {
  mEditor.plugin.lfoTabPage[size_t(block)] = lfo;
  strip->UpdateChildLayout();
  mEditor.RedrawAll();
}

// ---- Copies ----

void BlocksPanel::CopyOrPaste(const OscillatorPart& part) {
  ZarvineFX& effects = mEditor.plugin;
  // Only a click that yields a source pastes; after any other, just the redraw follows.
  if (const OscillatorPart from = part.Click(effects.copied)) {
    effects.Paste(from, part);
    effects.DirtyParametersFromUI();
    effects.Instance().host->StateChanged();  // drawn waves are no parameters
  }
  mEditor.RedrawAll();
}

// ---- Drawn waves ----

void BlocksPanel::DrawShape(int block, int lfo) {
  // The target is set before the editor appears, so that it doesn't show the previous wave.
  mWaveEditor->SetTarget(block, lfo);
  mWaveEditor->Hide(false);
}
void BlocksPanel::EndDrawing() { mWaveEditor->Hide(true); }
bool BlocksPanel::IsDrawing() const { return !mWaveEditor->IsHidden(); }

}  // namespace fxedition
