/*
 * Finds joysticks through SDL, keeps them open and reads their state on request. Looking for them
 * opens new devices, drops those that are gone and lists the rest; reading finds only what such a
 * look has opened. Both hold the same lock, as they share the map from SDL's instance id to the
 * open device. The destructor takes no lock, so no call may be running by then.
 */
#include "platform/sdl/sdl_joysticks.h"

#include <algorithm>

#include "platform/encoding.h"

namespace vn {

namespace {

constexpr SDL_GameControllerButton kDirections[] = {SDL_CONTROLLER_BUTTON_DPAD_UP, SDL_CONTROLLER_BUTTON_DPAD_DOWN,
                                                    SDL_CONTROLLER_BUTTON_DPAD_LEFT, SDL_CONTROLLER_BUTTON_DPAD_RIGHT};
// Buttons are kept as bits of a 32-bit mask; a higher number would shift beyond it.
constexpr int kMostButtons = 32;

}  // namespace

SdlJoysticks::~SdlJoysticks() {
  // Devices must be closed before the subsystem that they belong to ends. It was never started if
  // nobody looked for joysticks.
  for (const auto& [id, device] : devices_) close(device);
  if (SDL_WasInit(SDL_INIT_GAMECONTROLLER)) SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER);
}

void SdlJoysticks::close(const Device& device) {
  // The pad holds the joystick open on its own account, so both are closed.
  if (device.pad) SDL_GameControllerClose(device.pad);
  SDL_JoystickClose(device.joystick);
}

void SdlJoysticks::open(int index) {
  Device device{.joystick = SDL_JoystickOpen(index), .order = ++count_};
  if (!device.joystick) return;
  if (SDL_IsGameController(index)) device.pad = SDL_GameControllerOpen(index);
  for (const SDL_GameControllerButton direction : kDirections) {
    if (!device.pad) break;
    const SDL_GameControllerButtonBind bind = SDL_GameControllerGetBindForButton(device.pad, direction);
    // Notes the buttons that SDL maps to directions, for read to take out. Up on button 11, for
    // example, sets bit 0x800. A pad whose directions come from a hat leaves the mask at 0.
    if (bind.bindType == SDL_CONTROLLER_BINDTYPE_BUTTON && bind.value.button < kMostButtons)
      device.directions |= 1u << bind.value.button;
  }
  const SDL_JoystickID id = SDL_JoystickInstanceID(device.joystick);
  // The index may by now stand for a device already in the map; the surplus handle is closed
  // again.
  if (!devices_.emplace(id, device).second) close(device);
}

std::vector<JoystickFacts> SdlJoysticks::connected() {
  ScopedHold hold(lock_);
  // Started at the first look; after a failure the next look tries again.
  if (!SDL_WasInit(SDL_INIT_GAMECONTROLLER) && SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) != 0) return {};
  for (int i = 0; i < SDL_NumJoysticks(); ++i)
    if (!devices_.contains(SDL_JoystickGetDeviceInstanceID(i))) open(i);
  // A device plugged in again gets a new instance id, so the old entry would never come back to
  // life.
  std::erase_if(devices_, [](const auto& entry) {
    const bool gone = !SDL_JoystickGetAttached(entry.second.joystick);
    if (gone) close(entry.second);
    return gone;
  });
  std::vector<std::pair<uint32_t, JoystickFacts>> found;
  for (const auto& [id, device] : devices_) {
    const char* name = SDL_JoystickName(device.joystick);
    found.push_back({device.order,
                     {.id = static_cast<uint32_t>(id),
                      .name = fromUtf8(name ? name : ""),
                      .axes = SDL_JoystickNumAxes(device.joystick),
                      .buttons = std::min(SDL_JoystickNumButtons(device.joystick), kMostButtons)}});
  }
  // The map is sorted by id, but the list goes by the order of opening, so a newcomer goes to the
  // end. Only the number is compared.
  std::ranges::sort(found, {}, &std::pair<uint32_t, JoystickFacts>::first);
  std::vector<JoystickFacts> result;
  for (auto& [order, facts] : found) result.push_back(std::move(facts));
  return result;
}

std::optional<JoystickState> SdlJoysticks::read(uint32_t id) {
  ScopedHold hold(lock_);
  const auto found = devices_.find(static_cast<SDL_JoystickID>(id));
  if (found == devices_.end() || !SDL_JoystickGetAttached(found->second.joystick)) return std::nullopt;
  const Device& device = found->second;
  SDL_Joystick* const joystick = device.joystick;
  JoystickState state{.x = SDL_JoystickGetAxis(joystick, 0), .y = SDL_JoystickGetAxis(joystick, 1)};
  const Uint8 hat = SDL_JoystickNumHats(joystick) > 0 ? SDL_JoystickGetHat(joystick, 0) : SDL_HAT_CENTERED;
  // The index follows kDirections: up, down, left, right.
  const auto pad = [&](int direction) {
    return device.pad && SDL_GameControllerGetButton(device.pad, kDirections[direction]);
  };
  state.up = (hat & SDL_HAT_UP) || pad(0);
  state.down = (hat & SDL_HAT_DOWN) || pad(1);
  state.left = (hat & SDL_HAT_LEFT) || pad(2);
  state.right = (hat & SDL_HAT_RIGHT) || pad(3);
  for (int i = 0; i < std::min(SDL_JoystickNumButtons(joystick), kMostButtons); ++i)
    if (SDL_JoystickGetButton(joystick, i)) state.buttons |= 1u << i;
  // A direction pressed on the pad is already in up to right, and would otherwise count as a
  // button as well.
  state.buttons &= ~device.directions;
  return state;
}

}  // namespace vn
