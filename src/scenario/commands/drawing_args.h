// How drawing commands read what they share: surfaces, rectangles that may be left out, and zoom factors.
#pragma once

#include <charconv>
#include <optional>

#include "base/bytes.h"
#include "platform/log.h"
#include "scenario/engine/screen_object_host.h"
#include "words/args.h"

namespace vn {

// A byte that is not 0, unless it is left out.
inline bool byteIsSet(const Args& args, int i) { return !args.leftOut(i) && args.byte(i) != 0; }

// What commands answer that make an image of some size.
inline int32_t refuseImage() {
  logWarning("no image was made: it needs a size, and 32 bits, or 8 of a surface");
  return 0;
}

inline DibSurface* surfaceAt(const Args& args, int i) { return ResolveSurface(args.object<EngineBitmap>(i)); }

// Left, top, right and bottom from argument `i` on.
inline Rect rectAt(const Args& args, int i) {
  return {args.number(i), args.number(i + 1), args.number(i + 2), args.number(i + 3)};
}

class OptionalRect {
 public:
  OptionalRect() = default;
  OptionalRect(const Args& args, int i) : given_(!args.leftOut(i)), rect_(given_ ? rectAt(args, i) : Rect{}) {}
  const Rect* get() const { return given_ ? &rect_ : nullptr; }

 private:
  bool given_ = false;
  Rect rect_;
};

// The four sides into the variables of the arguments from `i` on.
inline void putRect(const Args& args, int i, const Rect& rect) {
  args.out(i).set(rect.left);
  args.out(i + 1).set(rect.top);
  args.out(i + 2).set(rect.right);
  args.out(i + 3).set(rect.bottom);
}

// Bytes in the script's memory: address and size. Address 0: none.
inline ByteView bytesAt(const Args& args, int i) {
  const uint32_t size = args.word(i + 1);
  const uint8_t* data = args.word(i) ? args.memory().at(args.word(i), size) : nullptr;
  return data ? ByteView(data, size) : ByteView();
}

// A decimal text; 1 when there is none.
inline double factorAt(const Args& args, int i) {
  const std::string_view text = args.text(i);
  double factor = text.empty() ? 1 : 0;
  std::from_chars(text.data(), text.data() + text.size(), factor);
  return factor;
}

}  // namespace vn
