// The box for when the program itself is broken. It is no window: it is painted over the screen, and input is read
// as it comes, so that none of the player's procedures runs while it is up.
#include <algorithm>
#include <cstdio>
#include <utility>

#include "platform/controls/control_paint.h"
#include "platform/controls/dialogs.h"
#include "platform/drawing/art.h"
#include "platform/system/clock.h"
#include "platform/system/prompter.h"
#include "platform/windows/input.h"
#include "platform/windows/long_work.h"
#include "platform/windows/screen.h"

namespace platform {

namespace {

// Shows a caption, a text and one OK button over the screen and waits until they are answered. The
// steps depend on their order: the constructor measures the text and saves the pixels beneath,
// then the box is painted, a loop polls for input, and the saved pixels go back last. The loop
// repaints only when a mouse button goes down or up. In a rehearsal a scripted answer can close
// the box too, and without a screen the message goes to stderr and nothing waits.
constexpr int kMargin = 12;
constexpr int kIconRoom = 32 + kMargin;
constexpr int kTextWidth = 360;
constexpr Size kButton = {72, 23};
constexpr uint32_t kPollEvery = 15;  // milliseconds

class FatalBox {
 public:
    FatalBox(std::string_view caption, std::string_view text)
        : font_(GetFont(StockFont::kSystem)), caption_(caption), text_(text) {
        // The lines are offsets into text_, so text_ must stay unchanged as long as they are used.
        lines_ = BreakLines(*font_, text_, kTextWidth);
        int captionHeight = GetSystemMetrics(Metric::kCaptionHeight);
        // At least 32 pixels, so that the icon has room beside a text of one line.
        int textHeight = std::max(32, static_cast<int>(lines_.size()) * font_->metrics().height);
        int width = kTextWidth + kIconRoom + 2 * kMargin;
        // The three margins lie above the text, between text and button, and below the button.
        int height = captionHeight + textHeight + kButton.height + 3 * kMargin;
        // The width is 360 + 44 + 24 = 428, so on a screen 640 wide the box begins at 106.
        int left = (GetSystemMetrics(Metric::kScreenWidth) - width) / 2;
        // A box taller than the screen starts at the top edge, which keeps the caption in view and
        // lets the bottom run off.
        int top = std::max(0, (GetSystemMetrics(Metric::kScreenHeight) - height) / 2);
        frame_ = Rect(left, top, left + width, top + height);
        int buttonLeft = left + (width - kButton.width) / 2;
        int buttonTop = frame_.bottom - kMargin - kButton.height;
        button_ = Rect(buttonLeft, buttonTop, buttonLeft + kButton.width, buttonTop + kButton.height);
        below_.emplace(Surface::ForScreen(frame_.width(), frame_.height()));
        // This must come before the first Paint, or Remove would put back the box itself.
        Canvas(*below_).Blt(below_->bounds(), ScreenCanvas(), frame_.origin());
    }

    // Puts back what was there.
    void Remove() { ScreenCanvas().Blt(frame_, *below_, {0, 0}); }

