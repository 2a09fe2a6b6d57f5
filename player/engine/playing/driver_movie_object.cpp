// The movie object whose movie a driver plays. Each step asks the driver whether it is idle; an idle one is set going
// again until the plays are done. To pause is to hold the driver and to note the frame from which it will go on.
#include <algorithm>
#include <utility>

#include "player/display/drawing/piece_palette.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/buttons/cursors.h"
#include "player/engine/playing/driver_movie.h"
#include "player/engine/playing/movie_object.h"
#include "player/engine/playing/sound_channel.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/walk/kernel.h"
#include "player/media/drivers/movie_drivers.h"
#include "player/media/drivers/outside_services.h"
#include "player/store/icons/icon_file_spec.h"
#include "player/store/pieces/library_links.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

// Set once the user chooses to see no further errors. It holds for all movies, and nothing sets it
// back.
bool errorsSuppressed = false;

std::optional<FileSpec> MovieFileOf(NodeId icon) {
    const std::optional<FileSpec> named = IconFileSpec(icon).Resolve();
    return named ? LocateMovieFile(*named) : std::nullopt;
}

void ReportNoDriver(const FileSpec& file) {
    constexpr int kNoDriver = 101, kNoFurtherErrors = 2, kName = 0;
    constexpr size_t kTextSize = 145;
    if (!errorsSuppressed)
        errorsSuppressed = ShowMessage(kNoDriver, file.InfoText(kName, kTextSize)) == kNoFurtherErrors;
}

// Load opens the movie and asks the driver what it wants, AfterSetUp gives it its place, palette,
// rate and frame, and Advance starts each play once the driver is idle. All commands go through
// Send; an answer of 0 means that the driver has done it.
class DriverMovieObject final : public MovieObject {
 public:
    // Gives back the palette as well as the movie, for an object that goes away without Erase.
    ~DriverMovieObject() override { ExtMovieSpriteRelease(); }
    ObjectClass objectClass() const override { return ObjectClass::kDriverMovie; }
    const ExtMoviePtr& movie() const { return movie_; }

    // --- Showing ---
    void Draw(Canvas& canvas, DrawPasses) override {
        const XmoDraw draw = {LendCanvas(canvas), OutsideRect(bounds)};
        if (redrawSelf.SelectClip(bounds, canvas)) Does(XMO_DRAW, &draw);
    }
    void SetBounds(const Rect& rect, int handle) override {
        const bool isResized = rect.width() != bounds.width() || rect.height() != bounds.height();
        // The driver is told of every new place once it is set up, but the movie's size changes
        // only when the rectangle did and the driver accepted it. The caption is no part of that
        // size: bounds 260 high with a caption of 20 leave 240.
        if (isSetUp_ && Place(rect) && isResized) data_.size = {rect.width(), rect.height() - captionHeight_};
        MovieObject::SetBounds(rect, handle);
    }
    void WindowShown() override {
        MovieObject::WindowShown();
        ExtMovieSetVisible(true);
    }
    void WindowClosing() override { ExtMovieSetVisible(false); }
    void Erase() override {
        // Hiding comes before the release: afterwards there is no movie left to send commands to.
        ExtMovieSetVisible(false);
        ExtMovieSpriteRelease();
        MovieObject::Erase();
    }

    // --- Playing ---
    int32_t CurrentFrame() override {
        // A driver that cannot tell leaves no frame. Its answer is held between kNoFrame and the
        // last frame, and kept.
        if (!Does(XMO_FRAME, &currentFrame_)) currentFrame_ = kNoFrame;
        return currentFrame_ = std::clamp(currentFrame_, kNoFrame, lastFrame());
    }
    void Seek(int32_t frame) override {
        // The movie is paused for the move and let go again, unless a script had paused it before.
        const bool wasPaused = pausedByScript_;
        if (!wasPaused) PauseByScript(true);
        MoveTo(frame, true);
        if (!wasPaused) PauseByScript(false);
    }
    void Pause(bool paused) override {
        // The driver hears whether the whole run is paused. When this movie alone is paused the
        // command is left out, and Advance holds it instead.
        if (RunIsPaused() || !paused) Does(XMO_ENGINE_STATE, RunIsPaused());
        const bool before = pausedByEvent_;
        MovieObject::Pause(paused);
        // A change takes effect with a step at once and does not wait for the next regular one.
        if (pausedByEvent_ != before && movie_) Step(false);
    }

