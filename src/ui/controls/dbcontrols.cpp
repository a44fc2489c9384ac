#include "ui/controls/dbcontrols.h"

#include "base/errors.h"
#include "base/polish.h"
#include "ui/controls/choicebox.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/guarded.h"
#include <QApplication>
#include <QBoxLayout>
#include <QButtonGroup>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QLabel>
#include <QRadioButton>

QzDBEdit::QzDBEdit(QWidget *parent) : QLineEdit(parent), DBControl(static_cast<QWidget &>(*this))
{
    connect(this, &QLineEdit::textEdited, this, [this](const QString &text) {
        if (FirstLetterBig && text.size() == 1)
            setText(PolishUpperCase(text));
        guarded([this] { typed(); });
    });
}

QzDBEdit::QzDBEdit(DataSource &source, const QString &field, QWidget *parent) : QzDBEdit(parent)
{
    bind(&source, field);
}

QWidget *shownField(DataSource &source, const QString &field)
{
    auto *edit = new QzDBEdit(source, field);
    edit->setObjectName(field);
    setControlReadOnly(*edit, true);
    return edit;
}

QWidget *shownFields(DataSource &source, const QList<std::pair<const char *, const char *>> &labelsAndFields)
{
    auto *line = new QWidget;
    auto *row = bareLayout<QHBoxLayout>(line);
    for (const auto &[label, field] : labelsAndFields) {
        row->addWidget(new QLabel(label));
        row->addWidget(shownField(source, field), 1);
    }
    return line;
}

QWidget *checkDigitsField(DataSource &source, const QString &field)
{
    QWidget *digits = shownField(source, field);
    digits->setFixedWidth(digits->fontMetrics().horizontalAdvance("0000") + 8);
    digits->setToolTip("Wyliczana automatycznie liczba kontrolna - powinna się zgadzać z 2 pierwszymi cyframi numeru "
                       "konta w nowym formacie");
    return digits;
}

QSize QzDBEdit::sizeHint() const
{
    QSize hint = QLineEdit::sizeHint();
    const Field *shown = field();
    if (const int characters = shown && shown->displayWidth > 0 ? shown->displayWidth : shown ? shown->size() : 0)
        hint.setWidth(fontMetrics().averageCharWidth() * std::clamp(characters, 8, 45) + 16);
    return hint;
}

void QzDBEdit::showField(const Field *field)
{
    const QString shown = !field         ? QString()
        : hasFocus() && mayWrite(*field) ? field->editText()
                                         : field->displayText();
    if (field) {
        setAlignment(field->alignment & Qt::AlignHorizontal_Mask);
        const int most = field->type() == FieldType::Text && field->size() > 0 ? field->size() : 32767;
        if (maxLength() != most) {
            setMaxLength(most);
            updateGeometry();
        }
    }
    if (text() == shown)
        return;
    const bool whole = hasFocus() && selectedText() == text(); // or empty
    setText(shown);
    if (whole)
        selectAll(); // what came by itself gives way to the next key
}

void QzDBEdit::storeField(Field &field)
{
    field.setText(text());
}

// ---------------------------------------------------------------------------------------------------------------------

DBMemo::DBMemo(DataSource &source, const QString &field, int lines, QWidget *parent)
    : QPlainTextEdit(parent), DBControl(static_cast<QWidget &>(*this))
{
    setTabChangesFocus(true);
    if (lines > 0)
        setFixedHeight(fontMetrics().lineSpacing() * lines + 12);
    connect(this, &QPlainTextEdit::textChanged, this, [this] {
        if (!m_showing)
            guarded([this] { typed(); });
    });
    bind(&source, field);
}

/// Some lines; where there is room for more, it takes it.
QSize DBMemo::sizeHint() const
{
    return {QPlainTextEdit::sizeHint().width(), fontMetrics().lineSpacing() * 5 + 12};
}

