// How fast scripts run: the same loop on the script machine and in Lua, with local variables there. "ratio" below 1 is
// faster than Lua. Both take turns, and the best of all runs counts.
#include <benchmark/benchmark.h>

#include <chrono>
#include <lua.hpp>

#include "scenario/game_fixture.h"

namespace vn {
namespace {

template <class Work>
double nanosecondsATurn(Work work) {
  constexpr int kTurns = 1000000;  // as written in the sources below
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count() / kTurns;
}

void AgainstLua(benchmark::State& state, const char* source, const char* luaSource) {
  GameFixture game;
  game.add("MAIN", source);
  lua_State* lua = luaL_newstate();
  luaL_openlibs(lua);
  if (luaL_loadstring(lua, luaSource) != LUA_OK) return state.SkipWithError(lua_tostring(lua, -1));

  double best = 1e9, bestLua = 1e9;
  for (auto _ : state) {
    game.restart();
    best = std::min(best, nanosecondsATurn([&] { game.game->scripts.Run(); }));
    bestLua = std::min(bestLua, nanosecondsATurn([&] {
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
