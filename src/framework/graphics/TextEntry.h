#pragma once

#include <string>
#include <vector>

#include "framework/graphics/IControl.h"

namespace iplug::igraphics {

// The one-line text field that a control opens (IGraphics::CreateTextEntry). It stands above
// everything but message boxes and takes the pointer and all keys while it is open.
class TextEntry : public IControl {
 public:
  TextEntry();

  // All of the text is selected.
  void Open(IControl* owner, const IText& style, const IRECT& r, const std::string& text);
  void Close();                               // without an answer
  IControl* Owner() const { return mOwner; }  // null while closed
  std::string Text() const { return Part(0, int(mCharacters.size())); }
  void TakeKey(const IKeyPress& key);

  void Draw(IGraphics& g) override;
  bool IsDirty() override;    // blinks
  void OnRescale() override;  // its owner stands elsewhere now: closes
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;

 private:
  std::string Part(int from, int to) const;
  float WidthOf(int count) const;  // of the first characters
  int PositionAt(float x) const;
  void MoveCaret(int position, bool keepAnchor);
  void ReplaceSelection(const std::string& text);
  void Complete();

  IControl* mOwner = nullptr;
  IText mStyle;
  std::vector<std::string> mCharacters;  // each one's bytes
  int mCaret = 0, mAnchor = 0;           // characters before them; the selection lies between
  bool mEdited = false;
  bool mCaretShown = true;
  int64_t mCaretMoved = 0;  // it stays lit for a moment then
  float mTextLeft = 0;      // where the text begins; a long one is moved so that the caret shows
};

}  // namespace iplug::igraphics
