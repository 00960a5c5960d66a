#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class PresetInfoButton : public IControl {
 public:
  enum Kind { kLoad, kSave, kSaveAs, kRename, kDelete, kReset };

  PresetInfoButton(const IRECT& r, int kind, const std::string& label);

  void Draw(IGraphics& g) override;

 private:
  const int mKind;
  const std::string mLabel;
};

}  // namespace zarvine
