#pragma once

#include <algorithm>
#include <cmath>
#include <string>

namespace iplug::igraphics {

// Rectangle in layout units, y down. Four zeros mean "absent".
struct IRECT {
  float L = 0, T = 0, R = 0, B = 0;

  float Width() const { return R - L; }
  float Height() const { return B - T; }
  float CentreX() const { return (L + R) / 2; }
  float CentreY() const { return (T + B) / 2; }

  bool IsAbsent() const { return L == 0 && T == 0 && R == 0 && B == 0; }
  bool IsEmpty() const { return !(R > L && B > T); }

  // Left and top edges belong to the rectangle, right and bottom edges don't.
  bool Contains(float x, float y) const { return x >= L && x < R && y >= T && y < B; }
  bool Contains(const IRECT& r) const { return r.L >= L && r.R <= R && r.T >= T && r.B <= B; }
  bool Intersects(const IRECT& r) const { return L < r.R && r.L < R && T < r.B && r.T < B; }

  // The common part; absent when there is none.
  IRECT Intersect(const IRECT& r) const {
    if (!Intersects(r)) return {};
    return {std::max(L, r.L), std::max(T, r.T), std::min(R, r.R), std::min(B, r.B)};
  }
  // The smallest rectangle around both; an absent one adds nothing.
  IRECT Union(const IRECT& r) const {
    if (r.IsAbsent()) return *this;
    if (IsAbsent()) return r;
    return {std::min(L, r.L), std::min(T, r.T), std::max(R, r.R), std::max(B, r.B)};
  }
  // Moves every edge outwards; negative values shrink.
  IRECT Grow(float d) const { return Grow(d, d); }
  IRECT Grow(float dx, float dy) const { return {L - dx, T - dy, R + dx, B + dy}; }
  IRECT Move(float dx, float dy) const { return {L + dx, T + dy, R + dx, B + dy}; }

  bool AlmostEquals(const IRECT& r, float tolerance = 0.001f) const {
    return std::fabs(L - r.L) <= tolerance && std::fabs(T - r.T) <= tolerance &&
           std::fabs(R - r.R) <= tolerance && std::fabs(B - r.B) <= tolerance;
  }
  bool operator==(const IRECT&) const = default;
};

// Alpha, red, green, blue, 0..255; values outside are clamped when drawn.
struct IColor {
  int A = 255, R = 0, G = 0, B = 0;

  static IColor Opaque(int r, int g, int b) { return {255, r, g, b}; }
  IColor WithAlpha(int a) const { return {a, R, G, B}; }
  bool operator==(const IColor&) const = default;
};

enum class Align { Left, Centre, Right };
enum class VAlign { Top, Middle, Bottom };

// How a text is drawn. The size is the height of a line: ascent plus descent.
struct IText {
  float size = 14;
  IColor colour{};
  std::string font = "Roboto-Regular";
  Align align = Align::Centre;
  VAlign valign = VAlign::Middle;
  float angle = 0;  // degrees, clockwise, around the middle of the rectangle
  IColor entryBackground{255, 30, 33, 44};  // the text entry that a control opens in this style
  IColor entryText{255, 235, 238, 245};

  bool operator==(const IText&) const = default;
};

// Colours and options that the stock controls share.
struct IVStyle {
  IColor background{0, 0, 0, 0};
  IColor foreground{255, 200, 200, 200};
  IColor pressed{255, 240, 240, 245};
  IColor frame{255, 60, 60, 70};
  IColor highlight{60, 255, 255, 255};
  IColor shadow{60, 0, 0, 0};
  bool showLabel = true;
  bool showValue = true;
  bool drawFrame = false;
  bool drawShadows = true;
  float frameWidth = 1;
  float shadowOffset = 3;
  float roundness = 0.1f;  // corner radius as a share of half the height
  IText labelText;
  IText valueText;
  bool hideCursor = true;  // while a value is dragged
};

// Buttons and modifier keys of a pointer event.
struct IMouseMod {
  bool L = false, R = false, S = false, C = false, A = false;  // left, right; Shift, Ctrl, Alt
  int touch = 0;  // 0 = mouse; a finger keeps its own number from press to release
  // The wheel tilts or two fingers swipe to the side, which scrolls as Shift does but turns no
  // value.
  bool sideways = false;
};

struct IGestureInfo {
  enum class Type { Pinch };
  enum class State { Began, InProgress, Ended, Cancelled };

  Type type = Type::Pinch;
  State state = State::Began;
  float x = 0, y = 0;  // middle of the fingers
  float scale = 1;     // since the gesture began
  float angle =
      -1;  // of the line between the fingers: 0 horizontal .. 90 vertical, below 0 unknown
};

}  // namespace iplug::igraphics
