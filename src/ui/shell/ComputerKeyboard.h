#pragma once

#include <algorithm>
#include <array>
#include <string_view>

#include "ui/kit/Toolkit.h"

namespace zarvine {

class Editor;

// Notes played on the letters of the computer keyboard, by their places on a US one. UI thread.
class ComputerKeyboard {
 public:
  // A semitone each, upwards from `base`: white and black keys as they lie on a piano.
  static constexpr std::string_view kLetters = "AWSEDFTGYHUJKOL";
  int base = 48;

  explicit ComputerKeyboard(Editor& editor) : mEditor(editor) { mSent.fill(-1); }

  bool TakeKey(const IKeyPress& key, bool up);  // that no control wanted; true: handled
  void ReleaseAll();
  bool IsSounding(int key) const {
    return std::find(mSent.begin(), mSent.end(), key) != mSent.end();
  }

  void StayWithin(int low, int high);  // the keys that are shown; ends what sounds

 private:
  void Play(int letter);
  void End(int letter);

  Editor& mEditor;
  // What each letter that is held has sent, -1 none: by then its release ends that very note,
  // whatever scale, base or modifier keys have become since.
  std::array<int, kLetters.size()> mSent;
  int mHeldStep = 0;  // the key that has moved the base, until it's let go
};

}  // namespace zarvine
