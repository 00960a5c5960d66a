/*
 * Checks how DecodePicture and DecodeSvg turn the bytes of a file into RGBA pixels no larger than
 * a given limit. Pictures are made by an encoder or by hand, some are then altered in memory, and
 * single pixels are compared with the colours that went in. Other tests cover what must be
 * refused: broken data, false sizes, too little memory and a raised stop flag.
 */
#include "framework/media/PictureDecoder.h"

#include <gtest/gtest.h>

#include <string>

#include "framework/media/HeifFile.h"
#include "framework/os/Files.h"
#include "support/MediaFiles.h"
#include "support/ScratchFolder.h"

namespace iplug {
namespace {

// Only a view: the text must live until the decoder returns. A temporary within the same call
// does.
std::span<const uint8_t> Bytes(const std::string& text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Rows follow each other without padding, four bytes a pixel: at a width of 400, pixel (200, 10)
// starts at byte (10 * 400 + 200) * 4 = 16800.
std::array<int, 4> Pixel(const Picture& picture, int x, int y) {
  const uint8_t* p = &picture.rgba[size_t(y * picture.width + x) * 4];
  return {p[0], p[1], p[2], p[3]};
}

TEST(PictureDecoder, ReadsPicturesWhateverTheirNameAndAveragesThemDown) {
  const ScratchFolder folder;
  // Red above blue, with a white column on the left half of each 4 pixels in the lower part.
  for (const char* name : {"a.png", "a.jpg"}) {
    MakeMediaFile(folder / name,
                  "-f lavfi -i color=red:s=400x50 -f lavfi -i color=blue:s=400x50 "
                  "-filter_complex 'vstack,format=rgb24' -frames:v 1 -q:v 1");
    std::string file;
    ASSERT_TRUE(ReadWholeFile(folder / name, file));
    const auto whole = DecodePicture(Bytes(file), 400);
    ASSERT_TRUE(whole) << name;
    EXPECT_EQ(whole->width, 400);
    EXPECT_EQ(whole->height, 100);
    EXPECT_NEAR(Pixel(*whole, 200, 10)[0], 254, 2) << name;
    EXPECT_NEAR(Pixel(*whole, 200, 90)[2], 254, 2) << name;
    // 400 x 100 shrinks by 100 to 4 x 1, so each pixel averages 50 red and 50 blue rows: 254 / 2 =
    // 127. Picking single pixels instead would give pure red or blue.
    const auto small = DecodePicture(Bytes(file), 4);
    ASSERT_TRUE(small);
    EXPECT_EQ(small->width, 4);
    EXPECT_EQ(small->height, 1);
    const auto mean = Pixel(*small, 2, 0);
    EXPECT_NEAR(mean[0], 127, 2);
    EXPECT_NEAR(mean[2], 127, 2);
    EXPECT_EQ(mean[3], 255);
    const bool isPng = std::string(name) == "a.png";
    // A third of a PNG must be refused, while either answer passes for the JPEG.
    file.resize(file.size() / 3);
    // A JPEG may show something.
    EXPECT_FALSE(DecodePicture(Bytes(file), 400) && isPng);
  }
  EXPECT_FALSE(DecodePicture({}, 100));
  EXPECT_FALSE(DecodePicture(Bytes("GIF89a"), 100));
}

TEST(PictureDecoder, TurnsPhotosUpright) {
  const ScratchFolder folder;
  MakeMediaFile(folder / "a.jpg",
                "-f lavfi -i color=red:s=32x16 -f lavfi -i color=blue:s=32x16 "
                "-filter_complex 'vstack,format=yuvj444p' -frames:v 1 -q:v 1");
  std::string file;
  ASSERT_TRUE(ReadWholeFile(folder / "a.jpg", file));
  // A block of notes behind the start: orientation 6, taken with the camera turned to the left.
  const char notes[] =
      "\xFF\xE1\x00\x22"
      "Exif\0\0MM\0*\0\0\0\x08"
      "\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0";
  // The block goes right behind the two bytes that open a JPEG. Its length is given because it
  // contains zeros, at which a plain C string would end.
  file.insert(2, notes, 36);
  const auto picture = DecodePicture(Bytes(file), 400);
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture->width, 32);
  EXPECT_EQ(Pixel(*picture, 28, 16)[0] > 200, true);  // the upper half is on the right now
  EXPECT_EQ(Pixel(*picture, 4, 16)[2] > 200, true);
}

TEST(PictureDecoder, ReadsThePicturesOfPhones) {
  const auto picture = DecodePicture(Bytes(MakeHeif(64, 48, 200, 100, 50)), 32);
  ASSERT_TRUE(picture);
  // The limit holds for the longer side, and the shorter one keeps the proportion: 64 x 48 becomes
  // 32 x 24.
  EXPECT_EQ(picture->width, 32);
  EXPECT_EQ(picture->height, 24);
  EXPECT_NEAR(Pixel(*picture, 10, 10)[0], 200, 3);
  EXPECT_NEAR(Pixel(*picture, 10, 10)[2], 50, 3);
  EXPECT_EQ(Pixel(*picture, 10, 10)[3], 255);
}

// At four bytes a pixel this would be 14.4 GB, though only 33 bytes are there.
TEST(PictureDecoder, RefusesAbsurdSizesBeforeItTakesMemory) {
  // The start of a PNG that claims 60,000 x 60,000 pixels.
  const std::string file("\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\xEA\x60\0\0\xEA\x60\x08\x02\0\0\0....",
                         33);
  EXPECT_FALSE(DecodePicture(Bytes(file), 100));
}

// One of each kind, 640 x 480.
std::vector<std::string> MakePhotos() {
  const ScratchFolder folder;
  std::vector<std::string> files = {MakeHeif(640, 480, 200, 100, 50)};
  for (const char* name : {"a.png", "a.jpg"}) {
    MakeMediaFile(folder / name, "-f lavfi -i testsrc=s=640x480 -frames:v 1");
    // EXPECT, because ASSERT returns without a value and can't be used in a function that has a
    // result.
    EXPECT_TRUE(ReadWholeFile(folder / name, files.emplace_back()));
  }
  return files;
}

TEST(PictureDecoder, RefusesWhatNeedsMoreMemoryThanThereIs) {
  for (const std::string& file : MakePhotos()) {
    // At four bytes a pixel 640 x 480 takes 1,228,800 bytes, more than 1 << 20 (1,048,576) but
    // well within 4 << 20. Lack of memory is thrown, unlike a picture that can't be read.
    EXPECT_THROW(DecodePicture(Bytes(file), 64, Ground::kNothing, 1 << 20), std::bad_alloc);
    EXPECT_TRUE(DecodePicture(Bytes(file), 64, Ground::kNothing, 4 << 20));
  }
}

TEST(PictureDecoder, EndsWhenNobodyWaitsAnyMore) {
  const std::atomic<bool> stop{true};
  for (const std::string& file : MakePhotos()) {
    // The same call succeeds in the test above without the flag, so only the flag can explain the
    // refusal.
    EXPECT_FALSE(DecodePicture(Bytes(file), 64, Ground::kNothing, 4 << 20, &stop));
  }
}

// A few hundred bytes could take gigabytes.
TEST(PictureDecoder, PhotosAreAsLargeAsTheyTell) {
  std::string file = MakeHeif(4224, 4224, 200, 100, 50);
  EXPECT_TRUE(DecodePicture(Bytes(file), 64));
  // Behind the name "ispe" come four bytes of version and flags, then width and height, which now
  // claim 64 x 48. The coded picture is still 4224 x 4224, and the mismatch must be refused.
  file.replace(file.find("ispe") + 8, 8, std::string("\0\0\0\x40\0\0\0\x30", 8));
  EXPECT_FALSE(DecodePicture(Bytes(file), 64));
}

TEST(PictureDecoder, DrawsSvgAtItsOwnSizeButNoLarger) {
  const std::string box =
      "<rect width='100%' height='100%' fill='#ff8000' fill-opacity='0.5'/></svg>";
  const std::string head = "<svg xmlns='http://www.w3.org/2000/svg' ";
  const auto inches = DecodeSvg(Bytes(head + "width='1in' height='0.5in'>" + box), 2048);
  ASSERT_TRUE(inches);
  EXPECT_EQ(inches->width, 96);
  EXPECT_EQ(inches->height, 48);
  // Colours are not multiplied by alpha: red stays 255, though an opacity of 0.5 gives an alpha of
  // 128.
  EXPECT_EQ(Pixel(*inches, 50, 20), (std::array<int, 4>{255, 128, 0, 128}));
  const auto large = DecodeSvg(Bytes(head + "viewBox='5 5 4000 1000'>" + box), 2048);
  ASSERT_TRUE(large);
  // The scale is 2048 / 4000 = 0.512, which makes the height 512.
  EXPECT_EQ(large->width, 2048);
  EXPECT_EQ(large->height, 512);
  EXPECT_FALSE(DecodeSvg(Bytes(head + "/>"), 2048));
  EXPECT_FALSE(DecodeSvg(Bytes("no drawing"), 2048));
}

TEST(PictureDecoder, AnSvgLoadsNothingFromOutside) {
  const ScratchFolder folder;
  MakeMediaFile(folder / "a.png", "-f lavfi -i color=red:s=10x10 -frames:v 1");
  const std::string file =
      "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' "
      "width='10' height='10'><image width='10' height='10' xlink:href='file://" +
      folder / "a.png" + "'/></svg>";
  const auto picture = DecodeSvg(Bytes(file), 100);
  ASSERT_TRUE(picture);
  // The drawing itself succeeds, but where the existing red picture would show, it stays
  // transparent.
  EXPECT_EQ(Pixel(*picture, 5, 5)[3], 0);
}

}  // namespace
}  // namespace iplug
