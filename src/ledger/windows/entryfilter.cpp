#include "ledger/windows/entryfilter.h"

#include "base/polish.h"
#include "contractors/windows/kontrah.h"
#include "core/opendatabase.h"
#include "core/settings.h"
#include "ledger/dtmksiega.h"
#include "ledger/windows/zdarzenie.h"
#include "ui/controls/choicebox.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/lookupcombo.h"
#include "ui/windows/registry.h"
#include "ui/windows/tlform.h"

namespace {

const Choices cashAnswers{{0, "Tak"}, {1, "Częściowo"}, {2, "Nie"}}, onTimeAnswers{{0, "Tak"}, {1, "Nie"}};

/// One property: how an entry must be, how the status line calls it, and the name of its setting.
struct Property {
    const char *field; ///< of the filter's row
    QString (*condition)(const Field &wanted);
    bool (*admits)(const Field &wanted, const Dataset &entry);
    QString (*shown)(const Field &wanted);
};

QString equals(const Field &wanted)
{
    return '[' + wanted.name() + "]=" + wanted.asString();
}
bool isSame(const Field &wanted, const Dataset &entry)
{
    return entry[wanted.name()].asInteger() == wanted.asInteger();
}
QString upper(const char *label, const QString &text)
{
    return ' ' + QString(label) + ": " + PolishUpperCase(text);
}

const Property properties[]{
    {"Rodzaj", equals, isSame,
     [](const Field &wanted) { return upper("Rodzaj", entryKindName(EntryKind(wanted.asInteger()))); }},
    {"@IKontrah", equals, isSame,
     [](const Field &wanted) { return upper("Kontrahent", wanted.dataset()["Kontrahent"].asString()); }},
    {"@IZdarzenie1", equals, isSame,
     [](const Field &wanted) { return upper("Zdarzenie1", wanted.dataset()["Zdarzenie1"].asString()); }},
    {"@Zdarzenie2", [](const Field &) { return QString(); }, // a text: see `description`
     [](const Field &wanted, const Dataset &entry) {
         return PolishUpperCase(entry["Zdarzenie2"].asString()).startsWith(PolishUpperCase(wanted.asString()));
     },
     [](const Field &wanted) { return upper("Zdarzenie2", wanted.asString()); }},
    {"KasaBank",
     [](const Field &wanted) {
         return QString("[KasaBank]=") + std::array{"'X'", "'x'", "NULL"}[std::size_t(wanted.asInteger())];
     },
     [](const Field &wanted, const Dataset &entry) {
         return entry["KasaBank"].asString() == std::array{"X", "x", ""}[std::size_t(wanted.asInteger())];
     },
     [](const Field &wanted) {
         return " Zaksięgowane w kasie/banku: " + PolishUpperCase(cashAnswers[wanted.asInteger()].name);
     }},
    {"Terminowy", [](const Field &wanted) { return QString("[Terminowy]=%1").arg(1 - wanted.asInteger()); },
     [](const Field &wanted, const Dataset &entry) { return entry["Terminowy"].asInteger() == 1 - wanted.asInteger(); },
     [](const Field &wanted) { return " Terminowy: " + PolishUpperCase(onTimeAnswers[wanted.asInteger()].name); }},
    {"@InnaDataVat", [](const Field &) { return QString("[@InnaDataVat]=True"); },
     [](const Field &, const Dataset &entry) { return entry["@InnaDataVat"].asBoolean(); },
     [](const Field &) { return QString(" INNA DATA VAT"); }},
};

} // namespace

EntryFilter::EntryFilter(bool withVat)
    : m_row(database(),
            {{"Rodzaj", FieldType::Smallint},
             {"@IKontrah", FieldType::Integer},
             {"@IZdarzenie1", FieldType::Integer},
             {"@Zdarzenie2", FieldType::Text, 100},
             {"KasaBank", FieldType::Smallint},
             {"Terminowy", FieldType::Smallint},
             {"@InnaDataVat", FieldType::Boolean}}),
      m_withVat(withVat)
{
    m_row.addField({"Kontrahent", FieldType::Text, 30}, Field::Kind::Lookup).lookup = {
        .from = "KONTRAH", .key = "@IKontrah", .fromKey = "@I", .result = "Skrot"};
    m_row.addField({"Zdarzenie1", FieldType::Text, 80}, Field::Kind::Lookup).lookup = {
        .from = "ZDARZEN", .key = "@IZdarzenie1", .fromKey = "@I", .result = "Zdarzenie"};
    m_row.open();
    m_row.append();
    m_row.post();
    m_source.setDataset(&m_row);
}

EntryFilter::~EntryFilter()
{
    m_source.setDataset(nullptr);
}

