#include "ui/kit/SourceColours.h"

#include "engine/ModSources.h"

namespace zarvine {

namespace {

using iplug::igraphics::IColor;

constexpr IColor kMacroColours[kMacros] = {
    {255, 245, 245, 240}, {255, 140, 140, 145}, {255, 80, 200, 120}, {255, 70, 130, 220},
    {255, 255, 105, 180}, {255, 255, 200, 50},  {255, 220, 60, 60},  {255, 139, 90, 43}};
constexpr IColor kOwnColours[kOwnModSources] = {
    {255, 255, 180, 40}, {255, 40, 230, 230}, {255, 60, 230, 60},  {255, 220, 50, 90},   // LFOs
    {255, 70, 200, 70},  {255, 60, 160, 240}, {255, 240, 160, 40}, {255, 240, 240, 0}};  // ARP
constexpr IColor kPlayerColours[] = {
    {255, 153, 102, 204},  // Pitch Bend
    {255, 240, 240, 0},    // Mod Wheel
    {255, 255, 120, 0},    // Velocity
    {255, 180, 50, 255},   // Aftertouch
    {255, 255, 255, 205},  // Keytrack
    {255, 160, 30, 60},    // Flip Flop
    {255, 64, 224, 208},   // Breath
};
constexpr IColor kOscillatorColour{255, 255, 75, 140};

}  // namespace

IColor ModSourceColour(int source) {
  if (source == kSourceOscillators) return kOscillatorColour;
  const ModSource found = FindModSource(source);
  if (found.IsOwn()) return kOwnColours[found.row];
  if (!found.IsShared()) return {255, 255, 255, 255};
  if (found.row < kMacros) return kMacroColours[found.row];
  if (found.row >= kSharedOsc) return kOscillatorColour;
  return kPlayerColours[found.row - kMacros];
}

}  // namespace zarvine
