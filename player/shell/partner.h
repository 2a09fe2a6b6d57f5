// The partner: the window of an authoring program that the command line names, and that runs the piece as its wizard.
// outside/partner.h says what passes between the two. The link is only a window's number; whether a partner has that
// number is asked each time, and without one everything here is silent.
#pragma once

#include <optional>
#include <string_view>

#include "platform/windows/messages.h"

namespace player {

// At start-up; also hands in CallTarget's way and TargetIcon.
void ParsePartnerSwitches(std::string_view commandLine);
bool IsDrivenByPartner();  // the command line names an icon

// False when the partner refuses the start, which has been shown: the piece must end.
bool NotifyPartnerWindow(bool starting);

// For the main window: calls, answers, relayed mouse messages, and keeping the partner below. Nothing for the rest.
std::optional<platform::LResult> WizardWindowMessage(platform::WindowId window,
                                                     platform::MessageNumber message, platform::WParam wParam,
                                                     platform::LParam lParam);

}  // namespace player
