/*
 * Sets the instrument's last launch date to today before the base class receives the plug-in; a
 * plug-in of another type fails the cast and passes unchanged.
 */
#include "support/TestEditor.h"

#include "framework/core/Clock.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"

namespace {

iplug::PluginBase& WithNewsSeen(iplug::PluginBase& plugin) {
  if (auto* synth = dynamic_cast<zarvine::Zarvine*>(&plugin)) {
    synth->settings.lastLaunchDate = iplug::LocalTime("%Y-%m-%d");
  }
  return plugin;
}

}  // namespace

TestEditor::TestEditor(iplug::PluginBase& plugin, float screenScale)
    : OpenedEditor(WithNewsSeen(plugin), screenScale) {}
