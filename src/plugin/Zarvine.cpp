#include "plugin/Zarvine.h"

#include "dsp/AWTables.h"
#include "persistence/ClickSamples.h"
#include "persistence/DataFolders.h"
#include "plugin/BulkUpdate.h"
#include "plugin/GlobalParameters.h"
#include "plugin/OscillatorParameters.h"
#include "plugin/Themes.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

std::array<ZarvineDSP, kOscillators> MakeEngines() {
  return {ZarvineDSP(0), ZarvineDSP(1), ZarvineDSP(2), ZarvineDSP(3),
          ZarvineDSP(4), ZarvineDSP(5), ZarvineDSP(6), ZarvineDSP(7)};
}

// Long to compute, so they are kept in a file.
void LoadSawTables() {
  const std::string userData = GetUserDataFolder();
  AWTables::Instance(userData.empty() ? AWTables::Files()
                                      : AWTables::FilesIn(GetFactoryContentFolder(), userData));
}

}  // namespace

Zarvine::Themes::Themes(Zarvine& instrument)
    : engines(MakeEngines()),
      pedals([&instrument](int param) { return instrument.HeardParamValue(param); }),
      globals(instrument.Params(), links, engines, pedals, ensemble),
      ensemble(
          engines, pedals,
          [&instrument](int oscillator, const double* left, const double* right) {
            instrument.ShowWaveform(oscillator, left, right);
          },
          [&instrument](int oscillator, int frame) {
            instrument.globals.MovePedals(oscillator, frame);
          }),
      song(
          engines, instrument.requests,
          [&instrument](const LaneNote& note, int offset) {
            instrument.PlayLaneNote(note, offset);
          },
          [&instrument](int track, const double* left, const double* right, float peak) {
            instrument.ShowTrack(track, left, right, peak);
          },
          [&instrument](const std::string& path) { return instrument.GetClipSample(path); }),
      presetLibrary(instrument),
      edited(instrument) {}

Zarvine::Zarvine(const iplug::InstanceInfo& instance)
    : PluginBase(instance, MakeConfig(instance.kind, kParameters, kPresets)),
      mThemes(std::make_unique<Themes>(*this)),
      engines(mThemes->engines),
      pedals(mThemes->pedals),
      links(mThemes->links),
      globals(mThemes->globals),
      engineNotes(mThemes->engineNotes),
      heldKeys(mThemes->heldKeys),
      project(mThemes->song.project),
      player(mThemes->song.player),
      playingTracks(mThemes->song.tracks),
      transport(mThemes->song.transport),
      micTakes(mThemes->song.micTakes),
      unsavedTakes(mThemes->unsavedTakes),
      unfinishedSlices(mThemes->unfinishedSlices),
      clipSamples(mThemes->clipSamples),
      recordedMidi(mThemes->song.recordedMidi),
      metronome(mThemes->song.metronome),
      capture(mThemes->capture),
      waveforms(mThemes->waveforms),
      preview(mThemes->preview),
      recording(mThemes->recording),
      offlineRender(mThemes->offlineRender),
      media(mThemes->media),
      spectrum(mThemes->spectrum),
      settings(mThemes->settings),
      sampleFolders(mThemes->sampleFolders),
      presetLibrary(mThemes->presetLibrary),
      autosave(mThemes->autosave),
      history(mThemes->history),
      panels(mThemes->panels),
      block(mThemes->block),
      ensemble(mThemes->ensemble),
      song(mThemes->song) {
  LoadSawTables();
  capture.mic.Resize(kMicFrames);
  arpLink.fill(-1);
  for (size_t o = 0; o < kOscillators; ++o) {
    mOscillators[o] = &engines[o];
    engines[o].others = mOscillators.data();
  }
  DefineOscillatorParameters(Params());
  DefineGlobalParameters(Params());
  NameMacros();

  SetupDataFolders();
  metronome.accentClick = LoadAccentClick();
  metronome.beatClick = LoadBeatClick();
  ResolveResourcePaths();
  FindSampleFolders();
  presetLibrary.Rescan();
  ReadSettingsFile();  // some settings are parameters

  {
    // What sounds starts from the values of the parameters.
    std::lock_guard lock(engineMutex);
    const BulkUpdate bulk(bulkUpdateActive);
    for (int param = 0; param < kParameters; ++param) OnParamChange(param);
    ApplyOversamplingSettings();
    UpdateDcBlockerCoefficient();
    ApplyGlobalTuning();
    ResetRate();
  }
  history.Reset();
  ReadAutosave();
  InstallEditor();
}

Zarvine::~Zarvine() {
  CloseEditor();  // a window that is still open listens
  const bool records = recording.armed.exchange(false) || !recording.samples.empty();
  if (records) SaveRecording();
  for (MicTake& take : unsavedTakes.ended) take.Save(sampleFolders.userSamples);
  offlineRender.Stop();
  AwaitRescue();
  autosave.start.End();
}

}  // namespace zarvine
