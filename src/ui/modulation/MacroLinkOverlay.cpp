#include "ui/modulation/MacroLinkOverlay.h"

#include "ui/kit/SourceColours.h"
#include "ui/modulation/GuideLines.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

MacroLinkOverlay::MacroLinkOverlay(const IRECT& r) : IControl(r) { mPaintedOnly = true; }

// The keyboard stays playable, so that links can be heard while they are made.
bool MacroLinkOverlay::IsHit(float x, float y) const {
  const Editor& editor = EditorOf(*this);
  return IControl::IsHit(x, y) && editor.linkMode.IsPicking() &&
         !FindModSource(editor.linkMode.source).IsOwn() && !editor.IsBlockingOverlayVisible() &&
         !editor.IsKeyAt(x, y);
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
  if (source < 0 || editor.IsBlockingOverlayVisible() || !editor.sequencer->IsHidden()) return;
  const IColor colour = ModSourceColour(source);
  const GuideLines lines = FindGuideLines(editor, source);
  if (!lines.from.IsSet()) return;
  for (const LinkModeState::Point& to : lines.to) {
    g.DrawLine(colour, lines.from.x, lines.from.y, to.x, to.y, 2);
    g.FillCircle(colour, to.x, to.y, 4);
  }
  if (!mode.IsLinking() || FindModSource(source).IsOwn()) return;

  // The source on its way.
  constexpr IColor kShadow{80, 0, 0, 0};
  constexpr float kRadius = 6;
  const LinkModeState::Point from = lines.from, to = mode.pointer;
  g.DrawLine(kShadow, from.x + 1, from.y + 1, to.x + 1, to.y + 1, 3);
  g.DrawLine(colour, from.x, from.y, to.x, to.y, 2.5f);
  g.FillCircle(kShadow, to.x + 1, to.y + 1, kRadius + 1);
  g.FillCircle(colour.WithAlpha(mode.IsDragging() ? 255 : 191), to.x, to.y, kRadius);
  g.DrawCircle(IColor::Opaque(255, 255, 255), to.x, to.y, kRadius, 1.5f);
}

}  // namespace zarvine
