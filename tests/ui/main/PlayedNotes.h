#pragma once

#include <string>

#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"

// An instrument with an open editor that writes down the notes which arrive in its audio block.
class PlayedNotes {
 public:
  explicit PlayedNotes(iplug::Deliverable kind = iplug::Deliverable::Vst3)
      : host(kind), plugin(host.Make<Listening>()), editor(plugin) {}

  // "+60:100 -60 ": since the last call.
  std::string Take() {
    host.Render(256);
    return std::exchange(plugin.log, "");
  }

 private:
  struct Listening : zarvine::Zarvine {
    using Zarvine::Zarvine;
    void ProcessMidiMsg(const iplug::IMidiMsg& message) override {
      const std::string key = std::to_string(message.data1);
      if (message.IsNoteOn()) log += "+" + key + ":" + std::to_string(message.data2) + " ";
      if (message.IsNoteOff()) log += "-" + key + " ";
      Zarvine::ProcessMidiMsg(message);
    }
    std::string log;
  };

 public:
  TestHost host;
  Listening& plugin;
  TestEditor editor;
};
