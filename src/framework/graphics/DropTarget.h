#pragma once

#include <optional>
#include <string>

namespace iplug::igraphics {

// What another program offers while it drags something over the window. Formats: "files" (paths,
// one a line), "text", "HTML Format", "UniformResourceLocator", "UniformResourceLocatorW" (UTF-16).
struct DropOffer {
  virtual ~DropOffer() = default;
  virtual std::optional<std::string> Get(const std::string& format) const = 0;
};

// Takes what is dropped on the window. Positions in layout units. UI thread.
struct DropTarget {
  virtual ~DropTarget() = default;
  virtual void DragEnter() = 0;
  virtual void DragOver() {}
  virtual void DragLeave() = 0;
  virtual void Drop(const DropOffer& offer, float x, float y) = 0;
};

}  // namespace iplug::igraphics
