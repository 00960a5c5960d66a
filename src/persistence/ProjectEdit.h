#pragma once

#include "persistence/StoredProject.h"

namespace zarvine {

struct ProjectEdit {
  StoredProject before, after;

  bool IsEmpty() const { return before.HasSameContent(after); }
};

}  // namespace zarvine
