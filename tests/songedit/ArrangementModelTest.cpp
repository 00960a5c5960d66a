// A small model of an arrangement goes through the same edits. Positions are eighths of a beat.
#include <map>
#include <random>
#include <set>

#include "songedit/EditedArrangement.h"

namespace zarvine {
namespace {

constexpr int kBeat = 8, kLength = 16 * kBeat, kUsedTracks = 4;

using Note = std::array<int, 3>;  // start, length, pitch
struct Part {
  int start, length;
  std::multiset<Note> notes;
  auto operator<=>(const Part&) const = default;
};
using Tracks = std::array<std::vector<Part>, kUsedTracks>;

std::multiset<Part> Sorted(const std::vector<Part>& parts) { return {parts.begin(), parts.end()}; }

class ArrangementModel : public EditedArrangement {
 protected:
  int Dice(int sides) { return int(mDice() % unsigned(sides)); }
  static int Eighths(float beats) { return int(std::lround(beats * kBeat)); }
  static float Beats(int eighths) { return float(eighths) / kBeat; }

  Tracks Edited() const {
    Tracks now;
    for (size_t t = 0; t < kUsedTracks; ++t) {
      for (const SeqItem& item : synth.project.tracks[t].items) {
        Part& part = now[t].emplace_back(Part{Eighths(item.start), Eighths(item.length), {}});
        for (const SeqNote& note : item.notes) {
          part.notes.insert({Eighths(note.start), Eighths(note.length), note.pitch});
        }
      }
    }
    return now;
  }

  // One edit of both, at random. The model's parts lie in the same order as the items.
  void Make() {
    const int track = Dice(kUsedTracks), at = Dice(15) * kBeat;
    std::vector<Part>& parts = model[size_t(track)];
    if (parts.empty() || Dice(4) == 0) {
      edit.PlaceMidiItem(track, Beats(at));
      parts.push_back({at, kBeat, {}});
      return;
    }
    const int index = Dice(int(parts.size()));
    Part& part = parts[size_t(index)];
    Select({{track, index}});
    switch (Dice(9)) {
      case 0:
      case 1: {
        const Note note{Dice(part.length), 1, 40 + Dice(40)};
        ASSERT_TRUE(edit.OpenNoteEditor(track, index));
        edit.ActiveItem()->notes.push_back({Beats(note[0]), Beats(note[1]), note[2]});
        edit.FinishNoteEdit();
        edit.CloseNoteEditor();
        part.notes.insert(note);
        return;
      }
      case 2: {
        const int wanted = Dice(2 * kLength) - kLength;
        edit.BeginDrag();
        ItemDrag(edit, {track, index}, true).Move(edit, Beats(wanted));
        edit.Edited();
        edit.EndDrag();
        part.start = std::clamp(part.start + wanted, 0, kLength - part.length);
        return;
      }
      case 3: {
        const int to = Dice(kUsedTracks);
        if (to == track) return;
        edit.MoveDraggedItemsToTrack(ItemDrag(edit, {track, index}, true), track, to);
        std::vector<Part>& target = model[size_t(to)];
        const auto place = std::find_if(target.begin(), target.end(), [&](const Part& other) {
          return other.start >= part.start;
        });
        target.insert(place, part);
        parts.erase(parts.begin() + index);
        return;
      }
      case 4: {
        const int grown = Dice(8 * kBeat) - 2 * kBeat;
        edit.BeginDrag();
        ItemDrag(edit, {track, index}, false)
            .MoveEdge(edit, Beats(grown), ItemDrag::Edge::kRight, ItemDrag::Resize::kLength, 1);
        edit.Edited();
        edit.EndDrag();
        part.length =
            std::clamp(part.length + grown, std::min(part.length, kBeat), kLength - part.start);
        return;
      }
      case 5: {
        const int cut = Dice(part.length);
        edit.cursorBeat = Beats(part.start + cut);
        edit.SplitAtCursor();
        if (cut == 0) return;
        Part left{part.start, cut, {}}, right{part.start + cut, part.length - cut, {}};
        for (const auto& [start, length, pitch] : part.notes) {
          if (start < cut) left.notes.insert({start, std::min(length, cut - start), pitch});
          const int rest = std::min(length, start + length - cut);
          if (rest > 0) right.notes.insert({std::max(start - cut, 0), rest, pitch});
        }
        part = left;
        parts.insert(parts.begin() + index + 1, right);
        return;
      }
      case 6: {
        edit.clipboard.CopySelection();
        edit.cursorBeat = Beats(at);
        edit.clipboard.PasteSelection();
        if (at + part.length > kLength) return;
        Part copy = part;
        copy.start = at;
        parts.push_back(copy);
        return;
      }
      case 7:
        edit.DeleteSelection({0, 512});
        parts.erase(parts.begin() + index);
        return;
      default:
        edit.MirrorItems();
        std::multiset<Note> mirrored;
        for (const auto& [start, length, pitch] : part.notes) {
          const int heard = std::min(length, part.length - start);
          mirrored.insert(start < part.length ? Note{part.length - start - heard, heard, pitch}
                                              : Note{start, length, pitch});
        }
        part.notes = mirrored;
    }
  }

