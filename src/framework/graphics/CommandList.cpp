#include "framework/graphics/CommandList.h"

#include "framework/graphics/Hash.h"

namespace iplug::igraphics {

uint64_t CommandList::Hash() const {
  uint64_t hash = mHash;
  for (const PictureFill& picture : pictures) hash = HashIn(hash, picture.Version());
  return hash;
}

void CommandList::Clear() {
  commands.clear();
  contours.clear();
  points.clear();
  glyphs.clear();
  pictures.clear();
  radials.clear();
  mBounds = mOpaque = {};
  mHash = 1;
}

void CommandList::Add(const Command& command) {
  commands.push_back(command);
  mBounds = mBounds.Union(command.visible);
  if (command.opaque.Area() > mOpaque.Area()) mOpaque = command.opaque;
  mHash = HashIn(mHash, command.hash);
}

void CommandList::Append(const CommandList& other) {
  const auto firstContour = uint32_t(contours.size()), firstPoint = uint32_t(points.size());
  const auto firstGlyph = uint32_t(glyphs.size());
  const auto firstPicture = uint32_t(pictures.size()), firstRadial = uint32_t(radials.size());
  const size_t firstCommand = commands.size();
  const auto append = [](auto& to, const auto& from) {
    to.insert(to.end(), from.begin(), from.end());
  };
  append(commands, other.commands);
  append(contours, other.contours);
  append(points, other.points);
  append(glyphs, other.glyphs);
  append(pictures, other.pictures);
  append(radials, other.radials);
  for (size_t i = firstContour; i < contours.size(); ++i) contours[i].first += firstPoint;
  for (size_t i = firstCommand; i < commands.size(); ++i) {
    Command& command = commands[i];
    command.first += command.shape == Command::Shape::Text ? firstGlyph : firstContour;
    command.fillIndex += command.fill == Command::Fill::Radial ? firstRadial : firstPicture;
  }
  mBounds = mBounds.Union(other.mBounds);
  if (other.mOpaque.Area() > mOpaque.Area()) mOpaque = other.mOpaque;
  mHash = HashIn(mHash, other.mHash);
}

const PixelImage* PictureFill::Image() const {
  if (pixels) return pixels.get();
  const StoredImage* stored = FindImage(image);
  return stored ? &stored->pixels : nullptr;
}

}  // namespace iplug::igraphics
