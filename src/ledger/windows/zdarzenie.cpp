#include "ledger/windows/zdarzenie.h"

#include "contractors/windows/kontrakt.h"
#include "data/dm.h"
#include "data/vatmodes.h"
#include "ledger/dtmksiega.h"
#include "ui/controls/choicebox.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/lookupcombo.h"
#include "ui/windows/offerrows.h"
#include "ui/windows/statuspanels.h"
#include <QFormLayout>
#include <QGroupBox>
#include <QKeyEvent>

static Choices vatRates() ///< in the order of the lists
{
    Choices choices;
    for (const VatRate rate : {VatRate::Np, VatRate::Zw, VatRate::R0, VatRate::R3, VatRate::R4, VatRate::R5,
                               VatRate::R6, VatRate::R7, VatRate::R8, VatRate::R22, VatRate::R23})
        choices.append({int(rate), vatRateTexts[std::size_t(rate)]});
    return choices;
}

TfrmZdarzenie::TfrmZdarzenie(QWidget *parent)
    : TLPRForm(parent), m_ledger(dataModule<TdtmKsiega>()), m_fixed(new QCheckBox("Stałe")),
      m_others(new QCheckBox("Niestałe")), m_defaults(new QGroupBox("Podstawienia"))
{
    setObjectName("frmZdarzenie");
    HelpTopic = "602";
    Table = &m_ledger.tblZdarzenie;
    IniSection = "Zdarzenie";
    DefaultIndexName = DefaultSearchField = "Zdarzenie";
    LGrid->setColumns({{"Zdarzenie", 330}, {"Stale", 50}});
    addFields({{"O&pis", "Zdarzenie"}, {"&Stałe", "Stale", "Podstawienia poniżej dotyczą wpisów z tym zdarzeniem"}});

    auto *contract = new QzDBLookupComboBox(Source, "Kontrakt");
    contract->setObjectName("Kontrakt");
    offerRows<TfrmKontrakt>(*contract);
    const auto choice = [this](const char *field, std::function<Choices()> choices) {
        auto *box = new ChoiceBox(Source, field, std::move(choices));
        box->setObjectName(field);
        box->MayClear = true;
        return box;
    };
    auto *rows = new QFormLayout(m_defaults);
    auto *column = choice("@IKolumna", [this] { return columnsOfBooks(booksOfFirm()); });
    column->setToolTip("Nr kolumny w księdze, w której jest księgowane to zdarzenie gospodarcze");
    rows->addRow("&Kolumna", column);
    rows->addRow("&Vat%", choice("Vat%", vatRates));
    rows->addRow("Ko&ntrakt", contract);
    rows->addRow("&Termin (dni)", new QzDBEdit(Source, "Termin"));
    rows->addRow("Ki&edy VAT", choice("Kiedy vat", groupedVatModes));
    addControl({}, m_defaults);

    addProperty("Pokaż", beside(m_fixed, m_others));
    showKinds(true, true);
}

void TfrmZdarzenie::FormShow()
{
    TLPRForm::FormShow();
    if (!DM().IsFullAccounting())
        setWindowTitle(QString("ZDARZENIA GOSPODARCZE (%1)").arg(Table->Bin() ? "globalne" : "lokalne"));
    const bool vat = DM().CurrentFirmValue("EnableVat").toBool();
    for (const char *field : {"Vat%", "Kiedy vat"})
        showWithLabel(*m_defaults->findChild<QWidget *>(field), vat);
    const bool firmsOwn =
        DM().CurrentFirmValue("KontrGlobal").toBool() && !DM().CurrentFirmValue("KontraktGlobal").toBool();
    setControlReadOnly(*m_defaults->findChild<QWidget *>("Kontrakt"), firmsOwn);
}

void TfrmZdarzenie::followRow()
{
    TLPRForm::followRow();
    m_defaults->setVisible(Table->active() && !Table->isEmpty() && (*Table)["Stale"].asBoolean());
}

// --- Fixed ones, others or all

void TfrmZdarzenie::showKinds(bool fixed, bool others)
{
    m_fixed->setChecked(fixed);
    m_others->setChecked(others);
}

void TfrmZdarzenie::ReadFormStatus()
{
    TLPRForm::ReadFormStatus();
    showKinds(true, true);
}

void TfrmZdarzenie::AfterCallStatus()
{
    if (!m_fixed->isChecked() && !m_others->isChecked())
        showKinds(true, true);
    const bool all = m_fixed->isChecked() && m_others->isChecked();
    Table->PropertiesFilter = all ? "" : m_fixed->isChecked() ? "[Stale]=True" : "[Stale]=False";
}

void TfrmZdarzenie::SetStatusBar()
{
    TLPRForm::SetStatusBar();
    const bool all = m_fixed->isChecked() && m_others->isChecked();
    StatusBar->setText(5, all ? "" : m_fixed->isChecked() ? " STAŁE" : " NIESTAŁE");
}

bool TfrmZdarzenie::LGridKeyDown(QKeyEvent &key)
{
    if (key.key() != Qt::Key_F4 || !isOnly(key, Qt::ShiftModifier))
        return TLPRForm::LGridKeyDown(key);
    const bool onlyFixed = m_fixed->isChecked() && !m_others->isChecked();
    showKinds(true, onlyFixed);
    ApplyFilters();
    return true;
}

bool TfrmZdarzenie::KeepPostedEntryVisible()
{
    const QCheckBox &wanted = (*Table)["Stale"].asBoolean() ? *m_fixed : *m_others;
    if (wanted.isChecked())
        return false;
    showKinds(true, true);
    return true;
}
