#pragma once

#include <array>
#include <cstddef>

#include "dsp/Slots.h"

namespace zarvine {

// The steps of an arpeggiator as a hand edits them. Steps that are joined to the next one make a
// group, which is edited as a single, longer step.
struct ArpLanes {
  enum Row : int { kLength, kNote, kVelocity, kRows };
  static constexpr double kDefaults[kRows] = {1, 0, 1};

  struct Group {
    int first, last;
    int Size() const { return last - first + 1; }
  };

  std::array<std::array<double, kArpSteps>, kRows> values{};  // length 0..1, semitones, 0..1
  std::array<bool, kArpSteps> joined{};                       // to the next step

  // From and to a block's parameters: `get` gives the value of a slot, `set` takes it.
  template <typename F>
  static ArpLanes Read(F&& get) {
    ArpLanes lanes;
    for (int step = 0; step < kArpSteps; ++step) {
      for (int row = 0; row < kRows; ++row) {
        lanes.values[std::size_t(row)][std::size_t(step)] = get(SlotOf(row, step));
      }
      lanes.joined[std::size_t(step)] = get(SlotOf(kRows, step)) > 0.5;
    }
    return lanes;
  }
  template <typename F>
  void Write(F&& set) const {
    for (int step = 0; step < kArpSteps; ++step) {
      for (int row = 0; row < kRows; ++row) {
        set(SlotOf(row, step), values[std::size_t(row)][std::size_t(step)]);
      }
      set(SlotOf(kRows, step), joined[std::size_t(step)]);
    }
  }
  static constexpr int SlotOf(int row, int step) {  // row kRows: of the joint behind the step
    return kSlotStepGate + row * kArpSteps + step;
  }

  bool IsJoinedToPrevious(int step) const { return step > 0 && joined[std::size_t(step - 1)]; }
  Group GroupOf(int step) const;

  // How long a group sounds, in steps.
  double GetTotalLength(const Group& group) const;
  // Its first steps are full then, what remains is in the last one.
  void SetTotalLength(const Group& group, double total);

  void SetGroup(int row, const Group& group, double value);  // lengths: of each step
  void SetAll(int row, double value);
  // Joins a step to the next one, which becomes part of its note, or parts them.
  void ToggleJoint(int step);
};

// A hand that drags a row's value up or down from where the press found it.
struct ArpDrag {
  int row, step;
  double start;  // of lengths the whole group's

  // `way` in layout units, up is positive.
  void Apply(ArpLanes& lanes, double way, bool fine, bool forAllSteps) const;
};

}  // namespace zarvine
