// One installed font file, opened once and shared by all faces and sizes of it, and the faces made from it. `Fonts`
// owns the files; FreeType allows one thread at a time, so all of them use the library's lock.
#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H

#include <map>
#include <unordered_map>

#include "platform/fonts.h"
#include "platform/threads.h"

namespace vn {

class FontLibrary;

class FontFile {
 public:
  FontFile(FontLibrary& library, const std::string& path, int index);
  ~FontFile();
  FontFile(const FontFile&) = delete;
  FT_Face face() const { return face_; }  // null for a file that cannot be read
  FT_UInt verticalForm(FT_UInt glyph);    // the glyph itself when vertical text has no other

 private:
  FT_Face face_ = nullptr;
  bool verticalRead_ = false;
  std::unordered_map<uint16_t, uint16_t> vertical_;
};

class FontLibrary {
 public:
  FontLibrary();
  ~FontLibrary();
  FT_Library library() const { return library_; }
  FontFile* open(const std::string& path, int index);  // null for a file that cannot be read

  Lock lock;

 private:
  FT_MemoryRec_ memory_;
  FT_Library library_ = nullptr;
  std::map<std::pair<std::string, int>, std::unique_ptr<FontFile>> files_;
};

struct FaceOptions {
  int32_t height = 16, angle = 0;
  bool slanted = false;     // slant the upright glyphs
  bool vertical = false;    // double-byte glyphs in their vertical form, standing upright in a line that runs down
  bool japanese = false;    // the cell is the em square, and '\' shows the yen sign
  bool fixedCells = false;  // the advance is the height for double-byte characters and half of it for others
};

// `files` in the order in which a character is looked for; at least one.
std::unique_ptr<FontFace> makeFontFace(std::shared_ptr<FontLibrary> library, std::vector<FontFile*> files,
                                       const FaceOptions& options);

}  // namespace vn
