/*
 * Works out where the guide lines of a modulation source begin and end. FindGuideLines takes the
 * start from FindHandle, then goes through the shared knobs and the controls of the blocks, asks
 * Moves whether the source is linked to each, and lets FindShared or FindInBlock turn a hit into a
 * point. The finders return an empty Point where nothing suitable is shown. Nothing is kept
 * between calls; it all comes from the editor's present state.
 */
#include "ui/modulation/GuideLines.h"

#include <algorithm>

#include "persistence/PanelState.h"
#include "plugin/GlobalLinks.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/modulation/LinkTarget.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/oscillator/ModulatorGainFader.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/PerformanceSources.h"

namespace zarvine {

namespace {

using Point = LinkModeState::Point;

Point CentreOf(const IRECT& r) { return {r.CentreX(), r.CentreY()}; }

// The middle of the first of these controls that is shown.
Point CentreOf(const Editor& editor, std::initializer_list<int> tags) {
  for (const int tag : tags) {
    const IControl* control = editor.graphics.GetControlWithTag(tag);
    if (control && !control->IsHidden()) return CentreOf(control->mRECT);
  }
  return {};
}

Point LfoTab(const Editor& editor, int oscillator, int lfo) {
  const IControl* strip = editor.graphics.GetControlWithTag(kTagLfoTabs + oscillator);
  if (strip->IsHidden()) return {};
  constexpr float kSelected = 0.34f, kOther = 0.22f;  // of the strip's width
  const int selected = editor.plugin.panels.selectedLfoTab[size_t(oscillator)];
  // The selected tab is wider, which shifts the tabs after it by 0.12 of the strip. With tab 1
  // selected, tab 2 has 0.44 + 0.12 = 0.56 before it and is 0.22 wide, so its middle lies at 0.67
  // of the strip.
  const float before = kOther * float(lfo) + (selected < lfo ? kSelected - kOther : 0);
  const float width = selected == lfo ? kSelected : kOther;
  return {strip->mRECT.L + (before + width / 2) * strip->mRECT.Width(), strip->mRECT.CentreY()};
}

Point FindHandle(const Editor& editor, int source) {
  const ModSource found = FindModSource(source);
  if (found.IsOwn()) {
    if (found.row < kOwnArpLength) return LfoTab(editor, found.oscillator, found.row);
    // Rows from kOwnArpLength on have handles of their own, with tags in steps of four per
    // oscillator: oscillator 2 and row kOwnArpLength + 1 give kTagArpSource + 9.
    return CentreOf(editor, {kTagArpSource + 4 * found.oscillator + found.row - kOwnArpLength});
  }
  if (found.IsShared() && found.row < kMacros) {
    return CentreOf(editor,
                    {kTagMacroPanelLink + found.row, kTagMacroLink + found.row, kTagCompactMacros});
  }
  // Single oscillators have no entry of their own in this search; they share the handle listed as
  // kSourceOscillators. panelTag counts along with the table, so the tags from
  // kTagPerformanceSource on must keep the order of kPerformanceSources.
  const bool isOscillator = found.IsShared() && found.row >= kSharedOsc;
  int panelTag = kTagPerformanceSource;
  for (const PerformanceSource& handle : kPerformanceSources) {
    if (handle.id == (isOscillator ? int(kSourceOscillators) : source)) {
      return CentreOf(editor, {panelTag, handle.stripTag, kTagPerformanceLink});
    }
    ++panelTag;
  }
  return {};
}

// kSourceOscillators stands for all the oscillators at once and moves a parameter as soon as one
// of them is linked to it.
bool Moves(const Editor& editor, int source, int param) {
  const auto isLinked = [&](int from) { return IsLink(GetLinkDepth(editor.plugin, from, param)); };
  if (source != kSourceOscillators) return isLinked(source);
  for (int o = 0; o < kOscillators; ++o) {
    if (isLinked(kSourceOscillator + o)) return true;
  }
  return false;
}

// A control of a block, or the button that brings its page.
Point FindInBlock(const Editor& editor, const PanelChild& child) {
  const int o = child.Oscillator();
  const PanelState& panels = editor.plugin.panels;
  if (editor.IsOnShownPage(child)) {
    const auto* fader = dynamic_cast<const ModulatorGainFader*>(child.control);
    // A closed fader can't be pointed at, so the line ends at the control it is anchored to.
    if (fader && !fader->IsOpen()) return CentreOf(fader->anchor->mRECT);
    if (!child.control->IsHidden()) return CentreOf(LinkAreaOf(*child.control));
    return CentreOf(editor.scrollControl->Scroll().Map(child.place));  // scrolled away
  }
  // The LFO pages come last in the enum and in the order of the tabs, so page kLfo1 + 2 is tab 2.
  if (child.page >= PanelPage::kLfo1) {
    return LfoTab(editor, o, int(child.page) - int(PanelPage::kLfo1));
  }
  // A control that belongs to neither the FX nor the vocoder page goes by the page the oscillator
  // has chosen.
  const bool isFx = child.page == PanelPage::kFx ||
                    (child.page != PanelPage::kVocoder && panels.oscillatorFxPage[size_t(o)]);
  return CentreOf(editor, {(isFx ? kTagFxPage : kTagVocoderPage) + o});
}

Point FindShared(const Editor& editor, const ModulatableKnob& knob) {
  if (!knob.IsHidden()) return CentreOf(knob.LinkArea());
  const int param = knob.GetParamIdx();
  if (param < kParamMacro) return {};
  if (param < kParamMacro + kMacros) return CentreOf(editor, {kTagCompactMacros});
  if (!editor.fxOverlay->IsHidden()) return {};  // scrolled away
  const IControl* presets = editor.graphics.GetControlWithTag(kTagPresetDisplay);
  constexpr float kFxButton = 40;  // from its right edge
  if (presets->IsHidden()) return CentreOf(editor, {kTagCompactFx});
  return {presets->mRECT.R - kFxButton, presets->mRECT.CentreY()};
}

}  // namespace

GuideLines FindGuideLines(const Editor& editor, int source) {
  GuideLines lines{FindHandle(editor, source), {}};
  // With no handle shown, the line starts at the anchor that the last press or hover left behind.
  if (!lines.from.IsSet()) lines.from = editor.linkMode.linkAnchor;
  const auto add = [&](Point to, const IRECT& area) {
    // This must precede the clamp, which in an area starting at (0, 0) would turn the pair into a
    // real point. Other negative positions are kept, since a control that is scrolled away may
    // have them, and end at the border.
    if (to.x == -1 && to.y == -1) return;
    to.x = std::clamp(to.x, area.L, area.R);
    to.y = std::clamp(to.y, area.T, area.B);
    const auto isThere = [&](const Point& other) { return other.x == to.x && other.y == to.y; };
    // Targets behind the same button give the same point and need only one line.
    if (std::none_of(lines.to.begin(), lines.to.end(), isThere)) lines.to.push_back(to);
  };
  for (const ModulatableKnob* knob : editor.modulatableKnobs) {
    const int param = knob->GetParamIdx();
    if (GetParamSectionId(param) < 0 && Moves(editor, source, param)) {
      add(FindShared(editor, *knob), editor.graphics.Bounds());
    }
  }
  if (editor.IsAnyOverlayOpen() || !editor.fxOverlay->IsHidden()) return lines;
  const int zoom = editor.scrollControl->Scroll().zoom;
  for (const PanelChild& child : editor.panelChildren) {
    if (zoom >= 0 && zoom != child.section) continue;
    const auto* target = dynamic_cast<const LinkTarget*>(child.control);
    if (!target || dynamic_cast<const ModMultiplierKnob*>(child.control)) continue;
    if (Moves(editor, source, target->LinkedParam())) {
      add(FindInBlock(editor, child), editor.scrollControl->mRECT);  // not on the bars around it
    }
  }
  return lines;
}

}  // namespace zarvine
