#pragma once

namespace zarvine {

// How an oscillator takes another one's signal into its own, in menu order.
enum BlendMode : int {
  kBlendOff,
  kBlendMultiply,
  kBlendDarken,
  kBlendAdd,
  kBlendScreen,
  kBlendLighten,
  kBlendOverlay,
  kBlendHardLight,
  kBlendDifference,
  kBlendSubtract,
  kBlendAnd,
  kBlendOr,
  kBlendXor,
  kBlendNot,
  kBlendNand,
  kBlendNor,
  kBlendXnor,
  kBlendGreater,
  kBlendLess,
  kBlendEqual,
  kBlendGate,
  kBlendRectify,
  kBlendFold,
  kBlendSpectral,  // voices use SpectralBlendState above kBlendFold
  kBlendModeCount
};

// What a spectral blend does with the magnitudes of each frequency, in menu order.
enum SpectralBlendMode : int {
  kSpectralSubtract,
  kSpectralMultiply,
  kSpectralDarken,
  kSpectralAdd,
  kSpectralScreen,
  kSpectralLighten,
  kSpectralOverlay,
  kSpectralHardLight,
  kSpectralDifference,
  kSpectralBlendModeCount
};

// Menu texts, and the short ones of the compact blend button.
struct BlendModeText {
  const char* name;
  const char* label;
};

constexpr BlendModeText kBlendModeTexts[kBlendModeCount] = {
    {"Off", "Off"},         {"Multiply", "Mult"}, {"Darken", "Darkn"},  {"Add", "Add"},
    {"Screen", "Scrn"},     {"Lighten", "Lghtn"}, {"Overlay", "Ovrly"}, {"HardLight", "H.Lght"},
    {"Difference", "Diff"}, {"Subtract", "Sub"},  {"AND", "AND"},       {"OR", "OR"},
    {"XOR", "XOR"},         {"NOT", "NOT"},       {"NAND", "NAND"},     {"NOR", "NOR"},
    {"XNOR", "XNOR"},       {"Greater", ">"},     {"Less", "<"},        {"Equal", "="},
    {"Gate", "Gate"},       {"Rectify", "Rect"},  {"Fold", "Fold"},     {"Spectral", "Spec"},
};

constexpr BlendModeText kSpectralBlendModeTexts[kSpectralBlendModeCount] = {
    {"Subtract", "SSub"}, {"Multiply", "SMult"},   {"Darken", "SDark"},
    {"Add", "SAdd"},      {"Screen", "SScrn"},     {"Lighten", "SLght"},
    {"Overlay", "SOvrl"}, {"Hard Light", "SHard"}, {"Difference", "SDiff"},
};

// Blends the modulator's sample b into the carrier's sample a by one mode. Other modes than those
// above return a.
double BlendSamples(double a, double b, int mode);

// The same at a position between two modes, 0..23: the "Blend" knob. Called for every sample and
// channel.
double MorphBlend(double a, double b, double blend);

// The "Spectral Blend" parameter as a SpectralBlendMode.
int ClampSpectralBlendMode(int value);

}  // namespace zarvine
