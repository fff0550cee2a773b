// How fast scripts run: the same loop on the script machine and in Lua, with local variables there. "ratio" below 1 is
// faster than Lua. Both take turns, and the best of all runs counts.
#include <benchmark/benchmark.h>
#include <lua.hpp>

#include "framework/frame_runner.h"
#include "framework/task_list.h"
#include "gamekit/script.h"
#include "platform/offline/offline.h"
#include "resources/file_system.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

constexpr int kTurns = 1000000;

struct NoFrames : FrameRunner {
  int RunFrame() override { return 0; }
};

// A game without files, and code that lies in its memory.
struct Script {
  explicit Script(const std::string& source) {
    const gamekit::ScriptCode made = gamekit::ScriptProject().compileStatements("bench", 1, source);
    const auto size = static_cast<uint32_t>(made.code.size());
    code = ScriptBlock(world.memory, size);
    std::copy(made.code.begin(), made.code.end(), world.memory.at(code.address(), size));
    ByteWriter links;
    for (const auto& table : made.links) {
      links.u32(static_cast<uint32_t>(table.size()));
      for (const auto& [at, value] : table) {
        links.u32(at);
        links.u32(value);
      }
    }
    ByteReader reader(links.data());
    game.scripts.LinkTables(reader, code.address(), size);
  }
  void run() { game.scripts.context.CallFunction(code.address()); }

  std::unique_ptr<Platform> platform = makeOfflinePlatform({.virtualTime = false});
  FileSystem files{platform->disk(), platform->system()};
  ScriptWorld world;
  TaskList passTasks, frameTasks;
  NoFrames frames;
  Game game{{*platform, world, files, passTasks, frameTasks, frames}};
  ScriptBlock code;
};

void AgainstLua(benchmark::State& state, const char* source, const char* luaSource) {
  Script script(source);
  lua_State* lua = luaL_newstate();
  luaL_openlibs(lua);
  if (luaL_loadstring(lua, luaSource) != LUA_OK) return state.SkipWithError(lua_tostring(lua, -1));

  const auto nanoseconds = [](auto work) {
    const uint64_t start = counter();
    work();
    return static_cast<double>(counter() - start) * 1e9 / static_cast<double>(counterFrequency()) / kTurns;
  };
  double best = 1e9, bestLua = 1e9;
  for (auto _ : state) {
    best = std::min(best, nanoseconds([&] { script.run(); }));
    bestLua = std::min(bestLua, nanoseconds([&] {
                         lua_pushvalue(lua, -1);
                         lua_call(lua, 0, 0);
                       }));
  }
  lua_close(lua);
  state.counters["ns a turn"] = best;
  state.counters["ns in Lua"] = bestLua;
  state.counters["ratio"] = best / bestLua;
}

BENCHMARK_CAPTURE(AgainstLua, Loop,
                  "local i = 0\nlocal s = 0\nlocal n = 1000000\n"
                  "while i < n {\n s = s + i\n i = i + 1\n}",
                  "local i, s, n = 0, 0, 1000000\nwhile i < n do s = s + i; i = i + 1 end");
BENCHMARK_CAPTURE(AgainstLua, Calls,
                  "function next(a) { return a + 1 }\nlocal i = 0\nwhile i < 1000000 { i = next(i) }",
                  "local function next(a) return a + 1 end\nlocal i = 0\nwhile i < 1000000 do i = next(i) end");
BENCHMARK_CAPTURE(AgainstLua, Commands, "local i = 0\nwhile i < 1000000 {\n Random(i)\n i = i + 1\n}",
                  "local i, random = 0, math.random\nwhile i < 1000000 do random(i + 1); i = i + 1 end");

}  // namespace
}  // namespace vn
