/*
 * Gives overlay tests a running instrument with its editor window open, plus helpers to make
 * sounds, set parameters, press texts and wait for background work. The members depend on each
 * other in the order of declaration: the host makes the plugin and the window is built on the
 * plugin, so they must not be reordered. Helpers without an oscillator argument look at the first
 * one.
 */
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <thread>

#include "framework/core/BackgroundWork.h"
#include "media/OscillatorMedia.h"
#include "plugin/Zarvine.h"
#include "support/Sound.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/shell/Editor.h"

namespace zarvine {

// An instrument with an open window, files to give it, and a way to wait for its workers.
class OpenInstrument : public testing::Test {
 protected:
  UserFolder folder;
  TestHost host;
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor window{plugin};

  std::string MakeWav(const std::string& name, int frames, double hz, int channels = 1) {
    Sound sound{.rate = 44'100, .channels = {}};
    for (int c = 0; c < channels; ++c) {
      sound.channels.emplace_back();
      for (int i = 0; i < frames; ++i) {
        // Channel c sounds at hz * (c + 1), so with 100 Hz the second channel has 200 Hz and a
        // test can tell them apart.
        sound.channels[size_t(c)].push_back(0.3 * std::sin(2 * M_PI * hz * (c + 1) * i / 44'100));
      }
    }
    WriteFile(folder / name, "");
    EXPECT_TRUE(sound.SaveWav(folder / name));
    return folder / name;
  }
  double Value(int slot) const { return plugin.ParamValue(ParamIndex::Block(0, slot)); }
  void Set(int slot, double value) {
    const int param = ParamIndex::Block(0, slot);
    // The UI call takes a normalized value, while Set and Value speak in the parameter's own
    // units.
    plugin.SendParameterValueFromUI(param, plugin.GetParam(param)->Normalize(value));
  }
  // Runs the window once before the wait, so that it can start work, and once after it, so that it
  // can take the results.
  void WaitForWorkers() {
    window.Advance(40);
    while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
    window.Advance(40);
  }
  void Press(const std::string& text) {
    const auto at = window.FindText(text);
    // Leaves Press only; the calling test goes on after the failure.
    ASSERT_TRUE(at) << text;
    window.Click(*at);
  }
  size_t CountFiles(const std::string& path) const {
    size_t count = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(path)) {
      count += entry.is_regular_file();
    }
    return count;
  }
  std::string SamplePath() const { return plugin.media[0].Get()->samplePath; }
};

}  // namespace zarvine
