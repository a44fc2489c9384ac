#include "data/parameterfile.h"

#include "base/codepages.h"
#include "base/dates.h"
#include <QRegularExpression>

namespace {

constexpr int width = 20; // of a name, and of a value
const QDate openEnd(1899, 12, 30);

/// In the order of the file. Most are called as their columns.
const QStringList amounts =
    QString("Proc_skladki_E_zakl Proc_skladki_E_prac Proc_skladki_R_zakl Proc_skladki_R_prac "
            "Proc_skladki_Ch Proc_skladki_W Proc_skladki_Z Proc_skladki_Z_odl Proc_skladki_FP "
            "Proc_skladki_FGSP Podst_wlasciciel_ER Podst_wlasciciel_CW Podst_wlascicielER_o "
            "Podst_wlascicielCW_o Podst_wlasciciel_Z Podst_wlasciciel_Z Kwota_piel "
            "_1_i_2_dziecko _3_dziecko Kazde_nast Kwota_wych Kwota_samotnie Kwota_porod K_podst "
            "K_podwyz K_um_zlec_proc K_um_dzielo_proc K_prawa_autor_proc Prog_nal_kosztow "
            "Procent1 Procent2 Procent3 Prog1 Prog2 Ryczalt Min_kraj Kwota_ulgi "
            "Kwota_ulgi_roczna Stawka_do_900_ccm Stawka_pow_900_ccm Stawka_motocykl "
            "Stawka_motorower Swiadcz_urlop Przec_wynagr Najn_staz Podst_skl_wych Dywidenda "
            "Wyn_uczniow_1 Wyn_uczniow_2 Wyn_uczniow_3 Rehabilit_5 Rehabilit_pow Rozproku "
            "Naukawszkole_zakw Naukawszkole_dojazd Prog_reklamy")
        .split(u' ');
const QString onlyRead = "ProcentCIT";

QString columnOf(const QString &key)
{
    return key == "Podst_wlascicielER_o" || key == "Podst_wlascicielCW_o" ? QString(key).insert(16, u'_') : key;
}

QString lineOf(const QString &key, const QString &value)
{
    return key.leftJustified(width, u' ', true) + '=' + value.leftJustified(width, u' ', true) + "\r\n";
}

QDate dateOf(const QString &text)
{
    const QDate date = StrToDateDMY(text);
    return date == openEnd ? QDate() : date;
}

} // namespace

QByteArray parameterFileOf(const Dataset &set)
{
    const auto day = [&](const char *column) {
        return dateToDMY(set[column].isNull() ? openEnd : set[column].asDate());
    };
    QString text = lineOf("Od_daty", day("Od")) + lineOf("Do_daty", day("Do"));
    for (const QString &key : amounts)
        text += lineOf(key, set[columnOf(key)].asCurrency().toString(0).replace(u'.', u','));
    return encodeWin1250(text);
}

QString parameterFileName(QDate from, QDate to)
{
    return dateToDMY(from) + '-' + dateToDMY(to.isNull() ? openEnd : to) + ".TXT";
}

int readParameterFile(const QByteArray &file, Dataset &set)
{
    int known = 0;
    QSet<QString> missing(amounts.begin(), amounts.end());
    for (const QString &line : decodeWin1250(file).split(u'\n')) {
        const QString key = line.left(width).trimmed(), value = line.mid(width + 1, width).trimmed();
        if (value.isEmpty())
            continue;
        if (key == "Od_daty")
            set["Od"] = dateOf(value);
        else if (key == "Do_daty")
            set["Do"] = dateOf(value);
        else if (amounts.contains(key) || key == onlyRead)
            set[columnOf(key)] = value;
        else
            continue;
        ++known;
        missing.remove(key);
    }
    if (known == 0)
        throw Error("To nie jest plik z parametrami naliczania.");
    for (const auto &[perKm, perHundred] : {std::pair{"Stawka_do900_km", "Stawka_do_900_ccm"},
                                            {"Stawka_pow900_km", "Stawka_pow_900_ccm"},
                                            {"Stawka_motocykl_km", "Stawka_motocykl"},
                                            {"Stawka_motorower_km", "Stawka_motorower"}})
        set[perKm] = (set[perHundred].asCurrency() / 100).toDouble();
    return int(missing.size());
}

QList<ParameterPeriod> listedParameterFiles(const QByteArray &page)
{
    static const QRegularExpression name(R"((\d\d-\d\d-\d{4})-(\d\d-\d\d-\d{4})\.\w+)");
    QList<ParameterPeriod> files;
    for (auto found = name.globalMatch(QString::fromLatin1(page)); found.hasNext();) {
        const QRegularExpressionMatch file = found.next();
        const ParameterPeriod period{dateOf(file.captured(1)), dateOf(file.captured(2)), file.captured()};
        if (!files.contains(period)) // a page names it in the link and in its text
            files << period;
    }
    std::ranges::sort(files, {}, &ParameterPeriod::from);
    return files;
}

QList<ParameterPeriod> newParameterFiles(const QList<ParameterPeriod> &files, const QList<ParameterPeriod> &sets)
{
    if (sets.isEmpty())
        return files;
    const auto endOf = [](const ParameterPeriod &one) { // an open end holds for its year
        return one.to.isValid() ? one.to : QDate(one.from.year(), 12, 31);
    };
    const auto isNew = [&](const ParameterPeriod &file) {
        const ParameterPeriod &last = sets.last();
        if (file.from < sets.first().from || file.from > last.from)
            return true;
        if (file.from == last.from)
            return endOf(file) > endOf(last);
        for (qsizetype i = 1; i < sets.size(); ++i) // a gap between two sets
            if (file.from > sets[i - 1].to && file.to.isValid() && file.to < sets[i].from)
                return true;
        return false;
    };
    QList<ParameterPeriod> wanted;
    std::ranges::copy_if(files, std::back_inserter(wanted), isNew);
    return wanted;
}
