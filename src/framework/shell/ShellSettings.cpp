#include "framework/shell/ShellSettings.h"

#include <charconv>
#include <sstream>

#include "framework/os/Files.h"

namespace iplug {

namespace {

// Earlier versions kept this size under `bufferSize` even when nobody had chosen it.
constexpr char kOldDefault[] = "1024";
constexpr int kHighestRate = 768000, kLargestBuffer = 16384;

void ReadNumber(const std::string& text, int highest, int& number) {
  int value = 0;
  const auto end = std::from_chars(text.data(), text.data() + text.size(), value);
  if (end.ec == std::errc() && value > 0 && value <= highest) number = value;
}

}  // namespace

ShellSettings ReadShellSettings(const std::string& path) {
  ShellSettings settings;
  std::string content;
  ReadWholeFile(path, content);
  std::istringstream lines(content);
  for (std::string line; std::getline(lines, line);) {
    if (line.ends_with('\r')) line.pop_back();
    const size_t equals = std::min(line.find('='), line.size());
    const std::string key = line.substr(0, equals);
    const std::string value = line.substr(std::min(equals + 1, line.size()));
    if (key == "driver") settings.driver = value;
    if (key == "outputDevice") settings.outputDevice = value;
    if (key == "inputDevice") settings.inputDevice = value;
    if (key == "sampleRate") ReadNumber(value, kHighestRate, settings.sampleRate);
    if (key == "bufferFrames" || (key == "bufferSize" && value != kOldDefault)) {
      ReadNumber(value, kLargestBuffer, settings.bufferSize);
    }
    if (key == "midiInputs") {  // one line for each; an empty one alone means none
      if (!settings.midiInputs) settings.midiInputs.emplace();
      if (!value.empty()) settings.midiInputs->push_back(value);
    }
  }
  return settings;
}

bool WriteShellSettings(const std::string& path, const ShellSettings& settings) {
  std::ostringstream lines;
  lines << "driver=" << settings.driver << "\noutputDevice=" << settings.outputDevice << "\n";
  if (settings.inputDevice) lines << "inputDevice=" << *settings.inputDevice << "\n";
  lines << "sampleRate=" << settings.sampleRate << "\nbufferFrames=" << settings.bufferSize << "\n";
  if (settings.midiInputs) {
    if (settings.midiInputs->empty()) lines << "midiInputs=\n";
    for (const std::string& input : *settings.midiInputs) lines << "midiInputs=" << input << "\n";
  }
  return WriteWholeFile(path, lines.str());
}

}  // namespace iplug
