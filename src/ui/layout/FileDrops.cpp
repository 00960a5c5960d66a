// Where files go that are dropped on the window.
#include <algorithm>

#include "media/DroppedFile.h"
#include "media/OscillatorMedia.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/Zarvine.h"
#include "ui/main/PresetDisplayControl.h"
#include "ui/main/SharedImportOscChooserControl.h"
#include "ui/overlays/ImageSampleOverlay.h"
#include "ui/overlays/SampleSlicerOverlay.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

// The first file that the instrument can use decides, further ones are left.
void Editor::ImportDroppedFile(const std::vector<std::string>& paths, float x, float y) {
  const DroppedFile file = FindUsableFile(paths);
  if (file.kind == DroppedFile::kNothing || ImportSharedFile(file)) return;
  const bool isCovered = std::any_of(overlays.begin(), overlays.end(), [=](const Overlay* overlay) {
    return !overlay->IsHidden() && overlay->IsHit(x, y);
  });
  for (int o = 0; o < kOscillators && !isCovered; ++o) {
    const IControl* display = waveformMenus[size_t(o)];
    if (!display->IsHidden() && display->IsHit(x, y)) return ImportIntoOscillator(o, file);
  }
  importOscChooser->ShowForFile(file, x, y);
}

bool Editor::ImportSharedFile(const DroppedFile& file) {
  if (file.kind == DroppedFile::kMidi) {
    ShowMidiSequencer();
    midiSeqOverlay->ImportMidiFile(file.path);
    return true;
  }
  if (file.kind != DroppedFile::kPreset) return false;
  presetDisplay->Import([this, path = file.path](std::string* problem) {
    plugin.presetLibrary.ImportPresetFile(path, problem);
  });
  return true;
}

void Editor::ImportIntoOscillator(int oscillator, const DroppedFile& file) {
  if (file.kind == DroppedFile::kPicture) return OpenImageToSample(oscillator, file.path);
  OpenSampleSlicer(oscillator, file.path);
}

void Editor::OpenSampleSlicer(int oscillator, const std::string& path) {
  auto* slicer = Find<SampleSlicerOverlay>();
  slicer->OpenForOscillator(oscillator, path);
  ShowOverlay(slicer, true);
}

void Editor::OpenImageToSample(int oscillator, const std::string& path,
                               const ImageSampleSettings* settings) {
  auto* imageSample = Find<ImageSampleOverlay>();
  imageSample->OpenForOscillator(oscillator, path, settings);
  ShowOverlay(imageSample, true);
}

}  // namespace zarvine
