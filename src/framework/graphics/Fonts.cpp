#include "framework/graphics/Fonts.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <string>
#include <unordered_map>

#include "framework/graphics/Hash.h"
#include "framework/os/Resources.h"
#include "framework/os/Text.h"

namespace iplug::igraphics {

namespace {

constexpr char kDefaultFont[] = "Roboto-Regular";
constexpr size_t kRunsPerGeneration = 8000;

// Characters that steer the text and have no picture: joiners, marks of direction, variants.
bool IsInvisible(char32_t c) {
  return (c >= 0x200B && c <= 0x200F) || (c >= 0x2028 && c <= 0x202E) ||
         (c >= 0x2060 && c <= 0x2064) || (c >= 0xFE00 && c <= 0xFE0F) || c == 0xFEFF || c == 0xAD;
}

// How far a glyph takes the text on, and its ink from the baseline; for an em of 1.
struct GlyphSize {
  float advance = 0, left = 0, top = 0, right = 0, bottom = 0;
};

// The faces that texts use, and the texts that were laid out lately.
class FontShelf {
 public:
  FontShelf() { FT_Init_FreeType(&mLibrary); }
  ~FontShelf() {
    for (FT_Face face : mFaces) FT_Done_Face(face);
    FT_Done_FreeType(mLibrary);
    if (mFallbacks) FcFontSetDestroy(mFallbacks);
    if (mSystem) FcConfigDestroy(mSystem);
  }

  const GlyphRun& Run(std::string_view font, std::string_view text) {
    const uint64_t key = HashIn(HashIn(1, font), text);
    if (const auto known = mRecent.find(key); known != mRecent.end()) return known->second;
    if (mRecent.size() >= kRunsPerGeneration) {  // what nobody asked for since the last swap goes
      mOlder = std::move(mRecent);
      mRecent.clear();
    }
    if (auto older = mOlder.extract(key)) return mRecent.insert(std::move(older)).position->second;
    GlyphRun& run = mRecent[key];
    run = LayOut(font, text);
    run.hash = key;
    return run;
  }

  FT_Face Face(uint32_t glyph) const { return mFaces[glyph >> 16]; }

 private:
  GlyphRun LayOut(std::string_view font, std::string_view text) {
    GlyphRun run;
    const int main = FaceByName(font);
    if (main < 0) return run;
    const FT_Face face = mFaces[size_t(main)];
    const float lineHeight = float(face->ascender - face->descender);
    run.emPerSize = float(face->units_per_EM) / lineHeight;
    run.baselinePerSize = float(face->ascender) / lineHeight;
    while (!text.empty()) {
      char32_t character = TakeCharacter(text);
      if (character < ' ') character = ' ';
      if (IsInvisible(character)) continue;
      const uint32_t glyph = GlyphFor(main, character);
      const GlyphSize& size = SizeOf(glyph);
      if (size.right > size.left && size.bottom > size.top) {
        run.glyphs.push_back({glyph, run.width});
        run.left = std::min(run.left, run.width + size.left);
        run.right = std::max(run.right, run.width + size.right);
        run.top = std::min(run.top, size.top);
        run.bottom = std::max(run.bottom, size.bottom);
      }
      run.width += size.advance;
    }
    return run;
  }

  // Loading a glyph costs more than all else about a text that is new.
  const GlyphSize& SizeOf(uint32_t glyph) {
    const auto [known, isNew] = mSizes.try_emplace(glyph);
    const FT_Face face = Face(glyph);
    if (isNew && !FT_Load_Glyph(face, glyph & 0xFFFF, FT_LOAD_NO_SCALE)) {
      const FT_Glyph_Metrics& m = face->glyph->metrics;
      const float unit = 1 / float(face->units_per_EM);
      known->second = {float(m.horiAdvance) * unit, float(m.horiBearingX) * unit,
                       -float(m.horiBearingY) * unit, float(m.horiBearingX + m.width) * unit,
                       float(m.height - m.horiBearingY) * unit};
    }
    return known->second;
  }

  int FaceByName(std::string_view name) {
    const auto known = mNames.find(std::string(name));
    if (known != mNames.end()) return known->second;
    int face = -1;
    FT_Face opened = nullptr;
    const auto bytes = FindResource(std::string(name) + ".ttf");
    if (bytes && !FT_New_Memory_Face(mLibrary, bytes->data(), FT_Long(bytes->size()), 0, &opened))
      face = Keep(opened);
    if (face < 0 && name != kDefaultFont) face = FaceByName(kDefaultFont);
    return mNames[std::string(name)] = face;
  }

  int Keep(FT_Face face) {
    mFaces.push_back(face);
    return int(mFaces.size()) - 1;
  }

