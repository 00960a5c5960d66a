#pragma once

#include <string>

#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// A sentence for the user about what a saved project can't hold of this one; "" when all is well.
// Single values are no matter: ProjectSnapshot::Sanitize brings them within their limits.
std::string FindPassedLimit(const ProjectSnapshot& project);

}  // namespace zarvine
