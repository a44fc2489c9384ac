#include "templates/windows/layouteditor.h"

#include "core/layoutpictures.h"
#include "core/messages.h"
#include "print/windows/pageseef.h"
#include "templates/documents.h"
#include "templates/windows/taglist.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include <QBoxLayout>
#include <QCheckBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QScreen>
#include <QSplitter>
#include <QSyntaxHighlighter>

namespace {

/// Markup steps back, tags and commands stand out: what is left is what the document says.
class LayoutColours : public QSyntaxHighlighter {
public:
    explicit LayoutColours(QPlainTextEdit &text) : QSyntaxHighlighter(text.document()), m_palette(text.palette()) { }

private:
    void highlightBlock(const QString &line) override
    {
        static const QRegularExpression markup("<[^<>]*>");
        for (const QRegularExpressionMatch &found : markup.globalMatch(line))
            setFormat(int(found.capturedStart()), int(found.capturedLength()), QColor(Qt::darkGray));
        for (const QRegularExpressionMatch &found : layoutMarks().globalMatch(line)) {
            QTextCharFormat format;
            format.setForeground(m_palette.link());
            format.setFontWeight(found.hasCaptured("command") ? QFont::Bold : QFont::Normal);
            setFormat(int(found.capturedStart()), int(found.capturedLength()), format);
        }
    }

    QPalette m_palette;
};

QCheckBox *checkBox(const QString &text, bool on)
{
    auto *box = new QCheckBox(text);
    box->setChecked(on);
    return box;
}

} // namespace

LayoutEditor::LayoutEditor(TMKL &document, QString file, Layout layout, QWidget *parent)
    : QDialog(parent), m_document(document), m_file(std::move(file)), m_before(std::move(layout)), m_page(m_before.page)
{
    setWindowTitle("Makieta " + m_file + " - " + document.name);
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    addHelpKey(*this, "makiety");
    auto *column = new QVBoxLayout(this);
    column->addLayout(makeSettings());
    column->addWidget(makeText(), 1);
    column->addLayout(makeButtons());
    const QFontMetrics font = fontMetrics();
    resize(QSize(font.averageCharWidth() * 175, font.height() * 42).boundedTo(screen()->availableSize()));
    m_description->text().isEmpty() ? m_description->setFocus() : m_text->setFocus();
}

QLayout *LayoutEditor::makeSettings()
{
    auto *label = new QLabel("&Opis:");
    m_description = new QLineEdit(m_before.description);
    m_description->setMaxLength(60);
    label->setBuddy(m_description);
    connect(m_description, &QLineEdit::returnPressed, this, [this] { m_text->setFocus(); });

    auto *row = new QHBoxLayout;
    row->addWidget(label);
    row->addWidget(m_description, 1);
    row->addWidget(m_inPrintMenu = checkBox("W &menu wydruku", m_before.inPrintMenu));
    row->addWidget(m_header = checkBox("&Nagłówek", m_before.header));
    row->addWidget(m_footer = checkBox("Stop&ka", m_before.footer));
    row->addWidget(commandButton("&Ustawienia strony...", [this] { setUpPage(); }));
    m_header->setToolTip("Nazwa firmy i numer strony u góry każdej strony");
    m_footer->setEnabled(m_document.isOwn());
    return row;
}

QWidget *LayoutEditor::makeText()
{
    m_text = new QPlainTextEdit(m_before.text);
    QFont fixed("Monospace", font().pointSize());
    fixed.setStyleHint(QFont::TypeWriter);
    m_text->setFont(fixed);
    m_text->setTabChangesFocus(true);
    new LayoutColours(*m_text);
    if (m_text->find("<!-- TU NALEŻY ZAKOŃCZYĆ")) { // what is typed at once belongs to the page
        m_text->moveCursor(QTextCursor::StartOfBlock);
        m_text->moveCursor(QTextCursor::PreviousBlock);
    }
    QLabel *label = labelFor("&Treść (HTML):", m_text);
    auto *left = new QWidget;
    auto *column = bareLayout<QVBoxLayout>(left);
    column->addWidget(label);
    column->addWidget(m_text);

    auto *tags = new TagList(m_document);
    tags->onChoose = [this](const QString &begin, const QString &end) { insert(begin, end); };
    auto *sides = new QSplitter;
    sides->setChildrenCollapsible(false);
    sides->addWidget(left);
    sides->addWidget(tags);
    sides->setSizes({6400, 3600}); // shares
    return sides;
}

