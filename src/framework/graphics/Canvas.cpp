/*
 * Turns drawing calls in layout units into commands in window pixels and appends them to the
 * current target's list. A shape maps its corners through the target's transform, has Begin work
 * out colour, box and visible part, stores its lengths relative to the box, and ends in Record,
 * which hashes the command and adds it. The calls share mTarget with its list, clip, transform and
 * path. SetSurface has to come before BeginList, because the window and scale are copied into the
 * target there.
 */
#include "framework/graphics/Canvas.h"

#include <algorithm>
#include <cmath>

#include "framework/graphics/CanvasRaster.h"
#include "framework/graphics/Hash.h"

namespace iplug::igraphics {

namespace {

uint64_t HashRect(uint64_t hash, const PixelRect& r) {
  return HashIn(HashIn(hash, r.left, r.top), r.right, r.bottom);
}

uint64_t HashPlacement(uint64_t hash, const Placement& placement) {
  return HashIn(HashIn(hash, placement.scaleX, placement.scaleY), placement.x, placement.y);
}

// A mask that is mostly out of sight, as of a curve that is scrolled through.
bool IsWasteful(int width, int height, const PixelRect& visible) {
  // A mask of 1000 x 100 pixels is 100000 in area: with 20000 of them visible it is wasteful (over
  // 80000), with 30000 it isn't. Masks up to 65536 pixels are kept whole however little of them
  // shows.
  constexpr int64_t kSmall = 65536;
  const int64_t area = int64_t(width) * height;
  return area > kSmall && area > 4 * visible.Area();
}

}  // namespace

Canvas::Canvas() : Canvas(CanvasRaster::DefaultThreads()) {}
Canvas::Canvas(int threads) : mRaster(std::make_unique<CanvasRaster>(threads)) {}
// Has to be defined where CanvasRaster is a complete type, since the header only declares it and
// unique_ptr must delete it.
Canvas::~Canvas() = default;

// Leaves mTarget alone: a list that is already being recorded keeps its old limits and scale until
// the next BeginList.
void Canvas::SetSurface(int pixelWidth, int pixelHeight, float drawScale, float screenScale) {
  mWindow = {0, 0, pixelWidth, pixelHeight};
  mDrawScale = drawScale;
  mScreenScale = screenScale;
}

// Uses the surface's scale only, not the transform or clip in force. Edges round outwards, so
// snapped edges at 1.5 and 4.5 give the pixels from 1 up to 5.
PixelRect Canvas::ToPixels(const IRECT& r) const {
  const float scale = TotalScale();
  return {FloorPixel(Snap(r.L * scale)), FloorPixel(Snap(r.T * scale)),
          CeilPixel(Snap(r.R * scale)), CeilPixel(Snap(r.B * scale))};
}

// The target keeps a plain pointer to `list`, so the list has to live until EndList.
void Canvas::BeginList(CommandList& list) {
  list.Clear();
  StartTarget(&list, mWindow);
}

// Without a list Begin turns every shape down, so later calls record nothing.
void Canvas::EndList() { mTarget.list = nullptr; }

// The first transform already holds the total scale, so Map leads straight from layout units to
// pixels. Dropping `saved` keeps RestoreTransform from bringing back a transform of an earlier
// list.
void Canvas::StartTarget(CommandList* list, const PixelRect& limits) {
  mTarget.list = list;
  mTarget.limits = mTarget.clip = limits;
  mTarget.transform = {TotalScale(), TotalScale(), 0, 0};
  mTarget.saved.clear();
  mTarget.path.Clear();
}

// --- Recording

uint32_t Canvas::Pack(const IColor& colour, float weight) {
  const auto channel = [](int v) { return uint32_t(std::clamp(v, 0, 255)); };
  // Written as a negation so that a NaN weight also ends as fully transparent.
  if (!(weight > 0)) return 0;
  // Alpha 255 at weight 0.5 is 127.5, and the added half makes it 128. Weights above 1 count as 1.
  const auto alpha = uint32_t(float(channel(colour.A)) * std::min(weight, 1.0f) + 0.5f);
  return alpha << 24 | channel(colour.R) << 16 | channel(colour.G) << 8 | channel(colour.B);
}

bool Canvas::Begin(Command& command, const IColor& colour, float weight, float left, float top,
                   float right, float bottom) const {
  command.argb = Pack(colour, weight);
  // Tests the packed alpha, so a colour so faint that it rounds to 0 is dropped too. The negated
  // comparison also refuses NaN edges.
  if (!mTarget.list || command.argb >> 24 == 0 || !(left < right && top < bottom)) return false;
  command.box = {FloorPixel(left), FloorPixel(top), CeilPixel(right), CeilPixel(bottom)};
  command.visible = command.box.Intersect(mTarget.clip);
  if (command.visible.IsEmpty()) return false;
  // The mask starts at the full size of the box; callers shrink it afterwards when they need less.
  command.maskWidth = command.box.Width();
  command.maskHeight = command.box.Height();
  return true;
}

// Call it before any length is made relative to the box, because it may move the box's corner.
void Canvas::CutMask(Command& command) {
  if (!IsWasteful(command.maskWidth, command.maskHeight, command.visible)) return;
  command.box = command.visible;
  command.maskWidth = command.box.Width();
  command.maskHeight = command.box.Height();
}

// Builds two hashes in one pass. maskKey covers only form: shape, sizes, style, and lengths
// relative to the box, so the same shape in another colour or place gets the same key. The
// command's hash goes on with fill, position and visible part. Glyphs, contours and points must
// already be in the list, as they are read from there.
void Canvas::Record(Command& command) {
  const CommandList& list = *mTarget.list;
  uint64_t hash = HashIn(uint64_t(command.shape) + 1, command.maskWidth, command.maskHeight);
  // A mask whose middle is stretched is read in another way than one of the shape's own size.
  hash = HashIn(hash, command.maskWidth < command.box.Width(),
                command.maskHeight < command.box.Height());
  hash = HashIn(hash, command.style);
  for (float length : command.geometry) hash = HashIn(hash, std::bit_cast<uint32_t>(length));
  if (command.shape == Command::Shape::Text) {
    for (uint32_t i = 0; i < command.count; ++i) {
      const PlacedGlyph& glyph = list.glyphs[command.first + i];
      hash = HashIn(hash, int(glyph.glyph), std::bit_cast<int>(glyph.x));
    }
  } else {
    for (uint32_t i = 0; i < command.count; ++i) {
      const Contour& contour = list.contours[command.first + i];
      // Count and closing are hashed so that equal points split into other contours differ.
      // contour.first is left out, since it depends only on what was recorded earlier.
      hash = HashIn(hash, int(contour.count), contour.closed);
      for (uint32_t p = contour.first; p < contour.first + contour.count; ++p)
        hash = HashIn(hash, list.points[p].x, list.points[p].y);
    }
  }
  command.maskKey = hash;
  hash = HashIn(HashIn(hash, command.argb), uint64_t(command.fill));
  if (command.fill == Command::Fill::Picture) {  // what it shows is added when it is painted
    const PictureFill& fill = list.pictures[command.fillIndex];
    hash = HashIn(hash, uint64_t(fill.image));
    hash = HashPlacement(hash, fill.toPicture);
  } else if (command.fill == Command::Fill::Radial) {
    // Hashes the gradient's content, not its index, which changes with the number of gradients
    // before it.
    const RadialFill& fill = list.radials[command.fillIndex];
    hash = HashPlacement(hash, fill.toCircle);
    for (const ColourStop& stop : fill.stops)
      hash = HashIn(hash, std::bit_cast<int>(stop.offset), int(stop.argb));
  }
  command.hash = HashRect(HashRect(hash, command.box), command.visible);
  mTarget.list->Add(command);
}

// --- Clip and transforms

void Canvas::PathClipRegion(const IRECT& r) {
  // The clip is kept in pixels: later transforms don't move it and RestoreTransform doesn't bring
  // an older one back. Sorting the corners below copes with a negative scale.
  const PixelPoint a = mTarget.transform.Map(r.L, r.T), b = mTarget.transform.Map(r.R, r.B);
  // To the nearest pixel: neighbouring clips neither overlap nor leave a gap.
  const PixelRect clip{NearestPixel(std::min(a.x, b.x)), NearestPixel(std::min(a.y, b.y)),
                       NearestPixel(std::max(a.x, b.x)), NearestPixel(std::max(a.y, b.y))};
  // An empty clip makes Begin refuse whatever follows.
  mTarget.clip = r.IsEmpty() ? PixelRect{} : clip.Intersect(mTarget.limits);
}

void Canvas::PathClipRegion() { mTarget.clip = mTarget.limits; }

void Canvas::SaveTransform() { mTarget.saved.push_back(mTarget.transform); }

void Canvas::RestoreTransform() {
  // A restore without a matching save is ignored.
  if (mTarget.saved.empty()) return;
  mTarget.transform = mTarget.saved.back();
  mTarget.saved.pop_back();
}

void Canvas::Translate(float dx, float dy) {
  // The new step acts before the transform in force, so after Scale(2, 2) a Translate(10, 0) moves
  // by 20 outer units.
  mTarget.transform = mTarget.transform.After({1, 1, dx, dy});
}

void Canvas::Scale(float x, float y) { mTarget.transform = mTarget.transform.After({x, y, 0, 0}); }

// --- Rectangles

void Canvas::FillRect(const IColor& colour, const IRECT& r, float weight) {
  if (!r.IsEmpty()) AddRectangle({}, colour, r, weight);
}

// `command` arrives with its fill set and, for a fill other than a plain colour, with the area
// that the fill covers opaquely.
void Canvas::AddRectangle(Command command, const IColor& colour, const IRECT& r, float weight) {
  const PixelPoint a = mTarget.transform.Map(r.L, r.T), b = mTarget.transform.Map(r.R, r.B);
  const float left = Snap(std::min(a.x, b.x)), right = Snap(std::max(a.x, b.x));
  const float top = Snap(std::min(a.y, b.y)), bottom = Snap(std::max(a.y, b.y));
  if (!Begin(command, colour, weight, left, top, right, bottom)) return;
  // Needs no mask size: the four edges describe the shape. Snapped edges at 10.25 and 20.5 give a
  // box from 10 to 21 and the lengths 0.25 and 10.5.
  command.maskWidth = command.maskHeight = 0;
  const float x = float(command.box.left), y = float(command.box.top);
  const float geometry[] = {left - x, top - y, right - x, bottom - y};
  std::copy(std::begin(geometry), std::end(geometry), command.geometry);

  // Rounds inwards, since border pixels are covered only in part: 10.25 to 20.5 is opaque from 11
  // to 20.
  if (command.fill == Command::Fill::Colour)
    command.opaque = {CeilPixel(left), CeilPixel(top), FloorPixel(right), FloorPixel(bottom)};
  command.opaque =
      command.argb >> 24 == 255 ? command.opaque.Intersect(command.visible) : PixelRect{};
  Record(command);
}

void Canvas::DrawRect(const IColor& colour, const IRECT& r, float thickness, float weight) {
  // The test matters because AddRoundRect takes thickness 0 as a request to fill.
  if (thickness > 0) AddRoundRect(colour, r, 0, thickness, weight);
}

void Canvas::FillRoundRect(const IColor& colour, const IRECT& r, float radius, float weight) {
  if (!(radius > 0))
    FillRect(colour, r, weight);
  else
    AddRoundRect(colour, r, radius, 0, weight);
}

void Canvas::DrawRoundRect(const IColor& colour, const IRECT& r, float radius, float thickness,
                           float weight) {
  if (thickness > 0) AddRoundRect(colour, r, radius, thickness, weight);
}

void Canvas::FillCircle(const IColor& colour, float x, float y, float radius, float weight) {
  AddRoundRect(colour, {x - radius, y - radius, x + radius, y + radius}, radius, 0, weight);
}

void Canvas::DrawCircle(const IColor& colour, float x, float y, float radius, float thickness,
                        float weight) {
  if (thickness > 0 && radius > 0) DrawArc(colour, x, y, radius, 0, 360, thickness, weight);
}

// The shadow isn't cut out beneath `inner`, so draw it before what casts it.
void Canvas::DrawDropShadow(const IRECT& inner, const IRECT& outer, float offset, float radius,
                            float blur, float weight) {
  if (inner.IsEmpty() || outer.IsEmpty()) return;
  const Placement& t = mTarget.transform;
  const float size = t.Size();
  const PixelPoint a = t.Map(inner.L + offset, inner.T + offset);
  const PixelPoint b = t.Map(inner.R + offset, inner.B + offset);
  const PixelPoint c = t.Map(outer.L, outer.T), d = t.Map(outer.R, outer.B);
  const PixelRect within{NearestPixel(c.x), NearestPixel(c.y), NearestPixel(d.x),
                         NearestPixel(d.y)};
  AddSoftRect(IColor{255, 0, 0, 0},
              {Snap(a.x), Snap(a.y), Snap(b.x), Snap(b.y), std::max(Snap(radius * size), 0.0f), 0,
               std::max(Snap(blur * size), 0.0f)},
              within, weight);
}

void Canvas::AddRoundRect(const IColor& colour, const IRECT& r, float radius, float thickness,
                          float weight) {
  if (r.IsEmpty()) return;
  // Corners can't overlap: in a 40 x 10 rectangle a radius of 8 becomes 5.
  radius = std::clamp(radius, 0.0f, std::min(r.Width(), r.Height()) / 2);
  const Placement& t = mTarget.transform;
  if (t.KeepsShape()) {
    const PixelPoint a = t.Map(r.L, r.T), b = t.Map(r.R, r.B);
    AddSoftRect(colour,
                {Snap(a.x), Snap(a.y), Snap(b.x), Snap(b.y), Snap(radius * t.scaleX),
                 Snap(thickness * t.scaleX), 0},
                mTarget.clip, weight);
    return;
  }
  // Under a scale that doesn't keep the shape, one radius can't describe the corners, so they
  // become lines.
  Path path;
  RoundRectTo(path, r, radius);
  AddPath({.shape = thickness > 0 ? Command::Shape::Outline : Command::Shape::Area}, path, colour,
          thickness * t.Size(), weight);
}

// Lengths of `shape` are pixels of the window. Long straight middles are cut out of the mask.
void Canvas::AddSoftRect(const IColor& colour, const RoundRectShape& shape, const PixelRect& within,
                         float weight) {
  Command command;
  command.shape = Command::Shape::RoundRect;
  // Outline and blur reach half their length beyond the edge: thickness 2 and blur 6 add 4 pixels
  // on each side.
  const float edge = (shape.thickness + shape.blur) / 2;
  if (!Begin(command, colour, weight, shape.left - edge, shape.top - edge, shape.right + edge,
             shape.bottom + edge))
    return;
  command.visible = command.visible.Intersect(within);
  if (command.visible.IsEmpty()) return;

  // Beyond `end` pixels from either side the columns are alike, so one stands for the whole
  // middle. Radius 8 and thickness 1 give 11, hence a mask 23 wide even for a box of 300; cutX is
  // then 277 and moves the right edge into the mask.
  const int end = int(std::ceil(shape.radius + shape.thickness + shape.blur)) + 2;
  command.maskWidth = std::min(command.box.Width(), 2 * end + 1);
  command.maskHeight = std::min(command.box.Height(), 2 * end + 1);
  // If this cuts, mask and box become equal, so cutX and cutY turn 0 and nothing is stretched.
  CutMask(command);
  const float x = float(command.box.left), y = float(command.box.top);
  const float cutX = float(command.box.Width() - command.maskWidth);
  const float cutY = float(command.box.Height() - command.maskHeight);
  const float geometry[] = {
      shape.left - x,  shape.top - y, shape.right - x - cutX, shape.bottom - y - cutY, shape.radius,
      shape.thickness, shape.blur};
  std::copy(std::begin(geometry), std::end(geometry), command.geometry);

  if (command.argb >> 24 == 255 && shape.thickness == 0 && shape.blur == 0) {
    // The corners belong to neither of the two largest full rectangles.
    const PixelRect upright{CeilPixel(shape.left + shape.radius), CeilPixel(shape.top),
                            FloorPixel(shape.right - shape.radius), FloorPixel(shape.bottom)};
    // For 200 x 100 with radius 10, `upright` has 18000 pixels and `lying` 16000, so `upright` is
    // taken.
    const PixelRect lying{CeilPixel(shape.left), CeilPixel(shape.top + shape.radius),
                          FloorPixel(shape.right), FloorPixel(shape.bottom - shape.radius)};
    command.opaque = command.visible.Intersect(upright.Area() > lying.Area() ? upright : lying);
  }
  Record(command);
}

}  // namespace iplug::igraphics
