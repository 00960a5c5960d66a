#pragma once

#include <string>

#include "framework/graphics/IControl.h"

namespace iplug::igraphics {

// The one-line text field that a control opens over itself (IGraphics::CreateTextEntry). It stands
// above everything but message boxes and takes the pointer and all keys while it is open.
class TextEntry : public IControl {
 public:
  TextEntry();

  void Open(IControl* owner, const IText& style, const IRECT& r, const std::string& text,
            int valIdx);
  void Close();                               // without an answer
  IControl* Owner() const { return mOwner; }  // null while closed
  void TakeKey(const IKeyPress& key);

  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsHit(float, float) const override { return mOwner != nullptr; }

 private:
  int Length() const;  // all positions count characters, not bytes
  float TextLeft(IGraphics& g) const;
  int PositionAt(float x) const;
  void MoveCaret(int position, bool extendSelection);
  void Replace(int from, int to, const std::string& text);
  void Complete();

  IControl* mOwner = nullptr;
  int mValIdx = 0;
  IText mStyle;
  std::string mText;
  int mCaret = 0, mAnchor = 0;  // the selection lies between them
  int mMaxLength = 0;
  bool mEdited = false;
};

}  // namespace iplug::igraphics