QLayout *LayoutEditor::makeButtons()
{
    const auto button = [this](const QString &text, const QKeySequence &key, void (LayoutEditor::*click)()) {
        QPushButton *made = commandButton(text, [this, click] { (this->*click)(); });
        made->setToolTip(key.toString());
        connect(new QShortcut(key, this), &QShortcut::activated, made, &QPushButton::click);
        return made;
    };
    auto *row = new QHBoxLayout;
    row->addWidget(button("&Sprawdź", Qt::Key_F9, &LayoutEditor::check));
    row->addWidget(button("&Podgląd", Qt::Key_F2, &LayoutEditor::preview));
    row->addWidget(commandButton("O&brazek...", [this] { insertPicture(); }));
    row->addStretch();
    row->addWidget(button("&Zapisz", Qt::CTRL | Qt::Key_S, &LayoutEditor::save));
    row->addWidget(commandButton("&Anuluj", [this] { reject(); }));
    return row;
}

Layout LayoutEditor::typed() const
{
    QString text = m_text->document()->toRawText(); // the plain text loses the blanks that don't break
    text.replace(QChar::ParagraphSeparator, u'\n').replace(QChar::LineSeparator, u'\n');
    return {m_description->text(), m_page, m_inPrintMenu->isChecked(), m_header->isChecked(),
            m_footer->isChecked(), text};
}

/// A command goes around what is selected, and the user goes on inside it.
void LayoutEditor::insert(const QString &begin, const QString &end)
{
    QTextCursor cursor = m_text->textCursor();
    if (end.isEmpty()) {
        cursor.insertText(begin);
    } else {
        cursor.insertText(begin + u'\n' + cursor.selectedText() + u'\n' + end);
        cursor.movePosition(QTextCursor::PreviousCharacter, QTextCursor::MoveAnchor, int(end.size()) + 1);
    }
    m_text->setTextCursor(cursor);
    m_text->setFocus();
}

void LayoutEditor::insertPicture()
{
    const QString file =
        QFileDialog::getOpenFileName(this, "Obrazek", {}, "Obrazy (*.png *.jpg *.jpeg *.bmp *.gif *.svg)");
    if (!file.isEmpty())
        insert("<img src=\"" + addPicture(file).toHtmlEscaped() + "\">", {});
}

void LayoutEditor::setUpPage()
{
    Printout sample(m_document.number, m_document.standardLayout().page);
    sample.settings = m_page;
    sample.settings.colours.palette = sample.defaults.colours.palette;
    TPageSeeF dialog(sample, this);
    if (dialog.exec() != Accepted)
        return;
    m_page = dialog.settings();
    m_page.colours.palette = m_before.page.colours.palette; // the installation's, no part of a layout
}

QString LayoutEditor::fault()
{
    try {
        m_document.check(typed(), m_file);
        return {};
    } catch (const LayoutError &error) {
        QTextCursor cursor = m_text->textCursor();
        cursor.setPosition(int(error.position));
        cursor.setPosition(int(error.position + error.length), QTextCursor::KeepAnchor);
        m_text->setTextCursor(cursor);
        m_text->setFocus();
        return error.message;
    }
}

void LayoutEditor::check()
{
    if (const QString found = fault(); found.isEmpty())
        InfoMsg("Makieta nie zawiera błędów.");
    else
        ErrorMsg(found, false);
}

void LayoutEditor::preview()
{
    if (const QString found = fault(); !found.isEmpty()) // a page leaves out unknown loops without a word
        return ErrorMsg(found, false);
    ShowPrintout(m_document.Render(typed()));
}

void LayoutEditor::save()
{
    if (const QString found = fault(); !found.isEmpty() && !confirmed(found + "\r\rZapisać makietę mimo to?"))
        return;
    storeLayout(m_document.number, m_file, typed());
    accept();
}

void LayoutEditor::reject()
{
    guarded([this] {
        const Answer answer =
            typed() == m_before ? Answer::No : ConfirmMsg("Zapisać zmiany w makiecie?", Buttons::YesNoCancel);
        if (answer == Answer::Yes)
            save();
        else if (answer == Answer::No)
            QDialog::reject();
    });
}