void DBMemo::showField(const Field *field)
{
    QString shown = field ? field->asString() : QString();
    shown.remove(u'\r');
    if (toPlainText() == shown)
        return;
    m_showing = true;
    // Where a line without blanks may break, Qt seeks for minutes.
    setWordWrapMode(shown.size() > 50'000 ? QTextOption::WrapAnywhere : QTextOption::WrapAtWordBoundaryOrAnywhere);
    setPlainText(shown);
    m_showing = false;
}

/// Where Enter begins a line, one in which nothing was typed yet isn't part of the text.
static QString typedText(const QPlainTextEdit &memo)
{
    QString text = memo.toPlainText();
    while (memo.property("beginsLines").toBool() && text.endsWith(u'\n'))
        text.chop(1);
    return text;
}

void DBMemo::storeField(Field &field)
{
    field = typedText(*this).replace(u'\n', QStringLiteral("\r\n"));
}

/// One goes on writing where the text ends; one "toRead" begins at its beginning.
void DBMemo::focusInEvent(QFocusEvent *event)
{
    QPlainTextEdit::focusInEvent(event);
    if (event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason)
        document()->setModified(event->reason() == Qt::MouseFocusReason); // by this visit; else it may just pass by
    if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason)
        moveCursor(property("toRead").toBool() ? QTextCursor::Start : QTextCursor::End);
}

void DBMemo::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_PageDown || event->key() == Qt::Key_PageUp)
        event->ignore();
    else
        QPlainTextEdit::keyPressEvent(event);
    if (event->key() >= Qt::Key_Home && event->key() <= Qt::Key_Down) // who moves the cursor is about to write
        document()->setModified(true);
}

// ---------------------------------------------------------------------------------------------------------------------

DBCheckBox::DBCheckBox(DataSource &source, const QString &field, const QString &text, QWidget *parent)
    : QCheckBox(text, parent), DBControl(static_cast<QWidget &>(*this))
{
    connect(this, &QCheckBox::clicked, this, [this] { guarded([this] { typedAndDone(); }); });
    bind(&source, field);
}

void DBCheckBox::showField(const Field *field)
{
    setChecked(field && field->asBoolean());
}

void DBCheckBox::storeField(Field &field)
{
    if (field.type() == FieldType::Boolean)
        field = isChecked();
    else
        field = isChecked() ? 1 : 0;
}

// ---------------------------------------------------------------------------------------------------------------------

DBRadioGroup::DBRadioGroup(DataSource &source, const QString &field, const QString &title, const QStringList &texts,
                           Qt::Orientation direction, QWidget *parent)
    : QGroupBox(title, parent), DBControl(static_cast<QWidget &>(*this)), m_buttons(new QButtonGroup(this))
{
    auto *layout = new QBoxLayout(direction == Qt::Vertical ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight, this);
    for (int i = 0; i < texts.size(); ++i) {
        auto *button = new QRadioButton(texts[i]);
        m_buttons->addButton(button, i);
        m_values.append(i);
        layout->addWidget(button);
    }
    connect(m_buttons, &QButtonGroup::idClicked, this, [this] { guarded([this] { typedAndDone(); }); });
    bind(&source, field);
}

void DBRadioGroup::setValues(const QVariantList &values)
{
    m_values = values;
    refresh();
}

void DBRadioGroup::showField(const Field *field)
{
    const auto place = field && !field->isNull() ? m_values.indexOf(field->value()) : -1;
    m_buttons->setExclusive(false); // so that none can be chosen
    for (QAbstractButton *button : m_buttons->buttons())
        button->setChecked(m_buttons->id(button) == place);
    m_buttons->setExclusive(true);
}

void DBRadioGroup::storeField(Field &field)
{
    field.setValue(m_values.value(m_buttons->checkedId()));
}

// ---------------------------------------------------------------------------------------------------------------------

/// What was typed in one go into the list that has the keyboard.
struct TypedLetters {
    const QComboBox *list = nullptr;
    QString letters;
    int before = -1; ///< what was chosen until then
    bool fit = true; ///< the beginning of a choice
    bool told = false; ///< that they don't
    QElapsedTimer since;

    bool goesOn(const QComboBox &into) const
    {
        return list == &into && !letters.isEmpty() && since.elapsed() <= QApplication::keyboardInputInterval();
    }
    bool fitNothing(const QComboBox &typedInto) const { return list == &typedInto && !letters.isEmpty() && !fit; }
    void add(const QComboBox &into, const QString &text)
    {
        if (!goesOn(into)) {
            list = &into;
            letters.clear();
            before = into.currentIndex();
        }
        letters += text;
        since.start();
    }
    /// The same letter again goes to the next one, unless a name begins with two of it.
    bool isOneLetter() const
    {
        return letters.count(letters[0], Qt::CaseInsensitive) == letters.size()
            && (letters.size() == 1 || list->findText(letters, Qt::MatchStartsWith) < 0);
    }
};
static TypedLetters typedLetters;

