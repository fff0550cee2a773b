// The settings of the game and of its player, laid out as their files keep them: little-endian, without gaps. The
// application owns the one set, reads and writes the files, and hands the records to whoever needs them. Fields that
// nothing but scripts knows have no names of their own; they are read and written by their place in the record.
//
// A new setting stands at the end of its record, which grows: the files that players have end before it, and so leave
// it at its default. In the free bytes between the others they hold 0, whatever the default is.
#pragma once

#include <cstdint>

namespace vn {

#pragma pack(push, 1)

// "SCRIPT\YX_APP.SYS": what a game asks of the program.
struct AppRecord {
  uint16_t screenWidth = 640, screenHeight = 480;
  uint32_t windowStyle = 0x00CA0000, extendedStyle = 0;
  uint16_t icon = 0, menu = 0, accelerators = 0;
  uint8_t singleInstance = 1;
  uint8_t screenModes = 2;  // 0 window only, 1 full screen only, 2 both
  uint8_t preferDocuments = 0;
  uint8_t saveMode = 1;
  uint8_t fullScreenMenuStyle = 1;
};
static_assert(sizeof(AppRecord) == 23);

// The first three sections of "USER.CFG".
struct EngineUserRecord {
  uint8_t gameThread = 0;
  uint8_t allowCmov = 1, allowMmx = 1, allowSse = 1, allowSse2 = 1;
  uint8_t screenCanvas = 1;
  uint8_t reserved6[4] = {0, 0, 0, 1};
  uint8_t longRendererLog = 1;
  uint8_t depthBuffer = 0, twoBackBuffers = 0;
  uint8_t minimiseWhenInactive = 1;
  uint8_t writeLog = 0, measureClock = 0;
  uint8_t inputMethod = 2;
  uint8_t useJoystick = 1;
  uint8_t softwareMixing = 1, soundNotifications = 0;
  uint8_t soundInBackground = 1;  // heard also while the window is inactive
  uint8_t reserved21 = 2;
  uint8_t readSoundsWhole = 1;
  uint8_t gdiSurfaces = 1;
  uint8_t suspendScreenSaver = 0, suspendMonitorPower = 0, keepAwake = 0;
  uint8_t reserved27[16] = {};
  uint32_t value43 = 0;
  uint8_t reserved47[16] = {};
  uint32_t value63 = 0;
  uint8_t reserved67[5] = {};
};
static_assert(sizeof(EngineUserRecord) == 72);

constexpr uint8_t kUndecidedScreen = 0, kFullScreen = 1, kWindowScreen = 2;
struct EngineScreenRecord {
  uint8_t screenMode = kUndecidedScreen;
  uint8_t colorDepth = 3;
  int32_t left = -1, top = -1;  // of the window; -1: in the middle
  uint8_t autoPointerMove = 1;
  uint16_t menuRevealDelay = 0;
  uint8_t pauseWhenInactive = 0;
};
static_assert(sizeof(EngineScreenRecord) == 14);

struct GameRecord {
  uint8_t nativeCode = 0;
  uint8_t timingMode = 1;  // waits for the vertical blank: 0 at 60 Hz only, 1 never, 2 always
  uint8_t allowCounter = 1;
  uint8_t blankInterval = 0;  // minus 1
  uint8_t systemCursor = 1;
  uint8_t countLateFrames = 0;
  uint8_t soundNotice = 1;  // tells the player that there is no sound
  uint8_t movieLibraries = 1;
  uint8_t filmDeckOption = 1;
  uint8_t option5 = 1;
  uint8_t imageCacheSize = 0;
  uint16_t glyphCacheSize = 512;
  uint8_t allowTimingOverride = 1;
  uint8_t option13 = 1;
  uint8_t keepPriority = 0;
  uint8_t bandedComposition = 1;

