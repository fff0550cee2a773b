// The commands that scripts call by number. A family is one file of this folder: it defines its handlers and one
// function that lists them by name; that function gets one line in command_table.cpp.
//
//   namespace {
//   int32_t CmdTextLength(Game&, const Args& args) { return static_cast<int32_t>(args.text(0).size()); }
//   }  // namespace
//   CommandFamily textCommands() { return {COMMAND(CmdTextLength), ...}; }
#pragma once

#include <cstdint>
#include <vector>

#include "base/name_in.h"
#include "scenario/vm/command_names.h"
#include "words/args.h"

namespace vn {

struct Game;

// The result is 0 or a small code, a handle, or a value; the machine stores it in the script's result word.
using CommandHandler = int32_t (*)(Game& game, const Args& args);

struct Command {
  NameIn<kCommandNames> name;
  CommandHandler handler;
};
#define COMMAND(handler) \
  { #handler, handler }  // for handlers that are called like their command
using CommandFamily = std::vector<Command>;

}  // namespace vn
