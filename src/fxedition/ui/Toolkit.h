#pragma once

#include "ui/kit/Toolkit.h"

// The names of the control toolkit, and of the kit that the instrument's window is made of as well.
namespace fxedition {
using namespace zarvine;  // NOLINT(google-build-using-namespace)
}
