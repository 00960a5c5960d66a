/*
 * Translates between the editor's single numbering of modulation sources and the rows of the link
 * tables, and gives sources their names and codes. FindModSource splits an id into oscillator and
 * row; SharedSourceId and OwnSourceId go the other way, so the three have to change together. The
 * texts are looked up by the row that FindModSource returns.
 */
#include "engine/ModSources.h"

namespace zarvine {

namespace {

struct SourceKind {
  const char *name, *code;
};

// Stands in the order of the OwnModSource rows, which index it directly.
constexpr SourceKind kOwnKinds[kOwnModSources] = {
    {"LFO 1", "LO"},      {"LFO 2", "LO"},    {"LFO 3", "LO"},        {"LFO 4", "LO"},
    {"ARP Length", "AL"}, {"ARP Note", "AN"}, {"ARP Velocity", "AV"}, {"ARP Step", "AS"}};
constexpr SourceKind kPlayerKinds[] = {
    {"Pitch Bend", "PB"}, {"Mod Wheel", "MW"}, {"Velocity", "VL"}, {"Aftertouch", "AT"},
    {"Keytrack", "KT"},   {"Flip Flop", "FF"}, {"Breath", "BC"}};

}  // namespace

ModSource FindModSource(int source) {
  if (source < 0 || source >= kModSourceIds || source == kSourceOscillators) return {};
  if (source < kSourceLfo) return {-1, source};
  if (source < kSourceArp) {
    // Id 18 is 5 past the first LFO: oscillator 1, row 1, shown as "LFO 2 (OSC 2)".
    const int lfo = source - kSourceLfo;
    return {lfo / kLfos, kOwnLfo + lfo % kLfos};
  }
  if (source < kSourceFlipFlop) {
    const int arp = source - kSourceArp;
    return {arp / 3, kOwnArpLength + arp % 3};
  }
  // Shared rows run on without a gap, while the ids leave one for the LFOs and arpeggiators.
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
  // Has to come before the table lookup, since oscillator rows lie past the end of kPlayerKinds.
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

}  // namespace zarvine
