#include "framework/graphics/IGraphics.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>
#include <utility>

#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"
#include "framework/graphics/FileDropTarget.h"

namespace iplug::igraphics {

namespace {

constexpr int kFramesPerSecond = 60;

MakeWindow& WindowMaker() {
  static MakeWindow make;
  return make;
}

}  // namespace

void SetWindowMaker(MakeWindow make) { WindowMaker() = std::move(make); }

std::unique_ptr<PlatformWindow> MakePlatformWindow(IGraphics& graphics) {
  return WindowMaker() ? WindowMaker()(graphics) : nullptr;
}

IGraphics::IGraphics(PluginBase* delegate, int width, int height, int frameRate, float scale)
    : mDelegate(delegate),
      mWidth(width),
      mHeight(height),
      mFramePeriod(1'000'000'000 / (frameRate > 0 ? frameRate : kFramesPerSecond)),
      mUnopened(MakePlatformWindow(*this)),
      mBoundControls(size_t(delegate ? delegate->ParamCount() : 0)),
      mTextEntry(std::make_unique<TextEntry>()),
      mMessageBox(std::make_unique<MessageBox>()),
      mPointer(*this),
      mDropTarget(std::make_unique<FileDropTarget>(*this)),
      mPainter(Raster()) {
  UiLoop::Get();  // without one, this thread becomes the UI thread
  SetSurface(0, 0, scale, mUnopened ? mUnopened->ScreenScale() : 1);
  mPixelSize = PixelsFor(width, height, scale);
  SetSurface(mPixelSize.width, mPixelSize.height, scale, ScreenScale());
  Connect(*mTextEntry);
  Connect(*mMessageBox);
}

IGraphics::~IGraphics() {
  if (mFrameTimer) UiLoop::Get().Remove(mFrameTimer);
  mTags.clear();  // destructors of controls may still look for others
  mControls.clear();
}

// ---- Life of the editor ----

bool IGraphics::MakeWindow(void* parentWindow, const std::string& title) {
  mWindow = std::move(mUnopened);
  if (!mWindow) return false;
  if (!mWindow->Open(parentWindow, mPixelSize.width, mPixelSize.height, title)) {
    mWindow.reset();
    return false;
  }
  mFrameTimer = UiLoop::Get().AddTimer(mFramePeriod, [this] { Frame(); });
  return true;
}

bool IGraphics::Open(void* parentWindow) {
  if (!MakeWindow(parentWindow, mDelegate ? mDelegate->Config().name : "")) return false;
  if (mDelegate) mDelegate->RunLayout(*this);
  mWindow->Show();
  return true;
}

bool IGraphics::OpenWindow(const std::string& title, std::function<void()> closed) {
  mClosed = std::move(closed);
  return MakeWindow(nullptr, title);
}

void IGraphics::Close() {
  SetControlValueAfterPopupMenu(nullptr);
  mTextEntry->Close();
  mMessageBox->CloseAll();
  mDialogs.clear();
  mAfterFrame.clear();
  mPointer.CancelAll();
  mPointer.LetGo();
}

// The caller is the window itself, which CloseEditor deletes.
void IGraphics::WindowClosed() {
  if (PluginBase* delegate = mDelegate) delegate->Post([delegate] { delegate->CloseEditor(); });
  if (mClosed) mClosed();
}

// ---- Size ----

PixelSize IGraphics::PixelsFor(int width, int height, float scale) const {
  const float total = scale * ScreenScale();
  return {int(std::lround(float(width) * total)), int(std::lround(float(height) * total))};
}

bool IGraphics::Resize(int width, int height, float scale, bool resizeWindow) {
  assert(IsUiThread());
  if (mDrawing) {
    OutsideDraw([=, this] { Resize(width, height, scale, resizeWindow); });
    return true;
  }
  const PixelSize pixels = PixelsFor(width, height, scale);
  const bool ask = mWindow && resizeWindow && Host() &&
                   (pixels.width != mPixelSize.width || pixels.height != mPixelSize.height);
  bool accepted = true;
  if (ask) {
    // The host may give the window its new size before it answers.
    mAskingHost = true;
    accepted = Host()->RequestResize(pixels.width, pixels.height);
    mAskingHost = false;
  }
  if (accepted) {
    const bool newWindowSize = !mWindow || resizeWindow;
    ApplySize(width, height, scale, newWindowSize ? pixels : mPixelSize);
    if (mWindow && resizeWindow) mWindow->SetSize(pixels.width, pixels.height);
  }
  if (const auto reported = std::exchange(mReportedSize, std::nullopt)) {
    WindowResized(reported->width, reported->height);
  }
  return accepted;
}

void IGraphics::WindowResized(int pixelWidth, int pixelHeight) {
  if (mAskingHost) {
    mReportedSize = {pixelWidth, pixelHeight};
    return;
  }
  if (pixelWidth == mPixelSize.width && pixelHeight == mPixelSize.height) return;
  const auto units = [this](int pixels, int smallest, int largest) {
    const int size = int(std::lround(float(pixels) / TotalScale()));
    return std::max(largest > 0 ? std::min(size, largest) : size, std::max(smallest, 1));
  };
  const PluginConfig limits = mDelegate ? mDelegate->Config() : PluginConfig{};
  ApplySize(units(pixelWidth, limits.minWidth, limits.maxWidth),
            units(pixelHeight, limits.minHeight, limits.maxHeight), DrawScale(),
            {pixelWidth, pixelHeight});
}

void IGraphics::ApplySize(int width, int height, float scale, PixelSize pixels) {
  mWidth = width;
  mHeight = height;
  mPixelSize = pixels;
  SetSurface(pixels.width, pixels.height, scale, ScreenScale());
  if (!mWindow) return;  // the layout runs when it opens
  Invalidate();
  for (size_t i = 0; i < mControls.size(); ++i) mControls[i]->OnRescale();
  if (mPresenter) mPresenter->OnRescale();
  mTextEntry->OnRescale();
  mMessageBox->OnRescale();
  if (mDelegate) mDelegate->RunLayout(*this);
  SetAllControlsDirty();
  if (HostLink* host = Host()) host->EditorResized();
}

// ---- Controls ----

void IGraphics::Attach(IControl* control, int tag) {
  assert(IsUiThread());
  if (tag >= 0 && !mTags.try_emplace(tag, control).second) {
    mRefused.emplace_back(control);
    return;
  }
  control->mTag = tag;
  Connect(*control);
  mControls.emplace_back(control);
  ++mVisibilityChanges;
  control->OnAttached();
}

void IGraphics::Connect(IControl& control) {
  control.mDelegate = mDelegate;
  control.mGraphics = this;
  if (const IParam* param = control.GetParam()) {
    mBoundControls[size_t(control.GetParamIdx())].push_back(&control);
    control.SetValueFromDelegate(param->Normalized());
  }
  control.OnInit();
  control.OnResize();
  control.OnRescale();
}

void IGraphics::TakeParameter(int param, double normalised) {
  for (IControl* control : mBoundControls[size_t(param)]) control->SetValueFromDelegate(normalised);
}

IControl* IGraphics::GetControlWithTag(int tag) const {
  const auto found = mTags.find(tag);
  return found == mTags.end() ? nullptr : found->second;
}

void IGraphics::ForAllControlsFunc(const std::function<void(IControl*)>& function) {
  for (size_t i = 0; i < mControls.size(); ++i) function(mControls[i].get());
}

const std::vector<IControl*>& IGraphics::ShownControls() const {
  if (std::exchange(mShownAtChange, mVisibilityChanges) == mVisibilityChanges) return mShown;
  mShown.clear();
  for (const auto& control : mControls) {
    if (!control->mHide || control->mWasShown || control->mAnimationFunc) {
      mShown.push_back(control.get());
    }
  }
  return mShown;
}

void IGraphics::SetAllControlsDirty() {
  for (const auto& control : mControls) control->SetDirty(false);
}

// ---- Pointer, keys, drops ----

void IGraphics::PointerDown(float x, float y, const IMouseMod& mod) {
  assert(IsUiThread());
  if (mWindow) mWindow->FocusKeyboard();
  mPointer.Down(x, y, mod);
}

IControl* IGraphics::TopControlAt(float x, float y) const {
  const std::vector<IControl*>& shown = ShownControls();
  const auto found = std::find_if(shown.rbegin(), shown.rend(), [x, y](const IControl* control) {
    return !control->mHide && !control->mIgnoreMouse && control->IsHit(x, y) &&
           !control->IgnoresMouseAt(x, y);
  });
  return found == shown.rend() ? nullptr : (*found)->TakerAt(x, y);
}

IControl* IGraphics::GestureControlAt(float x, float y) const {
  if (mMessageBox->IsOpen() || (mPresenter && mPresenter->TakesPointer())) return nullptr;
  const std::vector<IControl*>& shown = ShownControls();
  const auto found = std::find_if(shown.rbegin(), shown.rend(), [x, y](const IControl* control) {
    return !control->mHide && control->GetWantsGestures() && control->IsHit(x, y);
  });
  return found == shown.rend() ? nullptr : *found;
}

IControl* IGraphics::GetMouseControl(float x, float y, bool capture, int touch) {
  IControl* found = nullptr;
  if (mMessageBox->IsOpen()) {
    found = mMessageBox.get();
  } else if (IControl* captured = mPointer.CapturedBy(touch)) {
    return captured;
  } else if (mPresenter && mPresenter->TakesPointer()) {
    found = mPresenter.get();
    if (!mPresenter->IsHit(x, y)) {  // keyboards play on beside an open menu
      IControl* top = TopControlAt(x, y);
      if (top && (top->IsKeyAt(x, y) || top->IsKeyboardControl())) found = top;
    }
  } else if (IsTextEntryOpen()) {
    found = mTextEntry.get();
  } else {
    found = TopControlAt(x, y);
  }
  return !found || !capture || mPointer.Capture(touch, found) ? found : nullptr;
}

void IGraphics::ReleaseMouseCapture() { mPointer.ReleaseAll(); }

void IGraphics::SetMouseCursor(Cursor cursor) {
  if (cursor == mCursor) return;
  mCursor = cursor;
  if (mWindow) mWindow->SetCursor(cursor);
}

bool IGraphics::Key(const IKeyPress& key, bool up) {
  if (!mDelegate) return DispatchKey(key, up);
  return up ? mDelegate->OnKeyUp(key) : mDelegate->OnKeyDown(key);
}

bool IGraphics::DispatchKey(const IKeyPress& key, bool up) {
  if (!up && mMessageBox->IsOpen()) {
    mMessageBox->TakeKey(key);
    return true;
  }
  if (!up && IsTextEntryOpen()) {
    mTextEntry->TakeKey(key);
    return true;
  }
  bool handled = false;
  if (!mMessageBox->IsOpen() && !IsTextEntryOpen()) {
    const float x = mPointer.X(), y = mPointer.Y();
    // Also when the pointer rests on the keyboard beside an open menu, Escape dismisses it.
    const bool inMenu = mPresenter && mPresenter->TakesPointer();
    if (IControl* control = inMenu ? mPresenter.get() : GetMouseControl(x, y)) {
      handled = up ? control->OnKeyUp(x, y, key) : control->OnKeyDown(x, y, key);
    }
  }
  if (handled && !up) return true;
  // A release always arrives, so that no note hangs whatever took the keys since.
  const KeyHandler handler = mKeyHandler;
  return (handler && handler(key, up)) || handled;
}

void IGraphics::OnDrop(const std::vector<std::string>& paths, float x, float y) {
  if (mFileDrop) {
    mFileDrop(paths, x, y);
  } else if (IControl* control = GetMouseControl(x, y)) {
    control->OnDropMultiple(paths);
  }
}

// ---- Frames ----

void IGraphics::OutsideDraw(std::function<void()> function) {
  if (mDrawing) {
    mAfterFrame.push_back(std::move(function));
  } else {
    function();
  }
}

void IGraphics::Invalidate() {
  mRecorder.Invalidate();
  mPainter.Invalidate();
}

int64_t IGraphics::DrawCalls(const IControl* control) const {
  return control->mDrawing ? control->mDrawing->drawCalls : 0;
}

PixelView IGraphics::FrameView() {
  auto [width, height] = mPixelSize;
  if (mPaintedHeight) height = std::min(height, int(std::lround(*mPaintedHeight * TotalScale())));
  uint32_t* memory = mWindow ? mWindow->FrameMemory(width, height) : nullptr;
  if (!memory) {
    mPixels.resize(size_t(width) * size_t(height));
    memory = mPixels.data();
  }
  return {memory, width, height, width};
}

void IGraphics::Frame() {
  assert(IsUiThread());
  const int64_t start = Now();
  if (start < mNextFrame) return;

  if (const IControl* owner = TextEntryOwner(); owner && owner->mHide) mTextEntry->Close();
  const std::array<IControl*, 3> above{mPresenter.get(), mTextEntry.get(), mMessageBox.get()};
  mDrawing = true;
  const bool changed = mRecorder.Record(*this, ShownControls(), above);
  mDrawing = false;

  mRasteredTiles = 0;
  const bool seen = mExposed || !mWindow || mWindow->IsSeen();
  if ((changed || mExposed) && seen && mPixelSize.width > 0 && mPixelSize.height > 0) {
    const PixelView view = FrameView();
    std::span<const PixelRect> areas = mPainter.Paint(mRecorder.Lists(), view);
    mRasteredTiles = mPainter.PaintedTiles();
    if (mRasteredTiles > 0) UiLoop::Get().StayAwake();
    const PixelRect all{0, 0, view.width, view.height};
    if (std::exchange(mExposed, false)) areas = {&all, 1};
    if (mWindow && !areas.empty()) mWindow->Present(view, areas);
  }
  const int64_t end = Now();
  mNextFrame = end + (end - start) / 2;

  // Last: they may even close the editor.
  for (const auto& function : std::exchange(mAfterFrame, {})) function();
}

}  // namespace iplug::igraphics
