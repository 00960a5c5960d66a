#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <string>

#include "engine/OscillatorPart.h"
#include "engine/fx/FxNodes.h"
#include "framework/core/PluginBase.h"
#include "fxedition/engine/FxLinks.h"
#include "fxedition/engine/FxParamLayout.h"
#include "fxedition/state/FxSettings.h"

namespace fxedition {

class SoundPath;
class Editor;
class FxPresetLibrary;
class ZarvineFXDSP;
struct SavedState;

constexpr const char* kVersion = "1.0.0";

iplug::PluginConfig MakeFxConfig();

// The effects edition: the host's sound goes through ten pedals. Eight blocks of oscillators add
// theirs when notes reach them.
//
// No thread waits for another one that makes sound. What both sides see is atomic, or a table that
// is exchanged for a newer one. Between all other threads the state lock guards what is more than
// one value: the drawn shapes, the pedals' order, the macros' names.
class ZarvineFX : public iplug::PluginBase {
 public:
  explicit ZarvineFX(const iplug::InstanceInfo& instance);
  ~ZarvineFX() override;

  // ---- Sound: plugin/SoundPath.cpp
  void ProcessBlock(double** inputs, double** outputs, int frames) override;
  void ProcessMidiMsg(const iplug::IMidiMsg& message) override;
  void OnReset() override;
  void OnParamChange(int param) override;
  double ParamValue(int param) const {
    const iplug::IParam* found = GetParam(param);
    return found ? found->Value() : 0;
  }
  bool GetBusName(bool input, int bus, int buses, std::string& name) override;
  void OnHostRequestingImportantParameters(int count, std::vector<int>& params) override;

  // ---- Pedals, stage by stage, by zarvine::PedalType. Any thread but the audio thread
  zarvine::FxChainStages PedalStages() const;
  void ArrangePedals(zarvine::FxChainStages stages);

  // ---- State: state/State.cpp. Any thread but the audio thread
  bool SerializeState(iplug::ByteChunk& chunk) override;
  int UnserializeState(const iplug::ByteChunk& chunk, int position) override;
  std::unique_ptr<SavedState> CopyState() const;
  std::string MacroName(int macro) const;
  void SetMacroName(int macro, const std::string& name);

  // ---- Edits of many parameters: state/Edits.cpp. UI thread; invalid blocks and LFOs do nothing
  void ResetToInitPreset();  // links and shapes of the blocks stay
  // `fromLfo` -1: all four. An invalid `toLfo` is the same as `fromLfo`.
  void CopyLfo(int fromBlock, int fromLfo, int toBlock, int toLfo);
  void CopyArpSettings(int fromBlock, int toBlock);
  void CopyNoteTunings(int fromBlock, int toBlock);
  // A drawn wave with the choice of the wave: `lfo` -1 is the oscillator's.
  void CopyCustomShape(int fromBlock, int fromLfo, int toBlock, int toLfo);
  void Paste(const zarvine::OscillatorPart& from,
             const zarvine::OscillatorPart& to);  // of the same kind

  // ---- The window's life: ui/EditorLife.cpp. UI thread
  void OnUIClose() override;
  void OnIdle() override;
  void OnParamChangeUI(int param, int source) override;
  bool OnKeyDown(const iplug::IKeyPress& key) override;
  bool HasKeyboardFocus() override;

  // ---- What the window shows
  struct StereoLevel {  // 0..1 and above
    iplug::Relaxed<float> left = 0, right = 0;
  };
  const StereoLevel& BlockLevel(int block) const;
  // What to say of a control: plugin/HintTexts.cpp. `id` is its parameter or an element of the wave
  // editor, `tag` the control's. "": nothing.
  static std::string GetHint(int id, int tag);

  // How each block is shown, a bit each; part of the state.
  iplug::Relaxed<int> vocoderView = 0, driveCrushView = 0;
  std::array<int, kBlocks> lfoTabPage{};  // UI thread, as the next
  zarvine::OscillatorPart copied;         // waits to be pasted
  iplug::Relaxed<double> shownTempo = 120;
  // Counts what can change the preset's name or the mark of a changed sound. Any thread.
  std::atomic<unsigned> changes{0};
  // Set by any thread, taken back by the window's idle tick.
  std::atomic<bool> stateLoaded{false};  // everything may be different

  std::array<std::unique_ptr<ZarvineFXDSP>, kBlocks> engines;
  GlobalLinks links;
  mutable std::recursive_mutex stateMutex;
  WindowSettings windowSettings;    // UI thread, as the next two
  bool keepsWindowSettings = true;  // false: their file can't be written, and what it says is old
  std::unique_ptr<FxPresetLibrary> presetLibrary;
  std::unique_ptr<Editor> editor;  // null while no window is open

 private:
  void InstallEditor();
  void TakeChangedParams();
  void ApplyState(const SavedState& state);
  void CopyParam(int from, int to);
  void CopySlots(int fromBlock, int toBlock, int first, int end);

  std::unique_ptr<SoundPath> mAudio;
  iplug::ChangedSet mChangedParams{kParameters};
  zarvine::FxChainStages mPedalStages;
  std::array<std::string, kMacros> mMacroNames;
};

}  // namespace fxedition
