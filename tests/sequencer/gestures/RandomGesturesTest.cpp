// Somebody who presses anything, anywhere, in any order.
#include <random>

#include "persistence/History.h"
#include "persistence/ProjectEdit.h"
#include "sequencer/gestures/OpenArrangement.h"

namespace zarvine {
namespace {

class RandomGestures : public OpenArrangement {
 protected:
  float Between(float low, float high) {
    return std::uniform_real_distribution<float>(low, high)(mRandom);
  }
  bool OneIn(int n) { return std::uniform_int_distribution<int>(1, n)(mRandom) == 1; }

  // Mostly where something is; never where files are asked for.
  Point Anywhere() {
    const SeqLayout& layout = view.Layout();
    const IRECT& area = OneIn(8) ? view.mRECT : layout.contentRect;
    for (;;) {
      Point at{Between(area.L, area.R), Between(area.T, area.B)};
      if (OneIn(3) && !layout.itemTargets.empty()) {
        const size_t count = layout.itemTargets.size();
        const IRECT& body = layout.itemTargets[size_t(Between(0, 0.999f) * float(count))].body;
        at = {Between(body.L, body.R), Between(body.T, body.B)};
      }
      const bool asksForFile = layout.importButtonRect.Contains(at.x, at.y) ||
                               layout.renderButtonRect.Contains(at.x, at.y);
      if (!asksForFile) return at;
    }
  }

  void DoSomething() {
    if (view.IsHidden()) synth.editor->ShowMidiSequencer();
    Mod mod{.L = true};
    mod.S = OneIn(10);
    mod.C = OneIn(10);
    mod.A = OneIn(20);
    const Point from = Anywhere(), to = OneIn(3) ? from : Anywhere();
    std::string what = "a drag";
    if (OneIn(12)) {
      const int keys[] = {iplug::IKeyPress::kDelete, 'C', 'V', 'J', ' ', iplug::IKeyPress::kEscape};
      const int key = keys[size_t(Between(0, 5.99f))];
      iplug::IKeyPress press;
      press.code = key;
      press.C = key == 'C' || key == 'V' || key == 'J';
      view.TakeKey(press);
      what = "key " + std::to_string(key);
    } else if (OneIn(10)) {
      view.OnMouseWheel(from.x, from.y, mod, Between(-4, 4));
    } else if (OneIn(6)) {
      editor.Click(from, mod);
      ExpectOneStep("a click");
      editor.Click(from, mod);
    } else {
      editor.Press(from, mod);
      if (OneIn(3)) editor.Advance(int(Between(0, 600)));
      for (int i = 1; i <= 4; ++i) {
        const float share = float(i) / 4;
        editor.Drag({from.x + (to.x - from.x) * share, from.y + (to.y - from.y) * share}, mod);
        if (OneIn(8)) editor.Advance(40);
      }
      editor.Release(to, mod);
    }
    const auto place = [](Point at) {
      return std::to_string(int(at.x)) + " " + std::to_string(int(at.y));
    };
    ExpectOneStep(what + " at " + place(from) + " to " + place(to) + (mod.S ? " shift" : "") +
                  (mod.C ? " ctrl" : ""));
    if (OneIn(4)) {  // keys, while it plays, records or waits for steps
      const int key = int(Between(48, 72));
      host.Note(key, 100, 0, int64_t(Between(500, 5000)));
      host.Render(int(Between(256, 24000)));
      ExpectOneStep("keys");
    }
    editor.Advance(OneIn(2) ? 500 : 20);
    ExpectOneStep("the time after that");
    if (editor.Graphics().GetMessageBox().IsOpen()) editor.AnswerBox(0);
  }

  // Whatever was done since the last call is one step at most, and it is closed. What is recorded
  // by playing makes further ones; but each step begins where the last one ended.
  void ExpectOneStep(const std::string& what) {
    const std::vector<HistoryEntry>& steps = synth.history.UndoStack();
    const ProjectEdit* open = synth.history.PendingProjectEdit();
    size_t first = steps.size();
    while (first > 0 && steps[first - 1].project != mLastStep) --first;
    int count = 0;
    ProjectSnapshot end = mLast;
    const auto follow = [&](const ProjectEdit& step) {
      EXPECT_TRUE(end.HasSameContent(step.before.Load())) << what;
      end = step.after.Load();
      ++count;
    };
    for (size_t i = first; i < steps.size(); ++i) {
      if (!steps[i].project) continue;
      follow(*steps[i].project);
      mLastStep = steps[i].project;
    }
    mLast = end;
    if (open) follow(*open);
    EXPECT_TRUE(end.HasSameContent(Project())) << what;
    const bool isQuiet = !edit.recording && !mWasRecording;
    EXPECT_TRUE(!isQuiet || (count <= 1 && !open)) << what << " made " << count << " steps";
    mWasRecording = edit.recording;
  }

 private:
  ProjectSnapshot Project() const {  // as the window takes it
    ProjectSnapshot project;
    edit.CopyProject(project);
    return project;
  }

  std::mt19937 mRandom{2};
  std::shared_ptr<const ProjectEdit> mLastStep;
  ProjectSnapshot mLast = Project();  // after that
  bool mWasRecording = false;
};

TEST_F(RandomGestures, AreTakenBackOneByOne) {
  constexpr int kGestures = 1000;
  for (int i = 0; i < kGestures && !HasFailure(); ++i) DoSomething();
  synth.editor->HideMidiSequencer();
  editor.Advance(100);
  ExpectOneStep("the end");

  int steps = 0;
  while (!synth.history.UndoStack().empty() && !HasFailure()) {
    const auto step = synth.history.UndoStack().back().project;
    ASSERT_TRUE(synth.history.Undo());
    editor.Advance(20);
    EXPECT_TRUE(!step || synth.project.HasSameContent(step->before.Load())) << "step " << steps;
    ++steps;
  }
  EXPECT_GT(steps, 20);
}

}  // namespace
}  // namespace zarvine
