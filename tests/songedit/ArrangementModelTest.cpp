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

}  // namespace
}  // namespace zarvine
