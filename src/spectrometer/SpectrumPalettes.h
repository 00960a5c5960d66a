#pragma once

#include <array>
#include <cstdint>

namespace zarvine {

constexpr int kSpectrumPalettes = 6;

// Colours from silence, which lets everything shine through, to full scale, which is white. The
// bytes are red, green, blue and alpha.
using SpectrumColours = std::array<uint32_t, 256>;
SpectrumColours MakeSpectrumColours(int palette);

}  // namespace zarvine
