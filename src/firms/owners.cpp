// What holds for the data of an owner while they are entered, changed and deleted.

#include "banks/banks.h"
#include "base/accounts.h"
#include "base/dates.h"
#include "base/formats.h"
#include "base/text.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "firms/dtmowners.h"

namespace {

// --- The three addresses: registered, residence ("Z "), correspondence ("K ")

const QStringList addressColumns{"@IKraj",  "Miejscowość", "Gmina",       "Powiat",       "Województwo",
                                 "Ulica",   "Nr domu_7",   "Nr lokalu_7", "Kod pocztowy", "Poczta",
                                 "Telefon", "Fax",         "E-mail"};

void copyAddress(QzTable &owner, const QString &from, const QString &to)
{
    for (const QString &column : addressColumns)
        if (owner[to + column].value() != owner[from + column].value())
            owner[to + column] = owner[from + column];
}

// Addresses that repeat another one are stored all the same: forms and declarations read them as they stand.

void repeatAsResidence(QzTable &owner)
{
    if (owner["@ZOps"].asInteger() != OwnResidence)
        copyAddress(owner, "", "Z ");
}

void repeatAsMail(QzTable &owner)
{
    if (const int mail = owner["@KOps"].asInteger(); mail != OwnMail)
        copyAddress(owner, mail == MailAsResidence ? "Z " : "", "K ");
}

// --- Who he is

QDate birthDateOf(const QString &pesel)
{
    const QString digits = DigitsOnly(pesel);
    if (!isValidPesel(digits))
        return {};
    constexpr int centuries[]{1900, 2000, 2100, 2200, 1800}; // each adds 20 to the month
    const int month = digits.mid(2, 2).toInt();
    return {centuries[month / 20] + digits.left(2).toInt(), month % 20, digits.mid(4, 2).toInt()};
}

/// 0: woman, 1: man, as in "Plec"; null for what is no PESEL.
QVariant sexOf(const QString &pesel)
{
    const QString digits = DigitsOnly(pesel);
    return isValidPesel(digits) ? digits[9].digitValue() % 2 : QVariant();
}

/// By the first name, as long as nothing better tells it.
int sexByName(const QString &name)
{
    return name.trimmed().endsWith(u'a', Qt::CaseInsensitive) ? 0 : 1;
}

/// Birth date and sex follow the number. Others than wrong numbers told before, or the first name, its user typed.
void followPesel(QzTable &owner, const QStringList &before)
{
    const QString pesel = owner["PESEL"].asString();
    Field &birth = owner["Data urodzenia"], &sex = owner["Plec"];
    const auto was = [&](const auto &told) { return std::ranges::any_of(before, told); };
    if (const QDate told = birthDateOf(pesel); told.isValid()
        && (birth.isNull() || was([&](const QString &one) { return birthDateOf(one) == birth.asDate(); })))
        birth = told;
    if (const QVariant told = sexOf(pesel); !told.isNull()
        && (sex.isNull() || sex.asInteger() == sexByName(owner["Imię"].asString())
            || was([&](const QString &one) { return sexOf(one) == sex.value(); })))
        sex = told.toInt();
}

// --- Social insurance

/// Of the calculation parameters that began last before the date; 0 without any.
Currency standardAccidentRate(QDate date)
{
    return Currency::fromDouble(
        database()
            .value(R"(SELECT "Proc_skladki_W" FROM bin."PARAM" WHERE "Od"<=?1 ORDER BY "Od" DESC)", {date})
            .toDouble());
}

void accidentRateTyped(Field &rate)
{
    if (rate.isNull())
        return;
    if (rate.asCurrency() != standardAccidentRate(WorkingDate()))
        WarningMsg("Wpisano procent składki ubezpieczenia wypadkowego w innej wysokości niż standardowa, tzn. taka, "
                   "jaka znajduje się w oknie Ustawienia-Parametry naliczania.\r\rNależy pamiętać, że wartość ta nie "
                   "będzie aktualizowana automatycznie i trzeba ją w przyszłości zmieniać samodzielnie.");
    else if (userAgrees("Wpisano procent składki ubezpieczenia wypadkowego o standardowej wysokości, tzn. takiej, jaka "
                        "znajduje się w oknie Ustawienia-Parametry naliczania.\rW takim wypadku lepiej pozostawić to "
                        "pole puste. Jeżeli pole pozostanie puste, to procent składki ubezpieczenia wypadkowego do "
                        "obliczeń podatku zostanie pobrany z parametrów naliczania i będzie zawsze aktualizowany. "
                        "Natomiast jeżeli podamy konkretną stawkę w tym polu, to nie będzie ona automatycznie "
                        "aktualizowana w przyszłości.\rRezygnujesz z wpisania stawki?"))
        rate.clear();
}

/// The register of contributions begins with a month.
void registerStartTyped(Field &start)
{
    if (start.isNull())
        return;
    const QDate date = StartOfMonthDate(start.asDate());
    if (start.asDate() != date)
        start = date;
    if (start.dataset().state() == DatasetState::Insert)
        InfoMsg("Dla nowego właściciela wpisywanie daty rozpoczęcia nie jest konieczne - można pozostawić pustą datę.");
    const QDate eve = date.addDays(-1);
    InfoMsg(QString("Uwaga! Pamiętaj o tym, że wszystkie zapłaty składek ZUS dokonane \r\npo dniu %1, w tym również "
                    "składki za %2 %3\r\nnależy wpisać do tabeli \"Składki ZUS\".\r\nW razie wątpliwości zajrzyj do "
                    "instrukcji - rozdział \"Ewidencja składek ZUS\".")
                .arg(formatDate(eve), MonthName(eve.month()), QString::number(eve.year())));
}

// --- The row

void newOwner(QzTable &owner)
{
    for (const char *ofLastPeriod : {"PIT5L", "PIT5K", "PIT28K"}) // a copy has no periods either
        owner[ofLastPeriod] = false;
    if (owner.FillFromBuffer)
        return;
    for (const char *on :
         {"Ubezp. E.", "Ubezp. R.", "Ubezp. C.", "Ubezp. W.", "Ubezp. Z.", "ZusDataZapl", "Kwota_wolna"})
        owner[on] = true;
    for (const char *off : {"Przekr. E-R", "PStInd", "Obnizone_podstawy_ERCW", "EwidencjaSkladekZUS", "CzyZUS53"})
        owner[off] = false;
    owner["Prawo do emer-renty"] = 0;
    owner["Rodzaj"] = 1; // the sole owner
    owner["Ograniczenie_podatku"] = 2; // none
    owner["Ilosc_skladek"] = 1;
    owner["Ilosc_skladek_zdrow"] = 1;
    owner["@ZOps"] = ResidenceAsRegistered;
    owner["@KOps"] = MailAsRegistered;
    owner["@IKraj"].setValue(database().value(R"(SELECT "@I" FROM bin."KRAJ" WHERE "Nazwa"='Polska')"));
}

void checkOwner(QzTable &owner)
{
    for (const char *count : {"Ilosc_skladek", "Ilosc_skladek_zdrow"})
        if (owner[count].asInteger() < 0)
            owner[count] = 0;
    Field &keepsRegister = owner["EwidencjaSkladekZUS"];
    const IncomeKinds income = OwnerIncomeKinds(owner["@I"].asInteger());
    const bool impossible = keepsRegister.asBoolean() && income.byIncome && income.lumpSum;
    if (impossible)
        WarningMsg("Dla właściciela rozliczającego zarówno PIT-28 jak i PIT-5 nie jest możliwe prowadzenie ewidencji "
                   "składek ZUS");
    if (impossible || keepsRegister.isNull())
        keepsRegister = false;
}

/// An owner who is a shareholder anywhere doesn't come so far.
void deleteTaxRecords(int owner)
{
    database().exec(R"(DELETE FROM bin."POZPIT5A" WHERE "@IPit5" IN (SELECT "@I" FROM bin."PIT5" WHERE "@IOwner"=?1))",
                    {owner});
    database().exec(
        R"(DELETE FROM bin."UDZIAL" WHERE "@IPrzych" IN (SELECT "@I" FROM bin."PRZYCH" WHERE "@IOwner"=?1))", {owner});
    const UsesCountedByHand gone(database()); // the owner's own counter goes with him
    for (const char *table : {"PIT5", "POZPIT5", "PIT28", "POZPIT28", "PRZYCH", "ZUSOWNER", "OWNERTYPE"})
        database().exec(QString(R"(DELETE FROM bin."%1" WHERE "@IOwner"=?1)").arg(table), {owner});
}

void calculateName(QzTable &owner)
{
    owner["NazwiskoImie"] = owner["Nazwisko"].asString() + ' ' + owner["Imię"].asString();
}

/// By the period that holds on the date; before all of them by the first, after them by the last.
bool paysSimplifiedAdvances(int owner, QDate date)
{
    return database()
               .value(R"(SELECT "KwotaUpr" FROM bin."PITTYPE" WHERE "@IOwner"=?1
                         ORDER BY "Od">?2, CASE WHEN "Od"<=?2 THEN "Od" END DESC, "Od")",
                      {owner, date})
               .toDouble()
        > 0;
}

} // namespace

