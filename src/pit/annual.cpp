#include "pit/annual.h"

#include "base/dates.h"
#include "base/inistore.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "data/taxpayer.h"
#include <algorithm>

namespace {

constexpr double asReckoned = -5;

IniStore &pitIni()
{
    static IniStore store;
    if (const IniStore current = sharedIni("pit.ini"); store.path() != current.path())
        store = current;
    return store;
}

/// What the owner states of a year, by the row that settles it.
class Stated {
public:
    Stated(const Row &row, const QString &form)
        : m_section("Rok" + row["@IOwner"].asString() + '_' + form + '_' + dateToDMY(row["@Data"].asDate()))
    {
    }
    Currency read(QStringView key, Currency reckoned) const
    {
        const double stated = pitIni().read().readFloat(m_section, key, asReckoned);
        return stated == asReckoned ? reckoned : Currency::fromDouble(stated);
    }
    void write(QStringView key, Currency stated, Currency reckoned) const
    {
        pitIni().write(m_section, key, stated == reckoned ? asReckoned : stated.toDouble());
    }
    bool withoutDecember() const { return pitIni().read().readInteger(m_section, u"BezGrudnia") == 1; }
    void countDecember() const { pitIni().write(m_section, u"BezGrudnia", 0); }

private:
    QString m_section;
};

std::vector<PitbPeriod> pitbPeriods(const TaxYear &year, int source, int untilMonth)
{
    std::vector<PitbPeriod> periods;
    for (const TaxItem &item : year.items())
        if (item.source == source && item.month <= untilMonth) {
            const Currency income = item.firms[0] - item.firms[1];
            periods.push_back({item.firms[0], item.firms[1], positive(income), positive(-income), item.share});
        }
    return periods;
}

} // namespace

QString Pit5FormName(const Row &pit5)
{
    return QString(pit5["@PIT5L"].asBoolean() ? "PIT-5L" : "PIT-5") + (pit5["@Pit5K"].asBoolean() ? "K" : "");
}

QString Pit28FormName(const Row &pit28)
{
    return pit28["@PIT28K"].asBoolean() ? "PIT-28K" : "PIT-28";
}

Currency SumOfAdvances(const TaxYear &year, const Row &december, Currency last)
{
    const auto &rows = year.rows();
    const auto before = std::find_if(rows.rbegin(), rows.rend(), [&](const Row &row) {
        return row["Miesiac"].asInteger() < december["Miesiac"].asInteger();
    });
    if (before == rows.rend())
        return december["Rok"].asInteger() < firstYearWithDecember ? Currency() : last;
    return (*before)["Z_suma"].asCurrency()
        + (december["Rok"].asInteger() < firstYearWithDecember ? (*before)["Z_miesiac"].asCurrency() : last);
}

Advances statedAdvances(const TaxYear &year, const Row &december)
{
    const Stated stated(december, Pit5FormName(december));
    const Currency reckoned = december["Z_miesiac"].asCurrency();
    Advances advances;
    if (december["Rok"].asInteger() >= firstYearWithDecember)
        advances.last = stated.read(u"OstatniaZaliczka", stated.withoutDecember() ? Currency() : reckoned);
    const Currency sum = SumOfAdvances(year, december, reckoned);
    advances.due = stated.read(u"NaleznaZaliczka", sum);
    advances.paid = stated.read(u"SumaZaliczek", sum);
    return advances;
}

void keepStatedAdvances(const TaxYear &year, const Row &december, const Advances &advances)
{
    const Stated stated(december, Pit5FormName(december));
    const Currency reckoned = december["Z_miesiac"].asCurrency();
    const Currency sum = SumOfAdvances(year, december, reckoned);
    stated.write(u"SumaZaliczek", advances.paid, sum);
    stated.write(u"NaleznaZaliczka", advances.due, sum);
    if (december["Rok"].asInteger() >= firstYearWithDecember) {
        stated.countDecember();
        stated.write(u"OstatniaZaliczka", advances.last, reckoned);
    }
}

Currency statedPayments(const Row &pit28)
{
    return Stated(pit28, Pit28FormName(pit28)).read(u"SumaZaliczek", pit28["T_wplata_poprz"].asCurrency());
}

void keepStatedPayments(const Row &pit28, Currency paid)
{
    Stated(pit28, Pit28FormName(pit28)).write(u"SumaZaliczek", paid, pit28["T_wplata_poprz"].asCurrency());
}

int pitbCount(const std::vector<IncomeSource> &sources, int year)
{
    int businesses = 0, partnerships = 0;
    for (const IncomeSource &source : sources)
        if (source.isActiveIn(year) && belongsTo(TaxKind::Pit5L, source, true))
            ++(source.partnership ? partnerships : businesses);
    return pitbAttachments(businesses, partnerships);
}

static Row firmRow(int firm)
{
    return storedRows("FIRM", R"("@I"=?1)", {firm}).value(0);
}

