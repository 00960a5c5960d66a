#pragma once

#include <algorithm>
#include <cmath>

#include "framework/core/PluginBase.h"
#include "framework/graphics/IGraphics.h"
#include "framework/x11/X11Window.h"

namespace iplug {

// Sizes of the editor between a host and the plug-in, in pixels, also before it opens. UI thread.

// The nearest one that the editor can have.
inline igraphics::PixelSize LimitEditorSize(PluginBase& plugin, igraphics::PixelSize wish) {
  const igraphics::IGraphics* editor = plugin.PrepareEditor();
  if (!editor) return wish;
  const PluginConfig& config = plugin.Config();
  const auto limit = [scale = editor->TotalScale()](int pixels, int least, int most) {
    return std::clamp(pixels, int(std::ceil(float(least) * scale)), int(float(most) * scale));
  };
  return {limit(wish.width, config.minWidth, config.maxWidth),
          limit(wish.height, config.minHeight, config.maxHeight)};
}

// The host gives the editor this room.
inline void FitEditor(PluginBase& plugin, igraphics::PixelSize room) {
  igraphics::IGraphics* editor = plugin.PrepareEditor();
  if (!editor) return;
  if (editor->GetWindow()) editor->GetWindow()->SetSize(room.width, room.height);
  editor->WindowResized(room.width, room.height);
}

// Some hosts never make an editor smaller than it told them first. One that no monitor has room
// for, as its size was chosen on a larger one, would keep its lower end out of reach.
inline igraphics::PixelSize EditorSize(PluginBase& plugin) {
  const igraphics::IGraphics* editor = plugin.PrepareEditor();
  if (!editor) return {};
  const igraphics::PixelSize size = editor->WindowSize();
  const auto most = editor->GetWindow() ? std::nullopt : igraphics::LargestMonitor();
  if (most && (size.width > most->width || size.height > most->height)) {
    const int around = int(100 * editor->ScreenScale());  // panels, frames, the host's own buttons
    FitEditor(plugin, {std::min(size.width, most->width - around),
                       std::min(size.height, most->height - around)});
  }
  return editor->WindowSize();
}

}  // namespace iplug