    // --- Pointer and keys ---
    std::optional<ObjectCursor> CursorAt(Point point) override {
        if (!movie_ || options_.wantsMouse == 0 || !bounds.Contains(point)) return std::nullopt;
        // The driver hears of the pointer even if its answer is not used. An answer of 0 means
        // that it has no cursor for this place.
        int16_t cursor = SendMouse(XMO_POINTER, point);
        if (options_.wantsIconValue != 0 && Setting(icon_, kMovieDriverValue) != 0)
            cursor = kKeepsShownCursor;
        return cursor != 0 ? std::optional(ObjectCursor{cursor}) : std::nullopt;
    }
    bool MouseDown(Point point, bool doubleClick) override {
        return SendMouse(doubleClick ? XMO_LEFT_DOUBLE : XMO_LEFT_DOWN, point) != 0;
    }
    void MouseDragged(Point point) override { SendMouse(XMO_POINTER, point); }
    void MouseUp(Point point) override { SendMouse(XMO_LEFT_UP, point); }
    bool OtherButtonDown(OtherButton button, Point point, bool doubleClick) override {
        constexpr XmoCommand kCommands[2][2] = {{XMO_RIGHT_DOWN, XMO_RIGHT_DOUBLE},
                                                {XMO_MIDDLE_DOWN, XMO_MIDDLE_DOUBLE}};
        // The second row is for the middle button, the second column for the double click.
        return SendMouse(kCommands[button == OtherButton::kMiddle][doubleClick], point) != 0;
    }
    void OtherButtonUp(OtherButton button, Point point) override {
        SendMouse(button == OtherButton::kMiddle ? XMO_MIDDLE_UP : XMO_RIGHT_UP, point);
    }
    bool Activate(bool active) override { return SendKey(XMO_ACTIVATE, active); }
    bool Key(const ObjectKey& key) override {
        const XmoCommand command = key.kind == ObjectKey::Kind::kDown ? XMO_KEY_DOWN
                                   : key.kind == ObjectKey::Kind::kUp ? XMO_KEY_UP
                                                                      : XMO_CHARACTER;
        return SendKey(command, key.virtualKey != 0 ? key.virtualKey : key.character);
    }

 private:
    // The driver may call back, and so have this object erased.
    int16_t Send(XmoCommand command, DriverArgument argument = {}) const {
        const ExtMoviePtr held = movie_;
        return held ? held->Send(command, argument) : -1;
    }
    // Without a movie Send gives -1, so this is false and most callers need not test movie_ first.
    bool Does(XmoCommand command, DriverArgument argument = {}) const { return Send(command, argument) == 0; }

    int16_t SendMouse(XmoCommand command, Point point) const {
        const XmoPoint at = {point.x, point.y};
        // Without a movie or the wish for the mouse it gives 0 and not -1, because the button
        // methods take anything but 0 as handled.
        return movie_ && options_.wantsMouse != 0 ? Send(command, &at) : 0;
    }
    bool SendKey(XmoCommand command, int32_t value) const {
        // A driver that wants keys counts as having taken each of them, whatever it answers.
        if (options_.wantsKeys != 0) Send(command, &value);
        return options_.wantsKeys != 0;
    }

    // --- Opening and setting up ---
    MovieLoad Load(NodeId holder) override {
        const std::optional<MovieData> data =
            ReadExternalMovieItem(WorldGetNodeItemPtr(holder, kExternalMovieItem));
        // The movie's data come from the holder, but the file is that of the icon itself. A file
        // that cannot be located ends here without a message; the message is for a file that no
        // driver would open.
        const std::optional<FileSpec> file = data ? MovieFileOf(icon_) : std::nullopt;
        if (!file) return MovieLoad::kNoMovie;
        data_ = *data;
        holder_ = holder;
        if (!OpenExtMovieForObject(*file)) {
            movie_.reset();
            ReportNoDriver(*file);
            return MovieLoad::kNoMovie;
        }
        if (!trailer) {
            // The caption's height is added to the movie's: 240 and 20 give bounds of 260. With a
            // trailer the bounds and the pass stay as they are.
            bounds = natural = {0, 0, data_.size.x, data_.size.y + captionHeight_};
            pass = options_.liesInLayers != 0 ? kMiddlePass : kWindowPass;
        }
        return MovieLoad::kLoaded;
    }

