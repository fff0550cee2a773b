// A layer effect in a library of its own: "blink" counts its updates.
#include "effects/layer/layer_effect.h"

namespace {

using namespace vn;

class Blink : public LayerEffect {
 public:
  std::string_view GetName() const override { return "blink"; }
  uint8_t GetKind() const override { return kScreenEffect; }
  int Start(StageCanvas* page, const Args&) override {
    interval_ = 100;
    return page ? 0 : 1;
  }
  // True ends the effect. At an interval of 100 the test's ticks of 50 ms bring two updates by the
  // third tick and the last one by the fourth.
  bool Update(uint32_t) override { return ++updates_ == 3; }
  int32_t Query(const Args&) override { return updates_; }

 private:
  int32_t updates_ = 0;
};

}  // namespace

extern "C" {
uint32_t GetObjectNum() { return 1; }
const char* GetObjectName(uint32_t) { return "blink"; }
uint32_t GetObjectType(uint32_t) { return 3; }
// The cast comes first because void* keeps a bare address, and that must be the address of the
// LayerEffect part.
void* GetObject(uint32_t) { return static_cast<LayerEffect*>(new Blink); }
int32_t CallbackAssistFunc2(const uint32_t* words) { return static_cast<int32_t>(words[0]) + 1; }
}
