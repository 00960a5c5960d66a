#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class FXPedalBody : public IControl {
 public:
  FXPedalBody(const IRECT& r, int node, const std::string& name, const IColor& colour);

  void Draw(IGraphics& g) override;

 private:
  const int mNode;
  const std::string mName;
  const IColor mColour;
};

}  // namespace zarvine
