#include "transfers/windows/przelewy.h"

#include "base/accounts.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/program.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "firms/windows/firmcard.h"
#include "transfers/printconfig.h"
#include "transfers/windows/printsettings.h"
#include "transfers/windows/transferentry.h"
#include "ui/controls/navigator.h"
#include <QBoxLayout>
#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>

static constexpr const char *kindNames[]{"ZWYKŁY", "PODATKI", "ZUS"};

TKPrzelewF::TKPrzelewF(QWidget *parent) : TLPRForm(parent), m_transfers(dataModule<TPrzDM>())
{
    setObjectName("PrzelewF");
    HelpTopic = "1202";
    Table = &m_transfers.NPrzelewT;
    IniSection = "Przelew";
    DocumentWindowCode = "PRZ";
    PeriodMode = Period::Working;
    DateField = "Data";
    DefaultIndexName = "Data";
    DefaultSearchField = "Nazwa odbiorcy 1";
    ListWidth = 900;
    LGrid->setColumns({{"Data", 85},
                       {"WP", 35},
                       {"Nazwa odbiorcy 1", 260},
                       {"Kwota", 100},
                       {"Tytułem 1", 260},
                       {"Wyeksportowany", 50, "Eksp."}});

    auto *day = new QWidget;
    auto *layout = new QHBoxLayout(day);
    layout->setContentsMargins({});
    auto *label = new QLabel("data");
    label->setBuddy(entryFields().make({"", "Data"}));
    m_exported = entryFields().make(
        {"Wy&eksportowany", "Wyeksportowany", "Ten przelew został wyeksportowany do systemu bankowego"});
    for (QWidget *part : {static_cast<QWidget *>(label), entryFields().control("Data"), m_exported})
        layout->addWidget(part);
    layout->addStretch();
    m_entry = new TransferEntry(Source, m_transfers);
    auto *rows = new QVBoxLayout;
    rows->addWidget(day);
    rows->addWidget(m_entry, 1);
    setEntryLayout(rows);
    connect(m_entry, &TransferEntry::pageChanged, this, [this] { growToPage(); });

    m_export = addButton(
        {.icon = "document-export", .hint = "Eksport do systemów bankowych", .click = [this] { dropExportMenu(); }});
    makeProperties();
}

// --- Properties

void TKPrzelewF::makeProperties()
{
    m_searchLib = new QCheckBox("&Wyszukiwać w bibliotece");
    m_searchLib->setToolTip("Czy program ma ustawiać się w bibliotece kontrahentów (lub treści) na takim samym "
                            "kontrahencie (tytule) jak wpisany na przelewie");
    addProperty("", m_searchLib);
    m_printSettings =
        printSettingsButtons([this](TransferKind kind) { editPrintSettings(kind, "Przelew", true, this); });
    addProperty("", m_printSettings);
}

void TKPrzelewF::ReadFormStatus()
{
    TLPRForm::ReadFormStatus();
    m_searchLib->setChecked(IniReadBool(IniSection, u"SearchLib", 1, true));
}

void TKPrzelewF::WriteFormStatus()
{
    TLPRForm::WriteFormStatus();
    IniWriteBool(IniSection, u"SearchLib", 1, m_searchLib->isChecked());
}

void TKPrzelewF::BeforeCallStatus()
{
    TLPRForm::BeforeCallStatus();
    m_printSettings->setVisible(usersChangeTransferPrint());
}

void TKPrzelewF::AfterCallStatus()
{
    TLPRForm::AfterCallStatus();
    m_entry->SearchLib = m_searchLib->isChecked();
}

void TKPrzelewF::readPrintSettings()
{
    followRow();
}

// --- New transfers

void TKPrzelewF::CopyRecord()
{
    TLPRForm::CopyRecord();
    m_transfers.copyTransfer();
}

bool TKPrzelewF::prepareNew()
{
    if (Table->FillFromBuffer)
        return !m_transfers.isCopyFromOtherFirm() || offerFirmCard();
    return chooseKind() && offerFirmCard();
}

bool TKPrzelewF::chooseKind()
{
    QMenu menu;
    for (const char *text : {"&1. Zwykły", "&2. Podatki", "&3. ZUS"})
        menu.addAction(text);
    const QAction *chosen = menu.exec(Navigator->mapToGlobal(QPoint(2, Navigator->height() - 2)));
    if (!chosen)
        return false;
    m_transfers.newKind = TransferKind(menu.actions().indexOf(chosen));
    return true;
}

