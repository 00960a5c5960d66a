#pragma once

#include <functional>
#include <string>

#include "framework/graphics/IPopupMenu.h"
#include "media/SampleFolders.h"

namespace zarvine {

// The user's audio files in sub-menus as they lie in their folders. `place` gets the chosen file,
// `import` runs when another one is wanted.
void FillAudioFileMenu(iplug::igraphics::IPopupMenu& menu, const SampleFolders& folders,
                       const std::string& renderFolder,
                       const std::function<void(const std::string& path)>& place,
                       const std::function<void()>& import);

}  // namespace zarvine