    bool OpenExtMovieForObject(const FileSpec& file) {
        movie_ = ExtMovie::Open(icon_, file, data_.wantsNotice);
        XmoMovieInfo info = {};
        // A driver has to answer this one. The options may fail, and then all are off: no mouse,
        // no keys, no caption. They are read before the commands below, which depend on them.
        if (!Does(XMO_MOVIE_INFO, &info)) return false;
        if (!Does(XMO_OPTIONS, &options_)) options_ = {};
        SendIconValue();
        const XmoTransparent transparent = {-1, PieceTransparentColor()};
        if (options_.wantsTransparent != 0) Does(XMO_TRANSPARENT, &transparent);
        if (options_.hasCaption != 0 && CaptionMode() != 0) AskCaptionHeight();

        data_.frameCount = std::max(info.frameCount, 0);
        // A rate below 1 leaves the one in the icon's data, and 40000 becomes 32767.
        if (info.rate >= 1) data_.rate = static_cast<int16_t>(std::min<double>(info.rate, INT16_MAX));
        const Rect own = RectFromOutside(info.bounds);
        // The driver's own size is used when the data have 0 for both sides.
        if (data_.size == Point()) data_.size = {own.width(), own.height()};
        return true;
    }

    int16_t CaptionMode() const {
        return playMode_ == MoviePlay::kWithCaption ? 1 : playMode_ == MoviePlay::kWithOtherCaption ? 2 : 0;
    }
    void AskCaptionHeight() {
        XmoCaption caption = {CaptionMode(), 0};
        // The driver may answer with mode 0, and the caption then takes no height. If the command
        // fails, the height stays as it was.
        if (Does(XMO_CAPTION, &caption)) captionHeight_ = caption.mode != 0 ? caption.height : 0;
    }
    void SendIconValue() const {
        if (options_.wantsIconValue != 0) Does(XMO_ICON_VALUE, Setting(icon_, kMovieDriverValue));
    }

    double OwnRate() override { return data_.rate; }

    void AfterSetUp() override {
        playsDone_ = 0;
        isHeld_ = false;
        resumeFrame_ = kNoFrame;
        XmoOptions options = {};
        // The options are asked for again, for the caption alone; options_ keeps what the opening
        // gave. Here mode 0 is sent too, so the driver also learns that no caption is wanted.
        if (Does(XMO_OPTIONS, &options) && options.hasCaption != 0) AskCaptionHeight();
        SendIconValue();
        ShowPicture(true);
        // Until the driver has accepted a place, SetBounds does not pass new ones on.
        isSetUp_ = Place(bounds);

        const bool takesPalette =
            !holdsPalette_ && Setting(holder_, kMovieUsesPalette) && GetPaletteBackgroundCount() == 0;
        if (takesPalette) AdjustPaletteBackgroundCount(true);
        holdsPalette_ |= takesPalette;
        AfterRateChange();
        Does(XMO_PALETTE, holdsPalette_);
        // The movie is left standing at its frame; the first play is started by Advance.
        if (Does(XMO_SEEK, currentFrame_)) ExtMoviePause();
    }
    void AfterRateChange() override { Does(XMO_RATE, &rate_); }
    void AfterRangeChange() override {
        if (finished_) MoveTo(currentFrame_, true);
    }

    // --- Its place ---
    bool Place(const Rect& rect) const {
        // The driver gets screen coordinates: the corner is converted and the size stays.
        const XmoPlace place = {OutsideRect(MoveRectTo(DisplayToScreenPoint(rect.origin()), rect)),
                                ScreenWindow()};
        return Does(XMO_PLACE, &place);
    }
    void ShowPicture(bool show) const {
        const bool isOn = show && Setting(holder_, kMovieShowsVideo);
        // The sound is stopped when the driver has turned the picture on, not when it is hidden or
        // refused.
        if (Does(XMO_PICTURE, isOn ? XMO_PICTURE_ON : 0) && isOn) StopSound();
    }
    void ExtMovieSetVisible(bool show) const {
        if (!movie_) return;
        // On hiding, the movie is paused before its picture and place are taken away. The place is
        // then an empty rectangle.
        if (!show) ExtMoviePause();
        ShowPicture(show);
        const XmoPlace nowhere = {};
        show ? Place(bounds) : Does(XMO_PLACE, &nowhere);
        Does(XMO_SHOW, show);
    }
    void ExtMovieSpriteRelease() {
        if (std::exchange(holdsPalette_, false)) AdjustPaletteBackgroundCount(false);
        movie_.reset();
    }

    // --- Time ---
    void ExtMoviePause() const { Does(XMO_PAUSE, RunIsPaused()); }

    void MoveTo(int32_t frame, bool movesDriver) override {
        currentFrame_ = frame;
        if (!movesDriver) return;
        Does(XMO_SEEK, frame);
        // The driver may land on another frame than the one asked for, so it is asked where it is.
        // A held movie will go on from there, which lets a script move it while it is paused.
        CurrentFrame();
        if (isHeld_) resumeFrame_ = currentFrame_;
    }

