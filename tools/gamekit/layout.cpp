#include "gamekit/layout.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "display/images/ymg.h"
#include "gamekit/gamekit.h"
#include "platform/encoding.h"
#include "platform/host/disk.h"

namespace vn::gamekit {

namespace {

struct Kind {
  const char* name;
  uint8_t number, flatNumber;  // in the file
  int frames, flatFrames, disabledFrames;
};
constexpr uint8_t kRadio = 6, kNextGroup = 2;
constexpr Kind kKinds[] = {
    {"picture", 0, 0, 1, 1, 0}, {"button", 1, 3, 3, 2, 1}, {"check", 4, 5, 6, 4, 2}, {"radio", kRadio, 7, 4, 3, 2}};

}  // namespace

Bytes makeLayout(const std::string& source, const std::function<Size(const std::string& picture)>& sizeOf) {
  std::string background;
  ByteWriter items;
  uint16_t count = 0;
  uint8_t group = 0;
  bool newGroup = false;

  forEachLine(source, [&](const std::string& kindName, std::istringstream& words) {
    if (kindName.empty()) {
      newGroup = true;
      return;
    }
    std::string picture, option;
    check(!!(words >> picture), "there is no picture");
    if (kindName == "background") {
      sizeOf(picture);  // is there
      background = picture;
      return;
    }
    const Kind* kind =
        std::find_if(std::begin(kKinds), std::end(kKinds), [&](const Kind& k) { return kindName == k.name; });
    check(kind != std::end(kKinds),
          "there is no kind '" + kindName + "': lines begin with background, picture, button, check or radio");
    int x = 0, y = 0, opacity = 255;
    check(!!(words >> x >> y) && std::max(std::abs(x), std::abs(y)) <= INT16_MAX, "x and y are missing or too large");
    bool flat = false, disabled = false, hidden = false;
    while (words >> option) {
      if (option == "flat") {
        flat = true;
      } else if (option == "disabled") {
        disabled = true;
      } else if (option == "hidden") {
        hidden = true;
      } else {
        check(std::sscanf(option.c_str(), "opacity=%d", &opacity) == 1 && opacity >= 0 && opacity <= 255,
              "there is no option '" + option + "'");
      }
    }

    if (kind->number == kRadio && newGroup) group = kNextGroup - group;
    newGroup = false;
    const int frames = (flat ? kind->flatFrames : kind->frames) + (disabled ? kind->disabledFrames : 0);
    writeName(items, fromUtf8(picture));
    items.u8((flat ? kind->flatNumber : kind->number) + (kind->number == kRadio ? group : 0));
    items.write(static_cast<int16_t>(x));
    items.write(static_cast<int16_t>(y));
    items.u8(static_cast<uint8_t>(opacity));
    items.u8(!hidden);
    ++count;
    const Size size = sizeOf(picture);
    if (kind->number == 0) return;  // the game looks how large it is
    check(size.width % frames == 0, picture + " cannot be cut into " + std::to_string(frames) + " frames");
    items.write(static_cast<int16_t>(size.width / frames));
    items.write(static_cast<int16_t>(size.height));
    items.u8(static_cast<uint8_t>(frames));
  });

  ByteWriter file;
  file.zeroText("YNS");
  writeName(file, fromUtf8(background));
  file.u16(count);
  file.bytes(items.data());
  return file.take();
}

int layout(Arguments arguments) {
  const std::vector<std::string>& files = arguments.files(2);
  checkResult(files[1], {".GMP"});
  const std::filesystem::path folder = std::filesystem::path(files[1]).parent_path();
  const auto sizeOf = [&](const std::string& picture) {
    const std::string path = (folder / picture).string();
    const Bytes data = readFile(makeHostDisk()->find(path).value_or(path));  // as games look for it
    YmgHeader header;
    if (readYmgHeader(data, header) != kYgpDone)
      throw std::runtime_error(picture + " is no picture of the engine: gamekit picture makes one");
    return Size{header.width, header.height};
  };
  const std::string source = readSource(files[0], files[0]);
  try {
    writeFile(files[1], makeLayout(source, sizeOf));
  } catch (const std::runtime_error& error) {
    throw std::runtime_error(files[0] + ", " + error.what());
  }
  return 0;
}

}  // namespace vn::gamekit
