#include "gamekit/anime.h"

#include <algorithm>
#include <filesystem>
#include <optional>
#include <set>
#include <stdexcept>
#include <utility>

#include "display/images/ymg.h"
#include "gamekit/gamekit.h"
#include "gamekit/picture.h"
#include "platform/encoding.h"

namespace vn::gamekit {

namespace {

struct Frame {
  int32_t image, time;
  int16_t x, y;
};
struct Animation {
  Size size;
  std::vector<Frame> frames;  // each group with its end
  uint16_t groups = 0, picturesInGroup = 0;
  std::vector<std::string> names;
  std::vector<Bytes> pictures;
};
constexpr Frame kEnd{-1, -1, 0, 0};

Animation parse(const std::string& source, const PictureSource& pictureOf, bool marks) {
  Animation result;
  std::optional<Size> size;
  std::set<int32_t> inGroup;
  bool open = false;  // a group
  const auto endGroup = [&] {
    if (!std::exchange(open, false)) return;
    result.frames.push_back(kEnd);
    ++result.groups;
    result.picturesInGroup = std::max(result.picturesInGroup, static_cast<uint16_t>(inGroup.size()));
    inGroup.clear();
  };

  forEachLine(source, [&](const std::string& name, std::istringstream& words) {
    if (name.empty()) return endGroup();
    int64_t first = 0, x = 0, y = 0;
    if (name == "size") {
      check(words >> x >> y && std::min(x, y) > 0 && std::max(x, y) <= UINT16_MAX, "width and height are missing");
      size = {static_cast<int32_t>(x), static_cast<int32_t>(y)};
      return;
    }
    check(words >> first && first > 0 && first <= INT32_MAX,
          name == "mark" ? "its number is missing" : "its time is missing");
    open = true;
    if (name == "mark") {
      check(marks, "only a file of the kind YND has marks");
      result.frames.push_back({-1, static_cast<int32_t>(first), 0, 0});
      return;
    }
    if (words >> x)
      check(words >> y && std::max(std::abs(x), std::abs(y)) <= INT16_MAX, "x or y is missing or too large");

    const auto known = std::ranges::find(result.names, name);
    const auto image = static_cast<int32_t>(known - result.names.begin());
    if (known == result.names.end()) {
      result.names.push_back(name);
      result.pictures.push_back(pictureOf(name));
      YmgHeader header;
      check(readYmgHeader(result.pictures.back(), header) == kYgpDone, name + " is no picture");
      if (!size) {
        result.size.width = std::max<int32_t>(result.size.width, header.width);
        result.size.height = std::max<int32_t>(result.size.height, header.height);
      }
    }
    inGroup.insert(image);
    result.frames.push_back({image, static_cast<int32_t>(first), static_cast<int16_t>(x), static_cast<int16_t>(y)});
  });
  endGroup();
  if (result.groups == 0) throw std::runtime_error("there are no frames");
  if (size) result.size = *size;
  return result;
}

void writeHeader(ByteWriter& file, const char* magic, const Animation& animation) {
  file.zeroText(magic);
  file.u16(static_cast<uint16_t>(animation.size.width));
  file.u16(static_cast<uint16_t>(animation.size.height));
  file.u16(0);
  file.u16(animation.groups);
  file.u16(animation.picturesInGroup);
  file.u16(0);
  file.u32(0);  // no further data
}

void writeFrames(ByteWriter& file, const Animation& animation) {
  file.u32(static_cast<uint32_t>(animation.frames.size()));
  for (const Frame& frame : animation.frames) {
    file.write(frame.image);
    file.write(frame.time);
    file.write(frame.x);
    file.write(frame.y);
    file.u32(0);
  }
}

}  // namespace

Bytes makeAnimation(const std::string& source, const PictureSource& pictureOf) {
  constexpr int16_t kOwnAlpha = -2;
  const Animation animation = parse(source, pictureOf, false);
  ByteWriter file;
  writeHeader(file, "YNG", animation);
  writeFrames(file, animation);
  file.u32(static_cast<uint32_t>(animation.pictures.size()));
  constexpr size_t kEntry = 12;
  size_t offset = file.data().size() + kEntry * animation.pictures.size();
  for (const Bytes& picture : animation.pictures) {
    file.u32(static_cast<uint32_t>(picture.size()));
    file.u32(static_cast<uint32_t>(offset));
    file.write(kOwnAlpha);
    file.write(kOwnAlpha);
    offset += picture.size();
  }
  for (const Bytes& picture : animation.pictures) file.bytes(picture);
  return file.take();
}

Bytes makeNamedAnimation(const std::string& source, const PictureSource& pictureOf) {
  const Animation animation = parse(source, pictureOf, true);
  ByteWriter file;
  writeHeader(file, "YND", animation);
  writeFrames(file, animation);
  file.u32(static_cast<uint32_t>(animation.names.size()));
  for (const std::string& utf8 : animation.names) {
    const std::string name = fromUtf8(utf8);
    file.u16(static_cast<uint16_t>(name.size() + 1));
    file.zeroText(name);
    file.u32(0);
  }
  return file.take();
}

int anime(Arguments arguments) {
  const std::vector<std::string>& files = arguments.files(2);
  checkResult(files[1], {".YNG", ".YND"});
  const std::filesystem::path folder = std::filesystem::path(files[0]).parent_path();
  const bool named = inCapitals(files[1]).ends_with(".YND");
  const auto pictureOf = [&](const std::string& name) {
    const std::string path = (folder / name).string();
    Bytes data = readFile(path);
    YmgHeader header;
    if (readYmgHeader(data, header) == kYgpDone) return data;
    if (named)  // the game reads that very file
      throw std::runtime_error("games cannot read " + name + ": make a picture NAME.YMG with 'gamekit picture'");
    return packPicture(readPicture(path));
  };
  const std::string source = readSource(files[0], files[0]);
  try {
    writeFile(files[1], named ? makeNamedAnimation(source, pictureOf) : makeAnimation(source, pictureOf));
  } catch (const std::runtime_error& error) {
    throw std::runtime_error(files[0] + ", " + error.what());
  }
  return 0;
}

}  // namespace vn::gamekit
