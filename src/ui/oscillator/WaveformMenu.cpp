#include "ui/oscillator/WaveformMenu.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "engine/ZarvineDSP.h"
#include "media/DroppedFile.h"
#include "media/OscillatorMedia.h"
#include "media/SampleFolders.h"
#include "persistence/DataFolders.h"
#include "plugin/Zarvine.h"
#include "ui/overlays/VideoSampleOverlay.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

constexpr char kImportedTypes[] =
    "wav aif aiff mp3 mp4 mov m4v webm avi 3gp 3g2 jpeg jpg jpe jfif png heif heic svg";

std::string NameOf(const std::string& path) { return fs::path(path).filename(); }

}  // namespace

WaveformMenu::WaveformMenu(const IRECT& r, int param) : BlockWidget(r, param) {
  mDblAsSingleClick = true;
}

void WaveformMenu::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

bool WaveformMenu::OffersSamples() const { return GetParamIdx() % kBlockSlots == kSlotWaveform; }
int WaveformMenu::Oscillator() const { return GetParamIdx() / kBlockSlots; }

// ---- The menu ----

void WaveformMenu::BuildMenu() {
  const IParam& param = *GetParam();
  const int wave = int(param.Value());
  mMenu.Clear();
  for (int i = 0; i < param.DisplayTextCount(); ++i) {
    if (OffersSamples() && i == kWaveRandomSquare) continue;
    const int flags = IPopupMenu::CheckedIf(i == wave);
    mMenu.AddItem(param.Display(i), SampleMenu::Tag(SampleMenu::kWave, i), flags);
  }
  if (!OffersSamples()) return;
  mSamples.AddTo(mMenu, PluginOf(*this).sampleFolders, GetUserDataFolder() + "/Render",
                 wave == kWaveSample ? mOriginal->media->samplePath : "");
}

void WaveformMenu::Remember() {
  Zarvine& plugin = PluginOf(*this);
  if (mReader) mReader->Forget();
  mAsked = mHeard = -1;
  mIsChosen = false;
  mOriginal = {GetParam()->Value(), nullptr, nullptr};
  if (OffersSamples()) {
    mOriginal->sample = plugin.engines[size_t(Oscillator())].sample.Get();
    mOriginal->media = plugin.media[size_t(Oscillator())].Get();
  }
}

void WaveformMenu::OnMouseDown(float, float, const IMouseMod&) {
  Remember();
  BuildMenu();
  ShowPopupMenuForControl(*this, mMenu, mRECT);
}

// ---- Listening ----

void WaveformMenu::SetWave(double plain) { SetValueFromUserInput(GetParam()->Normalize(plain)); }

void WaveformMenu::OnPopupMenuHover(IPopupMenu* menu) {
  const IPopupMenu::Item* item = menu ? menu->ChosenItem() : nullptr;
  if (!item || item->tag < 0 || !mOriginal) return;
  const auto [command, number] = SampleMenu::Parse(item->tag);
  if (command == SampleMenu::kLoad) return Ask(number);
  RestoreSample();
  if (command == SampleMenu::kWave) SetWave(number);
}

void WaveformMenu::Ask(int file) {
  if (mAsked == file) return;
  mAsked = file;
  if (!mReader) {
    mReader = std::make_unique<SampleReaderThread>(
        [&plugin = PluginOf(*this)](const std::string& path, const std::atomic<bool>& stop) {
          return plugin.ReadOscillatorSample(path, &stop);
        });
  }
  mReader->Ask(mSamples.PathOf(file));
}

void WaveformMenu::OnIdleTick() {
  if (!mReader) return;
  std::optional<LoadedSample> loaded = mReader->TakeResult();
  if (!loaded || !mOriginal) return;
  // A state that was loaded meanwhile stays as it is.
  if (mIsChosen && PluginOf(*this).media[size_t(Oscillator())].Get() != mOriginal->media) return;
  if (mIsChosen) return Keep(std::move(*loaded));
  if (!loaded->sample) return;
  PluginOf(*this).SetOscillatorSample(Oscillator(), std::move(*loaded));
  mHeard = mAsked;
  SetWave(kWaveSample);
  PluginOf(*this).requests.Ask(kRedrawWaveforms);
  EditorOf(*this).Find<VideoSampleOverlay>()->Preview(Oscillator());
}

void WaveformMenu::RestoreSample() {
  if (mReader) mReader->Forget();
  mAsked = -1;
  if (std::exchange(mHeard, -1) < 0) return;
  EditorOf(*this).Find<VideoSampleOverlay>()->EndPreview();
  Zarvine& plugin = PluginOf(*this);
  plugin.SetOscillatorSample(Oscillator(), {*mOriginal->media, mOriginal->sample});
  mOriginal->media = plugin.media[size_t(Oscillator())].Get();
  plugin.requests.Ask(kRedrawWaveforms);
}

// ---- Choosing ----

