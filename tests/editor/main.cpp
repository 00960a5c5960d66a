// Plays a script of pointer, keys, drops and music to the standalone application, or to the effects
// edition, without a screen or a device, and tells what happened:
//
//   build/tests/editor [SCRIPT]      without a file the script comes from standard input
//
// EditorScript.h lists the commands.
#include <cstdlib>
#include <fstream>
#include <iostream>

#include "editor/EditorScript.h"
#include "editor/EditorSession.h"

int main(int argc, char** argv) {
  setenv("TZ", "UTC", 1);
  try {
    if (argc > 2) throw ScriptError{0, "one script at most: editor [SCRIPT]"};
    std::ifstream file;
    if (argc > 1) file.open(argv[1]);
    if (!file) throw ScriptError{0, std::string("can't be read: ") + argv[1]};
    const EditorScript script = ReadEditorScript(argc > 1 ? file : std::cin);
    EditorSession session(script);
    for (const EditorScript::Step& step : script.steps) session.Run(step);
    return 0;
  } catch (const ScriptError& error) {
    std::cout << std::flush;
    ReportScriptError("editor", error);
  } catch (const std::exception& error) {
    std::cerr << "editor: " << error.what() << "\n";
  }
  return 1;
}