IncomeKinds OwnerIncomeKinds(int owner)
{
    IncomeKinds kinds;
    for (const auto &[byLumpSum] : rowsOf<bool>(
             R"(SELECT f."Ksiegowosc" IN (1,3) FROM bin."PRZYCH" p JOIN bin."FIRM" f ON f."@I"=p."@IFirma"
                WHERE p."@IOwner"=?1 AND f."Ksiegowosc" BETWEEN 0 AND 4)",
             {owner}))
        (byLumpSum ? kinds.lumpSum : kinds.byIncome) = true;
    return kinds;
}

TdtmOwners::TdtmOwners() : DataModule("dtmOwners")
{
    bindOwners();
    bindOwnerFields();
    bindTaxPeriods();
    bindShareholders();
    bindShares();
}

void TdtmOwners::bindOwners()
{
    QzTable &owner = DM().OwnerT;
    for (QzTable *table : {&owner, &tblOwner})
        table->setIndexFieldNames("Nazwisko;Imię");
    tblOwner.setReadOnly(true);
    tblOwner.on.calcFields += [this] { calculateName(tblOwner); };

    owner.on.beforeOpen += [] {
        for (QzTable *chosenFrom : {&DM().tblKraj, &DM().BankT, &DM().UrzSkarbT})
            chosenFrom->EnsureOpen();
    };
    owner.on.calcFields += [&owner] {
        calculateName(owner);
        owner["Lk"] = NrbCheckDigits(owner["Konto"].asString(), AccountText::Whole);
        owner["Uproszczony"] = paysSimplifiedAdvances(owner["@I"].asInteger(), WorkingDate());
    };
    owner.on.newRecord += [&owner] { newOwner(owner); };
    owner.on.beforePost += [&owner] { checkOwner(owner); };
    owner.inside.beforeDelete += [&owner] { deleteTaxRecords(owner["@I"].asInteger()); };
    owner.on.afterPost += owner.on.afterDelete += [this] {
        for (QzTable *showsNames : {&tblOwner, &tblUdzialowcy})
            showsNames->showWritten();
    };
}