void WaveformMenu::OnPopupMenuSelection(IPopupMenu* menu) {
  if (!mOriginal) return;
  const IPopupMenu::Item* item = menu ? menu->ChosenItem() : nullptr;
  const auto [command, number] =
      item && item->tag >= 0 ? SampleMenu::Parse(item->tag) : std::pair(SampleMenu::kCommands, 0);
  if (command == SampleMenu::kLoad) return Choose(number);
  RestoreSample();
  SetWave(command == SampleMenu::kWave ? number : mOriginal->wave);
  mOriginal.reset();
  mReader.reset();
  if (command == SampleMenu::kWave && number == kWaveCustom) {
    const int slot = GetParamIdx() % kBlockSlots;
    EditorOf(*this).ShowWaveEditor(Oscillator(),
                                   OffersSamples() ? -1 : (slot - kSlotLfo) / kLfoFields);
  }
  if (command == SampleMenu::kWave || command == SampleMenu::kCommands) return;
  if (command == SampleMenu::kImport) return Import();
  if (command == SampleMenu::kExportAll) {
    PluginOf(*this).ExportSamplesDialog();
    return;
  }
  const std::string path = mSamples.PathOf(number);
  if (command == SampleMenu::kExport) PluginOf(*this).ExportSampleFileDialog(path);
  if (command == SampleMenu::kDelete) AskToDelete(path);
  if (command == SampleMenu::kDeleteAll) AskToDeleteAll(fs::path(path).parent_path());
}

void WaveformMenu::Choose(int file) {
  Zarvine& plugin = PluginOf(*this);
  const size_t o = size_t(Oscillator());
  if (mHeard == file) return Keep({*plugin.media[o].Get(), plugin.engines[o].sample.Get()});
  // Whoever chooses quickly hears it as soon as it is read.
  if (mHeard >= 0) RestoreSample();
  SetWave(mOriginal->wave);
  mIsChosen = true;
  Ask(file);
}

void WaveformMenu::Keep(LoadedSample loaded) {
  Zarvine& plugin = PluginOf(*this);
  const size_t o = size_t(Oscillator());
  const Original original = *std::exchange(mOriginal, std::nullopt);
  mIsChosen = false;
  mAsked = mHeard = -1;
  mReader.reset();
  if (!loaded.sample) {
    return GetUI()->ShowMessageBox("Could not read " + loaded.media.samplePath + ".",
                                   "Load Sample");
  }
  // The step leads from what was there before the menu opened to what is heard already: only the
  // records go back for it.
  plugin.media[o].Set(*original.media);
  GetParam()->Set(original.wave);
  plugin.RecordCompoundEdit([&] {
    plugin.media[o].Set(loaded.media);
    if (plugin.engines[o].sample.Get() != loaded.sample)
      plugin.engines[o].sample.Set(loaded.sample);
    plugin.SendParameterValueFromUI(GetParamIdx(), GetParam()->Normalize(kWaveSample));
  });
  EditorOf(*this).Find<VideoSampleOverlay>()->EndPreview();
  plugin.ShowOscillatorVideo(Oscillator());
  plugin.requests.Ask(kRedrawWaveforms);
}

// ---- Files ----

void WaveformMenu::Import() {
  GetUI()->PromptForFile("", PluginOf(*this).sampleFolders.userSamples, FilePrompt::Open,
                         kImportedTypes, [this](const std::string& path) {
                           if (path.empty()) return;
                           EditorOf(*this).ImportIntoOscillator(Oscillator(), RecognizeFile(path));
                         });
}

void WaveformMenu::AskToDelete(const std::string& path) {
  GetUI()->ShowMessageBox("You are about to delete sample '" + NameOf(path) + "'", "Delete Sample",
                          kOKCancel, [=, this](int result) {
                            if (result == kResultOK) Delete({path});
                          });
}

void WaveformMenu::AskToDeleteAll(const std::string& folder) {
  GetUI()->ShowMessageBox("You are about to delete all samples in '" + NameOf(folder) + "'",
                          "Delete All Samples", kOKCancel, [=, this](int result) {
                            if (result == kResultOK) Delete(SampleMenu::ListSamples(folder));
                          });
}

// Oscillators lose what is gone, and only that.
void WaveformMenu::Delete(const std::vector<std::string>& paths) {
  Zarvine& plugin = PluginOf(*this);
  std::string kept;
  std::vector<std::string> gone;
  for (const std::string& path : paths) {
    std::error_code error;
    fs::remove(path, error);
    if (error) {
      kept += "\n" + NameOf(path);
      continue;
    }
    gone.push_back(path);
    for (const char* link : {".vlink", ".ilink"}) fs::remove(path + link, error);
  }
  const auto isGone = [&](const std::string& path) {
    return std::find(gone.begin(), gone.end(), path) != gone.end();
  };
  plugin.RecordCompoundEdit([&] {
    for (int o = 0; o < kOscillators; ++o) {
      const auto media = plugin.media[size_t(o)].Get();
      if (isGone(media->samplePath) || isGone(media->videoPath) || isGone(media->imagePath)) {
        plugin.ClearOscillatorSample(o);
      }
    }
  });
  EditorOf(*this).RedrawAll();
  if (!kept.empty()) GetUI()->ShowMessageBox("Could not delete:" + kept, "Delete Sample");
}

// ---- Drawing: the display beneath shows the wave ----

void WaveformMenu::Draw(IGraphics& g) {
  if (!mMouseIsOver) return;
  const IColor colour = IColor::Opaque(0, 200, 255);
  g.DrawRect(colour, mRECT, 2);
  g.FillRect(colour.WithAlpha(20), mRECT);
}

std::string WaveformMenu::HintTextAt(float, float) const {
  return OffersSamples()
             ? "OSC Waveform: Displays the oscillator shape or loaded sample. Click to choose a "
               "waveform or sample; use the edit button to open its editor."
             : "LFO Waveform: Displays this LFO's shape. Click to choose a waveform; use the edit "
               "button to draw a custom shape.";
}

}  // namespace zarvine
