#pragma once

#include <algorithm>
#include <array>
#include <string_view>

namespace zarvine {

// Notes played on the letter keys of the computer keyboard. UI thread.
struct ComputerKeyboard {
  // A semitone each, upwards from `base`: white and black keys as they lie on a piano.
  static constexpr std::string_view kLetters = "AWSEDFTGYHUJKOL";

  int base = 48;
  // What each letter that is held has sent, -1 none: by then its release ends that very note,
  // whatever scale, base or modifier keys have become since.
  std::array<int, kLetters.size()> sent = [] {
    std::array<int, kLetters.size()> none{};
    none.fill(-1);
    return none;
  }();

  bool IsSounding(int key) const { return std::find(sent.begin(), sent.end(), key) != sent.end(); }
};

}  // namespace zarvine
