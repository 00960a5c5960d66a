/*
 * Draws a line from a source's anchor to the pointer while a link is being made, and marks at the
 * target under the pointer whether a drop would add a link or remove one. Hovering and pressing
 * both store the pointer in the editor's linkMode, which Draw reads back, so the overlay has no
 * state of its own. Drawing needs only IsActive; IsHit asks for more, so the line can be seen
 * while presses go to what lies below.
 */
#include "ui/modulation/ModulationOverlayControl.h"

#include <algorithm>

#include "plugin/GlobalLinks.h"
#include "plugin/ModLinks.h"
#include "ui/kit/SourceColours.h"
#include "ui/modulation/LinkTarget.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

ModulationOverlayControl::ModulationOverlayControl(const IRECT& r) : IControl(r) {
  mPaintedOnly = true;
}

bool ModulationOverlayControl::IsActive() const {
  const Editor& editor = EditorOf(*this);
  return FindModSource(editor.linkMode.source).IsOwn() && editor.midiSeqOverlay->IsHidden();
}

// The keyboards stay playable, so that links can be heard while they are made.
bool ModulationOverlayControl::IsHit(float x, float y) const {
  return IControl::IsHit(x, y) && IsActive() && EditorOf(*this).linkMode.IsPicking() &&
         !EditorOf(*this).PassesLinkClick(x, y);
}

void ModulationOverlayControl::OnMouseDown(float x, float y, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  editor.linkMode.pointer = {x, y};
  // A press that drops no link ends the mode, so a picked source is put down by clicking beside
  // the targets.
  if (!editor.DropLinkAt(x, y)) editor.CancelLinkMode();
}

void ModulationOverlayControl::OnMouseOver(float x, float y, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  editor.linkMode.pointer = {x, y};
  editor.UpdateLinkDragHover(x, y, this);
}

void ModulationOverlayControl::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  ForwardMouseWheelToScroll(*this, x, y, mod, notches);
}

void ModulationOverlayControl::Draw(IGraphics& g) {
  if (!IsActive()) return;
  const Editor& editor = EditorOf(*this);
  const LinkModeState& mode = editor.linkMode;
  const IColor colour = ModSourceColour(mode.source);
  const LinkModeState::Point from = mode.linkAnchor, to = mode.pointer;
  g.DrawLine(colour, from.x, from.y, to.x, to.y, 2);
  if (mode.IsDragging()) {
    g.FillCircle(colour, to.x, to.y, 4);
  } else {
    g.FillCircle(colour.WithAlpha(100), to.x, to.y, 5);
  }

  // What a drop here would do.
  const IControl* control = editor.LinkTargetAt(to.x, to.y);
  if (!control) return;
  const int param = dynamic_cast<const LinkTarget*>(control)->LinkedParam();
  const bool isLinked = IsLink(GetLinkDepth(editor.plugin, mode.source, param));
  // Without room for a new link nothing is marked. An existing link passes regardless, since
  // removing it needs no room.
  if (!isLinked && !CanAddLink(editor.plugin, mode.source, param)) return;
  const IRECT area = LinkAreaOf(*control);
  const float x = area.CentreX(), y = area.CentreY();
  if (isLinked) {
    constexpr IColor kRemoveColour{255, 255, 50, 50};
    constexpr float kArm = 8;
    g.DrawLine(kRemoveColour, x - kArm, y - kArm, x + kArm, y + kArm, 3);
    g.DrawLine(kRemoveColour, x - kArm, y + kArm, x + kArm, y - kArm, 3);
  } else if (control->IsArpGrid()) {
    g.DrawRect(colour, area, 2.5f);
  } else {
    // Half the shorter side less 3, but at least 4. An area of 40 by 30 gives 12, so the rings
    // have radii of 12, 14 and 16, each with half the alpha of the one before.
    const float radius = std::max(4.0f, std::min(area.Width(), area.Height()) / 2 - 3);
    for (int ring = 0; ring < 3; ++ring) {
      g.DrawCircle(colour.WithAlpha(255 >> ring), x, y, radius + 2 * float(ring), 2);
    }
  }
}

}  // namespace zarvine
