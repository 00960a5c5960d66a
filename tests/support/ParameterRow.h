#pragma once

#include <gtest/gtest.h>

#include <span>
#include <vector>

#include "framework/core/IParam.h"

// A line of a parameter table, as a new instrument has it.
struct ParameterRow {
  int index;
  const char *name, *label;
  double def, min, max;
  const char* shown;  // at the default
};

inline void ExpectRows(const std::vector<iplug::IParam>& params,
                       std::span<const ParameterRow> rows) {
  for (const ParameterRow& row : rows) {
    SCOPED_TRACE(row.index);
    const iplug::IParam& param = params[size_t(row.index)];
    EXPECT_EQ(param.Name(), row.name);
    EXPECT_EQ(param.Label(), row.label);
    EXPECT_EQ(param.Default(), row.def);
    EXPECT_EQ(param.Value(), row.def);
    EXPECT_EQ(param.Min(), row.min);
    EXPECT_EQ(param.Max(), row.max);
    EXPECT_EQ(param.Display(), row.shown);
  }
}
