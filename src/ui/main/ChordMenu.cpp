#include "ui/main/ChordMenu.h"

#include "dsp/ScaleSnap.h"
#include "framework/core/Clock.h"
#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

enum Tag {
  kRecord = 1,
  kStop,
  kClear,
  kPlayback,
  kFlip,
  kChromatic = 100,
  kRoot = 200,   // 12
  kScale = 300,  // by its number
};

void Choose(Zarvine& plugin, int tag) {
  const HeldKeys& keys = plugin.heldKeys;
  if (tag >= kScale) return plugin.SetScale(keys.scaleRoot, tag - kScale);
  if (tag >= kRoot) return plugin.SetScale(tag - kRoot, keys.scaleIndex);
  switch (tag) {
    case kRecord:
      return plugin.StartChordRecording();
    case kStop:
      return plugin.StopChordRecording();
    case kClear:
      return plugin.ClearChord();
    case kPlayback:
      return plugin.SetChordPlayback(!keys.chordPlayback);
    case kFlip:
      return plugin.SetOneKeyFlip(!keys.oneKeyFlip);
    case kChromatic:
      return plugin.SetScale(keys.scaleRoot, 0);
  }
}

}  // namespace

const char* NoteClassName(int pitchClass) {
  constexpr const char* kNames[] = {"C",  "C#", "D",  "D#", "E",  "F",
                                    "F#", "G",  "G#", "A",  "A#", "B"};
  return kNames[pitchClass];
}

void AddChordItems(const Zarvine& plugin, IPopupMenu& menu) {
  const HeldKeys& keys = plugin.heldKeys;
  const bool recording = keys.chordRecording, exists = keys.chordNotes > 0;
  menu.AddItem("1 Key flip", kFlip, IPopupMenu::CheckedIf(keys.oneKeyFlip));
  menu.AddSeparator();
  if (recording) {
    menu.AddItem("Stop Recording Chord", kStop);
  } else {
    menu.AddItem(exists ? "Record New Chord" : "Record Chord", kRecord);
  }
  if (exists && !recording) {
    menu.AddItem("Chord Playback", kPlayback, IPopupMenu::CheckedIf(keys.chordPlayback));
  }
  menu.AddItem("Clear Chord", kClear,
               exists && !recording ? IPopupMenu::kNone : IPopupMenu::kDisabled);
}

void AddScaleItems(const Zarvine& plugin, IPopupMenu& menu) {
  const int root = plugin.heldKeys.scaleRoot, scale = plugin.heldKeys.scaleIndex;
  menu.AddItem("Off (Chromatic)", kChromatic, IPopupMenu::CheckedIf(scale == 0));
  menu.AddSeparator();
  auto roots = std::make_unique<IPopupMenu>();
  for (int r = 0; r < 12; ++r)
    roots->AddItem(NoteClassName(r), kRoot + r, IPopupMenu::CheckedIf(r == root));
  menu.AddSubMenu("Scale Root", std::move(roots));
  menu.AddSeparator();
  for (int s = 1; s < kScales; ++s) {
    menu.AddItem(Zarvine::ScaleName(s), kScale + s, IPopupMenu::CheckedIf(s == scale));
  }
}

void ApplyChordMenu(Zarvine& plugin, const IPopupMenu::Item& chosen) {
  plugin.RecordCompoundEdit([&] { Choose(plugin, chosen.tag); });
}

RecordingFace ChordRecordingFace() {
  constexpr int64_t kPhase = 350'000'000;  // ns
  return iplug::Now() / kPhase % 2 ? RecordingFace{{255, 75, 12, 12}, {255, 140, 25, 25}}
                                   : RecordingFace{{255, 200, 30, 30}, {255, 255, 100, 100}};
}

void DrawFlipBadge(IGraphics& g, float x, float y) {
  g.FillCircle({255, 30, 130, 175}, x, y, 6);
  g.DrawText(Bold(10, kWhite), "1", {x - 6, y - 6, x + 6, y + 6});
}

}  // namespace zarvine
