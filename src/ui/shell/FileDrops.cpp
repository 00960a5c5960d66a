// Where files go that are dropped on the window.
#include "media/MediaDispatch.h"
#include "media/OscillatorMedia.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/Zarvine.h"
#include "ui/main/PresetDisplayControl.h"
#include "ui/main/SharedImportOscChooserControl.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

// The first file that the instrument can use decides, further ones are left.
void Editor::ImportDroppedFile(const std::vector<std::string>& paths, float x, float y) {
  const DroppedFile file = FindUsableFile(paths);
  if (file.kind == DroppedFile::kNothing || ImportSharedFile(file)) return;
  for (int o = 0; o < kOscillators; ++o) {
    const IControl* display = waveformMenus[size_t(o)];
    if (!display->IsHidden() && display->IsHit(x, y)) return ImportIntoOscillator(o, file);
  }
  importChooser->ShowForFile(file, x, y);
}

bool Editor::ImportSharedFile(const DroppedFile& file) {
  if (file.kind == DroppedFile::kMidi) {
    ShowMidiSequencer();
    sequencer->ImportMidiFile(file.path);
    return true;
  }
  if (file.kind != DroppedFile::kPreset) return false;
  if (!presetDisplay->Import([&] { return plugin.presetLibrary.ImportPresetFile(file.path); })) {
    graphics.ShowMessageBox("Could not import " + file.path + ".", "Import Preset");
  }
  return true;
}

void Editor::ImportIntoOscillator(int oscillator, const DroppedFile& file) {
  if (file.kind == DroppedFile::kPicture) return SayNotHereYet("Making a sample of a picture");
  const std::string before = plugin.media[size_t(oscillator)].Get()->samplePath;
  bool plays = false;
  plugin.RecordCompoundEdit([&] {
    plays = plugin.LoadOscillatorSample(oscillator, file.path);
    if (!plays) {
      plugin.LoadOscillatorSample(oscillator, before);
      return;
    }
    const int waveform = ParamIndex::Block(oscillator, kSlotWaveform);
    plugin.SetParameterValue(waveform, plugin.GetParam(waveform)->Normalize(kWaveSample));
  });
  if (!plays) graphics.ShowMessageBox("Could not read " + file.path + ".", "Import Sample");
}

}  // namespace zarvine
