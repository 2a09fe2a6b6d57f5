/*
 * Runs one sound at a time through a single shared record. A start ends the sound before it, loads
 * the media and hands over to PlaySound, which creates the asset, fills the record, adds a task
 * and may make the walk wait. The task and the background feeding both go through Service, but
 * only the task acts on the end that it finds. SoundEnded empties the record and releases whatever
 * waited. An end that is asked for while Service runs is only noted, and the next call of the task
 * carries it out.
 */
#include "player/engine/playing/sound_channel.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "platform/system/clock.h"
#include "platform/windows/long_work.h"
#include "player/engine/buttons/button_definitions.h"
#include "player/engine/playing/media_icon.h"
#include "player/engine/playing/media_member.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/idle.h"
#include "player/engine/walk/kernel.h"
#include "player/host/services/viewer_host.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"
#include "player/store/pieces/library_links.h"
#include "player/store/pieces/piece_file.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

constexpr int32_t kChannel = 0;
constexpr uint32_t kServiceInterval = 100;
// 100 percent becomes 65536, and 50 percent becomes 32768.
constexpr double kRateOfPercent = 655.36;

// SoundEnded resets the whole record in one exchange, so a field added here is cleared with the
// rest. What must outlive a sound belongs outside.
struct Sound {
    NodeId icon = 0;  // 0: none plays
    // The icon at which the walk waits. It differs from the playing icon when a script in a
    // calculation started the sound.
    NodeId waitingIcon = 0;
    NodeId preloadIcon = 0;
    bool paused = false;
    bool prerolling = false;  // its data has not arrived yet
    int32_t playRate = kOwnPlayRate;
    TaskId task = 0;
    std::shared_ptr<MediaObject> media = {};  // without an asset when its file is missing
    // Null when there is no asset; Service then reports the end at its first call.
    ZelRef<IZelSoundServices> services = {};
};
Sound sound;

NodeId watchedIcon = 0;  // a perpetual sound starts again when its file changes, even after its end
// Once the learner has asked for no further errors, this stays set.
bool errorsSuppressed = false;
bool inService = false, stopRequested = false;  // a stream that waits for data lets messages through
uint32_t fedAt = 0;

bool IsPerpetual(NodeId icon) { return Setting(icon, kSoundConcurrency) == Concurrency::kPerpetual; }
void NotePlayingChanged() { RaiseEvent(EngineEvent::kVariableChanged, VariableId("SoundPlaying")); }

// Cuts off the fraction and keeps to the range: 2.9 gives 2, -5 gives 0, and 3000000000 gives
// 2147483647. A value that is not a number gives 0 too.
int32_t Truncated(double value) {
    return value > 0 ? static_cast<int32_t>(std::min<double>(value, INT32_MAX)) : 0;
}
// At least 1, so even 0 percent does not yield a rate of 0.
int32_t PlayRateOf(double percent) { return std::max(Truncated(percent * kRateOfPercent), 1); }

// --- The end ---

void StopMeasuring(NodeId icon) {
    for (const MeasureMode mode : {kMeasureFromStart, kMeasureFromEnd})
        StopPerfTiming(mode, kSoundIcon, icon);
}

void SoundEnded() {
    if (inService) {
        // Service is still using the record and its services further up the stack, so they must
        // not be taken away now.
        stopRequested = true;
        return;
    }
    stopRequested = false;
    // The record is empty before the events and the ended waits below, so whatever they set going
    // finds the channel free and may start a new sound.
    const Sound ended = std::exchange(sound, {});
    if (ended.icon == 0) return;
    if (ended.services) ended.services->SoundWaveStop(kChannel);
    RemoveTaskById(ended.task);
    StopPerfTiming(kMeasureFromEnd, kSoundIcon, ended.icon);
    // A calculation that waits for a script's sound is released here. An icon that waits for its
    // own sound goes to MediaEnded instead.
    if (ended.waitingIcon != 0 && ended.waitingIcon != ended.icon) KernelEndWait(ended.waitingIcon);
    // A button's sound runs under kRootIcon and has no sound icon to report.
    if (NodeGetType(ended.icon) == kSoundIcon) MediaEnded(ended.icon, static_cast<bool>(ended.services));
    if (ended.preloadIcon != 0 && KernelEndPreloadWait()) IconRunOnEnter(ended.preloadIcon);
    RaiseEvent(EngineEvent::kMediaPlaying, ended.icon);
    RaiseEvent(EngineEvent::kMediaRate, ended.icon);
    NotePlayingChanged();
}

