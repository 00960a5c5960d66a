#include "ui/modulation/MacroLinkOverlay.h"

#include "ui/kit/LinkRings.h"
#include "ui/kit/SourceColours.h"
#include "ui/modulation/GuideLines.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

MacroLinkOverlay::MacroLinkOverlay(const IRECT& r) : IControl(r) { mPaintedOnly = true; }

// The keyboards stay playable, so that links can be heard while they are made.
bool MacroLinkOverlay::IsHit(float x, float y) const {
  const Editor& editor = EditorOf(*this);
  return IControl::IsHit(x, y) && editor.linkMode.IsPicking() &&
         !FindModSource(editor.linkMode.source).IsOwn() && !editor.IsBlockingOverlayVisible() &&
         !editor.PassesLinkClick(x, y);
}

void MacroLinkOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  editor.linkMode.pointer = {x, y};
  if (!editor.DropLinkAt(x, y)) editor.CancelLinkMode();
}

void MacroLinkOverlay::OnMouseOver(float x, float y, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  editor.linkMode.pointer = {x, y};
  editor.UpdateLinkDragHover(x, y, this);
}

void MacroLinkOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  ForwardMouseWheelToScroll(*this, x, y, mod, notches);
}

void MacroLinkOverlay::Draw(IGraphics& g) {
  const Editor& editor = EditorOf(*this);
  const LinkModeState& mode = editor.linkMode;
  const int source = mode.IsLinking() ? mode.source : mode.highlightedSource;
  if (source < 0 || editor.IsBlockingOverlayVisible() || !editor.midiSeqOverlay->IsHidden()) return;
  const IColor colour = ModSourceColour(source);
  const GuideLines lines = FindGuideLines(editor, source);
  if (!lines.from.IsSet()) return;
  for (const LinkModeState::Point& to : lines.to) {
    g.DrawLine(colour, lines.from.x, lines.from.y, to.x, to.y, 2);
    g.FillCircle(colour, to.x, to.y, 4);
  }
  if (!mode.IsLinking() || FindModSource(source).IsOwn()) return;

  DrawSourceOnItsWay(g, colour, lines.from.x, lines.from.y, mode.pointer.x, mode.pointer.y,
                     mode.IsDragging());
}

}  // namespace zarvine
