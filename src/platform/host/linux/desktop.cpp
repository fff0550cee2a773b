#include "platform/host/desktop.h"

#include <SDL_syswm.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <poll.h>
#include <signal.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <memory>
#include <optional>
#include <string_view>

#include "platform/disk.h"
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

// A window as the X server knows it; nothing on other desktops.
struct XWindow {
  Display* desktop;
  ::Window id;
};
std::optional<XWindow> onX(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!window || !SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return std::nullopt;
  return XWindow{info.info.x11.display, info.info.x11.window};
}

// What a property of a window holds; empty when there is none. Windows and names are given as long numbers.
std::string readProperty(const XWindow& window, const char* name) {
  const Atom property = XInternAtom(window.desktop, name, True);
  Atom type;
  int bits = 0;
  unsigned long items = 0, rest;
  unsigned char* data = nullptr;
  if (property == None || XGetWindowProperty(window.desktop, window.id, property, 0, 16384, False, AnyPropertyType,
                                             &type, &bits, &items, &rest, &data) != Success) {
    return {};
  }
  const size_t width = bits == 32 ? sizeof(long) : static_cast<size_t>(bits) / 8;
  std::string value(reinterpret_cast<const char*>(data), data ? items * width : 0);
  if (data) XFree(data);
  return value;
}

XWindow rootOf(Display* desktop) { return {desktop, DefaultRootWindow(desktop)}; }
bool isManaged(Display* desktop) { return !readProperty(rootOf(desktop), "_NET_SUPPORTING_WM_CHECK").empty(); }

// False where there is no X desktop that would listen.
bool askDesktop(SDL_Window* window, const char* what, std::initializer_list<long> words, const char* name = nullptr) {
  const std::optional<XWindow> on = onX(window);
  if (!on || !isManaged(on->desktop)) return false;
  XEvent request{};
  request.xclient.type = ClientMessage;
  request.xclient.window = on->id;
  request.xclient.message_type = XInternAtom(on->desktop, what, False);
  request.xclient.format = 32;
  long* end = std::copy(words.begin(), words.end(), request.xclient.data.l);
  if (name) *end = static_cast<long>(XInternAtom(on->desktop, name, False));
  XSendEvent(on->desktop, rootOf(on->desktop).id, False, SubstructureRedirectMask | SubstructureNotifyMask, &request);
  XFlush(on->desktop);
  return true;
}

constexpr char kState[] = "_NET_WM_STATE", kFullScreen[] = "_NET_WM_STATE_FULLSCREEN";

// SDL hands over what the X server tells before it looks at it itself. Nothing of it goes on as it is.
int SDLCALL takeNews(void*, SDL_Event* event) {
  if (event->type != SDL_SYSWMEVENT) return 1;
  const SDL_SysWMmsg* const message = event->syswm.msg;
  if (!message || message->subsystem != SDL_SYSWM_X11) return 0;
  const XEvent& told = message->msg.x11.event;
  SDL_Event news{};
  news.type = SDL_USEREVENT;
  if ((told.type == FocusOut && told.xfocus.mode == NotifyGrab) ||
      (told.type == LeaveNotify && told.xcrossing.mode == NotifyGrab)) {
    news.user.code = kInputTaken;
  } else if (told.type == PropertyNotify && told.xproperty.atom == XInternAtom(told.xany.display, kState, False)) {
    news.user.code = kWindowChanged;
  } else {
    return 0;
  }
  SDL_PushEvent(&news);
  return 0;
}

constexpr unsigned kPatience = 10, kToClose = 3;  // seconds
constexpr int kNotWritten = -1;
std::atomic<int> exitCode = kNotWritten;

void endIfAllIsWritten() {
  if (exitCode != kNotWritten) _exit(exitCode);
}

void endWhatHangs(int) {
  endIfAllIsWritten();
  if (!FileReplacement::underWay()) _exit(128 + SIGALRM);
  alarm(1);  // a slow disk is no reason to lose a save
}

void (*quitEvent)(int) = nullptr;  // SDL's answer to a signal
void endSession(int) {
  endIfAllIsWritten();
  alarm(kPatience);
  quitEvent(SIGTERM);
  signal(SIGTERM, endSession);  // where SDL has put its own answer
}

constexpr int kEndings[] = {SIGINT, SIGTERM, SIGHUP};

}  // namespace

ProgramEndings::ProgramEndings() {
  signal(SIGALRM, endWhatHangs);
  quitEvent = signal(SIGTERM, SIG_DFL);
  signal(SIGTERM, quitEvent);
  if (quitEvent == SIG_IGN || quitEvent == SIG_DFL) return;
  for (const int ending : kEndings) {  // who started us with one ignored wants it so
    if (signal(ending, endSession) == SIG_IGN) signal(ending, SIG_IGN);
  }
}

