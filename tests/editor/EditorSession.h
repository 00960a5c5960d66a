#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>

#include "editor/EditorScript.h"
#include "support/FakeDesktop.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"

// The standalone application with its editor open, or the effects edition, in a window without a
// screen, and what a script does with it. Prints to the standard output.
class EditorSession {
 public:
  explicit EditorSession(const EditorScript& script);

  void Run(const EditorScript::Step& step);

  TestEditor& Editor();  // throws when a line has closed it
  TestHost& Host() { return mHost; }
  zarvine::Zarvine* Synth() { return mSynth; }          // null: the effects edition plays
  fxedition::ZarvineFX* Effects() { return mEffects; }  // null: it doesn't

  void SetSize(int width, int height, float scale);  // scale 0: the present one
  // The modifier names the button and the keys of the press; moves and the release repeat it.
  void Press(TestEditor::Point at, const TestEditor::Mod& mod);
  void Move(TestEditor::Point to);
  void Release();
  void Drag(TestEditor::Point from, TestEditor::Point to, const TestEditor::Mod& mod);
  void Touch(int finger, std::string_view what, TestEditor::Point at);
  void Answer(const std::string& text);
  void Wait(double milliseconds);

  void PrintParam(int param);
  void PrintControls(std::ostream& out);
  void PrintMenu();
  void Choose(const std::string& way);  // texts parted by " > "
  void SaveSound(const std::string& path);

 private:
  iplug::PluginBase& MakePlugin(bool effects);

  // Lets the window keep the size that the script gave it: the idle tick makes sizes even.
  class ScriptHost : public TestHost {
   public:
    using TestHost::TestHost;
    bool RequestResize(int width, int height) override;
    std::optional<iplug::igraphics::PixelSize> kept;
    bool isIdle = false;
  };
  class ScriptDesktop : public FakeDesktop {
   public:
    explicit ScriptDesktop(EditorSession& session) : mSession(session) {}
    std::unique_ptr<iplug::DesktopDialog> Ask(const iplug::PathQuestion& question,
                                              PathAnswer answer) override;

   protected:
    bool Open(const std::string& target) override;

   private:
    EditorSession& mSession;
  };

  void Idle();
  void Settle();  // what comes of a line without the clock: ticks, a frame
  void AnswerBoxes();
  void CancelBoxes();

  const bool mKeepsSound, mAllChannels;
  ScriptHost mHost;
  ScriptDesktop mDesktop{*this};
  std::deque<std::string> mAnswers;
  zarvine::Zarvine* mSynth = nullptr;
  fxedition::ZarvineFX* mEffects = nullptr;
  iplug::PluginBase& mPlugin;  // one of them
  TestEditor mEditor;
  bool mBoxIsPrinted = false;
  TestEditor::Point mPointer;
  std::optional<TestEditor::Mod> mHeld;  // the mouse is pressed
  double mOwedFrames = 0;                // parts of a frame that waits have left over
  Sound mSound;
};
