#include "framework/modules/Vst3View.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "framework/modules/EditorSize.h"

namespace iplug::vst3 {

bool Vst3View::AskFor(int width, int height) {
  const Kept<Vst3View> self = Keep(this);  // the host may let go of it
  StopAskingAgain();
  mIsFixed = width < mLeast.width || height < mLeast.height;
  mLeast = {std::min(width, mLeast.width), std::min(height, mLeast.height)};
  Rect size{0, 0, width, height};
  const bool accepted = mFrame && mFrame->ResizeView(this, &size) == kOk;
  const bool wasFixed = std::exchange(mIsFixed, false);
  if (!accepted || !wasFixed || CanResize() != kOk || mOwner->openView != this) return accepted;
  constexpr int64_t kUntilTheHostKnows = 60'000'000;  // ns
  mAsksAgain = UiLoop::Get().AddTimer(kUntilTheHostKnows, [this, width, height] {
    StopAskingAgain();
    mOwner->Editor().AskForSize([&] { return AskFor(width, height); });
  });
  return true;
}

void Vst3View::StopAskingAgain() {
  if (mAsksAgain) UiLoop::Get().Remove(std::exchange(mAsksAgain, 0));
}

Result Vst3View::IsPlatformTypeSupported(const char* type) {
  return type && !std::strcmp(type, kX11Window) ? kOk : kNo;
}

Result Vst3View::Attached(void* parent, const char* type) {
  if (IsPlatformTypeSupported(type) != kOk || mOwner->openView) return kNo;
  mOwner->openView = this;  // the editor may want another size at once
  if (!mOwner->Editor().Open(parent)) {
    mOwner->openView = nullptr;
    return kNo;
  }
  mLoop.Take(mFrame.get());
  return kOk;
}

Result Vst3View::Removed() {
  StopAskingAgain();
  if (mOwner->openView && mOwner->openView != this) return kOk;
  mLoop.Return();
  mOwner->Editor().Close();  // also one that only told its size
  mOwner->openView = nullptr;
  return kOk;
}

Result Vst3View::SetFrame(Frame* frame) {
  mFrame = Keep(frame);
  return kOk;
}

Result Vst3View::GetSize(Rect* size) {
  if (!size) return kInvalidArgument;
  const igraphics::PixelSize pixels = EditorSize(mOwner->Plugin());
  *size = {0, 0, pixels.width, pixels.height};
  if (mLeast.width == 0) mLeast = pixels;
  return kOk;
}

Result Vst3View::OnSize(Rect* size) {
  // Some hosts tell of an empty window before they show it.
  if (!size || size->right <= size->left || size->bottom <= size->top) return kInvalidArgument;
  FitEditor(mOwner->Plugin(), {size->right - size->left, size->bottom - size->top});
  return kOk;
}

Result Vst3View::CanResize() {
  return mOwner->Plugin().Config().hostMayResize && !mIsFixed ? kOk : kNo;
}

Result Vst3View::CheckSizeConstraint(Rect* size) {
  if (!size) return kInvalidArgument;
  const igraphics::PixelSize fit =
      LimitEditorSize(mOwner->Plugin(), {size->right - size->left, size->bottom - size->top});
  size->right = size->left + fit.width;
  size->bottom = size->top + fit.height;
  return kOk;
}

}  // namespace iplug::vst3
