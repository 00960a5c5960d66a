#pragma once

#include <string>
#include <utility>
#include <vector>

#include "engine/ParamIndex.h"
#include "ui/kit/EditorStyles.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {

class ModulatableKnob;
class ForwardingToggleControl;

// Makes the controls of one oscillator's block. Rows of a section's table go through here, so that
// a control is entered once: with its place on the strip, its section and the page it belongs to.
class BlockBuilder {
 public:
  // What lies in front of what, whatever the order in which it is made.
  enum Layer { kBase, kFaders, kMarkers, kButtons, kDimming, kPreviews, kLayers };

  BlockBuilder(Editor& owner, int block);

  Editor& editor;
  const int oscillator;
  const float left, right;  // of the block, on the strip

  BlockSection section = kSectionOsc;
  PanelPage page = PanelPage::kAlways;  // of what is added from now on

  int Param(int slot) const { return oscillator * kBlockSlots + slot; }

  template <typename Control>
  Control* Add(Control* control, int tag = kNoTag, Layer layer = kBase) {
    Enter(control, tag, layer);
    return control;
  }
  void Attach();  // all that was added, from the back to the front

  // ---- What occurs again and again
  static constexpr float kKnob = 58, kColumnPitch = 104, kRowPitch = 113;
  float Column(int column) const { return left + 23 + kColumnPitch * float(column); }

  struct KnobRow {
    int slot;
    const char* caption;
    int column;
    IColor colour;
  };
  // A knob with its value below and its companion, which shows links.
  ModulatableKnob* AddKnob(int param, const std::string& caption, int column, float top,
                           const IColor& colour);
  ModulatableKnob* AddKnob(const KnobRow& row, float top) {
    return AddKnob(Param(row.slot), row.caption, row.column, top, row.colour);
  }
  template <size_t count>
  void AddKnobs(const KnobRow (&rows)[count], float top) {
    for (const KnobRow& row : rows) AddKnob(row, top);
  }
  // What shows the links of a control that isn't a knob.
  void AddCompanion(IControl& control, int param);
  void AddPanel(const IRECT& r, const IColor& colour, bool takesPointer = false);
  void AddTitle(const IRECT& r, const std::string& text, const IColor& colour);
  // A lamp beside a switch shows its parameter, from a distance as well.
  void AddLamp(const IControl& besides, int param, float size = 12, int tag = kNoTag);
  ForwardingToggleControl* AddSwitch(const IRECT& r, int slot, const char* offText,
                                     const char* onText);
  // One of the small buttons on a wave's display, counted from its right corner.
  static IRECT DisplayButton(const IRECT& display, int place) {
    const float x = display.R - 24 - 24 * float(place);
    return {x, display.T + 2, x + 22, display.T + 24};
  }
  // What every section ends with: its frame while it is in focus, the title that zooms it, and the
  // shade over an oscillator that is off.
  void EndSection(const IRECT& title, const IRECT& shade);

 private:
  struct Pending {
    PanelChild child;
    int tag;
    Layer layer;
  };
  void Enter(IControl* control, int tag, Layer layer);

  std::vector<Pending> mPending;
};

// The sections of a block: OscSection.cpp, VcfSection.cpp, LfoSection.cpp, MidiSection.cpp and
// ArpSection.cpp.
void BuildOscSection(BlockBuilder& block);
void BuildVcfSection(BlockBuilder& block);
void BuildLfoSection(BlockBuilder& block);
void BuildMidiSection(BlockBuilder& block);
void BuildArpSection(BlockBuilder& block);

}  // namespace zarvine