    void GoOnFrom(int32_t frame) override {
        // The flag has to be set before the move, since MoveTo notes the frame to go on from only
        // for a held movie.
        isHeld_ = true;
        MoveTo(frame, true);
    }

    // The play that is held counts when it goes on.
    void Hold() {
        // Advance calls this at each step of a pause; after the first, nothing more is done. The
        // frame is read after the pausing, so that it does not run on. The play was counted when
        // it started and will be counted again, so one is taken off.
        if (std::exchange(isHeld_, true)) return;
        ExtMoviePause();
        resumeFrame_ = CurrentFrame();
        if (playsDone_ > 0) --playsDone_;
    }

    void Advance() override {
        if (!movie_) return;
        // The driver gets its tick in a pause too. An answer other than 0 means that it is idle.
        const bool isIdle = !Does(XMO_TICK);
        if (finished_ || pausedByEvent_) return Hold();
        if (!isIdle) return;
        const bool goesOn = std::exchange(isHeld_, false);
        // Plays are counted as they start. With timesLeft_ at 2, the count goes to 1 and 2 for two
        // plays, and the next idle step finds 2 and finishes. A held play may go on even when the
        // count has reached the limit. With timesLeft_ at 0 there is no limit and no counting.
        if (timesLeft_ != 0 && playsDone_++ >= timesLeft_ && !goesOn) {
            CurrentFrame();
            finished_ = true;
        } else if (rate() == 0) {
            ExtMoviePause();
        } else if (Does(XMO_SEEK, resumeFrame_ != kNoFrame ? resumeFrame_ : startFrame_)) {
            // The noted frame serves once. Held at 40 in a range from 10 to 90, the movie plays 40
            // to 90, and the next play starts at 10 again. A start that is not below the end is
            // sent as a backward play.
            resumeFrame_ = kNoFrame;
            const XmoPlay play = {endFrame_, startFrame_ < endFrame_};
            Does(XMO_PLAY, &play);
        }
    }

    ExtMoviePtr movie_;  // null once it is erased
    // The icon whose movie data and settings are used; it need not be icon_, which names the file.
    NodeId holder_ = 0;
    XmoOptions options_ = {};
    int16_t captionHeight_ = 0;
    // The frame from which a held play goes on; with kNoFrame a play begins at startFrame_.
    int32_t resumeFrame_ = kNoFrame;
    bool isSetUp_ = false;  // the driver knows its place
    bool isHeld_ = false;
    bool holdsPalette_ = false;
};

// Null when the icon shows no movie, when its object is of another class, or when the object has
// given its movie up.
ExtMoviePtr ShownMovie(NodeId icon) {
    const auto object = std::dynamic_pointer_cast<DriverMovieObject>(FindMovieObject(icon));
    return object ? object->movie() : nullptr;
}

}  // namespace

MovieObjectPtr NewDriverMovieObject() { return std::make_shared<DriverMovieObject>(); }

bool IsDriverMovie(NodeId icon) {
    // The type belongs to the icon itself, while the movie item is looked for where its link
    // leads.
    return NodeGetType(icon) == kMovieIcon &&
           !WorldGetNodeItemPtr(ResolveIconLink(icon), kExternalMovieItem).empty();
}

// A movie on the screen is kept as it is and not opened twice; the shared pointer lets it outlive
// its object. The file is looked for only when none is shown.
bool PreloadExtMovie(NodeId icon) {
    if (PreloadedExtMovie(icon)) return true;
    ExtMoviePtr movie = ShownMovie(icon);
    if (const std::optional<FileSpec> file = movie ? std::nullopt : MovieFileOf(icon))
        movie = ExtMovie::Open(icon, *file, false);
    if (movie) KeepExtMovie(icon, movie);
    return movie != nullptr;
}

int32_t ExtMovieGetInstance(NodeId icon) {
    // A preloaded movie goes before the shown one. The result is 0 without a movie or if the
    // driver gives no handle.
    const ExtMoviePtr kept = PreloadedExtMovie(icon), movie = kept ? kept : ShownMovie(icon);
    int32_t handle = 0;
    return movie && movie->Does(XMO_HANDLE, &handle) ? handle : 0;
}

int16_t ExtMovieNotify(int16_t notice, uint32_t icon) {
    // The object is looked up by its icon at each notice, since it may be gone by then; the notice
    // then has no effect.
    const MovieObjectPtr object = FindMovieObject(icon);
    if (object && notice == XMO_NOTIFY_ACTIVATE) SetActiveIconObject(ObjectKind::kDisplay, icon);
    if (object && notice == XMO_NOTIFY_REDRAW) object->InvalidateBelow();
    return 0;
}

}  // namespace player
