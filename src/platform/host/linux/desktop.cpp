#include "platform/host/desktop.h"

#include <SDL_syswm.h>
#include <X11/Xlib.h>
#include <poll.h>
#include <signal.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <memory>
#include <string_view>

#include "platform/encoding.h"

namespace vn {
namespace {

std::atomic<bool> ended = false;

// Readable while somebody wants the window thread.
int wakeUp() {
  static const int file = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
  return file;
}

struct Disconnect {
  void operator()(Display* desktop) const { XCloseDisplay(desktop); }
};
using Desktop = std::unique_ptr<Display, Disconnect>;

// What a property of a window holds; empty when there is none. Windows are given as long numbers.
std::string readProperty(const Desktop& desktop, ::Window window, const char* name) {
  const Atom property = XInternAtom(desktop.get(), name, True);
  Atom type;
  int bits = 0;
  unsigned long items = 0, rest;
  unsigned char* data = nullptr;
  if (property == None || XGetWindowProperty(desktop.get(), window, property, 0, 16384, False, AnyPropertyType, &type,
                                             &bits, &items, &rest, &data) != Success) {
    return {};
  }
  const size_t width = bits == 32 ? sizeof(long) : static_cast<size_t>(bits) / 8;
  std::string value(reinterpret_cast<const char*>(data), data ? items * width : 0);
  if (data) XFree(data);
  return value;
}

// False where there is no X desktop that would listen.
bool askDesktop(SDL_Window* window, const char* what, std::initializer_list<long> words, const char* name = nullptr) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11 || !desktopManagesWindows()) return false;
  Display* const desktop = info.info.x11.display;
  XEvent request{};
  request.xclient.type = ClientMessage;
  request.xclient.window = info.info.x11.window;
  request.xclient.message_type = XInternAtom(desktop, what, False);
  request.xclient.format = 32;
  long* end = std::copy(words.begin(), words.end(), request.xclient.data.l);
  if (name) *end = static_cast<long>(XInternAtom(desktop, name, False));
  XSendEvent(desktop, DefaultRootWindow(desktop), False, SubstructureRedirectMask | SubstructureNotifyMask, &request);
  XFlush(desktop);
  return true;
}

void (*quitEvent)(int) = nullptr;  // SDL's answer to a signal
void endSession(int) {
  constexpr unsigned kSeconds = 10;
  alarm(kSeconds);
  quitEvent(SIGTERM);
}

constexpr int kEndings[] = {SIGINT, SIGTERM, SIGHUP};

}  // namespace

ProgramEndings::ProgramEndings() {
  quitEvent = signal(SIGTERM, SIG_DFL);
  signal(SIGTERM, quitEvent);
  if (quitEvent == SIG_IGN || quitEvent == SIG_DFL) return;
  for (const int ending : kEndings) {  // who started us with one ignored wants it so
    if (signal(ending, endSession) == SIG_IGN) signal(ending, SIG_IGN);
  }
}

ProgramEndings::~ProgramEndings() {
  for (const int ending : kEndings) {
    if (signal(ending, SIG_DFL) == SIG_IGN) signal(ending, SIG_IGN);
  }
}

void ProgramEndings::taken() { alarm(0); }

bool hasGraphicsDevice() { return access("/dev/dri", F_OK) == 0; }

void surviveDesktopErrors() {
  XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
}

void surviveDesktopEnd(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return;
  const auto quit = [](Display*, void*) {
    ended = true;
    SDL_Event event{};
    event.type = SDL_QUIT;
    SDL_PushEvent(&event);
  };
  XSetIOErrorHandler([](Display*) { return 0; });  // else it ends the program before the other is asked
  XSetIOErrorExitHandler(info.info.x11.display, quit, nullptr);
}

bool desktopHasEnded() { return ended; }

void waitForDesktop(SDL_Window* window, uint32_t milliseconds) {
  const int longest = static_cast<int>(milliseconds);
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!window || !SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) {
    SDL_WaitEventTimeout(nullptr, longest);
    return;
  }
  Display* const desktop = info.info.x11.display;
  if (SDL_HasEvents(SDL_FIRSTEVENT, SDL_LASTEVENT) || (!ended && XPending(desktop) > 0)) return;
  // What is gone always has something to read.
  pollfd files[] = {{wakeUp(), POLLIN, 0}, {ended ? -1 : ConnectionNumber(desktop), POLLIN, 0}};
  poll(files, std::size(files), longest);
  eventfd_t ignored;
  eventfd_read(wakeUp(), &ignored);
}

void wakeFromDesktop() {
  eventfd_write(wakeUp(), 1);
  SDL_Event wake{};
  wake.type = SDL_USEREVENT;
  SDL_PushEvent(&wake);
}

bool desktopManagesWindows() {
  const char* driver = SDL_GetCurrentVideoDriver();
  if (!driver || std::string_view(driver) != "x11") return true;
  const Desktop desktop(XOpenDisplay(nullptr));
  return desktop && !readProperty(desktop, DefaultRootWindow(desktop.get()), "_NET_SUPPORTING_WM_CHECK").empty();
}

void activateWindow(SDL_Window* window) {
  constexpr long kAskedByPlayer = 2;
  if (askDesktop(window, "_NET_ACTIVE_WINDOW", {kAskedByPlayer})) return;
  if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) SDL_RestoreWindow(window);
  SDL_RaiseWindow(window);
}

void keepWindowAbove(SDL_Window* window, bool on) {
  if (!askDesktop(window, "_NET_WM_STATE", {on}, "_NET_WM_STATE_ABOVE"))
    SDL_SetWindowAlwaysOnTop(window, on ? SDL_TRUE : SDL_FALSE);
}

std::vector<std::string> desktopWindowTitles() {
  std::vector<std::string> titles;
  const Desktop desktop(XOpenDisplay(nullptr));
  if (!desktop) return titles;
  const std::string windows = readProperty(desktop, DefaultRootWindow(desktop.get()), "_NET_CLIENT_LIST");
  for (size_t at = 0; at + sizeof(long) <= windows.size(); at += sizeof(long)) {
    ::Window window;
    windows.copy(reinterpret_cast<char*>(&window), sizeof window, at);
    const std::string title = readProperty(desktop, window, "_NET_WM_NAME");
    if (!title.empty()) titles.push_back(fromUtf8(title));
  }
  return titles;
}

}  // namespace vn
