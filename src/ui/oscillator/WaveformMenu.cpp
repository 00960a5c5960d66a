/*
 * Lets waves and samples be heard from an open menu before one is chosen. Opening it remembers the
 * present state in mOriginal; hovering over a sample has a reader load it, and idle ticks put the
 * result into the oscillator. A selection then keeps what is heard, puts the old state back, or
 * leaves a load running in mChoice, which idle ticks finish once the menu is closed. An LFO's wave
 * uses the same menu without samples. Files are also imported, exported and deleted from here.
 */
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
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"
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
    // This wave is left out for oscillators and offered to LFOs only.
    if (OffersSamples() && i == kWaveRandomSquare) continue;
    const int flags = IPopupMenu::CheckedIf(i == wave);
    mMenu.AddItem(param.Display(i), SampleMenu::Tag(SampleMenu::kWave, i), flags);
  }
  if (!OffersSamples()) return;
  // Needs Remember() to have run, as the checked sample is read from mOriginal.
  mSamples.AddTo(mMenu, PluginOf(*this).sampleFolders, GetUserDataFolder() + "/Render",
                 wave == kWaveSample ? mOriginal->media->samplePath : "");
}

void WaveformMenu::Remember() {
  Zarvine& plugin = PluginOf(*this);
  // A read left from an earlier menu must not arrive in this one.
  if (mReader) mReader->Forget();
  mAsked = mHeard = -1;
  mOriginal = {GetParam()->OwnValue(), nullptr, nullptr};
  if (OffersSamples()) {
    // Holding the sample and its record lets RestoreSample put them back without reading the file
    // again. For an LFO both stay null, and as nothing is ever heard there, they are not used.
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
  // The sample heard so far plays on until the new one is read; any other entry puts the old one
  // back.
  if (command == SampleMenu::kLoad) return Ask(number);
  RestoreSample();
  if (command == SampleMenu::kWave) SetWave(number);
}

void WaveformMenu::Ask(int file) {
  // Hovering over the same entry again must not start its read anew.
  if (mAsked == file) return;
  mAsked = file;
  if (!mReader) mReader = std::make_unique<Reader>();
  // The read has its own copies of the folders and the path, so a menu that is rebuilt meanwhile
  // does not touch them.
  mReader->Ask([folders = PluginOf(*this).sampleFolders,
                path = mSamples.PathOf(file)](const std::atomic<bool>& stop) {
    return ReadOscillatorSample(path, folders, &stop);
  });
}

void WaveformMenu::OnIdleTick() {
  // No remembered state means that no menu is open, so only a choice can be waiting.
  if (!mOriginal) return TakeChoice();
  if (!mReader) return;
  std::optional<LoadedSample> loaded = mReader->TakeResult();
  if (!loaded) return;
  if (!loaded->sample) {
    mAsked = -1;  // who chooses it all the same is told why
    return;
  }
  PluginOf(*this).SetOscillatorSample(Oscillator(), std::move(*loaded));
  // From here on there is something to undo: RestoreSample goes by this.
  mHeard = mAsked;
  SetWave(kWaveSample);
  PluginOf(*this).requests.Ask(kRedrawWaveforms);
  EditorOf(*this).Find<VideoSampleOverlay>()->Preview(Oscillator());
}

void WaveformMenu::RestoreSample() {
  // Forgotten first, even if nothing was heard, lest a late result replace what is restored.
  if (mReader) mReader->Forget();
  mAsked = -1;
  if (std::exchange(mHeard, -1) < 0) return;
  EditorOf(*this).Find<VideoSampleOverlay>()->EndPreview();
  Zarvine& plugin = PluginOf(*this);
  plugin.SetOscillatorSample(Oscillator(), {*mOriginal->media, mOriginal->sample});
  // Restoring makes a new record, and TakeChoice tells by the record's identity whether something
  // else was loaded. So both the remembered state and a choice still loading must move on to the
  // new one, or that choice would seem overtaken.
  const auto before = std::exchange(mOriginal->media, plugin.media[size_t(Oscillator())].Get());
  if (mChoice && mChoice->original.media == before) mChoice->original.media = mOriginal->media;
  plugin.requests.Ask(kRedrawWaveforms);
}

// ---- Choosing ----

void WaveformMenu::OnPopupMenuSelection(IPopupMenu* menu) {
  if (!mOriginal) return;
  const IPopupMenu::Item* item = menu ? menu->ChosenItem() : nullptr;
  // kCommands stands for a menu closed without a choice: the sample and the wave go back, and
  // nothing more happens.
  const auto [command, number] =
      item && item->tag >= 0 ? SampleMenu::Parse(item->tag) : std::pair(SampleMenu::kCommands, 0);
  if (command == SampleMenu::kLoad) return Choose(number);
  RestoreSample();
  // Another wave calls off a sample that is still loading; closing the menu or another command
  // does not.
  if (command == SampleMenu::kWave) mChoice.reset();
  SetWave(command == SampleMenu::kWave ? number : mOriginal->wave);
  // Only now, as RestoreSample and the wave above still needed it.
  mOriginal.reset();
  mReader.reset();
  if (command == SampleMenu::kWave && number == kWaveCustom) {
    const int slot = GetParamIdx() % kBlockSlots;
    // The editor is told which LFO it is by the slot's distance from the first, in steps of
    // kLfoFields, or -1 for the oscillator's own wave.
    EditorOf(*this).ShowWaveEditor(Oscillator(),
                                   OffersSamples() ? -1 : (slot - kSlotLfo) / kLfoFields);
  }
  if (command == SampleMenu::kWave || command == SampleMenu::kCommands) return;
  if (command == SampleMenu::kImport) return Import();
  if (command == SampleMenu::kExportAll) {
    PluginOf(*this).ExportSamplesDialog();
    return;
  }
  // Only export and the two deletions are left here, and their number is a file's place in the
  // menu.
  const std::string path = mSamples.PathOf(number);
  if (command == SampleMenu::kExport) PluginOf(*this).ExportSampleFileDialog(path);
  if (command == SampleMenu::kDelete) AskToDelete(path);
  if (command == SampleMenu::kDeleteAll) AskToDeleteAll(fs::path(path).parent_path());
}

void WaveformMenu::Choose(int file) {
  Zarvine& plugin = PluginOf(*this);
  const size_t o = size_t(Oscillator());
  mChoice.reset();
  if (mHeard == file) {
    // Taking mOriginal out ends the listening: later ticks and menu events find nothing to
    // restore.
    const Original original = *std::exchange(mOriginal, std::nullopt);
    mReader.reset();
    return Keep(original, {*plugin.media[o].Get(), plugin.engines[o].sample.Get()});
  }
  // Whoever chooses quickly hears it as soon as it is read.
  if (mHeard >= 0) RestoreSample();
  SetWave(mOriginal->wave);
  // If this file is being read already, the read simply goes on. That is why RestoreSample, which
  // drops it, was called only when another sample had to be taken back.
  Ask(file);
  // The reader moves along with the choice, so a menu opened meanwhile makes its own and does not
  // stop this load.
  mChoice =
      Choice{mSamples.PathOf(file), *std::exchange(mOriginal, std::nullopt), std::move(mReader)};
  SetDirty(false);
}

void WaveformMenu::TakeChoice() {
  if (!mChoice) return;
  std::optional<LoadedSample> loaded = mChoice->reader->TakeResult();
  // What was loaded meanwhile stays as it is.
  const bool isOvertaken =
      PluginOf(*this).media[size_t(Oscillator())].Get() != mChoice->original.media;
  // Waits while the read is running, unless something else was loaded. So past this line, a choice
  // that is not overtaken has a result.
  if (!loaded && !isOvertaken) return;
  // Copied, as the reset below destroys the choice that holds it.
  const Original original = mChoice->original;
  mChoice.reset();
  SetDirty(false);
  if (!isOvertaken) Keep(original, std::move(*loaded));
}

void WaveformMenu::Keep(const Original& original, LoadedSample loaded) {
  Zarvine& plugin = PluginOf(*this);
  const size_t o = size_t(Oscillator());
  // Nothing has been changed yet, so a file that cannot be read leaves the oscillator as it was.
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
    // After listening, the engine already holds this very sample, and it is not set again.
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
  GetUI()->PromptForFile("", "", FilePrompt::Open, kImportedTypes, [this](const std::string& path) {
    // An empty path means that no file was picked.
    if (path.empty()) return;
    EditorOf(*this).ImportIntoOscillator(Oscillator(), RecognizeFile(path));
  });
}

void WaveformMenu::AskToDelete(const std::string& path) {
  // The path is captured by value, as the answer may come after this method has returned.
  GetUI()->ShowMessageBox("You are about to delete sample '" + NameOf(path) + "'", "Delete Sample",
                          kOKCancel, [=, this](int result) {
                            if (result == kResultOK) Delete({path});
                          });
}

void WaveformMenu::AskToDeleteAll(const std::string& folder) {
  GetUI()->ShowMessageBox("You are about to delete all samples in '" + NameOf(folder) + "'",
                          "Delete All Samples", kOKCancel, [=, this](int result) {
                            // The folder is listed after the answer, so files that came in
                            // meanwhile are deleted too, and so are videos.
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
    // A file that was gone already is no error and counts as deleted; one that cannot be removed
    // is named at the end and its oscillators keep it.
    if (error) {
      kept += "\n" + NameOf(path);
      continue;
    }
    gone.push_back(path);
    // The link files beside a sample, such as kick.wav.vlink, go with it; whether that succeeds is
    // not reported.
    for (const char* link : {".vlink", ".ilink"}) fs::remove(path + link, error);
  }
  const auto isGone = [&](const std::string& path) {
    return std::find(gone.begin(), gone.end(), path) != gone.end();
  };
  // All oscillators are cleared within one edit. One is cleared if its sample, its video or its
  // picture is among the deleted files.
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
  // Shown wherever the mouse is, since the load goes on after the menu has closed.
  if (mChoice) DrawLoading(g);
  if (!mMouseIsOver) return;
  const IColor colour = IColor::Opaque(0, 200, 255);
  g.DrawRect(colour, mRECT, 2);
  g.FillRect(colour.WithAlpha(20), mRECT);
}

void WaveformMenu::DrawLoading(IGraphics& g) const {
  const float scale = DisplayScale(mRECT);
  const IText text = Bold(13 * scale, kWhite);
  const std::string loading = "Loading " + NameOf(mChoice->path) + "...";
  const float fits = mRECT.Width() - 8 * scale;
  // A name too long for the display, less a margin of 8 at scale 1, is dropped rather than cut.
  const std::string shown = g.MeasureText(text, loading).width <= fits ? loading : "Loading...";
  const IRECT plate{mRECT.L, mRECT.CentreY() - 12 * scale, mRECT.R, mRECT.CentreY() + 12 * scale};
  g.FillRect({220, 10, 10, 15}, plate);
  g.DrawText(text, shown, plate);
}

std::string WaveformMenu::HintTextAt(float, float) const {
  return OffersSamples()
             ? "OSC Waveform: Displays the oscillator shape or loaded sample. Click to choose a "
               "waveform or sample; use the edit button to open its editor."
             : "LFO Waveform: Displays this LFO's shape. Click to choose a waveform; use the edit "
               "button to draw a custom shape.";
}

}  // namespace zarvine
