#pragma once

#include <atomic>
#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace iplug {

// How a parameter's plain values spread over its normalised range 0..1.
struct ParamShape {
  enum class Kind { Linear, PowCurve, Exp } kind = Kind::Linear;
  double exponent = 1.0;
};
inline constexpr ParamShape ShapeLinear{};
inline constexpr ParamShape ShapeExp{ParamShape::Kind::Exp, 1.0};  // min (max / min)^n
constexpr ParamShape ShapePowCurve(double exponent) {              // min + n^exponent (max - min)
  return {ParamShape::Kind::PowCurve, exponent};
}

// One parameter: name, range, shape, texts and the value. `plain` is the parameter's own unit,
// `normalised` is 0..1. The value may be read and set from any thread; everything else is fixed
// once the plug-in is constructed, except the name (one lock for all names).
class IParam {
 public:
  enum class Type { Bool, Int, Enum, Double };
  enum Flags { kNone = 0, kCannotAutomate = 1 };
  using DisplayFunction = std::function<std::string(double plain)>;

  IParam();
  IParam(const IParam&) = delete;
  IParam& operator=(const IParam&) = delete;

  void DefineDouble(const std::string& name, double def, double min, double max, double step,
                    const std::string& label = "", int flags = 0, const std::string& group = "",
                    ParamShape shape = ShapeLinear);
  void DefineInt(const std::string& name, int def, int min, int max, const std::string& label = "",
                 int flags = 0, const std::string& group = "");
  void DefineEnum(const std::string& name, int def, std::vector<std::string> texts, int flags = 0,
                  const std::string& group = "");
  void DefineBool(const std::string& name, bool def, const std::string& label = "",
                  const std::string& group = "", const std::string& off = "off",
                  const std::string& on = "on", int flags = 0);
  // All properties, texts and the display function; the value becomes the default.
  void DefineCopy(const IParam& other, const std::string& name);

  double Value() const { return mValue.load(std::memory_order_relaxed); }
  bool Bool() const { return Value() >= 0.5; }
  int Int() const { return int(Value()); }
  void Set(double plain);  // constrains and stores; nobody is told
  double Normalized() const { return Normalize(Value()); }
  void SetNormalized(double normalised);

  // ---- Moved for a while, such as by an arrangement that plays
  // What was set last stays the parameter's own value: hosts, undo and saved states know that one.
  void Move(double normalised);
  void Return();  // to its own value; what sounds follows with Settle
  void Settle();
  double OwnValue() const { return mOwnValue.load(std::memory_order_relaxed); }
  double OwnNormalized() const { return Normalize(OwnValue()); }
  double HeardValue() const { return mHeardValue.load(std::memory_order_relaxed); }

  double Normalize(double plain) const;
  double Plain(double normalised) const;
  double Constrain(double plain) const;  // a value that is not finite gives the default

  double Default() const { return mDefault; }
  double DefaultNormalized() const { return Normalize(mDefault); }
  double Min() const { return mMin; }
  double Max() const { return mMax; }
  double Step() const { return mStep; }
  Type Kind() const { return mType; }
  bool CanAutomate() const { return !(mFlags & kCannotAutomate); }

  // Texts of single values, in value order.
  int DisplayTextCount() const { return int(mTexts.size()); }
  std::string DisplayTextAt(int index, double* value = nullptr) const;
  bool HasDisplayText(double plain) const;
  // Display function, else the value's own text, else the number; never with the unit label.
  std::string Display() const { return Display(Value()); }
  std::string Display(double plain) const;
  // For captions: with the unit, unless the value has a text of its own.
  std::string DisplayWithLabel(double plain) const;
  // The plain value that a typed text means, in range: a text that Display gives, or a number with
  // or without its unit, such as "1/8", "1.5 kHz" or "-3". None: it is neither.
  std::optional<double> FromText(std::string_view text) const;
  void SetDisplayFunction(DisplayFunction function) { mDisplay = std::move(function); }

  std::string Name() const;
  void SetName(const std::string& name);
  const std::string& Label() const { return mLabel; }
  const std::string& Group() const { return mGroup; }

 private:
  struct ValueText {
    double value;
    std::string text;
  };
  std::optional<double> FromShownText(const std::string& essence) const;
  std::optional<double> FromShownNumber(double number) const;
  const std::string* TextOf(double plain) const;  // null: the value has no text of its own

  Type mType = Type::Double;
  ParamShape mShape;
  double mDefault = 0, mMin = 0, mMax = 1, mStep = 1;
  int mFlags = 0;
  std::string mName, mLabel, mGroup;
  std::vector<ValueText> mTexts;
  DisplayFunction mDisplay;
  std::atomic<double> mValue{0.0}, mOwnValue{0.0}, mHeardValue{0.0};
};

}  // namespace iplug