// --- While it plays ---

void SoundStarted() {
    // Cleared before the events, so that a script that looks at SoundPlaying because of them
    // already finds it true.
    sound.prerolling = false;
    StopPerfTiming(kMeasureFromStart, kSoundIcon, sound.icon);
    RaiseEvent(EngineEvent::kMediaRate, sound.icon);
    NotePlayingChanged();
}

// Feeds the sound; false when it has ended.
bool Service() {
    if (inService) return true;  // the service that waits for data will tell
    if (!sound.services) return false;
    inService = true;
    const bool hasStarted = sound.services->SoundService() != 0;
    // A paused sound counts as going on, whatever the services say about the wave.
    const bool goesOn = sound.paused || sound.services->SoundWaveStillPlaying(kChannel) == 1;
    inService = false;
    // The start is told once, when the services report it or no more data is awaited. By now
    // inService is cleared, so a stop that these events lead to is not put off.
    if (sound.prerolling && (hasStarted || !sound.media->importer.AwaitsData())) SoundStarted();
    return goesOn;
}

TaskAnswer ServiceTask() {
    RaiseEvent(EngineEvent::kMediaPosition, sound.icon);
    // A postponed stop is tested first, so a sound that is to end is not fed again.
    if (stopRequested || !Service()) SoundEnded();
    // This holds after the end as well, because SoundEnded removes the task by its id.
    return TaskAnswer::kKeep;
}

// While no task runs, be it in a long script, a transition or an open menu. It runs no script either.
void FeedSound(uint32_t now) {
    // The unsigned difference stays right when the clock wraps: from 4294967200 to 50 it is 146,
    // which is past the interval.
    if (sound.icon == 0 || now - fedAt < kServiceInterval) return;
    fedAt = now;
    // An end found here is left to the task, since ending a sound raises events and may run a
    // waiting icon.
    Service();
}

// --- The start ---

void ReportSoundError(NodeId icon, ErrorCode error) {
    constexpr int kCannotPlay = 90, kOfIcon = 1, kInternalDriver = 2, kNoFurtherErrors = 2;
    if (errorsSuppressed) return;
    errorsSuppressed = ShowMessage(kCannotPlay, kOfIcon, kInternalDriver, GetIconTitle(icon),
                                   FileErrorText(error)) == kNoFurtherErrors;
}

ErrorCode LoadIconSound(NodeId icon, MediaObject& media) {
    // The data comes from the icon that a link leads to, but the media is loaded under the icon
    // that was asked for.
    const std::span<const uint8_t> stored = WorldGetNodeItemPtr(ResolveIconLink(icon), kMediaItem);
    if (!stored.empty()) return media.Load(icon, stored);
    // Without a media item the sound lies in the icon's records, in the old format.
    media.importer = MediaImport(icon, {.kind = MediaKind::kChunks, .format = kOldSoundFormat});
    return ErrorCode::kOk;
}

// Tells a file that is named but missing from a source that names nothing.
bool NamesFile(const MediaImport& importer) {
    const MediaSource& source = importer.source();
    return source.kind == MediaKind::kFile &&
           !WorldGetNodeItemPtr(ResolveIconLink(importer.icon()), source.property).empty();
}

