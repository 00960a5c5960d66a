#pragma once

#include <string>

#include "framework/os/ScriptFields.h"
#include "support/TestEditor.h"

using iplug::ScriptFields;

// Where a line of a script points to: a point, or a control that is looked for when the line acts.
struct Place {
  enum Kind { kPoint, kTag, kParam, kClass, kText } kind = kPoint;
  int number = 0;      // tag or parameter
  std::string name;    // of the class; or the text
  float x = 0, y = 0;  // from its middle

  static Place Read(ScriptFields& fields);
  TestEditor::Point Find(TestEditor& editor) const;  // throws std::runtime_error
};

// Without its namespaces.
std::string ClassName(const iplug::igraphics::IControl& control);
