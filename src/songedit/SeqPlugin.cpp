#include "songedit/SeqPlugin.h"

#include <algorithm>

#include "persistence/PanelState.h"
#include "plugin/HeldKeys.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"

namespace zarvine {

uint64_t SeqPlugin::CopyProject(ProjectSnapshot& project) const {
  uint64_t revision;
  {
    std::lock_guard lock(mPlugin.projectMutex);
    project = mPlugin.project;
    revision = mPlugin.projectRevision;
  }
  TrackSlot& global = project.tracks[kGlobalTrack];
  if (global.lanes.empty()) {
    global.lanes = {{kParamMacro, ParamName(kParamMacro), {}, false}};
    global.lanesShown = true;
  }
  return revision;
}

double SeqPlugin::Tempo() const { return mPlugin.settings.masterTempo; }

float SeqPlugin::SwingAmount() const {
  return std::clamp(float(mPlugin.ParamValue(kParamMasterSwing) / 100), 0.0f, 1.0f);
}

bool SeqPlugin::SharesArpeggiator(int a, int b) const {
  return mPlugin.arpLink[size_t(a)] == b || mPlugin.arpLink[size_t(b)] == a;
}

bool SeqPlugin::IsArmed(int track) const {
  const auto& armed = mPlugin.panels.trackRecordArm;
  return track >= 0 && track < int(armed.size()) && armed[size_t(track)];
}

void SeqPlugin::PlayPreview(int oscillator, int pitch, int velocity) const {
  const auto kind = velocity > 0 ? iplug::IMidiMsg::kNoteOn : iplug::IMidiMsg::kNoteOff;
  std::lock_guard lock(mPlugin.engineMutex);
  mPlugin.heldKeys.PlayFor(HeldKeys::kPreview, oscillator,
                           iplug::IMidiMsg::Make(kind, 0, pitch, velocity), {.sourceKey = pitch});
}

std::string SeqPlugin::ParamName(int param) const {
  const iplug::IParam* known = mPlugin.GetParam(param);
  return known ? known->Name() : "";
}

float SeqPlugin::ParamPosition(int param) const {
  const iplug::IParam* known = mPlugin.GetParam(param);
  return known ? float(known->Normalized()) : 0.5f;
}

}  // namespace zarvine
