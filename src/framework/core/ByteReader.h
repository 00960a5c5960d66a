#pragma once

#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <type_traits>

namespace iplug {

// Reads little-endian values one after another out of bytes that nobody vouches for. The first read
// that would pass the end fails, and so does everything after it: check Ok once, at the end of what
// belongs together. Positions are 64 bits wide, so that no stored length can make one wrap.
class ByteReader {
 public:
  explicit ByteReader(std::span<const uint8_t> bytes, int64_t position = 0) : mBytes(bytes) {
    Seek(position);
  }

  bool Ok() const { return mOk; }
  int64_t Position() const { return mPosition; }
  int64_t Left() const { return mOk ? int64_t(mBytes.size()) - mPosition : 0; }

  // Reads on from there, also after a failure. A position outside the bytes fails.
  void Seek(int64_t position) {
    mOk = position >= 0 && position <= int64_t(mBytes.size());
    if (mOk) mPosition = position;
  }
  void Skip(int64_t count) { Take(count); }
  void Fail() { mOk = false; }

  // `otherwise`: what a value past the end counts as.
  template <typename T>
  T Get(T otherwise = T{}) {
    static_assert(std::is_arithmetic_v<T> && std::endian::native == std::endian::little);
    if (const uint8_t* bytes = Take(sizeof(T))) std::memcpy(&otherwise, bytes, sizeof(T));
    return otherwise;
  }
  bool Flag() { return Get<uint8_t>() != 0; }
  // `otherwise` also for what is not finite: one such value can silence an instrument for good.
  double Number(double otherwise = 0) {
    const double value = Get(otherwise);
    return std::isfinite(value) ? value : otherwise;
  }

  // Empty when that many bytes aren't left.
  std::span<const uint8_t> Bytes(int64_t count) {
    const uint8_t* bytes = Take(count);
    return bytes ? std::span(bytes, size_t(count)) : std::span<const uint8_t>();
  }
  // int32 length, then the bytes; the text ends at a NUL among them.
  std::string Text() {
    const int32_t length = Get<int32_t>();
    if (length <= 0) return {};
    const auto* text = reinterpret_cast<const char*>(Bytes(length).data());
    return text ? std::string(text, strnlen(text, size_t(length))) : std::string();
  }

  // Passes the value when it is the next one; else nothing happens.
  bool PassIf(int32_t expected) {
    int32_t value = 0;
    if (Left() < int64_t(sizeof value)) return false;
    std::memcpy(&value, mBytes.data() + mPosition, sizeof value);
    if (value != expected) return false;
    mPosition += int64_t(sizeof value);
    return true;
  }

 private:
  const uint8_t* Take(int64_t count) {
    mOk = mOk && count >= 0 && count <= int64_t(mBytes.size()) - mPosition;
    if (!mOk) return nullptr;
    const uint8_t* bytes = mBytes.data() + mPosition;
    mPosition += count;
    return bytes;
  }

  std::span<const uint8_t> mBytes;
  int64_t mPosition = 0;
  bool mOk = true;
};

}  // namespace iplug
