#pragma once

#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "framework/core/EditorLink.h"
#include "framework/core/PluginBase.h"
#include "framework/graphics/Canvas.h"
#include "framework/graphics/DropTarget.h"
#include "framework/graphics/FramePainter.h"
#include "framework/graphics/FrameRecorder.h"
#include "framework/graphics/IControl.h"
#include "framework/graphics/IPopupMenu.h"
#include "framework/graphics/MessageBox.h"
#include "framework/graphics/PlatformWindow.h"
#include "framework/graphics/PointerInput.h"
#include "framework/graphics/TextEntry.h"
#include "framework/os/Desktop.h"

namespace iplug::igraphics {

enum class FilePrompt { Open, Save };

// The context of one open editor: it owns the controls, brings them the pointer and the keys, shows
// menus, text entries and boxes, and draws one frame after the other into its window. Controls draw
// with the calls it inherits from Canvas. Every opening makes a new one. UI thread only.
class IGraphics : public Canvas, public EditorLink {
 public:
  // Size in layout units; pixels = units x scale x screen scale. A frame rate of 0 means 60 a
  // second. Without a plug-in the controls have no parameters.
  IGraphics(PluginBase* delegate, int width, int height, int frameRate = 0, float scale = 1);
  ~IGraphics() override;

  // ---- Size ----
  int Width() const { return mWidth; }
  int Height() const { return mHeight; }
  IRECT Bounds() const { return {0, 0, float(mWidth), float(mHeight)}; }
  // False: the host refused, everything stays as it was. Otherwise OnRescale of every control, the
  // layout function and a full redraw have run. Without `resizeWindow` the window keeps its size.
  bool Resize(int width, int height, float scale, bool resizeWindow = true);

  // ---- Controls ----
  // Takes ownership, until the editor closes. The last one attached is drawn on top and hit first.
  // A control whose tag is taken is not attached, only kept.
  template <typename Control>
  Control* AttachControl(Control* control, int tag = -1) {
    Attach(control, tag);
    return control;
  }
  int ControlCount() const { return int(mControls.size()); }
  IControl* GetControl(int index) const { return mControls[size_t(index)].get(); }
  IControl* GetControlWithTag(int tag) const;  // null when there is none
  int TagOf(const IControl* control) const { return control->mTag; }
  void ForAllControlsFunc(const std::function<void(IControl*)>& function);
  void SetAllControlsDirty();

  // ---- Menus, text entry, boxes: the answer comes later, never when the editor closed meanwhile.
  // Asked for inside a Draw, they open after the frame.
  // The result reaches `control` in OnPopupMenuSelection. Changes nothing while a menu is open or
  // when `menu` is empty.
  void CreatePopupMenu(IControl* control, IPopupMenu& menu, const IRECT& anchor);
  void SetPopupPresenter(PopupPresenter* presenter);  // takes ownership; once
  PopupPresenter* GetPopupPresenter() const { return mPresenter.get(); }
  // What the presenter calls when its menu closes: with the menu that holds the chosen item, or
  // null or a menu without one.
  void SetControlValueAfterPopupMenu(IPopupMenu* menu);
  // The control that opened the current menu, null when none is open.
  IControl* PopupOwner() const { return mPopup.control; }
  // Shows the chosen item of `menu` on the control that opened it, once per item.
  void PreviewPopupItem(IPopupMenu& menu);

  // Enter answers with OnTextEntryCompletion; so does a press outside once the text was edited.
  void CreateTextEntry(IControl* control, const IText& style, const IRECT& r,
                       const std::string& text);
  bool IsTextEntryOpen() const { return TextEntryOwner() != nullptr; }
  IControl* TextEntryOwner() const;

  void ShowMessageBox(const std::string& text, const std::string& caption, BoxButtons buttons = kOK,
                      BoxAnswer answer = nullptr);
  MessageBox& GetMessageBox() { return *mMessageBox; }

