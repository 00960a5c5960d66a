#include "ui/shell/ComputerKeyboard.h"

#include <utility>

#include "dsp/ScaleSnap.h"
#include "framework/graphics/IGraphics.h"
#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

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

void ComputerKeyboard::Play(int letter) {
  int& sent = mSent[letter];
  const int key = base + letter;
  if (sent >= 0 || key > 127) return;  // a held key repeats
  const int played = mEditor.plugin.heldKeys.KeyInScale(key);
  const bool isNew = !IsSounding(played);
  sent = played;
  if (!isNew) return;
  mEditor.plugin.SendMidiMsgFromUI(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, played, kVelocity));
}

void ComputerKeyboard::End(int letter) {
  const int played = std::exchange(mSent[letter], -1);
  // In a scale two letters may have played the same key.
  if (played < 0 || IsSounding(played)) return;
  mEditor.plugin.SendMidiMsgFromUI(IMidiMsg::Make(IMidiMsg::kNoteOff, 0, played, 0));
}

void ComputerKeyboard::ReleaseAll() {
  for (int letter = 0; letter <= kLettersSpan; ++letter) End(letter);
}

bool ComputerKeyboard::TakeKey(const IKeyPress& key, bool up) {
  const int code = key.PlaceCode();
  const size_t found = code > 0 && code < 128 ? kLetters.find(char(code)) : std::string_view::npos;
  const int letter = found == std::string_view::npos ? -1 : int(found);
  const bool isShortcut = key.C && !key.A;
  const BaseStep* step = FindBaseStep(code);
  if (up) {
    if (code == mHeldStep) mHeldStep = 0;
    // Also with Ctrl held or a text being edited by now: the note was played before.
    if (letter >= 0) End(letter);
    return !isShortcut && (letter >= 0 || step);
  }
  if (isShortcut || mEditor.graphics.IsTextEntryOpen()) return false;
  if (step && std::exchange(mHeldStep, code) == code) return true;  // it repeats
  if (step) {
    ReleaseAll();
    base = std::clamp(base + step->semitones, step->lowest, step->highest);
    mEditor.RedrawAll();
  } else if (letter >= 0) {
    Play(letter);
  }
  return step || letter >= 0;
}

void ComputerKeyboard::StayWithin(int low, int high) {
  ReleaseAll();
  base = std::clamp(base, low, std::max(low, high - kLettersSpan));
}

}  // namespace zarvine