  int32_t imageCacheMegabytes() const {  // below 0: by the machine's memory
    return imageCacheSize > 1 ? (imageCacheSize - 1) * 4 : imageCacheSize - 1;
  }
};
static_assert(sizeof(GameRecord) == 17);

// "APP_CFG.DAT": what the player chooses in the game's settings. Scripts name a field by group and index, here in
// brackets where the field has a name.
struct AppConfig {
  uint8_t confirmWebPages = 1;
  uint8_t versionDetails = 0, settingsPage = 0;
  uint8_t noWaits = 0;                // [0.0], whatever can be cut short ends at once
  uint8_t markChosen = 1;             // [0.1], choices that were taken before look different
  uint8_t clickEndsWaits = 1;         // [0.2]
  uint8_t hidePointerInAutoPlay = 0;  // [0.3]
  uint8_t sceneEffects = 1;           // [0.4]
  uint8_t moveLips = 1;               // [0.5]
  uint8_t choiceSound = 1;            // [0.6]
  uint8_t hideFrameAtBottom = 0;      // [0.8], the bar shows only while the pointer is at the bottom
  uint8_t saveAtChoices = 1;          // [0.9]
  uint8_t keepSkipping = 0;           // [0.10], goes on after a choice
  uint8_t backToChoice = 1;           // [0.11]
  uint8_t skipButtonReadOnly = 0;     // [0.12]
  uint8_t confirmLoading = 1;         // [0.13]
  uint8_t popUpHints = 1;             // [0.14]
  uint8_t gap17[3] = {};
  uint32_t popUpHintDelay = 750;  // [0.15], milliseconds
  uint8_t unreadAtOnce = 0;       // [1.0]
  uint8_t unreadSpeed = 30;       // [1.1], milliseconds a character
  uint8_t readAtOnce = 1;         // [1.2]
  uint8_t readSpeed = 30;         // [1.3]
  uint8_t skipRead = 0;           // [1.4], turns pages that were read before
  uint8_t historyPages = 150;     // [1.5]
  uint8_t saveHistory = 1;        // [1.6]
  uint8_t autoPlaySpeed = 0;      // [1.8], milliseconds a character that a page waits besides
  uint32_t autoPlayWait = 1000;   // [1.7], milliseconds
  // [2.0], "ＭＳ ゴシック"
  char fontFace[32] = {'\x82', '\x6C', '\x82', '\x72', ' ',    '\x83', '\x53',
                       '\x83', '\x56', '\x83', '\x62', '\x83', '\x4E'};
  uint8_t fontSmooth = 1;     // [2.1]
  uint8_t fontGradient = 0;   // [2.2]
  uint8_t fontEdge = 2;       // [2.3], an EdgeMode
  uint8_t fontBold = 0;       // [2.4]
  uint8_t smallFontBold = 0;  // [2.5]
  uint8_t windowTint = 1;     // [2.6], 0: windows are plain shapes in the player's colour
  uint8_t windowAlpha = 255;  // [2.7]
  uint8_t gap75 = 0;
  uint32_t windowColor = 0x106EA8;  // [2.8]
  uint8_t reserved80 = 1;
  uint8_t sound0 = 0;                 // [3.0]
  uint8_t soundOn = 1;                // [3.16]
  uint8_t musicOn = 1;                // [3.1]
  uint8_t effectsOn = 1;              // [3.2]
  uint8_t systemSoundsOn = 1;         // [3.3], channels of kind 2
  uint8_t voicesOn = 1;               // [3.4], channels of kind 4
  uint8_t sound15 = 0;                // [3.15]
  uint32_t masterVolume = 256;        // [3.17]; all volumes are 0 to 256
  uint32_t musicVolume = 150;         // [3.5]
  uint32_t effectsVolume = 160;       // [3.6]
  uint32_t systemSoundsVolume = 170;  // [3.7]
  uint32_t voiceVolume = 256;         // [3.8]
  uint8_t voiceFromSpeaker = 0;       // [3.9], heard from where the speaker stands
  uint8_t pageEndsVoice = 1;          // [3.10]
  uint8_t lowerMusic = 0;             // [3.11], under a voice
  uint8_t waitForVoice = 0;           // [3.12], auto play turns the page after the voice
  uint8_t sound13 = 0;                // [3.13]
  uint8_t musicDuringVoices = 65;     // [3.14], per cent; 50 halves
  // [4.2 to 4.17], key codes of the actions from "decide" on
  uint8_t keys[16] = {44, 45, 30, 65, 66, 67, 68, 57, 50, 46, 210, 31, 14, 20, 201, 209};
  uint8_t skipWithControl = 1;         // [4.0], else with Shift
  uint8_t skipReadTextOnly = 0;        // [4.1], of the skip key
  uint8_t joystickOn = 0;              // [5.0]
  uint8_t joystickButtons[16] = {};    // [5.6 to 5.21]
  uint8_t rightButton = 1;             // [5.1]
  uint8_t wheelUp = 0;                 // [5.2]
  uint8_t rightClickEndsAutoPlay = 0;  // [5.3]
  uint8_t wheelButton = 0;             // [5.4]
  uint8_t wheelDownTurnsPage = 1;      // [5.5]
  uint8_t changeResolution = 0;
  uint8_t topMostInFullScreen = 1;
  uint8_t resolutionMethod = 0;
  uint8_t targetMonitor = 0;
  uint8_t startInWindow = 0;       // [6.2]
  uint8_t saveWindowPosition = 1;  // [6.3]
  uint8_t drawingMethod = 0, alwaysDrawingMethod = 0;
  uint8_t powerOfTwoTextures = 1, bilinearFilter = 1, transferThroughContext = 0;
  uint8_t windowSizePreset = 0;     // [6.7]
  uint8_t playMovies = 1;           // [6.4]
  uint8_t movieWindow = 1;          // [6.6]
  uint32_t movieVolume = 256;       // [6.5]
  uint8_t confirmBackToChoice = 1;  // [6.0]
  uint8_t fadeOutOnQuit = 1;        // [6.1]
  uint8_t reserved174[3] = {2, 0, 0};
  uint8_t autoSaveNext = 0, quickSaveNext = 5;  // slots that are written next
  uint8_t reserved179 = 1;
  uint8_t textAsSaveComment = 0;
  uint8_t reserved181[2] = {1, 1};
  uint8_t hideWindowsInSaves = 1;               // on their pictures
  uint8_t menusAtOnce = 0;                      // the system menu and the settings do not fade
  uint8_t hideBar = 0;                          // when a game was loaded
  uint8_t hasSaved = 0;                         // [7.0], ever
  uint8_t lastAutoSave = 0, lastQuickSave = 0;  // [8.0], [8.1], slots
  uint8_t option82 = 0;                         // [8.2]
  uint8_t smoothHistoryFont = 1;                // [8.3]
  uint8_t option84 = 1;                         // [8.4]
  uint8_t firstMenuItem = 5;                    // of the system menu, at which the pointer begins
  uint8_t reserved193 = 0;
  uint8_t gap194[2] = {};
};
static_assert(sizeof(AppConfig) == 196);

#pragma pack(pop)

struct Settings {
  AppRecord app;
  EngineUserRecord user;
  EngineScreenRecord screen;
  GameRecord game;
  AppConfig config;
};

}  // namespace vn
