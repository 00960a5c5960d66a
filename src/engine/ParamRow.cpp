#include "engine/ParamRow.h"

#include <vector>

namespace zarvine {

using iplug::IParam;

void ParamRow::Define(IParam& param, const std::string& fullName, int flags) const {
  switch (kind) {
    case IParam::Type::Double:
      param.DefineDouble(fullName, def, min, max, step, label, flags, group, shape);
      break;
    case IParam::Type::Int:
      param.DefineInt(fullName, int(def), int(min), int(max), label, flags);
      break;
    case IParam::Type::Bool:
      param.DefineBool(fullName, def > 0, "", "", "off", "on", flags);
      break;
    case IParam::Type::Enum:
      param.DefineEnum(fullName, 0, std::vector<std::string>(items.begin(), items.end()));
      break;
  }
}

}  // namespace zarvine
