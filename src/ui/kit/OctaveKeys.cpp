#include "ui/kit/OctaveKeys.h"

#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

struct Key {
  int note;
  const char* name;
  bool black;
  float place;  // left edge of white keys, middle of black ones, in widths of a white key
};
// Black keys lie over white ones.
constexpr Key kOctave[] = {{0, "C", false, 0},    {2, "D", false, 1},    {4, "E", false, 2},
                           {5, "F", false, 3},    {7, "G", false, 4},    {9, "A", false, 5},
                           {11, "B", false, 6},   {1, "C#", true, 0.8f}, {3, "D#", true, 1.8f},
                           {6, "F#", true, 3.8f}, {8, "G#", true, 4.8f}, {10, "A#", true, 5.8f}};

IRECT PlaceOf(const Key& key, const IRECT& r) {
  const float white = r.Width() / 7, x = r.L + white * key.place;
  if (!key.black) return {x, r.T, x + white, r.B};
  return {x - 0.3f * white, r.T, x + 0.3f * white, r.T + 0.6f * r.Height()};
}

}  // namespace

IVStyle NoteKnobStyle() {
  IVStyle style = KnobStyle(IColor::Opaque(60, 200, 160));
  style.highlight = IColor::Opaque(100, 255, 200);
  style.shadowOffset = 2;
  style.showLabel = false;
  return style;
}

IRECT NoteKnobPlace(const IRECT& r, int note) {
  // In widths of a white key.
  constexpr float kCentres[] = {0.3f, 0.8f, 1.3f, 1.8f, 2.3f, 3.3f,
                                3.8f, 4.3f, 4.8f, 5.3f, 5.8f, 6.3f};
  const float x = r.L + r.Width() / 7 * kCentres[note];
  return {x - 16, r.T - 21, x + 16, r.T + 11};
}

int OctaveKeyAt(const IRECT& r, float x, float y) {
  for (size_t i = std::size(kOctave); i-- > 0;) {
    if (PlaceOf(kOctave[i], r).Contains(x, y)) return kOctave[i].note;
  }
  return -1;
}

void DrawOctaveKeys(IGraphics& g, const IRECT& r, int mask, int sounding) {
  const float s = r.Height() / 40;
  for (const Key& key : kOctave) {
    const IRECT at = PlaceOf(key, r);
    const bool open = mask >> key.note & 1, lit = open && sounding >> key.note & 1;
    const IColor white = open ? IColor::Opaque(245, 245, 250) : IColor::Opaque(100, 100, 110);
    const IColor black = open ? IColor::Opaque(30, 30, 35) : IColor::Opaque(80, 80, 90);
    g.FillRect(key.black ? black : white, at);
    if (lit) g.FillRect(key.black ? IColor{180, 20, 180, 40} : IColor{180, 30, 220, 60}, at);
    g.DrawRect(IColor::Opaque(50, 50, 60), at);
    const IColor ink = key.black ? kWhite : IColor::Opaque(30, 30, 35);
    g.DrawText(Bold((key.black ? 10 : 11) * s, ink), key.name,
               {at.L, at.B - 13 * s, at.R, at.B - s});
  }
}

}  // namespace zarvine
