// Contractors come as a row for each of their addresses, the main one first.

#include "base/accounts.h"
#include "base/text.h"
#include "contractors/kdm.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/typedrows.h"
#include "data/prefilled.h"
#include "import/freeskrot.h"
#include "import/memberstates.h"
#include "import/sqlserver/refusedrow.h"
#include "import/sqlserver/transfer.h"
#include <QScopedValueRollback>

namespace {

const QString selectContractors =
    "SELECT A.[kh_Id], A.[kh_symbol], A.[kh_rodzaj], A.[kh_Jednorazowy], A.[kh_pracownik],  A.[kh_www], A.[kh_email], "
    "A.[kh_NrAnalitykaD], A.[kh_NrAnalitykaO],  A.[kh_PodVATZArejestrowanywUE], A.[kh_ProcGotowka], A.[kh_ProcKarta], "
    "A.[kh_ProcPrzelew],  A.[kh_IdGrupa],A.[kh_MaxWartKred],    B.[adr_NazwaPelna], B.[adr_Nazwa], B.[adr_Telefon], "
    "B.[adr_faks], B.[adr_Adres],B.[adr_TypAdresu], B.[adr_Kod],B.[adr_Miejscowosc],W.[woj_Nazwa],P.[pa_Nazwa],"
    "B.[adr_Nip], C.[rb_Numer],  C.[rb_Bank], G.[grk_Id], G.[grk_Nazwa],  O.[uz_Id], O.[uz_Nazwisko], O.[uz_Imie], "
    "R.[rt_Procent] FROM kh__Kontrahent A "
    "LEFT JOIN adr__Ewid B ON B.[adr_IdObiektu]=A.[kh_Id] AND (B.[adr_TypAdresu]=1 OR B.[adr_TypAdresu]=2) "
    "LEFT JOIN rb__RachBankowy C ON C.[rb_IdObiektu]=A.[kh_Id] AND (C.[rb_Podstawowy]=1) "
    "LEFT JOIN sl_GrupaKh G ON G.[grk_Id]=A.[kh_IdGrupa] LEFT JOIN pd_Uzytkownik O ON O.[uz_Id]=A.[kh_IdOpiekun] "
    "LEFT JOIN sl_Rabat R ON R.[rt_Id]=A.[kh_IdRabat] LEFT JOIN sl_Wojewodztwo W ON W.[woj_Id]=B.[adr_IdWojewodztwo] "
    "LEFT JOIN sl_Panstwo P ON P.[pa_Id]=B.[adr_IdPanstwo] ORDER BY A.[kh_Id], B.[adr_TypAdresu]";

constexpr int correspondence = 2;

QString addressLine(const VendorRow &source)
{
    return source.text("adr_Adres") + ' ' + source.text("adr_Kod") + ' ' + source.text("adr_Miejscowosc");
}

/// "@I" of the payment form that has the greatest share. Of equal ones cash comes before cards, and they before
/// transfers.
QVariant paymentForm(const VendorRow &source)
{
    const double cash = source.value("kh_ProcGotowka").toDouble(), card = source.value("kh_ProcKarta").toDouble();
    QStringList names = card > cash ? QStringList{"KARTA"} : QStringList{"GOTÓWKA", "GOTOWKA"};
    if (source.value("kh_ProcPrzelew").toDouble() > std::max(card, cash))
        names = {"PRZELEW"};
    for (const QString &name : names)
        if (const QVariant form =
                database().value(R"(SELECT min("@I") FROM bin."FORMA" WHERE upper("Forma")=?1)", {name});
            !form.isNull())
            return form;
    return 0;
}

QVariant groupOf(const QString &name)
{
    QzTable &groups = dataModule<TKDM>().GrKontrT;
    groups.EnsureOpen();
    if (!groups.Locate("Nazwa", {name})) {
        const RefusedRowDropped dropped(groups);
        groups.append();
        groups["Nazwa"] = name;
        PostWithFieldCheck(groups);
    }
    return groups["@I"].value();
}

/// The one that was there before, up to the key `last`: with that tax number, or by that name where one of the two has
/// no number.
int sameContractor(const VendorRow &source, int last)
{
    const QzTable &all = dataModule<TKDM>().KontrT;
    const QString nip = NormalizeNip(source.text("adr_Nip"));
    const QString skrot = source.text("kh_symbol").left(all["Skrot"].size());
    const QString find = "SELECT min(\"@I\") FROM " + all.sqlName() + " WHERE \"@I\"<=?1 AND ";
    const int byNip = DigitsOnly(nip).isEmpty() ? 0 : database().value(find + R"("Nip1"=?2)", {last, nip}).toInt();
    if (byNip > 0)
        return byNip;
    return DigitsOnly(nip).isEmpty()
        ? database().value(find + R"("Skrot"=?2)", {last, skrot}).toInt()
        : database().value(find + R"("Skrot"=?2 AND coalesce("Nip1",'')='')", {last, skrot}).toInt();
}

void fill(QzTable &row, const VendorRow &source)
{
    row["Kraj"].clear();
    if (const int country = memberState(source.text("pa_Nazwa")); country >= 0)
        row["Kraj"] = country;
    if (row["Kraj"].isNull())
        WarningMsg("Nieznany kraj - " + source.text("pa_Nazwa"));
    row["Staly"] = !source.value("kh_Jednorazowy").toBool();
    row["Skrot"] = freeSkrot(source.text("kh_symbol"), [&](const QString &skrot) {
        return hasRows(row.sqlName() + R"( WHERE "Skrot"=?1)", {skrot});
    });
    row["Osoba"].setValue(source.value("kh_pracownik"));
    row["Dane"] = source.text("adr_NazwaPelna") + "\r\n" + addressLine(source);
    row["WWW"].setValue(source.value("kh_www"));
    row["E-mail"].setValue(source.value("kh_email"));
    const int role = source.number("kh_rodzaj"); // 0: both
    row["Odbiorca"] = role == 2 || role == 0;
    row["Dostawca"] = role == 1 || role == 0;
    row["UE"] = source.value("kh_PodVATZArejestrowanywUE").toBool();
    row["LimitKredytu"].setValue(source.value("kh_MaxWartKred"));
    if (!source.isEmpty("grk_Nazwa"))
        row["@IGrupa"].setValue(groupOf(source.text("grk_Nazwa")));
    if (const QVariant discount = source.value("rt_Procent"); discount.toDouble() != 0)
        row["Rabat"].setValue(discount);
    row["Tel1"].setValue(source.value("adr_Telefon"));
    row["Tel4"].setValue(source.value("adr_faks"));
    row["Nip"].setValue(source.value("adr_Nip"));
    row["BankKonto"].setValue(source.value("rb_Numer"));
    if (const int place = int(row["Wojewodztwo"].codedValues.indexOf(source.text("woj_Nazwa"))); place >= 0)
        row["Wojewodztwo"] = place;
    row["@IForma"].setValue(paymentForm(source));
}

} // namespace

