#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class Zarvine;

// The menus of chords and scales, for the small and the large keyboard.
void AddChordItems(const Zarvine& plugin, IPopupMenu& menu);
void AddScaleItems(const Zarvine& plugin, IPopupMenu& menu);
void ApplyChordMenu(Zarvine& plugin, const IPopupMenu::Item& chosen);

const char* NoteClassName(int pitchClass);  // 0..11, "C" to "B"

// The face of a button while a chord is being recorded; it has two, in turns.
struct RecordingFace {
  IColor fill, outline;
};
RecordingFace ChordRecordingFace();

// A circle with a "1": one key plays at a time.
void DrawFlipBadge(IGraphics& g, float x, float y);

}  // namespace zarvine
