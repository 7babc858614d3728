#include "ui/kit/textediting.h"

#include "platform/notifications.h"
#include "ui/kit/keyboard.h"
#include "ui/kit/touches.h"

#include <QClipboard>
#include <QCoreApplication>
#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>
#include <QValidator>

namespace ui {
namespace {

using namespace std::chrono_literals;

constexpr platform::Ms blinkTime = 500ms;

// The editor takes a refused change back by itself, with cursor, selection and history.
class Guard : public QValidator {
public:
    explicit Guard(std::function<bool(const QString&, int)> allows) : allows_(std::move(allows)) {}
    State validate(QString& text, int& cursor) const override
    {
        return allows_(text, cursor) ? Acceptable : Invalid;
    }

private:
    std::function<bool(const QString&, int)> allows_;
};

// Copied text often ends with a line break. In a field of one line nobody sees that, nor one in the middle.
QString withFittingBreaks(QString text, bool severalLines)
{
    static const QRegularExpression lineBreak("\\R");
    text.replace(lineBreak, "\n");
    return severalLines || !text.contains('\n') ? text : text.trimmed().replace('\n', ' ');
}

}  // namespace

QString dots(const QString& text)
{
    return QString(text.size(), QChar(0x25CF));
}

EditedText::~EditedText()
{
    if (editing_)
        editing_->close();
}

void EditedText::beginTyping(const QString& text, bool severalLines)
{
    editing_ = std::make_shared<TextEditing>(*this, text, severalLines);
}

bool EditedText::endTyping()
{
    if (!editing_)
        return false;
    editing_->finishComposing();
    if (const auto editing = std::exchange(editing_, nullptr))
        editing->close();
    return true;
}

QVariant EditedText::askEditing(Qt::InputMethodQuery query) const
{
    if (!editing_)
        return {};
    switch (query) {
        case Qt::ImEnabled:
            return true;
        case Qt::ImCursorRectangle:
            return cursorRect();
        case Qt::ImInputItemClipRectangle:
            return textRect();
        case Qt::ImAnchorRectangle:
            return {};
        default:
            return editing_->query(query);
    }
}

TextEditing::TextEditing(EditedText& owner, const QString& text, bool severalLines)
    : owner_(&owner),
      guard_(std::make_unique<Guard>([this](const QString& now, int at) { return allows(now, at); })),
      line_(std::make_unique<QLineEdit>()),
      severalLines_(severalLines)
{
    line_->setMaxLength(std::numeric_limits<int>::max());
    line_->setText(text);
    line_->setValidator(guard_.get());
    restartBlinking();
    // A touch anywhere accepts what is being composed, since the user sees it in the text.
    landing_ = platform::observe(touchLanded, [this](const auto&) { finishComposing(); });
}

TextEditing::~TextEditing() = default;

void TextEditing::close()
{
    owner_ = nullptr;
    platform::cancel(blink_);
}

void TextEditing::setText(const QString& text)
{
    if (asks_) {
        replaced_ = text;
        return;
    }
    if (isComposing())
        endComposition(preedit_);  // it goes with the old text
    preedit_.clear();
    preeditFormats_.clear();
    preeditCursor_ = 0;
    line_->setText(text);
}

void TextEditing::setHints(Qt::InputMethodHints hints, bool secure)
{
    if (secure)
        finishComposing();
    line_->setEchoMode(secure ? QLineEdit::Password : QLineEdit::Normal);  // changes hints, too
    line_->setInputMethodHints(hints);
    QGuiApplication::inputMethod()->update(Qt::ImEnabled | Qt::ImHints);
}

void TextEditing::perform(const std::function<void()>& change, bool asks)
{
    const auto self = shared_from_this();  // the view may give up the focus when it is asked or told
    before_ = line_->text();
    selectedFrom_ = line_->selectionStart();
    asks_ = asks;
    change();
    asks_ = false;
    const auto replaced = std::exchange(replaced_, std::nullopt);
    if (replaced)
        line_->setText(*replaced);
    if (!owner_)
        return;
    restartBlinking();
    if (const QString text = line_->text(); text != before_ && !replaced)
        owner_->edited(text);
    if (owner_)
        owner_->cursorChanged(true);
}

// Finds what was replaced: after an edit the cursor stands behind the new piece.
bool TextEditing::allows(const QString& text, int cursor) const
{
    if (!asks_ || !owner_ || text == before_)
        return true;
    const auto end = before_.size() - (text.size() - cursor);
    const auto most = std::min<qsizetype>(end, cursor);
    qsizetype start = 0;
    while (start < most && before_[start] == text[start])
        ++start;
    if (selectedFrom_ >= 0)
        start = std::min<qsizetype>(start, selectedFrom_);
    return owner_->mayEdit(int(start), int(end - start), text.mid(start, cursor - start));
}

void TextEditing::handle(QEvent& event)
{
    if (event.type() == QEvent::InputMethod)
        compose(static_cast<QInputMethodEvent&>(event));
    else if (event.type() == QEvent::KeyPress)
        handleKey(static_cast<QKeyEvent&>(event));
    else
        QCoreApplication::sendEvent(line_.get(), &event);
}

void TextEditing::handleKey(QKeyEvent& key)
{
    if (key.matches(QKeySequence::Paste)) {
        key.accept();
        return paste();
    }
    const bool steps = key.matches(QKeySequence::Undo) || key.matches(QKeySequence::Redo);
    perform([&] { QCoreApplication::sendEvent(line_.get(), &key); }, !steps);
}

void TextEditing::paste()
{
    QString text = withFittingBreaks(QGuiApplication::clipboard()->text(), severalLines_);
    if (!severalLines_)
        text = text.trimmed();
    if (!text.isEmpty())
        insert(text);
}

void TextEditing::insert(const QString& text)
{
    finishComposing();
    perform([&] { line_->insert(text); });
}

void TextEditing::compose(QInputMethodEvent& event)
{
    // It may come from the input method's own clipboard.
    event.setCommitString(withFittingBreaks(event.commitString(), severalLines_), event.replacementStart(),
                          event.replacementLength());
    preedit_ = event.preeditString();
    preeditCursor_ = int(preedit_.size());
    preeditFormats_.clear();
    for (const auto& attribute : event.attributes()) {
        if (attribute.type == QInputMethodEvent::Cursor)
            preeditCursor_ = std::clamp(attribute.start, 0, int(preedit_.size()));
        else if (attribute.type == QInputMethodEvent::TextFormat && attribute.length > 0)
            preeditFormats_.append({attribute.start, attribute.length,
                                    qvariant_cast<QTextFormat>(attribute.value).toCharFormat()});
    }
    if (preeditFormats_.isEmpty() && !preedit_.isEmpty()) {
        QTextCharFormat underlined;
        underlined.setFontUnderline(true);
        preeditFormats_.append({0, int(preedit_.size()), underlined});
    }
    perform([&] { QCoreApplication::sendEvent(line_.get(), &event); });
}

void TextEditing::finishComposing()
{
    if (!isComposing())
        return;
    endComposition(preedit_);
    QInputMethodEvent event;
    event.setCommitString(preedit_);
    compose(event);
}

void TextEditing::press(int position, int taps)
{
    const QString text = line_->text();
    position = std::clamp(position, 0, int(text.size()));
    anchor_ = position;
    if (taps == 1)
        return moveCursor(position, false);
    if (taps > 2)
        return select(0, int(text.size()));
    const QTextLayout words(text);
    const int start =
        words.previousCursorPosition(std::min(position + 1, int(text.size())), QTextLayout::SkipWords);
    int end = words.nextCursorPosition(start, QTextLayout::SkipWords);
    while (end > start + 1 && text[end - 1].isSpace())
        --end;
    select(start, end - start);
}

void TextEditing::drag(int position)
{
    select(anchor_, position - anchor_);
}

int TextEditing::cursor() const
{
    return line_->cursorPosition();
}

void TextEditing::moveCursor(int position, bool selects)
{
    int anchor = cursor();
    if (line_->hasSelectedText())
        anchor = anchor == line_->selectionStart() ? line_->selectionEnd() : line_->selectionStart();
    perform([&] {
        if (selects)
            line_->setSelection(anchor, position - anchor);
        else
            line_->setCursorPosition(position);
    });
}

int TextEditing::selectionStart() const
{
    return line_->hasSelectedText() ? line_->selectionStart() : cursor();
}

int TextEditing::selectionLength() const
{
    return line_->selectionLength();
}

QString TextEditing::selectedText() const
{
    return line_->selectedText();
}

void TextEditing::select(int start, int length)
{
    perform([&] { line_->setSelection(start, length); });
}

QString TextEditing::shownText() const
{
    QString text = line_->text();
    text.insert(cursor(), preedit_);
    return line_->echoMode() == QLineEdit::Password ? dots(text) : text;
}

QList<QTextLayout::FormatRange> TextEditing::shownRanges(const QColor& selection) const
{
    auto ranges = preeditFormats_;
    for (auto& range : ranges)
        range.start += cursor();
    if (line_->hasSelectedText()) {
        QTextCharFormat selected;
        selected.setBackground(selection);
        ranges.append({line_->selectionStart(), line_->selectionLength(), selected});
    }
    return ranges;
}

void TextEditing::restartBlinking()
{
    platform::cancel(blink_);
    blinkStart_ = platform::now();
    blink_ = platform::every(this, blinkTime, [this] { owner_->cursorChanged(false); });
}

bool TextEditing::cursorShows() const
{
    return !line_->hasSelectedText() && (platform::now() - blinkStart_) / blinkTime % 2 == 0;
}

QVariant TextEditing::query(Qt::InputMethodQuery query) const
{
    return line_->inputMethodQuery(query);
}

}  // namespace ui
