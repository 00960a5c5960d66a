// For the thread sanitizer above all: somebody works the window in haste while notes play, and the
// host saves and restores its project on a thread of its own.
#include <random>

#include "support/FakeDesktop.h"
#include "support/Player.h"
#include "ui/kit/IPopupMenuControl.h"
#include "ui/overlays/OpenInstrument.h"

namespace zarvine {
namespace {

class CancelledDialogs : public FakeDesktop {
  std::unique_ptr<iplug::DesktopDialog> Ask(const iplug::PathQuestion& question,
                                            PathAnswer answer) override {
    AnswerNext("");
    return FakeDesktop::Ask(question, std::move(answer));
  }
};

class HastyUser : public OpenInstrument {
 protected:
  int Dice(int sides) { return int(mDice() % unsigned(sides)); }

  // Somewhere on a control that is shown.
  TestEditor::Point AnyPlace() {
    std::vector<const IControl*> shown;
    window.Graphics().ForAllControlsFunc([&](const IControl* control) {
      if (!control->IsHidden() && !control->mIgnoreMouse) shown.push_back(control);
    });
    const IRECT& place = shown[mDice() % shown.size()]->mRECT;
    return {place.L + place.Width() * float(Dice(100)) / 100,
            place.T + place.Height() * float(Dice(100)) / 100};
  }

  void AnswerBoxes() {
    iplug::igraphics::MessageBox& box = window.Graphics().GetMessageBox();
    while (box.IsOpen()) {
      const bool asks = box.Buttons() == iplug::igraphics::kYesNo;
      box.Answer(asks ? iplug::igraphics::kResultYes : iplug::igraphics::kResultOK);
    }
  }

  bool ChooseAnything() {
    auto* menus = dynamic_cast<IPopupMenuControl*>(window.Graphics().GetPopupPresenter());
    if (!menus || !menus->TakesPointer()) return false;
    std::vector<int> way;
    for (const IPopupMenu* menu = menus->Panels()[0].menu; menu && menu->Count() > 0;) {
      way.push_back(Dice(menu->Count()));
      menu = menu->GetItem(way.back()).subMenu.get();
    }
    return menus->Choose(way);
  }

  void DoAnything() {
    AnswerBoxes();
    if (ChooseAnything()) return;
    const TestEditor::Point from = AnyPlace();
    if (Dice(4)) return window.Click(from);
    window.Press(from);
    window.Drag(AnyPlace());
    window.Release(AnyPlace());
  }

  CancelledDialogs desktop;

 private:
  std::mt19937 mDice{1};
};

TEST_F(HastyUser, MeetsNoHalfRestoredProject) {
  constexpr int kSteps = 400;
  const Player player(host);
  std::atomic<bool> done{false};
  std::thread project([&] {
    for (std::vector<uint8_t> state; !done;) {
      EXPECT_TRUE(plugin.HostSaveState(state));
      EXPECT_TRUE(plugin.HostLoadState(state.data(), state.size()));
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
  });
  for (int i = 0; i < kSteps; ++i) {
    DoAnything();
    window.Advance(Dice(60));
  }
  done = true;
  project.join();
}

}  // namespace
}  // namespace zarvine
