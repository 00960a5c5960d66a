#include "plugin/ModSources.h"

namespace zarvine {

namespace {

using iplug::igraphics::IColor;

struct SourceKind {
  const char *name, *code;
  IColor colour;
};

constexpr IColor kMacroColours[kMacros] = {
    {255, 245, 245, 240}, {255, 140, 140, 145}, {255, 80, 200, 120}, {255, 70, 130, 220},
    {255, 255, 105, 180}, {255, 255, 200, 50},  {255, 220, 60, 60},  {255, 139, 90, 43}};
constexpr SourceKind kOwnKinds[kOwnModSources] = {
    {"LFO 1", "LO", {255, 255, 180, 40}},        {"LFO 2", "LO", {255, 40, 230, 230}},
    {"LFO 3", "LO", {255, 60, 230, 60}},         {"LFO 4", "LO", {255, 220, 50, 90}},
    {"ARP Length", "AL", {255, 70, 200, 70}},    {"ARP Note", "AN", {255, 60, 160, 240}},
    {"ARP Velocity", "AV", {255, 240, 160, 40}}, {"ARP Step", "AS", {255, 240, 240, 0}}};
constexpr SourceKind kPlayerKinds[] = {
    {"Pitch Bend", "PB", {255, 153, 102, 204}}, {"Mod Wheel", "MW", {255, 240, 240, 0}},
    {"Velocity", "VL", {255, 255, 120, 0}},     {"Aftertouch", "AT", {255, 180, 50, 255}},
    {"Keytrack", "KT", {255, 255, 255, 205}},   {"Flip Flop", "FF", {255, 160, 30, 60}},
    {"Breath", "BC", {255, 64, 224, 208}}};
constexpr IColor kOscillatorColour{255, 255, 75, 140};

}  // namespace

ModSource FindModSource(int source) {
  if (source < 0 || source >= kModSourceIds || source == kSourceOscillators) return {};
  if (source < kSourceLfo) return {-1, source};
  if (source < kSourceArp) {
    const int lfo = source - kSourceLfo;
    return {lfo / kLfos, kOwnLfo + lfo % kLfos};
  }
  if (source < kSourceFlipFlop) {
    const int arp = source - kSourceArp;
    return {arp / 3, kOwnArpLength + arp % 3};
  }
  if (source < kSourceOscillators) return {-1, kSharedFlipFlop + source - kSourceFlipFlop};
  return {source - kSourceArpStep, kOwnArpStep};
}

int SharedSourceId(int row) {
  return row < kSharedFlipFlop ? row : kSourceFlipFlop + row - kSharedFlipFlop;
}

int OwnSourceId(int oscillator, int row) {
  if (row < kOwnArpLength) return kSourceLfo + kLfos * oscillator + row;
  if (row == kOwnArpStep) return kSourceArpStep + oscillator;
  return kSourceArp + 3 * oscillator + row - kOwnArpLength;
}

std::string ModSourceName(int source) {
  if (source == kSourceOscillators) return "OSC 1-8";
  const ModSource found = FindModSource(source);
  if (found.IsOwn()) {
    return std::string(kOwnKinds[found.row].name) + " (OSC " +
           std::to_string(found.oscillator + 1) + ")";
  }
  if (!found.IsShared()) return "";
  if (found.row < kMacros) return "Macro " + std::to_string(found.row + 1);
  if (found.row >= kSharedOsc) return "OSC " + std::to_string(found.row - kSharedOsc + 1);
  return kPlayerKinds[found.row - kMacros].name;
}

std::string ModSourceCode(int source) {
  if (source == kSourceOscillators) return "OS";
  const ModSource found = FindModSource(source);
  if (found.IsOwn()) return kOwnKinds[found.row].code;
  if (!found.IsShared()) return "??";
  if (found.row < kMacros) return "MC";
  if (found.row >= kSharedOsc) return "O" + std::to_string(found.row - kSharedOsc + 1);
  return kPlayerKinds[found.row - kMacros].code;
}

IColor ModSourceColour(int source) {
  if (source == kSourceOscillators) return kOscillatorColour;
  const ModSource found = FindModSource(source);
  if (found.IsOwn()) return kOwnKinds[found.row].colour;
  if (!found.IsShared()) return {255, 255, 255, 255};
  if (found.row < kMacros) return kMacroColours[found.row];
  if (found.row >= kSharedOsc) return kOscillatorColour;
  return kPlayerKinds[found.row - kMacros].colour;
}

}  // namespace zarvine
