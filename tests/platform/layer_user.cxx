// A library as the program loads them: it uses the platform's headers like any other module.
#include "display/bitmaps/memory_bitmap.h"
#include "platform/platform.h"

using namespace vn;

extern "C" {

// What a library's factory gets is the program's platform object.
uint32_t PlaySoundThere(Platform& platform, uint32_t milliseconds) {
  const uint32_t start = now();
  const auto voice = platform.mixer().createVoice(std::make_shared<SampleBlock>(SampleFormat{}, 44100), true);
  voice->play(false);
  Event over;
  Thread worker("worker", [&] {
    while (voice->playing() && now() - start < milliseconds) sleepFor(5);
    over.set();
  });
  over.wait();
  worker.join();
  return now() - start;
}

EngineBitmap* MakePictureThere(int32_t width, int32_t height) {
  auto picture = std::make_unique<MemoryBitmap>();
  return picture->Create(width, height, 32) == 0 ? picture.release() : nullptr;
}

}  // extern "C"