ProgramEndings::~ProgramEndings() {
  if (exitCode != kNotWritten) return;
  for (const int ending : kEndings) {
    if (signal(ending, SIG_DFL) == SIG_IGN) signal(ending, SIG_IGN);
  }
}

void ProgramEndings::taken() { alarm(0); }

void ProgramEndings::allIsWritten(int code) {
  exitCode = code;
  alarm(kToClose);
}

bool hasGraphicsDevice() { return access("/dev/dri", F_OK) == 0; }

void surviveDesktopErrors() {
  XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
}

void hearDesktop() {
  SDL_SetEventFilter(takeNews, nullptr);
  SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
}

void surviveDesktopEnd(SDL_Window* window) {
  const std::optional<XWindow> on = onX(window);
  if (!on) return;
  const auto quit = [](Display*, void*) {
    ended = true;
    alarm(kPatience);  // SDL may be waiting for an answer
    SDL_Event event{};
    event.type = SDL_QUIT;
    SDL_PushEvent(&event);
  };
  XSetIOErrorHandler([](Display*) {  // else it ends the program before the other is asked
    endIfAllIsWritten();
    return 0;
  });
  XSetIOErrorExitHandler(on->desktop, quit, nullptr);
}

bool desktopHasEnded() { return ended; }

void waitForDesktop(SDL_Window* window, uint32_t milliseconds) {
  const int longest = static_cast<int>(milliseconds);
  const std::optional<XWindow> on = onX(window);
  if (!on) {
    SDL_WaitEventTimeout(nullptr, longest);
    return;
  }
  Display* const desktop = on->desktop;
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

void letGoOfMouse(SDL_Window* window) {
  const std::optional<XWindow> on = onX(window);
  if (!on) return;
  for (const unsigned button : {Button1, Button2, Button3}) {
    if ((SDL_GetMouseState(nullptr, nullptr) & SDL_BUTTON(button)) == 0) continue;
    XEvent release{};
    release.xbutton.type = ButtonRelease;
    release.xbutton.window = on->id;
    release.xbutton.root = rootOf(on->desktop).id;
    release.xbutton.button = button;
    release.xbutton.same_screen = True;
    XSendEvent(on->desktop, on->id, False, ButtonReleaseMask, &release);
  }
  XFlush(on->desktop);
}

bool desktopManages(SDL_Window* window) {
  const std::optional<XWindow> on = onX(window);
  return !on || isManaged(on->desktop);
}

bool hasWholeScreen(SDL_Window* window) {
  const std::optional<XWindow> on = onX(window);
  if (!on) return (SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN) != 0;
  const Atom wanted = XInternAtom(on->desktop, kFullScreen, False);
  const std::string states = readProperty(*on, kState);
  for (size_t at = 0; at + sizeof wanted <= states.size(); at += sizeof wanted) {
    if (std::memcmp(states.data() + at, &wanted, sizeof wanted) == 0) return true;
  }
  return false;
}

void allowAnySize(SDL_Window* window) {
  const std::optional<XWindow> on = onX(window);
  XSizeHints limits{};
  long given;
  if (!on || !XGetWMNormalHints(on->desktop, on->id, &limits, &given)) return;
  limits.flags &= ~(PMinSize | PMaxSize);
  XSetWMNormalHints(on->desktop, on->id, &limits);
  XFlush(on->desktop);
}

void giveWholeScreen(SDL_Window* window, bool yes) {
  if (!onX(window)) {
    SDL_SetWindowFullscreen(window, yes ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
    return;
  }
  if (yes) allowAnySize(window);
  askDesktop(window, kState, {yes}, kFullScreen);
}

void activateWindow(SDL_Window* window) {
  constexpr long kAskedByPlayer = 2;
  if (askDesktop(window, "_NET_ACTIVE_WINDOW", {kAskedByPlayer})) return;
  if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) SDL_RestoreWindow(window);
  SDL_RaiseWindow(window);
}

void keepWindowAbove(SDL_Window* window, bool on) {
  if (!askDesktop(window, kState, {on}, "_NET_WM_STATE_ABOVE"))
    SDL_SetWindowAlwaysOnTop(window, on ? SDL_TRUE : SDL_FALSE);
}

std::vector<std::string> desktopWindowTitles() {
  std::vector<std::string> titles;
  const Desktop desktop(XOpenDisplay(nullptr));
  if (!desktop) return titles;
  const std::string windows = readProperty(rootOf(desktop.get()), "_NET_CLIENT_LIST");
  for (size_t at = 0; at + sizeof(long) <= windows.size(); at += sizeof(long)) {
    ::Window window;
    windows.copy(reinterpret_cast<char*>(&window), sizeof window, at);
    const std::string title = readProperty({desktop.get(), window}, "_NET_WM_NAME");
    if (!title.empty()) titles.push_back(fromUtf8(title));
  }
  return titles;
}

}  // namespace vn
