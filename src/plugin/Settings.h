#pragma once

#include <map>
#include <string>
#include <string_view>

#include "framework/core/Relaxed.h"
#include "framework/core/WindowSettings.h"
#include "spectrometer/SpectrometerSettings.h"

namespace zarvine {

// What stays from one start to the next, by the names in the settings file. The audio thread reads
// the atomic ones.
struct Settings : iplug::WindowSettings {
  bool fullScreen = false;
  float prevWidth = 1740, prevHeight = 1024, prevScale = 0.5f;  // before the full screen
  bool hideBottomPanel = false;
  int hideTopPanel = 0;  // 0 full, 1 compact, 2 minimal

  float hintDelay = 1000;  // ms
  bool enableHints = true, legacyHints = false;
  bool showSendLines = true, nativeDropdowns = false, twoFingerScroll = false;
  std::string lastLaunchDate;
  bool stateModified = false;  // the sound in the autosave, against its preset

  iplug::Relaxed<bool> lqMode = false;
  iplug::Relaxed<bool> enableOversampling = true, enableFilterOversampling = true;
  iplug::Relaxed<int> oversampling = 2, filterOversampling = 2;
  iplug::Relaxed<double> globalTuning = 440;  // Hz
  iplug::Relaxed<bool> enableDCBlocker = true;
  iplug::Relaxed<double> dcBlockerFrequency = 30;  // Hz
  iplug::Relaxed<double> masterTempo = 120;        // BPM

  SpectrometerSettings spectrometer;

  // Where the maker tells news and new versions; "" while there is no such place.
  std::string newsServerHost, productPageUrl;
  int newsServerPort = 80;

  // Each line as it was last read or written: this instance's own value and what the file said. So
  // a later change in the file is known to be another instance's, as hosts load several. It stays
  // one until this instance changes its own.
  struct Line {
    std::string own, file;
  };
  std::map<std::string, Line, std::less<>> lines;
};

// A line of the settings file as it is now; "" when it has none.
std::string StoredSetting(std::string_view key);
bool CanKeepSettings();  // false: settings.ini is write-protected, or has no place

// The factors that there are: 2, 4, 8 and 16.
constexpr int RoundedOversampling(int factor) {
  return factor < 4 ? 2 : factor < 8 ? 4 : factor < 16 ? 8 : 16;
}

}  // namespace zarvine
