#include "platform/fonts.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <map>
#include <span>
#include <tuple>

#include "base/text.h"
#include "platform/common/fonts_face.h"
#include "platform/encoding.h"
#include "platform/log.h"

namespace vn {

namespace {

struct InstalledFont {
  std::string path;
  int index = 0;
  int distance = 0;  // from the family's plain style
  bool italic = false, japanese = false, fixedPitch = false;
};

struct Family {
  std::string name;  // as fontconfig or the engine spells it
  bool listed = false;
  bool forJapan = false;             // fonts for other regions have the characters, too, but in other forms and places
  std::vector<InstalledFont> fonts;  // the plainest one first

  const InstalledFont& font(bool italic) const {
    const auto found =
        std::find_if(fonts.begin(), fonts.end(), [&](const auto& font) { return font.italic == italic; });
    return found == fonts.end() ? fonts.front() : *found;
  }
};

// What stands in for the two faces that games ask for, in this order, whatever else is installed.
constexpr const char* kFixedSubstitutes[] = {"IPAGothic", "TakaoGothic", "Noto Sans Mono CJK JP", "VL Gothic"};
constexpr const char* kProportionalSubstitutes[] = {"IPAPGothic", "TakaoPGothic", "Noto Sans CJK JP", "VL PGothic"};
constexpr size_t kLongestName = 31;

std::string keyOf(const std::string& name932) { return toLower(name932); }

class InstalledFonts : public Fonts {
 public:
  InstalledFonts() : library_(std::make_shared<FontLibrary>()) {
    readFamilies();
    fixed_ = substitute(kFixedSubstitutes, kProportionalSubstitutes, true);
    proportional_ = substitute(kProportionalSubstitutes, kFixedSubstitutes, false);
    if (!fixed_) {
      logError("No font is installed: text cannot be shown");
    } else if (!fixed_->fonts.front().japanese) {
      logWarning("No Japanese font is installed: Japanese text cannot be shown");
    }
  }

  std::vector<FontFamily> families() override {
    std::vector<FontFamily> list;
    if (!fixed_) return list;
    list.push_back({kFixedName, true, true, true});
    list.push_back({kProportionalName, true, false, true});
    for (const auto& [key, family] : families_) {
      const InstalledFont& font = family.fonts.front();
      if (family.listed && key != keyOf(kFixedName) && key != keyOf(kProportionalName)) {
        list.push_back({family.name, font.japanese, font.fixedPitch, true});
      }
    }
    return list;
  }

  std::optional<FontFamily> family(const std::string& name) override {
    const auto [family, cells] = find(name);
    if (!family) return std::nullopt;
    const bool substitute = family == fixed_ || family == proportional_;
    return FontFamily{name, substitute || family->fonts.front().japanese, cells};
  }

  std::unique_ptr<FontFace> open(const FontRequest& request) override {
    if (!fixed_) return nullptr;
    const bool vertical = request.face.starts_with('@');
    auto [family, cells] = find(request.face.substr(vertical ? 1 : 0));
    if (!family) {
      logMissing("font " + request.face + ", and " + kFixedName + " stands in");
      std::tie(family, cells) = std::pair(fixed_, true);
    }

    const InstalledFont& font = family->font(request.italic);
    FaceOptions options{request.height, request.angle};
    options.slanted = request.italic && !font.italic;
    options.vertical = vertical;
    options.japanese = family == fixed_ || family == proportional_ || font.japanese;
    options.fixedCells = cells;
    const ScopedHold hold(library_->lock);
    std::vector<FontFile*> files;
    for (const InstalledFont* from : {&font, &fixed_->fonts.front()}) {
      FontFile* file = library_->open(from->path, from->index);
      if (file && std::find(files.begin(), files.end(), file) == files.end()) files.push_back(file);
    }
    if (files.empty()) return nullptr;
    return makeFontFace(library_, std::move(files), options);
  }

  JapaneseFonts japaneseFonts() override {
    const auto placeOf = [](const Family* family) {
      if (!family || !family->fonts.front().japanese) return FontPlace{};
      return FontPlace{family->fonts.front().path, family->fonts.front().index};
    };
    return {.proportional = placeOf(proportional_), .fixed = placeOf(fixed_)};
  }

