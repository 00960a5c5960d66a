#include "ui/main/MiniKeyboardControl.h"

#include <cmath>

#include "engine/ZarvineDSP.h"
#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/kit/OctaveKeys.h"
#include "ui/shell/Editor.h"

namespace zarvine {

MiniKeyboardControl::MiniKeyboardControl(const IRECT& r, int param)
    : BlockWidget(r, param), mOscillator(param / kBlockSlots) {
  mDblAsSingleClick = true;
}

int MiniKeyboardControl::Mask() const { return int(std::lround(GetParam()->Plain(GetValue()))); }

void MiniKeyboardControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  const int note = OctaveKeyAt(mRECT, x, y);
  if (note < 0) return;
  const int bit = 1 << note;
  SetValueFromUserInput(GetParam()->Normalize(Mask() ^ bit));
  if (!IsForAllOscillators(*this, mod)) return;
  Zarvine& plugin = PluginOf(*this);
  for (int o = 0; o < kOscillators; ++o) {
    const int param = ParamIndex::Block(o, kSlotMidiMap);
    const int others = int(plugin.ParamValue(param)) & ~bit;
    plugin.SendParameterValueFromUI(param, GetParam()->Normalize(others | (Mask() & bit)));
  }
}

void MiniKeyboardControl::Draw(IGraphics& g) {
  const Zarvine& plugin = PluginOf(*this);
  const bool showsSound = plugin.panels.noteHighlight[size_t(mOscillator)];
  const int sounding = showsSound ? plugin.engines[size_t(mOscillator)].SoundingPitchClasses() : 0;
  DrawOctaveKeys(g, mRECT, Mask(), sounding);
}

}  // namespace zarvine
