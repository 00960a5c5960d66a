#include "ui/layout/BlockBuilder.h"

#include "ui/kit/EditorStyles.h"
#include "ui/kit/LEDIndicator.h"
#include "ui/main/SectionZoomTitleHitbox.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/oscillator/DimmingOverlay.h"
#include "ui/oscillator/ForwardingCaptionControl.h"
#include "ui/oscillator/ForwardingPanelControl.h"
#include "ui/oscillator/ForwardingTextControl.h"
#include "ui/oscillator/ForwardingToggleControl.h"
#include "ui/oscillator/HighlightControl.h"
#include "ui/oscillator/ModulatableKnob.h"

namespace zarvine {

BlockBuilder::BlockBuilder(Editor& owner, int block)
    : editor(owner),
      oscillator(block),
      left(BlockLeft(block)),
      right(BlockLeft(block) + kBlockWidth) {}

void BlockBuilder::Enter(IControl* control, int tag, Layer layer) {
  const int zoom = oscillator * kBlockSections + section;
  mPending.push_back({{control, zoom, control->mRECT, page}, tag, layer});
}

void BlockBuilder::Attach() {
  for (int layer = kBase; layer < kLayers; ++layer) {
    for (const Pending& pending : mPending) {
      if (pending.layer != layer) continue;
      editor.panelChildren.push_back(pending.child);
      editor.graphics.AttachControl(pending.child.control, pending.tag);
    }
  }
}

ModulatableKnob* BlockBuilder::AddKnob(int param, const std::string& caption, int column, float top,
                                       const IColor& colour) {
  const float x = Column(column);
  auto* knob = Add(new ModulatableKnob({x - 35, top - 30, x + kKnob + 35, top + kKnob + 40}, param,
                                       caption, KnobStyle(colour), ModulatableKnob::kLabelled));
  const float valueTop = top + kKnob + 22;
  Add(new ForwardingCaptionControl({x - 18, valueTop, x + kKnob + 18, valueTop + 22}, param,
                                   KnobValueText()));
  // The last knobs on the strip have no room at their right.
  const bool opensLeft = x + 240 > kStripWidth;
  const float companion = opensLeft ? x - 7.5f : x + 50;
  Add(new ModMultiplierKnob({companion, top + 5, companion + 190, top + 45}, param, opensLeft),
      kNoTag, kFaders);
  return knob;
}

void BlockBuilder::AddCompanion(IControl& control, int param) {
  auto* companion = new ModMultiplierKnob({}, param);
  companion->target = &control;
  Add(companion, kNoTag, kFaders);
}

void BlockBuilder::AddPanel(const IRECT& r, const IColor& colour, bool takesPointer) {
  Add(new ForwardingPanelControl(r, colour))->SetIgnoreMouse(!takesPointer);
}

void BlockBuilder::AddTitle(const IRECT& r, const std::string& text, const IColor& colour) {
  Add(new ForwardingTextControl(r, text, Bold(16, colour, Align::Left)));
}

void BlockBuilder::AddLamp(const IControl& besides, int param, float size, int tag) {
  const IRECT& r = besides.mRECT;
  const float x = r.R + (r.Width() > 60 ? 3.5f : 3), y = r.CentreY() - 2.5f;
  const IRECT lamp{x, y - size / 2, x + size, y + size / 2};
  Add(new LEDIndicator(lamp.Grow(5), param), tag);
}

ForwardingToggleControl* BlockBuilder::AddSwitch(const IRECT& r, int slot, const char* offText,
                                                 const char* onText) {
  return Add(new ForwardingToggleControl(r, Param(slot), ToggleStyle(), offText, onText));
}

void BlockBuilder::EndSection(const IRECT& title, const IRECT& shade) {
  page = PanelPage::kAlways;
  Add(new HighlightControl(shade, oscillator, section));
  Add(new SectionZoomTitleHitbox(title, oscillator * kBlockSections + section));
  Add(new DimmingOverlay(shade, oscillator), kNoTag, kDimming);
}

}  // namespace zarvine
