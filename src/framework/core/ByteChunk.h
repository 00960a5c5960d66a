#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <type_traits>
#include <vector>

namespace iplug {

// Growing byte buffer for saved state, little-endian. A read starts at a position and returns the
// next one; a read past the end, or from -1, returns -1 and leaves the type's zero.
class ByteChunk {
 public:
  void Append(const void* bytes, size_t count) {
    const auto* first = static_cast<const uint8_t*>(bytes);
    mBytes.insert(mBytes.end(), first, first + count);
  }
  template <typename T>
  void Put(const T& value) {
    static_assert(std::is_trivially_copyable_v<T>);
    Append(&value, sizeof value);
  }
  // int32 length, then the bytes.
  void PutString(const std::string& text) {
    Put(int32_t(text.size()));
    Append(text.data(), text.size());
  }

  template <typename T>
  int Get(int position, T& out) const {
    static_assert(std::is_trivially_copyable_v<T>);
    out = T{};
    if (!Holds(position, sizeof out)) return -1;
    std::memcpy(&out, mBytes.data() + position, sizeof out);
    return position + int(sizeof out);
  }
  // The text is cut at its first NUL; a length of 0 or below gives "".
  int GetString(int position, std::string& out) const {
    out.clear();
    int32_t length = 0;
    position = Get(position, length);
    if (position < 0 || length <= 0) return position;
    if (!Holds(position, length)) return -1;
    const char* first = reinterpret_cast<const char*>(mBytes.data()) + position;
    out.assign(first, strnlen(first, size_t(length)));
    return position + length;
  }

  int Size() const { return int(mBytes.size()); }
  const uint8_t* Data() const { return mBytes.data(); }
  uint8_t* Data() { return mBytes.data(); }
  void Clear() { mBytes.clear(); }
  void Resize(int size) { mBytes.resize(size_t(size)); }

 private:
  bool Holds(int64_t position, int64_t count) const {
    return position >= 0 && position + count <= int64_t(mBytes.size());
  }

  std::vector<uint8_t> mBytes;
};

}  // namespace iplug
