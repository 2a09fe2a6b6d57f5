// The movie object that shows a frame movie. The clock says which frame is due, so a slow machine leaves frames out;
// an icon that plays every frame takes longer instead.
#include <utility>

#include "player/engine/playing/movie_object.h"
#include "player/engine/state/run_state.h"
#include "player/media/import/media_import.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

class FrameMovieObject final : public MovieObject {
 public:
    ObjectClass objectClass() const override { return ObjectClass::kMovie; }

    // A negative currentFrame_ is drawn as frame 0. A frame that did not decode whole is drawn all
    // the same, and the reading ahead still follows.
    void Draw(Canvas& canvas, DrawPasses) override {
        if (!movie_ || !redrawSelf.SelectClip(bounds, canvas)) return;
        const bool isWhole = movie_->DecodeFrame(std::max(currentFrame_, 0));
        movie_->FrameMovieDraw(canvas, bounds.origin());
        movie_->ReadAhead();
        // The flag is exchanged only after a failed decode, so the first failure shows the alert
        // and later ones stay silent.
        if (!isWhole && !std::exchange(hasFailed_, true)) ShowIconAlert(icon_, ErrorCode::kMemoryFull);
    }

    // An event's pause has to outlast the jump, so the clock is paused again after its restart.
    void Seek(int32_t frame) override {
        MovieObjectSetFrame(frame);
        RestartClock();
        if (pausedByEvent_) TimerControl(clock_, TimerOperation::kPauseFirst);
    }

 private:
    MovieLoad Load(NodeId holder) override {
        const std::optional<MovieData> data =
            ReadFrameMovieItem(WorldGetNodeItemPtr(holder, kFrameMovieItem));
        if (!data) return MovieLoad::kNoMovie;
        data_ = *data;
        const auto ink = static_cast<MovieInk>(Setting(holder, kMovieTransparency));
        movie_ = FrameMovie::FrameMovieDecode(GetIconRecordList(holder), data_,
                                              {ink, Setting(holder, kMovieKeysBlack)});
        // An object that has a trailer keeps its place, size and pass. Only one without takes them
        // from the movie and the icon's settings.
        if (!trailer) {
            bounds = natural = {0, 0, data_.size.x, data_.size.y};
            pass = ink == MovieInk::kOpaque && Setting(holder, kIconDrawsDirect) ? kWindowPass : kMiddlePass;
        }
        return movie_ ? MovieLoad::kLoaded : MovieLoad::kNoMemory;
    }

    double OwnRate() override {
        constexpr double kAsFastAsItGoes = 9999;
        return Setting(icon_, kMoviePlaysEveryFrame) ? kAsFastAsItGoes : data_.rate;
    }

    void MoveTo(int32_t frame, bool) override { MovieObjectSetFrame(frame); }
    void AfterSetUp() override { playsDone_ = 0; }

    // The frame is noted even without a movie. The changed area comes in the movie's own
    // coordinates and is moved to where the object stands.
    void MovieObjectSetFrame(int32_t frame) {
        currentFrame_ = frame;
        if (!movie_) return;
        const Rect changes = movie_->FrameMovieBounds(frame).Offset(bounds.left, bounds.top);
        if (movie_->ink() == MovieInk::kOpaque) {
            InvalidateDisplayObjectA(*this, changes);
        } else {  // what lets the ground through needs it anew, also straight on the screen
            Note(redrawBelow, changes);
        }
    }

    // The call that sets finished_ still shows the frame returned with it; later calls stop at the
    // first line.
    void Advance() override {
        if (finished_) return;
        const int32_t frame = Setting(icon_, kMoviePlaysEveryFrame) ? NextFrameInTurn() : NextFrameByClock();
        if (frame != currentFrame_) MovieObjectSetFrame(frame);
    }

    int32_t direction() const { return endFrame_ > startFrame_ ? 1 : -1; }
    // From 10 to 4 this gives 7, with direction -1. It is at least 1, so the play time can be
    // divided by it.
    int32_t span() const { return std::abs(endFrame_ - startFrame_) + 1; }  // frames of the range

    // Takes at most one step a call, however late it comes. A play time of 1000 over 5 frames
    // gives an interval of 200; a call after 450 moves one frame, and the next interval counts
    // from there.
    int32_t NextFrameInTurn() {
        const uint32_t now = TimerElapsed(clock_), interval = playTime_ / static_cast<uint32_t>(span());
        if (rate() == 0 || pausedByEvent_ || now - lastStepAt_ < interval) return currentFrame_;
        lastStepAt_ = now;
        if ((endFrame_ - currentFrame_) * direction() > 0) return currentFrame_ + direction();
        // With timesLeft_ 0 the range repeats without end. With 2, the first end goes back to
        // startFrame_ and the second finishes on endFrame_.
        finished_ = timesLeft_ != 0 && ++playsDone_ >= timesLeft_;
        if (finished_) playsDone_ = 0;
        return finished_ ? endFrame_ : startFrame_;
    }

    int32_t NextFrameByClock() {
        if (playTime_ == 0 || pausedByEvent_) return currentFrame_;
        int32_t played = 0;
        finished_ = TimerProgress(clock_, playTime_, span(), static_cast<uint32_t>(timesLeft_), played);
        // The count is held within the range: from 10 to 4, a count of 2 gives frame 8, while 7 is
        // cut to 6 and gives frame 4.
        return finished_ ? endFrame_ : startFrame_ + std::min(played, span() - 1) * direction();
    }

    std::optional<FrameMovie> movie_;
    bool hasFailed_ = false;  // the learner is told once
};

}  // namespace

MovieObjectPtr NewFrameMovieObject() { return std::make_shared<FrameMovieObject>(); }

}  // namespace player
