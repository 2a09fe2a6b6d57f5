// The field in which a learner types the answer to an interaction with text responses: that icon's object of kind
// kEntryField. Whenever its text changes it becomes the interaction's entry text; an end key has it judged. All of these
// do nothing for an interaction without a field.
#pragma once

#include <string>
#include <string_view>

#include "platform/system/types.h"
#include "player/store/records/record_id.h"

namespace player {

void CreateTextField(NodeId interaction);  // activates one that is there already
void PlaceTextField(NodeId interaction);   // where its expressions put it now
// Without keepsText all its text is selected.
bool ActivateField(NodeId interaction, bool keepsText, bool takesFocus);
void DeactivateField(NodeId interaction);
void SetFieldMarker(NodeId interaction, bool shown);
void SetFieldFrame(NodeId interaction, bool shown);
void PauseField(NodeId interaction, bool resumes);
platform::Rect StoredFieldRect(NodeId interaction);  // also without a field

void SetFieldText(NodeId interaction, std::string_view text);
bool CommitEntryText(NodeId interaction);  // true when the text is not empty

// --- The entry text, which outlives the field ---
std::string EntryTextOf(NodeId interaction);
void SetEntryTextItem(NodeId interaction, std::string_view text);

void StartEntryFields();  // start-up: their maker, and the clipboard functions of scripts

}  // namespace player
