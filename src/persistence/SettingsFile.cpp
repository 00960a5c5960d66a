// Reads and writes settings.ini: lines of the form key=value below the headers of sections.
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <string_view>

#include "framework/os/Files.h"
#include "framework/os/Text.h"
#include "persistence/DataFolders.h"
#include "plugin/Capture.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

using iplug::Relaxed;

struct Range {
  double min = std::numeric_limits<double>::lowest(), max = std::numeric_limits<double>::max();
  std::optional<double> otherwise = {};  // for values outside; none: the nearest one inside
};

// A switch that people also write as "on" and "off".
struct WordSwitch {
  Relaxed<bool>& on;
};

// Older files have factor and switch in one line; `switchKey` is the line that has it now.
struct OversamplingFactor {
  Relaxed<int>& factor;
  Relaxed<bool>& on;
  const char* switchKey;
};

// What only the program keeps: plug-ins begin with the default, and leave its line as it is.
template <typename T>
struct OfProgram {
  T& value;
  bool isProgram;
};

// Every line of the file, in order. `file` writes one, reads one or collects their names.
template <typename File>
void ListSettings(Zarvine& plugin, File& file) {
  Settings& s = plugin.settings;
  const auto ofProgram = [&plugin](auto& value) {
    return OfProgram<std::remove_reference_t<decltype(value)>>{value, plugin.IsStandalone()};
  };
  const Range width{400, 5100, 1740}, height{300, 2700, 1024}, scale{0.25, 2, 0.5};
  file.Section("Window");
  file.Value("width", s.width, width);
  file.Value("height", s.height, height);
  file.Value("scale", s.scale, scale);
  file.Value("wantedWidth", s.wantedWidth, Range{400, 5100, 0});
  file.Value("wantedHeight", s.wantedHeight, Range{170, 2700, 0});
  file.Value("fullScreen", s.fullScreen);
  file.Value("prevWidth", s.prevWidth, width);
  file.Value("prevHeight", s.prevHeight, height);
  file.Value("prevScale", s.prevScale, scale);

  file.Section("Settings");
  file.Value("hintDelay", s.hintDelay);
  file.Value("enableHints", s.enableHints);
  file.Value("legacyHints", s.legacyHints);
  file.Value("showSendLines", s.showSendLines);
  file.Value("lqMode", s.lqMode);
  file.Value("enableOversampling", WordSwitch{s.enableOversampling});
  file.Value("oversampling",
             OversamplingFactor{s.oversampling, s.enableOversampling, "enableOversampling"});
  file.Value("enableFilterOversampling", WordSwitch{s.enableFilterOversampling});
  file.Value("filterOversampling",
             OversamplingFactor{s.filterOversampling, s.enableFilterOversampling,
                                "enableFilterOversampling"});
  file.Value("nativeDropdowns", s.nativeDropdowns);
  file.Value("twoFingerScroll", s.twoFingerScroll);
  file.Value("lastLaunchDate", s.lastLaunchDate);
  file.Value("globalTuning", s.globalTuning);
  file.Value("enableDCBlocker", s.enableDCBlocker);
  file.Value("dcBlockerFrequency", s.dcBlockerFrequency, Range{1, 500});
  file.Value("masterTempo", s.masterTempo, Range{20, 360, 120});
  file.Value("masterSwing", ofProgram(*plugin.GetParam(kParamMasterSwing)), Range{0, 100});
  file.Value("hideBottomPanel", ofProgram(s.hideBottomPanel));
  file.Value("hideTopPanel", s.hideTopPanel, Range{0, 2});
  file.Value("iosEnableMic", ofProgram(plugin.capture.micEnabled));
  file.Value("stateModified", s.stateModified);

  file.Section("News");
  file.Value("newsServerHost", s.newsServerHost);
  file.Value("newsServerPort", s.newsServerPort, Range{1, 65535, 80});
  file.Value("productPageUrl", s.productPageUrl);

  SpectrometerSettings& spectrometer = s.spectrometer;
  file.Section("Spectral");
  file.Value("spectralWindow", spectrometer.window, Range{0, 5});
  file.Value("spectralFPS", spectrometer.fps);
  file.Value("spectralFFTSize", spectrometer.fftSize, Range{512, 8192});
  file.Value("spectralLogCurve", spectrometer.logCurve);
  file.Value("spectralGating", spectrometer.gating);
  file.Value("spectralPalette", spectrometer.palette, Range{0, 5});
  file.Value("spectralResolution", spectrometer.resolution);
  file.Value("spectralOpacity", spectrometer.opacity, Range{0.2, 1});
}

