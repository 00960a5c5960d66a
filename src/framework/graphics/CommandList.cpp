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

uint64_t PictureFill::Version() const {
  if (pixels) return pixels->version;
  const StoredImage* stored = FindImage(image);
  return stored ? stored->pixels.version : 0;
}

}  // namespace iplug::igraphics
