#include "ui/kit/PictureDropTarget.h"

#include <cstdio>
#include <string_view>

#include "framework/graphics/IGraphics.h"
#include "framework/os/Files.h"
#include "framework/os/Text.h"
#include "ui/kit/DroppedLink.h"

namespace zarvine {

namespace {

constexpr const char* kCaption = "Image URL Import";
constexpr size_t kHead = 8192;  // bytes that tell what a file is

}  // namespace

void PictureDropTarget::Drop(const iplug::igraphics::DropOffer& offer, float x, float y) {
  ShowDragging(false);
  const std::vector<std::string> files = Files(offer);
  const bool isShortcut = files.size() == 1 && iplug::ToLowerAscii(files[0]).ends_with(".url");
  if (!files.empty() && !isShortcut) return mGraphics.OnDrop(files, x, y);

  std::string url;
  const bool found = (isShortcut && ReadShortcutUrl(files[0], url)) || ReadDroppedUrl(offer, url);
  if (found) {
    Fetch(url, x, y);
  } else if (!url.empty()) {
    Refuse();
  }
}

void PictureDropTarget::Fetch(const std::string& url, float x, float y) {
  const auto place = mDownloads.emplace(mDownloads.end());
  *place = std::make_unique<iplug::Download>(
      url, iplug::DownloadLimits(), [=, this](bool complete, const std::string& bytes) {
        mDownloads.erase(place);
        const std::string_view head = std::string_view(bytes).substr(0, kHead);
        const std::string extension = complete ? SniffImageExtension(head) : "";
        if (extension.empty()) return Refuse();
        Store(bytes, extension, x, y);
      });
}

// The file stays in the temporary folder: what is made of the picture may show it again.
void PictureDropTarget::Store(const std::string& bytes, const std::string& extension, float x,
                              float y) {
  const std::string path = iplug::UniqueTempFile("zvp", extension);
  if (!path.empty() && iplug::WriteWholeFile(path, bytes)) return mGraphics.OnDrop({path}, x, y);
  std::remove(path.c_str());
  mGraphics.ShowMessageBox("The picture could not be stored in the temporary folder.", kCaption);
}

void PictureDropTarget::Refuse() {
  mGraphics.ShowMessageBox(
      "The source URL did not return a supported JPEG, PNG, HEIF, HEIC, or SVG image.", kCaption);
}

}  // namespace zarvine
