// The numbering of the operations in scene files. Stored scenes hold the numbers, so every name keeps its place. Data
// only: the tool that makes scenes reads it as well.
//
// Some names mislead: TextWaitMark begins the text over which InsertText writes ruby; WindowStep begins a new line;
// SpriteFlag lets the background tint the people, SpriteValueA filters every new picture, and SpriteValueB tells
// whether new people stand before or behind the others.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace vn {

// clang-format off
inline constexpr auto kSceneOperationNames = std::to_array<std::string_view>({
    /* 0 */ "BranchUnless", "BranchIf", "BranchIf", "BranchIf", "Nop", "PrintNumber", "PrintText", "Call", "Jump",
        "Return",
    /* 10 */ "LoadScript", "UnloadScript", "MessageId", "Choice", "WindowStep", "", "EndPage", "WaitChoice",
        "SetSceneTitle", "MarkChoice",
    /* 20 */ "Wait", "WaitFixed", "LogText", "", "", "", "SetSpeaker", "TextWaitMark", "InsertText", "SetFont",
    /* 30 */ "ShowWindow", "CloseWindow", "", "", "", "", "SetBgImage", "SetBgColor", "SetBgColorValue", "BgFilter",
    /* 40 */ "BgBlur", "SetBgPosition", "BgOverlay", "BgOverlayOff", "SetBgViewRect", "BgZoomNow", "BgRotNow",
        "BgZoom", "BgRot", "BgPanime",
    /* 50 */ "BgPanimeNow", "BgBlurA", "BgBlurExA", "BgBlurB", "BgBlurC", "BgBlurExB", "BgBlurExC", "BgBlurNow",
        "WaitBgEffect", "StopBgEffect",
    /* 60 */ "Noise", "BgHazeRast", "BgLoop", "SpMovie", "SpParts", "BgCross", "Weather", "EffectSlotControl",
        "StopEffectSlot", "WaitEffectSlot",
    /* 70 */ "BgAnime", "BgMovie", "BgAnimeStop", "BgAnimeStep", "WaitBgAnime", "BgAnimeHold", "WaitBgAnimeSkip",
        "SpriteFlag", "SpriteValueA", "SetSprite",
    /* 80 */ "SpriteFilter", "SpriteBlur", "SpritePreset", "MoveSprite", "SpriteLowest", "SpriteHighest",
        "ClearLayerPage", "SpCfade", "SpPanime", "SpPanimeNow",
    /* 90 */ "SpChange", "SpPartsFile", "WaitSpriteEffect", "StopSpriteEffect", "SpriteValueB", "ReleaseImage",
        "RuleFlipH", "RuleFlipV", "ResetLayers", "WaitTransition",
    /* 100 */ "FinishTransition", "Cross", "Rule", "Trans", "NamedTransition", "Scroll", "Ripple", "CrossToBlack",
        "CrossToWhite", "CrossToImage",
    /* 110 */ "RuleToImage", "TransToImage", "SpriteCross", "LayersCross", "QuakeTransition", "QuakeTransitionAt",
        "Quake", "QuakeAt", "WaitQuake", "StopQuake",
    /* 120 */ "FadeToColor", "FadeThroughColor", "FadeWindow", "ShowMessageWindow", "PlayBgm", "WaitBgm",
        "WaitBgmAndStop", "PlaySound", "FadeInSound", "FadeOutSound",
    /* 130 */ "StopSound", "UnloadSounds", "WaitSoundFade", "WaitSoundEnd", "PlayVoice"
});
// clang-format on
constexpr uint32_t kSceneOperationCount = kSceneOperationNames.size();

// What the numbers of NamedTransition mean.
inline constexpr std::string_view kNamedTransitions[] = {"zoomflip",  "wave",   "mosaic", "rotaxis",
                                                         "rotcenter", "addsub", "hblur"};

// Its first number, for whoever writes or runs a certain operation. The compiler refuses names that are not there.
consteval uint32_t sceneOperation(std::string_view name) {
  for (uint32_t number = 0; number < kSceneOperationCount; ++number)
    if (kSceneOperationNames[number] == name) return number;
  throw "there is no such operation";
}

}  // namespace vn
