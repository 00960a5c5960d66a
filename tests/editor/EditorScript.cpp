/*
 * Turns the lines of an editor script into steps, each a closure that later acts on an
 * EditorSession. A reader takes the fields of its line in order, checks them at once and returns
 * an action that holds the parsed values by copy. Places are read early but looked up only when
 * the step runs, since controls may have moved by then. Names that the command table lacks go on
 * to the reader of the render tool, whose settings are handed from line to line.
 */
#include "editor/EditorScript.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <memory>
#include <stdexcept>

#include "editor/EditorSession.h"
#include "editor/Place.h"
#include "fxedition/ui/Editor.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "ui/kit/HintTarget.h"
#include "ui/shell/HintTexts.h"

using Action = std::function<void(EditorSession&)>;
using Fields = ScriptFields;
using iplug::IKeyPress;
using iplug::igraphics::IGraphics;
using Mod = TestEditor::Mod;

namespace {

// Takes all that is left of the line, so it has to be the last read. The left button is the
// default: no words give plain L, "shift right" gives S and R without L.
Mod ReadKeys(Fields& fields) {
  Mod mod{.L = true};
  while (!fields.AtEnd()) {
    const std::string_view key = fields.Word("the key");
    if (key == "shift") {
      mod.S = true;
    } else if (key == "ctrl") {
      mod.C = true;
    } else if (key == "alt") {
      mod.A = true;
    } else if (key == "right") {
      mod.L = false;
      mod.R = true;
    } else {
      fields.Fail("shift, ctrl, alt or right expected instead of " + std::string(key));
    }
  }
  return mod;
}

IKeyPress ReadKey(Fields& fields) {
  constexpr std::pair<const char*, int> kNames[] = {{"Backspace", IKeyPress::kBackspace},
                                                    {"Tab", IKeyPress::kTab},
                                                    {"Enter", IKeyPress::kEnter},
                                                    {"Esc", IKeyPress::kEscape},
                                                    {"Space", IKeyPress::kSpace},
                                                    {"PageUp", IKeyPress::kPageUp},
                                                    {"PageDown", IKeyPress::kPageDown},
                                                    {"End", IKeyPress::kEnd},
                                                    {"Home", IKeyPress::kHome},
                                                    {"Left", IKeyPress::kLeft},
                                                    {"Up", IKeyPress::kUp},
                                                    {"Right", IKeyPress::kRight},
                                                    {"Down", IKeyPress::kDown},
                                                    {"Delete", IKeyPress::kDelete}};
  const std::string name(fields.Word("the key"));
  const Mod mod = ReadKeys(fields);
  IKeyPress key{.text = "", .S = mod.S, .C = mod.C, .A = mod.A};
  if (name.size() == 1) {
    const auto letter = static_cast<unsigned char>(name[0]);
    // Letters get the code of their capital, so `z` and `Z` are the same key; a sign such as `+`
    // has code 0 and is carried by its text alone.
    key.code = std::isalnum(letter) ? std::toupper(letter) : 0;
    // Shift decides the case of the text, not the script's spelling: `key Z` types "z", `key z
    // shift` types "Z". With ctrl or alt there is no text, only the code.
    if (!mod.C && !mod.A) key.text = char(mod.S ? std::toupper(letter) : std::tolower(letter));
    return key;
  }
  const auto known = std::find_if(std::begin(kNames), std::end(kNames),
                                  [&](const auto& candidate) { return name == candidate.first; });
  // Fail mustn't return here, as the next line reads through the iterator.
  if (known == std::end(kNames)) fields.Fail("unknown key: " + name);
  key.code = known->second;
  if (key.code == IKeyPress::kSpace) key.text = " ";
  return key;
}

// A key that comes up writes nothing, so only the down event has text. `key` is a copy, which
// leaves the caller's text whole.
void Key(EditorSession& session, IKeyPress key, bool up) {
  if (up) key.text.clear();
  session.Editor().Graphics().Key(key, up);
}

Action Size(Fields& fields) {
  const int width = int(fields.Whole("the width", 1, 10'000));
  const int height = int(fields.Whole("the height", 1, 10'000));
  // 0 stands for no scale given; SetSize then keeps the current one.
  const float scale = fields.AtEnd() ? 0 : float(fields.Number("the scale"));
  return [=](EditorSession& session) { session.SetSize(width, height, scale); };
}

// A line that only takes a place and keys.
template <typename Do>
Action AtPlace(Fields& fields, Do act) {
  const Place place = Place::Read(fields);
  const Mod mod = ReadKeys(fields);
  return [=](EditorSession& session) { act(session, place.Find(session.Editor()), mod); };
}

// The frame in between is drawn with the button down, before the release arrives.
void Click(EditorSession& session, TestEditor::Point at, const Mod& mod) {
  session.Press(at, mod);
  session.Editor().Graphics().Frame();
  session.Release();
}

Action Drag(Fields& fields) {
  const Place from = Place::Read(fields), to = Place::Read(fields);
  const Mod mod = ReadKeys(fields);
  return [=](EditorSession& session) {
    TestEditor& editor = session.Editor();
    // Both ends are found before the press, so a control that moves under the drag doesn't shift
    // the target.
    session.Drag(from.Find(editor), to.Find(editor), mod);
  };
}

Action Wheel(Fields& fields) {
  const Place place = Place::Read(fields);
  const float notches = float(fields.Number("the notches"));
  Mod mod = ReadKeys(fields);
  // ReadKeys presumes the left button, but turning the wheel holds none; only shift, ctrl and alt
  // count here.
  mod.L = mod.R = false;
  return [=](EditorSession& session) {
    const TestEditor::Point at = place.Find(session.Editor());
    session.Move(at);
    session.Editor().Graphics().Wheel(at.x, at.y, mod, notches);
  };
}

Action Touch(Fields& fields) {
  const int finger = int(fields.Whole("the finger", 1, 10));
  const std::string what(fields.Word("down, move or up"));
  // Checked here because EditorSession::Touch does nothing on another word, and the line would
  // pass unnoticed.
  if (what != "down" && what != "move" && what != "up") {
    fields.Fail("down, move or up expected instead of " + what);
  }
  const Place place = Place::Read(fields);
  return [=](EditorSession& session) { session.Touch(finger, what, place.Find(session.Editor())); };
}

Action Drop(Fields& fields) {
  const Place place = Place::Read(fields);
  const std::string path = std::filesystem::absolute(fields.File().path);
  return [=](EditorSession& session) {
    session.Editor().DropFiles({path}, place.Find(session.Editor()));
  };
}

Action Controls(Fields& fields) {
  const std::string path = fields.AtEnd() ? "" : fields.File().path;
  return [=](EditorSession& session) {
    if (path.empty()) return session.PrintControls(std::cout);
    std::ofstream file(path);
    session.PrintControls(file);
    // The flush brings out what is still buffered, so this one test catches a file that didn't
    // open as well as a failed write.
    if (!file.flush()) throw std::runtime_error("can't be written: " + path);
  };
}

Action Texts(Fields& fields) {
  const Place place = Place::Read(fields);
  return [=](EditorSession& session) {
    TestEditor& editor = session.Editor();
    for (const std::string& text : editor.TextsAt(place.Find(editor))) std::cout << text << "\n";
  };
}

Action Hint(Fields& fields) {
  const Place place = Place::Read(fields);
  return [=](EditorSession& session) {
    const TestEditor::Point at = place.Find(session.Editor());
    const IGraphics& graphics = session.Editor().Graphics();
    const zarvine::HintLookup lookup =
        session.Effects() ? fxedition::ZarvineFX::GetHint : zarvine::GetHint;
    std::cout << zarvine::FindHintTarget(graphics, at.x, at.y, lookup).text << "\n";
  };
}

Action Shot(Fields& fields) {
  const std::string path = fields.File().path;
  return [=](EditorSession& session) {
    if (!WritePng(path, session.Editor().Pixels())) {
      throw std::runtime_error("can't be written: " + path);
    }
  };
}

// Takes the pedals' board from what lies beneath it.
Action Board(Fields& fields) {
  const std::string_view state = fields.Word("on or off");
  if (state != "on" && state != "off") {
    fields.Fail("on or off expected instead of " + std::string(state));
  }
  // Keeps the result of the comparison, not `state`: a string_view doesn't own its text, and the
  // step runs later.
  return [shown = state == "on"](EditorSession& session) {
    if (!session.Effects()) throw std::runtime_error("only the effects edition has such a board");
    session.Editor();  // it is open
    session.Effects()->editor->ShowBoard(shown);
  };
}

// `read` parses what follows the name and returns the action; `looks` is copied into the step for
// EditorSession::Run.
struct Command {
  std::function<Action(Fields&)> read;
  bool looks = false;
};

const std::map<std::string_view, Command>& Commands() {
  static const std::map<std::string_view, Command> commands = {
      {"size", {Size}},
      {"press", {[](Fields& f) {
         return AtPlace(f, [](EditorSession& s, auto at, const Mod& mod) { s.Press(at, mod); });
       }}},
      {"click", {[](Fields& f) { return AtPlace(f, Click); }}},
      {"double", {[](Fields& f) {
         // The place is looked up once, so both clicks hit the same point even if the first one
         // moves the control.
         return AtPlace(f, [](EditorSession& s, auto at, const Mod& mod) {
           Click(s, at, mod);
           Click(s, at, mod);
         });
       }}},
      {"move", {[](Fields& f) {
         // No keys are read: EditorSession::Move takes the modifiers of the button that is held.
         const Place place = Place::Read(f);
         return [=](EditorSession& s) { s.Move(place.Find(s.Editor())); };
       }}},
      {"release", {[](Fields&) { return [](EditorSession& s) { s.Release(); }; }}},
      {"drag", {Drag}},
      {"wheel", {Wheel}},
      {"touch", {Touch}},
      {"key", {[](Fields& f) {
         return [key = ReadKey(f)](EditorSession& s) {
           Key(s, key, false);
           Key(s, key, true);
         };
       }}},
      {"down",
       {[](Fields& f) { return [key = ReadKey(f)](EditorSession& s) { Key(s, key, false); }; }}},
      {"up",
       {[](Fields& f) { return [key = ReadKey(f)](EditorSession& s) { Key(s, key, true); }; }}},
      {"type", {[](Fields& f) {
         return [text = f.Rest("the text")](EditorSession& s) { s.Editor().Type(text); };
       }}},
      {"drop", {Drop}},
      {"answer",
       {[](Fields& f) {
          // Has to count as looking: otherwise Run would cancel the open box before this answer
          // reaches the queue. After the step, Settle gives the answer to the box.
          return [text = f.Rest("the answer")](EditorSession& s) { s.Answer(text); };
        },
        true}},
      {"board", {Board}},
      {"wait", {[](Fields& f) {
         return [time = f.Number("the time")](EditorSession& s) { s.Wait(time); };
       }}},
      {"get",
       {[](Fields& f) {
          const int param = int(f.Whole("the parameter", 0, zarvine::kParameters - 1));
          return [param](EditorSession& s) { s.PrintParam(param); };
        },
        true}},
      {"controls", {Controls, true}},
      {"menu", {[](Fields&) { return [](EditorSession& s) { s.PrintMenu(); }; }, true}},
      {"choose", {[](Fields& f) {
         return [way = f.Rest("the entry")](EditorSession& s) { s.Choose(way); };
       }}},
      {"texts", {Texts, true}},
      {"hint", {Hint, true}},
      {"shot", {Shot, true}},
      {"out",
       {[](Fields& f) { return [path = f.File().path](EditorSession& s) { s.SaveSound(path); }; },
        true}},
  };
  return commands;
}

// A line of the render tool: it acts on what plays now.
Action RenderLine(std::string_view name, Fields& fields, RenderScript& settings) {
  // Each line gets a RenderScript of its own, so that its step does what this line asks and
  // nothing from earlier ones. The settings go in for ReadRenderLine and come back out below for
  // the next line. The shared pointer keeps it alive inside the closure.
  const auto line = std::make_shared<RenderScript>();
  line->effects = settings.effects;
  line->begun = settings.begun;
  line->rate = settings.rate;
  line->block = settings.block;
  line->allChannels = settings.allChannels;
  // `set` is the script's word for `param`. `frames` is turned down before ReadRenderLine sees it,
  // as time passes only with `wait`.
  if (name == "frames" || !ReadRenderLine(name == "set" ? "param" : name, fields, *line)) {
    fields.Fail("unknown command: " + std::string(name));
  }
  settings.effects = line->effects;
  settings.rate = line->rate;
  settings.block = line->block;
  settings.allChannels = line->allChannels;
  return [line](EditorSession& session) {
    TestHost& host = session.Host();
    if (zarvine::Zarvine* synth = session.Synth()) {
      Prepare(*line, host, *synth, synth->project);
    } else {
      Prepare(*line, host, *session.Effects());
    }
    // Comes before the saves, so that the files show the state after this line's changes.
    host.ApplyDue();
    if (!line->save.path.empty()) SaveState(line->save, host.Plugin());
    if (!line->parameters.path.empty()) WriteParameters(line->parameters, host.Plugin());
  };
}

}  // namespace

EditorScript ReadEditorScript(std::istream& text) {
  EditorScript script;
  ReadScriptLines(text, [&](std::string_view name, Fields& fields) {
    const auto command = Commands().find(name);
    const bool known = command != Commands().end();
    // Has to be known before the session opens, because Wait must keep the sound from the first
    // block on: with `wait 100` and then `out a.wav`, the sound is over when `out` runs.
    script.keepsSound |= name == "out";
    script.steps.push_back(
        {.line = fields.Line(),
         .looks = known && command->second.looks,
         .run = known ? command->second.read(fields) : RenderLine(name, fields, script.settings)});
    // Set after each line, so just the first one is read with `begun` still false.
    script.settings.begun = true;
  });
  return script;
}