// `error` is that of loading the media.
void PlaySound(NodeId icon, const std::shared_ptr<MediaObject>& media, ErrorCode error, MediaPlay play,
               bool holdsWalk) {
    play.preroll = PrerollOf(icon);
    if (error == ErrorCode::kOk) error = media->CreateAsset(play);
    // A named file that is missing brings no message. It takes the channel without an asset and
    // ends at the first service, so the walk and the events go on as after a sound that was heard.
    const bool isSkipped = error == ErrorCode::kNoSuchFile && NamesFile(media->importer);
    RaiseEvent(EngineEvent::kMediaPlaying, icon);
    if (error != ErrorCode::kOk && !isSkipped) {
        ReportSoundError(icon, error);
        return StopMeasuring(icon);
    }

    RemoveTaskById(sound.task);  // of one that began while this one's data came
    sound = {.icon = icon, .prerolling = true, .playRate = play.rate, .media = media};
    if (media->hasAsset()) (void)ViewerServices()->GetSoundInterface(sound.services.Out());
    sound.task = AddTask(ServiceTask, kServiceInterval, kMediaTasks | kEngineTasks);
    SetIdleTimer(kServiceInterval);  // a menu may open before the walk rests
    // A script's sound holds a calculation. Any other icon goes on with what it is there for, such as its question.
    if (holdsWalk && (KernelCurrentIcon() == icon || KernelCurrentType() == kCalculationIcon)) {
        KernelSetState(kStateWait);
        // SoundEnded needs this to know whose wait to end, as the current icon may be a
        // calculation and not the sound icon.
        sound.waitingIcon = KernelCurrentIcon();
    }
    // With the data at hand the start is told now; otherwise Service tells it later.
    if (!media->importer.AwaitsData()) SoundStarted();
}

// Nothing when the icon is not to play at all.
std::optional<int32_t> PlayCountOf(NodeId icon) {
    // Gives the number of times to play: a fixed count of 3 gives 3, while 0 or -1 gives nothing.
    // The result 0 sets no number and leaves the end to the trigger on the until condition.
    const SoundPlay mode = Setting(icon, kSoundPlay);
    if (mode == SoundPlay::kOnce) return 1;
    if (mode == SoundPlay::kFixed) {
        const int32_t count = IconPropLong(icon, kSoundTimesExpression, 1);
        return count > 0 ? std::optional(count) : std::nullopt;
    }
    const bool isOver = IconPropBool(icon, kSoundUntilExpression, false);
    if (mode != SoundPlay::kUntilTrue || (isOver && !IsPerpetual(icon))) return std::nullopt;
    AttachIconTrigger(TriggerKind::kSound, icon, kSoundUntilExpression, kTruthOnly);
    // Only a perpetual sound gets here with its condition already true, and it then plays once.
    return isOver ? 1 : 0;
}

int32_t SoundIconRateFromProperty(NodeId icon) {
    const std::optional<ScriptValue> percent = IconPropValue(icon, kSoundRateExpression);
    // A missing or empty expression means the sound's own rate, not a rate of zero.
    return percent && !percent->IsEmpty() ? PlayRateOf(ValueToReal(*percent)) : kOwnPlayRate;
}

void PlayButtonSound(IconRecordList records, Bytes stored) {
    StopSound();
    const auto media = std::make_shared<MediaObject>();
    const bool isOld = stored.empty();  // such a button has only the records
    const ErrorCode error = isOld ? ErrorCode::kOk : media->Load(kRootIcon, stored);
    // The format has to be read before the next line replaces the importer, which then takes the
    // sound from the button's records.
    const std::string format = isOld ? kOldSoundFormat : media->importer.GetFormat();
    media->importer = MediaImport(kRootIcon, std::move(records), format);
    PlaySound(kRootIcon, media, error, {}, false);
}

