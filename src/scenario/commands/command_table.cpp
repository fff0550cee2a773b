/*
 * Gathers the handlers of all families into one array indexed by command number, through which
 * Game::callCommand passes each call. COMMAND_FAMILIES is expanded twice, first to declare the
 * family functions and then to call them, so both uses stay in step. The array is filled once
 * during static initialisation and stays constant afterwards.
 */
#include "scenario/commands/command_table.h"

#include <array>
#include <stdexcept>
#include <string>
#include <utility>

#include "scenario/engine/game.h"

namespace vn {

// One line for each family file of this folder.
#define COMMAND_FAMILIES(FAMILY) \
  FAMILY(animationCommands)      \
  FAMILY(appCommands)            \
  FAMILY(blitCommands)           \
  FAMILY(canvasCommands)         \
  FAMILY(choiceMenuCommands)     \
  FAMILY(controlCommands)        \
  FAMILY(controlMakerCommands)   \
  FAMILY(desktopCommands)        \
  FAMILY(dialogCommands)         \
  FAMILY(effectCommands)         \
  FAMILY(fileCommands)           \
  FAMILY(fontCommands)           \
  FAMILY(imageCommands)          \
  FAMILY(imagePluginCommands)    \
  FAMILY(inputCommands)          \
  FAMILY(jumpCommands)           \
  FAMILY(messageCommands)        \
  FAMILY(motionCommands)         \
  FAMILY(movieCommands)          \
  FAMILY(pathCommands)           \
  FAMILY(primitiveCommands)      \
  FAMILY(resourceSetCommands)    \
  FAMILY(saveCommands)           \
  FAMILY(sceneCommands)          \
  FAMILY(soundBufferCommands)    \
  FAMILY(soundChannelCommands)   \
  FAMILY(soundDeviceCommands)    \
  FAMILY(spriteCommands)         \
  FAMILY(stageCommands)          \
  FAMILY(surfaceCommands)        \
  FAMILY(systemServiceCommands)  \
  FAMILY(textCommands)           \
  FAMILY(textWindowCommands)     \
  FAMILY(textEntryCommands)      \
  FAMILY(transitionCommands)     \
  FAMILY(valueCommands)          \
  FAMILY(variableCommands)

// These declarations stand in for headers of the families; a listed family that no file defines
// fails at link time.
#define DECLARE_FAMILY(family) CommandFamily family();
COMMAND_FAMILIES(DECLARE_FAMILY)
#undef DECLARE_FAMILY

namespace {

std::array<CommandHandler, kCommandCount> makeTable() {
  std::array<CommandHandler, kCommandCount> table{};
  const auto add = [&](const CommandFamily& family) {
    for (const Command& command : family) {
      // One name may cover several numbers, and each of them gets the same handler.
      command.name.forEachNumber([&](int number) {
        // exchange stores the new handler and returns the old one: null the first time, non-null
        // when the number was already taken.
        if (std::exchange(table[number], command.handler))
          throw std::logic_error("registered twice: " + std::string(kCommandNames[number]));
      });
    }
  };
#define ADD_FAMILY(family) add(family());
  COMMAND_FAMILIES(ADD_FAMILY)
#undef ADD_FAMILY
  for (int number = 0; number < kCommandCount; ++number) {
    // Thanks to this check callCommand needs no null test.
    if (!table[number]) throw std::logic_error("nobody does it: " + std::string(kCommandNames[number]));
  }
  return table;
}

// An exception from makeTable leaves a static initialiser, so the program ends in std::terminate.
const std::array<CommandHandler, kCommandCount> kHandlers = makeTable();

}  // namespace

// The number must lie between 0 and kCommandCount - 1, since operator[] does not check it.
int32_t Game::callCommand(int number, const Args& args) { return kHandlers[number](*this, args); }

}  // namespace vn
