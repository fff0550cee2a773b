// How fast scripts run: the same loop interpreted, as machine code, and in LuaJIT with local variables, there as well
// interpreted and compiled. All take turns in one run, and the best of each counts. "interpreted" and "native" are
// times as parts of LuaJIT's: below 1 is faster.
#include <benchmark/benchmark.h>

#include <chrono>
#include <lua.hpp>

#include "scenario/game_fixture.h"

namespace vn {
namespace {

template <class Work>
void takeBest(double& best, Work work) {
  constexpr int kTurns = 1000000;  // as written in the sources below
  const auto start = std::chrono::steady_clock::now();
  work();
  const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
  best = std::min(best, taken.count() / kTurns);
}

void AgainstLua(benchmark::State& state, const char* source, const char* luaSource) {
  GameFixture game;
  game.add("MAIN", source);
  lua_State* lua = luaL_newstate();
  luaL_openlibs(lua);
  double best[2] = {1e9, 1e9}, bestLua[2] = {1e9, 1e9};
  for (auto _ : state) {
    for (const bool native : kNativeModes) {
      game.native = native;
      game.restart();
      takeBest(best[native], [&] { game.game->scripts.Run(); });
      // Loaded anew, or LuaJIT would remember that it could not compile.
      if (luaL_dostring(lua, native ? "jit.on()" : "jit.off()") || luaL_loadstring(lua, luaSource))
        return state.SkipWithError(lua_tostring(lua, -1));
      takeBest(bestLua[native], [&] { lua_call(lua, 0, 0); });
    }
  }
  lua_close(lua);
  for (const bool native : kNativeModes) {
    const std::string way = native ? "native" : "interpreted";
    state.counters["ns " + way] = best[native];
    state.counters[way] = best[native] / bestLua[native];
  }
}

BENCHMARK_CAPTURE(AgainstLua, Loop,
                  "local i = 0\nlocal s = 0\nlocal n = 1000000\n"
                  "while i < n {\n s = s + i\n i = i + 1\n}",
                  "local i, s, n = 0, 0, 1000000\nwhile i < n do s = s + i; i = i + 1 end");
BENCHMARK_CAPTURE(AgainstLua, SharedLoop,
                  "shared i = 0\nshared s = 0\nshared n = 1000000\n"
                  "while i < n {\n s = s + i\n i = i + 1\n}",
                  "i, s, n = 0, 0, 1000000\nwhile i < n do s = s + i; i = i + 1 end");
BENCHMARK_CAPTURE(AgainstLua, Array,
                  "local a[100]\nlocal i = 0\nwhile i < 1000000 {\n a[i % 100] = a[i % 100] + i\n i = i + 1\n}",
                  "local a = {}\nfor i = 0, 99 do a[i] = 0 end\nlocal i = 0\n"
                  "while i < 1000000 do a[i % 100] = a[i % 100] + i; i = i + 1 end");
BENCHMARK_CAPTURE(AgainstLua, Calls,
                  "function next(a) { return a + 1 }\nlocal i = 0\nwhile i < 1000000 { i = next(i) }",
                  "local function next(a) return a + 1 end\nlocal i = 0\nwhile i < 1000000 do i = next(i) end");
BENCHMARK_CAPTURE(AgainstLua, Commands, "local i = 0\nwhile i < 1000000 {\n Random(i)\n i = i + 1\n}",
                  "local i, random = 0, math.random\nwhile i < 1000000 do random(i + 1); i = i + 1 end");

// A script file of 1 MB, as loading it makes machine code of it.
void Translation(benchmark::State& state) {
  GameFixture game;
  std::string source = "shared gold\nfunction twice(n) { return n * 2 }\nlocal i = 0\nlocal a[10]\n";
  for (int i = 0; i < 3000; ++i)
    source += "if i < 3 and gold != i { a[i] = twice(i) % 7 }\ngold = gold + i - Random(a[1])\ni += 1\n";
  game.add("MAIN", source);
  game.restart();
  const Address code = game.game->scripts.GetCurrentCode();
  const uint32_t size = game.world->memory.blockSize(code);
  for (auto _ : state) {
    if (game.game->scripts.SetNativeMode(true) != 0) return state.SkipWithError("no translator for this processor");
    state.PauseTiming();
    game.game->scripts.SetNativeMode(false);
    state.ResumeTiming();
  }
  state.counters["MB"] = size / 1e6;
}
BENCHMARK(Translation)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vn
