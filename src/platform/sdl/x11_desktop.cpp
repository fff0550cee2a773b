#include "platform/sdl/x11_desktop.h"

#include <xcb/xcb.h>

#include <cstdlib>
#include <cstring>
#include <memory>

#include "platform/encoding.h"

namespace vn {
namespace {

struct Disconnect {
  void operator()(xcb_connection_t* desktop) const { xcb_disconnect(desktop); }
};
using Desktop = std::unique_ptr<xcb_connection_t, Disconnect>;

Desktop connect() {
  Desktop desktop(xcb_connect(nullptr, nullptr));
  return xcb_connection_has_error(desktop.get()) ? nullptr : std::move(desktop);
}

xcb_window_t root(const Desktop& desktop) { return xcb_setup_roots_iterator(xcb_get_setup(desktop.get())).data->root; }

// What a property of a window holds; empty when there is none.
std::string readProperty(const Desktop& desktop, xcb_window_t window, const char* name) {
  xcb_connection_t* const to = desktop.get();
  const auto length = static_cast<uint16_t>(std::strlen(name));
  xcb_intern_atom_reply_t* atom = xcb_intern_atom_reply(to, xcb_intern_atom(to, 1, length, name), nullptr);
  if (!atom) return {};
  const auto cookie = xcb_get_property(to, 0, window, atom->atom, XCB_GET_PROPERTY_TYPE_ANY, 0, 16384);
  std::free(atom);
  xcb_get_property_reply_t* reply = xcb_get_property_reply(to, cookie, nullptr);
  if (!reply) return {};
  std::string value(static_cast<const char*>(xcb_get_property_value(reply)),
                    static_cast<size_t>(xcb_get_property_value_length(reply)));
  std::free(reply);
  return value;
}

}  // namespace

std::vector<std::string> desktopWindowTitles() {
  std::vector<std::string> titles;
  const Desktop desktop = connect();
  if (!desktop) return titles;
  const std::string windows = readProperty(desktop, root(desktop), "_NET_CLIENT_LIST");
  for (size_t at = 0; at + sizeof(xcb_window_t) <= windows.size(); at += sizeof(xcb_window_t)) {
    xcb_window_t window;
    std::memcpy(&window, &windows[at], sizeof window);
    const std::string title = readProperty(desktop, window, "_NET_WM_NAME");
    if (!title.empty()) titles.push_back(fromUtf8(title));
  }
  return titles;
}

bool desktopManagesWindows() {
  const Desktop desktop = connect();
  return desktop && !readProperty(desktop, root(desktop), "_NET_SUPPORTING_WM_CHECK").empty();
}

}  // namespace vn
