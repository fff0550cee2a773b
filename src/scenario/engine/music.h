// What scripts, scenes and the player's screens share of the sound: music by number, voices by name, the music lowered
// under a voice, and the player's settings brought into force. The channels themselves are Game's.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace vn {

struct Game;
class SoundFadeTask;
class TaskList;

// The channels of the program's own sounds.
enum SystemSound : int32_t {
  kYesSound = 0,    // also of choices, and of notices
  kOpenSound = 1,   // of questions, the system menu and the history; also when the menu or a message goes
  kNoSound = 2,     // also when the history closes
  kSwitchSound = 3  // what the bar switches and hides
};

// Music n is "BGM\BGM%02d.OGG", or "...B.OGG" with "...A.OGG" as its lead-in. 0 stops the music. The music that plays
// already goes on. With a fade the old music and the new one cross. 0, or 1 when it cannot be played at once.
int PlayBgmByNumber(Game& game, int32_t number, uint32_t fadeMs, bool looped);

// Lowers the music to a share of its level as long as the channel plays. Without a text the settings tell the share.
// Null when there is nothing to lower.
SoundFadeTask* LowerMusicForChannel(Game& game, TaskList& tasks, int32_t channel, std::string_view factor = {});

// Loads the voice of that name, whole. Names begin with the prefix of their speaker; the prefixes of all speakers are
// numbered in the order of the voice information. The result is the prefix's number, or, with a list of such numbers,
// its place there (-1 when it is not listed); a listed speaker's lips move, so that the sound keeps its levels. -1 also
// for a game without voice information.
//   -2 voices, or this speaker, are switched off; -3 nobody's voice; -4 the file cannot be loaded
// Channel -1 only answers the prefix's number, any other negative channel the speaker's.
int LoadVoiceChannel(Game& game, int32_t channel, std::string_view name, const std::vector<int32_t>& listed = {});

// The volumes and switches of the player's settings, for what plays and what comes.
void ApplySoundSettings(Game& game);

}  // namespace vn
