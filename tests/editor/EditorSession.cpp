/*
 * Carries out script steps on a plug-in that runs in a test host, and prints what they show. Run
 * cancels message boxes that are still open, unless the step only looks, then acts, and then lets
 * Settle do idle work, draw a frame and hand queued answers to new boxes. Pointer steps share
 * mHeld and mPointer, so a press needs its release before the next press. Wait renders the sound
 * for the time that passes and gathers it if the script saves it. Failures are thrown as
 * runtime_error, to which Run adds the line.
 */
#include "editor/EditorSession.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>
#include <iostream>
#include <stdexcept>
#include <thread>

#include "editor/Place.h"
#include "framework/core/BackgroundWork.h"
#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"
#include "ui/kit/IPopupMenuControl.h"

using namespace iplug::igraphics;
using zarvine::IPopupMenuControl;
using zarvine::MenuPanel;
using zarvine::Zarvine;

namespace {

constexpr float kDragStep = 10;  // layout units between two moves
constexpr int kMasterChannels = 2;

// One line, for a column of the output.
std::string Line(std::string text) {
  std::replace(text.begin(), text.end(), '\n', ' ');
  std::replace(text.begin(), text.end(), '\t', ' ');
  return text;
}

std::string Rect(const IRECT& r) {
  char text[80];
  // Adding 0.0 turns a negative zero into a plain one: -0.001 rounds to -0 and would print as
  // "-0".
  const auto rounded = [](float value) { return std::round(double(value) * 100) / 100 + 0.0; };
  std::snprintf(text, sizeof text, "%.7g\t%.7g\t%.7g\t%.7g", rounded(r.L), rounded(r.T),
                rounded(r.R), rounded(r.B));
  return text;
}

}  // namespace

// Keeps the window at the size the script set. With 800 x 600 kept, an idle request for 803 x 600
// is refused; 804, or a request outside idle work, passes and ends the protection.
bool EditorSession::ScriptHost::RequestResize(int width, int height) {
  constexpr int kEvened = 4;  // pixels
  if (isIdle && kept && std::abs(width - kept->width) < kEvened &&
      std::abs(height - kept->height) < kEvened) {
    return false;
  }
  kept.reset();
  return TestHost::RequestResize(width, height);
}

// The answer is laid out first, then the base class is asked. An empty string stands for
// cancelling, whether the queue is empty or says "cancel". `kKinds` has to follow the order of the
// question's enum.
std::unique_ptr<iplug::DesktopDialog> EditorSession::ScriptDesktop::Ask(
    const iplug::PathQuestion& question, PathAnswer answer) {
  std::deque<std::string>& answers = mSession.mAnswers;
  if (answers.empty()) {
    constexpr const char* kKinds[] = {"open", "save", "folder"};
    std::cout << "dialog\t" << kKinds[int(question.kind)] << "\t" << question.name << "\t"
              << question.folder << "\n";
    AnswerNext("");
  } else {
    AnswerNext(answers.front() == "cancel" ? "" : std::filesystem::absolute(answers.front()));
    answers.pop_front();
  }
  return FakeDesktop::Ask(question, std::move(answer));
}

bool EditorSession::ScriptDesktop::Open(const std::string& target) {
  std::cout << "opened\t" << target << "\n";
  return FakeDesktop::Open(target);
}

// Members are initialized in the order of their declaration, which must be mHost, mPlugin,
// mEditor, as each needs the one before. MakePlugin also writes mEffects or mSynth, whose own
// initializers therefore must not run after it.
EditorSession::EditorSession(const EditorScript& script)
    : mKeepsSound(script.keepsSound),
      mAllChannels(script.settings.allChannels),
      mHost(script.settings.effects ? iplug::Deliverable::Vst3 : iplug::Deliverable::Standalone,
            script.settings.rate, script.settings.block),
      mPlugin(MakePlugin(script.settings.effects)),
      mEditor(mPlugin) {
  mSound.rate = script.settings.rate;
  Settle();
}

iplug::PluginBase& EditorSession::MakePlugin(bool effects) {
  if (effects) return *(mEffects = &mHost.Make<fxedition::ZarvineFX>());
  return *(mSynth = &mHost.Make<Zarvine>());
}

void EditorSession::Run(const EditorScript::Step& step) {
  try {
    if (!step.looks) CancelBoxes();
    step.run(*this);
    // Inside the try, so that a queued answer that doesn't fit its box is reported with this line
    // too.
    Settle();
    std::cout << std::flush;
  } catch (const std::runtime_error& error) {
    throw ScriptError{step.line, error.what()};
  }
}

TestEditor& EditorSession::Editor() {
  if (!mPlugin.GetUI()) throw std::runtime_error("the window is closed");
  return mEditor;
}

// The flag tells ScriptHost::RequestResize that a request comes from idle work and not from the
// script.
void EditorSession::Idle() {
  mHost.isIdle = true;
  iplug::UiLoop::Get().Idle();
  mPlugin.Tick();
  mHost.isIdle = false;
}

