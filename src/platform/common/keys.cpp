/*
 * Translates between two numberings of the keyboard's keys and their names by searching one
 * constant table. The functions share no other state, and each lookup runs through `find`, which
 * gives a pointer into the table or null; callers see 0 or an empty name instead of null.
 */
#include "platform/keys.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <string>

namespace vn {
namespace {

// No row has 0 for either number, which leaves 0 free to mean that there is no such key. Rows with
// an empty name are still found by number: 86 and 100 lead to each other, but the name that comes
// back is empty.
constexpr Key kKeys[] = {
    {1, 41, "Escape"},
    {2, 30, "1"},
    {3, 31, "2"},
    {4, 32, "3"},
    {5, 33, "4"},
    {6, 34, "5"},
    {7, 35, "6"},
    {8, 36, "7"},
    {9, 37, "8"},
    {10, 38, "9"},
    {11, 39, "0"},
    {12, 45, "-"},
    {13, 46, "="},
    {14, 42, "Backspace"},
    {15, 43, "Tab"},
    {16, 20, "Q"},
    {17, 26, "W"},
    {18, 8, "E"},
    {19, 21, "R"},
    {20, 23, "T"},
    {21, 28, "Y"},
    {22, 24, "U"},
    {23, 12, "I"},
    {24, 18, "O"},
    {25, 19, "P"},
    {26, 47, "["},
    {27, 48, "]"},
    {28, 40, "Return"},
    {29, 224, "Left Ctrl"},
    {30, 4, "A"},
    {31, 22, "S"},
    {32, 7, "D"},
    {33, 9, "F"},
    {34, 10, "G"},
    {35, 11, "H"},
    {36, 13, "J"},
    {37, 14, "K"},
    {38, 15, "L"},
    {39, 51, ";"},
    {40, 52, "'"},
    {41, 53, "`"},
    {42, 225, "Left Shift"},
    {43, 49, "\\"},
    {44, 29, "Z"},
    {45, 27, "X"},
    {46, 6, "C"},
    {47, 25, "V"},
    {48, 5, "B"},
    {49, 17, "N"},
    {50, 16, "M"},
    {51, 54, ","},
    {52, 55, "."},
    {53, 56, "/"},
    {54, 229, "Right Shift"},
    {55, 85, "Keypad *"},
    {56, 226, "Left Alt"},
    {57, 44, "Space"},
    {58, 57, "CapsLock"},
    {59, 58, "F1"},
    {60, 59, "F2"},
    {61, 60, "F3"},
    {62, 61, "F4"},
    {63, 62, "F5"},
    {64, 63, "F6"},
    {65, 64, "F7"},
    {66, 65, "F8"},
    {67, 66, "F9"},
    {68, 67, "F10"},
    {69, 83, "Numlock"},
    {70, 71, "ScrollLock"},
    {71, 95, "Keypad 7"},
    {72, 96, "Keypad 8"},
    {73, 97, "Keypad 9"},
    {74, 86, "Keypad -"},
    {75, 92, "Keypad 4"},
    {76, 93, "Keypad 5"},
    {77, 94, "Keypad 6"},
    {78, 87, "Keypad +"},
    {79, 89, "Keypad 1"},
    {80, 90, "Keypad 2"},
    {81, 91, "Keypad 3"},
    {82, 98, "Keypad 0"},
    {83, 99, "Keypad ."},
    {86, 100, ""},  // between left Shift and Z
    {87, 68, "F11"},
    {88, 69, "F12"},
    {100, 104, "F13"},
    {101, 105, "F14"},
    {102, 106, "F15"},
    {112, 136, ""},  // Kana
    {115, 135, ""},  // Ro
    {121, 138, ""},  // Convert
    {123, 139, ""},  // No convert
    {125, 137, ""},  // Yen
    {141, 103, "Keypad ="},
    {148, 148, ""},  // Kanji
    {156, 88, "Keypad Enter"},
    {157, 228, "Right Ctrl"},
    {179, 133, "Keypad ,"},
    {181, 84, "Keypad /"},
    {183, 70, "PrintScreen"},
    {184, 230, "Right Alt"},
    {197, 72, "Pause"},
    {199, 74, "Home"},
    {200, 82, "Up"},
    {201, 75, "PageUp"},
    {203, 80, "Left"},
    {205, 79, "Right"},
    {207, 77, "End"},
    {208, 81, "Down"},
    {209, 78, "PageDown"},
    {210, 73, "Insert"},
    {211, 76, "Delete"},
    {219, 227, "Left GUI"},
    {220, 231, "Right GUI"},
    {221, 101, "Application"},
};

template <class Test>
const Key* find(Test test) {
  // The search starts at the first row, so an earlier row would win over a later one with the same
  // value; otherwise the order of the rows is free.
  const Key* key = std::find_if(std::begin(kKeys), std::end(kKeys), test);
  return key == std::end(kKeys) ? nullptr : key;
}

// "PageDown" and "Page Down" are one key.
bool sameLetters(std::string_view a, std::string_view b) {
  const auto letters = [](std::string_view name) {
    std::string text;
    // "Page Down" becomes "pagedown". Other signs stay, which keeps "Keypad -" and "Keypad +"
    // apart. tolower is undefined for most negative values, hence the unsigned char.
    for (const char c : name)
      if (c != ' ') text += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
    return text;
  };
  return letters(a) == letters(b);
}

}  // namespace

std::span<const Key> keyTable() { return kKeys; }

int32_t keyFromScancode(int32_t scancode) {
  const Key* key = find([&](const Key& k) { return k.scancode == scancode; });
  return key ? key->code : 0;
}

int32_t scancodeFromKey(int32_t code) {
  const Key* key = find([&](const Key& k) { return k.code == code; });
  return key ? key->scancode : 0;
}

int32_t keyFromName(std::string_view name) {
  // An empty name would equal that of the first nameless key, so it is turned away before the
  // search.
  const Key* key = name.empty() ? nullptr : find([&](const Key& k) { return sameLetters(k.name, name); });
  return key ? key->code : 0;
}

std::string_view keyName(int32_t code) {
  // Unknown codes and nameless keys both give an empty view. A name that is found lives in the
  // constant table's literals, so the view stays valid.
  const Key* key = find([&](const Key& k) { return k.code == code; });
  return key ? key->name : std::string_view();
}

}  // namespace vn
