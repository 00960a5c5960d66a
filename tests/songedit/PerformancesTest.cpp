// Whatever is played while something records is heard again when the song plays from there.
#include <array>
#include <cmath>
#include <random>
#include <vector>

#include "persistence/PanelState.h"
#include "plugin/HeldKeys.h"
#include "plugin/Metronome.h"
#include "songedit/EditedArrangement.h"

namespace zarvine {
namespace {

constexpr int kBeat = 24'000;  // frames at 120 BPM
constexpr int kMoment = 240;   // frames: recorded notes are at least 0.01 beats long
constexpr int kTracks = 3;

using Notes = std::array<KeySet, kTracks>;  // that sound

class PerformancesTest : public EditedArrangement, public testing::WithParamInterface<unsigned> {
 protected:
  PerformancesTest() {
    synth.metronome.enabled = synth.metronome.preCountEnabled = false;
    edit.snapBeats = 0;
    edit.SetVisible(true);
    for (int o = 0; o < kTracks; ++o) {
      synth.PasteParam(ParamIndex::Block(o, kSlotOscOn), 1);
      synth.PasteParam(ParamIndex::Block(o, kSlotLegato), Chance(0.4));
    }
    if (Chance(0.3)) synth.RestoreChord({0, 4, 7}, true);
    synth.SetOneKeyFlip(Chance(0.5));
    synth.SetHold(Chance(0.3));
  }

  bool Chance(double share) { return std::uniform_real_distribution<>()(mRandom) < share; }
  int Pick(int from, int to) { return std::uniform_int_distribution<>(from, to)(mRandom); }

  std::vector<Notes> Listen(double beats) {
    std::vector<Notes> heard;
    for (int i = 0; i < int(beats * kBeat / kMoment); ++i) {
      host.Render(kMoment);
      if (i % 4 == 0) edit.Idle();
      Notes& now = heard.emplace_back();
      for (int o = 0; o < kTracks; ++o) {
        for (int note = 0; note < kKeys; ++note) {
          now[size_t(o)][size_t(note)] = synth.heldKeys.IsSounding(o, note) ||
                                         synth.heldKeys.HeldFor(HeldKeys::kArrangement, o)[note];
        }
      }
    }
    return heard;
  }

  void PlayKeys(int beats) {
    int key = Pick(40, 70);
    for (int at = Pick(0, kBeat / 2); at < beats * kBeat; at += Pick(kBeat / 6, kBeat)) {
      host.Note(key, Pick(30, 127), at, Pick(kBeat / 8, kBeat));
      key += Pick(1, 5);
    }
  }

 private:
  std::mt19937 mRandom{GetParam()};
};

TEST_P(PerformancesTest, ComeBackAsTheyWere) {
  constexpr int kBeats = 6, kSlack = 2;
  enum { kOneTrack, kGlobal, kClip, kArmed, kSelections };
  const int selection = Pick(0, kSelections - 1);
  if (selection == kArmed) {
    edit.ToggleArm(Pick(0, kTracks - 1));
  } else {
    const int tracks[] = {Pick(0, kTracks - 1), kGlobalTrack, kMicTrack};
    edit.SelectTrack(tracks[selection], false, false);
    edit.recorder.PressRecord();
  }
  PlayKeys(kBeats);
  std::vector<Notes> played = Listen(3);
  if (selection == kArmed && Chance(0.5)) edit.SetVisible(false);
  for (const Notes& notes : Listen(kBeats - 3)) played.push_back(notes);
  edit.transport.StopPlayback();
  synth.panels.trackRecordArm.fill(false);
  synth.SetHold(false);
  host.Render(kBeat);

  edit.transport.SeekTo(0);
  edit.transport.StartPlayback();
  const std::vector<Notes> again = Listen(kBeats);
  ASSERT_EQ(again.size(), played.size());
  // Each note that sounds in one of them sounds in the other then or a moment before or after.
  const auto expectAll = [&](const std::vector<Notes>& of, const std::vector<Notes>& in) {
    for (size_t i = kSlack; i + kSlack < of.size(); ++i) {
      for (size_t o = 0; o < kTracks; ++o) {
        KeySet around;
        for (size_t k = i - kSlack; k <= i + kSlack; ++k) around |= in[k][o];
        ASSERT_TRUE((of[i][o] & ~around).none()) << "oscillator " << o << ", moment " << i;
      }
    }
  };
  expectAll(played, again);
  expectAll(again, played);
}

INSTANTIATE_TEST_SUITE_P(Random, PerformancesTest, testing::Range(0u, 24u));

}  // namespace
}  // namespace zarvine
