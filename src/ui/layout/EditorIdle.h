#pragma once

#include <array>
#include <cstdint>
#include <utility>

#include "ui/kit/ShownOnly.h"
#include "ui/kit/WindowSnap.h"
#include "ui/shell/SourceMotion.h"

namespace zarvine {

class Editor;
class ModulatableKnob;

// Brings to the screen what changes elsewhere: with every tick of 20 ms while the editor is open.
// It never takes the engine lock, and asks only for drawings of what moved.
class EditorIdle {
 public:
  explicit EditorIdle(Editor& owner) : mEditor(owner) {}
  void Tick();
  void SetUnseen(bool unseen);  // nobody sees the window any more, or somebody does again

  bool entersFullScreen = false;  // once the window stands
  ScreenFit screenFit;

 private:
  void FollowHostsWindow();
  void ShowStateMessages();  // that a loaded preset left, one with a tick
  void FinishOpening();
  void FetchDailyNews();
  void ShowDailyNews();
  void ShowPreset();
  void ShowTransport();
  void ShowSamples();
  void ShowNotes();
  void ShowModulation();
  void ScrollWithDrag();

  Editor& mEditor;
  SourceMotion mMotion;
  ShownOnly<ModulatableKnob> mKnobs;
  int mTicks = 0;  // up to ten
  int mTicksToLook = 0;
  bool mWasHidden = false;  // when it was last looked at
  bool mAwaitsNews = false;
  bool mWasPlaying = false, mHadContent = false, mWasLinking = false;
  std::pair<bool, bool> mShownPreset;     // modified, with pedals
  std::array<int, 8> mSoundingClasses{};  // of each oscillator, as its note mask shows them
  std::array<bool, 8> mSamplesPlay{};     // when their displays were last looked at
  EvenWindowSize mEvenSize;
};

}  // namespace zarvine
