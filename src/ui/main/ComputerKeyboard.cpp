// Notes and shortcuts on the computer keyboard, and the octaves that both keyboards play in.
#include "ui/main/ComputerKeyboard.h"

#include <cmath>
#include <utility>

#include "dsp/ScaleSnap.h"
#include "framework/graphics/IGraphics.h"
#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"
#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

using iplug::IKeyPress;
using iplug::IMidiMsg;

constexpr int kVelocity = 127;
constexpr int kLettersSpan = int(ComputerKeyboard::kLetters.size()) - 1;  // semitones

// Keys that move the base note.
struct BaseStep {
  int code, semitones, lowest, highest;
};
constexpr BaseStep kBaseSteps[] = {{IKeyPress::kLeft, -1, 0, 113},
                                   {IKeyPress::kRight, 1, 0, 113},
                                   {IKeyPress::kUp, 12, 24, 96},
                                   {IKeyPress::kDown, -12, 24, 96},
                                   {'X', 12, 24, 96},
                                   {'Z', -12, 24, 96}};

const BaseStep* FindBaseStep(int code) {
  const auto found = std::find_if(std::begin(kBaseSteps), std::end(kBaseSteps),
                                  [code](const BaseStep& step) { return step.code == code; });
  return found == std::end(kBaseSteps) ? nullptr : found;
}

}  // namespace

int Zarvine::SnapPlayedKey(int key) const {
  if (heldKeys.chordRecording) return key;  // chords may leave the scale
  return SnapKeyToScale(key, heldKeys.scaleRoot, heldKeys.scaleIndex);
}

// ---- Letters ----

void Zarvine::PlayLetter(int letter) {
  int& sent = editor->computerKeyboard.sent[size_t(letter)];
  const int key = editor->computerKeyboard.base + letter;
  if (sent >= 0 || key > 127) return;  // a held key repeats
  const int played = SnapPlayedKey(key);
  const bool isNew = !editor->computerKeyboard.IsSounding(played);
  sent = played;
  if (isNew) SendMidiMsgFromUI(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, played, kVelocity));
}

void Zarvine::EndLetter(int letter) {
  const int played = std::exchange(editor->computerKeyboard.sent[size_t(letter)], -1);
  // In a scale two letters may have played the same key.
  if (played < 0 || editor->computerKeyboard.IsSounding(played)) return;
  SendMidiMsgFromUI(IMidiMsg::Make(IMidiMsg::kNoteOff, 0, played, 0));
}

void Zarvine::ReleaseComputerKeyboardNotes() {
  if (!editor) return;
  for (int letter = 0; letter <= kLettersSpan; ++letter) EndLetter(letter);
}

bool Zarvine::HandleEditorKey(const IKeyPress& key, bool up) {
  if (!editor) return false;
  const size_t found = key.code > 0 && key.code < 128
                           ? ComputerKeyboard::kLetters.find(char(key.code))
                           : std::string_view::npos;
  const int letter = found == std::string_view::npos ? -1 : int(found);
  const bool isShortcut = key.C && !key.A;
  const BaseStep* step = FindBaseStep(key.code);
  if (up) {
    // Also with Ctrl held or a text being edited by now: the note was played before.
    if (letter >= 0) EndLetter(letter);
    return !isShortcut && (letter >= 0 || step);
  }
  if (GetUI() && GetUI()->IsTextEntryOpen()) return false;
  if (isShortcut) return false;
  if (step) {
    ReleaseComputerKeyboardNotes();
    int& base = editor->computerKeyboard.base;
    base = std::clamp(base + step->semitones, step->lowest, step->highest);
    editor->RedrawAll();
  } else if (letter >= 0) {
    PlayLetter(letter);
  }
  return step || letter >= 0;
}

// ---- Octaves ----

bool Zarvine::CanShiftKeyboardOctave(int direction) const {
  if (direction == 0 || !editor) return false;
  const ForwardingKeyboardControl* keyboard = editor->keyboard;
  if (!keyboard->ShowsAllKeys()) {
    return keyboard->LowKey() + 12 * direction >= 0 && keyboard->HighKey() + 12 * direction <= 127;
  }
  return direction < 0 ? editor->computerKeyboard.base > 0 : editor->computerKeyboard.base < 108;
}

void Zarvine::ShiftKeyboardOctave(int direction) {
  if (!CanShiftKeyboardOctave(direction)) return;
  const int low = editor->keyboard->LowKey(), high = editor->keyboard->HighKey();
  const int shift = low == 0 && high == 127 ? 0 : 12 * direction;
  editor->computerKeyboard.base += 12 * direction;
  ShowKeys(low + shift, high + shift);
}

void Zarvine::ChangeKeyboardOctaveCount(int direction) {
  const ForwardingKeyboardControl* keyboard = editor ? editor->keyboard : nullptr;
  if (!keyboard || !keyboard->CanChangeOctaveCount(direction)) return;
  const int octaves = keyboard->OctaveCount() + (direction < 0 ? -1 : 1);
  if (octaves == ForwardingKeyboardControl::kMostOctaves) return ShowKeys(0, 127);
  // Whole octaves around the middle of what is shown.
  const int span = 12 * octaves - 1;
  const double middle = (keyboard->LowKey() + keyboard->HighKey()) / 2.0;
  const int wanted = 12 * int(std::lround((middle - span / 2.0) / 12));
  const int low = std::clamp(wanted, 0, 127 - span) / 12 * 12;
  ShowKeys(low, low + span);
}

// Keeps the letters inside the keys that are shown.
void Zarvine::ShowKeys(int low, int high) {
  ReleaseComputerKeyboardNotes();
  int& base = editor->computerKeyboard.base;
  base = std::clamp(base, low, std::max(low, high - kLettersSpan));
  if (editor->keyboard->LowKey() != low || editor->keyboard->HighKey() != high) {
    editor->keyboard->ReleaseHeldKeys();
    editor->keyboard->SetNoteRange(low, high);
  }
  editor->RedrawAll();
}

}  // namespace zarvine
