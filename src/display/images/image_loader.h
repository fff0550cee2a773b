// What a picture format offers: YMG and bitmap loaders are built in, others come from plug-in libraries (".YGP"). A
// loader keeps no state between calls. The host (ygp_plugin_host.h) owns the loaders and chooses among them.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "display/kernels/dib_rows.h"

namespace vn {

// Result codes of decoding and saving, shared by all loaders.
enum EYgpErrorCode : int {
  kYgpDone = 0,
  kYgpStopped = -1,     // the progress callback asked to stop
  kYgpNotOffered = -2,  // the loader has no such operation
  kYgpNoFile = -3,      // the file cannot be read or made
  kYgpOtherFormat = 1,  // not in the loader's format
  kYgpMalformed = 2,    // damaged data, or a form that the source's depth does not allow
  kYgpInvalid = 3,      // missing data, or an unsupported depth or compression
  kYgpMissingArgument = 4,
  kYgpNoMemory = 6,
  kYgpNotConverted = 9,
  kYgpFailed = 10
};

// What a file says beside the pixels.
struct PictureNotes {
  int32_t offsetX = 0, offsetY = 0;  // where the picture wants to be placed
  Bytes extra;                       // additional data that the file carries
};

// A decoded picture as bitmap files store it. Shared by reference: the cache and its users hold it.
struct DecodedImage {
  DibHeader header;
  std::vector<uint32_t> palette;
  Bytes bits;
  size_t rowSize = 0;
  PictureNotes notes;

  DibView view() const { return {header, palette, bits, rowSize}; }
  size_t byteTotal() const { return sizeof(header) + palette.size() * sizeof(uint32_t) + bits.size(); }
};

// Where a loader puts pixels, top row first: a surface that takes the picture's size.
class DecodeTarget {
 public:
  struct Room {
    uint8_t* pixels = nullptr;  // null: refused
    int32_t pitch = 0;
    uint32_t* palette = nullptr;  // 256 entries, when asked for
  };
  virtual ~DecodeTarget() = default;
  // `bits` is 8 or 32; `hasAlpha` tells that the picture has 32 bits.
  virtual Room Allocate(int32_t width, int32_t height, int bits, bool hasAlpha, bool withPalette) = 0;
  virtual void Release() = 0;  // undoes it after a failure
};

// A decoded picture into a target's pixels: kYgpDone, kYgpNoMemory, kYgpNotConverted.
int ConvertInto(const DecodedImage& image, DecodeTarget& target, bool eightBit);

using ImageProgress = std::function<int(int done, int total)>;  // not 0: stop
// Tells the callback of a loader's beginning and, whatever happens, of its end.
class ProgressReport {
 public:
  explicit ProgressReport(const ImageProgress& progress) : progress_(progress) {}
  ProgressReport(const ProgressReport&) = delete;
  ~ProgressReport() {
    if (progress_) progress_(total_, total_);
  }
  bool begin(int total) {
    total_ = total;
    return step(0);
  }
  bool step(int done) { return !progress_ || progress_(done, total_) == 0; }  // false: stop

 private:
  const ImageProgress& progress_;
  int total_ = 1;
};

using ImageWriter = std::function<bool(ByteView)>;  // false: nothing more can be written

// Pixels to be saved. A negative height says that the first row is the picture's bottom.
struct PictureToSave {
  const uint8_t* pixels = nullptr;
  int32_t width = 0, height = 0;
  int bits = 32;
  int32_t pitch = 0;
  const uint32_t* palette = nullptr;  // null: grey
};

class ImageLoaderObject {
 public:
  virtual ~ImageLoaderObject() = default;
  // `data` are the file's first bytes or all; `fileName` may be empty.
  virtual bool IsSupported(ByteView data, std::string_view fileName) const = 0;
  // Straight into the target's pixels. kYgpNotOffered: the host decodes and converts by itself. The host, not the
  // loader, releases the target after a failure.
  virtual int DecodeInto(ByteView data, DecodeTarget& target, bool eightBit, PictureNotes& notes,
                         const ImageProgress& progress = {}) const = 0;
  virtual int Decode(ByteView data, DecodedImage& image, const ImageProgress& progress = {}) const = 0;
  virtual bool CanSave() const { return false; }
  virtual int Save(int format, const PictureToSave& picture, const ImageWriter& write,
                   const ImageProgress& progress = {}) const {
    (void)format, (void)picture, (void)write, (void)progress;
    return kYgpNotOffered;
  }
};

}  // namespace vn
