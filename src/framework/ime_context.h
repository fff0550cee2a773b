// What an input method is doing for the text entry that has the keyboard: whether it is on, what it is composing, and
// where its list of candidates may open. The system's own window for it never shows, since the entry draws the
// composition itself. TextInput owns the one.
#pragma once

#include <string>

#include "base/rect.h"

namespace vn {

class Window;

// Conversion modes that the indicator tells apart.
enum ImeMode : uint32_t {
  kImeNative = 1,
  kImeKatakana = 2,
  kImeFullShape = 8,
  kImeRoman = 0x10,
  kImeNoConversion = 0x100
};

struct Composition {
  std::string text;                   // code page 932
  size_t markStart = 0, markEnd = 0;  // the clause that is being converted, in bytes
  bool operator==(const Composition&) const = default;
};

class ImeContext {
 public:
  explicit ImeContext(Window& window) : window_(window) {}

  // While no text input window is attached, nothing opens. What was to open follows then. 0; 1: there is none.
  void Attach(bool on);
  int SetOpen(bool open);
  bool IsOpen() const { return open_; }
  // The window library does not tell the mode: one that is on writes full-width kana.
  uint32_t GetConversionStatus() const { return open_ ? kImeNative | kImeFullShape : kImeNoConversion; }

  const Composition& composition() const { return composition_; }
  void SetComposition(Composition composition) { composition_ = std::move(composition); }
  // For whoever writes it into the entry as it is seen: the input method forgets it.
  std::string FinishComposition();
  void SetCandidatePos(const Rect& composed);  // the list opens beside this, in game pixels

 private:
  Window& window_;
  bool attached_ = false, open_ = false, wanted_ = false;
  Composition composition_;
  Rect place_;
};

}  // namespace vn
