#include "app/input_settings.h"

#include <gtest/gtest.h>

#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "framework/settings.h"
#include "platform/offline/offline.h"

namespace vn {
namespace {

constexpr int32_t kKeyboard = 0, kMouse = 1;

struct PlayersInput : testing::Test {
  PlayersInput() {
    input.CreateDevices(2, 2);
    keys.Allocate(kActionCount);
    keys.BindDefaults();
    apply();
  }
  void apply() {
    settings.ApplyKeyboardBindings(config, keys);
    settings.ApplyMouseJoystickBindings(config, input, keys);
  }
  std::vector<int> codes(int32_t action, int32_t device) {
    std::vector<int> result;
    uint8_t code;
    for (int i = 0; keys.GetBinding(action, device, i, &code, nullptr) == 0; ++i) result.push_back(code);
    return result;
  }
  uint8_t& key(int32_t action) { return config.keys[action - kActionDecide]; }

  std::unique_ptr<OfflinePlatform> platform = makeOfflinePlatform({.virtualTime = false});
  InputManager input{platform->window(), platform->joysticks()};
  KeyBindingTable keys{&input};
  AppConfig config;
  InputSettings settings;
};

TEST_F(PlayersInput, ThePlayersKeyStandsBesideTheFixedOnes) {
  using Codes = std::vector<int>;
  EXPECT_EQ(codes(kActionDecide, kKeyboard), (Codes{28, 156, 44}));
  EXPECT_EQ(codes(kActionCancel, kKeyboard), (Codes{1, 45}));
  EXPECT_EQ(codes(kActionSave, kKeyboard), Codes{65});
  key(kActionDecide) = 30;
  key(kActionSave) = 0;
  apply();
  EXPECT_EQ(codes(kActionDecide, kKeyboard), (Codes{28, 156, 30}));
  EXPECT_EQ(codes(kActionSave, kKeyboard), Codes{});
  // A fixed key as the player's own must not be lost with it.
  for (const uint8_t own : {1, 46}) {
    key(kActionCancel) = own;
    apply();
  }
  EXPECT_EQ(codes(kActionCancel, kKeyboard), (Codes{1, 46}));
}

TEST_F(PlayersInput, AButtonHasOneAction) {
  EXPECT_EQ(codes(kActionSystemMenu, kMouse), std::vector<int>{MouseInput::kRight});
  EXPECT_EQ(codes(kActionTextHistory, kMouse), std::vector<int>{MouseInput::kWheelUp});
  EXPECT_EQ(codes(kActionNextPage, kMouse), std::vector<int>{MouseInput::kWheelDown});
  config.rightButton = 6;
  config.wheelButton = 1;
  config.wheelUp = 1;
  config.wheelDownTurnsPage = 0;
  apply();
  apply();
  EXPECT_EQ(codes(kActionSystemMenu, kMouse), std::vector<int>{MouseInput::kMiddle});
  EXPECT_EQ(codes(kActionLoad, kMouse), std::vector<int>{MouseInput::kRight});
  EXPECT_EQ(codes(kActionTextBack, kMouse), std::vector<int>{MouseInput::kWheelUp});
  EXPECT_EQ(codes(kActionTextHistory, kMouse).size() + codes(kActionNextPage, kMouse).size(), 0u);
}

TEST_F(PlayersInput, WhatScriptsHaveBoundStays) {
  using Codes = std::vector<int>;
  key(kActionSave) = 0;
  config.joystickButtons[kActionSave - kActionDecide] = 0;
  apply();
  keys.Bind(kActionSave, kKeyboard, 31);
  keys.Bind(kActionSave, kMouse, MouseInput::kMiddle);
  apply();
  EXPECT_EQ(codes(kActionSave, kKeyboard), Codes{31});
  EXPECT_EQ(codes(kActionSave, kMouse), Codes{MouseInput::kMiddle});
}

}  // namespace
}  // namespace vn
