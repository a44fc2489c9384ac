/*
 * Lets the user set the heading and layout of a printed list, and turns the heading into HTML.
 * askListPrint() works on its own copy of the settings: it fills the controls from it, reads them
 * back after OK and returns it, and header() builds the HTML from the result. Only the title is
 * remembered in the settings, and only when a key is given.
 */
#include "ui/dialogs/listtitle.h"

#include "base/formats.h"
#include "core/session.h"
#include "core/settings.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/paneldialog.h"
#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

/// The lines of the title; PgDn in it is OK.
class TitleMemo : public QPlainTextEdit {
public:
    explicit TitleMemo(const QStringList &lines) : QPlainTextEdit(lines.join(u'\n'))
    {
        QTextOption centred = document()->defaultTextOption();
        centred.setAlignment(Qt::AlignHCenter);
        document()->setDefaultTextOption(centred);
        // Tab goes on to the next control instead of being typed into the title.
        setTabChangesFocus(true);
        setFixedHeight(fontMetrics().lineSpacing() * 5 + 12);
        setMinimumWidth(fontMetrics().averageCharWidth() * 60);
    }
    // Must be set before the first key arrives, as calling an empty std::function throws;
    // askListPrint() does it before Execute().
    std::function<void()> onPageDown;

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() == Qt::Key_PageDown)
            onPageDown();
        else if (event->key() == Qt::Key_Escape)
            event->ignore(); // closes the dialog
        else
            QPlainTextEdit::keyPressEvent(event);
    }
};

} // namespace

QString ListPrint::header() const
{
    // Opens a SPAN and a B that each user of it has to close; %1 is the size, 10 points for the
    // date and 12 for the title.
    const QString style = R"(<SPAN style="font-family: Arial;font-size:%1pt"><B>)";
    QString html;
    if (withDate)
        html = "<P ALIGN=RIGHT>" + style.arg(10) + formatDate(WorkingDate()) + "</B></SPAN></P>\n";
    html += "<CENTER>" + style.arg(12);
    // Escaped, so that "A < B" is printed as typed and not read as a tag. An empty line leaves
    // just its BR, a blank line on paper.
    for (const QString &line : title)
        html += '\n' + line.toHtmlEscaped() + "<BR>";
    return html + "\n</B></SPAN></CENTER>";
}

std::optional<ListPrint> askListPrint(ListPrint print, const QString &key, QWidget *parent)
{
    const QString section = "PBegin Title";
    // An empty stored title counts as none, and the given one stays.
    if (!key.isEmpty())
        if (const QString last = IniReadMultiline(section, key, 1, {}); !last.isEmpty())
            print.title = last.split("\r\n");

    QWidget panel;
    auto *layout = new QVBoxLayout(&panel);
    auto *label = new QLabel("&Nagłówek wydruku");
    auto *title = new TitleMemo(print.title);
    label->setBuddy(title);
    auto *frames = new QCheckBox("&Ramki");
    auto *date = new QCheckBox("Bieżąca data");
    auto *orientation = new RadioBox("Orientacja papieru", {"p&ionowa", "po&zioma"}, Qt::Horizontal);
    for (QWidget *part : std::initializer_list<QWidget *>{label, title, frames, orientation, date})
        layout->addWidget(part);
    frames->setChecked(print.frames);
    date->setChecked(print.withDate);
    // The numbers follow the order of the captions above: 0 upright, 1 sideways. Reading back
    // below relies on the same order.
    orientation->choose(print.portrait ? 0 : 1);

    PanelDialog dialog("WYDRUK LISTY", panel, parent);
    dialog.okButton->setText("&OK");
    dialog.okButton->setToolTip("Zatwierdź wprowadzone zmiany");
    dialog.cancelButton->setText("&Anuluj");
    dialog.cancelButton->setToolTip("Anuluj wprowadzone zmiany");
    // Clicks the button rather than closing the dialog, so PgDn takes the same way as OK.
    title->onPageDown = [&dialog] { dialog.okButton->click(); };
    if (dialog.Execute() != PanelDialog::Ok)
        return {};
    // An emptied memo gives a list of one empty line. It is stored as an empty text, so the next
    // call shows the caller's title again.
    print.title = title->toPlainText().split(u'\n');
    if (!key.isEmpty())
        IniWriteMultiline(section, key, 1, print.title.join("\r\n"));
    print.frames = frames->isChecked();
    print.withDate = date->isChecked();
    print.portrait = orientation->chosen() == 0;
    return print;
}
