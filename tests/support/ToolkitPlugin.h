/*
 * Gives toolkit tests a plug-in without audio channels, with four parameters of different types.
 * The constructor defines them and registers two factories, one that creates the graphics and one
 * that lays them out through the test's own function. Counters and a MIDI list record what the
 * toolkit and the blocks cause.
 */
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "framework/core/PluginBase.h"
#include "framework/graphics/IGraphics.h"

// A plug-in for tests of the control toolkit: a few parameters, and an editor that the test fills.
class ToolkitPlugin : public iplug::PluginBase {
 public:
  // kCount is the number of parameters given to the base class, so new ones belong before it.
  enum Param { kLevel, kPan, kWave, kMute, kCount };
  using Build = std::function<void(iplug::igraphics::IGraphics&)>;

  explicit ToolkitPlugin(Build build, int width = 600, int height = 400, float scale = 1,
                         iplug::HostLink* host = nullptr)
      : PluginBase({.kind = iplug::Deliverable::Vst3, .host = host}, Config(width, height)) {
    GetParam(kLevel)->DefineDouble("Level", 50, 0, 100, 1, "%");
    GetParam(kPan)->DefineDouble("Pan", 0, -1, 1, 0.01);
    GetParam(kWave)->DefineEnum("Wave", 0, {"Sine", "Saw", "Square", "Noise"});
    GetParam(kMute)->DefineBool("Mute", false);
    SetEditorFactories(
        [=, this] {
          return std::make_unique<iplug::igraphics::IGraphics>(this, width, height, 0, scale);
        },
        [=, this](iplug::igraphics::IGraphics& graphics) {
          ++layouts;
          // The layout can be asked for again; controls are built only while there are none, but
          // each request is counted.
          if (graphics.ControlCount() == 0) build(graphics);
        });
  }

  void BeginInformHostOfParamChangeFromUI(int param) override {
    PluginBase::BeginInformHostOfParamChangeFromUI(param);
    ++openGestures;
  }
  void EndInformHostOfParamChangeFromUI(int param) override {
    PluginBase::EndInformHostOfParamChangeFromUI(param);
    --openGestures;
  }
  void ProcessMidiMsg(const iplug::IMidiMsg& message) override { midi.push_back(message); }

  int layouts = 0;
  // Back at 0 when every gesture begun has also ended.
  int openGestures = 0;
  std::vector<iplug::IMidiMsg> midi;  // arrives with the next block

  // Null buffers fit the "0-0" channel setup.
  void RunBlock() { HostBlock(nullptr, nullptr, 64, nullptr, 0, nullptr); }

 private:
  // Static because it runs before the base class is constructed.
  static iplug::PluginConfig Config(int width, int height) {
    iplug::PluginConfig config;
    config.parameters = kCount;
    config.channelIO = "0-0";
    config.name = "Toolkit";
    config.width = width;
    config.height = height;
    config.minWidth = 200;
    config.minHeight = 100;
    config.maxWidth = 3000;
    config.maxHeight = 2000;
    return config;
  }
};
