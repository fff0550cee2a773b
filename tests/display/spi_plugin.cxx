// Plug-ins of the second kind, as somebody else would make them. SORT is what this one reads: "00IN" pictures, "00AM"
// archives. Both formats hold word for word what the plug-in is to answer, so that tests can make it answer anything.
//   picture  "PI", u16 bytes of the header with the colours, these, the rows
//   archive  "AM", u16 bytes of the list, the list; at each position: u32 bytes of a file, the file
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "resources/spi_plugin.h"

static void* blockOf(const void* data, size_t size) { return std::memcpy(std::malloc(size), data, size); }

int32_t GetPluginInfo(int32_t number, char* buffer, int32_t size) {
  const char* text = number == 0 ? SORT : number == 2 ? "*.pi;*.PIC" : "Test format";
  return std::snprintf(buffer, static_cast<size_t>(size), "%s", text);
}

int32_t IsSupported(const char*, const void* data) {
  const char* head = static_cast<const char*>(data);
  return std::memcmp(head, "PI", 2) == 0 && head[2047] == 0;
}

int32_t GetPicture(const void* data, uint32_t size, uint32_t, void** info, void** pixels, SpiProgress progress,
                   void* user) {
  const char* file = static_cast<const char*>(data);
  uint16_t infoSize;
  std::memcpy(&infoSize, file + 2, 2);
  if (size < 4u + infoSize || progress(0, 1, user) != 0) return 1;
  *info = blockOf(file + 4, infoSize);
  *pixels = blockOf(file + 4 + infoSize, size - 4 - infoSize);
  return 0;
}

static int32_t readBlock(const char* path, uint32_t position, size_t sizeBytes, void** block) {
  std::FILE* file = std::fopen(path, "rb");
  if (!file) return 1;
  uint32_t size = 0;
  char mark[2] = "";
  const bool sound = std::fread(mark, 1, 2, file) == 2 && std::memcmp(mark, "AM", 2) == 0 &&
                     std::fseek(file, position, SEEK_SET) == 0 && std::fread(&size, 1, sizeBytes, file) == sizeBytes;
  if (sound) *block = std::malloc(size);
  const bool whole = sound && std::fread(*block, 1, size, file) == size;
  if (sound && !whole) std::free(*block);
  std::fclose(file);
  return whole ? 0 : 1;
}

int32_t GetArchiveInfo(const char* path, uint32_t, uint32_t, void** files) { return readBlock(path, 2, 2, files); }

int32_t GetFile(const char* path, uint32_t position, void** block, uint32_t, SpiProgress progress, void* user) {
  progress(0, 1, user);
  if (position == 99) throw position;
  return readBlock(path, position, 4, block);
}
