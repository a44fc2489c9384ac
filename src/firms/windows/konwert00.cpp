/*
 * Runs the conversion of the dictionaries between their local and global libraries and shows its
 * steps. The constructor asks the engine for each direction and makeLines lists the steps to come.
 * The first button starts RunConversion, during which the engine calls showWork through
 * onProgress, and showEnd then settles the lines and turns the same button into the one that opens
 * the report. The whole run happens inside one click, so the window is painted by hand.
 */
#include "firms/windows/konwert00.h"

#include "core/desktop.h"
#include "core/messages.h"
#include "core/progress.h"
#include "core/soleuse.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include <QApplication>
#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

using Stage = TKonwertKontr::Stage;

static void setBold(QLabel &label, bool bold)
{
    QFont font = label.font();
    font.setBold(bold);
    label.setFont(font);
}

void TfrmKonwert00::Execute(const Libraries &wanted)
{
    TfrmKonwert00(wanted).exec();
}

TfrmKonwert00::TfrmKonwert00(const Libraries &wanted)
    : QDialog(QApplication::activeWindow(), Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint),
      m_engine(wanted), m_progress(new QProgressBar),
      btnViewReport(commandButton("&Start", [this] { btnViewReportClick(); })),
      btnOk(commandButton("&Anuluj", [this] { accept(); }))
{
    setObjectName("frmKonwert00");
    static const QStringList ways{"", "(globalne -> lokalne)", "(lokalne -> globalne)"};
    // The direction serves as an index, so the texts must keep the order of its values. The title
    // speaks for KONTRAH alone; the other dictionaries have their own directions.
    setWindowTitle("Konwersja bibliotek " + ways[m_engine.direction(*findDictionary("KONTRAH"))]);
    addHelpKey(*this, "biblioteki");
    m_engine.onProgress = [this](Stage stage, const Dictionary &kind) { showWork(stage, kind.table); };

    auto *buttons = new QHBoxLayout;
    buttons->addWidget(m_progress, 1);
    buttons->addStretch();
    for (QPushButton *button : {btnViewReport, btnOk}) {
        button->setAutoDefault(true);
        buttons->addWidget(button);
    }
    auto *layout = new QVBoxLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    // Fills m_lines, whose size sets the range of the progress bar below.
    layout->addLayout(makeLines());
    layout->addSpacing(fontMetrics().height() / 2);
    layout->addLayout(buttons);
    m_progress->setRange(0, int(m_lines.size()));
    m_progress->setTextVisible(false);
    m_progress->hide();
    btnViewReport->setFocus();
}

/// For each dictionary that moves its preparation, then its conversion.
QLayout *TfrmKonwert00::makeLines()
{
    static const std::tuple<QString, QString, QString> names[]{
        {"KONTRAH", "kontrahentów", "kontrahentów"},   {"ZDARZEN", "zdarzeń", "zdarzeń"},
        {"GRKONTR", "grup kth.", "grup kontrahentów"}, {"KONTRADR", "adresów kth.", "adresów kontrahentów"},
        {"KNTRKTKS", "kontraktów", "kontraktów"},
    };
    auto *grid = new QGridLayout;
    grid->setColumnMinimumWidth(0, fontMetrics().averageCharWidth() * 55); // for the title, and for bold letters
    const auto add = [&](Stage stage, const QString &table, const QString &text) {
        const Line line{stage, table, new QLabel(text), new QCheckBox};
        line.done->setEnabled(false);
        // The size before the append is the row number, so the label and its box share a row,
        // starting at 0. Appending the line earlier would shift them.
        grid->addWidget(line.label, int(m_lines.size()), 0);
        grid->addWidget(line.done, int(m_lines.size()), 1);
        m_lines << line;
    };
    for (const auto &[table, prepared, converted] : names) {
        const auto direction = m_engine.direction(*findDictionary(table));
        if (direction == TKonwertKontr::Unchanged)
            continue;
        // KONTRAH has a preparation only on its way to global: two lines then, one in the other
        // direction. The other dictionaries get two lines whenever they move.
        if (table != "KONTRAH" || direction == TKonwertKontr::ToGlobal)
            add(Stage::Preparing, table, "Przygotowanie konwersji " + prepared);
        add(Stage::Converting, table, "Konwersja " + converted);
    }
    return grid;
}

void TfrmKonwert00::btnViewReportClick()
{
    if (m_hasRun) {
        OpenInNotepad(TKonwertKontr::logFile());
        return;
    }
    RunConversion();
    // With no differences there is nothing to report, and the window closes by itself. Otherwise
    // it stays open so that the report can be read.
    if (m_engine.differences() == 0)
        accept();
    else
        InfoMsg("Konwersja została wykonana. Liczba pozycji, których dane różniły się w bibliotece lokalnej i "
                "globalnej: "
                + QString::number(m_engine.differences()) + ". Szczegóły zawiera raport.");
}

void TfrmKonwert00::RunConversion()
{
    // Held until the method returns, so it covers the question as well as the conversion.
    const SoleUse alone;
    // The question is asked only when KONTRAH goes to global; otherwise update is false without
    // asking.
    const bool update = m_engine.direction(*findDictionary("KONTRAH")) == TKonwertKontr::ToGlobal
        && confirmed("Czy aktualizować dane kontrahentów globalnych zgodnie z kontrahentami lokalnymi?");
    // Set before the conversion, so that after a failed one too the button opens the log and does
    // not start again.
    m_hasRun = true;
    btnViewReport->hide();
    btnOk->hide();
    m_progress->show();
    m_progress->setValue(0);
    // No events are handled while Convert runs, so the hidden buttons and the shown bar have to be
    // laid out and painted now.
    layout()->activate();
    repaint();
    try {
        // Ends with the try block, before showEnd runs, whether the conversion succeeds or throws.
        const Progress waitingCursor(1, 0, windowTitle(), {});
        m_engine.Convert(update);
    } catch (...) {
        showEnd(false);
        throw;
    }
    showEnd(true);
}

/// Only paints: nothing else may act inside the conversion's transactions.
void TfrmKonwert00::showWork(Stage stage, const QString &table)
{
    for (const Line &line : m_lines) {
        // Bold type marks the running step. A call finds the bold line, ticks it, moves the bar by
        // one and makes the new line bold: the first call leaves the bar at 0, the second sets it
        // to 1. Calling twice for one step would count it twice, and the last step is ticked only
        // by showEnd.
        if (line.label->font().bold()) {
            line.done->setChecked(true);
            m_progress->setValue(m_progress->value() + 1);
        }
        setBold(*line.label, line.stage == stage && line.table == table);
    }
    repaint();
}

void TfrmKonwert00::showEnd(bool converted)
{
    for (const Line &line : m_lines) {
        setBold(*line.label, false);
        // After a failure the ticks set on the way are taken back as well.
        line.done->setChecked(converted); // all or nothing
    }
    m_progress->hide();
    btnViewReport->setText("&Raport");
    // Without a log the button is shown but cannot be pressed.
    btnViewReport->setEnabled(m_engine.hasLog());
    btnOk->setText("&Zamknij");
    btnViewReport->show();
    btnOk->show();
    (m_engine.differences() > 0 ? btnViewReport : btnOk)->setFocus();
}
