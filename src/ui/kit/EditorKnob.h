#pragma once

#include <string>

#include "framework/graphics/VectorControls.h"
#include "ui/kit/LinkRings.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// How knobs stand and look in both windows. The classes built on it say how they turn and what
// links them.
class EditorKnob : public IVKnobControl {
 public:
  enum Layout {
    kPlain,     // fills its rectangle
    kLabelled,  // in a block: label above, room for rings around it
    kPedal,     // on a pedal's card, with its value in a box below
  };
  EditorKnob(const IRECT& r, int param, const std::string& label, const IVStyle& style,
             Layout layout);

  IRECT visiblePart;  // of a pedal's card; empty: all of it
  float LayoutScale() const { return mScale; }

  void OnResize() override;
  void Draw(IGraphics& g) override;
  void DrawLabel(IGraphics& g) override;
  void DrawValue(IGraphics& g) override;

 protected:
  virtual void DrawLinks(IGraphics& g, const KnobFace& face) const = 0;  // over the knob

  const Layout mLayout;
  float mScale = 1;

 private:
  KnobFace Face() const;

  const float mShadowOffset;  // unscaled
};

}  // namespace zarvine
