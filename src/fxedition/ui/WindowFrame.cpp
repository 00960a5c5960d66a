#include "fxedition/ui/WindowFrame.h"

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/ControlTags.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/links/Links.h"
#include "ui/kit/AboutOverlayControl.h"
#include "ui/kit/AnnouncerOverlay.h"
#include "ui/kit/CustomCornerResizer.h"
#include "ui/kit/ScaleMenuButton.h"

namespace fxedition {

namespace {

constexpr float kWindowScales[] = {0.5f, 0.55f, 0.6f, 0.65f, 0.7f, 0.75f, 1.5f};

}  // namespace

void WindowFrame::Build() {
  IGraphics& graphics = mEditor.graphics;
  mScale = graphics.AttachControl(
      new ScaleMenuButton(
          {}, kWindowScales,
          {.showMenu = [this](IControl& button, IPopupMenu& menu,
                              const IRECT& r) { mEditor.ShowMenu(button, menu, r); },
           .choose = [this](float scale) { mEditor.ScaleWindow(scale); },
           .isCovered = [] { return false; }}),
      kTagScaleMenu);
  const NewsSettings settings = ReadNewsSettings();
  auto* news =
      new AnnouncerOverlay({}, {settings.host, settings.port}, [this] { mNews->Hide(true); });
  news->closesBesideCard = false;
  mNews = graphics.AttachControl(news);
  mAbout = graphics.AttachControl(
      new AboutOverlayControl({}, std::string("Quendry Zarvine FX v ") + kVersion,
                              settings.productPage, [this] { mAbout->Hide(true); }));
  mNews->Hide(true);
  mAbout->Hide(true);
  auto* readout = new DebugOverlay({10, 10, 300, 40});
  mResizer = graphics.AttachControl(
      new CustomCornerResizer(
          {}, *readout, [this](float width, float height) { mEditor.ResizeWindow(width, height); },
          [this] { mEditor.RestoreWindow(); }, [this] { mEditor.links->EndLinkDrag(); }),
      kTagCornerResizer);
  graphics.AttachControl(readout);
  mHints = graphics.AttachControl(new HintBubble);
}

void WindowFrame::Layout() {
  const IRECT window = mEditor.graphics.Bounds();
  mNews->SetTargetAndDrawRECTs(window);
  mAbout->SetTargetAndDrawRECTs(window);
  mHints->SetTargetAndDrawRECTs(window);
  mScale->SetTargetAndDrawRECTs({window.R - 115, window.B - 40, window.R - 55, window.B - 10});
  mResizer->SetTargetAndDrawRECTs({window.R - 50, window.B - 50, window.R, window.B});
}

void WindowFrame::Idle() {
  constexpr int64_t kDelay = 1'000'000'000;  // ns
  mHints->FollowPointer(ZarvineFX::GetHint, HintLook::Plain(), kDelay);
}

bool WindowFrame::TakeKey(const IKeyPress& key) {
  if (key.code != IKeyPress::kEscape) return false;
  for (Overlay* overlay : {mAbout, mNews}) {
    if (overlay->IsHidden()) continue;
    overlay->Hide(true);
    return true;
  }
  return false;
}

}  // namespace fxedition
