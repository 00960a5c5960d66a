/*
 * Sets up the plug-in and connects the host's calls to the sound path. A parameter change is
 * merely marked when it happens; the marks are taken at the next reset or block, before rendering,
 * and the values go to the engines they concern. MIDI is queued for the sound path, which sends it
 * at its frame. The pedals' order is kept twice, in the rack that makes the sound and in a copy
 * for other threads under the state lock.
 */
#include "fxedition/plugin/ZarvineFX.h"

#include <algorithm>
#include <filesystem>

#include "framework/core/DenormalGuard.h"
#include "fxedition/engine/ZarvineFXDSP.h"
#include "fxedition/plugin/FxParameters.h"
#include "fxedition/plugin/SoundPath.h"
#include "fxedition/state/FxPresetLibrary.h"
#include "fxedition/state/FxStateChunk.h"
#include "fxedition/ui/Editor.h"

namespace fxedition {

iplug::PluginConfig MakeFxConfig() {
  iplug::PluginConfig config;
  config.parameters = kParameters;
  config.presets = 1;
  config.channelIO = "2-2";
  config.name = config.product = std::string("Zarvine FX V ") + kVersion;
  config.maker = "Quendry";
  config.version = iplug::VersionNumber(kVersion);
  config.pluginCode = iplug::FourCharacterCode("ZvFX");
  config.makerCode = iplug::FourCharacterCode("Qndr");
  config.hostMayResize = false;
  config.width = 1700;
  config.height = 900;
  // The limits are a third and three times the normal size, rounded down: 1700 / 3 gives 566.
  config.minWidth = 566;
  config.minHeight = 300;
  config.maxWidth = 5100;
  config.maxHeight = 2700;
  return config;
}

ZarvineFX::ZarvineFX(const iplug::InstanceInfo& instance) : PluginBase(instance, MakeFxConfig()) {
  DefineFxParameters(Params());
  // Engines come before the sound path, which takes their addresses, and the sound path before
  // ArrangePedals, which uses its rack.
  for (auto& engine : engines) engine = std::make_unique<ZarvineFXDSP>();
  mAudio = std::make_unique<SoundPath>(*this);
  // Marks all parameters, so the engines get the starting values when the marks are first taken.
  for (int param = 0; param < kParameters; ++param) OnParamChange(param);
  for (int m = 0; m < kMacros; ++m) SetMacroName(m, StartMacroName(m));
  ArrangePedals(InitialStages());

  presetLibrary = std::make_unique<FxPresetLibrary>(*this);
  windowSettings = ReadSettingsFile();
  std::error_code error;
  // Writes the file just when there is none yet. With the error code, a failing check doesn't
  // throw.
  if (!std::filesystem::exists(GetFxSettingsPath(), error)) WriteSettingsFile(windowSettings);
  InstallEditor();
}

// Defined here because the header merely declares the types its unique pointers must delete.
ZarvineFX::~ZarvineFX() = default;

bool ZarvineFX::GetBusName(bool input, int /*bus*/, int /*buses*/, std::string& name) {
  name = input ? "Main Input" : "Master";
  return true;
}

void ZarvineFX::OnHostRequestingImportantParameters(int count, std::vector<int>& params) {
  // Offers the master volume and what follows it, up to the last macro, however many the host asks
  // for.
  const int end = std::min(kParamMasterVolume + count, kParamMacro + kMacros);
  for (int param = kParamMasterVolume; param < end; ++param) params.push_back(param);
}

// ---- Sound

void ZarvineFX::OnReset() {
  TakeChangedParams();
  if (GetSampleRate() > 0) mAudio->Reset(GetSampleRate());
}

void ZarvineFX::OnParamChange(int param) {
  mChangedParams.Mark(param);
  ++changes;
}

// Pedals, macros and the master volume are read where they are used.
void ZarvineFX::TakeChangedParams() {
  mChangedParams.TakeAll([this](int param) {
    const double value = ParamValue(param);
    if (FxParamLayout::IsBlockParam(param)) {
      // Block parameters are numbered block by block: number 2 * kBlockSlots + 5 is slot 5 of
      // engine 2. Globals go to all engines under their full number.
      engines[size_t(param / kBlockSlots)]->SetParam(param % kBlockSlots, value);
    } else if (param >= kFirstGlobal && param < kParamFirstPedal) {
      for (auto& engine : engines) engine->SetParam(param, value);
    }
  });
}

void ZarvineFX::ProcessMidiMsg(const iplug::IMidiMsg& message) { mAudio->QueueMidi(message); }

void ZarvineFX::ProcessBlock(double** inputs, double** outputs, int frames) {
  if (frames < 1) return;
  const iplug::DenormalGuard guard;
  const auto channel = [](double** all, int count, int c) {
    return all && c < count ? all[c] : nullptr;
  };
  SoundPath::Channels channels;
  for (int c = 0; c < 2; ++c) {
    channels.in[c] = channel(inputs, ConnectedInputs(), c);
    channels.out[c] = channel(outputs, ConnectedOutputs(), c);
  }
  if (ConnectedInputs() == 1) channels.in[1] = channels.in[0];  // heard on both sides
  if (GetSampleRate() > 0) {
    TakeChangedParams();
    mAudio->Render(channels, frames);
  } else {
    // Without a sample rate nothing can be rendered, and the host's buffers may hold old data, so
    // they are filled with silence.
    for (double* output : channels.out) {
      if (output) std::fill_n(output, frames, 0.0);
    }
  }
}

const ZarvineFX::StereoLevel& ZarvineFX::BlockLevel(int block) const {
  return mAudio->blockMeters[size_t(block)];
}

// ---- Pedals

zarvine::FxChainStages ZarvineFX::PedalStages() const {
  std::lock_guard lock(stateMutex);
  return mPedalStages;
}

void ZarvineFX::ArrangePedals(zarvine::FxChainStages stages) {
  std::lock_guard lock(stateMutex);
  // The rack gets the order before it is moved into the member; after the move there might be
  // nothing left to pass on.
  mAudio->pedals.SetOrder(stages);
  mPedalStages = std::move(stages);
  ++changes;
}

}  // namespace fxedition
