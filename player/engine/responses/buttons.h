// The buttons of icons (button_object.h): ObjectKind::kResponse of a Button response, and ObjectKind::kContinueButton
// of a wait or of an icon that pauses. Where an icon has no such button, nothing happens. The default button is
// found among the objects, not kept.
#pragma once

#include <optional>

#include "player/engine/presentation/icon_objects.h"

namespace player {

void CreateEngineButton(bool enabled, NodeId icon, ObjectKind kind);  // unless the icon has one
void SetContinueButtonLook(NodeId icon, bool enabled);
void FlushPendingButtonLooks();  // when the walk rests: buttons that are no longer active now look it

// --- Keys ---
IconObjectRef GetDefaultButton();  // the response's button that Enter presses
bool IsResponseButtonLive(ObjectKind kind, NodeId icon);
void PressButtonByKey(ObjectKind kind, NodeId icon);   // as a click
void ShowButtonPressed(ObjectKind kind, NodeId icon);  // only the look and the sound of one

// --- The buttons follow their interaction's display ---
void RelayerInteractionButtons(NodeId interaction);
// Without a pass the buttons take that of their layer.
void SetInteractionButtonsPass(NodeId interaction, std::optional<DrawPass> pass = {});

void StartButtons();  // start-up: everything of this folder

}  // namespace player