void SoundTriggerFired(NodeId icon, uint16_t property, const ScriptValue& value, uint32_t) {
    const bool plays = icon == sound.icon;
    if (property == kSoundRateExpression && plays) {
        const int32_t rate = PlayRateOf(ValueToReal(value));
        // The asset is told only when the rate differs from the one in use.
        if (std::exchange(sound.playRate, rate) != rate) sound.media->SetAssetPlayRate(rate);
        if (sound.paused) sound.services->SoundWavePause(kChannel);  // a new rate sets it going
        RaiseEvent(EngineEvent::kMediaRate, icon);
    } else if (property == kSoundBeginExpression && !plays && ValueIsTrue(value)) {
        StartSoundIcon(icon);
    } else if (property == kSoundUntilExpression && (plays ? ValueIsTrue(value) : !IsPerpetual(icon))) {
        // Reached by the playing icon once its condition is true, and by an icon that no longer
        // plays and is not perpetual. Only the first has a sound to stop.
        RescanTriggersWith(property, icon);
        if (plays) StopSound();
    }
}

// --- Scripts. Positions count bytes of the sound's data. ---

SoundInfo ReadSoundIconHeader(NodeId icon) {
    MediaObject media;
    if (WorldGetNodeItemPtr(ResolveIconLink(icon), kMediaItem).empty()) {
        const RecordPtr first = IconRecordListLoadRecord(GetIconRecordList(icon), 1);
        return first ? ReadOldSoundHeader(first->bytes) : SoundInfo();
    }
    // The playing sound answers from the media it already holds; for another icon the media is
    // loaded and opened just for this question.
    if (icon == sound.icon) return sound.media->GetMediaInfo();
    if (LoadIconSound(icon, media) == ErrorCode::kOk) (void)media.OpenAsset();
    return media.GetMediaInfo();
}

// The result is in milliseconds: 44100 bytes at 22050 bytes a second give 2000. Without a known
// data rate it is 0.
int32_t BytesToTime(const SoundInfo& info, int32_t bytes) {
    return info.dataRate > 0 ? Truncated(bytes * 1000.0 / info.dataRate) : 0;
}

int32_t SoundIconDataSize(NodeId icon) {
    if (NodeGetType(ResolveIconLink(icon)) != kSoundIcon) return 0;
    MediaObject media;
    (void)LoadIconSound(icon, media);
    const uint16_t property = FirstFileExpression(icon);
    const bool isStored = media.importer.source().kind != MediaKind::kFile && !NodeHasItem73(icon);
    // When the sound is not stored with the icon, the file that its expression names is measured
    // in place of the loaded source.
    if (property != 0 && !isStored) media.importer = MediaImport(icon, {MediaKind::kFile, property});
    return media.importer.GetDataLength();
}

void SoundPause(NodeId, bool pauses) {
    if (!sound.services) return;
    // The flag follows only when the services report success, because Service takes a paused sound
    // as still going on.
    if ((pauses ? sound.services->SoundWavePause(kChannel) : sound.services->SoundWavePlay(kChannel)) != 0)
        sound.paused = pauses;
    NotePlayingChanged();
}

void SoundSeek(NodeId icon, int32_t time) {
    // From milliseconds to bytes: 1500 at 22050 bytes a second give 33075. A negative time gives
    // the beginning.
    const int32_t position =
        Truncated(static_cast<double>(ReadSoundIconHeader(icon).dataRate) * time * 0.001);
    if (!sound.services) return;
    sound.services->SoundWaveSetPosition(kChannel, position);
    if (!sound.paused) sound.services->SoundWavePlay(kChannel);
}

int32_t SoundPosition(NodeId icon) {
    int32_t position = 0;
    // Only the sound in the channel has a position; for another icon the answer is 0.
    if (icon != sound.icon || !sound.services) return 0;
    sound.services->SoundWaveGetPosition(kChannel, &position);
    return BytesToTime(ReadSoundIconHeader(icon), position);
}

int32_t SoundLength(NodeId icon) {
    const SoundInfo info = ReadSoundIconHeader(icon);
    return BytesToTime(info, info.size);
}

