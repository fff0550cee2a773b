#include "scenario/engine/run_command.h"

#include <array>

#include "base/text.h"
#include "framework/frame_runner.h"
#include "platform/encoding.h"
#include "platform/platform.h"
#include "resources/file_object.h"
#include "scenario/engine/game.h"

namespace vn {

std::vector<std::string> splitCommandLine(std::string_view line) {
  std::vector<std::string> words;
  bool inside = false, quoted = false;
  for (size_t at = 0; at < line.size();) {
    const std::string_view character = line.substr(at, characterLength(line, at));
    at += character.size();
    if (character == "\"") {
      quoted = !quoted;
    } else if (!quoted && (character == " " || character == "\t")) {
      inside = false;
      continue;
    }
    if (!inside) words.emplace_back();
    inside = true;
    if (character != "\"") words.back() += character;
  }
  return words;
}

int RunCommand(Game& game, std::string_view line, ProgramWait wait, std::string_view output) {
  constexpr int kNotStarted = 1, kMustWait = 2, kNoOutput = 4;
  const bool captured = !output.empty();
  if (captured && wait != ProgramWait::kEnd) return kMustWait;
  const PathMapper& paths = game.files.paths();
  const std::vector<std::string> words = splitCommandLine(line);
  std::string path;
  if (words.empty() || !paths.MakeFullPath(path, words[0])) return kNotStarted;
  const std::optional<HostPath> file = paths.forStarting(path);
  if (!file) return kNotStarted;
  ProgramRequest request{.program = *file,
                         .arguments = {},
                         .folder = paths.toExisting(paths.baseDirectory()).value_or(""),
                         .captured = captured};
  for (size_t i = 1; i < words.size(); ++i) request.arguments.push_back(toUtf8(words[i]));
  const std::unique_ptr<ChildProcess> program = game.platform.system().startProgram(request);
  if (!program) return kNotStarted;
  if (wait != ProgramWait::kEnd) return 0;

  FileObject printed(game.files);
  bool written = captured && printed.Create(output, true) == 0;
  for (bool running = true; running;) {
    running = program->running();
    // One that prints without end lets the frames pass all the same.
    constexpr size_t kMostInAFrame = 8 << 20;
    std::array<uint8_t, 1 << 16> piece;
    for (size_t taken = 0, size; (!running || taken < kMostInAFrame) && (size = program->read(piece)) > 0;) {
      if (written) printed.Write(piece.data(), static_cast<uint32_t>(size));
      taken += size;
    }
    if (running && game.frames.RunFrame() == 0) break;
  }
  if (written) written = printed.Close() == 0;
  return captured && !written ? kNoOutput : 0;
}

}  // namespace vn