// Lines of older files; read, never written.
constexpr std::string_view kOldMicKey = "enableMic", kOldQualityKey = "hqMode";

struct Line {
  std::string_view key, value;

  explicit Line(std::string_view text) {
    const size_t equals = text.find('=');
    if (equals == std::string_view::npos) return;
    key = text.substr(0, equals);
    value = text.substr(equals + 1);
  }
};

template <typename Use>
void ForEachLine(std::string_view file, Use&& use) {
  while (!file.empty()) {
    const size_t end = std::min(file.find('\n'), file.size());
    std::string_view text = file.substr(0, end);
    if (text.ends_with('\r')) text.remove_suffix(1);
    use(text);
    file.remove_prefix(std::min(end + 1, file.size()));
  }
}

// ---- Reading

double Limited(double value, const Range& range) {
  if (value >= range.min && value <= range.max) return value;
  return range.otherwise.value_or(std::clamp(value, range.min, range.max));
}

void Take(std::string_view text, float& value, const Range& range) {
  const auto number = iplug::ParseDouble(text);
  if (!number || std::abs(*number) > std::numeric_limits<float>::max()) return;
  value = float(Limited(*number, range));
}
void Take(std::string_view text, double& value, const Range& range) {
  if (const auto number = iplug::ParseDouble(text)) value = Limited(*number, range);
}
void Take(std::string_view text, int& value, const Range& range) {
  if (const auto number = iplug::ParseInt(text)) value = int(Limited(*number, range));
}
void Take(std::string_view text, bool& value, const Range&) {
  if (const auto number = iplug::ParseInt(text)) value = *number != 0;
}
void Take(std::string_view text, std::string& value, const Range&) { value = text; }
template <typename T>
void Take(std::string_view text, Relaxed<T>& value, const Range& range) {
  T taken = value;
  Take(text, taken, range);
  value = taken;
}
void Take(std::string_view text, iplug::IParam& param, const Range& range) {
  if (const auto number = iplug::ParseDouble(text)) param.Set(Limited(*number, range));
}

// Finds the setting of one line after the other.
class SettingsReader {
 public:
  Line line{""};

  void Section(const char*) {}
  template <typename T>
  void Value(std::string_view key, T& value, const Range& range = {}) {
    if (key == line.key) Take(line.value, value, range);
  }
  template <typename T>
  void Value(std::string_view key, const OfProgram<T>& setting, const Range& range = {}) {
    if (setting.isProgram) Value(key, setting.value, range);
  }
  void Value(std::string_view key, const WordSwitch& value) {
    if (key != line.key) return;
    mSeen.insert(key);
    const std::string text = iplug::ToLowerAscii(iplug::Trimmed(line.value));
    if (text == "on" || text == "true") {
      value.on = true;
    } else if (text == "off" || text == "false") {
      value.on = false;
    } else {
      Take(text, value.on, {});
    }
  }
  void Value(std::string_view key, const OversamplingFactor& value) {
    if (key != line.key) return;
    std::string text = iplug::ToLowerAscii(iplug::Trimmed(line.value));
    if (text == "on" || text == "true") value.on = true;
    if (text == "off" || text == "false") value.on = false;
    if (text.starts_with('x')) text.erase(0, 1);  // "x4" or "4x"
    const auto factor = iplug::ParseInt(text);
    if (!factor) return;
    if (*factor < 2) {
      value.on = false;
      return;
    }
    value.factor = RoundedOversampling(*factor);
    if (!mSeen.contains(value.switchKey)) value.on = true;
  }

 private:
  std::set<std::string_view> mSeen;  // switches
};

// ---- Writing

std::string ToText(bool value) { return value ? "1" : "0"; }
std::string ToText(int value) { return std::to_string(value); }
std::string ToText(double value) { return iplug::FormatG(value); }
std::string ToText(const std::string& value) { return value; }
std::string ToText(const iplug::IParam& param) { return ToText(param.OwnValue()); }
std::string ToText(const WordSwitch& value) { return ToText(bool(value.on)); }
std::string ToText(const OversamplingFactor& value) {
  return ToText(RoundedOversampling(value.factor));
}
template <typename T>
std::string ToText(const Relaxed<T>& value) {
  return ToText(T(value));
}

using FileLines = std::map<std::string, std::string, std::less<>>;

