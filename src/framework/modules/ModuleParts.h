#pragma once

#include <cmath>
#include <memory>
#include <string>

#include "framework/core/PluginBase.h"
#include "framework/core/UiLoop.h"
#include "framework/x11/X11Window.h"

namespace iplug {

// What a plug-in module is made of. Hosts read it when they scan, without an instance.
struct ModuleParts {
  PluginConfig config;
  std::string category;  // VST3: "Instrument|Synth"; the first word tells instruments from effects
  std::unique_ptr<PluginBase> (*makePlugin)(const InstanceInfo&);
};

// The one thing that a module's own file defines.
const ModuleParts& Parts();

// Makes one instance at a time, and never throws into the host. Null: it can't be made.
template <typename Make>
auto MakeInstance(Make make) -> decltype(make()) {
  const auto hold = UiLoop::Get().Hold();  // no tick meets it half made
  static const bool hasWindows = (igraphics::SetWindowMaker(igraphics::MakeX11Window), true);
  try {
    return hasWindows ? make() : nullptr;
  } catch (const std::exception&) {
    return nullptr;
  }
}

// Calls to the host, which may wait for one of its threads that waits for the UI loop.
template <typename Tell>
void TellHost(Tell tell) {
  UiLoop::Get().Lock().WhenFree(tell);
}
template <typename Ask>
auto AskHost(Ask ask) {
  return UiLoop::Get().Lock().LetGo(ask);
}

// Hosts save on any thread; the user's edits wait meanwhile.
inline bool SaveState(PluginBase& plugin, std::vector<uint8_t>& bytes) {
  const auto hold = UiLoop::Get().Hold();
  return plugin.HostSaveState(bytes);
}

// Many hosts run the UI loop only while an editor is open: what a restored state leaves to the next
// tick would wait for ever, and drawn waves with it.
inline bool LoadState(PluginBase& plugin, const void* bytes, size_t size) {
  const auto hold = UiLoop::Get().Hold();
  const bool loaded = plugin.HostLoadState(bytes, size);
  if (loaded && !plugin.GetUI()) plugin.Tick();
  return loaded;
}

// What a host was told comes back as a float, or as a text of six digits.
inline bool IsSameValue(const IParam& param, double normalised) {
  constexpr double kRounded = 1e-6;
  return std::abs(param.OwnNormalized() - normalised) <= kRounded;
}

// What has no name is kept for its index only, but hosts refuse it without one.
inline std::string ParameterName(const IParam& param, int index) {
  return param.Name().empty() ? "Parameter " + std::to_string(index) : param.Name();
}

}  // namespace iplug