void EditorSession::Settle() {
  Idle();
  if (!mPlugin.GetUI()) return;
  mPlugin.GetUI()->Frame();
  AnswerBoxes();
}

// ---- Message boxes

void EditorSession::Answer(const std::string& text) { mAnswers.push_back(text); }

// Loops because an answer may bring up another box. Without an answer the box stays open for the
// script's next line.
void EditorSession::AnswerBoxes() {
  constexpr struct {
    const char* text;
    int result;
    BoxButtons boxes[2];  // that have it
  } kButtons[] = {{"ok", kResultOK, {kOK, kOKCancel}},
                  {"cancel", kResultCancel, {kOKCancel, kOKCancel}},
                  {"yes", kResultYes, {kYesNo, kYesNo}},
                  {"no", kResultNo, {kYesNo, kYesNo}}};
  while (mPlugin.GetUI() && mPlugin.GetUI()->GetMessageBox().IsOpen()) {
    MessageBox& box = mPlugin.GetUI()->GetMessageBox();
    if (mAnswers.empty()) {
      // Settle comes here after every step, and the flag keeps a waiting box from being printed
      // each time.
      if (!std::exchange(mBoxIsPrinted, true)) std::cout << "box\t" << Line(box.Text()) << "\n";
      return;
    }
    const auto button =
        std::find_if(std::begin(kButtons), std::end(kButtons), [&](const auto& known) {
          return mAnswers.front() == known.text &&
                 std::count(std::begin(known.boxes), std::end(known.boxes), box.Buttons());
        });
    if (button == std::end(kButtons)) {
      throw std::runtime_error("\"" + mAnswers.front() + "\" is no button of the box \"" +
                               Line(box.Text()) + "\"");
    }
    // Both change before the box reacts, as its reaction may open another box, or a file dialog
    // that takes the next answer from the same queue.
    mAnswers.pop_front();
    mBoxIsPrinted = false;
    box.Answer(button->result);
  }
}

// Escape closes the box, and the loop goes on in case that opens another. Each is to be printed,
// hence the flag's reset.
void EditorSession::CancelBoxes() {
  while (mPlugin.GetUI() && mPlugin.GetUI()->GetMessageBox().IsOpen()) {
    AnswerBoxes();  // prints it
    mBoxIsPrinted = false;
    mPlugin.GetUI()->GetMessageBox().TakeKey({.code = iplug::IKeyPress::kEscape, .text = ""});
  }
}

// ---- Window and pointer

void EditorSession::SetSize(int width, int height, float scale) {
  IGraphics& graphics = Editor().Graphics();
  if (!graphics.Resize(width, height, scale > 0 ? scale : graphics.DrawScale())) {
    throw std::runtime_error("the window doesn't take this size");
  }
  // Noted after Resize, since a resize request that gets through clears it.
  mHost.kept = graphics.WindowSize();
}

void EditorSession::Press(TestEditor::Point at, const TestEditor::Mod& mod) {
  if (mHeld) throw std::runtime_error("the button is still held: release is missing");
  // Moves while mHeld is still empty, so the pointer arrives without a button; with mHeld set
  // earlier, this would be a drag.
  Move(at);
  mHeld = mod;
  Editor().Press(at, mod);
}

void EditorSession::Move(TestEditor::Point to) {
  mPointer = to;
  Editor().Drag(to, mHeld.value_or(TestEditor::Mod{}));
}

void EditorSession::Release() {
  if (!mHeld) throw std::runtime_error("no button is held");
  // Releases where the pointer last was. The exchange empties mHeld, so that the next press is
  // allowed.
  Editor().Release(mPointer, *std::exchange(mHeld, std::nullopt));
}

void EditorSession::Drag(TestEditor::Point from, TestEditor::Point to, const TestEditor::Mod& mod) {
  Press(from, mod);
  Editor().Graphics().Frame();
  const float dX = to.x - from.x, dY = to.y - from.y;
  // A way of 30 by 40 is 50 units long and takes 5 moves; 25 units take 3. Even a drag without
  // length makes one move.
  const int steps = std::max(int(std::ceil(std::hypot(dX, dY) / kDragStep)), 1);
  for (int i = 1; i <= steps; ++i) {
    const float share = float(i) / float(steps);
    Move({from.x + dX * share, from.y + dY * share});
  }
  Editor().Graphics().Frame();
  Release();
}

void EditorSession::Touch(int finger, std::string_view what, TestEditor::Point at) {
  const TestEditor::Mod mod = TestEditor::Touch(finger);
  if (what == "down") Editor().Press(at, mod);
  if (what == "move") Editor().Drag(at, mod);
  if (what == "up") Editor().Release(at, mod);
}

// ---- Time and sound

