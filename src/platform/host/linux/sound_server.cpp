#include <pulse/pulseaudio.h>

#include "platform/host/desktop.h"

namespace vn {

bool soundServerIsDeaf() {
  bool deaf = false;
  pa_mainloop* const loop = pa_mainloop_new();
  pa_context* const context = pa_context_new(pa_mainloop_get_api(loop), "stagerun");
  pa_context_set_state_callback(
      context,
      [](pa_context* context, void* deaf) {
        if (pa_context_get_state(context) != PA_CONTEXT_READY) return;
        const auto answer = [](pa_context* context, const pa_server_info* server, void* deaf) {
          *static_cast<bool*>(deaf) = server && !server->default_sink_name;
          pa_context_disconnect(context);
        };
        if (pa_operation* const asked = pa_context_get_server_info(context, answer, deaf)) pa_operation_unref(asked);
      },
      &deaf);
  pa_context_connect(context, nullptr, PA_CONTEXT_NOFLAGS, nullptr);
  while (PA_CONTEXT_IS_GOOD(pa_context_get_state(context)) && pa_mainloop_iterate(loop, 1, nullptr) >= 0) continue;
  pa_context_unref(context);
  pa_mainloop_free(loop);
  return deaf;
}

}  // namespace vn
