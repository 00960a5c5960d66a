#pragma once

#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

struct ProjectEdit {
  ProjectSnapshot before, after;

  bool IsEmpty() const { return before.HasSameContent(after); }
};

}  // namespace zarvine
