// What the keyboard shows on top of its plain keys.
#include <algorithm>
#include <string>

#include "dsp/ScaleSnap.h"
#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kStripHeight = 3;  // of the coloured edge at the top of a marked key
constexpr IColor kNone{0, 0, 0, 0};

enum KeyState {
  kPlain,
  kChordRoot,
  kRecorded,
  kLetter,
  kLetterLit,
  kOutOfScale,
  kOutOfScaleLit,
  kKeyStates
};

struct KeyLook {
  IColor fill, strip, outline, letter;
};

constexpr KeyLook kWhiteKeys[kKeyStates] = {
    {kNone, kNone, kNone, kNone},
    {{255, 24, 126, 238}, {255, 80, 180, 255}, kNone, kWhite},
    {{255, 205, 45, 60}, {255, 255, 120, 130}, kNone, kWhite},
    {{35, 0, 170, 255}, {180, 0, 180, 255}, kNone, kBlack},
    {{80, 0, 0, 0}, kNone, kNone, kWhite},
    {{45, 50, 50, 60}, kNone, kNone, {180, 110, 110, 115}},
    {{180, 30, 30, 35}, kNone, kNone, {180, 110, 110, 115}},
};
constexpr KeyLook kBlackKeys[kKeyStates] = {
    {kNone, kNone, kNone, kNone},
    {{255, 20, 105, 215}, {255, 80, 180, 255}, {255, 65, 160, 255}, kWhite},
    {{255, 175, 30, 48}, {255, 255, 120, 130}, {255, 235, 90, 105}, kWhite},
    {{45, 0, 170, 255}, {180, 0, 180, 255}, {255, 60, 60, 65}, kWhite},
    {{255, 60, 60, 65}, kNone, {255, 60, 60, 65}, kWhite},
    {{220, 165, 165, 170}, kNone, {255, 110, 110, 115}, {220, 60, 60, 65}},
    {{180, 80, 80, 85}, kNone, {255, 110, 110, 115}, {220, 60, 60, 65}},
};

IText KeyText(float size, const IColor& colour) {
  return {.size = size, .colour = colour, .font = "Roboto-Bold", .valign = VAlign::Bottom};
}

void Fill(IGraphics& g, const IColor& colour, const IRECT& r) {
  if (colour.A > 0) g.FillRect(colour, r);
}

}  // namespace

void ForwardingKeyboardControl::Draw(IGraphics& g) {
  const IRECT keys = KeysRECT();
  IVKeyboardControl::Draw(g);
  constexpr float kLetterWidth = 10;  // narrower keys show only where the letters lie
  const float white = WhiteKeyWidth(), black = white * BlackWidthRatio();
  const float blackEnd = keys.T + keys.Height() * BlackHeightRatio();
  const auto isBlackNeighbour = [this](int key) {
    return key >= LowKey() && key <= HighKey() && IsBlackKey(key);
  };

  for (int key = LowKey(); key <= HighKey(); ++key) {
    const int letter = key - mPlugin.editor->computerKeyboard.base;
    const bool hasLetter = letter >= 0 && letter < int(ComputerKeyboard::kLetters.size());
    const bool isLit = IsKeyPressed(key);
    KeyState state = kPlain;
    if (mPlugin.heldKeys.chordRecording && isLit) {
      state = kRecorded;  // into the chord
    } else if (mChordRoots[size_t(key)]) {
      state = kChordRoot;
    } else if (!IsKeyInScale(key, mPlugin.heldKeys.scaleRoot, mPlugin.heldKeys.scaleIndex)) {
      state = isLit ? kOutOfScaleLit : kOutOfScale;
    } else if (hasLetter) {
      state = isLit ? kLetterLit : kLetter;
    }
    const float x = KeyX(key);
    const std::string text = hasLetter && white >= kLetterWidth
                                 ? std::string(1, ComputerKeyboard::kLetters[size_t(letter)])
                                 : "";

    if (IsBlackKey(key)) {
      const KeyLook& look = kBlackKeys[state];
      const IRECT whole{x, keys.T, x + black, blackEnd};
      Fill(g, look.fill, whole);
      Fill(g, look.strip, {whole.L, whole.T, whole.R, whole.T + kStripHeight});
      if (look.outline.A > 0) g.DrawRect(look.outline, whole);
      g.DrawText(KeyText(10, look.letter), text, {whole.L, whole.T, whole.R, whole.B - 4});
    } else {
      const KeyLook& look = kWhiteKeys[state];
      const float left = isBlackNeighbour(key - 1) ? KeyX(key - 1) + black : x;
      const float right = isBlackNeighbour(key + 1) ? KeyX(key + 1) : x + white;
      const IRECT upper{left + 1, keys.T, right - 1, blackEnd};
      Fill(g, look.fill, {x + 1, blackEnd, x + white - 1, keys.B - 1});
      Fill(g, look.fill, upper);
      Fill(g, look.strip, {upper.L, upper.T, upper.R, upper.T + kStripHeight});
      g.DrawText(KeyText(12, look.letter), text, {x, blackEnd, x + white, keys.B - 25});
      if (key % 12 == 0) {
        const IColor colour = isLit ? kWhite : IColor::Opaque(60, 60, 60);
        const std::string name = "C" + std::to_string(key / 12 - 1);
        const IText style = KeyText(10, colour);
        // On narrow keys it is wider than its own, and the first one must not leave the keyboard.
        const float half = std::max(white, g.MeasureText(style, name).width) / 2;
        const float middle = std::max(x + white / 2, keys.L + half);
        g.DrawText(style, name, {middle - half, keys.B - 20, middle + half, keys.B - 4});
      }
    }
  }
}

}  // namespace zarvine