FileLines LinesOf(std::string_view file) {
  FileLines lines;
  ForEachLine(file, [&](std::string_view text) {
    const Line line(text);
    lines[std::string(line.key)] = line.value;
  });
  return lines;
}

// What others have changed since, and this instance has not, stays as they wrote it.
struct SettingsWriter {
  std::map<std::string, Settings::Line, std::less<>>& lines;
  const FileLines& file;
  std::string text = {};

  void Section(const std::string& name) { text += "[" + name + "]\n"; }
  template <typename T>
  void Value(const char* key, const T& value, const Range& = {}) {
    const std::string own = ToText(value);
    Settings::Line& line = lines[key];
    const auto now = file.find(key);
    const bool isOthers = line.own == own && now != file.end() && now->second != line.file;
    if (!isOthers) line = {own, own};
    text.append(key).append("=").append(isOthers ? now->second : own).append("\n");
  }
  template <typename T>
  void Value(const char* key, const OfProgram<T>& setting, const Range& = {}) {
    if (setting.isProgram) return Value(key, setting.value);
    const auto now = file.find(key);
    if (now != file.end()) text.append(key).append("=").append(now->second).append("\n");
  }
};

struct SettingsNames {
  std::set<std::string_view> sections, keys{kOldMicKey, kOldQualityKey};

  void Section(const char* name) { sections.insert(name); }
  template <typename T>
  void Value(const char* key, const T&, const Range& = {}) {
    keys.insert(key);
  }
};

// Lines that others have put into the file, above all sections and in sections of their own.
struct ForeignLines {
  std::string top, sections;

  // Without keys of ours: they would be read after our own and undo every change.
  ForeignLines(std::string_view file, const SettingsNames& ours) {
    std::string* place = &top;  // null in our sections
    ForEachLine(file, [&](std::string_view line) {
      const size_t open = line.find('['), close = line.find(']', open);
      if (open != std::string_view::npos && close != std::string_view::npos) {
        const bool isOurs = ours.sections.contains(line.substr(open + 1, close - open - 1));
        place = isOurs ? nullptr : &sections;
      }
      if (place && !ours.keys.contains(Line(line).key)) place->append(line).append("\n");
    });
  }
};

std::string GetSettingsFilePath() {
  const std::string folder = GetUserDataFolder();
  return folder.empty() ? "" : folder + "/settings.ini";
}

}  // namespace

std::string StoredSetting(std::string_view key) {
  std::string file;
  iplug::ReadWholeFile(GetSettingsFilePath(), file);
  const FileLines lines = LinesOf(file);
  const auto found = lines.find(key);
  return found == lines.end() ? "" : found->second;
}

bool CanKeepSettings() { return iplug::SafeFile(GetSettingsFilePath()).IsGood(); }

void Zarvine::ReadSettingsFile() {
  std::string file;
  iplug::ReadWholeFile(GetSettingsFilePath(), file);
  SettingsReader reader;
  ForEachLine(file, [&](std::string_view text) {
    reader.line = Line(text);
    ListSettings(*this, reader);
    reader.Value(kOldMicKey, OfProgram<iplug::Relaxed<bool>>{capture.micEnabled, IsStandalone()});
    bool highQuality = !settings.lqMode;
    reader.Value(kOldQualityKey, highQuality);
    settings.lqMode = !highQuality;
  });
  ApplyOversamplingSettings();

  settings.lines.clear();
  const FileLines nothing;
  SettingsWriter writer{settings.lines, nothing};
  ListSettings(*this, writer);
  for (const auto& [key, value] : LinesOf(file)) {
    if (const auto line = settings.lines.find(key); line != settings.lines.end()) {
      line->second.file = value;
    }
  }
}

void Zarvine::WriteSettingsFile() {
  const std::string path = GetSettingsFilePath();
  if (path.empty()) return;
  std::error_code ignored;
  std::filesystem::create_directories(GetUserDataFolder(), ignored);
  std::string old;
  iplug::ReadWholeFile(path, old);
  SettingsNames names;
  ListSettings(*this, names);
  const FileLines now = LinesOf(old);
  std::map lines = settings.lines;
  SettingsWriter writer{lines, now};
  ListSettings(*this, writer);
  const ForeignLines foreign(old, names);
  if (iplug::WriteWholeFile(path, foreign.top + writer.text + foreign.sections)) {
    settings.lines = std::move(lines);
  }
}

}  // namespace zarvine