 private:
  void readFamilies() {
    FcConfig* config = FcInitLoadConfigAndFonts();
    FcPattern* all = FcPatternBuild(nullptr, FC_SCALABLE, FcTypeBool, FcTrue, nullptr);
    FcObjectSet* wanted = FcObjectSetBuild(FC_FAMILY, FC_FAMILYLANG, FC_FILE, FC_INDEX, FC_LANG, FC_SPACING, FC_WEIGHT,
                                           FC_WIDTH, FC_SLANT, FC_VARIABLE, nullptr);
    FcFontSet* fonts = FcFontList(config, all, wanted);
    for (int i = 0; fonts && i < fonts->nfont; ++i) addFont(fonts->fonts[i]);
    if (fonts) FcFontSetDestroy(fonts);
    FcObjectSetDestroy(wanted);
    FcPatternDestroy(all);
    FcConfigDestroy(config);
    for (auto& [key, family] : families_) {
      std::sort(family.fonts.begin(), family.fonts.end(), [](const InstalledFont& a, const InstalledFont& b) {
        return std::tie(a.distance, a.path, a.index) < std::tie(b.distance, b.path, b.index);
      });
    }
  }

  void addFont(FcPattern* pattern) {
    const auto number = [&](const char* object, int otherwise) {
      int value;
      return FcPatternGetInteger(pattern, object, 0, &value) == FcResultMatch ? value : otherwise;
    };
    const auto text = [&](const char* object, int n) {
      FcChar8* value;
      return FcPatternGetString(pattern, object, n, &value) == FcResultMatch
                 ? std::string(reinterpret_cast<char*>(value))
                 : std::string();
    };
    FcBool variable = FcFalse;
    if (FcPatternGetBool(pattern, FC_VARIABLE, 0, &variable) == FcResultMatch && variable) return;

    InstalledFont font{text(FC_FILE, 0), number(FC_INDEX, 0)};
    const int slant = number(FC_SLANT, FC_SLANT_ROMAN);
    font.italic = slant != FC_SLANT_ROMAN;
    font.fixedPitch = number(FC_SPACING, FC_PROPORTIONAL) >= FC_DUAL;
    font.distance = std::abs(number(FC_WEIGHT, FC_WEIGHT_REGULAR) - FC_WEIGHT_REGULAR) +
                    std::abs(number(FC_WIDTH, FC_WIDTH_NORMAL) - FC_WIDTH_NORMAL) + slant;
    FcLangSet* languages;
    font.japanese = FcPatternGetLangSet(pattern, FC_LANG, 0, &languages) == FcResultMatch &&
                    FcLangSetHasLang(languages, reinterpret_cast<const FcChar8*>("ja")) != FcLangDifferentLang;

    // A family has a name in each of several languages: the Japanese one is listed, all of them can be asked for.
    bool hasJapaneseName = false;
    for (int i = 0; !text(FC_FAMILY, i).empty(); ++i) hasJapaneseName |= text(FC_FAMILYLANG, i) == "ja";
    for (int i = 0; !text(FC_FAMILY, i).empty(); ++i) {
      std::string name;
      if (!fromUtf8Exactly(text(FC_FAMILY, i), name) || name.size() > kLongestName) continue;
      Family& family = families_[keyOf(name)];
      family.name = name;
      family.listed |= !hasJapaneseName || text(FC_FAMILYLANG, i) == "ja";
      family.forJapan |= font.japanese && (hasJapaneseName || name.ends_with(" JP"));
      family.fonts.push_back(font);
    }
  }

  // And whether its characters stand in cells.
  std::pair<const Family*, bool> find(const std::string& name) const {
    const std::string key = keyOf(name);
    if (key == keyOf(kFixedName) || key == "ms gothic") return {fixed_, true};
    if (key == keyOf(kProportionalName) || key == "ms pgothic") return {proportional_, false};
    const auto found = families_.find(key);
    if (found == families_.end()) return {nullptr, false};
    const InstalledFont& font = found->second.fonts.front();
    return {&found->second, font.japanese && font.fixedPitch};
  }

  const Family* substitute(std::span<const char* const> names, std::span<const char* const> otherwise,
                           bool fixedPitch) const {
    for (const auto& each : {names, otherwise}) {
      for (const char* name : each) {
        if (const auto found = families_.find(keyOf(name)); found != families_.end()) return &found->second;
      }
    }
    const Family* best = nullptr;
    int bestScore = -1;
    for (const auto& [key, family] : families_) {
      const InstalledFont& font = family.fonts.front();
      const int score = font.japanese * 4 + family.forJapan * 2 + (font.fixedPitch == fixedPitch);
      if (score > bestScore) {
        best = &family;
        bestScore = score;
      }
    }
    return best;
  }

  const std::string kFixedName = sjis("ＭＳ ゴシック"), kProportionalName = sjis("ＭＳ Ｐゴシック");
  const std::shared_ptr<FontLibrary> library_;
  std::map<std::string, Family> families_;  // by lower-case name; never changes after construction
  const Family* fixed_ = nullptr;
  const Family* proportional_ = nullptr;
};

}  // namespace

std::unique_ptr<Fonts> makeFonts() { return std::make_unique<InstalledFonts>(); }

}  // namespace vn
