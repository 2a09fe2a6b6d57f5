/*
 * Holds what both kinds of movie share: range, speed, play time, clock, pauses, and the way back
 * from a saved record. SetUpMovie reads the icon's settings and hands over to SetMovieTiming,
 * which changed options and the start of a motion also come back to. That puts the movie inside
 * its range, sets the clock and decides whether there is anything to play. Step then lets the
 * subclass advance until finished_ is set, and NoteEnd reports it. After Restore, the state waits
 * in saved_ until FinishRestoring has loaded the frames.
 */
#include "player/engine/playing/movie_object.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "player/display/objects/screen_pass.h"
#include "player/engine/playing/media_icon.h"
#include "player/engine/showing/animation.h"
#include "player/engine/showing/motion.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/property_value.h"
#include "player/store/pieces/library_links.h"

namespace player {

namespace {

// Only Speed is held to this; rate_ keeps what the icon named, so a rate of -300 plays at 240 but
// is still reported as -300.
constexpr double kFastestRate = 240;

// Play counts stay within 0 and 32767: -3 becomes 0 and 40000 becomes 32767.
int Times(int32_t value) { return std::clamp<int32_t>(value, 0, INT16_MAX); }

// The cap comes before the cast, since a very slow rate gives a time that does not fit: 100 frames
// at 0.00001 a second would be 10,000,000,000 ms and become 2,147,483,647.
uint32_t Milliseconds(double value) { return static_cast<uint32_t>(std::min<double>(value, INT32_MAX)); }

}  // namespace

MovieObjectPtr FindMovieObject(NodeId icon) {
    return std::dynamic_pointer_cast<MovieObject>(FindIconObject(ObjectKind::kDisplay, icon));
}

// --- Setting up ---

MovieLoad MovieObject::LoadMovieFrames(NodeId icon) {
    // The icon itself is kept for its settings; only the frames come from the icon that its link
    // leads to.
    icon_ = icon;
    playMode_ = Setting(icon, kMoviePlay);
    return Load(ResolveIconLink(icon));
}

// A rate that is not a number counts as standing still. The sign is dropped because startFrame_
// and endFrame_ already hold the direction.
double MovieObject::Speed() const { return std::isnan(rate_) ? 0 : std::min(std::abs(rate_), kFastestRate); }

// With 50 frames, 0 gives frame 0, 50 gives 49 and 80 gives 49 too. A movie without frames gives
// 0.
int32_t MovieObject::ClampedFrame(int32_t numberFrom1) const {
    return std::clamp(numberFrom1, 1, lastFrame() + 1) - 1;
}

// An icon may name its first frame beyond its last, so the two are sorted here. kNoFrame is below
// every clamped frame and thus never in range.
bool MovieObject::IsInRange(int32_t frame) const {
    return frame >= std::min(fromFrame_, toFrame_) && frame <= std::max(fromFrame_, toFrame_);
}

void MovieObject::SetUpMovie() {
    pausedByScript_ = false;
    playMode_ = Setting(icon_, kMoviePlay);
    timesLeft_ = playMode_ == MoviePlay::kFixed ? Times(IconPropLong(icon_, kMovieTimesExpression, 1)) : 0;
    count_ = playMode_ == MoviePlay::kPerMotion ? Times(IconPropLong(icon_, kMovieCyclesExpression, 0)) : 0;
    fromFrame_ = ClampedFrame(IconPropLong(icon_, kMovieFirstFrameExpression, 1));
    toFrame_ = ClampedFrame(IconPropLong(icon_, kMovieLastFrameExpression, lastFrame() + 1));
    // The rate has to be known before the test for the end below, since a movie that runs
    // backwards ends at fromFrame_.
    const std::optional<ScriptValue> rate = IconPropValue(icon_, kMovieRateExpression);
    rate_ = rate ? ValueToReal(*rate) : OwnRate();
    // One that stands at its end plays once more from its start.
    if (currentFrame_ == (rate_ < 0 ? fromFrame_ : toFrame_)) currentFrame_ = kNoFrame;
    SetMovieTiming(false);
    AfterSetUp();
}

void MovieObject::RestartClock() {
    TimerControl(clock_, TimerOperation::kStart);
    lastStepAt_ = 0;
    if (playTime_ == 0 || Speed() == 0 || currentFrame_ == kNoFrame) return;
    lastStepAt_ = Milliseconds(std::abs(currentFrame_ - startFrame_) * 1000.0 / Speed() + 1);
    TimerSetElapsed(clock_, lastStepAt_);
}

void MovieObject::SetMovieTiming(bool movesDriver) {
    const MotionParams* motion = nullptr;
    if (isTiedToMotion()) {
        // Until its object moves, such a movie counts as finished and just shows a frame.
        // MovieMotionBegan comes back here when the motion starts.
        if (TrailerOf(*this).motionState == MotionState::kIdle) {
            finished_ = true;
            if (currentFrame_ == kNoFrame) MoveTo(fromFrame_, false);
            return;
        }
        if (playMode_ == MoviePlay::kPerMotion) motion = GetObjectMotionParams(*this);
        // With kInMotion there is no count: it is left at 0 and the movie repeats until Step finds
        // the object idle.
        timesLeft_ = motion != nullptr ? count_ : 0;
    }

    startFrame_ = rate_ < 0 ? toFrame_ : fromFrame_;
    endFrame_ = rate_ < 0 ? fromFrame_ : toFrame_;
    const bool isOneFrame = startFrame_ == endFrame_;
    if (motion != nullptr) {
        // The plays share the time of the motion evenly, so 4 plays in 3000 ms get 750 ms each. A
        // count of 0 must not reach the division; the movie is then finished below.
        playTime_ = count_ == 0 ? 0 : motion->duration / static_cast<uint32_t>(count_);
        MoveTo(startFrame_, false);
    } else if (isOneFrame || Speed() == 0 ||
               (Speed() == kFastestRate && Setting(icon_, kMoviePlaysEveryFrame))) {
        playTime_ = 0;
    } else {
        // The last frame is shown for its full time too, hence the 1 added: frames 0 to 23 at 12 a
        // second take 24 * 1000 / 12 = 2000 ms.
        playTime_ = Milliseconds((std::abs(endFrame_ - startFrame_) + 1.0) * 1000 / Speed());
    }

    // A frame that is still in range is kept, so a new rate goes on from where the movie is. The
    // clock comes after this because it is set from the current frame and playTime_.
    if (!IsInRange(CurrentFrame())) MoveTo(startFrame_, movesDriver);
    RestartClock();
    pausedByEvent_ = pausedByScript_ = false;

    const bool isCounted = playMode_ == MoviePlay::kFixed || playMode_ == MoviePlay::kPerMotion;
    finished_ = isOneFrame || (isCounted && timesLeft_ == 0) ||
                (playMode_ == MoviePlay::kUntilTrue && IconPropBool(icon_, kMovieUntilExpression, false));
    if (!finished_) SetObjectAnimating(*this, true);
}

void MovieObject::OptionChanged(uint16_t property, const ScriptValue& value) {
    switch (property) {
        case kMovieFirstFrameExpression:
        case kMovieLastFrameExpression:
            (property == kMovieFirstFrameExpression ? fromFrame_ : toFrame_) =
                ClampedFrame(ValueToInteger(value));
            SetMovieTiming(true);
            AfterRangeChange();
            Step(false);
            break;
        case kMovieRateExpression:
            rate_ = ValueToReal(value);
            SetMovieTiming(true);
            AfterRateChange();
            RaiseEvent(EngineEvent::kMediaRate, icon_);
            break;
        // count_ is kept for the motions to come, while the case below deals with the plays now
        // left.
        case kMovieCyclesExpression: count_ = Times(ValueToInteger(value)); [[fallthrough]];
        case kMovieTimesExpression:
            timesLeft_ = Times(ValueToInteger(value));
            playsDone_ = 0;
            SetMovieTiming(true);
            break;
        // This can only end the movie; a value that turns false again does not set it going.
        case kMovieUntilExpression: finished_ |= ValueIsTrue(value); break;
        default: break;
    }
}

// --- Playing ---

void MovieObject::Replay() {
    // Without this, SetUpMovie would go on from the frame where the movie stands whenever that is
    // in range.
    MoveTo(startFrame_, false);  // of the last play, if the new range holds it
    SetUpMovie();
}

// Reached from Step when the movie is over and from Erase when it is cut short, so whatever waits
// for the end hears of it either way.
void MovieObject::NoteEnd() {
    MediaEnded(icon_, true);
    StopPerfTiming(kMeasureFromEnd, kMovieIcon, icon_);
    RaiseEvent(EngineEvent::kMediaPlaying, icon_);
    RaiseEvent(EngineEvent::kMediaRate, icon_);
}

bool MovieObject::Step(bool) {
    if (ScreenWindow() == platform::kNoWindow) return true;
    // This may erase the object, for which reason erased is tested only afterwards.
    FinishRestoring();
    if (erased) return true;
    // A movie with plays left is allowed to finish them after the motion has stopped.
    if (isTiedToMotion() && timesLeft_ == 0 && TrailerOf(*this).motionState == MotionState::kIdle)
        finished_ = true;
    Advance();
    if (finished_) NoteEnd();
    RaiseEvent(EngineEvent::kMediaPosition, icon_);
    return finished_;
}

void MovieObject::Pause(bool paused) {
    // A script's pause outranks the others: until the script lifts it, nothing here touches the
    // clock, so the end of some other pause cannot start the movie.
    if (pausedByScript_) return;
    TimerControl(clock_, paused ? TimerOperation::kPauseFirst : TimerOperation::kResumeFirst);
    pausedByEvent_ = paused;
}

// Pause does nothing while pausedByScript_ is set, so the flag is cleared before resuming and set
// only after pausing. The clock is set anew on resuming, as a script may have moved to another
// frame meanwhile.
void MovieObject::PauseByScript(bool pauses) {
    if (!pauses) {
        RestartClock();
        pausedByScript_ = false;
    }
    Pause(pauses);
    pausedByScript_ = pauses;
}

void MovieObject::Erase() {
    RescanTriggers(TriggerKind::kMovie, icon_);
    DisplayObject::Erase();
    NoteEnd();
}

// --- The learner's records ---

void MovieObject::Save(ByteWriter& out) const {
    DisplayObject::Save(out);
    out.U32(icon_);
    // A movie that could not be loaded in this session writes back the state it was restored with,
    // so its place is not lost.
    const Saved saved = saved_.value_or(Saved{currentFrame_, finished_, pausedByScript_});
    out.I32(saved.frame);
    out.U8(saved.isFinished);
    out.U8(saved.isPaused);
}

bool MovieObject::Restore(ByteReader& in) {
    const bool isWhole = DisplayObject::Restore(in);
    icon_ = in.U32();
    saved_ = {.frame = std::max(in.I32(), kNoFrame)};
    // Older records end before these.
    saved_->isFinished = in.left() != 0 && in.U8() != 0;
    saved_->isPaused = in.left() != 0 && in.U8() != 0;
    return isWhole;
}

// Its expressions can be asked only once the whole run is back. One whose library or file is missing now shows nothing,
// and may be back in the next session.
void MovieObject::FinishRestoring() {
    // Called from both WindowShown and Step. Success empties saved_ and failure sets finished_, so
    // the work is done once.
    if (!saved_ || finished_ || erased) return;
    if (icon_ != TrailerOf(*this).icon) return MarkObjectErased(*this);
    SetObjectAnimating(*this, true);  // also one that is over or missing, since the walk may wait for that
    if (LoadMovieFrames(icon_) != MovieLoad::kLoaded) {
        // saved_ is left as it is here, which keeps isMissing true and gives Save its record.
        data_ = {};
        finished_ = true;
        return;
    }
    const Saved saved = *std::exchange(saved_, std::nullopt);
    // The movie may have become shorter: frame 80 of one that now has 50 frames is dropped, and it
    // plays from the start.
    const int32_t frame = saved.frame > lastFrame() ? kNoFrame : saved.frame;
    currentFrame_ = frame;
    SetUpMovie();
    // SetUpMovie sends a movie that stood at its end back to the start, so one that was over or
    // paused is put on its saved frame again before its state is set.
    if (saved.isFinished || saved.isPaused) {
        MoveTo(frame, true);
        finished_ |= saved.isFinished;
        if (saved.isPaused) PauseByScript(true);
    } else if (IsInRange(frame) && frame != endFrame_) {
        // A saved frame equal to endFrame_ is left out, because SetUpMovie has already begun a new
        // play for it.
        GoOnFrom(frame);
    }
}

void MovieObject::WindowShown() { FinishRestoring(); }

}  // namespace player