  Tracks model;

 private:
  std::mt19937 mDice{11};
};

TEST_F(ArrangementModel, SaysTheSameAfterThousandsOfEditsAndUndos) {
  std::vector<Tracks> undo, redo;
  const auto expectSame = [&](const std::string& what) {
    const Tracks now = Edited();
    for (size_t t = 0; t < kUsedTracks; ++t) {
      ASSERT_TRUE(Sorted(now[t]) == Sorted(model[t])) << what << ", track " << t;
    }
  };
  for (int i = 0; i < 5000 && !HasFatalFailure(); ++i) {
    const std::string step = "step " + std::to_string(i);
    if (Dice(5) == 0 && !undo.empty()) {
      for (int n = 1 + Dice(4); n > 0 && !undo.empty(); --n) {
        ASSERT_TRUE(synth.history.Undo());
        edit.ReloadFromProject(true);
        redo.push_back(std::exchange(model, undo.back()));
        undo.pop_back();
        expectSame("undone, " + step);
      }
      for (int n = Dice(4); n > 0 && !redo.empty(); --n) {
        ASSERT_TRUE(synth.history.Redo());
        edit.ReloadFromProject(true);
        undo.push_back(std::exchange(model, redo.back()));
        redo.pop_back();
        expectSame("redone, " + step);
      }
      continue;
    }
    const Tracks before = model;
    const size_t steps = synth.history.UndoStack().size();
    Make();
    expectSame(step);
    const bool isFull = steps == History::kMostSteps;
    if (model != before) {
      undo.push_back(before);
      if (isFull && undo.size() > History::kMostSteps) undo.erase(undo.begin());
      redo.clear();
    }
    if (isFull) continue;
    ASSERT_EQ(synth.history.UndoStack().size(), undo.size()) << step;
  }
}

// The first two tracks are linked: what lies on them is one item for each place, whichever of its
// copies is taken. All are a beat long, and known by their note.
TEST_F(EditedArrangement, LinkedItemsStayOneItem) {
  using Rows = std::array<std::map<int, int>, 3>;  // pitch by beat; the first row is both tracks
  constexpr int kTracks = 4;
  const auto rowOf = [](int track) { return size_t(std::max(track - 1, 0)); };
  std::mt19937 random(3);
  const auto dice = [&](int sides) { return int(random() % unsigned(sides)); };
  const auto shown = [&] {
    std::array<std::multimap<int, int>, kTracks> tracks;
    for (size_t t = 0; t < kTracks; ++t) {
      for (const SeqItem& item : synth.project.tracks[t].items) {
        tracks[t].emplace(int(item.start), item.notes.empty() ? 0 : item.notes[0].pitch);
      }
    }
    return tracks;
  };
  const auto indexOf = [&](int track, int beat) {
    const auto& items = Items(track);
    const auto isThere = [&](const SeqItem& item) { return int(item.start) == beat; };
    return int(std::find_if(items.begin(), items.end(), isThere) - items.begin());
  };

  edit.selectedTrackMask = 0b11;
  edit.links.LinkSelectedTracks();
  Rows rows;
  std::vector<Rows> undo, redo;
  const auto remember = [&](const Rows& before) {
    undo.push_back(before);
    if (undo.size() > History::kMostSteps) undo.erase(undo.begin());
    redo.clear();
  };
  synth.history.Reset();
  for (int step = 0; step < 3000; ++step) {
    const int track = dice(kTracks), to = dice(kTracks), beat = dice(16), target = dice(16);
    std::map<int, int>&from = rows[rowOf(track)], &other = rows[rowOf(to)];
    const Rows before = rows;
    const int what = dice(10);
    if (what == 0) {
      const auto turn = [&](std::vector<Rows>& back, std::vector<Rows>& forth, bool done) {
        ASSERT_EQ(done, !back.empty());
        edit.ShowRestoredProject();
        if (!done) return;
        forth.push_back(std::exchange(rows, back.back()));
        back.pop_back();
      };
      dice(2) ? turn(undo, redo, synth.history.Undo()) : turn(redo, undo, synth.history.Redo());
    } else if (what == 1) {
      edit.ReloadFromProject();  // as if it was closed
    } else if (!from.contains(beat)) {
      edit.PlaceMidiItem(track, float(beat));
      ASSERT_TRUE(edit.OpenNoteEditor(edit.activeTrack, edit.activeItem));
      edit.ActiveItem()->notes.push_back({0, 1, 1 + dice(127)});
      edit.FinishNoteEdit();
      remember(before);
      from[beat] = 0;
      remember(rows);
      from[beat] = edit.ActiveItem()->notes[0].pitch;
      edit.CloseNoteEditor();
    } else {
      Select({{track, indexOf(track, beat)}});
      const int pitch = from[beat];
      const bool isFree = !other.contains(target);
      if (what == 2) {
        edit.DeleteSelection({0, 512});
        from.erase(beat);
      } else if (what < 6 && isFree && rowOf(track) != rowOf(to)) {  // dragged to another row
        const ItemDrag drag(edit, {track, edit.activeItem}, true);
        edit.BeginDrag();
        drag.Move(edit, float(target - beat));
        edit.MoveDraggedItemsToTrack(drag, track, to);
        edit.EndDrag();
        from.erase(beat);
        other[target] = pitch;
      } else if (what < 8 && isFree) {
        edit.clipboard.CopySelection();
        edit.SelectTrack(to, false, false);
        edit.cursorBeat = float(target);
        edit.clipboard.PasteSelection();
        other[target] = pitch;
      } else if (track < 2 && !rows[1].contains(beat) && !rows[2].contains(beat)) {
        Select({{0, indexOf(0, beat)}, {1, indexOf(1, beat)}});  // who takes both gets both
        edit.MoveDraggedItemsToTrack(ItemDrag(edit, {0, indexOf(0, beat)}, true), 0, 2);
        from.erase(beat);
        rows[1][beat] = rows[2][beat] = pitch;
      }
    }
    const bool isNew = !before[rowOf(track)].contains(beat);  // remembered already
    if (what > 1 && !isNew && rows != before) remember(before);
    const auto now = shown();
    for (int t = 0; t < kTracks; ++t) {
      const auto& row = rows[rowOf(t)];
      ASSERT_TRUE(std::equal(now[size_t(t)].begin(), now[size_t(t)].end(), row.begin(), row.end()))
          << "track " << t << ", step " << step << ", kind " << what;
    }
  }
}

}  // namespace
}  // namespace zarvine
