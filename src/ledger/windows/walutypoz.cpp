#include "ledger/windows/walutypoz.h"

#include "data/currencies.h"
#include "ui/controls/icons.h"
#include "ui/controls/lookupcombo.h"

TfrmWalutyPoz::TfrmWalutyPoz(int currency, QWidget *parent) : TLPRForm(parent), m_currency(currency), m_rates("WALPOZ")
{
    setObjectName("frmWalutyPoz");
    setWindowTitle("KURSY " + dataModule<TdtmWaluty>().CodeOf(currency));
    setWindowIcon(themeIcon("view-currency-list"));
    Table = &m_rates;
    m_rates.SetOutTableName("KURSY WALUT");
    m_rates.WindowFilter = QString("[@I_WALUTY]=%1").arg(currency);
    IniSection = "WalutyPoz";
    IniKind = 2;
    NeedsFirm = false;
    DefaultIndexName = "IWaluta_Data";
    DefaultSearchField = "DATA";
    LGrid->setColumns({{"DATA", 90}, {"KURS", 90}, {"Tabela", 140}});
    AddFields({{"&Data:", "DATA"}, {"&Kurs:", "KURS"}, {"&Tabela:", "Tabela"}});
}

/// A rate typed here belongs to the currency that is asked for.
void TfrmWalutyPoz::tableMessage(QzTable &table, TableMessage message)
{
    TLPRForm::tableMessage(table, message);
    if (&table == Table && message == TableMessage::NewRecord)
        (*Table)["@I_WALUTY"] = m_currency;
}

void offerRates(QWidget &combo, DataSource &entry)
{
    static_cast<QzDBLookupComboBox &>(combo).OnKartotekaClick = [&entry](int key, int current) {
        return TfrmWalutyPoz((*entry.dataset())["@IWaluta"].asInteger()).Choose(key, current);
    };
}