void EntryFilter::addTo(TLForm &window)
{
    const auto choice = [this](const char *field, auto choices) {
        auto *box = new ChoiceBox(m_source, field, choices);
        box->MayClear = true;
        return box;
    };
    auto *contractor = new QzDBLookupComboBox(m_source, "Kontrahent");
    contractor->ListOrder = "Skrót nazwy";
    contractor->OnKartotekaClick = chooseContractor;
    auto *event = new QzDBLookupComboBox(m_source, "Zdarzenie1");
    event->ListOrder = "Zdarzenie";
    event->OnKartotekaClick = pickIn<TfrmZdarzenie>;
    window.addProperty("Rodzaj wpisu", choice("Rodzaj", [] { return dataModule<TdtmKsiega>().current.kinds(); }));
    window.addProperty("Kontrahent", contractor);
    window.addProperty("Opis zdarzenia", event);
    window.addProperty("Opis zaczyna się od", new QzDBEdit(m_source, "@Zdarzenie2"));
    window.addProperty("Kasa/Bank", m_cash = choice("KasaBank", [] { return cashAnswers; }));
    window.addProperty("Terminowy", choice("Terminowy", [] { return onTimeAnswers; }));
    if (m_withVat)
        window.addProperty({}, new DBCheckBox(m_source, "@InnaDataVat", "Inna data vat"));
}

// --- What the user asks for

static int keyOf(const char *table, const char *field, const QString &name)
{
    return database()
        .value(R"(SELECT "@I" FROM )" + sqlNameOf(table) + " WHERE " + quotedName(field) + "=?1", {name})
        .toInt();
}

void EntryFilter::read(const QString &section)
{
    const auto text = [&](const char *key) { return IniReadString(section, QString(key), 1, {}); };
    const auto number = [](int value, bool isSet) { return isSet ? QVariant(value) : QVariant(); };
    const bool known = userIni(1).isOpen();
    const int cash = known && mayOpen("actKasaBank") ? IniReadInteger(section, u"KasaBank", 1, -1) : -1;
    const int onTime = known ? IniReadInteger(section, u"Terminowy", 1, -1) : -1;
    const Choices kinds = dataModule<TdtmKsiega>().current.kinds();
    const auto kind = std::ranges::find(kinds, text("URodzaj"), &Choice::name);
    const int contractor = keyOf("KONTRAH", "Skrot", text("UKontrahent"));
    const int event = keyOf("ZDARZEN", "Zdarzenie", text("UZdarzenie1"));
    giveUp();
    m_row.edit();
    m_row["Rodzaj"].setValue(kind == kinds.end() ? QVariant() : kind->code);
    m_row["@IKontrah"].setValue(number(contractor, contractor > 0));
    m_row["@IZdarzenie1"].setValue(number(event, event > 0));
    m_row["@Zdarzenie2"] = text("UZdarzenie2");
    m_row["KasaBank"].setValue(number(cash, cash >= 0 && cash < cashAnswers.size()));
    m_row["Terminowy"].setValue(number(onTime, onTime >= 0 && onTime < onTimeAnswers.size()));
    m_row["@InnaDataVat"].setValue(m_withVat && IniReadBool(section, u"UInnaDataVat", 1, false) ? true : QVariant());
    m_row.post();
}

void EntryFilter::write(const QString &section)
{
    m_row.finishEdit();
    const auto number = [this](const char *field) { return isUsed(field) ? m_row[field].asInteger() : -1; };
    IniWriteString(section, u"URodzaj", 1,
                   isUsed("Rodzaj") ? entryKindName(EntryKind(m_row["Rodzaj"].asInteger())) : QString());
    IniWriteString(section, u"UKontrahent", 1, m_row["Kontrahent"].asString());
    IniWriteString(section, u"UZdarzenie1", 1, m_row["Zdarzenie1"].asString());
    IniWriteString(section, u"UZdarzenie2", 1, m_row["@Zdarzenie2"].asString());
    IniWriteInteger(section, u"KasaBank", 1, number("KasaBank"));
    IniWriteInteger(section, u"Terminowy", 1, number("Terminowy"));
    if (m_withVat)
        IniWriteBool(section, u"UInnaDataVat", 1, m_row["@InnaDataVat"].asBoolean());
}

void EntryFilter::offer()
{
    showWithLabel(*m_cash, mayOpen("actKasaBank"));
}

void EntryFilter::giveUp()
{
    m_row.cancel();
}

// --- What it means

QString EntryFilter::text()
{
    m_row.finishEdit();
    if (!m_row["@InnaDataVat"].asBoolean() && isUsed("@InnaDataVat")) { // an empty box asks for nothing
        m_row.edit();
        m_row["@InnaDataVat"].clear();
        m_row.post();
    }
    QStringList parts;
    for (const Property &property : properties)
        if (const QString part = isUsed(property.field) ? property.condition(m_row[property.field]) : "";
            !part.isEmpty())
            parts << '(' + part + ')';
    return parts.join("AND");
}

QString EntryFilter::description() const
{
    return m_row["@Zdarzenie2"].asString();
}

QStringList EntryFilter::shown() const
{
    QStringList texts;
    for (const Property &property : properties)
        texts << (isUsed(property.field) ? property.shown(m_row[property.field]) : QString());
    return texts;
}

bool EntryFilter::liftFor(const Dataset &entry)
{
    QStringList hiding;
    for (const Property &property : properties)
        if (isUsed(property.field) && !property.admits(m_row[property.field], entry))
            hiding << property.field;
    if (hiding.isEmpty())
        return false;
    m_row.edit();
    for (const QString &field : hiding)
        m_row[field].clear();
    m_row.post();
    return true;
}