int32_t SoundIconRatePercent(NodeId icon) {
    // Multiplied in 64 bits, as a rate may be as high as 2147483647 and a hundred times that does
    // not fit 32 bits.
    return icon == sound.icon ? static_cast<int32_t>(int64_t{sound.playRate} * 100 / kOwnPlayRate) : 0;
}

bool HoldsWalk(NodeId icon) {
    return Setting(icon, kSoundConcurrency) == Concurrency::kWaits && sound.waitingIcon == icon;
}

// SoundPlaying depends on three fields of the record. Code that changes one of them has to call
// NotePlayingChanged, or scripts that watch the variable miss the change.
constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("SoundPlaying", sound.icon != 0 && !sound.paused && !sound.prerolling),
    VARIABLE_ROW("SoundBytes", SoundIconDataSize(call.icon)),
};

}  // namespace

void StartSoundIcon(NodeId icon) {
    // Evaluated before the sound before it is stopped, so a condition that asks for SoundPlaying
    // still sees that one.
    const bool playsNow = IconPropBool(icon, kSoundBeginExpression, true), isPerpetual = IsPerpetual(icon);
    StopSound();
    const bool mayPlay = (playsNow || isPerpetual) && ResolveIconLink(icon) != 0;
    const std::optional<int32_t> count = mayPlay ? PlayCountOf(icon) : std::nullopt;
    // No sound will start or end here to stop the time measurements, so they are stopped at once.
    if (!count) return StopMeasuring(icon);
    if (isPerpetual) {
        AttachIconTrigger(TriggerKind::kSound, icon, kSoundBeginExpression, kTruthOnly);
        AttachIconTrigger(TriggerKind::kSound, icon, kSoundRateExpression);
    }
    // A perpetual icon whose condition is false now has its triggers attached; SoundTriggerFired
    // starts it once the condition turns true.
    if (!playsNow) return;

    const auto media = std::make_shared<MediaObject>();
    const ErrorCode error = LoadIconSound(icon, *media);
    PlaySound(icon, media, error, {.rate = SoundIconRateFromProperty(icon), .count = *count},
              Setting(icon, kSoundConcurrency) == Concurrency::kWaits);
    // PlaySound may have failed, and then there is nothing to watch. A named file that is missing
    // still takes the channel and is watched.
    if (!isPerpetual || sound.icon != icon) return;
    watchedIcon = icon;
    WatchMediaFile(media->importer);
}

// A stop also gives up the watch on the file, whereas a sound that ends by itself goes through
// SoundEnded alone and keeps it.
void StopSound() {
    if (watchedIcon != 0) RescanTriggers(TriggerKind::kMediaObject, std::exchange(watchedIcon, 0));
    SoundEnded();
}

NodeId CurrentSoundIcon() { return sound.icon; }

void SetSoundPreloadIcon(NodeId icon) { sound.preloadIcon = icon; }

void InitSoundChannel() {
    SetIconMedia(kSoundIcon, {.play = StartSoundIcon,
                              .pause = SoundPause,
                              .seek = SoundSeek,
                              .isPlaying = [](NodeId icon) { return icon == sound.icon; },
                              .position = SoundPosition,
                              .length = SoundLength,
                              .rate = SoundIconRatePercent,
                              .start = StartSoundIcon,
                              .holdsWalk = HoldsWalk});
    SetTriggerHandler(TriggerKind::kSound, SoundTriggerFired);
    SetVariableHandlers(kVariables);
    SetButtonSoundPlayer(PlayButtonSound);
    platform::SetBackgroundWork(FeedSound);
    // Whatever waited for the sound has gone before, and must not be run now.
    const auto abandon = [] {
        sound.waitingIcon = sound.preloadIcon = 0;
        StopSound();
    };
    SetRunStateHandler(RunStateModule::kSound,
                       {.release = abandon, .reset = abandon, .event = [](RunStateEvent event) {
                            if (event == RunStateEvent::kPause || event == RunStateEvent::kWindowClosing)
                                StopSound();
                        }});
}

}  // namespace player
