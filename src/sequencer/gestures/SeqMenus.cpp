#include "sequencer/gestures/SeqMenus.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "persistence/DataFolders.h"
#include "plugin/Metronome.h"
#include "plugin/Zarvine.h"
#include "sequencer/MidiSeqOverlay.h"
#include "sequencer/view/AudioFileMenu.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace {

// Steps of the grid: a bar, then from half notes to thirty-seconds.
const std::array<const char*, 6> kSteps{"1 bar",    "1/2 note",  "1/4 note",
                                        "1/8 note", "1/16 note", "1/32 note"};
constexpr int kBar = 0;
constexpr int kSixteenth = 4;
enum SnapKind { kStraight, kDotted, kTriplet };
enum SnapTag { kNoSnap = -1, kDottedTag = 15, kTripletTag, kMetronomeTag = 100, kPreCountTag };

float StepLength(int step, int kind) {  // beats
  const float straight = std::ldexp(4.0f, -step);
  return kind == kDotted ? straight * 1.5f : kind == kTriplet ? straight * 2 / 3 : straight;
}

bool ReadWholeNumber(const std::string& text, int& number) {
  const size_t first = text.find_first_not_of(" \t\r\n");
  if (first == std::string::npos) return false;
  const char* begin = text.c_str() + first;
  char* end = nullptr;
  const long value = std::strtol(begin, &end, 10);
  number = int(std::clamp(value, -1L, 100'000L));
  return end != begin && *end == 0;
}

}  // namespace

SeqMenus::SeqMenus(MidiSeqOverlay& view) : mView(view), mEdit(view.edit) {}

void SeqMenus::SetChoice(IPopupMenu& menu, Choose choose) {
  menu.SetFunction([choose = std::move(choose)](IPopupMenu& chosen) {
    if (const IPopupMenu::Item* item = chosen.ChosenItem()) choose(item->tag);
  });
}

// What is chosen is a step of its own, not part of the press that opened the menu.
void SeqMenus::Open(const IRECT& anchor, int columns) {
  mEdit.EndDrag();
  ShowPopupMenuForControl(mView, mMenu, anchor, columns);
}

void SeqMenus::ShowClearMenu() {
  using What = ArrangementEditor::ClearWhat;
  mMenu.Clear();
  mMenu.AddItem("Cancel");
  mMenu.AddItem("Clear Selected OSC", int(What::kSelectedOscillators));
  mMenu.AddItem("Clear All OSC", int(What::kAllOscillators));
  mMenu.AddItem("Clear MIDI Items", int(What::kMidiItems));
  mMenu.AddItem("Clear Audio Items", int(What::kAudioItems));
  SetChoice(mMenu, [this](int what) {
    if (what >= 0) mEdit.Clear(What(what));
  });
  Open(mView.Layout().clearButtonRect);
}

// ---- The grid of recorded notes

std::unique_ptr<IPopupMenu> SeqMenus::SnapLengths(int kind, const std::string& name) const {
  auto menu = std::make_unique<IPopupMenu>();
  for (int step = 1; step < int(kSteps.size()); ++step) {
    const std::string length = kSteps[size_t(step)];
    const bool isChosen =
        mEdit.snapKind == kind && std::fabs(mEdit.snapBeats - StepLength(step, kind)) < 1e-4f;
    menu->AddItem(length.substr(0, length.find(' ')) + name, step, IPopupMenu::CheckedIf(isChosen));
  }
  return menu;
}

void SeqMenus::SetSnap(int step, int kind) {
  mEdit.recorder.Tick();  // keys that were played before keep the old one
  mEdit.snapFollowsBar = step == kBar;
  mEdit.snapKind = kind;
  mEdit.snapBeats = step < 0 ? 0 : step == kBar ? mEdit.BarLengthBeats() : StepLength(step, kind);
  mEdit.TellWindow();
}

// An entry with a sub-menu can be chosen too: its usual length, or the other state.
void SeqMenus::ChooseSnap(int tag) {
  const auto toggle = [this](iplug::Relaxed<bool>& flag) {
    flag = !flag;
    mEdit.TellWindow();
  };
  switch (tag) {
    case kDottedTag:
      return SetSnap(kSixteenth, kDotted);
    case kTripletTag:
      return SetSnap(kSixteenth, kTriplet);
    case kMetronomeTag:
      return toggle(mEdit.plugin.metronome.enabled);
    case kPreCountTag:
      return toggle(mEdit.plugin.metronome.preCountEnabled);
    default:
      SetSnap(tag, kStraight);
  }
}

void SeqMenus::ShowSnapMenu() {
  mMenu.Clear();
  const auto isStraight = [this](int step) {
    if (mEdit.snapKind != kStraight) return false;
    if (step == kBar || mEdit.snapFollowsBar) return step == kBar && mEdit.snapFollowsBar;
    return std::fabs(mEdit.snapBeats - StepLength(step, kStraight)) < 1e-4f;
  };
  for (int step = 0; step < int(kSteps.size()); ++step) {
    mMenu.AddItem(kSteps[size_t(step)], step, IPopupMenu::CheckedIf(isStraight(step)));
  }
  const auto addKind = [this](int tag, const std::string& text, int kind, const std::string& name) {
    auto lengths = SnapLengths(kind, name);
    SetChoice(*lengths, [this, kind](int step) { SetSnap(step, kind); });
    mMenu.AddSubMenu(text, std::move(lengths), tag, IPopupMenu::CheckedIf(mEdit.snapKind == kind));
  };
  addKind(kDottedTag, "Dotted", kDotted, " dotted");
  addKind(kTripletTag, "Triplet", kTriplet, " triplet");
  const bool hasNone = !mEdit.snapFollowsBar && mEdit.snapBeats <= 0;
  mMenu.AddItem("No snap", kNoSnap, IPopupMenu::CheckedIf(hasNone));
  mMenu.AddSeparator();
  const auto addSwitch = [this](int tag, const std::string& text, iplug::Relaxed<bool>& flag) {
    auto states = std::make_unique<IPopupMenu>();
    states->AddItem("On", 1, IPopupMenu::CheckedIf(flag));
    states->AddItem("Off", 0, IPopupMenu::CheckedIf(!flag));
    SetChoice(*states, [this, &flag](int on) {
      flag = on == 1;
      mEdit.TellWindow();
    });
    mMenu.AddSubMenu(text, std::move(states), tag);
  };
  addSwitch(kMetronomeTag, "Metronome", mEdit.plugin.metronome.enabled);
  addSwitch(kPreCountTag, "Pre-Count", mEdit.plugin.metronome.preCountEnabled);
  SetChoice(mMenu, [this](int tag) { ChooseSnap(tag); });
  Open(mView.Layout().recButtonRect);
}

// ---- Lanes

void SeqMenus::ShowLaneTargetMenu(int track, int lane, const IRECT& button) {
  const AutomationLane* edited = mEdit.ActiveLane();
  if (!edited) return;
  mMenu.Clear();
  const std::vector<int> targets = mEdit.LaneTargets(track);
  for (int i = 0; i < int(targets.size()); ++i) {
    const int target = targets[size_t(i)];
    mMenu.AddItem(mEdit.AutomationTargetName(target), i,
                  IPopupMenu::CheckedIf(edited->target == target));
  }
  SetChoice(mMenu, [=, this](int i) { mEdit.SetLaneTarget(track, lane, targets[size_t(i)]); });
  Open(button);
}

void SeqMenus::ShowAudioLaneMenu(int track, float beat, float x, float y) {
  const auto place = [=, this](const std::string& path) {
    mEdit.PlaceAudioClip(track, beat, path);
  };
  const auto import = [=, this] {
    constexpr const char* kFiles = "wav aif aiff mp3 flac m4a ogg caf";
    mView.GetUI()->PromptForFile("", "", FilePrompt::Open, kFiles,
                                 [=, this](const std::string& path) {
                                   if (!path.empty()) mEdit.ImportSampleFile(track, beat, path);
                                 });
  };
  const std::string renders = GetUserDataFolder() + "/Render";
  FillAudioFileMenu(mMenu, mEdit.plugin.sampleFolders, renders, place, import);
  Open(IRECT{x, y, x, y}.Grow(2));
}

// ---- Files

void SeqMenus::ShowRenderMenu() {
  constexpr int kMidi = -1;
  mMenu.Clear();
  mMenu.AddItem("Render to Track", int(RenderKind::kToTrack));
  mMenu.AddItem("Render to File", int(RenderKind::kToFile));
  mMenu.AddItem("AV Render to File", int(RenderKind::kVideoToFile));
  mMenu.AddItem("Export MIDI", kMidi);
  SetChoice(mMenu, [this](int kind) {
    kind == kMidi ? mView.ExportMidiFile() : mView.ChooseRender(RenderKind(kind));
  });
  Open(mView.Layout().renderButtonRect);
}

void SeqMenus::ShowImportRowMenu(int row, const IRECT& button) {
  mView.importDialog.FillRowMenu(mMenu, row);
  Open(button);
}

void SeqMenus::ShowImportSlotMenu(int slot, const IRECT& button) {
  mView.importDialog.FillSlotMenu(mMenu, slot);
  constexpr int kLongestColumn = 11;  // one row is for none of the tracks
  Open(button, mMenu.Count() > kLongestColumn ? 2 : 1);
}

// ---- Regions and texts

void SeqMenus::ShowRegionMenu(int region, float x) {
  enum { kEditText, kRemove };
  mMenu.Clear();
  mMenu.AddItem("Edit Text", kEditText);
  mMenu.AddItem("Remove", kRemove);
  SetChoice(mMenu, [=, this](int tag) {
    tag == kRemove ? mEdit.transport.RemoveRegion(region) : EditRegionText(region);
  });
  const SeqLayout& layout = mView.Layout();
  const float top = layout.rulerRect.T;
  Open({x - 2, top, x + 2, top + layout.ScaleUI(30)});
}

void SeqMenus::EditText(const IRECT& r, const std::string& text, int length) {
  mView.mTextEntryLength = length;
  mView.GetUI()->CreateTextEntry(&mView, {.size = mView.Layout().ScaleUIAtLeast(14, 8)}, r, text);
}

void SeqMenus::TakeText(const std::string& text) {
  if (const auto take = std::exchange(mTakeText, nullptr)) take(text);
}

void SeqMenus::EditRegionText(int region) {
  if (region < 0 || region >= int(mEdit.regions.size())) return;
  constexpr int kLongestName = 32;
  const SeqRegion& edited = mEdit.regions[size_t(region)];
  const SeqLayout& layout = mView.Layout();
  const float left = std::max(layout.BeatToX(edited.start), layout.TimelineLeft());
  const float width = std::max(layout.BeatToX(edited.end) - left, layout.ScaleUI(60));
  const float top = layout.rulerRect.T;
  mTakeText = [=, this](const std::string& name) { mEdit.transport.RenameRegion(region, name); };
  EditText({left, top, std::min(left + width, layout.TimelineRight()), top + layout.ScaleUI(30)},
           edited.name, kLongestName);
}

void SeqMenus::EditLength() {
  constexpr int kDigits = 8;
  const int bars = int(std::ceil(mEdit.lengthBeats / mEdit.BarLengthBeats() - 1e-5f));
  mTakeText = [this](const std::string& text) {
    int wanted = 0;
    if (ReadWholeNumber(text, wanted)) mEdit.SetLengthBars(wanted);
  };
  EditText(mView.Layout().lengthButtonRect, std::to_string(bars), kDigits);
}

}  // namespace zarvine
