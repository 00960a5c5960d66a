#include "sequencer/view/SeqLayout.h"

#include "songedit/EditedArrangement.h"

namespace zarvine {
namespace {

class SeqLayoutTest : public EditedArrangement {
 protected:
  void Lay(float width = 1740, float height = 900) {
    at.RebuildHitTargets({0, 0, width, height}, feedback);
  }
  int Hint(float x, float y) const { return HitTestElement(at, edit, feedback, x, y); }
  int Hint(const IRECT& r) const { return Hint(r.CentreX(), r.CentreY()); }

  SeqFeedback feedback;
  SeqLayout at{edit};
};

TEST_F(SeqLayoutTest, NoButtonsOfTheBarsOverlapAtAnyWidth) {
  for (float width = 400; width <= 1800; width += 1) {
    Lay(width);
    const IRECT* const buttons[] = {
        &at.titleRect,        &at.mirrorButtonRect, &at.stepButtonRect,   &at.recButtonRect,
        &at.clearButtonRect,  &at.lengthButtonRect, &at.playButtonRect,   &at.doneButtonRect,
        &at.selectButtonRect, &at.eraseButtonRect,  &at.copyButtonRect,   &at.pasteButtonRect,
        &at.joinButtonRect,   &at.importButtonRect, &at.renderButtonRect, &at.contentRect};
    for (const IRECT* a : buttons) {
      ASSERT_FALSE(a->IsEmpty()) << width;
      for (const IRECT* b : buttons) ASSERT_TRUE(a == b || !a->Intersects(*b)) << width;
    }
  }
}

TEST_F(SeqLayoutTest, FindsEachBeatWhereItIsDrawn) {
  Add(0, 4, 8, {{1, 1, 60}});
  for (const bool notes : {false, true}) {
    if (notes) edit.OpenNoteEditor(0, 0);
    Lay();
    for (const float zoom : {1.0f, 3.7f, 128.0f}) {
      at.ZoomAroundX(zoom, 900);
      for (const float beat : {0.0f, 1.3f, 7.9f}) {
        EXPECT_NEAR(at.XToBeat(at.BeatToX(beat)), beat, 1e-4f);
      }
    }
    const float under = at.XToBeat(700);
    at.ZoomAroundX(100, 700);
    EXPECT_NEAR(at.XToBeat(700), under, 1e-4f);
  }
}

TEST_F(SeqLayoutTest, ShowsLinkedTracksTogether) {
  edit.tracks[1].linkGroup = edit.tracks[4].linkGroup = 3;
  Lay();
  EXPECT_EQ(at.DisplayTrackOrder(), (std::vector{0, 1, 4, 2, 3, 5, 6, 7, 8, 9}));
  EXPECT_TRUE(at.IsLastOfLinkGroup(4));
  ASSERT_EQ(at.linkFooterTargets.size(), 1u);
  EXPECT_EQ(Hint(at.linkFooterTargets[0].rect), 52029);
  for (int track : at.DisplayTrackOrder()) {
    EXPECT_EQ(at.TrackAtY(at.TrackTop(track)), track);
    EXPECT_EQ(at.TrackAtY(at.TrackTop(track) + at.TrackHeight(track) - 0.01f), track);
  }
  EXPECT_EQ(at.TrackAtY(at.AudioHeaderTop() + 1), SeqGeometry::kAudioHeader);
  EXPECT_EQ(at.TrackAtY(at.TracksBottom() + 1), -1);
}

TEST_F(SeqLayoutTest, FitsTheTracksUntilTheUserZooms) {
  Lay(1740, 1100);
  at.FitTracksToHeight();
  EXPECT_EQ(at.scrollYMax, 0);
  EXPECT_GT(edit.zoom.laneZoom, 1);
  const float y = at.TrackTop(5);
  at.SetLaneZoom(4, y);
  EXPECT_NEAR(at.TrackTop(5), y, 0.01f);
  at.FitTracksToHeight();
  EXPECT_EQ(edit.zoom.laneZoom, 4);
}

TEST_F(SeqLayoutTest, CurvesCanBeBentWhereThereIsRoom) {
  edit.tracks[0].lanesShown = true;
  edit.tracks[0].lanes = {
      {kPitchBendTarget,
       "",
       {{0, 0.2f}, {4, 0.8f}, {4.05f, 0.3f}, {8, 0, 0, CurveType::Instant}, {12, 1}},
       false}};
  Lay();
  EXPECT_EQ(at.pointTargets.size(), 5u);
  ASSERT_EQ(at.curveHandleTargets.size(), 2u);
  EXPECT_EQ(at.curveHandleTargets[1].point, 2);
  const CurveHandleTarget& handle = at.curveHandleTargets[0];
  EXPECT_EQ(Hint(handle.x, handle.y), 52047);
  EXPECT_EQ(Hint(at.BeatToX(12), at.LaneValueToY(at.LaneRect(0, 0), 1)), 52046);
}

TEST_F(SeqLayoutTest, ExplainsWhatIsThere) {
  Add(0, 0, 4, {{1, 1, 60}});
  edit.activeItem = -1;
  Lay();
  const auto row = [&](int track, float x) {
    return Hint(x, at.TrackTop(track) + at.TrackBaseHeight() / 2);
  };
  EXPECT_EQ(Hint(-1, 5), -1);
  EXPECT_EQ(Hint(at.doneButtonRect), 52000);
  EXPECT_EQ(Hint(at.joinButtonRect), 52076);  // there is nothing to join
  EXPECT_EQ(Hint(at.renderButtonRect), 52015);
  EXPECT_EQ(row(0, at.BeatToX(2)), 52060);
  EXPECT_EQ(row(0, at.BeatToX(6)), 52063);
  EXPECT_EQ(row(2, at.contentRect.L + 30), 52036);
  EXPECT_EQ(row(8, at.BeatToX(6)), 52037);
  EXPECT_EQ(Hint(at.BeatToX(0), at.rulerRect.T + 5), 52070);
  EXPECT_EQ(Hint(at.BeatToX(6), at.rulerRect.B - 5), 52072);

  edit.OpenNoteEditor(0, 0);
  Lay();
  at.ScrollToNotes();
  Lay();
  ASSERT_EQ(at.noteTargets.size(), 1u);
  const SeqNoteTarget note = at.noteTargets[0];
  EXPECT_EQ(Hint(note.body.L + 2, note.body.CentreY()), 52066);
  EXPECT_EQ(Hint(note.edge), 52067);
  EXPECT_EQ(Hint(note.body.R + 9, note.body.CentreY()), 52068);
  EXPECT_EQ(Hint(at.contentRect.L + 9, note.body.CentreY()), 52069);
  EXPECT_EQ(Hint(at.doneButtonRect), 52001);
}

TEST_F(SeqLayoutTest, KeepsTheToolsOfAClipApartAndInView) {
  SeqItem clip;
  clip.linkId = 7;
  clip.filePath = "a.wav";
  edit.tracks[kMicTrack].items = {clip};
  edit.activeTrack = kMicTrack;
  edit.activeItem = 0;
  edit.cursorBeat = 8;
  for (const float width : {460.0f, 1740.0f}) {
    for (const float length : {0.2f, 3.0f, 16.0f}) {
      for (const bool left : {false, true}) {
        edit.tracks[kMicTrack].items[0].length = length;
        feedback.hoverLeftEdge = left;
        edit.zoom.scrollY = 1e6f;
        Lay(width, 700);
        const IRECT* const tools[] = {&at.lengthHandleRect,  &at.stretchHandleRect,
                                      &at.slideButtonRect,   &at.resampleButtonRect,
                                      &at.reverseButtonRect, &at.deleteButtonRect};
        for (const IRECT* tool : tools) {
          EXPECT_FALSE(tool->IsEmpty());
          EXPECT_GE(tool->L, at.TimelineLeft() - 0.01f);
          EXPECT_LE(tool->R, at.TimelineRight() + 0.01f);
        }
        EXPECT_FALSE(at.reverseButtonRect.Intersects(at.deleteButtonRect));
        EXPECT_FALSE(at.splitButtonRect.Intersects(at.reverseButtonRect));
      }
    }
  }
}

}  // namespace
}  // namespace zarvine