QzDBComboBox::QzDBComboBox(QWidget *parent) : QComboBox(parent), DBControl(static_cast<QWidget &>(*this))
{
    setMaxVisibleItems(15);
    connect(this, &QComboBox::activated, this, [this] {
        typedLetters.fit = true;
        guarded([this] { typedAndDone(); });
    });
}

QzDBComboBox::QzDBComboBox(DataSource &source, const QString &field, QWidget *parent) : QzDBComboBox(parent)
{
    bind(&source, field);
}

void QzDBComboBox::SetItems(const QStringList &texts)
{
    clear();
    for (const QString &text : texts)
        if (!text.isEmpty())
            addItem(text);
    refresh();
}

void QzDBComboBox::showField(const Field *field)
{
    if (field && count() == 0)
        addItems(field->codedValues);
    if (!field || field->isNull())
        setCurrentIndex(-1);
    else if (field->type() == FieldType::Text)
        setCurrentIndex(findText(field->asString()));
    else if (field->type() == FieldType::Boolean)
        setCurrentIndex(field->asBoolean() == TrueFirst ? 0 : 1);
    else
        setCurrentIndex(field->asInteger() < count() ? field->asInteger() : -1);
}

void QzDBComboBox::storeField(Field &field)
{
    if (typedLetters.fitNothing(*this)) { // what was chosen before them is stored
        if (std::exchange(typedLetters.told, true))
            return;
        throw Error(noChoiceBegins(typedLetters.letters));
    }
    if (currentIndex() < 0)
        field.clear();
    else if (field.type() == FieldType::Text)
        field = currentText();
    else if (field.type() == FieldType::Boolean)
        field = (currentIndex() == 0) == TrueFirst;
    else
        field = currentIndex();
}

void QzDBComboBox::ClearValue()
{
    if (!MayClear)
        return;
    typedLetters.fit = true;
    setCurrentIndex(-1);
    if (dataSource())
        typedAndDone();
}

void QzDBComboBox::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    const bool plain = !(event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier));
    if (plain && (key == Qt::Key_Delete || key == Qt::Key_Backspace))
        return guarded([this] { ClearValue(); });
    if ((key >= Qt::Key_F1 && key <= Qt::Key_F12) || (plain && key == Qt::Key_Space)) {
        if (key == Qt::Key_Space && typedLetters.goesOn(*this))
            typedLetters.add(*this, " ");
        return event->accept(); // no command is given from a list, and words typed into the wrong one don't open it
    }
    if (key == Qt::Key_PageDown || key == Qt::Key_PageUp || event->modifiers() & Qt::ControlModifier)
        return event->ignore(); // these are the window's
    if (event->text().isEmpty() || !event->text()[0].isPrint() || event->modifiers() & Qt::AltModifier)
        return QComboBox::keyPressEvent(event);

    const int before = currentIndex();
    typedLetters.add(*this, event->text());
    const QString letters = typedLetters.letters;
    const int whole = findText(letters, Qt::MatchFixedString); // not a longer one
    const QString wanted = typedLetters.isOneLetter() ? letters.left(1) : letters;
    const int first = findText(wanted, Qt::MatchStartsWith);
    const int found = first >= 0 ? first : findText(' ' + wanted, Qt::MatchContains);
    if (whole >= 0)
        setCurrentIndex(whole);
    else if (found < 0)
        setCurrentIndex(typedLetters.before);
    else if (typedLetters.isOneLetter() && first >= 0)
        QComboBox::keyPressEvent(event);
    else if (first < 0 || !currentText().startsWith(letters, Qt::CaseInsensitive))
        setCurrentIndex(found);
    typedLetters.fit = true;
    if (currentIndex() != before)
        guarded([this] { typedAndDone(); }); // Qt doesn't tell
    typedLetters.fit = found >= 0;
    typedLetters.told = false;
    showNote(found >= 0 ? QString() : noChoiceBegins(letters));
    if (found < 0)
        guarded([this] { typed(); }); // so that it is asked for the choice when it is left
}
