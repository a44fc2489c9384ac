#include "base/formats.h"
#include "base/text.h"
#include "core/messages.h"
#include "import/windows/konwerter_p.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/guarded.h"
#include <QApplication>
#include <QBoxLayout>
#include <QElapsedTimer>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTableWidget>

TKonwert3F::TKonwert3F(Konwerter &owner)
    : KonwerterPage(owner), m_search(commandButton("&Wyszukaj", [this] { SearchBtnClick(); })),
      m_break(commandButton("&Przerwij", [this] { m_broken = true; })), m_status(new QLineEdit),
      m_choose(new QLabel("Wybierz folder, z którego chcesz przenieść dane:")), m_grid(new QTableWidget(0, 2))
{
    setControlReadOnly(*m_status, true, palette().window().color());
    m_status->setObjectName("SearchStatus");
    m_grid->setHorizontalHeaderLabels({"Folder", "Data"});
    m_grid->horizontalHeader()->setSectionResizeMode(0, QHeaderView::Stretch);
    m_grid->horizontalHeader()->setHighlightSections(false);
    m_grid->verticalHeader()->hide();
    m_grid->verticalHeader()->setDefaultSectionSize(fontMetrics().lineSpacing() * 3 / 2);
    m_grid->setEditTriggers({});
    m_grid->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_grid->setSelectionMode(QAbstractItemView::SingleSelection);
    m_grid->setTabKeyNavigation(false);
    m_grid->setWordWrap(false);
    m_grid->setTextElideMode(Qt::ElideMiddle); // folders differ at their ends
    connect(m_grid, &QTableWidget::currentCellChanged, this, [this] {
        if (!m_searching)
            m_status->setText(chosen());
    });
    connect(m_grid, &QTableWidget::doubleClicked, this, [this] { wizard.nextButton->setFocus(); });

    auto *text = new QLabel("Konwerter sam wyszuka foldery, w których znajdują się dane nadające się do konwersji");
    text->setWordWrap(true);
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(m_search);
    buttons->addWidget(m_break);
    buttons->addStretch();
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(text);
    layout->addLayout(buttons);
    layout->addWidget(m_status);
    layout->addWidget(m_choose);
    layout->addWidget(m_grid, 1);
    layout->addStretch();
}

void TKonwert3F::beginAt(const QString &folder)
{
    m_start = folder;
    m_grid->setRowCount(0);
    m_found.clear();
    m_status->setText(folder);
}

QString TKonwert3F::chosen() const
{
    return m_found.value(m_grid->currentRow()).folder;
}

void TKonwert3F::showState()
{
    const bool choosing = !m_searching && !m_found.isEmpty();
    m_choose->setVisible(choosing);
    m_grid->setVisible(choosing);
    m_search->setEnabled(!m_searching);
    m_break->setEnabled(m_searching);
    wizard.enableButtons(!m_searching);
    wizard.nextButton->setEnabled(choosing);
}

void TKonwert3F::enter()
{
    showState();
    (m_found.isEmpty() ? m_search : wizard.nextButton)->setFocus();
}

void TKonwert3F::next()
{
    wizard.convertFrom(chosen());
}

/// A search stops first.
bool TKonwert3F::mayClose()
{
    m_broken = true;
    return !m_searching;
}

void TKonwert3F::addRow(const Installation &found)
{
    const auto earlier = [&](const Installation &other) { return other.changed <= found.changed; };
    const int row = int(std::ranges::find_if(m_found, earlier) - m_found.begin());
    m_found.insert(row, found);
    m_grid->insertRow(row);
    m_grid->setItem(row, 0, new QTableWidgetItem(found.folder));
    m_grid->setItem(row, 1, new QTableWidgetItem(formatDate(found.changed.date())));
}

bool TKonwert3F::Szukaj()
{
    constexpr int often = 30; // milliseconds
    QElapsedTimer sinceShown;
    sinceShown.start();
    const auto entering = [&](const QString &folder) {
        if (sinceShown.hasExpired(often)) {
            m_status->setText(ShortenMiddle(folder, 35));
            QApplication::processEvents();
            sinceShown.start();
        }
        return !m_broken;
    };
    m_searching = true;
    m_broken = false;
    showState();
    m_break->setFocus();
    QApplication::setOverrideCursor(Qt::BusyCursor);
    const auto ended = qScopeGuard([this] {
        QApplication::restoreOverrideCursor();
        m_searching = false;
        showState();
    });
    const ConverterParameters &given = wizard.parameters;
    const auto found = [this](const Installation &one) { addRow(one); };
    return InstallationSearch{given.program, given.version, given.databaseFolder, found, entering}.run(m_start);
}

void TKonwert3F::SearchBtnClick()
{
    beginAt(m_start);
    m_status->setText("Trwa wyszukiwanie danych . . .");
    const bool whole = Szukaj();
    if (m_found.isEmpty()) {
        m_status->setText(whole ? "Nie znaleziono danych źródłowych" : "Wyszukiwanie przerwane");
        wizard.backButton->setFocus();
    } else {
        m_grid->setCurrentCell(0, 0);
        m_status->setText(chosen());
        wizard.nextButton->setFocus();
    }
    if (!whole)
        ErrorMsg("Wyszukiwanie przerwane");
    else if (m_found.isEmpty())
        ErrorMsg("Na wybranym dysku nie znaleziono danych źródłowych.\r\nZmień dysk i spróbuj jeszcze raz");
}
