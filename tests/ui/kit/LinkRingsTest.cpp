// Every ring that a knob's links draw is the one that the pointer turns.
#include <gtest/gtest.h>

#include <optional>

#include "engine/fx/PedalBoard.h"
#include "persistence/PanelState.h"
#include "plugin/ModLinks.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/kit/SourceColours.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/modulation/MacroOverlay.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

using Point = TestEditor::Point;

constexpr int kSources[] = {kSourcePitchBend, kSourceModWheel, kSourceVelocity};
// Other knobs have links of their own: lines lead from a ring's source to all that it moves.
constexpr int kOthers[] = {kSourceAftertouch, kSourceKeytrack, kSourceBreath};
// All links start at this depth, so a ring that moved the wrong link shows as a depth that is no
// longer 0.3.
constexpr double kDepth = 0.3;

// Each test brings a page of the editor into view and lets TurnAll go through the knobs that it
// shows. For each knob the links are swapped for three of known colours, the dots are looked up in
// the window's pixels, and TurnRing drags each ring and checks the depths. Finding rings by their
// pixels and not by the editor's own layout is the point: what is seen must be what the pointer
// gets.
class LinkRings : public testing::Test {
 protected:
  LinkRings() {
    synth.RecordCompoundEdit([this] {  // thousands of steps would take long
      for (const ModMultiplierKnob* companion : synth.editor->multiplierKnobs) {
        Link(companion->LinkedParam(), kOthers, kDepth);
      }
    });
  }
  // TurnAll passes a depth of 0 to clear a knob's links.
  void Link(int param, const int (&sources)[3], double depth) {
    for (const int source : sources) SetLinkDepth(synth, source, param, depth);
  }

  // The dot in the middle of a ring: the first place that has its colour all over.
  std::optional<Point> FindDot(const IRECT& area, const IRECT& except, int source) const {
    // Scans row by row for a square of 3 by 3 pixels that all come within 40 of the source's
    // colour in each channel, and returns its middle. Thin lines of the same colour don't fill
    // such a square. Places in the excepted area are skipped; without a match the result is empty.
    const IColor colour = ModSourceColour(source);
    const TestImage image = window.Pixels();
    const auto isOfDot = [&](uint32_t pixel) {
      constexpr int kNear = 40;  // the circle's edge is soft
      return std::abs(int(pixel >> 16 & 255) - colour.R) < kNear &&
             std::abs(int(pixel >> 8 & 255) - colour.G) < kNear &&
             std::abs(int(pixel & 255) - colour.B) < kNear;
    };
    constexpr int kSide = 3;
    // The limits keep the whole square inside the image, even where the area reaches beyond the
    // window.
    for (int y = std::max(int(area.T), 0); y < std::min(int(area.B), image.height - kSide); ++y) {
      for (int x = std::max(int(area.L), 0); x < std::min(int(area.R), image.width - kSide); ++x) {
        if (except.Contains(float(x), float(y))) continue;
        bool full = true;
        for (int i = 0; full && i < kSide * kSide; ++i) {
          full = isOfDot(image.At(x + i % kSide, y + i / kSide));
        }
        if (full) return Point{float(x) + kSide / 2.0f, float(y) + kSide / 2.0f};
      }
    }
    return std::nullopt;
  }

  // All knobs whose rings the window shows, of one oscillator or (-1) of all that it shares with
  // others. Their number.
  int TurnAll(int oscillator) {
    // Counts the knobs whose closed rings were found. Hidden or partly covered ones are skipped
    // without a failure, so the tests have to check the number that is returned.
    int turned = 0;
    for (const ModMultiplierKnob* companion : synth.editor->multiplierKnobs) {
      const int param = companion->LinkedParam(), section = GetParamSectionId(param);
      const bool isBeside = !companion->target || companion->target->IsArpGrid();
      if (!isBeside || !companion->IsShown()) continue;
      // A negative section belongs to no oscillator and counts as -1; the others are grouped by
      // kBlockSections, so the division gives the oscillator.
      if ((section < 0 ? -1 : section / kBlockSections) != oscillator) continue;
      const IRECT& place = companion->mRECT;
      // Both corners of a strip 26 to each side must be visible, or a dot could be cut off by the
      // edge of the scrolled page.
      const IRECT around{place.L - 26, place.T, place.L + 26, place.B};
      const IRECT part = companion->VisiblePart();
      if (!part.Contains(around.L, around.T) || !part.Contains(around.R, around.B)) continue;
      SCOPED_TRACE(synth.GetParam(param)->Name());
      // Only this knob gets the three sources under test, so their colours aren't mixed with the
      // lines of other knobs. The links are put back at the end for the knobs that follow.
      Link(param, kOthers, 0);
      Link(param, kSources, kDepth);
      // The pointer waits in the corner long enough for an open list to close, so that the search
      // meets the rings in their closed state.
      window.Move({1, 1});
      window.Advance(340);
      const std::optional<Point> closed = FindDot(around, {}, kSources[0]);
      // An ASSERT can't stand here, as it returns without a value and this function has to return
      // a number.
      EXPECT_TRUE(closed);
      if (closed) {
        // Resting beside the dot opens the list, in which each source's ring is then looked for.
        window.Move({closed->x + 8, closed->y});
        window.Advance(340);
        for (const int source : kSources) TurnRing(*companion, source);
        ++turned;
      }
      Link(param, kSources, 0);
      Link(param, kOthers, kDepth);
    }
    return turned;
  }

