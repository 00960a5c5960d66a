/*
 * Draws the parts that the overlays for samples have in common, such as ground, buttons and title,
 * and clears the way for the one that is about to show. Labels and titles are fitted to their
 * place before they are drawn. Places come from the caller's rectangle, frame or view, so nothing
 * is kept between calls.
 */
#include "ui/overlays/OverlayFrame.h"

#include "ui/kit/EditorStyles.h"
#include "ui/overlays/ImageSampleOverlay.h"
#include "ui/overlays/SampleEditorOverlay.h"
#include "ui/overlays/SampleSlicerOverlay.h"
#include "ui/overlays/SpectralDisplayOverlay.h"
#include "ui/overlays/VideoSampleOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

// What is too wide gets smaller, to what can still be read.
IText FitText(const IGraphics& g, IText style, const std::string& text, float width) {
  const float wanted = g.MeasureText(style, text).width;
  // Takes width to grow in proportion to size: at size 16, a text 120 wide for a place of 90 gets
  // size 12. The floor of 9 wins over the fit.
  if (wanted > width) style.size = std::max(style.size * width / wanted, 9.0f);
  return style;
}

}  // namespace

void MakeRoomFor(Overlay& overlay) {
  Editor& editor = EditorOf(overlay);
  editor.ClosePerformancePanel();
  auto* slicer = editor.Find<SampleSlicerOverlay>();
  // A slicer that shows has to leave its slice before the loop below hides it. The pointers are
  // followed directly, so the overlays must exist in the editor by now.
  if (slicer != &overlay && !slicer->IsHidden()) slicer->LeaveSlice();
  for (Overlay* other : std::initializer_list<Overlay*>{
           editor.Find<VideoSampleOverlay>(), editor.Find<SpectralDisplayOverlay>(),
           editor.Find<SampleEditorOverlay>(), slicer, editor.Find<ImageSampleOverlay>()}) {
    if (other != &overlay) other->Hide(true);
  }
}

void DrawOverlayBackground(IGraphics& g, const IRECT& r) {
  g.FillRect({250, 40, 40, 40}, r);
  g.DrawRect(IColor::Opaque(100, 100, 100), r);
}

void DrawScrollBar(IGraphics& g, const WaveEditorView& view) {
  const IRECT thumb = view.ThumbX();
  g.FillRect({40, 60, 60, 60}, view.TrackX());
  g.FillRect({160, 100, 100, 100}, thumb);
  g.DrawRect(IColor::Opaque(120, 120, 120), thumb);
}

void DrawOverlayButton(IGraphics& g, const IRECT& r, const std::string& label, float size,
                       bool hovered, const IColor& fill, float outline) {
  g.FillRect(hovered ? IColor::Opaque(90, 90, 90) : fill, r);
  g.DrawRect(IColor::Opaque(140, 140, 140), r, outline);
  if (label.empty()) return;
  const IText style = Bold(size, kWhite);
  g.DrawText(FitText(g, style, label, r.Width() - 6), label, r);
}

void DrawOverlayTitle(IGraphics& g, const OverlayFrame& frame, int buttons,
                      const std::string& text) {
  const IRECT r = frame.Title(buttons);
  const IText style = Bold(std::clamp(0.55f * frame.header, 13.0f, 18.0f), kWhite, Align::Left);
  g.DrawText(FitText(g, style, text, r.Width()), text, r);
}

}  // namespace zarvine