/// What every transfer needs of the firm. False when the user went to its card in place of the new transfer.
bool TKPrzelewF::offerFirmCard()
{
    const TransferPayer payer = currentPayer();
    const int firm = session().firm().number;
    QString missing;
    if (!hasRows(R"(bin."BANKACC" WHERE "@IFirma"=?1)", {firm}))
        missing += "\r\n-nieokreślony rachunek bankowy";
    if (!hasRows(R"(bin."BANKACC" WHERE "@IFirma"=?1 AND "Domyślny"=1)", {firm}))
        missing += "\r\n-nieokreślony rachunek domyślny";
    else if (payer.account.isEmpty())
        missing += "\r\n-nieokreślony numer konta w domyślnym rachunku firmy";
    if (payer.name1.isEmpty() || payer.name1 == "Pełna nazwa i adres")
        missing += "\r\n-nieokreślona nazwa i adres firmy";
    if (missing.isEmpty()
        || !userAgrees("Nie określiłeś danych własnej firmy niezbędnych do wystawienia przelewu:" + missing
                       + "\r\n\r\nChcesz teraz wprowadzić te dane?"))
        return true;
    editCurrentFirm();
    return false;
}

// --- The entry

void TKPrzelewF::FormShow()
{
    TLPRForm::FormShow();
    followRow();
}

void TKPrzelewF::tableMessage(QzTable &table, TableMessage message)
{
    TLPRForm::tableMessage(table, message);
    if (&table != Table)
        return;
    if (message == TableMessage::NewRecord)
        followRow();
    else if (message == TableMessage::BeforePost)
        m_storedDay = table["Data"].asDate();
    else if (message == TableMessage::AfterPost)
        if (const QString where = whereTransfersAre(m_storedDay); !where.isEmpty())
            InfoMsg("Zapisano przelew." + where);
}

void TKPrzelewF::followRow()
{
    TLPRForm::followRow();
    if (!Table->active())
        return;
    const QzTable &row = *Table;
    if (row["WP"].asString() == "W")
        m_entry->setAmountInWords(printConfigOf(currentRow(row)).amountInWords);
    m_entry->follow();
    FirstEntryControl = m_entry->firstControl();
    m_exported->setVisible(row["Wyeksportowany"].asBoolean() && row["WP"].asString() == "P");
    m_export->setEnabled(hasRight("NA_EI") && !row.isEmpty());
    UpdateEntryTitle();
}

/// Alt+W and Alt+P choose the form of the transfer wherever the keyboard is on its page.
bool TKPrzelewF::FormKeyDown(QKeyEvent &key)
{
    const bool isForm = key.key() == Qt::Key_W || key.key() == Qt::Key_P;
    if (!isForm || !isOnly(key, Qt::AltModifier) || MainPage->currentWidget() == Lista || Table->isEmpty())
        return TLPRForm::FormKeyDown(key);
    if (const char *form = key.key() == Qt::Key_W ? "W" : "P"; (*Table)["WP"].asString() != form) {
        if (!Table->isEditing())
            EditWithRetry(*Table);
        (*Table)["WP"] = form;
    }
    return true;
}

QString TKPrzelewF::kindOfEntry() const
{
    return kindNames[qBound(0, (*Table)["Rodzaj"].asInteger(), 2)];
}

void TKPrzelewF::MySetFocus()
{
    m_entry->readFirm();
    m_entry->follow(); // whose page has the control to begin with
    FirstEntryControl = m_entry->firstControl();
    TLPRForm::MySetFocus();
}

/// Red: an account number whose check digits are wrong, or none at all.
void TKPrzelewF::drawCell(CellPaint &cell) const
{
    TLPRForm::drawCell(cell);
    const QzTable &row = *Table;
    const auto isWrong = [&](const char *digits, const QString &account) {
        const QString typed = row[digits].asString();
        return !typed.isEmpty() && typed != NrbCheckDigits(account, AccountText::WithoutCheckDigits);
    };
    if (!cell.selected
        && ((!row["Zus"].asBoolean() && row["Nr banku"].asString().isEmpty())
            || isWrong("Lk", row["Nr banku"].asString() + row["Nr rachunku odbiorcy"].asString())
            || (row["WP"].asString() == "P" && isWrong("ZLk", row["Nr rachunku zleceniodawcy"].asString())))) {
        cell.background = Qt::red;
        cell.color = Qt::white;
    }
}
