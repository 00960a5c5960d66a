// Saves presets and samples as archives, where the user wants them.
#include <filesystem>

#include "framework/graphics/IGraphics.h"
#include "framework/os/Files.h"
#include "media/SampleFolders.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace fs = std::filesystem;
using iplug::igraphics::FilePrompt;

// True means that the dialog was asked for, not that anything was exported. The outcome is known
// in the callback, which holds its own copy of the preset's path.
bool Zarvine::ExportPresetDialog(const std::string& preset) {
  if (!GetUI() || !iplug::IsFile(preset)) return false;
  const fs::path path(preset);
  const std::string name = path.stem().empty() ? "Preset" : path.stem().string();
  GetUI()->PromptForFile(
      name, path.parent_path(), FilePrompt::Save, "fxp", [=, this](const std::string& archive) {
        std::error_code unknown;
        std::string reason = "Choose another name: here is the preset itself.";
        // No chosen name ends it quietly. The comparison comes before the export, which would
        // otherwise write over the preset it reads; if both are one file, the reason above stands.
        // A file that doesn't exist yet counts as different, since the error goes to `unknown`.
        if (archive.empty() || (!fs::equivalent(archive, preset, unknown) &&
                                presetLibrary.ExportPresetArchive(archive, preset, &reason))) {
          return;
        }
        GetUI()->ShowMessageBox(reason, "Export Preset");
      });
  return true;
}

bool Zarvine::ExportSamplesDialog() {
  if (!GetUI()) return false;
  const SampleFolders& from = sampleFolders;
  // Starts in the folder of recordings when there is none for user samples. The callback reads the
  // folders afresh once a name is chosen.
  GetUI()->PromptForFile(
      "UserSamples", from.userSamples.empty() ? from.recorded : from.userSamples, FilePrompt::Save,
      "zip", [this](const std::string& archive) {
        std::string reason;
        if (archive.empty() || presetLibrary.ExportSamplesZip(
                                   archive, sampleFolders.userSamples, sampleFolders.recorded,
                                   sampleFolders.importedSamples, &reason)) {
          return;
        }
        GetUI()->ShowMessageBox(reason, "Export Samples");
      });
  return true;
}

}  // namespace zarvine
