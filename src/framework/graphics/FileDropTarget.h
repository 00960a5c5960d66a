#pragma once

#include <string>
#include <vector>

#include "framework/graphics/DropTarget.h"

namespace iplug::igraphics {

class IGraphics;

// What every editor has from the start: files go to the context's drop function or, without one,
// to the control beneath.
class FileDropTarget : public DropTarget {
 public:
  explicit FileDropTarget(IGraphics& graphics) : mGraphics(graphics) {}

  void DragEnter() override { ShowDragging(true); }
  void DragLeave() override { ShowDragging(false); }
  void Drop(const DropOffer& offer, float x, float y) override;

 protected:
  void ShowDragging(bool dragging);
  static std::vector<std::string> Files(const DropOffer& offer);

  IGraphics& mGraphics;
};

}  // namespace iplug::igraphics
