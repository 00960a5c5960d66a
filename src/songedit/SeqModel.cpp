#include "songedit/SeqModel.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {

constexpr float kFinestGrid = 0.125f;  // beats
constexpr float kTolerance = 1e-5f;
constexpr float kStepsInView = 16;  // at the least

// Doubled until few enough steps are in view, or until a bar.
float StepInView(float span, float bar) {
  float step = kFinestGrid;
  while (std::max(span, kFinestGrid) - kTolerance > step && bar > step) step *= 2;
  return std::min(bar, step);
}

template <typename T>
void AddOnce(std::vector<T>& list, const T& entry) {
  if (std::find(list.begin(), list.end(), entry) == list.end()) list.push_back(entry);
}

}  // namespace

// ---- Questions

const SeqItem* SeqModel::Find(ItemRef ref) const {
  if (!IsTrack(ref.track)) return nullptr;
  const std::vector<SeqItem>& items = tracks[size_t(ref.track)].items;
  return ref.item >= 0 && ref.item < int(items.size()) ? &items[size_t(ref.item)] : nullptr;
}

AutomationLane* SeqModel::ActiveLane() {
  if (!IsTrack(activeLaneTrack)) return nullptr;
  std::vector<AutomationLane>& lanes = tracks[size_t(activeLaneTrack)].lanes;
  const bool exists = activeLaneIndex >= 0 && activeLaneIndex < int(lanes.size());
  return exists ? &lanes[size_t(activeLaneIndex)] : nullptr;
}

bool SeqModel::IsItemSelected(int track, int item) const {
  const ItemRef ref{track, item};
  return ref == ItemRef{activeTrack, activeItem} ||
         std::find(selectedItems.begin(), selectedItems.end(), ref) != selectedItems.end();
}

bool SeqModel::IsPointSelected(int track, int lane, int point) const {
  return track == activeLaneTrack && lane == activeLaneIndex && selectedPoints.contains(point);
}

int SeqModel::SelectedOscTrackCount() const { return __builtin_popcount(selectedTrackMask & 0xff); }

std::vector<ItemRef> SeqModel::ItemsToEdit() const {
  std::vector<ItemRef> items = selectedItems;
  items.push_back({activeTrack, activeItem});
  std::sort(items.begin(), items.end());
  items.erase(std::unique(items.begin(), items.end()), items.end());
  std::erase_if(items, [this](ItemRef ref) { return !Find(ref); });
  return items;
}

std::vector<int> SeqModel::NotesToEdit() const {
  const SeqItem* item = ActiveItem();
  if (!item) return {};
  std::set<int> notes(selectedNotes.begin(), selectedNotes.end());
  notes.insert(activeNote);
  std::erase_if(notes, [&](int note) { return note < 0 || note >= int(item->notes.size()); });
  return {notes.begin(), notes.end()};
}

SeqRange SeqModel::PlayedRange() const {
  if (activeRegion >= 0 && activeRegion < int(regions.size())) {
    const SeqRegion& region = regions[size_t(activeRegion)];
    if (region.start < region.end) return {region.start, region.end};
  }
  return RangeAfter({0, lengthBeats});
}

SeqRange SeqModel::RangeAfter(SeqRange played) const {
  return HasLoop() ? SeqRange{loopStart, loopEnd} : played;
}

float SeqModel::ShownLength() const {
  const SeqItem* item = noteEditorOpen ? ActiveItem() : nullptr;
  return item ? item->length : lengthBeats;
}

void SeqModel::ScrollToBeat(float beat) {
  const float span = VisibleBeatSpan(), end = ShownLength() - span;
  if (beat >= zoom.scrollBeat && beat < zoom.scrollBeat + span) return;
  zoom.scrollBeat = std::clamp(beat - span / 4, 0.0f, std::max(end, 0.0f));
}

float SeqModel::GridStep() const {
  return std::min(StepInView(VisibleBeatSpan() / kStepsInView, BarLengthBeats()), lengthBeats);
}

float SeqModel::LastGridBeat() const { return std::max(lengthBeats - GridStep(), 0.0f); }

float SeqModel::GridBeatAt(float beat) const {
  const float grid = GridStep();
  return std::clamp(std::floor(beat / grid) * grid, 0.0f, LastGridBeat());
}

float SeqModel::MajorGridStep() const {
  const float span = VisibleBeatSpan() / kStepsInView, bar = BarLengthBeats();
  float step = StepInView(span, bar);
  while (span - kTolerance > step && kStepsInView * bar > step) step *= 2;
  return step;
}

// ---- Selecting

void SeqModel::SelectItem(int track, int item) {
  AddOnce(selectedItems, {track, item});
  activeTrack = track;
  activeItem = item;
  if (editTool == kToolSelect && IsOscTrack(track)) selectedTrackMask = 1 << track;
}

void SeqModel::DeselectItem(int track, int item) {
  std::erase(selectedItems, ItemRef{track, item});
  if (activeTrack == track && activeItem == item) {
    const ItemRef next = selectedItems.empty() ? ItemRef{} : selectedItems.back();
    activeTrack = next.track;
    activeItem = next.item;
  }
  if (editTool == kToolSelect && IsOscTrack(activeTrack)) selectedTrackMask = 1 << activeTrack;
}

void SeqModel::SelectNote(int note) {
  AddOnce(selectedNotes, note);
  activeNote = note;
}

void SeqModel::DeselectNote(int note) {
  std::erase(selectedNotes, note);
  if (activeNote == note) activeNote = selectedNotes.empty() ? -1 : selectedNotes.back();
}

void SeqModel::SetActiveLane(int track, int lane) {
  if (!IsTrack(track)) return;
  if (track != activeLaneTrack || lane != activeLaneIndex) ClearPointState();
  activeLaneTrack = activeTrack = track;
  activeLaneIndex = tracks[size_t(track)].selectedLane = lane;
  activeItem = -1;
  selectedItems.clear();
}

void SeqModel::ClearPointState() {
  laneDrawMode = false;
  activeLaneTrack = activeLaneIndex = -1;
  selectedPoints.clear();
}

// ---- Free functions

double SnapBeatWithSwing(double beat, double grid, double swing, double origin, bool noSwing) {
  if (!(grid > 1e-4)) return beat;
  const double x = beat - origin;
  if (swing <= 0.001 || grid >= 2 || noSwing) return origin + std::round(x / grid) * grid;
  const double pair = 2 * grid, start = std::floor(x / pair) * pair, rest = x - start;
  const double middle = (1 + 0.6 * std::min(swing, 1.0)) * grid;
  double step = rest > std::fabs(rest - middle) ? middle : 0;
  if (std::fabs(rest - pair) < std::fabs(rest - step)) step = pair;
  return origin + start + step;
}

std::string NoteName(int pitch) {
  static const char* const kNames[] = {"C",  "C#", "D",  "D#", "E",  "F",
                                       "F#", "G",  "G#", "A",  "A#", "B"};
  pitch = std::clamp(pitch, 0, 127);
  return kNames[pitch % 12] + std::to_string(pitch / 12 - 1);
}

}  // namespace zarvine
