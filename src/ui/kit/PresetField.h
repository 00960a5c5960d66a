#pragma once

#include <functional>
#include <string>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// How the top bar shows the current preset.

struct PresetFieldLook {
  IRECT field;       // the whole of it
  float right;       // where the name has to end
  bool full = true;  // the large top bar's; else all grows with the field's height
};

void DrawPresetGround(IGraphics& g, const IRECT& field);
void DrawPresetName(IGraphics& g, const PresetFieldLook& look, const std::string& folder,
                    const std::string& name);

// To the previous and to the next one, above each other at the field's right end.
enum class PresetArrow { kNone, kPrevious, kNext };
IRECT PresetArrows(const PresetFieldLook& look);
void DrawPresetArrows(IGraphics& g, const PresetFieldLook& look, PresetArrow hovered);

// The user types a name for a preset; `button` gets it in OnTextEntryCompletion.
void AskForPresetName(IControl& button, const std::string& present);

// Run `load` or `reset` at once, or, with unsaved work, when the user agrees to lose it.
void AskBeforeChangingPreset(IGraphics& graphics, bool hasUnsavedWork, std::function<void()> load);
void AskBeforeInitPreset(IGraphics& graphics, bool hasUnsavedWork, std::function<void()> reset);

// Runs `replace` when the user agrees that another preset of this name goes.
void AskBeforeReplacingPreset(IGraphics& graphics, const std::string& name,
                              std::function<void()> replace);

}  // namespace zarvine
