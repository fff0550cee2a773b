// The scripts' own data: speakers, the sets of variables, variable files and the system data.
#include "platform/encoding.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

int32_t CmdSetVoiceGroupField(Game& game, const Args& args) {
  auto& groups = game.scripts.voices.groups;
  if (args.word(0) >= groups.size()) return -1;
  VoiceGroup& group = groups[args.word(0)];
  switch (args.number(1)) {
    case 0:
      group.volume = args.number(2);
      return 0;
    case 1:
      group.enabled = args.byte(2);
      return 0;
    case 2:
      group.marked = args.byte(2);
      return 0;
    default:
      return -1;
  }
}

int32_t CmdGetVoiceGroupField(Game& game, const Args& args) {
  const auto& groups = game.scripts.voices.groups;
  if (args.word(0) >= groups.size()) return static_cast<int32_t>(groups.size());
  const VoiceGroup& group = groups[args.word(0)];
  const auto text = [&](std::string_view name) { return static_cast<int32_t>(game.texts.addressOf(name)); };
  switch (args.number(1)) {
    case 0:
      return group.volume;
    case 1:
      return group.enabled;
    case 2:
      return group.marked;
    case 3:
      return text(group.name);
    case 4:
      return group.altName.empty() ? 0 : text(group.altName);
    case 5:
      return text(!group.marked ? group.name : group.altName.empty() ? sjis("？？？") : group.altName);
    case 6:
      return group.prefixes.empty() ? 0 : text(group.prefixes[0]);
    default:
      return 0;
  }
}

VariableSelector selector(const Args& args) { return {args.byte(0), args.byte(1)}; }

int32_t CmdResetVariables(Game& game, const Args& args) {
  game.scripts.variables.ResetVariables(selector(args));
  return 0;
}
int32_t CmdClearVariables(Game& game, const Args& args) {
  game.scripts.variables.ClearVariables(selector(args));
  return 0;
}
int32_t CmdStoreVariables(Game& game, const Args& args) {
  game.scripts.variables.StoreVariables(selector(args));
  return 0;
}
int32_t CmdRestoreVariables(Game& game, const Args& args) {
  game.scripts.variables.RestoreVariables(selector(args));
  return 0;
}
int32_t CmdStoreVariable(Game& game, const Args& args) { return game.scripts.variables.StoreVariable(args.word(0)); }

int32_t CmdWriteVariablesFile(Game& game, const Args& args) {
  return game.scripts.WriteVariablesFile(args.text(0), Persist::kSaveSlots, args.word(1), args.word(2), args.byte(3));
}
int32_t CmdReadVariablesFileHeader(Game& game, const Args& args) {
  return game.scripts.ReadVariablesFileHeader(args.text(0), args.word(1), args.word(2));
}
int32_t CmdReadVariablesFile(Game& game, const Args& args) { return game.scripts.ReadVariablesFile(args.text(0)); }

int32_t CmdSetSystemDataName(Game& game, const Args& args) {
  if (args.hasText(0)) game.scripts.systemDataName = args.text(0);
  return 0;
}
int32_t CmdSaveSystemData(Game& game, const Args&) { return game.SaveSystemData(); }
int32_t CmdLoadSystemData(Game& game, const Args&) { return game.scripts.LoadVariables(); }

}  // namespace

CommandFamily variableCommands() {
  return {
      COMMAND(CmdSetVoiceGroupField), COMMAND(CmdGetVoiceGroupField), COMMAND(CmdResetVariables),
      COMMAND(CmdClearVariables),     COMMAND(CmdStoreVariables),     COMMAND(CmdRestoreVariables),
      COMMAND(CmdStoreVariable),      COMMAND(CmdWriteVariablesFile), COMMAND(CmdReadVariablesFileHeader),
      COMMAND(CmdReadVariablesFile),  COMMAND(CmdSetSystemDataName),  COMMAND(CmdSaveSystemData),
      COMMAND(CmdLoadSystemData),
  };
}

}  // namespace vn
