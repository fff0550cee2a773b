// Two transitions in a library of its own: "cut" shows the new picture at once, "never" refuses every canvas.
#include "objects/compositor/screen_transition.h"

namespace {

using namespace vn;

class Cut : public ScreenTransition {
 public:
  explicit Cut(bool refuses) : refuses_(refuses) {}
  uint8_t GetKind() const override { return kTransitionOnePicture; }
  std::string_view GetName() const override { return refuses_ ? "never" : "cut"; }
  int Init(StageCanvas*, const Args&) override { return refuses_ ? 1 : 0; }
  uint32_t Update(uint32_t) override { return 1; }
  int32_t IsFinished() const override { return -1; }
  uint32_t Draw(const TransitionDrawRequest&) override { return 0; }

 private:
  bool refuses_;
};

}  // namespace

extern "C" {
uint32_t GetObjectNum() { return 2; }
const char* GetObjectName(uint32_t index) { return index ? "never" : "cut"; }
uint32_t GetObjectType(uint32_t) { return 0x102; }
void* GetObject(uint32_t index) { return static_cast<ScreenTransition*>(new Cut(index != 0)); }
}
