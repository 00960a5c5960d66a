#include "editor/Place.h"

#include <cxxabi.h>

#include <charconv>
#include <cstdlib>
#include <stdexcept>
#include <typeinfo>

using iplug::igraphics::IControl;
using iplug::igraphics::IRECT;

namespace {

// Reads a number at the front of `text` and removes it.
template <typename Number>
bool TakeNumber(std::string_view& text, Number& number) {
  const auto end = std::from_chars(text.begin(), text.end(), number);
  if (end.ec != std::errc()) return false;
  text.remove_prefix(size_t(end.ptr - text.begin()));
  return true;
}

// A place on the control where it is the one that gets a press: its middle, if possible.
bool FindPress(TestEditor& editor, const IControl* control, TestEditor::Point& at) {
  constexpr int kSteps = 8;
  const IRECT& r = control->mTargetRECT;
  const auto takes = [&](float x, float y) {
    at = {x, y};
    return editor.Graphics().TopControlAt(x, y) == control;
  };
  if (takes(r.CentreX(), r.CentreY())) return true;
  for (int row = 1; row < kSteps; ++row) {
    for (int column = 1; column < kSteps; ++column) {
      const float x = float(column) / kSteps, y = float(row) / kSteps;
      if (takes(r.L + r.Width() * x, r.T + r.Height() * y)) return true;
    }
  }
  return false;
}

// Neither the caption nor the companion of a knob, which both editions have.
bool SetsParam(const IControl* control, int param) {
  if (control->GetParamIdx() != param) return false;
  const std::string kind = ClassName(*control);
  return kind != "ForwardingCaptionControl" && kind != "ModMultiplierKnob";
}

// The largest one that takes a press.
TestEditor::Point FindParam(TestEditor& editor, int param) {
  TestEditor::Point best;
  float largest = 0;
  editor.Graphics().ForAllControlsFunc([&](IControl* control) {
    const float area = control->mTargetRECT.Width() * control->mTargetRECT.Height();
    TestEditor::Point at;
    if (control->IsHidden() || area <= largest || !SetsParam(control, param)) return;
    if (!FindPress(editor, control, at)) return;
    largest = area;
    best = at;
  });
  if (largest > 0) return best;
  throw std::runtime_error("no control for parameter " + std::to_string(param) + " is in reach");
}

}  // namespace

std::string ClassName(const IControl& control) {
  int status = 0;
  char* readable = abi::__cxa_demangle(typeid(control).name(), nullptr, nullptr, &status);
  std::string name = readable ? readable : typeid(control).name();
  std::free(readable);
  name.erase(std::min(name.find('<'), name.size()));
  const size_t scope = name.rfind("::");
  return scope == std::string::npos ? name : name.substr(scope + 2);
}

Place Place::Read(ScriptFields& fields) {
  if (fields.AtNumber()) {
    const float x = float(fields.Number("X")), y = float(fields.Number("Y"));
    return {.name = "", .x = x, .y = y};
  }
  std::string word(fields.Word("the place"));
  while (word[0] == '\'' && word.find('\'', 1) == word.npos) {
    word += " " + std::string(fields.Word("the end of the text"));
  }
  const auto fail = [&] { fields.Fail("no place: " + word); };
  Place place;
  std::string_view rest = std::string_view(word).substr(1);
  if (word[0] == '@' || word[0] == '#') {
    place.kind = word[0] == '@' ? kTag : kParam;
    if (!TakeNumber(rest, place.number)) fail();
  } else if ((word[0] == '"' || word[0] == '\'') && rest.find(word[0]) != rest.npos) {
    place.kind = word[0] == '"' ? kClass : kText;
    place.name = rest.substr(0, rest.find(word[0]));
    rest.remove_prefix(place.name.size() + 1);
  } else {
    fail();
  }
  if (rest.empty()) return place;
  if (rest[0] != '+') fail();
  rest.remove_prefix(1);
  if (!TakeNumber(rest, place.x) || rest.empty() || rest[0] != ',') fail();
  rest.remove_prefix(1);
  if (!TakeNumber(rest, place.y) || !rest.empty()) fail();
  return place;
}

TestEditor::Point Place::Find(TestEditor& editor) const {
  TestEditor::Point from;
  if (kind == kParam) from = FindParam(editor, number);
  if (kind == kTag) {
    const IControl* control = editor.Find(number);
    const std::string name = "the control with tag " + std::to_string(number);
    if (!control) throw std::runtime_error(name + " doesn't exist");
    if (control->IsHidden()) throw std::runtime_error(name + " is hidden");
    from = TestEditor::CentreOf(control);
  }
  if (kind == kClass) {
    const IControl* found = nullptr;
    editor.Graphics().ForAllControlsFunc([&](IControl* control) {
      if (!found && !control->IsHidden() && ClassName(*control) == name) found = control;
    });
    if (!found) throw std::runtime_error("no " + name + " is shown");
    from = TestEditor::CentreOf(found);
  }
  if (kind == kText) {
    const auto text = editor.FindText(name);
    if (!text) throw std::runtime_error("\"" + name + "\" is written nowhere");
    from = *text;
  }
  return {from.x + x, from.y + y};
}