  uint32_t GlyphFor(int main, char32_t character) {
    if (const FT_UInt glyph = FT_Get_Char_Index(mFaces[size_t(main)], character))
      return uint32_t(main) << 16 | glyph;
    const auto [known, isNew] = mForeign.try_emplace(character, 0);
    if (isNew) known->second = FindForeign(character);
    // Nobody has it: the main face's own sign for a missing character.
    return known->second ? known->second : uint32_t(main) << 16;
  }

  // The first of the system's outline fonts, best one first, that has the character.
  uint32_t FindForeign(char32_t character) {
    if (!mSystem) mFallbacks = SortSystemFonts();
    for (int i = 0; mFallbacks && i < mFallbacks->nfont; ++i) {
      FcPattern* font = mFallbacks->fonts[i];
      FcCharSet* characters = nullptr;
      FcChar8* file = nullptr;
      FcBool outline = FcFalse;
      int index = 0;
      if (FcPatternGetCharSet(font, FC_CHARSET, 0, &characters) != FcResultMatch ||
          !FcCharSetHasChar(characters, character) ||
          FcPatternGetBool(font, FC_OUTLINE, 0, &outline) != FcResultMatch || !outline ||
          FcPatternGetString(font, FC_FILE, 0, &file) != FcResultMatch)
        continue;
      FcPatternGetInteger(font, FC_INDEX, 0, &index);
      std::string name = reinterpret_cast<const char*>(file);
      name.append("#").append(std::to_string(index));
      auto known = mNames.find(name);
      if (known == mNames.end()) {
        FT_Face opened = nullptr;
        const bool good =
            !FT_New_Face(mLibrary, reinterpret_cast<const char*>(file), index, &opened);
        known = mNames.emplace(name, good ? Keep(opened) : -1).first;
      }
      if (known->second < 0) continue;
      const FT_UInt glyph = FT_Get_Char_Index(mFaces[size_t(known->second)], character);
      if (glyph) return uint32_t(known->second) << 16 | glyph;
    }
    return 0;
  }

  // With a configuration of our own: a host's stays as it is, and ours can be taken down.
  FcFontSet* SortSystemFonts() {
    mSystem = FcInitLoadConfigAndFonts();
    if (!mSystem) return nullptr;
    FcPattern* wanted = FcNameParse(reinterpret_cast<const FcChar8*>("sans-serif"));
    FcConfigSubstitute(mSystem, wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result;
    FcFontSet* sorted = FcFontSort(mSystem, wanted, FcTrue, nullptr, &result);
    FcPatternDestroy(wanted);
    return sorted;
  }

  FT_Library mLibrary = nullptr;
  std::vector<FT_Face> mFaces;                      // kept until the end: glyph numbers name them
  std::unordered_map<std::string, int> mNames;      // font, or file#index -> face, -1 = none
  std::unordered_map<char32_t, uint32_t> mForeign;  // character -> glyph of a system font
  std::unordered_map<uint32_t, GlyphSize> mSizes;
  FcConfig* mSystem = nullptr;
  FcFontSet* mFallbacks = nullptr;  // the system's fonts, best one first
  std::unordered_map<uint64_t, GlyphRun> mRecent, mOlder;
};

FontShelf& Shelf() {
  static FontShelf shelf;
  return shelf;
}

}  // namespace

const GlyphRun& FindRun(std::string_view font, std::string_view text) {
  return Shelf().Run(font, text);
}

Mask RenderGlyph(uint32_t glyph, float emPixels, float shiftX, float shiftY, float degrees) {
  Mask mask;
  const FT_Face face = Shelf().Face(glyph);
  const auto size = FT_F26Dot6(std::lround(emPixels * 64));
  if (size <= 0 || FT_Set_Char_Size(face, size, size, 72, 72) ||
      FT_Load_Glyph(face, glyph & 0xFFFF, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) ||
      face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
    return mask;
  FT_Outline& outline = face->glyph->outline;
  if (degrees != 0) {  // FreeType counts y upwards, so clockwise is negative
    const double angle = -degrees * std::numbers::pi / 180;
    const auto cosine = FT_Fixed(std::lround(std::cos(angle) * 65536));
    const auto sine = FT_Fixed(std::lround(std::sin(angle) * 65536));
    const FT_Matrix turn{cosine, -sine, sine, cosine};
    FT_Outline_Transform(&outline, &turn);
  }
  FT_Outline_Translate(&outline, std::lround(shiftX * 64), -std::lround(shiftY * 64));
  if (FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL)) return mask;
  const FT_Bitmap& bitmap = face->glyph->bitmap;
  mask.Resize(int(bitmap.width), int(bitmap.rows));
  mask.left = face->glyph->bitmap_left;
  mask.top = -face->glyph->bitmap_top;
  for (int y = 0; y < mask.height; ++y)
    std::memcpy(mask.Row(y), bitmap.buffer + ptrdiff_t(y) * bitmap.pitch, size_t(mask.width));
  return mask;
}

}  // namespace iplug::igraphics
