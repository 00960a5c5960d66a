#pragma once

#include <list>
#include <memory>
#include <string>

#include "framework/graphics/FileDropTarget.h"
#include "framework/os/Download.h"

namespace zarvine {

// Takes files, and pictures that are dragged out of a web browser: those come as a link, which is
// fetched while the editor goes on. Then the picture is dropped as a file.
class PictureDropTarget : public iplug::igraphics::FileDropTarget {
 public:
  using FileDropTarget::FileDropTarget;
  void Drop(const iplug::igraphics::DropOffer& offer, float x, float y) override;

 private:
  void Fetch(const std::string& url, float x, float y);
  void Store(const std::string& bytes, const std::string& extension, float x, float y);
  void Refuse();

  std::list<std::unique_ptr<iplug::Download>> mDownloads;  // they end with the editor
};

}  // namespace zarvine
