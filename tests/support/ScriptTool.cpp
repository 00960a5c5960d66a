/*
 * Writes a script into the tool's folder, runs the program on it through the shell and collects
 * output and exit status; -1 means that the script couldn't be written.
 */
#include "support/ScriptTool.h"

#include <sys/wait.h>

#include <cstdio>

#include "framework/os/Files.h"
#include "framework/os/Folders.h"

ScriptTool::Result ScriptTool::Run(const std::string& script) {
  Result result{-1, ""};
  if (!iplug::WriteWholeFile(folder / "script", script)) return result;
  const std::string command = "cd '" + folder.Path() + "' && env -u XDG_DATA_HOME HOME=\"$PWD\" '" +
                              iplug::ModuleFolder() + "/" + mProgram + "' script 2>&1";
  FILE* pipe = popen(command.c_str(), "r");
  // Read to the end before pclose, because a program with a full pipe would wait.
  for (int c; (c = fgetc(pipe)) != EOF;) result.output += char(c);
  result.status = WEXITSTATUS(pclose(pipe));
  return result;
}
