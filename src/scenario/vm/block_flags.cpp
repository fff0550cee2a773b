#include "scenario/vm/block_flags.h"

#include <algorithm>

#include "base/lzss.h"

namespace vn {

// The number of files; for each its name and the sizes of both sets. Lists of scenes have larger numbers.
bool BlockFlags::read(ByteReader file) {
  constexpr uint32_t kMostFlags = 1 << 26;  // in all sets together: more than any game has texts
  const auto number = [&] { return owner_ == Owner::kScenes ? file.u32() : uint32_t{file.u16()}; };
  std::vector<Block> blocks;
  uint32_t left = kMostFlags;
  for (uint32_t count = number(); count > 0; --count) {
    Block& block = blocks.emplace_back();
    block.name = file.shortText();
    for (BitArray Block::*set : {&Block::flagsA, &Block::flagsB}) {
      const uint32_t flags = number();
      if (!file.ok() || flags > left) return false;
      left -= flags;
      (block.*set).allocate(flags);
    }
  }
  if (!file.ok()) return false;
  loaded_ = !blocks.empty() || owner_ == Owner::kScenes;  // an empty list of scripts counts as none
  blocks_ = std::move(blocks);
  current_ = -1;
  return true;
}

int BlockFlags::find(std::string_view upperCaseName) const {
  const auto it = std::find_if(blocks_.begin(), blocks_.end(), [&](const Block& b) { return b.name == upperCaseName; });
  return it == blocks_.end() ? -1 : static_cast<int>(it - blocks_.begin());
}

bool BlockFlags::TestBlockFlagA(uint32_t flag, bool useLastBlock) const {
  const int block = chosen(useLastBlock);
  return block >= 0 && blocks_[block].flagsA.testBit(flag);
}

bool BlockFlags::TestBlockFlagB(uint32_t flag, bool useLastBlock) const {
  const int block = chosen(useLastBlock);
  return block >= 0 && blocks_[block].flagsB.testBit(flag);
}

int BlockFlags::SetBlockFlagA(uint32_t flag, bool useLastBlock) {
  const int block = chosen(useLastBlock);
  return block < 0 ? 0 : blocks_[block].flagsA.setBit(flag, true);
}

int BlockFlags::SetBlockFlagB(uint32_t flag, bool useLastBlock) {
  const int block = chosen(useLastBlock);
  return block < 0 ? 0 : blocks_[block].flagsB.setBit(flag, true);
}

BitArray* BlockFlags::choiceFlags(int block) {
  return block >= 0 && block < static_cast<int>(blocks_.size()) ? &blocks_[block].flagsB : nullptr;
}

static const char* magicOf(BlockFlags::Owner owner) { return owner == BlockFlags::Owner::kScenes ? "QTRG" : "TLOG"; }

// The magic, stored size, unpacked size, number of blocks; then for each block its name and both sets, a set being its
// number of flags, its number of bytes and the bytes.
Bytes BlockFlags::write() const {
  ByteWriter records;
  for (const Block& block : blocks_) {
    records.u8(static_cast<uint8_t>(block.name.size() + 1));
    records.zeroText(block.name);
    for (const BitArray* flags : {&block.flagsA, &block.flagsB}) {
      records.u32(flags->size());
      records.u32(static_cast<uint32_t>(flags->bytes().size()));
      records.bytes(flags->bytes());
    }
  }
  const StoredData stored = lzssStore(records.take());
  ByteWriter file;
  file.text(magicOf(owner_));
  file.u32(static_cast<uint32_t>(stored.data.size()));
  file.u32(stored.unpackedSize);
  file.u32(static_cast<uint32_t>(blocks_.size()));
  file.bytes(stored.data);
  return file.take();
}

bool BlockFlags::restore(ByteReader file) {
  if (asText(file.bytes(4)) != magicOf(owner_)) return false;
  const uint32_t storedSize = file.u32(), unpackedSize = file.u32(), count = file.u32();
  const ByteView stored = file.bytes(storedSize);
  if (!file.ok()) return false;
  const std::optional<Bytes> data = lzssRestore(stored, unpackedSize);
  if (!data) return false;

  ByteReader records(*data);
  std::vector<Block> blocks = blocks_;
  std::vector<bool> matched(blocks.size());
  for (uint32_t i = 0; i < count; ++i) {
    const std::string name(records.shortText());
    size_t at = 0;
    while (at < blocks.size() && (matched[at] || blocks[at].name != name)) ++at;
    for (BitArray Block::*set : {&Block::flagsA, &Block::flagsB}) {
      const uint32_t bits = records.u32();
      const ByteView bytes = records.bytes(records.u32());
      if (at == blocks.size()) continue;
      BitArray& flags = blocks[at].*set;
      if (bits == flags.size() && bytes.size() == flags.bytes().size()) flags.copyFrom(bytes);
    }
    if (!records.ok()) return false;
    if (at < blocks.size()) matched[at] = true;
  }
  blocks_ = std::move(blocks);
  return true;
}

}  // namespace vn
