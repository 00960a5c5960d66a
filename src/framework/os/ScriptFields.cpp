/*
 * Cuts script lines and comma lists into fields and converts these, throwing ScriptError at the
 * first fault. ReadScriptLines and ReadList wrap each line or part in a ScriptFields, pass it to
 * the callback and then insist that nothing is left over. Word, Number and Whole all draw on Next,
 * which shortens mRest from the front. The fields are views into the caller's text, so a callback
 * must copy what it wants to keep after it returns.
 */
#include "framework/os/ScriptFields.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <iostream>
#include <utility>

#include "framework/os/Text.h"

namespace iplug {

namespace {

constexpr const char* kBlanks = " \t\r";

}  // namespace

// Expects mRest to begin with a word, which both readers ensure by trimming and this method by
// skipping the blanks behind each word. "a  b" gives "a" and leaves "b"; at the end the result is
// empty.
std::string_view ScriptFields::Next() {
  const size_t end = std::min(mRest.find_first_of(kBlanks), mRest.size());
  const std::string_view word = mRest.substr(0, end);
  mRest.remove_prefix(std::min(mRest.find_first_not_of(kBlanks, end), mRest.size()));
  return word;
}

std::string_view ScriptFields::Word(const char* name) {
  const std::string_view word = Next();
  if (word.empty()) Fail(std::string(name) + " is missing");
  return word;
}

double ScriptFields::Number(const char* name) {
  const std::string_view word = Word(name);
  double value = 0;
  const auto end = std::from_chars(word.begin(), word.end(), value);
  // The whole word has to be used up, so "5x" fails. from_chars also accepts "inf" and "nan",
  // which the last test turns away.
  if (end.ec != std::errc() || end.ptr != word.end() || !std::isfinite(value)) {
    Fail(std::string(name) + " is no number: " + std::string(word));
  }
  return value;
}

int64_t ScriptFields::Whole(const char* name, int64_t min, int64_t max) {
  const std::string_view word = Word(name);
  const bool hexadecimal = word.starts_with("0x") || word.starts_with("0X");
  // "0x1F" is read as "1F" in base 16, which gives 31; a bare "0x" leaves no digits and fails
  // below.
  const std::string_view digits = word.substr(hexadecimal ? 2 : 0);
  int64_t value = 0;
  const auto end = std::from_chars(digits.begin(), digits.end(), value, hexadecimal ? 16 : 10);
  if (end.ec == std::errc::invalid_argument || end.ptr != digits.end()) {
    Fail(std::string(name) + " is no whole number: " + std::string(word));
  }
  // On overflow from_chars still moves past all digits, so a number too large for 64 bits passes
  // the check above and gets the message about the range here.
  if (end.ec != std::errc() || value < min || value > max) {
    Fail(std::string(name) + " must lie within " + std::to_string(min) + " and " +
         std::to_string(max) + ": " + std::string(word));
  }
  return value;
}

std::string ScriptFields::Rest(const char* name) {
  if (mRest.empty()) Fail(std::string(name) + " is missing");
  // Empties mRest, so that AtEnd holds afterwards.
  return std::string(std::exchange(mRest, {}));
}

ScriptFile ScriptFields::File() { return {Rest("the file"), mLine}; }

// Judges by the first character alone: "-x" counts as a number, ".5" doesn't.
bool ScriptFields::AtNumber() const {
  return !mRest.empty() && (std::isdigit(static_cast<unsigned char>(mRest[0])) || mRest[0] == '-');
}

void ReadScriptLines(std::istream& text,
                     const std::function<void(std::string_view, ScriptFields&)>& read) {
  int number = 0;
  for (std::string line; std::getline(text, line);) {
    const std::string_view trimmed = Trimmed(line);
    // Counts before lines are skipped, so that the numbers in messages match those of an editor.
    ScriptFields fields(trimmed, ++number);
    if (trimmed.empty() || trimmed[0] == '#') continue;
    const std::string command(fields.Word("the command"));
    read(command, fields);
    if (!fields.AtEnd()) fields.Fail("more than " + command + " takes");
  }
}

void ReadList(std::string_view list, int line, const std::function<void(ScriptFields&)>& read) {
  // In "a,,b" the callback gets an empty part, whose first Word then fails; a comma at the very
  // end adds no part.
  while (!list.empty()) {
    const size_t end = std::min(list.find(','), list.size());
    ScriptFields fields(Trimmed(list.substr(0, end)), line);
    read(fields);
    if (!fields.AtEnd()) fields.Fail("a comma is missing before " + fields.Rest(""));
    list.remove_prefix(std::min(end + 1, list.size()));
  }
}

void ReportScriptError(const char* program, const ScriptError& error) {
  std::cerr << program << ": ";
  if (error.line > 0) std::cerr << "line " << error.line << ": ";
  std::cerr << error.text << "\n";
}

}  // namespace iplug
