// What a picture or archive plug-in of the second kind (".SPI") exports: in C, and all that its author needs. A small
// complete one of either sort is tests/display/spi_plugin.cxx.
//
// A plug-in is a shared library in the folder "plugin" of the game:
//
//     g++ -shared -fPIC -I src/resources -o mygame/plugin/MINE.SPI mine.cpp
//
// The game loads what lies there at its start; scripts can load one later (LoadSpiPlugin). For each file extension the
// loader that came first is asked first, the program's own before all plug-ins. The log says why a plug-in is refused.
//
// Texts are in code page 932. What a plug-in hands over lies in blocks that it takes from malloc and the game frees;
// what it says about them is checked against their sizes. A call that fails leaves no block behind.
#ifndef SPI_PLUGIN_H
#define SPI_PLUGIN_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

// For all plug-ins: writes a text with its zero into the `size` bytes of `buffer` and answers its length.
//   0  "00IN": this one reads pictures; "00AM": archives
//   2  the files that it reads: "*.PI;*.PIC"
//   3  the name of their format
int32_t GetPluginInfo(int32_t number, char* buffer, int32_t size);

// Called now and then by whatever takes long. Not 0: stop, and fail.
typedef int32_t (*SpiProgress)(int32_t done, int32_t total, void* user);

// Pictures. All calls come from one thread.

// Not 0 for a picture that the plug-in reads. `data` are the first 2048 bytes of the file at least, with zeros behind a
// shorter one; `fileName` may be empty.
int32_t IsSupported(const char* fileName, const void* data);
// Reads the file whose `size` bytes lie at `data`; `flags` is 1. 0, or any other number for a failure.
//   info    what stands in a Windows bitmap behind its first 14 bytes: the header of 40 bytes and the colours
//   pixels  its rows, each filled up to a multiple of 4 bytes, the lowest first when the header's height is positive
int32_t GetPicture(const void* data, uint32_t size, uint32_t flags, void** info, void** pixels, SpiProgress progress,
                   void* user);

// Archives. One call at a time, from any thread.

typedef struct SpiFileInfo {
  char method[8];     // how it is packed; a record that begins with 0 ends the list
  uint32_t position;  // for GetFile
  uint32_t packedSize;
  uint32_t fullSize;  // of what GetFile gives
  uint32_t time;      // seconds since 1970, or 0
  char path[200];     // the folder in the archive, with a separator at its end, or nothing
  char name[200];
  uint32_t checksum;
} SpiFileInfo;

// Lists the files of the archive at `path`, which is a path of the system, not of the game. `position` and `flags` are
// 0. 0, or any other number for a file that is no such archive. No two names may be the same but for their case.
int32_t GetArchiveInfo(const char* path, uint32_t position, uint32_t flags, void** files);
// Unpacks the file at that position into a block; `flags` is 256. 0, or any other number for a failure.
int32_t GetFile(const char* path, uint32_t position, void** block, uint32_t flags, SpiProgress progress, void* user);

#ifdef __cplusplus
}
#endif

#endif
