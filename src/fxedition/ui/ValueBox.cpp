#include "fxedition/ui/ValueBox.h"

#include "fxedition/ui/Editor.h"
#include "ui/kit/EditorStyles.h"

namespace fxedition {

ValueBox::ValueBox(const IRECT& r, int param) : ValueCaption(r, param, KnobValueText()) {}

void ValueBox::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  EditorOf(*this).ScrollContent(x, y, mod, notches);
}

void ValueBox::ShowMenu(IPopupMenu& menu) { EditorOf(*this).ShowMenu(*this, menu, mRECT); }

}  // namespace fxedition
