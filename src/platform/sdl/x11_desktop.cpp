/*
 * Asks the X server directly about its window manager and open windows, and keeps X errors from
 * ending the program. Each question opens a connection of its own, which closes with the `Desktop`
 * that holds it; without a server the answers are false or an empty list.
 */
#include "platform/sdl/x11_desktop.h"

#include <X11/Xlib.h>

#include <memory>

#include "platform/encoding.h"

namespace vn {
namespace {

struct Disconnect {
  void operator()(Display* desktop) const { XCloseDisplay(desktop); }
};
using Desktop = std::unique_ptr<Display, Disconnect>;

// What a property of a window holds; empty when there is none. Windows are given as long numbers.
std::string readProperty(const Desktop& desktop, ::Window window, const char* name) {
  // With True the name is only looked up, so one that no program has used gives None.
  const Atom property = XInternAtom(desktop.get(), name, True);
  Atom type;
  int bits = 0;
  unsigned long items = 0, rest;
  unsigned char* data = nullptr;
  if (property == None || XGetWindowProperty(desktop.get(), window, property, 0, 16384, False, AnyPropertyType, &type,
                                             &bits, &items, &rest, &data) != Success) {
    return {};
  }
  // Xlib hands 32-bit items over as longs: three of them take 24 bytes where a long has 8.
  const size_t width = bits == 32 ? sizeof(long) : static_cast<size_t>(bits) / 8;
  std::string value(reinterpret_cast<const char*>(data), data ? items * width : 0);
  if (data) XFree(data);
  return value;
}

}  // namespace

void surviveDesktopErrors() {
  XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
}

bool desktopManagesWindows() {
  const Desktop desktop(XOpenDisplay(nullptr));
  return desktop && !readProperty(desktop, DefaultRootWindow(desktop.get()), "_NET_SUPPORTING_WM_CHECK").empty();
}

std::vector<std::string> desktopWindowTitles() {
  std::vector<std::string> titles;
  const Desktop desktop(XOpenDisplay(nullptr));
  if (!desktop) return titles;
  const std::string windows = readProperty(desktop, DefaultRootWindow(desktop.get()), "_NET_CLIENT_LIST");
  for (size_t at = 0; at + sizeof(long) <= windows.size(); at += sizeof(long)) {
    ::Window window;
    windows.copy(reinterpret_cast<char*>(&window), sizeof window, at);
    // A window that has closed since the list was read gives an empty title and is left out.
    const std::string title = readProperty(desktop, window, "_NET_WM_NAME");
    if (!title.empty()) titles.push_back(fromUtf8(title));
  }
  return titles;
}

}  // namespace vn
