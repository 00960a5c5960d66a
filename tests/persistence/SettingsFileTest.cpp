#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "engine/ZarvineDSP.h"
#include "plugin/Capture.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/FullDisk.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

class SettingsFile : public testing::Test {
 protected:
  UserFolder user;
  TestHost host{iplug::Deliverable::Standalone};
  Zarvine& synth = host.Make<Zarvine>();
  const std::string path = user / "settings.ini";

  void Read(const std::string& content) {
    WriteFile(path, content);
    synth.ReadSettingsFile();
  }
};

TEST_F(SettingsFile, TheNextStartHasTheSettingsOfTheLast) {
  EXPECT_NE(ReadFile(path).find("[Window]\nwidth=1740\nheight=1024\nscale=0.5\n"),
            std::string::npos);
  Settings& s = synth.settings;
  s.width = 1500.5f;
  s.hideTopPanel = 2;
  s.lqMode = true;
  s.filterOversampling = 8;
  s.lastLaunchDate = "2026-01-02";
  s.globalTuning = 432.1;
  s.dcBlockerFrequency = 12.0;
  s.spectrometer.gating = -75;
  synth.capture.micEnabled = false;
  synth.GetParam(kParamMasterSwing)->Set(37);
  synth.WriteSettingsFile();

  TestHost other{iplug::Deliverable::Standalone};
  Zarvine& next = other.Make<Zarvine>();
  EXPECT_EQ(next.settings.width, 1500.5f);
  EXPECT_EQ(next.settings.hideTopPanel, 2);
  EXPECT_EQ(next.settings.lastLaunchDate, "2026-01-02");
  EXPECT_EQ(next.settings.spectrometer.gating, -75);
  EXPECT_FALSE(next.capture.micEnabled);
  EXPECT_EQ(next.ParamValue(kParamMasterSwing), 37);
  for (const ZarvineDSP& engine : next.engines) {
    EXPECT_NEAR(engine.tuning, 432.1, 1e-9);
    EXPECT_EQ(engine.dcBlockerFrequency, 12);
    EXPECT_FALSE(engine.oversample);
    EXPECT_EQ(engine.oversampling, 1);
    EXPECT_EQ(engine.filterOversampling, 8);
  }
}

// Hosts load several; whoever closes last must not bring back what all had at their start.
TEST_F(SettingsFile, InstancesKeepWhatOthersHaveSet) {
  TestHost other;
  Zarvine& second = other.Make<Zarvine>();
  synth.settings.hintDelay = 300;
  synth.settings.lastLaunchDate = "2026-01-02";
  synth.WriteSettingsFile();
  second.settings.width = 1500;
  for (int i = 0; i < 2; ++i) second.WriteSettingsFile();
  EXPECT_EQ(StoredSetting("hintDelay"), "300");
  EXPECT_EQ(StoredSetting("lastLaunchDate"), "2026-01-02");
  EXPECT_EQ(StoredSetting("width"), "1500");
  second.settings.hintDelay = 500;
  second.WriteSettingsFile();
  synth.WriteSettingsFile();
  EXPECT_EQ(StoredSetting("hintDelay"), "500");
}

// What the program's window has switched would be wrong in any project, and can't be switched back.
TEST_F(SettingsFile, SomeAreTheProgramsAlone) {
  Read("masterSwing=37\nhideBottomPanel=1\niosEnableMic=0\nhintDelay=300\n");
  TestHost plugin;
  Zarvine& hosted = plugin.Make<Zarvine>();
  EXPECT_EQ(hosted.ParamValue(kParamMasterSwing), 0);
  EXPECT_FALSE(hosted.settings.hideBottomPanel);
  EXPECT_TRUE(hosted.capture.micEnabled);
  EXPECT_EQ(hosted.settings.hintDelay, 300);

  hosted.GetParam(kParamMasterSwing)->Set(12);
  hosted.settings.hideBottomPanel = true;
  hosted.WriteSettingsFile();
  EXPECT_EQ(StoredSetting("masterSwing"), "37");
  EXPECT_EQ(StoredSetting("hideBottomPanel"), "1");
  EXPECT_EQ(StoredSetting("iosEnableMic"), "0");
}

TEST_F(SettingsFile, AFullDiskLeavesTheOldOne) {
  const std::string before = ReadFile(path);
  ASSERT_GT(before.size(), 100u);
  synth.settings.height = 700;
  {
    const FullDisk full(100);
    synth.WriteSettingsFile();
  }
  EXPECT_EQ(ReadFile(path), before);
}

TEST_F(SettingsFile, ReadsWhatPeopleAndOlderVersionsWrite) {
  struct Case {
    const char* file;
    bool on;
    int factor;
  };
  const Case cases[] = {
      {"oversampling=4x", true, 4},
      {"enableOversampling=0\noversampling=4x", false, 4},
      {"oversampling=off", false, 2},
      {"oversampling=x12", true, 8},
      {"oversampling=3", true, 2},
      {"oversampling=32", true, 16},
      {"oversampling=1x", false, 2},
      {"oversampling=8\r\nenableOversampling= On \r\n", true, 8},
      {"enableOversampling=0\nenableOversampling=perhaps", false, 2},
      {"[Else]\nenableOversampling=false", false, 2},
  };
  for (const Case& c : cases) {
    synth.settings = Settings();
    Read(c.file);
    EXPECT_EQ(synth.settings.enableOversampling, c.on) << c.file;
    EXPECT_EQ(synth.settings.oversampling, c.factor) << c.file;
  }
  Read("hqMode=0\nenableMic=0");
  EXPECT_TRUE(synth.settings.lqMode);
  EXPECT_FALSE(synth.capture.micEnabled);
}

