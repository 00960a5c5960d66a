#pragma once

#include <string>

#include "fxedition/ui/Toolkit.h"

namespace fxedition {

// What the top bar's controls do with presets. They ask before one is lost, and tell what didn't
// work.

void SavePreset(IControl& control, const std::string& name);
bool CanRename(IControl& control);  // asked before the user types the new name
void RenamePreset(IControl& control, const std::string& name);  // the current one
void DeletePreset(IControl& control);
void LoadPreset(IControl& control, const std::string& path);
void ImportPreset(IControl& control);  // from a file that the user chooses
void LoadStartPreset(IControl& control);
void StepPreset(IControl& control, bool next);

}  // namespace fxedition
