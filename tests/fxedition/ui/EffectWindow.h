#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "fxedition/PlayedEffect.h"
#include "fxedition/ui/Editor.h"
#include "support/OpenedEditor.h"

namespace fxedition {

// The window of the effects edition, at the size of a first start.
class EffectWindow : public testing::Test {
 protected:
  using Point = OpenedEditor::Point;

  EffectWindow() { editor.Advance(50); }  // it comes to whole pixels

  PlayedEffect played;
  ZarvineFX& fx = played.fx;
  OpenedEditor editor{fx};

  // The shown control that turns a parameter; it stands below what else shows the same.
  template <class Control>
  Control* Find(int param) {
    for (int i = 0; i < editor.Graphics().ControlCount(); ++i) {
      auto* control = dynamic_cast<Control*>(editor.Graphics().GetControl(i));
      if (control && control->GetParamIdx() == param && !control->IsHidden()) return control;
    }
    return nullptr;
  }
  // `to` is asked once the drag has begun, for things may make room then.
  void Carry(Point from, const std::function<Point()>& to) {
    editor.Press(from);
    editor.Drag({from.x, from.y - 10});
    editor.Advance(500);
    const Point end = to();
    editor.Drag(end);
    editor.Advance(500);
    editor.Release(end);
    editor.Advance(500);
  }
  void Carry(Point from, Point to) {
    Carry(from, [to] { return to; });
  }
};

}  // namespace fxedition
