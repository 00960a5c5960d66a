#pragma once

#include <cstdint>
#include <functional>
#include <istream>
#include <string>
#include <string_view>

namespace iplug {

// A fault of the script, with the line that it stands in.
struct ScriptError {
  int line;  // 0: none in particular
  std::string text;
};

// A file that a line names.
struct ScriptFile {
  std::string path;
  int line = 0;
};

// The fields of one line of a script, taken from left to right. What isn't there or can't be right
// throws ScriptError.
class ScriptFields {
 public:
  ScriptFields(std::string_view text, int line) : mRest(text), mLine(line) {}

  int Line() const { return mLine; }
  [[noreturn]] void Fail(const std::string& text) const { throw ScriptError{mLine, text}; }

  std::string_view Word(const char* name);
  double Number(const char* name);
  int64_t Whole(const char* name, int64_t min, int64_t max);  // hexadecimal after 0x
  std::string Rest(const char* name);                         // of the line, blanks included
  ScriptFile File();                                          // the same

  bool AtEnd() const { return mRest.empty(); }
  bool AtNumber() const;

 private:
  std::string_view Next();

  std::string_view mRest;
  const int mLine;
};

// One command a line; empty lines and those that begin with # are skipped. `read` takes the fields
// of one command, all of them.
void ReadScriptLines(std::istream& text,
                     const std::function<void(std::string_view command, ScriptFields&)>& read);

// The parts of a list that commas separate: `read` takes the fields of one, all of them.
void ReadList(std::string_view list, int line, const std::function<void(ScriptFields&)>& read);

// Prints a fault as "PROGRAM: line N: what it is".
void ReportScriptError(const char* program, const ScriptError& error);

}  // namespace iplug
