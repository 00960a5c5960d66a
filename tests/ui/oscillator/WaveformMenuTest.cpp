#include "ui/oscillator/WaveformMenu.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <functional>
#include <thread>

#include "engine/ZarvineDSP.h"
#include "media/OscillatorMedia.h"
#include "media/SampleFolders.h"
#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "support/FakeDesktop.h"
#include "support/MediaFiles.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/kit/IPopupMenuControl.h"
#include "ui/kit/MenuLabel.h"
#include "ui/oscillator/CustomWaveEditor.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

namespace fs = std::filesystem;

class WaveformMenuTest : public testing::Test {
 protected:
  UserFolder folder;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window{synth};
  const int wave = ParamIndex::Block(0, kSlotWaveform);
  const std::string samples = synth.sampleFolders.userSamples + "/";

  void MakeSample(const std::string& name, double level = 0.5) const {
    WriteFile(samples + name, "");
    Sound{.channels = {std::vector<double>(2000, level)}}.SaveWav(samples + name);
  }
  IPopupMenuControl& Menus() {
    return dynamic_cast<IPopupMenuControl&>(*window.Graphics().GetPopupPresenter());
  }
  void Open() {
    window.Advance(1000);  // the last menu is gone
    const IRECT& r = synth.editor->waveformMenus[0]->mRECT;
    window.Click({r.CentreX(), r.CentreY() + 20});
    ASSERT_TRUE(Menus().TakesPointer());
  }
  // The places of entries from the root on, and the menu that holds the last one.
  std::pair<std::vector<int>, IPopupMenu*> Find(const std::vector<std::string>& names) {
    std::vector<int> places;
    IPopupMenu *menu = Menus().Panels()[0].menu, *holder = menu;
    for (const std::string& name : names) {
      int i = 0;
      while (i < menu->Count() && menu->GetItem(i).text != name) ++i;
      if (i == menu->Count()) throw std::runtime_error("no entry " + name);
      places.push_back(i);
      holder = menu;
      menu = menu->GetItem(i).subMenu.get();
    }
    return {places, holder};
  }
  void Hover(const std::vector<std::string>& names) {
    const auto [places, menu] = Find(names);
    menu->SetChosenIndex(places.back());
    window.Graphics().PreviewPopupItem(*menu);
  }
  void Choose(const std::vector<std::string>& names) {
    EXPECT_TRUE(Menus().Choose(Find(names).first));
  }
  void WaitFor(const std::function<bool()>& condition) {
    for (int i = 0; i < 5000 && !condition(); ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
      window.Advance(20);
    }
    EXPECT_TRUE(condition());
  }
  std::string Playing(int oscillator = 0) const {
    return synth.media[size_t(oscillator)].Get()->samplePath;
  }
  int Wave() const { return int(synth.ParamValue(wave)); }
};

TEST_F(WaveformMenuTest, WhatIsHoveredSoundsAndADismissedMenuLeavesNoTrace) {
  MakeSample("first.wav");
  MakeSample("second.wav");
  synth.LoadOscillatorSample(0, samples + "first.wav");
  synth.SendParameterValueFromUI(wave, synth.GetParam(wave)->Normalize(kWaveSample));
  synth.history.Reset();
  const auto before = synth.engines[0].sample.Get();
  const OscillatorMedia media = *synth.media[0].Get();

  Open();
  Hover({"User Samples", "second.wav"});
  WaitFor([&] { return Playing() == samples + "second.wav"; });
  EXPECT_NE(synth.engines[0].sample.Get(), before);
  Hover({"Triangle"});
  EXPECT_EQ(Wave(), kWaveTriangle);
  window.KeyDown(27);
  EXPECT_EQ(Wave(), kWaveSample);
  EXPECT_EQ(synth.engines[0].sample.Get(), before);
  EXPECT_EQ(*synth.media[0].Get(), media);
  EXPECT_TRUE(synth.history.UndoStack().empty());
}

TEST_F(WaveformMenuTest, ShowsAPictureOfEachWave) {
  Open();
  for (const char* name : {"Sine", "Triangle", "Custom", "Noise", "Sample"}) {
    const auto [places, menu] = Find({name});
    EXPECT_GE(LfoShapeIconIndex(menu->GetItem(places.back())), 0) << name;
  }
}

TEST_F(WaveformMenuTest, ChoosingCustomOpensItsEditorAndALookAtItDoesNot) {
  const IControl& drawing = *synth.editor->Find<CustomWaveEditor>();
  Open();
  Hover({"Custom"});
  EXPECT_EQ(Wave(), kWaveCustom);
  EXPECT_TRUE(drawing.IsHidden());
  window.KeyDown(IKeyPress::kEscape);
  EXPECT_NE(Wave(), kWaveCustom);
  EXPECT_FALSE(synth.stateModified) << "nobody changed the sound";
  Open();
  Choose({"Custom"});
  EXPECT_FALSE(drawing.IsHidden());
  EXPECT_TRUE(synth.stateModified);
}