  // `extensions` are parted by spaces. An empty path means cancelled. Whoever chooses the file
  // `kept` isn't asked whether to overwrite it.
  using PathAnswer = std::function<void(const std::string& path)>;
  void PromptForFile(const std::string& name, const std::string& folder, FilePrompt kind,
                     const std::string& extensions, PathAnswer answer,
                     const std::string& kept = "");
  void PromptForFolder(const std::string& folder, PathAnswer answer);
  bool OpenURL(const std::string& address);  // http and https
  bool OpenFolder(const std::string& path);

  // ---- Pointer ----
  // Who gets a pointer event here. With `capture` the answer is kept until the touch ends.
  IControl* GetMouseControl(float x, float y, bool capture = false, int touch = 0);
  IControl* TopControlAt(float x, float y) const;      // attached ones only
  IControl* GestureControlAt(float x, float y) const;  // the top one that wants gestures
  void PointerPosition(float& x, float& y) const { x = mPointer.X(), y = mPointer.Y(); }
  bool IsCaptured(const IControl* control) const { return mPointer.IsCaptured(control); }
  bool AnyCapture() const { return mPointer.AnyCapture(); }
  void ReleaseMouseCapture();
  void CancelPresses() { mPointer.CancelAll(); }  // what is held is let go
  void SetMouseCursor(Cursor cursor = Cursor::Arrow);
  // Locked, the pointer stands still while OnMouseDrag goes on telling how far the hand moves.
  void HideMouseCursor(bool hide = true, bool lock = true) { mPointer.HidePointer(hide, lock); }

  // ---- Keys: what no control took ----
  using KeyHandler = std::function<bool(const IKeyPress& key, bool up)>;
  void SetKeyHandlerFunc(KeyHandler handler) { mKeyHandler = std::move(handler); }

  // ---- Drops ----
  using FileDropFunc = std::function<void(const std::vector<std::string>& paths, float x, float y)>;
  void SetFileDropFunc(FileDropFunc function) { mFileDrop = std::move(function); }
  void OnDrop(const std::vector<std::string>& paths, float x, float y);
  void SetDropTarget(std::unique_ptr<DropTarget> target) { mDropTarget = std::move(target); }
  DropTarget& GetDropTarget() { return *mDropTarget; }
  bool dragOverActive = false;  // something is being dragged over the window

  PluginBase* GetDelegate() const { return mDelegate; }
  PlatformWindow* GetWindow() const { return mWindow.get(); }  // null without one

  // ---- What the window calls; positions in layout units ----
  // `mod` names the button that was pressed or released, in a move those that are held.
  void PointerDown(float x, float y, const IMouseMod& mod);
  void PointerMove(float x, float y, const IMouseMod& mod) { mPointer.Move(x, y, mod); }
  void PointerUp(float x, float y, const IMouseMod& mod) { mPointer.Up(x, y, mod); }
  void PointerCancel(float x, float y, const IMouseMod& mod) { mPointer.Cancel(x, y, mod); }
  void PointerLeave() { mPointer.Leave(); }
  void Wheel(float x, float y, const IMouseMod& mod, float d) { mPointer.Wheel(x, y, mod, d); }
  bool Gesture(const IGestureInfo& info) { return mPointer.Gesture(info); }
  bool Key(const IKeyPress& key, bool up);  // false: nobody wanted it, the host may have it
  void WindowResized(int pixelWidth, int pixelHeight);  // by the host or the user
  void WindowExposed() { mExposed = true; }             // its content is lost
  void WindowClosed();                                  // from outside; the window is dead

  // ---- A window of the program's own, without a plug-in ----
  // It opens hidden: GetWindow()->Show(). `closed` runs when the user closes it or the display
  // goes; delete the context later, not from there. False: there is no display.
  bool OpenWindow(const std::string& title, std::function<void()> closed);
  // Known before it opens, too.
  PixelSize WindowSize() const { return mReportedSize.value_or(mPixelSize); }
  // Other windows lie over all but its top: the rest isn't painted and takes no memory.
  void PaintOnlyTop(float height) { mPaintedHeight = height; }  // layout units

