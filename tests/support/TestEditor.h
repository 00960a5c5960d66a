#pragma once

#include "support/OpenedEditor.h"

// The editor of the instrument, or of any other plug-in, as on a day on which the news were seen:
// they would open over everything.
class TestEditor : public OpenedEditor {
 public:
  explicit TestEditor(iplug::PluginBase& plugin, float screenScale = 1);
};
