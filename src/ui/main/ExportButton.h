#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class Zarvine;

// "REC": records what the instrument plays, until the next press or for half a minute.
class ExportButton : public IControl {
 public:
  ExportButton(const IRECT& r, Zarvine& plugin);

  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  bool IsDirty() override;  // it moves while it records

 private:
  void DrawIdle(IGraphics& g) const;
  void DrawRecording(IGraphics& g) const;

  Zarvine& mPlugin;
};

}  // namespace zarvine
