#pragma once

#include "fxedition/ui/Section.h"
#include "ui/kit/HintBubble.h"
#include "ui/kit/Overlay.h"

namespace fxedition {

// What lies over the whole window, and its corner.
class WindowFrame : public Section {
 public:
  using Section::Section;

  void Build() override;
  void Layout() override;
  void Idle() override;
  bool TakeKey(const IKeyPress& key) override;  // Escape closes what is open

  void ShowAbout() { mAbout->Hide(false); }
  void ToggleNews() { mNews->Hide(!mNews->IsHidden()); }  // there the user asks for them

 private:
  Overlay *mNews = nullptr, *mAbout = nullptr;
  HintBubble* mHints = nullptr;
  IControl *mScale = nullptr, *mResizer = nullptr;
};

}  // namespace fxedition
