// YMG, the engine's own picture format. All numbers are little-endian. After "YMG" comes the depth (8, 24 or 32 bits)
// or a marker, which tells the form of the header:
//
//   depth     width u16, height u16
//   1         depth u8, offset x i16, y i16, width u16, height u16
//   2         depth u8, width u16, height u16, offset x i16, y i16, extra u8; when `extra` is not 0, a chain of blocks:
//             length u32 (itself included), content, and one byte that is 0 after the last block
//
// Then the packed streams: 8 bits: a palette of 1024 bytes, then the indices; 24 bits: the colours (blue, green, red);
// 32 bits: the colours, then the alpha values. Rows run from top to bottom without gaps. Each stream ends with 0xFF;
// its codes are listed with the decoders.
#pragma once

#include "base/bytes.h"
#include "display/images/image_loader.h"

namespace vn {

struct YmgHeader {
  int depth = 0;  // 8, 24 or 32
  int32_t width = 0, height = 0;
  int32_t offsetX = 0, offsetY = 0;
  ByteView extra;    // from the extra flag to the last block's end
  ByteView streams;  // everything behind the header
};

bool isYmg(ByteView data);
// kYgpDone; kYgpOtherFormat; kYgpMalformed: cut short or without pixels; kYgpInvalid: another depth.
int readYmgHeader(ByteView data, YmgHeader& header);

struct YmgColor {
  uint8_t blue, green, red;
};

// Each unpacks the stream at the beginning of `data` and moves `data` behind it. False when the stream is damaged, or
// does not hold exactly `count` units; what it held until then is written.
bool unpackYmgBytes(ByteView& data, uint8_t* out, size_t count);
bool unpackYmgColors(ByteView& data, uint32_t* pixels, size_t count, size_t width);  // alpha 0
bool unpackYmgColors(ByteView& data, YmgColor* pixels, size_t count, size_t width);

}  // namespace vn
