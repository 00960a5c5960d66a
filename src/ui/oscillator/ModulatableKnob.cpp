#include "ui/oscillator/ModulatableKnob.h"

#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

ModulatableKnob::ModulatableKnob(const IRECT& r, int param, const std::string& label,
                                 const IVStyle& style)
    : IVKnobControl(r, param, label, style) {}

void ModulatableKnob::OnAttached() {
  EditorOf(*this).knobs.push_back(this);
  UpdateLinkMask();
}

void ModulatableKnob::UpdateLinkMask() {
  linkMask = GetLinkMask(PluginOf(*this), GetParamIdx());
  SetDirty(false);
}

}  // namespace zarvine
