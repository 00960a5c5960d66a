/*
 * Writes the value with one decimal, so 440 reads "440.0".
 */
#include "ui/main/TuneControl.h"

#include <cstdio>

namespace zarvine {

std::string TuneControl::EditedText() const {
  char text[16];
  std::snprintf(text, sizeof text, "%.1f", Plain());
  return text;
}

}  // namespace zarvine
