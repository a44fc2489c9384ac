#include "ledger/windows/walutypoz.h"

#include "currencies/currencies.h"
#include "ledger/dtmksiega.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/controls/lookupcombo.h"

TfrmWalutyPoz::TfrmWalutyPoz(int currency, QWidget *parent) : TLPRForm(parent), m_rates("WALPOZ")
{
    setObjectName("frmWalutyPoz");
    setWindowTitle("KURSY " + dataModule<TdtmWaluty>().CodeOf(currency));
    setWindowIcon(themeIcon("view-currency-list"));
    Table = &m_rates;
    m_rates.setOutTableName("KURSY WALUT");
    m_rates.on.newRecord += [this, currency] { m_rates["@I_WALUTY"] = currency; };
    dataModule<TdtmWaluty>().keepRateRules(m_rates);
    m_rates.WindowFilter = QString("[@I_WALUTY]=%1").arg(currency);
    HelpTopic = "1411";
    IniSection = "WalutyPoz";
    IniKind = 2;
    NeedsFirm = false;
    DefaultIndexName = "IWaluta_Data";
    DefaultSearchField = "DATA";
    GridColumn rate("KURS", 90, "Kurs" + perUnit(dataModule<TdtmWaluty>().unitOf(currency)));
    rate.ownTitle = true;
    LGrid->setColumns({{"DATA", 90}, rate, {"Tabela", 140}});
    addFields({{"&Data", "DATA"}, {"&Kurs", "KURS"}, {"&Tabela", "Tabela"}});
    setLabel(*entryFields().control("KURS"), '&' + rate.title);
}

int afterRates(int chosen, int current)
{
    if (TdtmKsiega &ledger = dataModule<TdtmKsiega>(); chosen == current && ledger.tblKsiega.isEditing())
        ledger.rates.followDates();
    return chosen;
}

QString perUnit(int unit)
{
    return unit > 1 ? " / " + QString::number(unit) : QString();
}

QWidget *rateFields(FieldControls &fields, DataSource &entry, const EntryField &rate, const char *day)
{
    QWidget *typed = fields.block({rate});
    auto &edit = static_cast<QzDBEdit &>(*fields.control(rate.field));
    edit.setFixedWidth(edit.fontMetrics().horizontalAdvance("1000,0000") + 12);
    QObject::connect(&edit, &QLineEdit::textEdited, &edit, [&entry] {
        guarded([&entry] {
            if (Dataset &row = entry.rows(); row.isEditing() && row["NBP"].asBoolean())
                row["NBP"] = false;
        });
    });
    auto *days = static_cast<QzDBLookupComboBox *>(fields.make({"", day, rate.hint}));
    days->setMinimumContentsLength(7);
    days->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    days->ListFields = QStringList{"DATA", "KURS", "Tabela"};
    days->OnDropDown = [days, &entry] {
        days->ListFilter = QString("[@I_WALUTY]=%1").arg(entry.rows()["@IWaluta"].asInteger());
    };
    days->OnKartotekaClick = [&entry](int key, int current) {
        return afterRates(TfrmWalutyPoz(entry.rows()["@IWaluta"].asInteger()).Choose(key, current), current);
    };
    return beside(typed, days);
}
