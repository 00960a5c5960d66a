#include "ui/oscillator/ParamRecordButton.h"

#include <algorithm>

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"
#include "ui/shell/Editor.h"

namespace zarvine {

void ParamRecordButton::OnClick(const IMouseMod&) {
  EditorOf(*this).arrangement->ToggleArm(mOscillator);
}

void ParamRecordButton::Draw(IGraphics& g) {
  struct Look {
    IColor fill, outline, dot;
  };
  const Look armedLook{IColor::Opaque(180, 25, 40), IColor::Opaque(255, 80, 100), kWhite};
  const Look hoveredLook{IColor::Opaque(45, 52, 70), IColor::Opaque(90, 105, 135),
                         IColor::Opaque(240, 90, 105)};
  const Look plainLook{IColor::Opaque(30, 35, 48), IColor::Opaque(60, 70, 95),
                       IColor::Opaque(200, 60, 75)};
  const bool armed = PluginOf(*this).panels.trackRecordArm[size_t(mOscillator)];
  const Look& look = armed ? armedLook : mMouseIsOver ? hoveredLook : plainLook;
  const IRECT face = Face();
  DrawSquareButton(g, face, look.fill, look.outline);
  const float radius = 0.24f * std::min(face.Width(), face.Height());
  g.FillCircle(look.dot, face.CentreX(), face.CentreY(), radius);
  if (armed) g.DrawCircle(look.dot, face.CentreX(), face.CentreY(), radius + 1.5f);
}

}  // namespace zarvine
