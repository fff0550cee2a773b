// The one table of keys. Settings and scripts store a key as its old scan-code number, 1 to 255 (0 is no key). SDL
// numbers keys by their place on the keyboard, and rehearsals name them as SDL spells them.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace vn {

// Those that the program itself knows. Every key has such a number.
enum KeyCode : int32_t {
  kKeyEscape = 1,
  kKeyBackspace = 14,
  kKeyTab = 15,
  kKeyReturn = 28,
  kKeyLeftControl = 29,
  kKeyLeftShift = 42,
  kKeyRightShift = 54,
  kKeyLeftAlt = 56,
  kKeySpace = 57,
  kKeyCapsLock = 58,
  kKeyF1 = 59,
  kKeyF5 = 63,
  kKeyNumLock = 69,
  kKeyScrollLock = 70,
  kKeyPadEnter = 156,
  kKeyRightControl = 157,
  kKeyRightAlt = 184,
  kKeyHome = 199,
  kKeyUp = 200,
  kKeyPageUp = 201,
  kKeyLeft = 203,
  kKeyRight = 205,
  kKeyEnd = 207,
  kKeyDown = 208,
  kKeyPageDown = 209,
  kKeyDelete = 211
};

struct Key {
  uint8_t code;
  uint16_t scancode;      // SDL's number
  std::string_view name;  // empty for the Japanese keys, which SDL leaves unnamed
};

std::span<const Key> keyTable();
int32_t keyFromScancode(int32_t scancode);   // 0 for a key without a code
int32_t scancodeFromKey(int32_t code);       // 0 for an unknown code
int32_t keyFromName(std::string_view name);  // "Return", "left ctrl", "Keypad 7"; 0 when unknown
std::string_view keyName(int32_t code);      // empty when unknown

}  // namespace vn