  void TurnRing(const ModMultiplierKnob& companion, int source) {
    const int param = companion.LinkedParam();
    const IRECT& place = companion.mRECT;
    // Stays empty when no visible knob has this parameter; otherwise the search leaves the knob's
    // own dial out, as the source's colour appears there too.
    IRECT dial;  // where the line ends
    for (const ModulatableKnob* knob : synth.editor->modulatableKnobs) {
      if (knob->GetParamIdx() == param && !knob->IsHidden()) dial = knob->LinkArea();
    }
    // The search reaches 130 to both sides because the list opens to the left where the right has
    // no room.
    const std::optional<Point> ring =
        FindDot({place.L - 130, place.T, place.L + 130, place.B}, dial, source);
    // A ring that isn't found ends only this call; TurnAll goes on with the next source and still
    // counts the knob.
    ASSERT_TRUE(ring) << ModSourceName(source);
    // 8 beside the middle of the dot, so that the press lands on the ring around it.
    const Point at{ring->x + 8, ring->y};
    const size_t before = GetAllLinks(synth).size();
    window.Move(at);
    window.Press(at);
    // Dragging up by 96 adds 0.2, which takes the depth from 0.3 to 0.5.
    window.Drag({at.x, at.y - 96});
    window.Release({at.x, at.y - 96});
    window.Move(at);
    window.Advance(20);
    EXPECT_NEAR(GetLinkDepth(synth, source, param), kDepth + 0.2, 1e-6) << ModSourceName(source);
    // The turn must neither add nor drop a link, and the links of all other parameters must keep
    // their depth.
    EXPECT_EQ(GetAllLinks(synth).size(), before);
    for (const ModLink& link : GetAllLinks(synth)) {
      if (link.param == param) continue;
      EXPECT_NEAR(link.depth, kDepth, 1e-9) << synth.GetParam(link.param)->Name();
    }
    // Back to the common depth, so that the next ring starts from 0.3 as well.
    SetLinkDepth(synth, source, param, kDepth);
  }

  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window{synth};
};

TEST_F(LinkRings, OfTheTopBarAndABlock) {
  window.Graphics().Resize(1200, 1900, 1);
  window.Advance(300);
  // The exact number shows that no knob was skipped; for the block a lower bound leaves room for
  // changes to its layout.
  EXPECT_EQ(TurnAll(-1), 2 + kMacros);
  EXPECT_GE(TurnAll(0), 40);
}

TEST_F(LinkRings, OfTheVocoderPage) {
  window.Graphics().Resize(1200, 1900, 1);
  synth.editor->ShowSectionPage(0, Editor::SectionPage::kVocoder, true);
  window.Advance(300);
  EXPECT_GE(TurnAll(0), 35);
}

TEST_F(LinkRings, OfTheLastBlock) {  // where lists have no room at their right
  window.Graphics().Resize(1200, 1900, 1);
  window.Advance(300);
  synth.editor->scrollControl->ScrollToOscillator(7);
  synth.editor->ShowSectionPage(7, Editor::SectionPage::kFx, true);
  // Scrolling and changing the page take time, and knobs that aren't fully in view by then would
  // not be counted.
  window.Advance(2000);
  EXPECT_GE(TurnAll(7), 35);
}

TEST_F(LinkRings, OfThePedals) {
  window.Graphics().Resize(2000, 1100, 1);
  FxChainStages stages;
  // Pairs of neighbouring types, (0, 1), (2, 3) and so on, bring every pedal onto the board once.
  // This needs an even number of types.
  for (int type = 0; type < kPedalTypes; type += 2) stages.push_back({type, type + 1});
  synth.ArrangePedals(stages);
  synth.editor->ToggleFxBoard();
  window.Advance(1500);
  EXPECT_GE(TurnAll(-1), 50);
}

TEST_F(LinkRings, OfTheMacroPanel) {
  // Without the top panel its knobs drop out of the count, which is therefore kMacros and not 2 +
  // kMacros as in the first test.
  synth.settings.hideTopPanel = 1;
  window.Graphics().Resize(1740, 1154, 1);
  synth.editor->ShowPanel(synth.editor->macroOverlay, true);
  window.Advance(300);
  EXPECT_EQ(TurnAll(-1), kMacros);
}

}  // namespace
}  // namespace zarvine