/// A firm as the attachments name it: `PitbFirm` or `Pit28Firm`.
template <class Firm> static Firm namedFirm(const Row &firm)
{
    Firm named;
    named.name = firm["NazwaPelnaPIT"].asString();
    named.nip = firm["NIP"].asString();
    named.regon = firm["Regon"].asString();
    named.kind = firm["RodzajDzialalnosci"].asString();
    named.place = firm["MiejsceDzialalnosci"].asString();
    return named;
}

/// The others who have a share in the year. The form has room for five.
static std::vector<Pit28Partner> partnersOf(int firm, int owner, int year)
{
    std::vector<Pit28Partner> partners;
    for (const auto &[lastName, firstName] : rowsOf<QString, QString>(
             R"(SELECT "Nazwisko","Imię" FROM bin."OWNERS" WHERE "@I"<>?2 AND "@I" IN
                (SELECT p."@IOwner" FROM bin."PRZYCH" p JOIN bin."UDZIAL" u ON u."@IPrzych"=p."@I"
                 WHERE p."@IFirma"=?1 AND u."Od"<=?4 AND (u."Do" IS NULL OR u."Do">=?3))
                ORDER BY "Nazwisko","Imię" LIMIT 5)",
             {firm, owner, QDate(year, 1, 1), QDate(year, 12, 31)}))
        partners.push_back({lastName, firstName});
    return partners;
}

static Pit28Sources lumpSumSources(const TaxYear &year, int owner, int untilMonth)
{
    Pit28Sources sources;
    for (const IncomeSource &source : year.sources()) {
        if (!source.isActiveIn(year.year()) || !belongsTo(TaxKind::Pit28, source, false))
            continue;
        Pit28Firm firm = namedFirm<Pit28Firm>(firmRow(source.firm));
        bool isListed = false; // a year without revenue is declared, too
        for (const TaxItem &item : year.items()) {
            if (item.source != source.id || item.month > untilMonth)
                continue;
            Pit28Period period{.share = item.share};
            for (std::size_t rate = 0; rate < 6; ++rate) {
                period.recorded[rate] = item.firms[rate];
                period.article17[rate] = item.firms[rate + 6];
                period.ownRecorded[rate] = item.owners[rate];
                period.ownArticle17[rate] = item.owners[rate + 6];
            }
            isListed = true;
            firm.periods.push_back(period);
        }
        if (source.books == Books::RentalAtLumpSum) {
            sources.rental |= isListed;
        } else if (source.partnership) {
            firm.partners = partnersOf(source.firm, owner, year.year());
            sources.partnerships.push_back(firm);
        } else if (isListed) {
            firm.periods.clear();
            sources.businesses.push_back(firm);
        }
    }
    return sources;
}

static std::array<std::optional<Pit36lMonth>, 12> monthsOf(const TaxYear &year, const Advances &stated)
{
    std::array<std::optional<Pit36lMonth>, 12> months;
    Currency before;
    for (const Row &row : year.rows()) {
        const TaxPeriod period = taxPeriodOf(row);
        if (period.month < 0 || period.month > 11)
            continue; // no program wrote it
        Currency advance = row["Z_miesiac"].asCurrency();
        if (period.month == 11)
            advance = period.year < firstYearWithDecember ? before : stated.last;
        months[std::size_t(period.month)] = {advance, period.quarterly, !row["KwotaUpr"].asCurrency().isZero()};
        before = advance;
    }
    return months;
}

Declaration annualDeclaration(const Row &december)
{
    const int owner = december["@IOwner"].asInteger(), number = december["Rok"].asInteger();
    const bool lumpSum = december["@PIT5L"].isNull();
    const TaxYear year(owner, lumpSum ? TaxKind::Pit28 : settlementOf(december), number);
    Declaration declaration{.row = december, .taxpayer = ownerTaxpayer(owner)};
    if (lumpSum) {
        declaration.form = "PIT-28";
        declaration.options.advances.paid = statedPayments(december);
        declaration.lumpSum = lumpSumSources(year, owner, december["Miesiac"].asInteger());
        for (const Row &row : year.rows())
            if (row["Miesiac"].asInteger() < december["Miesiac"].asInteger())
                declaration.rowBefore = row;
        return declaration;
    }
    declaration.form = "PIT-36L";
    declaration.options.advances = statedAdvances(year, december);
    declaration.months = monthsOf(year, declaration.options.advances);
    for (const IncomeSource &source : year.sources()) {
        if (!source.isActiveIn(number) || !belongsTo(TaxKind::Pit5L, source, true))
            continue;
        PitbFirm firm = namedFirm<PitbFirm>(firmRow(source.firm));
        firm.periods = pitbPeriods(year, source.id, december["Miesiac"].asInteger());
        (source.partnership ? declaration.partnerships : declaration.businesses).push_back(firm);
    }
    return declaration;
}
