#pragma once

#include <algorithm>

namespace zarvine {

// The tempo-sync note values that synced LFOs, arpeggiators and delays share, and their texts. Rate
// knobs pick one by position; the order is the musician's: dotted, plain and triplet values of one
// note stand together, so lengths don't fall steadily.
struct SyncDivision {
  double beats;  // a beat lasts 60 / tempo seconds
  const char* label;
};

inline constexpr int kSyncDivisions = 32;
inline constexpr SyncDivision SyncDivisionTable[kSyncDivisions] = {
    {32.0, "32/1"},       {16.0, "16/1"},        {8.0, "8/1"},         {6.0, "6/1"},
    {4.0, "4/1"},         {3.0, "3/1"},          {2.0, "2/1"},         {3.0 / 2, "1/1 D"},
    {1.0, "1/1"},         {2.0 / 3, "1/1 T"},    {3.0 / 4, "1/2 D"},   {1.0 / 2, "1/2"},
    {1.0 / 3, "1/2 T"},   {3.0 / 8, "1/4 D"},    {1.0 / 4, "1/4"},     {1.0 / 6, "1/4 T"},
    {3.0 / 16, "1/8 D"},  {1.0 / 8, "1/8"},      {1.0 / 12, "1/8 T"},  {3.0 / 32, "1/16 D"},
    {1.0 / 16, "1/16"},   {1.0 / 24, "1/16 T"},  {3.0 / 64, "1/32 D"}, {1.0 / 32, "1/32"},
    {1.0 / 48, "1/32 T"}, {3.0 / 128, "1/64 D"}, {1.0 / 64, "1/64"},   {1.0 / 96, "1/64 T"},
    {1.0 / 128, "1/128"}, {1.0 / 256, "1/256"},  {1.0 / 512, "1/512"}, {1.0 / 1024, "1/1024"},
};

// `knob` is the rate's position 0..1; anything beyond takes the first or last entry.
inline const SyncDivision& SyncDivisionAt(double knob) {
  return SyncDivisionTable[knob > 0 ? int(std::min(knob, 1.0) * 31.999) : 0];
}

// Hosts without a tempo report 0 or nonsense.
inline double UsableTempo(double tempo) { return tempo > 10 ? tempo : 120; }

}  // namespace zarvine