    void Paint(bool pressed) const {
        Canvas canvas = ScreenCanvas();
        canvas.state.font = font_;
        canvas.FillRect(frame_, GetSysColor(kColorBtnFace));
        canvas.FrameRect(frame_, kBlack);
        PaintThinRaised(canvas, frame_.Inset(1, 1));

        int captionBottom = frame_.top + GetSystemMetrics(Metric::kCaptionHeight);
        // Two pixels in, so that the black frame and the raised edge stay visible.
        canvas.FillRect({frame_.left + 2, frame_.top + 2, frame_.right - 2, captionBottom},
                        GetSysColor(kColorActiveCaption));
        canvas.state.textColor = GetSysColor(kColorCaptionText);
        int lineHeight = font_->metrics().height;
        int captionLeft = frame_.left + (frame_.width() - WidthOfText(*font_, caption_)) / 2;
        PaintText(canvas, {captionLeft, frame_.top + 2 + (captionBottom - frame_.top - 2 - lineHeight) / 2},
                  caption_);

        int y = captionBottom + kMargin;
        // Without the icon the text keeps its indent.
        if (auto icon = LoadSystemIcon(BoxIcon::kStop)) DrawArt(canvas, {frame_.left + kMargin, y}, *icon);
        canvas.state.textColor = GetSysColor(kColorBtnText);
        for (TextLine line : lines_) {
            PaintText(canvas, {frame_.left + kMargin + kIconRoom, y},
                      std::string_view(text_).substr(static_cast<size_t>(line.start),
                                                     static_cast<size_t>(line.length)));
            y += lineHeight;
        }

        PaintButton(canvas, button_, pressed, true);
        int shift = pressed ? 1 : 0;
        canvas.state.textColor = GetSysColor(kColorBtnText);
        PaintText(canvas,
                  {button_.left + (kButton.width - WidthOfText(*font_, "OK")) / 2 + shift,
                   button_.top + (kButton.height - lineHeight) / 2 + shift},
                  "OK");
    }

    void RunUntilClosed() {
        DropInput();  // what came before the box does not count
        // No background work is called while the box waits.
        SetBackgroundWork(nullptr);
        while (true) {
            Sleep(kPollEvery);  // shows what was painted
            TakeInput(true);
            while (std::optional<InputEvent> event = TakeRawEvent()) {
                if (IsClosedBy(*event)) return;
            }
            // A rehearsal is asked once in each round, after the real input has been used up.
            if (IsRehearsal() && IsAnswered()) return;
        }
    }

 private:
    bool IsClosedBy(const InputEvent& event) {
        bool isOnButton = event.button == 0 && button_.Contains(event.point);
        switch (event.kind) {
            case InputEvent::kCloseBox:
            case InputEvent::kEndSession: return true;
            case InputEvent::kKeyDown:
                // Repeats do not count, so a key still held down from before cannot close the box.
                return !event.repeat && (event.virtualKey == kVkReturn || event.virtualKey == kVkSpace ||
                                         event.virtualKey == kVkEscape);
            case InputEvent::kButtonDown:
                held_ = isOnButton;
                Paint(held_);
                return false;
            // The exchange stands first so that held_ is cleared even when the mouse is let go
            // elsewhere. After a press on OK and a release outside, a second release on OK without
            // a new press does not close the box.
            case InputEvent::kButtonUp: Paint(false); return std::exchange(held_, false) && isOnButton;
            default: return false;
        }
    }

    static bool IsAnswered() {
        ModalAnswer answer = AskRehearsal(kNoWindow, false);
        if (answer.kind == ModalAnswer::kButton && answer.text != "OK") {
            FailRehearsal("no button \"" + answer.text + "\" in a box that has only OK");
        }
        // A wrong button name is reported as a failure but still counts as an answer, so the loop
        // does not wait on.
        return answer.kind != ModalAnswer::kNotYet;
    }

    std::shared_ptr<const Font> font_;
    std::string caption_;
    std::string text_;
    std::vector<TextLine> lines_;
    Rect frame_;
    Rect button_;
    bool held_ = false;  // the mouse went down on the button
    std::optional<Surface> below_;
};

}  // namespace

void ShowFatalBox(std::string_view caption, std::string_view text) {
    if (!HasScreen()) {
        // The views need not end in a zero, so they are copied into strings for the format.
        std::fprintf(stderr, "%s: %s\n", std::string(caption).c_str(), std::string(text).c_str());
        return;
    }
    MessageBeep(BoxIcon::kStop);
    FatalBox box(caption, text);
    box.Paint(false);
    box.RunUntilClosed();
    // Whatever was typed or clicked behind the closing event is dropped and does not reach the
    // windows below.
    DropInput();
    ReportToRehearsal("message \"" + std::string(text) + "\" -> OK");
    box.Remove();
}

}  // namespace platform
