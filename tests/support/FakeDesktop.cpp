#include "support/FakeDesktop.h"

#include <gtest/gtest.h>

#include "framework/core/UiLoop.h"

namespace {

// Answers in the next step of the UI loop, as a real dialog does.
class FakeDialog : public iplug::DesktopDialog {
 public:
  FakeDialog(int& open, std::optional<std::string> path, iplug::Desktop::PathAnswer answer)
      : mOpen(open) {
    ++mOpen;
    if (!path) return;
    mTimer = iplug::UiLoop::Get().AddTimer(0, [this, path, answer] {
      const auto reply = answer;  // it may delete this dialog and the timer with it
      const std::string chosen = *path;
      iplug::UiLoop::Get().Remove(std::exchange(mTimer, 0));
      reply(chosen);
    });
  }
  ~FakeDialog() override {
    --mOpen;
    if (mTimer) iplug::UiLoop::Get().Remove(mTimer);
  }

 private:
  int& mOpen;
  int mTimer = 0;
};

}  // namespace

std::unique_ptr<iplug::DesktopDialog> FakeDesktop::Ask(const iplug::PathQuestion& question,
                                                       PathAnswer answer) {
  questions.push_back(question);
  if (!hasDialogPrograms) return nullptr;
  if (mAnswers.empty()) {
    ADD_FAILURE() << "an unexpected file dialog for \"" << question.name << "\"";
    mAnswers.push_back("");
  }
  const std::optional<std::string> path = mAnswers.front();
  mAnswers.pop_front();
  return std::make_unique<FakeDialog>(openDialogs, path, std::move(answer));
}