void TdtmOwners::bindOwnerFields()
{
    QzTable &owner = DM().OwnerT;
    for (const char *country : {"Kraj", "Z Kraj", "K Kraj"})
        owner[country].lookupDataset = &DM().tblKraj;
    owner["Urząd Skarbowy"].lookupDataset = &DM().UrzSkarbT;
    owner["Bank"].lookupDataset = &DM().BankT;

    owner["@ZOps"].onChange += [&owner](Field &) { repeatAsResidence(owner); };
    owner["@KOps"].onChange += [&owner](Field &) { repeatAsMail(owner); };
    for (const QString &column : addressColumns) {
        owner[column].onChange += [&owner](Field &) {
            repeatAsResidence(owner);
            repeatAsMail(owner);
        };
        owner["Z " + column].onChange += [&owner](Field &) { repeatAsMail(owner); };
    }

    owner["Imię"].onChange += [&owner](Field &name) {
        if (owner["Plec"].isNull() && !name.isNull())
            owner["Plec"] = sexByName(name.asString());
    };
    owner["PESEL"].onChange += [&owner, lastValid = QString()](const Field &pesel) mutable {
        followPesel(owner, {pesel.oldValue().toString(), lastValid});
        if (isValidPesel(DigitsOnly(pesel.asString())))
            lastValid = pesel.asString();
    };
    owner["Rodzaj"].onChange += [&owner](Field &role) { owner["RapInd"] = role.asInteger() == 0 ? 0 : 1; };
    const auto unlessSilent = [&owner](void (*talk)(Field &)) {
        return [&owner, talk](Field &typed) { owner.Silent() ? void() : talk(typed); };
    };
    owner["Skl_wypadk_proc"].onChange += unlessSilent(accidentRateTyped);
    owner["DataStartZus"].onChange += unlessSilent(registerStartTyped);
    bindAccountToBank(owner);
}
