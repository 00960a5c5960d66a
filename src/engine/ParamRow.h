#pragma once

#include <span>
#include <string>

#include "framework/core/IParam.h"

namespace zarvine {

// One line of a parameter table: what a parameter is, by its slot.
struct ParamRow {
  using Items = std::span<const char* const>;

  int slot;
  const char* name;
  iplug::IParam::Type kind;
  double def, min, max, step;
  const char* label = "";
  iplug::ParamShape shape = iplug::ShapeLinear;
  const char* group = "";
  Items items = {};

  void Define(iplug::IParam& param, const std::string& fullName, int flags = 0) const;
};

constexpr ParamRow Number(int slot, const char* name, double def, double min, double max,
                          double step, const char* label = "",
                          iplug::ParamShape shape = iplug::ShapeLinear, const char* group = "") {
  return {slot, name, iplug::IParam::Type::Double, def, min, max, step, label, shape, group};
}
constexpr ParamRow Whole(int slot, const char* name, double def, double min, double max,
                         const char* label = "") {
  return {slot, name, iplug::IParam::Type::Int, def, min, max, 1, label};
}
constexpr ParamRow Switch(int slot, const char* name, bool on = false) {
  return {slot, name, iplug::IParam::Type::Bool, double(on), 0, 1, 1};
}
constexpr ParamRow Choice(int slot, const char* name, ParamRow::Items items) {
  return {slot, name, iplug::IParam::Type::Enum, 0, 0, 0, 1, "", iplug::ShapeLinear, "", items};
}

}  // namespace zarvine
