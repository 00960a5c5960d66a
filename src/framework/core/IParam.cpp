#include "framework/core/IParam.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <mutex>

#include "framework/os/Text.h"

namespace iplug {

namespace {

// Hosts read names while the user renames a macro.
std::mutex nameMutex;

constexpr int kMaxDecimals = 9;

// The fewest decimals that show every multiple of the step.
int DecimalsOfStep(double step) {
  double scaled = std::abs(step);
  for (int decimals = 0; decimals < kMaxDecimals; ++decimals, scaled *= 10) {
    if (std::abs(scaled - std::round(scaled)) <= 1e-6 * scaled) return decimals;
  }
  return kMaxDecimals;
}

std::string UnitOf(std::string essence) {
  std::replace(essence.begin(), essence.end(), ',', '.');  // as somebody may type it
  return std::string(AfterNumber(essence));
}

// In which a parameter shows numbers. Without one it is a share, where 1 is the whole, or a count.
constexpr const char* kCount = "pieces";
std::string UnitOf(const IParam& param) {
  const std::string& label = param.Label();
  const std::string unit =
      label.empty() ? UnitOf(Essence(param.Display(param.Min()))) : Essence(label);
  return unit.empty() && param.Step() >= 1 ? kCount : unit;
}

// The number of a shown or typed text, for a parameter that counts in `unit`: "1.5 kHz" is 1500
// for one in Hz, "1.5 s" for one in ms, "-6 dB" a gain of 0.5 or 50 %. None in "1/8".
std::optional<double> ReadNumber(const std::string& text, const std::string& unit) {
  const auto number = ParseTyped(text);
  const std::string written = UnitOf(text);
  if (!number || !std::isfinite(*number) || written.starts_with('/')) return std::nullopt;
  const bool isGain = written == "db" && (unit.empty() || unit == "%");
  if (isGain) return std::pow(10, *number / 20) * (unit.empty() ? 1 : 100);
  if (written == "%" && unit.empty()) return *number / 100;
  if (written == "ms" && unit == "s") return *number / 1000;
  const bool isSeconds = unit == "ms" && (written == "s" || written == "sec");
  const bool isThousands = written.starts_with('k') && !unit.starts_with('k');
  return isSeconds || isThousands ? *number * 1000 : *number;
}

// Whether a typed text counts in `unit`, or in what ReadNumber makes that of.
bool FitsUnit(const std::string& text, const std::string& unit) {
  const std::string written = UnitOf(text);
  const auto isOneOf = [](const std::string& name, std::initializer_list<const char*> names) {
    return std::find(names.begin(), names.end(), name) != names.end();
  };
  if (isOneOf(written, {"%", "db"})) return unit.empty() || unit == "%" || unit == written;
  if (isOneOf(written, {"ms", "s", "sec"})) return isOneOf(unit, {"ms", "s"});
  return !isOneOf(written, {"hz", "khz"}) || isOneOf(unit, {"hz", "khz"});
}

// Also when another thread changes it at that moment.
void Follow(std::atomic<double>& value, const std::atomic<double>& source) {
  double now;
  do {
    now = source;
    value = now;
  } while (now != source);
}

}  // namespace

IParam::IParam() = default;

void IParam::DefineDouble(const std::string& name, double def, double min, double max, double step,
                          const std::string& label, int flags, const std::string& group,
                          ParamShape shape) {
  SetName(name);
  mType = Type::Double;
  mShape = shape;
  mDefault = def;
  mMin = min;
  mMax = max;
  mStep = step;
  mFlags = flags;
  mLabel = label;
  mGroup = group;
  mTexts.clear();
  Set(def);
}

void IParam::DefineInt(const std::string& name, int def, int min, int max, const std::string& label,
                       int flags, const std::string& group) {
  DefineDouble(name, def, min, max, 1, label, flags, group);
  mType = Type::Int;
}

void IParam::DefineEnum(const std::string& name, int def, std::vector<std::string> texts, int flags,
                        const std::string& group) {
  DefineDouble(name, def, 0, std::max<double>(double(texts.size()) - 1, 0), 1, "", flags, group);
  mType = Type::Enum;
  for (size_t i = 0; i < texts.size(); ++i) mTexts.push_back({double(i), std::move(texts[i])});
}

void IParam::DefineBool(const std::string& name, bool def, const std::string& label,
                        const std::string& group, const std::string& off, const std::string& on,
                        int flags) {
  DefineDouble(name, def, 0, 1, 1, label, flags, group);
  mType = Type::Bool;
  mTexts = {{0, off}, {1, on}};
}

void IParam::DefineCopy(const IParam& other, const std::string& name) {
  DefineDouble(name, other.mDefault, other.mMin, other.mMax, other.mStep, other.mLabel,
               other.mFlags, other.mGroup, other.mShape);
  mType = other.mType;
  mTexts = other.mTexts;
  mDisplay = other.mDisplay;
}

void IParam::Set(double plain) {
  mOwnValue = Constrain(plain);
  Return();
  Settle();
}

void IParam::SetNormalized(double normalised) { Set(Plain(std::clamp(normalised, 0.0, 1.0))); }

void IParam::Move(double normalised) {
  mValue = Constrain(Plain(std::clamp(normalised, 0.0, 1.0)));
  Settle();
}

void IParam::Return() { Follow(mValue, mOwnValue); }
void IParam::Settle() { Follow(mHeardValue, mValue); }

double IParam::Normalize(double plain) const {
  if (mMax == mMin) return 0;
  const double linear = std::clamp((plain - mMin) / (mMax - mMin), 0.0, 1.0);
  switch (mShape.kind) {
    case ParamShape::Kind::Linear:
      return linear;
    case ParamShape::Kind::PowCurve:
      return std::pow(linear, 1 / mShape.exponent);
    case ParamShape::Kind::Exp:
      // Compared on the linear scale, because a value at or below 0 has no logarithm.
      return linear <= 0 ? 0 : std::min(std::log(plain / mMin) / std::log(mMax / mMin), 1.0);
  }
  return linear;
}

double IParam::Plain(double normalised) const {
  if (!(normalised > 0)) return mMin;  // also for what is no number
  if (normalised >= 1) return mMax;    // exactly, whatever the formulas below round to
  switch (mShape.kind) {
    case ParamShape::Kind::Linear:
      break;
    case ParamShape::Kind::PowCurve:
      return mMin + std::pow(normalised, mShape.exponent) * (mMax - mMin);
    case ParamShape::Kind::Exp:
      return mMin * std::pow(mMax / mMin, normalised);
  }
  return mMin + normalised * (mMax - mMin);
}

double IParam::Constrain(double plain) const {
  if (!std::isfinite(plain)) return mDefault;
  const double inRange = std::clamp(plain, mMin, mMax);
  // A continuous value keeps its fraction: the step only tells how many decimals are shown.
  return mType == Type::Double ? inRange : std::round(inRange);
}

std::string IParam::DisplayTextAt(int index, double* value) const {
  if (index < 0 || index >= DisplayTextCount()) return "";
  const ValueText& entry = mTexts[size_t(index)];
  if (value) *value = entry.value;
  return entry.text;
}

const std::string* IParam::TextOf(double plain) const {
  const double value = Constrain(plain);
  for (const ValueText& entry : mTexts) {
    if (entry.value == value) return &entry.text;
  }
  return nullptr;
}

bool IParam::HasDisplayText(double plain) const { return TextOf(plain) != nullptr; }

std::string IParam::Display(double plain) const {
  if (mDisplay) return mDisplay(plain);
  if (const std::string* text = TextOf(plain)) return *text;
  return FormatFixed(Constrain(plain), DecimalsOfStep(mStep));
}

std::string IParam::DisplayWithLabel(double plain) const {
  const bool unit = !mLabel.empty() && !HasDisplayText(plain);
  return unit ? Display(plain) + " " + mLabel : Display(plain);
}

std::optional<double> IParam::FromText(std::string_view text) const {
  const std::string essence = Essence(text);
  if (essence.empty()) return std::nullopt;
  const std::string unit = UnitOf(*this);
  auto number = ReadNumber(essence, unit);
  // A typed 50 doesn't take a gain to its loudest: it is a percentage.
  const bool isBare = !essence.ends_with('%') && !essence.ends_with("db");
  if (number && isBare && unit.empty() && mMax > 1 && *number > mMax) {
    *number /= 100;
    if (*number > mMax) return std::nullopt;
  }
  const auto byNumber = number ? FromShownNumber(*number) : std::nullopt;
  const bool isExact = byNumber && Essence(Display(*byNumber)) == essence;
  const auto plain = isExact ? byNumber : FromShownText(essence);
  if (!plain && (!byNumber || !FitsUnit(essence, unit))) return std::nullopt;
  return Constrain(plain ? *plain : *byNumber);
}

std::optional<double> IParam::FromShownText(const std::string& essence) const {
  for (const ValueText& entry : mTexts) {
    if (Essence(entry.text) == essence) return entry.value;
  }
  if (!mDisplay) return std::nullopt;
  // A display function can't be asked the other way round. Whole values first: what it says of
  // them may hold for no value beside them.
  constexpr int kMostWholes = 1000, kSteps = 5000;
  if (mMax - mMin <= kMostWholes) {
    for (double plain = std::ceil(mMin); plain <= mMax; ++plain) {
      if (Essence(mDisplay(plain)) == essence) return plain;
    }
  }
  std::optional<double> first, last;
  for (int step = 0; step <= kSteps; ++step) {
    const double normalised = double(step) / kSteps;
    if (Essence(mDisplay(Plain(normalised))) == essence) {
      if (!first) first = normalised;
      last = normalised;
    } else if (first) {
      break;
    }
  }
  return first ? std::optional(Plain((*first + *last) / 2)) : std::nullopt;
}

std::optional<double> IParam::FromShownNumber(double number) const {
  if (!mDisplay) return number;
  const auto shown = [this, unit = UnitOf(*this)](double plain) {
    return ReadNumber(Essence(mDisplay(plain)), unit);
  };
  const auto atMin = shown(mMin), atMax = shown(mMax);
  if (!atMin || !atMax) return std::nullopt;  // it shows no numbers
  // The display may count in another unit than the value and rounds: an end, or the middle of all
  // values that it shows as this number.
  if (number == *atMin) return mMin;
  if (number == *atMax) return mMax;
  const double sign = *atMax < *atMin ? -1 : 1;
  const auto edge = [&](bool behind) {
    double low = 0, high = 1;
    for (int halving = 0; halving < 50; ++halving) {
      const double middle = (low + high) / 2;
      const double way = (shown(Plain(middle)).value_or(number) - number) * sign;
      (behind ? way > 0 : way >= 0) ? high = middle : low = middle;
    }
    return Plain(high);
  };
  const double from = edge(false), to = edge(true);
  return number >= from && number <= to ? number : (from + to) / 2;
}

std::string IParam::Name() const {
  std::lock_guard lock(nameMutex);
  return mName;
}

void IParam::SetName(const std::string& name) {
  std::lock_guard lock(nameMutex);
  mName = name;
}

}  // namespace iplug