TEST_F(SettingsFile, ValuesOutOfReachBecomeUsable) {
  Read(
      "width=1e30\nheight=-5\nscale=100\nmasterTempo=10\ndcBlockerFrequency=0\nmasterSwing=400\n"
      "spectralFFTSize=100000\nhideTopPanel=-3\nglobalTuning=nan\nhintDelay=inf\n"
      "spectralGating=1e99\nspectralWindow=99999999999\n");
  const Settings& s = synth.settings;
  EXPECT_EQ(s.width, 1740);
  EXPECT_EQ(s.height, 1024);
  EXPECT_EQ(s.scale, 0.5f);
  EXPECT_EQ(s.masterTempo, 120);
  EXPECT_EQ(s.dcBlockerFrequency, 1);
  EXPECT_EQ(synth.ParamValue(kParamMasterSwing), 100);
  EXPECT_EQ(s.spectrometer.fftSize, 8192);
  EXPECT_EQ(s.hideTopPanel, 0);
  EXPECT_EQ(s.globalTuning, 440);
  EXPECT_EQ(s.hintDelay, 1000);
  EXPECT_EQ(s.spectrometer.gating, -90);
  EXPECT_EQ(s.spectrometer.window, 0);
}

TEST_F(SettingsFile, OtherSectionsStayButNeverUndoAChange) {
  Read("early=1\nwidth=900\n[Mine]\r\nkey=[a]\nmasterTempo=90\n\n[Window]\njunk=1\n");
  EXPECT_EQ(synth.settings.masterTempo, 90);
  synth.settings.masterTempo = 150;
  synth.WriteSettingsFile();
  const std::string file = ReadFile(path);
  EXPECT_TRUE(file.starts_with("early=1\n[Window]\nwidth=900\n")) << file;
  EXPECT_TRUE(file.ends_with("spectralOpacity=1\n[Mine]\nkey=[a]\n\n")) << file;
  synth.ReadSettingsFile();
  EXPECT_EQ(synth.settings.masterTempo, 150);
  synth.WriteSettingsFile();
  EXPECT_EQ(ReadFile(path), file);
}

TEST_F(SettingsFile, DamagedFilesLeaveUsableSettings) {
  synth.WriteSettingsFile();
  const std::string whole = ReadFile(path);
  const char* const pieces[] = {"nan",
                                "inf",
                                "-1e308",
                                "1e-320",
                                "\n",
                                "=",
                                "[",
                                "]",
                                "99999999999999999999",
                                "0x1p9",
                                std::string_view("\0", 1).data()};
  std::mt19937 random(1);
  const auto below = [&](size_t n) { return size_t(random() % n); };
  for (int run = 0; run < 4000; ++run) {
    std::string file = whole;
    for (size_t edits = 1 + below(8); edits > 0; --edits) {
      const size_t at = below(file.size());
      switch (below(4)) {
        case 0:
          file[at] = char(random());
          break;
        case 1:
          file.erase(at, below(40));
          break;
        case 2:
          file.insert(at, pieces[below(std::size(pieces))]);
          break;
        case 3:  // a value
          file.insert(file.find('=', at) + 1, pieces[below(std::size(pieces))]);
          break;
      }
      if (file.empty()) file = "x";
    }
    Read(file);
    const Settings& s = synth.settings;
    const SpectrometerSettings& p = s.spectrometer;
    for (double value :
         {double(s.hintDelay), double(s.globalTuning), double(s.masterTempo), double(p.logCurve),
          double(p.gating), double(p.opacity), synth.ParamValue(kParamMasterSwing)}) {
      ASSERT_TRUE(std::isfinite(value)) << file;
    }
    ASSERT_TRUE(s.width >= 400 && s.width <= 5100 && s.height >= 300 && s.height <= 2700) << file;
    ASSERT_TRUE(s.scale >= 0.25f && s.scale <= 2 && s.hideTopPanel >= 0 && s.hideTopPanel <= 2);
    ASSERT_TRUE(s.dcBlockerFrequency >= 1 && s.dcBlockerFrequency <= 500) << file;
    for (const ZarvineDSP& engine : synth.engines) {
      ASSERT_TRUE(engine.oversampling >= 1 && engine.oversampling <= 16) << file;
    }
    if (run % 100 == 0) synth.WriteSettingsFile();
  }
  synth.ApplyGlobalTuning();
  synth.UpdateDcBlockerCoefficient();
  host.Note(60, 100);
  const double peak = host.Render(4800).Peak();
  EXPECT_GT(peak, 0.1);
  EXPECT_LE(peak, 8);
}

}  // namespace
}  // namespace zarvine
