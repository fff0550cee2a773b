// What SaveSlots keeps of a running game: the variables of the save slots; a byte that tells whether there follow the
// messages that scripts have shown and a held state, itself a whole block; the text scene, if one runs; and a trailer,
// which tells damaged blocks and variables that the game has got since. docs/save_files.md lists the bytes.
#include "framework/settings.h"
#include "scenario/engine/game.h"
#include "scenario/engine/message_choices.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/saved_scene.h"
#include "scenario/save/save_slots.h"

namespace vn {

namespace {
constexpr std::string_view kTrailer = "KST1";
constexpr size_t kTrailerBytes = 12;
constexpr VariableSelector kOfSlots{.scope = 2};
// The byte behind the variables. What a choice has left always leads back.
enum Contents : uint8_t { kFull = 1, kHeldChoice = 2, kLeadsBack = 4 };
}  // namespace

int SaveSlots::SerializeGameState(Bytes& block, bool full) const { return serialize(block, full, held_); }

int SaveSlots::serialize(Bytes& block, bool full, const Held& held) const {
  constexpr int kSceneFailed = 3;
  full = full && game_.settings.config.saveHistory;
  ByteWriter to;
  game_.scripts.variables.WriteVariables(to, Persist::kSaveSlots);
  const auto variables = static_cast<uint32_t>(to.position());
  to.u8(full ? kFull | (held.byScript ? 0 : kHeldChoice) | (held.leadsBack ? kLeadsBack : 0) : 0);
  if (full) {
    game_.textDrawer.SaveStoredTexts(to);
    to.u32(static_cast<uint32_t>(held.state.size()));
    to.bytes(held.state);
  }
  if (game_.scene && game_.scene->files.running() && game_.scene->WriteSavedState(to, full) != 0) return kSceneFailed;
  to.u32(variables);
  to.u32(checksum(to.data()));
  to.text(kTrailer);
  block = to.take();
  return 0;
}

struct SaveSlots::Parts {
  ByteView variables, messages;
  Held held;
  std::unique_ptr<SavedScene> scene;  // null: none ran, or there is none now
};

int SaveSlots::readParts(ByteView block, Parts& parts) const {
  constexpr int kDamaged = 1, kOtherVariables = 2, kOtherScene = 3;
  if (block.size() < kTrailerBytes) return kDamaged;
  const ByteView body = block.first(block.size() - kTrailerBytes);
  ByteReader trailer(block.subspan(body.size()));
  const uint32_t size = trailer.u32();
  if (trailer.u32() != checksum(block.first(body.size() + 4)) || asText(trailer.bytes(4)) != kTrailer) return kDamaged;

  ByteReader from(body);
  parts.variables = from.bytes(size);
  ByteReader variables(parts.variables);
  if (!from.ok() || !game_.scripts.variables.MatchesVariables(variables)) return kOtherVariables;
  const uint8_t contents = from.u8();
  const bool full = contents != 0;
  if (full) {
    const size_t messagesAt = from.position();
    if (!StoredTexts().Read(from, false)) return kDamaged;
    parts.messages = body.subspan(messagesAt, from.position() - messagesAt);
    const ByteView held = from.bytes(from.u32());
    parts.held = {.state = Bytes(held.begin(), held.end()),
                  .byScript = (contents & kHeldChoice) == 0,
                  .leadsBack = !held.empty() && (contents & (kHeldChoice | kLeadsBack)) != 0};
  }
  if (!from.ok()) return kDamaged;
  if (from.atEnd() || !game_.scene) return 0;
  int code = 0;
  parts.scene = game_.scene->ReadSavedState(from, full && game_.settings.config.saveHistory, code);
  return parts.scene ? 0 : kOtherScene;
}

int SaveSlots::CheckGameState(ByteView block) const {
  Parts parts;
  return readParts(block, parts);
}

int SaveSlots::RestoreGameState(ByteView block) {
  Parts parts;
  if (const int code = readParts(block, parts)) return code;
  UserVariables& variables = game_.scripts.variables;
  variables.ResetVariables(kOfSlots);  // an earlier version of the game may not have had all
  ByteReader from(parts.variables);
  variables.ReadVariables(from);
  ClearMessages(game_);
  if (!parts.messages.empty()) {
    ByteReader messages(parts.messages);
    game_.textDrawer.LoadStoredTexts(messages, true);
  }
  held_ = std::move(parts.held);
  if (parts.scene) {
    game_.scene->Take(std::move(parts.scene));
  } else if (game_.scene) {
    game_.scene->EndScene();
  }
  return 0;
}

// --- The held state.

int SaveSlots::HoldGameState() {
  DropHeldGameState();
  held_.byScript = true;
  const int code = SerializeGameState(held_.state, true);
  if (code != 0) DropHeldGameState();
  return code;
}

// Without what is held now, or each choice would hold all before it.
Bytes SaveSlots::StateOfChoice() const {
  Bytes state;
  serialize(state, true, {});
  return state;
}

void SaveSlots::HoldChoice(Bytes state) {
  if (!held_.byScript && !state.empty()) held_.state = std::move(state);
  held_.leadsBack = holdsState();
}

void SaveSlots::ForgetChoice() {
  if (!held_.byScript) DropHeldGameState();
  held_.leadsBack = false;
}

int SaveSlots::CheckHeldGameState() const { return holdsState() ? CheckGameState(held_.state) : -1; }

int SaveSlots::RestoreHeldGameState() {
  if (!holdsState() || (game_.scene && game_.scene->running())) return -1;
  const Held held = std::exchange(held_, {});
  return RestoreGameState(held.state);
}

}  // namespace vn
