// Its block:
//
//     0  u16 record of the objects      6  u16 record of the palette
//     8  u32 icon of the active object  12 u16 its kind                  all else is 0
//
// The record of the objects is kMark and then what SaveIconObjects writes.
#include "player/engine/showing/presentation_state.h"

#include "player/display/drawing/bitmap_cache.h"
#include "player/display/drawing/piece_palette.h"
#include "player/display/objects/display_list.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/showing/animation.h"
#include "player/engine/showing/dragging.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/kernel.h"
#include "player/host/services/notifications.h"
#include "player/store/icons/node_record.h"
#include "player/ui/player_window.h"

namespace player {

namespace {

constexpr std::string_view kMark = "OBJ1";
constexpr size_t kObjectsAt = 0, kPaletteAt = 6, kActiveIconAt = 8, kActiveKindAt = 12;

// The numbers of the two records, set by StartNew or Restore. Save writes into the same records
// each time, so the block goes on naming the same ones.
uint16_t objectsRecord = 0;
uint16_t paletteRecord = 0;

ErrorCode StartNew(bool) {
    objectsRecord = NewRecord();
    paletteRecord = NewRecord();
    ResetPiecePalette();
    ForgetDisplayTransition(kTransitionUnset);
    // A record number of 0 means that no record could be made.
    return objectsRecord != 0 && paletteRecord != 0 ? ErrorCode::kOk : ErrorCode::kMemoryFull;
}

// Both records are loaded before the palette or an object is touched, so a missing one leaves
// those as they were. The two record numbers have been taken over by then.
ErrorCode Restore(std::span<const uint8_t> block) {
    objectsRecord = LoadU16(&block[kObjectsAt]);
    paletteRecord = LoadU16(&block[kPaletteAt]);
    std::optional<Bytes> objects = LoadRecordsRecord(objectsRecord);
    std::optional<Bytes> palette = LoadRecordsRecord(paletteRecord);
    if (!objects || !palette) return ErrorCode::kRecordMissing;
    RestorePaletteState(*palette);
    ForgetDisplayTransition();

    ByteReader in(*objects);
    // With a wrong mark RestoreIconObjects does not run at all, though the palette has already
    // been replaced.
    if (in.Text(kMark.size()) != kMark || !RestoreIconObjects(in)) return ErrorCode::kWrongSize;
    EndAllDrags();  // the button that held them is up by now
    IconObjectRef active = {LoadU32(&block[kActiveIconAt]),
                            static_cast<ObjectKind>(LoadU16(&block[kActiveKindAt]))};
    // The block may name an object that is not among the restored ones; then none is activated
    // here.
    if (IconHasObject(active.kind, active.icon)) RestoreActiveIconObject(active);
    return ErrorCode::kOk;
}

// The block takes only the record numbers and the active object; the bulk goes into the records.
// What is written after kMark has to keep the order in which Restore reads it. The objects are
// written only when writing the palette has succeeded.
ErrorCode Save(std::span<uint8_t> block) {
    FlushDisplay();
    StoreU16(&block[kObjectsAt], objectsRecord);
    StoreU16(&block[kPaletteAt], paletteRecord);
    StoreU32(&block[kActiveIconAt], GetActiveIconObject().icon);
    StoreU16(&block[kActiveKindAt], static_cast<uint16_t>(GetActiveIconObject().kind));

    ByteWriter out;
    out.Text(kMark);
    SaveIconObjects(out);
    ErrorCode error = WriteRecord(paletteRecord, SavePaletteState());
    return error != ErrorCode::kOk ? error : WriteRecord(objectsRecord, out.Take());
}

// Lets the objects go but keeps both records, unlike Reset.
void Release() {
    ClearActiveIconObject();
    ReleaseIconObjects();
    FlushBitmapCache();
}

// Erases the objects instead of releasing them and drops both records, so their numbers are of no
// use until StartNew or Restore sets new ones.
void Reset() {
    EraseAllIconObjects();
    FlushBitmapCache();
    DropRecord(objectsRecord);
    DropRecord(paletteRecord);
}

void TakeEvent(RunStateEvent event) {
    DisplayList& list = PresentationDisplayList();
    switch (event) {
        case RunStateEvent::kPause:
        case RunStateEvent::kResume:
            PauseAnimation(event == RunStateEvent::kPause);
            return list.Broadcast(&DisplayObject::Pause, event == RunStateEvent::kPause);
        case RunStateEvent::kActivate:
        case RunStateEvent::kDeactivate: return SetActiveObjectActivation(event == RunStateEvent::kActivate);
        case RunStateEvent::kShown:
            InvalidatePresentationRect();
            // A run that is paused stays paused when its window appears; kResume starts the
            // animation later.
            if (!RunIsPaused()) PauseAnimation(false);
            list.Broadcast(&DisplayObject::WindowShown);
            SetActiveObjectActivation(PresentationIsActiveWindow());
            static_cast<void>(ZelBroadcastNotification(kZelNotifyWindowShown));
            return;
        case RunStateEvent::kWindowClosing:
            // The order is the reverse of kShown: here the notification goes out before the
            // objects hear of it, there after. Erased objects are purged only once the broadcast
            // is over. The animation then rests until kShown or kResume.
            static_cast<void>(ZelBroadcastNotification(kZelNotifyWindowHidden));
            list.Broadcast(&DisplayObject::WindowClosing);
            list.PurgeErasedObjects(false);
            PauseAnimation(true);
            return;
        default: return;
    }
}

}  // namespace

void StartPresentationState() {
    SetRunStateHandler(RunStateModule::kPresentation, {.startNew = StartNew,
                                                       .restore = Restore,
                                                       .save = Save,
                                                       .release = Release,
                                                       .reset = Reset,
                                                       .event = TakeEvent});
    // A sprite has the keyboard only as long as the player puts the focus nowhere else.
    SetFocusListener([] {
        // Objects of other icon types stay active when the focus moves.
        if (NodeGetType(GetActiveIconObject().icon) == kSpriteIcon) ClearActiveIconObject();
    });
}

}  // namespace player
