/*
 * Builds a menu that mirrors folders on disk. FillAudioFileMenu empties the menu and gives each of
 * its four folders a sub-menu, which Fill fills by walking the folder recursively and leaving out
 * folders without a usable file. Each level has a function of its own that knows its files and
 * passes the chosen path to `place`; the outermost level calls `import` instead.
 */
#include "sequencer/view/AudioFileMenu.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <memory>
#include <vector>

#include "framework/os/Files.h"
#include "media/MediaPaths.h"
#include "media/SampleFolders.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace fs = std::filesystem;
using iplug::igraphics::IPopupMenu;

namespace {

// The first folder has depth 0, so folders at depth 4 are still listed but theirs are not. This
// also ends the walk where a link leads back to a folder above.
constexpr int kDeepest = 4;  // folders below the first

bool IsHiddenFolder(const fs::path& path) {
  std::string name = path.filename().string();
  // std::tolower is undefined for negative values, hence the unsigned char.
  std::transform(name.begin(), name.end(), name.begin(),
                 [](unsigned char c) { return char(std::tolower(c)); });
  return name == ".ds_store" || name == "__macosx";
}

using Choose = std::function<void(const std::string& path)>;

// False: no file was found.
bool Fill(IPopupMenu& menu, const fs::path& folder, const Choose& place, int depth = 0) {
  std::error_code error;  // what can't be read is left out
  std::vector<fs::path> entries;
  // The error code overloads don't throw: a failure ends the loop and what was read so far is
  // kept.
  for (fs::directory_iterator at(folder, error), end; !error && at != end; at.increment(error)) {
    entries.push_back(at->path());
  }
  // A directory iterator promises no order.
  std::sort(entries.begin(), entries.end());
  std::vector<std::string> files;  // their places are the items' tags
  for (const fs::path& path : entries) {
    if (fs::is_directory(path, error)) {
      if (depth >= kDeepest || IsHiddenFolder(path)) continue;
      auto subMenu = std::make_unique<IPopupMenu>();
      if (!Fill(*subMenu, path, place, depth + 1)) continue;
      menu.AddSubMenu(path.filename().string(), std::move(subMenu));
    } else if (iplug::IsFile(path) &&
               (IsClipFileName(path.string()) || IsVideoFileName(path.string()))) {
      // The tag is taken before the path is added: the third file gets tag 2 and is files[2]. The
      // position in the menu wouldn't do, as sub-menus count there too.
      menu.AddItem(path.stem().string(), int(files.size()));
      files.push_back(path.string());
    }
  }
  // Both are captured by value because the menu calls this after Fill has returned.
  menu.SetFunction([files, place](IPopupMenu& chosen) {
    const IPopupMenu::Item* item = chosen.ChosenItem();
    // The "(Empty)" item has tag -1 and must not reach the list.
    if (item && item->tag >= 0) place(files[size_t(item->tag)]);
  });
  return menu.Count() > 0;
}

}  // namespace

void FillAudioFileMenu(IPopupMenu& menu, const SampleFolders& folders,
                       const std::string& renderFolder, const Choose& place,
                       const std::function<void()>& import) {
  menu.Clear();
  const auto add = [&](const std::string& text, const std::string& folder) {
    auto subMenu = std::make_unique<IPopupMenu>();
    if (!Fill(*subMenu, folder, place)) subMenu->AddItem("(Empty)", -1, IPopupMenu::kDisabled);
    menu.AddSubMenu(text, std::move(subMenu));
  };
  add("Samples", folders.samples);
  add("User Samples", folders.userSamples);
  add("Recorded Samples", folders.recorded);
  menu.AddSeparator();
  menu.AddItem("Sample Import...");
  add("Render", renderFolder);
  menu.SetFunction([import](IPopupMenu& chosen) {
    if (chosen.ChosenItem()) import();
  });
}

}  // namespace zarvine
