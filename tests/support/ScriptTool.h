#pragma once

#include <string>

#include "support/ScratchFolder.h"

// A program of the tests that plays scripts. It runs in a folder of its own, which is its home too.
class ScriptTool {
 public:
  explicit ScriptTool(const std::string& program) : mProgram(program) {}

  struct Result {
    int status;
    std::string output;  // of both kinds
  };
  Result Run(const std::string& script);

  const ScratchFolder folder;

 private:
  const std::string mProgram;
};
