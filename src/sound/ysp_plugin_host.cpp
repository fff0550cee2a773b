#include "sound/ysp_plugin_host.h"

#include "platform/log.h"
#include "sound/ogg_vorbis.h"

namespace vn {

namespace {

class StreamSource : public SoundSource {
 public:
  explicit StreamSource(std::unique_ptr<Stream> stream) : stream_(std::move(stream)) {}
  uint32_t GetSize() const override { return stream_->GetSize(); }
  uint32_t Tell() const override { return stream_->Tell(); }
  void SeekSet(uint32_t position) override { stream_->SeekSet(position); }
  uint32_t Read(void* buffer, uint32_t count) override { return stream_->Read(buffer, count); }

 private:
  std::unique_ptr<Stream> stream_;
};

}  // namespace

YspPluginHost::YspPluginHost(FileSystem& files)
    : DecoderRegistry<SoundDecoderObject>(files, {"Ysp", "DecodeObject"}), files_(files) {
  Register(std::make_shared<OggVorbisCodec>(), {"OGG"}, "Ogg Vorbis format", kOggVorbisType);
}

std::unique_ptr<SoundDecoder> YspPluginHost::OpenDecoder(std::string_view fileName, int* error) {
  std::unique_ptr<Stream> stream;
  if (wholeFileOnly) {
    MemoryBlock block;
    if (files_.LoadFile(fileName, heapBlocks(), block) == 0) stream = std::make_unique<MemoryStream>(std::move(block));
  } else {
    stream = files_.OpenStream(fileName, PackedEntries::kIntoMemory);
  }
  if (error) *error = stream ? 0 : 3;
  if (!stream) {
    logWarning("there is no such sound: " + std::string(fileName));
    return nullptr;
  }

  std::unique_ptr<SoundSource> file = std::make_unique<StreamSource>(std::move(stream));
  int code = 0;
  const auto tryObject = [&](SoundDecoderObject* object) {
    file->SeekSet(0);
    code = 0;
    return object ? object->OpenDecoder(file, &code) : nullptr;
  };
  const auto byExtension = FindByExtension(fileName);
  std::unique_ptr<SoundDecoder> decoder = tryObject(byExtension.get());
  for (size_t i = 0; !decoder && i < records().size(); ++i) {
    if (records()[i]->object != byExtension) decoder = tryObject(records()[i]->object.get());
  }
  if (decoder && code == kSoundEndsEarly)
    logWarning("it ends where its rate or number of channels changes: " + std::string(fileName));
  if (decoder && decoder->GetFormat().playable()) return decoder;
  logWarning("cannot be decoded as a sound: " + std::string(fileName));
  if (error) *error = 1;
  return nullptr;
}

}  // namespace vn
