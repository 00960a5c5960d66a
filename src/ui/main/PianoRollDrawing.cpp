// The looks of the large keyboard's header and strips.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/main/ChordMenu.h"
#include "ui/main/MobilePianoRollOverlay.h"

namespace zarvine {

namespace {

constexpr IColor kBackground{255, 18, 20, 28}, kField{255, 34, 38, 50}, kLine{255, 70, 78, 98};
constexpr IColor kText{255, 225, 230, 240}, kAccent{255, 0, 170, 220};

std::string KeyName(int key) { return NoteClassName(key % 12) + std::to_string(key / 12 - 1); }

const char* ShortScaleName(int scale) {
  constexpr const char* kNames[] = {"",         "Major",    "Minor",  "Harm Min",   "Mel Min",
                                    "Dorian",   "Phrygian", "Lydian", "Mixolydian", "Locrian",
                                    "Pent Maj", "Pent Min", "Blues",  "Whole Tone", "Diminished"};
  return kNames[std::clamp(scale, 0, int(std::size(kNames)) - 1)];
}

}  // namespace

void MobilePianoRollOverlay::DrawButton(IGraphics& g, int part, const std::string& text,
                                        const IColor& fill, bool hasDot) const {
  IRECT r = PartRECT(part);
  g.FillRoundRect(fill, r, 6);
  g.DrawRoundRect(kLine, r, 6, 1);
  if (hasDot) {
    g.FillCircle({255, 235, 60, 70}, r.L + 12, r.CentreY(), 4);
    r.L += 16;
  }
  g.DrawText(Bold(std::min(14.0f, 1.6f * r.Width() / float(text.size() + 1)), kText), text, r);
}

void MobilePianoRollOverlay::DrawSlider(IGraphics& g, int part, const std::string& text,
                                        float at) const {
  const IRECT r = PartRECT(part);
  if (r.IsAbsent()) return;
  const IRECT track{r.L, r.CentreY() + 6, r.R, r.B - 6};
  g.DrawText(Bold(12, kText), text, {r.L, r.T, r.R, r.CentreY()});
  g.FillRoundRect(kField, track, 5);
  const float x = track.L + 7 + at * (track.Width() - 14);
  g.FillCircle(kAccent, x, track.CentreY(), 7);
}

void MobilePianoRollOverlay::DrawStrip(IGraphics& g, int part, const char* text, float from,
                                       float to) const {
  const IRECT r = PartRECT(part);
  if (r.IsAbsent()) return;
  const IRECT track = r.Grow(-4);
  const auto y = [&track](float share) { return track.B - share * track.Height(); };
  g.FillRoundRect(kField, track, 6);
  g.FillRect(kAccent.WithAlpha(150),
             {track.L + 4, y(std::max(from, to)), track.R - 4, y(std::min(from, to))});
  g.FillRect(kText, {track.L + 4, y(to) - 1.5f, track.R - 4, y(to) + 1.5f});
  g.DrawText(Bold(12, kText), text, {track.L, track.T + 4, track.R, track.T + 22});
}

void MobilePianoRollOverlay::DrawHeader(IGraphics& g) {
  const HeldKeys& keys = mPlugin.heldKeys;
  DrawButton(g, kClose, "CLOSE", {255, 70, 42, 50});
  const int scale = keys.scaleIndex;
  DrawButton(g, kScale,
             scale == 0 ? "SCALES"
                        : NoteClassName(keys.scaleRoot) + std::string(" ") + ShortScaleName(scale),
             scale == 0 ? kField : IColor{255, 20, 70, 100});

  const float width = PartRECT(kChord).Width();
  const int notes = keys.chordNotes;
  std::string chord = notes == 0 ? (width >= 100 ? "REC CHORD" : "CHORD") : "CHORD";
  IColor fill = notes == 0 ? kField : IColor{255, 20, 80, 45};
  if (keys.chordRecording) {
    chord = width >= 95 ? "● STOP REC" : "● REC";
    fill = ChordRecordingFace().fill;
    SetDirty(false);  // it blinks
  } else if (notes > 0 && !keys.chordPlayback) {
    chord = "CHORD (OFF)";
    fill = kField;
  } else if (notes >= 2 && width >= 95) {
    chord = "CHORD (" + std::to_string(notes) + ")";
  }
  const bool offersRecording = notes == 0 && !keys.chordRecording && !keys.oneKeyFlip;
  DrawButton(g, kChord, chord, fill, offersRecording && width >= 85);
  if (keys.oneKeyFlip && !keys.chordRecording) {
    DrawFlipBadge(g, PartRECT(kChord).L + 9, PartRECT(kChord).T + 9);
  }

  const IRECT octave = PartRECT(kOctave);
  DrawSlider(g, kOctave, "OCTAVE: C" + std::to_string(mStartOctave - 1), float(mStartOctave) / 8);
  for (const bool more : {false, true}) {
    const float x = more ? octave.R - 25 : octave.L;
    const IRECT r{x, octave.B - 25, x + 25, octave.B};
    g.FillRoundRect(kLine, r.Grow(-2), 4);
    g.DrawText(Bold(16, kText), more ? "+" : "-", r);
  }
  char size[24];
  std::snprintf(size, sizeof size, "SIZE: %.0fpx", double(mKeyWidth));
  DrawSlider(g, kSize, size, (mKeyWidth - 35) / 105);
  const IRECT area = KeysArea();
  DrawSlider(g, kView, "VIEW: " + KeyName(KeyAtX(area.L)) + " - " + KeyName(KeyAtX(area.R)),
             MostScroll() > 0 ? mScroll / MostScroll() : 0);
}

void MobilePianoRollOverlay::Draw(IGraphics& g) {
  g.FillRect(kBackground, mRECT);
  DrawHeader(g);
  DrawStrip(g, kPitch, "PITCH", 0.5f, (mPitch + 1) / 2);
  DrawStrip(g, kMod, "MOD", 0, float(ModWheel().GetValue()));
  g.PathClipRegion(KeysArea());
  ForwardingKeyboardControl::Draw(g);
  mBars.Draw(g, FindBars());
  g.PathClipRegion();
}

}  // namespace zarvine
