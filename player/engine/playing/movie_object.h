// The display object of a movie icon: the range of frames that it plays, how fast and how often, and where it is. Two
// classes show the frames: one decodes a frame movie and steps it by the clock (frame_movie_object.cpp), the other
// tells a driver what to play and asks it how far it is (driver_movie_object.cpp).
//
// Frames count from 0 here; icons and scripts count from 1. The learner's records keep the frame, and whether the
// movie is over or a script has paused it: one that is resumed reads its icon again.
#pragma once

#include <memory>
#include <optional>

#include "player/core/timers.h"
#include "player/display/movies/frame_movie.h"
#include "player/engine/presentation/icon_objects.h"
#include "player/store/icons/icon_settings.h"

namespace player {

enum class MovieLoad { kLoaded, kNoMovie, kNoMemory };

class MovieObject : public DisplayObject {
 public:
    MovieLoad LoadMovieFrames(NodeId icon);  // a new object gets its size and its pass by this
    void SetUpMovie();                       // by the icon's settings; it plays from where it is
    void SetMovieTiming(bool movesDriver);
    void OptionChanged(uint16_t property, const ScriptValue& value);

    void Replay();
    void PauseByScript(bool pauses);
    virtual void Seek(int32_t frame) = 0;  // one of the movie's
    virtual int32_t CurrentFrame() { return currentFrame_; }

    bool isFinished() const { return finished_; }
    bool isMissing() const { return saved_.has_value(); }  // in this session; its window is shown
    bool isTiedToMotion() const {
        return playMode_ == MoviePlay::kInMotion || playMode_ == MoviePlay::kPerMotion;
    }
    int32_t frameCount() const { return data_.frameCount; }
    double rate() const { return rate_; }

    bool HitTest(Point point) override { return bounds.Contains(point); }
    bool Step(bool tempoTick) override;
    void Pause(bool paused) override;
    void Erase() override;
    void WindowShown() override;
    void Save(ByteWriter& out) const override;
    bool Restore(ByteReader& in) override;

 protected:
    static constexpr int32_t kNoFrame = -1;

    // --- What the two classes do in their own ways ---
    virtual MovieLoad Load(NodeId holder) = 0;  // from the icon, or the library's icon that it stands for
    virtual double OwnRate() = 0;               // for an icon that names none
    virtual void MoveTo(int32_t frame, bool movesDriver) = 0;
    virtual void Advance() = 0;
    virtual void AfterSetUp() {}
    virtual void AfterRangeChange() {}
    virtual void AfterRateChange() {}
    virtual void GoOnFrom(int32_t /*frame*/) {}  // in a new session, for a driver has forgotten it

    void RestartClock();  // as far into the range as the current frame is
    int32_t lastFrame() const { return std::max(data_.frameCount - 1, 0); }

    NodeId icon_ = 0;
    MovieData data_;
    MoviePlay playMode_ = MoviePlay::kRepeatedly;
    double rate_ = 0;  // frames a second; below 0 backwards
    int32_t currentFrame_ = kNoFrame;
    int32_t startFrame_ = 0, endFrame_ = 0;  // in the order of playing
    uint32_t playTime_ = 0;                  // of the range, in milliseconds
    TimerRecord clock_;
    uint32_t lastStepAt_ = 0;  // by clock_
    int timesLeft_ = 0;        // 0: without end
    int playsDone_ = 0;
    bool finished_ = false;
    bool pausedByEvent_ = false;
    bool pausedByScript_ = false;

 private:
    double Speed() const;
    int32_t ClampedFrame(int32_t numberFrom1) const;
    bool IsInRange(int32_t frame) const;
    void FinishRestoring();
    void NoteEnd();

    int32_t fromFrame_ = 0, toFrame_ = 0;  // as the icon names them
    int count_ = 0;                        // plays for each motion
    struct Saved {
        int32_t frame = kNoFrame;
        bool isFinished = false;
        bool isPaused = false;  // by a script
    };
    std::optional<Saved> saved_;  // until it is loaded
};
using MovieObjectPtr = std::shared_ptr<MovieObject>;

MovieObjectPtr FindMovieObject(NodeId icon);  // null when it has none
MovieObjectPtr NewFrameMovieObject();
MovieObjectPtr NewDriverMovieObject();

}  // namespace player