void EditorSession::Wait(double milliseconds) {
  // What other threads do takes none of the session's time, unless it takes too long.
  using Clock = std::chrono::steady_clock;
  const auto patience = Clock::now() + std::chrono::seconds(60);
  const auto letOthersFinish = [patience] {
    while (iplug::BackgroundWork::IsUnderWay() && Clock::now() < patience) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  };
  // Parts of a frame are carried over: at a rate of 44100, 0.01 ms owes 0.441 frames and renders
  // nothing; the third such wait reaches 1.323, renders one and leaves 0.323.
  mOwedFrames += milliseconds * mSound.rate / 1000;
  while (mOwedFrames >= 1) {
    letOthersFinish();
    // With blocks of 512, 1200.5 owed frames become 512, 512 and 176; 0.5 stays owed.
    const int frames = int(std::min(mOwedFrames, double(mPlugin.GetBlockSize())));
    mHost.isIdle = true;
    Sound sound = mHost.Render(frames);
    mHost.isIdle = false;
    AnswerBoxes();
    mOwedFrames -= frames;
    if (!mKeepsSound) continue;
    if (!mAllChannels) sound.channels.resize(kMasterChannels);
    // The number of channels has to stay the same from block to block, or the kept ones would
    // differ in length.
    mSound.channels.resize(sound.channels.size());
    for (size_t c = 0; c < sound.channels.size(); ++c) {
      auto& kept = mSound.channels[c];
      kept.insert(kept.end(), sound.channels[c].begin(), sound.channels[c].end());
    }
  }
  Idle();
  letOthersFinish();  // the spectrum shows the sound to its end
}

void EditorSession::SaveSound(const std::string& path) {
  if (mSound.channels.empty()) throw std::runtime_error("nothing has played: wait is missing");
  if (!mSound.SaveWav(path)) throw std::runtime_error("can't be written: " + path);
}

// ---- What there is to see

void EditorSession::PrintParam(int param) {
  const iplug::IParam& known = *mPlugin.GetParam(param);
  char values[64];
  std::snprintf(values, sizeof values, "%.9g\t%.9g", known.Value(), known.Normalized());
  std::cout << param << "\t" << values << "\t" << known.DisplayWithLabel(known.Value()) << "\n";
}

void EditorSession::PrintControls(std::ostream& out) {
  out << "class\ttag\tparameter\tleft\ttop\tright\tbottom\thidden\tdisabled\n";
  IGraphics& graphics = Editor().Graphics();
  graphics.ForAllControlsFunc([&](IControl* control) {
    out << ClassName(*control) << "\t" << graphics.TagOf(control) << "\t" << control->GetParamIdx()
        << "\t" << Rect(control->mRECT) << "\t" << control->IsHidden() << "\t"
        << control->mIgnoreMouse << "\n";
  });
}

void EditorSession::PrintMenu() {
  const auto* menus = dynamic_cast<IPopupMenuControl*>(Editor().Graphics().GetPopupPresenter());
  if (!menus) return;  // none has been open yet
  for (const MenuPanel& panel : menus->Panels()) {
    if (!panel.shown) continue;
    for (int i = 0; i < panel.menu->Count(); ++i) {
      const IPopupMenu::Item& item = panel.menu->GetItem(i);
      if (item.IsSeparator()) continue;
      // Stays absent if no cell shows the item; the three tabs below then keep the four columns,
      // empty.
      IRECT place;
      for (int cell = 0; cell < int(panel.cells.size()); ++cell) {
        if (panel.ItemAt(cell) == &item) place = panel.cells[size_t(cell)];
      }
      std::cout << Line(item.text) << "\t" << item.IsChecked() << "\t" << item.IsDisabled() << "\t"
                << (place.IsAbsent() ? "\t\t\t" : Rect(place)) << "\n";
    }
  }
}

void EditorSession::Choose(const std::string& way) {
  constexpr std::string_view kNext = " > ";
  auto* menus = dynamic_cast<IPopupMenuControl*>(Editor().Graphics().GetPopupPresenter());
  if (!menus || !menus->TakesPointer()) throw std::runtime_error("no menu is open");
  const IPopupMenu* menu = menus->Panels()[0].menu;
  std::vector<int> items;
  for (size_t start = 0; start < way.size();) {
    // For "File > Open" the ends are 4 and 11, the starts 0, 7 and 14, which ends the loop. The
    // last part finds no separator, and min cuts npos to the length.
    const size_t end = std::min(way.find(kNext, start), way.size());
    const std::string text = way.substr(start, end - start);
    int item = 0;
    while (menu && item < menu->Count() && menu->GetItem(item).text != text) ++item;
    if (!menu || item == menu->Count())
      throw std::runtime_error("the menu has no \"" + text + "\"");
    items.push_back(item);
    menu = menu->GetItem(item).subMenu.get();
    start = end + kNext.size();
  }
  if (!menus->Choose(items)) throw std::runtime_error("\"" + way + "\" can't be chosen");
}
