/*
 * Binds a plug-in library by the sort it reports about itself: archives go to registerSpiArchives,
 * pictures are wrapped in an SpiImageLoader and registered with the image host. The loader keeps
 * pointers to the library's exports and calls them to check and to decode. A picture arrives as
 * two memory blocks, header and pixels, which DecodeDib turns into a DecodedImage.
 */
#include "display/images/spi_plugin_host.h"

#include "base/text.h"
#include "display/images/bmp_loader.h"
#include "resources/spi_archive.h"
#include "resources/spi_plugin.h"

namespace vn {

namespace {

int32_t forwardProgress(int32_t done, int32_t total, void* user) {
  const auto& progress = *static_cast<const ImageProgress*>(user);
  return progress ? progress(done, total) : 0;
}

class SpiImageLoader : public ImageLoaderObject {
 public:
  explicit SpiImageLoader(Library& library)
      : isSupported_(library.function<decltype(::IsSupported)>("IsSupported")),
        getPicture_(library.function<decltype(::GetPicture)>("GetPicture")) {}
  bool complete() const { return isSupported_ && getPicture_; }

  bool IsSupported(ByteView data, std::string_view fileName) const override {
    constexpr size_t kHead = 2048;
    Bytes head;
    // The export gets a pointer without a length, so short data is padded to 2048 bytes; `data`
    // then views `head`, which lives until the call is over.
    if (data.size() < kHead) {
      head.assign(data.begin(), data.end());
      head.resize(kHead);
      data = head;
    }
    return isSupported_(std::string(fileName).c_str(), data.data()) != 0;
  }
  int DecodeInto(ByteView, DecodeTarget&, bool, PictureNotes&, const ImageProgress&) const override {
    return kYgpNotOffered;
  }
  int Decode(ByteView data, DecodedImage& image, const ImageProgress& progress) const override {
    if (data.empty()) return kYgpMissingArgument;
    constexpr uint32_t kInMemory = 1;
    void *info = nullptr, *pixels = nullptr;
    // forwardProgress gets `progress` back through the untyped user pointer and reads it as const.
    // Any code but 0 counts as another format.
    if (getPicture_(data.data(), static_cast<uint32_t>(data.size()), kInMemory, &info, &pixels, forwardProgress,
                    const_cast<ImageProgress*>(&progress)) != 0)
      return kYgpOtherFormat;
    const ForeignBlock infoBlock(info), pixelBlock(pixels);
    return DecodeDib(infoBlock.bytes(), pixelBlock.bytes(), image);
  }

 private:
  decltype(::IsSupported)* isSupported_;
  decltype(::GetPicture)* getPicture_;
};

// "*.PI;*.PIC"
std::vector<std::string> extensionsOf(std::string_view patterns) {
  // For "*.PI;*.PIC" the semicolon opens a second entry and the result is PI and PIC; "*.*" leaves
  // one empty entry, which is erased.
  std::vector<std::string> extensions(1);
  for (size_t at = 0; at < patterns.size(); at += characterLength(patterns, at)) {
    if (patterns[at] == ';')
      extensions.emplace_back();
    else if (patterns[at] != '*' && patterns[at] != '.')
      extensions.back() += patterns.substr(at, characterLength(patterns, at));
  }
  std::erase(extensions, "");
  for (std::string& extension : extensions) extension = toUpper(extension);
  return extensions;
}

}  // namespace

int SpiPluginHost::bind(Library& library) {
  auto* getInfo = library.function<decltype(GetPluginInfo)>("GetPluginInfo");
  if (!getInfo) return 3;
  const auto info = [&](int32_t number) {
    // The zeroed buffer is one byte longer than the plug-in is told, so the text ends even if all
    // 255 are filled.
    std::array<char, 256> text{};
    getInfo(number, text.data(), text.size() - 1);
    return std::string(text.data());
  };
  const std::string sort = info(0);
  if (sort == "00AM") return registerSpiArchives(files_, library, extensionsOf(info(2)), info(3));
  if (sort != "00IN") return 4;
  const auto loader = std::make_shared<SpiImageLoader>(library);
  return loader->complete() ? images_.Register(loader, extensionsOf(info(2)), info(3), kSpiLoader) : 5;
}

}  // namespace vn
