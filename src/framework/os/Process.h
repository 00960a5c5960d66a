#pragma once

#include <sys/types.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace iplug {

// A program that runs beside this one, started directly: no shell ever reads its arguments. It
// inherits nothing but the environment. UI thread.
class Process {
 public:
  // `done` gets the exit status (-1 after a crash) and what the program wrote to standard output.
  // It runs later in the UI loop and may delete the process. Null: the program can't be started.
  using Done = std::function<void(int status, const std::string& output)>;
  static std::unique_ptr<Process> Start(const std::vector<std::string>& arguments, Done done);
  ~Process();  // ends the program; `done` doesn't run any more

  // Nobody waits for this one; it goes on when we end.
  static bool StartDetached(const std::vector<std::string>& arguments);

 private:
  Process(pid_t id, int output, Done done);
  void Poll();

  pid_t mId;
  int mOutput;  // read end of its standard output
  std::string mText;
  Done mDone;
  int mTimer;
};

// The full path of a program in $PATH, "" when it isn't installed.
std::string FindProgram(const std::string& name);

}  // namespace iplug
