// Saves samples out of the instrument.
#include <algorithm>
#include <filesystem>

#include "engine/ZarvineDSP.h"
#include "framework/graphics/IGraphics.h"
#include "framework/os/Files.h"
#include "media/MediaPaths.h"
#include "media/OscillatorMedia.h"
#include "media/SampleFolders.h"
#include "media/WavExport.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace fs = std::filesystem;
using iplug::igraphics::FilePrompt;

namespace {

constexpr char kExportSample[] = "Export Sample", kExportVideo[] = "Export Video";
constexpr char kNotSaved[] =
    "The sample could not be saved. Check available disk space and folder permissions.";

std::string StemOf(const std::string& path, const std::string& otherwise) {
  const std::string stem = fs::path(path).stem();
  return stem.empty() ? otherwise : stem;
}

// Nothing happens to a file that is copied onto itself.
bool CopyFile(const std::string& from, const std::string& to) {
  std::error_code error;
  return fs::equivalent(from, to, error) || iplug::CopyReplacing(from, to);
}

// Nobody can record it again: it goes only when the user says so.
void AskToDropFilm(iplug::igraphics::IGraphics& graphics, const std::string& path) {
  graphics.ShowMessageBox("Throw away the film that you recorded?", kExportVideo,
                          iplug::igraphics::kYesNo, [=, &graphics](int result) {
                            if (result == iplug::igraphics::kResultYes) {
                              std::error_code error;
                              fs::remove(path, error);
                            } else {
                              graphics.ShowMessageBox("The film is in " + path + ".", kExportVideo);
                            }
                          });
}

}  // namespace

bool Zarvine::WriteOscillatorSampleWav(int oscillator, const std::string& path) {
  if (!IsOscillator(oscillator) || path.empty()) return false;
  const auto sample = engines[size_t(oscillator)].sample.Get();
  if (!sample || sample->Frames() == 0) return false;
  const int rate = int(sample->sampleRate);
  return WriteWav16(path, sample->data, 1, rate > 0 ? rate : 44100,
                    std::max(PeakLevel(sample->data), 1.0f));
}

bool Zarvine::ExportOscillatorSampleDialog(int oscillator) {
  if (!IsOscillator(oscillator) || !GetUI()) return false;
  const auto sample = engines[size_t(oscillator)].sample.Get();
  if (!sample || sample->Frames() == 0) {
    GetUI()->ShowMessageBox("No sample is loaded in this oscillator to export.", kExportSample);
    return false;
  }
  const std::string name = StemOf(media[size_t(oscillator)].Get()->samplePath,
                                  "OSC_" + std::to_string(oscillator + 1) + "_Sample");
  GetUI()->PromptForFile(name, sampleFolders.recorded, FilePrompt::Save, "wav",
                         [=, this](const std::string& path) {
                           if (path.empty() || WriteOscillatorSampleWav(oscillator, path)) return;
                           GetUI()->ShowMessageBox(kNotSaved, kExportSample);
                         });
  return true;
}

bool Zarvine::ExportSampleFileDialog(const std::string& path) {
  if (!GetUI() || !iplug::IsFile(path)) return false;
  const std::string extension = fs::path(path).extension();
  GetUI()->PromptForFile(StemOf(path, "Sample"), sampleFolders.recorded, FilePrompt::Save,
                         extension.size() > 1 ? extension.substr(1) : "wav",
                         [=, this](const std::string& copy) {
                           if (copy.empty() || CopyFile(path, copy)) return;
                           GetUI()->ShowMessageBox(kNotSaved, kExportSample);
                         });
  return true;
}

bool Zarvine::ExportSampledVideoDialog(const std::string& path) {
  if (!GetUI() || !iplug::IsFile(path)) return false;
  GetUI()->PromptForFile(
      StemOf(path, "sampled_video"), sampleFolders.recorded, FilePrompt::Save, "mp4",
      [=, this](const std::string& copy) {
        if (copy.empty()) {
          AskToDropFilm(*GetUI(), path);
        } else if (CopyFile(path, copy)) {
          std::error_code ignored;
          if (!fs::equivalent(path, copy, ignored)) fs::remove(path, ignored);
        } else {
          GetUI()->ShowMessageBox(
              "The video could not be saved. Check available disk space and folder permissions. It "
              "is still here: " +
                  path,
              kExportVideo);
        }
      },
      path);
  return true;
}

}  // namespace zarvine