void Transfer::takeContractors()
{
    if (!kinds.contractors)
        return;
    TKDM &module = dataModule<TKDM>();
    QzTable &contractors = module.KontrT;
    contractors.EnsureOpen();
    showErrors([] { fillLongDictionary("KOD"); }); // voivodeships follow from it; it lies in another file
    const QList<VendorRow> rows = m_source(selectContractors);
    const FilteredMeanwhile unfiltered(contractors, {});
    const QScopedValueRollback unasked(contractors.BeforePostConfirmation, false);
    const QScopedValueRollback collected(module.onSameNip, TKDM::SameNip::Collect);
    Progress progress(10, int(rows.size()), "Przenoszenie kontrahentów", "Kontrahenci", Progress::NoBreak);
    Transaction together(database(), contractors.databaseName());
    const RefusedRowDropped dropped(contractors);
    const int last = database().value("SELECT max(\"@I\") FROM " + contractors.sqlName()).toInt();
    QHash<int, int> keys; ///< by the other program's number
    int taken = 0;
    for (const VendorRow &row : rows) {
        progress.step(row.text("kh_symbol"));
        const int number = row.number("kh_Id");
        if (!keys.contains(number))
            keys.insert(number, sameContractor(row, last));
        if (keys[number] == 0) {
            contractors.append();
            fill(contractors, row);
            PostWithFieldCheck(contractors);
            keys[number] = contractors["@I"].asInteger();
            ++taken;
        } else if (row.number("adr_TypAdresu") == correspondence
                   && (!row.isEmpty("adr_Nazwa") || !row.isEmpty("adr_Adres"))
                   && contractors.Locate("@I", {keys[number]})) {
            EditWithRetry(contractors);
            contractors["Dane do korespondencji"] = row.text("adr_Nazwa") + "\r\n" + addressLine(row);
            PostWithFieldCheck(contractors);
        }
    }
    together.commit();
    m_warnings = module.sameNipReport();
    count("Liczba przeniesionych kontrahentów: ", taken);
}