  // ---- Life of the editor ----
  IGraphics* Graphics() override { return this; }
  bool Open(void* parentWindow) override;
  void Close() override;
  void TakeParameter(int param, double normalised) override;
  bool DispatchKey(const IKeyPress& key, bool up) override;

  void Frame();       // draws what changed; the frame timer calls it
  void Invalidate();  // the next frame draws and paints everything anew
  // Grows whenever a control appears or hides: for lists that hold only what is shown.
  int VisibilityChanges() const { return mVisibilityChanges; }
  int RasteredTiles() const { return mRasteredTiles; }  // by the last frame
  int64_t DrawCalls(const IControl* control) const;     // since it was attached

 private:
  friend class IControl;  // keeps the index of parameters and the list of shown controls up to date

  // From CreatePopupMenu to SetControlValueAfterPopupMenu.
  struct PopupRequest {
    IControl* control = nullptr;
    double savedValue = 0;
    IPopupMenu* previewedMenu = nullptr;
    int previewedItem = -1;
  };

  // The controls that a frame or a press may concern, in drawing order: few of thousands.
  const std::vector<IControl*>& ShownControls() const;
  bool MakeWindow(void* parentWindow, const std::string& title);
  PixelView FrameView();
  void Attach(IControl* control, int tag);
  void Connect(IControl& control);
  void AskForPath(PathQuestion question, PathAnswer answer);
  void DoCreatePopupMenu(IControl* control, IPopupMenu& menu, const IRECT& anchor);
  void ApplySize(int width, int height, float scale, PixelSize pixels);
  PixelSize PixelsFor(int width, int height, float scale) const;
  HostLink* Host() const { return mDelegate ? mDelegate->Instance().host : nullptr; }
  // Runs now, or after the frame that is being drawn.
  void OutsideDraw(std::function<void()> function);

  PluginBase* const mDelegate;
  int mWidth, mHeight;
  PixelSize mPixelSize;                    // of the window
  std::optional<PixelSize> mReportedSize;  // what the window became while the host is asked
  bool mAskingHost = false;
  const int64_t mFramePeriod;
  std::unique_ptr<PlatformWindow> mUnopened, mWindow;  // one of them, if there is a display
  std::function<void()> mClosed;                       // of a window without a plug-in

  std::vector<std::unique_ptr<IControl>> mControls;  // in drawing order
  std::vector<std::unique_ptr<IControl>> mRefused;   // tag taken; their callers keep pointers
  mutable std::vector<IControl*> mShown;
  mutable int mShownAtChange = -1;  // of mVisibilityChanges
  int mVisibilityChanges = 0;
  std::unordered_map<int, IControl*> mTags;
  std::vector<std::vector<IControl*>> mBoundControls;  // by parameter

  // Above all controls, in this order.
  std::unique_ptr<PopupPresenter> mPresenter;
  std::unique_ptr<TextEntry> mTextEntry;
  std::unique_ptr<MessageBox> mMessageBox;

  PointerInput mPointer;
  PopupRequest mPopup;
  Cursor mCursor = Cursor::Arrow;
  KeyHandler mKeyHandler;
  FileDropFunc mFileDrop;
  std::unique_ptr<DropTarget> mDropTarget;

  FrameRecorder mRecorder;
  FramePainter mPainter;
  std::vector<uint32_t> mPixels;  // for windows that have no memory of their own
  std::optional<float> mPaintedHeight;
  std::vector<std::function<void()>> mAfterFrame;
  bool mDrawing = false, mExposed = false;
  int mRasteredTiles = 0;
  int mFrameTimer = 0;
  int64_t mNextFrame = 0;  // a slow frame leaves time for events and ticks
  std::list<std::unique_ptr<DesktopDialog>> mDialogs;  // they close with the editor
};

}  // namespace iplug::igraphics