TEST_F(WaveformMenuTest, AStateThatIsLoadedMeanwhileStays) {
  const auto set = [this](int value) {
    synth.SendParameterValueFromUI(wave, synth.GetParam(wave)->Normalize(value));
  };
  set(kWaveSquare);
  std::vector<uint8_t> state;
  synth.HostSaveState(state);
  set(kWaveSine);
  Open();
  Hover({"Triangle"});
  synth.HostLoadState(state.data(), state.size());
  window.Advance(40);
  window.KeyDown(27);
  EXPECT_EQ(Wave(), kWaveSquare);
}

TEST_F(WaveformMenuTest, AChoiceIsOneStepWhetherItWasHeardOrNot) {
  MakeSample("a.wav");
  MakeSample("b.wav");
  synth.history.Reset();
  Open();
  Hover({"User Samples", "a.wav"});
  WaitFor([&] { return Playing() == samples + "a.wav"; });
  Choose({"User Samples", "a.wav", "Load"});
  EXPECT_EQ(Playing(), samples + "a.wav");
  EXPECT_EQ(Wave(), kWaveSample);
  ASSERT_EQ(synth.history.UndoStack().size(), 1u);

  Open();
  Choose({"User Samples", "b.wav"});
  WaitFor([&] { return Playing() == samples + "b.wav"; });
  ASSERT_EQ(synth.history.UndoStack().size(), 2u);
  synth.history.Undo();
  EXPECT_EQ(Playing(), samples + "a.wav");
  synth.history.Undo();
  EXPECT_EQ(Playing(), "");
  EXPECT_EQ(Wave(), kWaveSine);

  Open();
  Hover({"Square"});
  Choose({"Saw Up"});
  EXPECT_EQ(Wave(), kWaveSawUp);
  EXPECT_EQ(synth.history.UndoStack().size(), 1u);
}

TEST_F(WaveformMenuTest, AChoiceThatIsStillReadOutlivesTheNextClick) {
  MakeMediaFile(samples + "long.mp3", "-f lavfi -i sine=d=900 -ar 8000 -b:a 8k");
  Open();
  Choose({"User Samples", "long.mp3"});
  window.Advance(320);  // the menu is gone
  EXPECT_TRUE(window.FindText("Loading long.mp3..."));
  const IRECT& r = synth.editor->waveformMenus[0]->mRECT;
  window.Click({r.CentreX(), r.CentreY() + 20});
  ASSERT_TRUE(Menus().TakesPointer());
  Hover({"Triangle"});
  window.KeyDown(27);
  WaitFor([&] { return Playing() == samples + "long.mp3"; });
  EXPECT_EQ(Wave(), kWaveSample);
  EXPECT_FALSE(window.FindText("Loading long.mp3..."));
  synth.history.Undo();
  EXPECT_EQ(Playing(), "");
  EXPECT_EQ(Wave(), kWaveSine);
}

TEST_F(WaveformMenuTest, OnlyOscillatorsWhoseFileIsGoneLoseIt) {
  MakeSample("gone.wav");
  MakeSample("kept.wav");
  WriteFile(samples + "gone.wav.vlink", "x");
  synth.LoadOscillatorSample(1, samples + "gone.wav");
  synth.LoadOscillatorSample(2, samples + "kept.wav");
  Open();
  Choose({"User Samples", "gone.wav", "Delete"});
  window.AnswerBox(kResultCancel);
  EXPECT_EQ(Playing(1), samples + "gone.wav");
  Open();
  Choose({"User Samples", "gone.wav", "Delete"});
  window.AnswerBox(kResultOK);
  EXPECT_FALSE(fs::exists(samples + "gone.wav"));
  EXPECT_FALSE(fs::exists(samples + "gone.wav.vlink"));
  EXPECT_EQ(Playing(1), "");
  EXPECT_EQ(Playing(2), samples + "kept.wav");
}

TEST_F(WaveformMenuTest, LookingThroughManySamplesNeverStopsTheWindow) {
  constexpr int kSamples = 300;
  MakeSample("0.wav");
  for (int i = 1; i < kSamples; ++i) {
    fs::copy_file(samples + "0.wav", samples + std::to_string(i) + ".wav");
  }
  Open();
  for (int i = 0; i < kSamples; ++i) Hover({"User Samples", std::to_string(i) + ".wav"});
  WaitFor([&] { return Playing() == samples + std::to_string(kSamples - 1) + ".wav"; });
  window.KeyDown(27);
  EXPECT_EQ(Playing(), "");
}

TEST_F(WaveformMenuTest, ImportsFromWhereTheUserWasLast) {
  FakeDesktop desktop;
  desktop.AnswerNext("/music/take.wav");
  window.Graphics().PromptForFile("", "", FilePrompt::Open, "wav", [](const std::string&) {});
  window.Advance(20);
  desktop.AnswerNext("");
  Open();
  Choose({"Import Sample..."});
  window.Advance(20);
  ASSERT_EQ(desktop.questions.size(), 2u);
  EXPECT_EQ(desktop.questions[1].folder, "/music");
}

}  // namespace
}  // namespace zarvine
