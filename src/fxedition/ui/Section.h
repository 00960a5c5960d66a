#pragma once

#include "fxedition/ui/Toolkit.h"

namespace fxedition {

class Editor;

// A part of the window: makes its controls, places them and keeps them up to date. UI thread.
class Section {
 public:
  explicit Section(Editor& owner) : mEditor(owner) {}
  virtual ~Section() = default;
  Section(const Section&) = delete;
  Section& operator=(const Section&) = delete;

  virtual void Build() = 0;  // attaches its controls, once, from the back to the front
  virtual void Layout() {}   // places them for the window's present size
  virtual void Idle() {}     // every 20 ms: keep it cheap while nothing changes
  // The controls of the parameter show it by themselves. `source`: iplug::ParamSource
  virtual void OnParamChange(int /*param*/, int /*source*/) {}
  // All but the controls' values may be different. What was dragged has been let go.
  virtual void OnStateLoaded() {}
  // Before any control, unless a text is typed or a menu is open. True: handled.
  virtual bool TakeKey(const IKeyPress& /*key*/) { return false; }

 protected:
  Editor& mEditor;
};

}  // namespace fxedition
