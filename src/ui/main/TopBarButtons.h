#pragma once

#include "ui/kit/CompactButton.h"
#include "ui/kit/HintSource.h"

namespace zarvine {

class Editor;

// Buttons that are parts of the preset field in the full top bar, and stand alone in the small one.
// Without a label they are square.
void DrawSettingsButton(IGraphics& g, const IRECT& r, const Editor& editor, bool hovered);
void DrawSpectrumButton(IGraphics& g, const IRECT& r, const Editor& editor, bool hovered,
                        bool labelled);
void DrawPanicButton(IGraphics& g, const IRECT& r, bool hovered, bool labelled);
void DrawFxButton(IGraphics& g, const IRECT& r, const Editor& editor, bool hovered);

// From the full top bar to one with two rows, with one row, and back. The right button goes the
// other way round.
class ShowTopPanelButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
};

// ---- Only in the full top bar

class MobileModeToggleButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
};

class HideBottomPanelButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
};

// ---- Only in the small one

class CompactSettingsButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
};

class CompactHideKeyButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
};

class CompactBigKeysButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
};

class CompactMacroButton : public CompactButton, public HintSource {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  std::string HintTextAt(float x, float y) const override;
};

class CompactSpectralButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
};

class CompactPanicButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
};

class CompactFXButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
};

class CompactAltButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
};

}  // namespace zarvine
