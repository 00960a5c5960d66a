#pragma once

#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "framework/os/Desktop.h"

// Stands for the desktop while it lives: answers dialogs in order and keeps what was asked. A
// dialog that no answer waits for fails the test.
class FakeDesktop : public iplug::Desktop {
 public:
  FakeDesktop() { Set(this); }
  ~FakeDesktop() override { Set(nullptr); }

  void AnswerNext(const std::string& path) { mAnswers.push_back(path); }  // "": cancelled
  void LeaveNextOpen() { mAnswers.push_back(std::nullopt); }
  bool hasDialogPrograms = true;

  std::vector<iplug::PathQuestion> questions;
  std::vector<std::string> opened;  // addresses and folders
  int openDialogs = 0;

  std::unique_ptr<iplug::DesktopDialog> Ask(const iplug::PathQuestion& question,
                                            PathAnswer answer) override;

 protected:
  bool Open(const std::string& target) override {
    opened.push_back(target);
    return true;
  }

 private:
  std::deque<std::optional<std::string>> mAnswers;
};
