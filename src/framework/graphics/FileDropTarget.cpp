#include "framework/graphics/FileDropTarget.h"

#include <algorithm>

#include "framework/graphics/IGraphics.h"

namespace iplug::igraphics {

void FileDropTarget::ShowDragging(bool dragging) {
  mGraphics.dragOverActive = dragging;
  mGraphics.SetAllControlsDirty();
}

std::vector<std::string> FileDropTarget::Files(const DropOffer& offer) {
  const std::string files = offer.Get("files").value_or("");
  std::vector<std::string> paths;
  for (size_t start = 0; start < files.size();) {
    const size_t end = std::min(files.find('\n', start), files.size());
    if (end > start) paths.push_back(files.substr(start, end - start));
    start = end + 1;
  }
  return paths;
}

void FileDropTarget::Drop(const DropOffer& offer, float x, float y) {
  ShowDragging(false);
  const std::vector<std::string> paths = Files(offer);
  if (!paths.empty()) mGraphics.OnDrop(paths, x, y);
}

}  // namespace iplug::igraphics
