// Which controls of an oscillator's block are there: main controls, vocoder or FX page, LFO tab.
#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {

bool Editor::IsOnShownPage(const PanelChild& child) const {
  const size_t o = size_t(child.Oscillator());
  const PanelState& panels = plugin.panels;
  const bool fx = panels.oscillatorFxPage[o], vocoder = panels.oscillatorVocoderPage[o] && !fx;
  const auto playsSample = [&] {
    return int(plugin.ParamValue(ParamIndex::Block(int(o), kSlotWaveform))) == kWaveSample;
  };
  switch (child.page) {
    case PanelPage::kAlways:
      return true;
    case PanelPage::kMain:
      return !fx && !vocoder;
    case PanelPage::kVocoder:
      return vocoder;
    case PanelPage::kFx:
      return fx;
    case PanelPage::kSampler:
      return !fx && !vocoder && playsSample();
    case PanelPage::kSamplerAllPages:
      return playsSample();
    default:
      return child.page == LfoPage(panels.selectedLfoTab[o]);
  }
}

void Editor::UpdateOscillatorSectionVisibility(int oscillator, bool redraw) {
  if (oscillator < 0 || oscillator >= kOscillators) return;
  const size_t o = size_t(oscillator);
  const auto show = [&](int tag, bool on) {
    graphics.GetControlWithTag(tag + oscillator)->SetValueFromDelegate(on);
  };
  show(kTagFxPage, plugin.panels.oscillatorFxPage[o]);
  show(kTagVocoderPage,
       plugin.panels.oscillatorVocoderPage[o] && !plugin.panels.oscillatorFxPage[o]);
  scrollControl->UpdateChildLayout(true);
  if (redraw) RedrawAll();
}

void Editor::ShowSectionPage(int oscillator, SectionPage page, bool show) {
  const size_t o = size_t(oscillator);
  PanelState& panels = plugin.panels;
  const bool fx = page == SectionPage::kFx;
  const int effect = ParamIndex::Block(oscillator, fx ? kSlotFxOn : kSlotVocoder);
  if (show && plugin.ParamValue(effect) < 0.5) plugin.SendParameterValueFromUI(effect, 1);
  panels.oscillatorFxPage[o] = fx && show;
  panels.oscillatorVocoderPage[o] = !fx && show;
  UpdateOscillatorSectionVisibility(oscillator, true);
}

}  // namespace zarvine
