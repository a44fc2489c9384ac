#include "import/fieldrules.h"

#include "base/accounts.h"
#include "base/clock.h"
#include "base/polish.h"
#include "core/exceptions.h"
#include "entries/columns.h"
#include <QRegularExpression>

namespace {

struct NewField {
    const char *table, *field;
    QVariant value;
};

/// What a field that only the newer structure has begins with. Others stay empty, or get a value when they need one.
const QList<NewField> &newFields()
{
    static const int thisYear = std::max(2006, Clock::today().year());
    static const QList<NewField> fields{
        {"BANKACC", "@Wydruk", "0"},
        {"BANKACC", "@CommonPrintOps", true},
        {"BANKACC", "Aktywny", true},
        {"BANKACC", "PozwolNaLuki", false},
        {"BANKACC", "Uklad", "#/RR"},
        {"BANKACC", "Pierwszy", 1},
        {"BANKACC", "WRoku", thisYear},
        {"BANKACC", "WMiesiacu", 1},
        {"BANKACC", "KontoMoznaZmieniac", false},
        {"DOCTYPE", "KontoMoznaZmieniac", false},
        {"FIRM", "@ExportDok", 0},
        {"FIRM", "@ImportDok", 0},
        {"FIRM", "@USFullName", false},
        {"FIRM", "@STAutoNrEwid", true},
        {"FIRM", "@WypAutoNrEwid", true},
        {"FIRM", "@STNrInGrupa", false},
        {"FIRM", "@WypNrInGrupa", false},
        {"FIRM", "@STWypSkipGaps", false},
        {"FIRM", "@Ksiegowosc", 0},
        {"FIRM", "KontrGlobal", false},
        {"FIRM", "ZdarzGlobal", false},
        {"FIRM", "KontraktGlobal", false},
        {"FIRM", "Oddzielna amortyzacja", true},
        {"FIRM", "SrPMPK", false},
        {"FIRM", "SrMPK", false},
        {"FIRM", "WzorceWlaczone", true},
        {"FIRM", "PominWeekendy", true},
        {"FIRM", "KasaWlaczona", true},
        {"FIRM", "KasaGodziny", false},
        {"FIRM", "WindykacjaWlaczona", true},
        {"FIRM", "MagazynWlaczony", true},
        {"FIRM", "OdpisWMiesiacuLikwidacji", true},
        {"FIRM", "MinOdsetki", 10.0},
        {"FIRM", "Zaliczki", false},
        {"FIRM", "Algorytm", 0},
        {"FIRM", "PrecyzjaIle", 0},
        {"FIRM", "IndeksyAsortymentowe", false},
        {"FIRM", "Marza", 0},
        {"FIRM", "MagazynMM", true},
        {"FIRM", "PrzelewyWlaczone", true},
        {"FIRM", "NrSeryjne", false},
        {"FIRM", "NrSeryjneNazwa", "Nr seryjny"},
        {"FIRM", "NrSeryjneSzerokosc", 80},
        {"FIRM", "Kontrakty", false},
        {"FIRM", "SprzedazWlaczona", true},
        {"FIRM", "RozrachunkiWlaczone", true},
        {"FIRM", "RestrykcjeWlaczone", true},
        {"FIRM", "NaleznosciWlaczone", true},
        {"FIRM", "Transakcje zagraniczne", false},
        {"FIRM", "Waluty", false},
        {"FIRM", "Taxi", false},
        {"FIRM", "CenyWalutowe", false},
        {"FIRM", "CenyDedykowane", false},
        {"FIRM", "KursCen", false},
        {"FIRM", "EFaktury", false},
        {"FIRM", "LpMonthly", false},
        {"FIRM", "UEMiesieczny", false},
        {"FIRM", "AutoVatDebt", true},
        {"KP", "DivideIntoUsers", false},
        {"KSIEGA", "ImpTow", false},
        {"KSIEGA", "Sprzedaz_okresowa", false},
        {"KSIEGA", "Paragon_fiskalny", false},
        {"KSIEGA", "@IDowod", 0},
        {"KSIEGA", "Kurs", 1.0},
        {"KSIEGA", "KursV", 1.0},
        {"KSIEGA", "KorektaVat", false},
        {"KSIEGA", "NBP", true},
        {"KSIEGA", "SprzedazST", false},
        {"KSIEGA", "ImpUsl28b", false},
        {"KSIEGA", "WewExpUsl", false},
        {"KSIEGA", "VatInPLN", true},
        {"KSIEGPOZ", "R", 0},
        {"OWNERS", "Ilosc_skladek", 1},
        {"OWNERS", "Obnizone_podstawy_ERCW", false},
        {"RIGHTS", "NA_KorvanOnline", true},
        {"RIGHTS", "KS_Windyk", true},
        {"RIGHTS", "KO_Rozrach", true},
        {"RIGHTS", "KO_Windyk", true},
        {"RIGHTS", "GO_Kas", true},
        {"RIGHTS", "GO_Windyk", true},
        {"RIGHTS", "GO_Plan", true},
        {"RIGHTS", "Otwieranie", true},
        {"RIGHTS", "Zamykanie", true},
        {"RIGHTS", "OnlyUserDocs", true},
        {"ST", "Komplet", 0},
        {"VAT7", "@Wpisane", "?"}, // nobody noted what was typed
        {"VAT12", "@Wpisane", "?"},
    };
    return fields;
}

bool isCalled(const Field &field, const QString &name)
{
    return samePolishText(field.name(), name);
}

QVariant valueOf(const Table &old, const QString &field)
{
    const Field *found = old.findField(field);
    return found ? found->value() : QVariant();
}

/// Kinds 1 to 4 are sales, 5 to 8 and 14 purchases.
int sideOfEntry(int kind)
{
    return kind >= 1 && kind <= 4 ? 0 : (kind >= 5 && kind <= 8) || kind == 14 ? 1 : 2;
}

/// The field itself, or the one that it took over from: numbers of houses and flats were widened twice.
const Field *sourceOf(const Table &old, const QString &name)
{
    const Field *found = old.findField(name);
    if (const QString plain = name.chopped(2); !found && name.contains("Nr ") && name.endsWith("_7"))
        found = old.findField(plain + "_5") ? old.findField(plain + "_5") : old.findField(plain);
    return found;
}

void copyAddress(Table &row, const Table &old, const QString &group)
{
    for (const auto &field : row.fields())
        if (field->kind() == Field::Kind::Data && field->name().startsWith(group))
            if (const Field *plain = sourceOf(old, field->name().mid(group.size())))
                field->setValue(plain->value());
}

/// Countries were names: "Z Kraj" has become "Z @IKraj". Null for other columns, and where there is none.
QVariant countryKey(Table &row, const Table &old, const QString &column)
{
    if (!column.endsWith("@IKraj") && column != "@IBKraj")
        return {};
    QString name = column == "@IBKraj" ? "B Kraj" : QString(column).remove("@I");
    if (!old.findField(name) && name != "B Kraj")
        name = "Kraj"; // owners had one address
    Database &draft = row.database();
    return valueOf(old, name).toString().isEmpty() || !draft.tableExists(draft.installationFolder(), "KRAJ")
        ? QVariant()
        : draft.value(R"(SELECT "@I" FROM bin."KRAJ" WHERE "Nazwa"=?1)", {valueOf(old, name)});
}

/// Amounts had no side: what the firm pays stood below zero.
bool isPaidByFirm(const Table &old)
{
    return !old.findField("Rodzaj") && valueOf(old, "ToPay").value<Currency>() < 0;
}

/// An internal document had one amount and one column. Now these are a position of it.
QString splitOffPosition(const Table &row, const Table &old)
{
    const int column = valueOf(old, "@IKolumna").toInt() & 0x7F;
    const UsesCountedByHand later(row.database());
    row.database().exec(
        QString(R"(INSERT INTO %1."DWPOZ"("@IDW","Kwota","@IKolumna") VALUES(?1,?2,?3))")
            .arg(row.database().schema(row.databaseName())),
        {valueOf(old, "@I"), QVariant::fromValue(valueOf(old, "Kwota").value<Currency>().rounded()), column});
    return LedgerColumnName(column, valueOf(old, "Data").toDate());
}

/// The rule of one field of one table; answers whether there is one.
bool fillByRule(const QString &table, Table &row, const Table &old, Field &field)
{
    const auto is = [&](const QString &ofTable, const char *name) { return table == ofTable && isCalled(field, name); };
    if (is("KSIEGA", "Typ"))
        field = sideOfEntry(valueOf(old, "Rodzaj").toInt() & 0xFF);
    else if (const QVariant country = countryKey(row, old, field.name()); !country.isNull())
        field.setValue(country);
    else if (is("FIRM", "Vat7"))
        field = valueOf(old, "EnableVat").toBool();
    else if (is("KONTRAH", "NIP1"))
        field = NormalizeNip(valueOf(old, "Nip").toString());
    else if (is("KONTRAH", "BankKonto1"))
        field = valueOf(old, "BankKonto").toString().remove(QRegularExpression("\\D"));
    else if (is("PLATNOSC", "@Paid"))
        field = isPaidByFirm(old) ? -valueOf(old, "Paid").value<Currency>() : valueOf(old, "Paid").value<Currency>();
    else if (is("PLATNOSC", "@Data") || is("PLATNOSC", "@KP") || is("PLATNOSC", "@@IForma"))
        field.setValue(valueOf(old, field.name().mid(1)));
    else if (is("PLATNOSC", "Rodzaj"))
        field = int(isPaidByFirm(old));
    else if (is("OWNERS", "@ZOPS")) {
        field = 0;
        copyAddress(row, old, "Z ");
    } else if (is("OWNERS", "@KOPS")) {
        field = 2;
        copyAddress(row, old, "K ");
    } else if (is("OWNERS", "Ilosc_skladek_zdrow"))
        field.setValue(row["Ilosc_skladek"].value());
    else if (is("DOWWEW", "Kolumna"))
        field = splitOffPosition(row, old);
    else
        return false;
    return true;
}

/// Answers whether the field begins with anything.
bool fillAsNew(const QString &table, Field &field)
{
    const auto known = std::ranges::find_if(
        newFields(), [&](const NewField &one) { return table == one.table && isCalled(field, one.field); });
    if (known == newFields().end())
        return false;
    field.setValue(known->value);
    return true;
}

bool fill(Table &row, const Table &old, Field &field)
{
    const QString table = tableNameOf(row.tableName());
    if (fillByRule(table, row, old, field))
        return true;
    if (const Field *before = sourceOf(old, field.name())) {
        field.setValue(before->value());
        return true;
    }
    return fillAsNew(table, field);
}

/// An internal document had one column, and costs are below zero in some of them.
void convertDocumentAmount(const Table &old, Field &field, const Field &oldField)
{
    const Field *column = old.findField("@IKolumna");
    if (!column) {
        field = oldField;
        return;
    }
    const int number = column->asInteger() & 0x7F;
    const bool isCost = (number >= 9 && number <= 18) || number == 20 || number == 23;
    const Currency amount = oldField.asCurrency().rounded(2);
    field = isCost ? -amount : amount;
}

void convert(Table &row, const Table &old, Field &field, const Field &oldField)
{
    const QString table = tableNameOf(row.tableName());
    const auto is = [&](const QString &ofTable, const char *name) { return table == ofTable && isCalled(field, name); };
    if (is("BANKACC", "Domyślny") && field.type() == FieldType::Boolean && oldField.type() == FieldType::Text) {
        field = oldField.asString() == "X";
        return;
    }
    if ((is("PLATNOSC", "ToPay") || is("PLATNOSC", "Paid")) && isPaidByFirm(old) && !oldField.isNull()) {
        field = -oldField.asCurrency();
        return;
    }
    if (is("DOWWEW", "Kwota"))
        return convertDocumentAmount(old, field, oldField);
    if (oldField.isNull()) {
        for (const char *name : {"Uklad", "Pierwszy", "WRoku", "WMiesiacu"})
            if (is("BANKACC", name) && fillAsNew(table, field))
                return;
        if (is("FIRM", "ZPChr")) {
            field = false;
            return;
        }
    }
    try {
        field = oldField;
    } catch (const Error &error) {
        if (is(table, "@F6DataCzas") || is(table, "@F7DataCzas"))
            return;
        throw Error(reasonOf(error) + "\rPlik " + table + ", rekord @I=" + valueOf(old, "@I").toString()
                    + ", pole: " + oldField.name());
    }
}

} // namespace

FieldRules oldFieldRules()
{
    return {convert, fill, {}};
}
