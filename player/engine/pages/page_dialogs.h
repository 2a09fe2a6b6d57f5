// The dialogs that links open: Find, in two forms of which one is open at a time, and Recent Pages. They are forms
// (dialog_form.h) that stay open while the piece plays. A piece may give their texts and first places; afterwards they
// open where they were closed.
#pragma once

#include <string>

#include "player/text/search/hyperlinks.h"
#include "player/ui/dialog_form.h"

namespace player {

void OpenFindDialog(const HotTextLink& link);
void OpenRecentPages();
void RefreshRecentPages();  // when it is open
void ClosePageDialogs();

void StartFindDialog();  // start-up: these two hand in the forms' handlers
void StartRecentPages();

// --- What the forms share ---
constexpr intptr_t kFormIsModeless = 2;        // the answer to FormEvent::kIsModal
void ShowPageDialog(int form);                 // opens it, or brings it to the front
void ClosePageDialog(int form);                // when it is open
std::string GetFindDialogText(uint16_t item);  // the root icon's item, or the player's own text for it
std::string PageTitle(NodeId page);
void RestoreOrSaveDialogRect(FormEvent event, FormRecord& record);
// To be called once the dialog has its size: it may have grown beyond the main window.
void PlaceAgain(FormRecord record);
// The data of the list's rows are pages.
void GoToSelectedPage(platform::WindowId dialog, int list, bool calls, bool back);
platform::Size FrameSize(platform::WindowId dialog);  // what the frame adds to the client area
void SetClientSize(platform::WindowId dialog, platform::Size client);

}  // namespace player
