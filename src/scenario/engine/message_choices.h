// The menu that shows the choices of script messages, and knows which of them were taken in an earlier play. Scripts
// say which menu that is (Game::choiceMenu); its marks follow the current choices.
#pragma once

namespace vn {

class ChoiceMenu;
struct Game;

void SetChoiceMenu(Game& game, ChoiceMenu* menu);  // null: none
void BindChoiceMarks(Game& game);                  // to the choices of Game::textDrawer, after they have changed
void ClearChoiceMarks(Game& game);
// Forgets the message, its choices and the last messages, as scripts do, and as happens before a save is loaded.
void ClearMessages(Game& game);

}  // namespace vn
