#include "platform/virtual_desktop.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <chrono>
#include <mutex>
#include <utility>
#include <vector>

namespace vn {

struct VirtualDesktop::State {
  Display* display = XOpenDisplay(nullptr);
  ::Window root = DefaultRootWindow(display), frame = 0, client = 0;
  Size screen{DisplayWidth(display, 0), DisplayHeight(display, 0)}, size;
  Point corner;  // of the frame
  bool full = false;
  std::function<void()> work;  // for the desktop's own thread
  mutable std::mutex mutex;

  Atom atom(const char* name) const { return XInternAtom(display, name, False); }
  void set(::Window window, const char* name, Atom type, std::initializer_list<long> values) {
    const std::vector<long> data(values);
    XChangeProperty(display, window, atom(name), type, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(data.data()), static_cast<int>(data.size()));
  }

  void tellRoom() {
    set(root, "_NET_WORKAREA", XA_CARDINAL, {0, kPanel, screen.width, screen.height - kPanel});
    XSync(display, False);
  }

  void arrange() {
    const int32_t edge = full ? 0 : kEdge, title = full ? 0 : kTitleBar;
    const Point at = full ? Point{0, 0} : corner;
    const Size inner = full ? screen : size;
    set(client, "_NET_FRAME_EXTENTS", XA_CARDINAL, {edge, edge, title, edge});
    XMoveResizeWindow(display, frame, at.x, at.y, static_cast<unsigned>(inner.width + 2 * edge),
                      static_cast<unsigned>(inner.height + title + edge));
    XMoveResizeWindow(display, client, edge, title, static_cast<unsigned>(inner.width),
                      static_cast<unsigned>(inner.height));
    XEvent told{};
    told.xconfigure = {.type = ConfigureNotify,
                       .event = client,
                       .window = client,
                       .x = at.x + edge,
                       .y = at.y + title,
                       .width = inner.width,
                       .height = inner.height};
    XSendEvent(display, client, False, StructureNotifyMask, &told);
  }

  void cover(bool screen) {
    full = screen;
    const std::initializer_list<long> with{static_cast<long>(atom("_NET_WM_STATE_FULLSCREEN"))}, without{};
    set(client, "_NET_WM_STATE", XA_ATOM, full ? with : without);
    arrange();
  }

