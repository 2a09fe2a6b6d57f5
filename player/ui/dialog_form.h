// Forms: the player's modeless dialogs. A form is a dialog template and a handler that answers numbered events;
// both go by the form's kind. The handler hands on to DialogFormDefaultEvent whatever it has no own answer to.
// Forms look like windoids and are owned by the main window.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "platform/controls/dialogs.h"

namespace player {

enum class FormEvent {
    kPlaceAt = 0,     // the dialog's corner goes to `point`, in the main window's client coordinates
    kPlace = 1,       // no such point is known
    kInitialize = 2,  // all items exist; 0 refuses
    kCancelled = 3,   // the Cancel button closes the form
    kRelease = 4,     // the last event of all
    kStart = 5,       // placed and initialised; 0 refuses
    kClosing = 9,
    kCommand = 10,     // something happened to the item `control`: see FormCommand
    kResized = 23,     // `point`: the new client size
    kSizeLimits = 24,  // `point`: the smallest size it can be given, to be changed
    kIsModal = 26,     // 2: the other windows stay enabled
    kMayPress = 27,    // the button `control`; 0 refuses
    kCloseBox = 32,
    kKeepsTab = 68,  // a Tab key is for the presentation, not for moving among the items
};

enum class FormCommand {
    kNone = 0,
    kPressed = 2,
    kDoubleClicked = 3,
    kChanged = 4,
    kFocusGained = 5,
    kFocusLost = 6,
    kMeasureRow = 8,  // the answer is the height of the list's rows
    kDrawRow = 9,     // `row`
    kMouseUp = 10,    // these three from a "custbutt" that reports the mouse
    kMouseDown = 11,
    kMouseMoved = 12,
};

struct FormRow {
    int number;  // from 1
    bool selected;
    std::string text;
    intptr_t data;
    platform::Canvas* canvas;
    platform::Rect rect;
};

// What comes with an event.
struct FormRecord {
    int kind = 0;
    platform::WindowId dialog = platform::kNoWindow;
    intptr_t data = 0;  // the form's own, given when it was opened
    platform::Point point;
    int control = 0;
    FormCommand command = FormCommand::kNone;
    const FormRow* row = nullptr;
};

using FormHandler = intptr_t (*)(FormEvent event, FormRecord& record);
void SetFormHandler(int kind, FormHandler handler);
intptr_t DialogFormDefaultEvent(FormEvent event, FormRecord& record);

bool RegisterDialogClasses();  // start-up

// The template has the kind as its number. kNoWindow when it cannot be opened, which the learner has been told.
platform::WindowId OpenDialogForm(int kind, intptr_t data,
                                  std::optional<platform::Point> place = std::nullopt);
void CloseDialogForm(platform::WindowId dialog, int control, bool cancelled);
platform::WindowId FindDialogForm(int kind);  // the open one

// What the handler keeps for one open form; it goes with the dialog.
void SetDialogFormUserArea(platform::WindowId dialog, std::shared_ptr<void> area);
std::shared_ptr<void> GetDialogFormUserArea(platform::WindowId dialog);

// --- For the message loop: the form that is active and takes its keys first ---
platform::WindowId CurrentModelessDialog();
bool FormKeepsTab(platform::WindowId dialog);

}  // namespace player
