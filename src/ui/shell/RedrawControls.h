#pragma once

namespace iplug {
class PluginBase;
}

namespace zarvine {

// Marks what shows something that has changed beside the parameters. UI thread; does nothing while
// no editor is open.
void RedrawHistoryButtons(iplug::PluginBase& plugin);
void RedrawPresetName(iplug::PluginBase& plugin);
void RedrawWaveforms(iplug::PluginBase& plugin);  // reads the samples anew
void RedrawNoteMask(iplug::PluginBase& plugin, int oscillator);
void RedrawAll(iplug::PluginBase& plugin);

}  // namespace zarvine