  void focus() {
    XMapRaised(display, frame);
    XMapWindow(display, client);
    set(client, "WM_STATE", atom("WM_STATE"), {NormalState, 0});
    XSync(display, False);
    XSetInputFocus(display, client, RevertToParent, CurrentTime);
  }
};

VirtualDesktop::VirtualDesktop() : state_(std::make_unique<State>()) {
  State& state = *state_;
  XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
  XSelectInput(state.display, state.root, SubstructureRedirectMask | SubstructureNotifyMask);
  const ::Window check = XCreateSimpleWindow(state.display, state.root, 0, 0, 1, 1, 0, 0, 0);
  for (const ::Window each : {state.root, check})
    state.set(each, "_NET_SUPPORTING_WM_CHECK", XA_WINDOW, {static_cast<long>(check)});
  state.set(state.root, "_NET_SUPPORTED", XA_ATOM,
            {static_cast<long>(state.atom("_NET_WM_STATE")), static_cast<long>(state.atom("_NET_WM_STATE_FULLSCREEN")),
             static_cast<long>(state.atom("_NET_WM_STATE_ABOVE")), static_cast<long>(state.atom("_NET_ACTIVE_WINDOW")),
             static_cast<long>(state.atom("_NET_FRAME_EXTENTS"))});
  state.set(state.root, "_NET_NUMBER_OF_DESKTOPS", XA_CARDINAL, {1});
  state.set(state.root, "_NET_CURRENT_DESKTOP", XA_CARDINAL, {0});
  state.tellRoom();
  thread_ = std::thread([this] { run(); });
}

VirtualDesktop::~VirtualDesktop() {
  ending_ = true;
  thread_.join();
  XCloseDisplay(state_->display);
}

Rect VirtualDesktop::frame() const {
  const std::lock_guard hold(state_->mutex);
  return Rect::at(state_->corner.x, state_->corner.y, state_->size.width + 2 * kEdge,
                  state_->size.height + kTitleBar + kEdge);
}

void VirtualDesktop::act(std::function<void()> work) {
  const auto done = [&] {
    const std::lock_guard hold(state_->mutex);
    return !state_->work;
  };
  {
    const std::lock_guard hold(state_->mutex);
    state_->work = std::move(work);
  }
  while (!done()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

bool VirtualDesktop::resizable() {
  XSizeHints hints{};
  act([&state = *state_, &hints] {
    long given = 0;
    XGetWMNormalHints(state.display, state.client, &hints, &given);
  });
  return !(hints.flags & PMaxSize) || hints.max_width != hints.min_width;
}

void VirtualDesktop::goToOtherWorkspace() {
  act([&state = *state_, this] {
    XUnmapWindow(state.display, state.frame);
    XUnmapWindow(state.display, state.client);
    XSetInputFocus(state.display, PointerRoot, RevertToPointerRoot, CurrentTime);
    hidden_ = true;
  });
}

void VirtualDesktop::changeScreen(Size size) {
  act([&state = *state_, size] {
    state.screen = size;
    state.tellRoom();
  });
}

void VirtualDesktop::pressFullScreenKey() {
  act([&state = *state_] { state.cover(!state.full); });
}

void VirtualDesktop::moveWindow(Point corner) {
  act([&state = *state_, corner] {
    state.corner = corner;
    state.arrange();
  });
}

void VirtualDesktop::useKeyboard() {
  act([&state = *state_] {
    XGrabKeyboard(state.display, state.root, False, GrabModeAsync, GrabModeAsync, CurrentTime);
    XUngrabKeyboard(state.display, CurrentTime);
  });
}

void VirtualDesktop::run() {
  State& state = *state_;
  while (!ending_) {
    {
      const std::lock_guard hold(state.mutex);
      if (state.work) {
        state.work();
        XSync(state.display, False);
        state.work = {};
      }
    }
    if (XPending(state.display) == 0) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      continue;
    }
    XEvent event;
    XNextEvent(state.display, &event);
    const std::lock_guard hold(state.mutex);
    if (event.type == MapRequest) {
      state.client = event.xmaprequest.window;
      XSelectInput(state.display, state.client, PropertyChangeMask);
      XWindowAttributes is;
      XGetWindowAttributes(state.display, state.client, &is);
      state.size = {is.width, is.height};
      state.corner = {is.x, is.y};  // the frame comes where the window wanted to be
      state.full = false;
      state.frame = XCreateSimpleWindow(state.display, state.root, 0, 0, 1, 1, 0, 0, 0x404060);
      XSelectInput(state.display, state.frame, SubstructureRedirectMask | SubstructureNotifyMask);
      XReparentWindow(state.display, state.client, state.frame, kEdge, kTitleBar);
      state.arrange();
      state.focus();
    } else if (event.type == DestroyNotify && event.xdestroywindow.window == state.client) {
      XDestroyWindow(state.display, state.frame);
    } else if (event.type == ConfigureRequest) {
      const XConfigureRequestEvent& wish = event.xconfigurerequest;
      if (wish.window != state.client) {
        XWindowChanges changes{.x = wish.x, .y = wish.y, .width = wish.width, .height = wish.height};
        XConfigureWindow(state.display, wish.window, wish.value_mask & (CWX | CWY | CWWidth | CWHeight), &changes);
        continue;
      }
      if (wish.value_mask & CWX) state.corner.x = wish.x;
      if (wish.value_mask & CWY) state.corner.y = wish.y;
      if (wish.value_mask & CWWidth) state.size.width = wish.width;
      if (wish.value_mask & CWHeight) state.size.height = wish.height;
      state.arrange();
    } else if (event.type == ClientMessage && event.xclient.message_type == state.atom("_NET_ACTIVE_WINDOW")) {
      hidden_ = false;
      state.focus();
    } else if (event.type == ClientMessage && event.xclient.message_type == state.atom("_NET_WM_STATE")) {
      const bool on = event.xclient.data.l[0] == 1;
      for (const long which : {event.xclient.data.l[1], event.xclient.data.l[2]}) {
        if (which == static_cast<long>(state.atom("_NET_WM_STATE_ABOVE"))) above_ = on;
        if (which != static_cast<long>(state.atom("_NET_WM_STATE_FULLSCREEN"))) continue;
        state.cover(on);
        ++screenRequests_;
      }
    }
    XFlush(state.display);
  }
}

}  // namespace vn
