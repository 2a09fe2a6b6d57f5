// One input of the learner, as judging (judging.h) offers it to the responses. Fields that its kind has no use for
// stay empty. An input is named by the kind of response that it is meant for; a click is kHotSpotResponse.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "player/core/keys.h"
#include "player/engine/presentation/icon_objects.h"
#include "player/store/icons/icon_settings.h"

namespace player {

// An event that a plug-in has sent. The queue of such events derives its own type from this one.
struct JudgedEvent {
    virtual ~JudgedEvent() = default;
    virtual bool IsAwaitedBy(NodeId response) const = 0;
};

struct JudgeRecord {
    ResponseKind kind{};
    NodeId target = 0;  // the button or menu item
    Point click = {};
    bool doubleClick = false;
    KeyCode key = 0;
    Point drop = {};            // the centre of the dropped object
    IconObjectRef object = {};  // clicked or dropped
    // These two are never saved. Judging puts in the interaction's entry text.
    std::optional<std::string> text = {};
    std::shared_ptr<const JudgedEvent> event = {};
};

}  // namespace player
