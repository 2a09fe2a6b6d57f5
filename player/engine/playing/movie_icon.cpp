/*
 * Runs movie icons and answers scripts about them, all by way of the icon's display object.
 * MovieIconStart is the centre: it takes up an object that is already loaded or makes a new one,
 * has it set up from the icon's settings, and then announces the change. The executor, the media
 * functions, a changed file expression and MovieObjectStop all reach it. A layer set beforehand is
 * held in layerValue and lasts for one start. StartMovieIcons must have entered the handlers
 * before the other parts of the engine can call in here.
 */
#include "player/engine/playing/movie_icon.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "player/engine/playing/driver_movie.h"
#include "player/engine/playing/media_icon.h"
#include "player/engine/playing/movie_object.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/showing/display_icon.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"
#include "player/media/drivers/movie_drivers.h"
#include "player/script/language/function_table.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/icon_items.h"
#include "player/store/pieces/library_links.h"

namespace player {

namespace {

constexpr ObjectKind kDisplay = ObjectKind::kDisplay;

// A layer that takes the place of the icon's own expression for one start. CreateMovieObject uses
// it only when the icon matches, and MovieIconStart clears it after any start, even one that kept
// its object and never read it.
struct LayerValue {
    NodeId icon = 0;
    int32_t layer = 0;
} layerValue;

void NotePlayingChanged(NodeId icon) {
    RaiseEvent(EngineEvent::kMediaPlaying, icon);
    RaiseEvent(EngineEvent::kMediaRate, icon);
}

// --- Starting ---

void WatchMovieOptions(NodeId icon) {
    // This trigger is attached whatever the concurrency is; those below are for perpetual icons
    // alone.
    if (Setting(icon, kMoviePlay) == MoviePlay::kUntilTrue)
        AttachIconTrigger(TriggerKind::kMovie, icon, kMovieUntilExpression, kTruthOnly);
    if (Setting(icon, kMovieConcurrency) != Concurrency::kPerpetual) return;
    for (const uint16_t property :
         {kMovieRateExpression, kMovieFirstFrameExpression, kMovieLastFrameExpression, kMovieTimesExpression,
          kMovieCyclesExpression, kLayerExpression, kFileExpression}) {
        if (AttachIconTrigger(TriggerKind::kMovie, icon, property))  // only a change counts
            SetTriggerValue(icon, property, IconPropValue(icon, property).value_or(ScriptValue()));
    }
}

// The link decides only where the frames are looked for; settings, triggers and the object itself
// belong to the icon that runs. Loading comes before AddIconObject, so a movie that cannot be read
// leaves nothing on the presentation, and movie->pass is already set when it is handed over.
MovieLoad CreateMovieObject(NodeId icon) {
    const bool hasFrames = !WorldGetNodeItemPtr(ResolveIconLink(icon), kFrameMovieItem).empty();
    const MovieObjectPtr movie = hasFrames ? NewFrameMovieObject() : NewDriverMovieObject();
    if (const MovieLoad result = movie->LoadMovieFrames(icon); result != MovieLoad::kLoaded) return result;
    const int32_t layer = icon == layerValue.icon ? layerValue.layer : IconPropInt(icon, kLayerExpression);
    ClearDisplayTransition();
    if (!AddIconObject(movie, kDisplay, icon, movie->pass, layer)) return MovieLoad::kNoMovie;
    WatchMovieOptions(icon);
    PlaceNewObject(*movie, NextSequenceNumber());
    return MovieLoad::kLoaded;
}

// An object brought back from the records counts as absent here until its frames are loaded, so
// callers start the icon afresh instead of replaying an empty object.
MovieObjectPtr FindLoadedMovie(NodeId icon) {
    const MovieObjectPtr movie = FindMovieObject(icon);
    return movie && !movie->isMissing() ? movie : nullptr;
}

// Both ways end in SetUpMovie, which reads the settings again, so a kept object follows
// expressions that have changed since its last run. The other way erases first, because an object
// may be there whose frames could not be loaded.
MovieLoad MovieIconStart(NodeId icon) {
    MovieLoad result = MovieLoad::kLoaded;
    if (const MovieObjectPtr kept = FindLoadedMovie(icon)) {
        kept->InvalidateBelow();
        // A kept object takes the icon's present sequence number; a new one is placed with the
        // next number instead.
        TrailerOf(*kept).sequence = GetIconSequence(icon);
    } else {
        EraseIconObject(icon, kDisplay);
        result = CreateMovieObject(icon);
    }
    const MovieObjectPtr movie = FindMovieObject(icon);
    if (movie) movie->SetUpMovie();
    StopPerfTiming(kMeasureFromStart, kMovieIcon, icon);
    // Without an object no NoteEnd will come to stop this measurement, so it is stopped here.
    if (!movie) StopPerfTiming(kMeasureFromEnd, kMovieIcon, icon);
    FlushDisplay();
    layerValue = {};
    NotePlayingChanged(icon);
    return result;
}

void RunMovieIcon(NodeId icon) {
    // Only a lack of memory is shown to the user. With kNoMovie the icon just goes without an
    // object.
    if (MovieIconStart(icon) == MovieLoad::kNoMemory) ShowIconAlertByType(icon, ErrorCode::kMemoryFull);
}

// The object has to go first: MovieIconStart would otherwise find it loaded and play the old file
// again. The new file may have another number of frames, hence the event for the length.
void RestartMovieObject(NodeId icon) {
    EraseIconObject(icon, kDisplay);
    MovieIconStart(icon);
    RaiseEvent(EngineEvent::kMediaLength, icon);
}

// A new layer is a matter for the presentation and a new file needs a new object; the object takes
// every other option while it goes on. A trigger that fires when the movie is gone does nothing.
void MovieTriggerFired(NodeId icon, uint16_t property, const ScriptValue& value, uint32_t) {
    const MovieObjectPtr movie = FindMovieObject(icon);
    if (!movie) return;
    if (property == kLayerExpression) {
        SetIconObjectLayer(kDisplay, icon, IconPropClamp16(icon, ValueToInteger(value)), LayerPlace::kAbove);
    } else if (property == kFileExpression) {
        RestartMovieObject(icon);
    } else {
        movie->OptionChanged(property, value);
    }
}

// --- Scripts ---

bool MovieIconIsPlaying(NodeId icon) {
    const MovieObjectPtr movie = FindMovieObject(icon);
    return movie && !movie->isFinished();
}

// The callback answers false at the first movie that is playing, which ends the search with that
// object. Icons of other kinds have no MovieObject and so count as not playing.
bool AnyMovieIsPlaying() {
    return ForEachIconObject(
               [](DisplayObject& object) { return !MovieIconIsPlaying(TrailerOf(object).icon); }) != nullptr;
}

// With a times value below 1 the walk goes on even while the movie plays; 1 stands in when the
// icon gives none.
bool HoldsWalk(NodeId icon) {
    return Setting(icon, kMovieConcurrency) == Concurrency::kWaits &&
           IconPropLong(icon, kMovieTimesExpression, 1) >= 1 && MovieIconIsPlaying(icon);
}

// MovieIconStart raises the playing events itself, so they are raised here only after a replay.
void MovieIconPlay(NodeId icon) {
    if (const MovieObjectPtr movie = FindLoadedMovie(icon)) {
        movie->Replay();
        NotePlayingChanged(icon);
    } else {
        MovieIconStart(icon);
    }
}

void MovieIconPause(NodeId icon, bool pauses) {
    if (const MovieObjectPtr movie = FindMovieObject(icon)) movie->PauseByScript(pauses);
}

// Scripts count from 1 and the object from 0: in a movie of 100 frames, 100 becomes 99, while 0
// and 101 are ignored and raise no event.
void MovieIconSeek(NodeId icon, int32_t frame) {
    const MovieObjectPtr movie = FindMovieObject(icon);
    if (!movie || frame < 1 || frame > movie->frameCount()) return;
    movie->Seek(frame - 1);
    RaiseEvent(EngineEvent::kMediaPosition, icon);
}

int32_t MovieIconCurrentFrame(NodeId icon) {
    const MovieObjectPtr movie = FindMovieObject(icon);
    return movie ? movie->CurrentFrame() + 1 : 1;
}

// Before the icon has run there is no object to ask, so the length is read from the stored item, a
// frame movie first and then an external one. It is 0 when neither can be read.
int32_t MovieIconFrameCount(NodeId icon) {
    if (const MovieObjectPtr movie = FindMovieObject(icon)) return movie->frameCount();
    const NodeId holder = ResolveIconLink(icon);
    std::optional<MovieData> data = ReadFrameMovieItem(WorldGetNodeItemPtr(holder, kFrameMovieItem));
    if (!data) data = ReadExternalMovieItem(WorldGetNodeItemPtr(holder, kExternalMovieItem));
    return data ? data->frameCount : 0;
}

// The fraction is cut off towards zero, so 12.9 gives 12 and -12.9 gives -12.
int32_t MovieIconRate(NodeId icon) {
    const MovieObjectPtr movie = FindMovieObject(icon);
    return movie ? ValueToInteger(std::trunc(movie->rate())) : 0;
}

constexpr FunctionHandler kFunctions[] = {
    FUNCTION_ROW("GetMovieInstance", ExtMovieGetInstance(static_cast<NodeId>(arguments.Integer(0))))};
constexpr VariableHandler kVariables[] = {VARIABLE_ROW("MoviePlaying", AnyMovieIsPlaying())};

}  // namespace

// The icon may still have no object after it has run, which is why MovieIconPause looks for it
// again.
void MovieObjectStop(NodeId icon) {
    if (!FindMovieObject(icon)) RunMovieIcon(icon);
    MovieIconPause(icon, true);
}

void SetMovieLayerValue(NodeId icon, int32_t layer) { layerValue = {icon, layer}; }

// The object's motionState must have left kIdle before this is called; otherwise SetMovieTiming
// marks the movie as finished instead of starting it.
void MovieMotionBegan(DisplayObject& object) {
    const auto movie = dynamic_cast<MovieObject*>(&object);
    if (movie == nullptr || !movie->isTiedToMotion()) return;
    movie->SetMovieTiming(false);
    NotePlayingChanged(TrailerOf(object).icon);
}

void StartMovieIcons() {
    SetIconMedia(kMovieIcon, {.play = MovieIconPlay,
                              .pause = MovieIconPause,
                              .seek = MovieIconSeek,
                              .isPlaying = MovieIconIsPlaying,
                              .position = MovieIconCurrentFrame,
                              .length = MovieIconFrameCount,
                              .rate = MovieIconRate,
                              .start = RunMovieIcon,
                              .holdsWalk = HoldsWalk});
    SetTriggerHandler(TriggerKind::kMovie, MovieTriggerFired);
    // These makers give empty objects. Restore fills in the saved state, and the frames follow
    // once FinishRestoring can load them.
    SetObjectMaker(ObjectClass::kMovie, []() -> DisplayObjectPtr { return NewFrameMovieObject(); });
    SetObjectMaker(ObjectClass::kDriverMovie, []() -> DisplayObjectPtr { return NewDriverMovieObject(); });
    SetExtMovieListener(ExtMovieNotify);
    SetFunctionHandlers(kFunctions);
    SetVariableHandlers(kVariables);
}

}  // namespace player
