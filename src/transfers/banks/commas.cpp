// Records of fields separated by commas, in the style of the clearing of banks.

#include "base/accounts.h"
#include "base/codepages.h"
#include "base/text.h"
#include "transfers/banks/writers.h"

// --- Multicash/Eliksir

namespace {

/// A sign that begins a tag begins no line of a text.
QString line(const QString &text)
{
    return text.startsWith(u':') || text.startsWith(u'-') ? ' ' + text : text;
}

QStringList lines(QStringList texts)
{
    for (QString &text : texts)
        text = line(text);
    return texts;
}

QString withoutBlanks(QString text)
{
    return text.remove(u' ');
}

QString MulticashPayerAccount(const TransferExportRecord &t)
{
    if (t.options.on(Option::BankSlaski))
        return withoutBlanks(t.PayerAccountTail.section(u'-', 0, 0).left(10));
    if (!t.options.on(Option::PayerBankRepeated)
        && !IsValidNrb(t.PayerCheckDigits + t.PayerBankNumber + t.PayerAccountTail))
        return withoutBlanks(t.PayerAccountTail.left(34));
    return withoutBlanks(t.PayerAccountText().mid(t.options.on(Option::PayerWithoutCheckDigits) ? 2 : 0));
}

QString MulticashPayeeAccount(const TransferExportRecord &t)
{
    const bool whole = !t.options.on(Option::BankSlaski)
        && (t.options.on(Option::PayeeBankRepeated)
            || IsValidNrb(t.PayeeCheckDigits + t.PayeeBankNumber + t.PayeeAccountTail));
    return withoutBlanks((whole ? t.PayeeAccountText() : t.PayeeAccountTail).left(34));
}

QString multicashName(const TransferExportRecord &t, const QStringList &texts)
{
    if (t.options.on(Option::Bre))
        return quoted(ended(lines({texts[0], texts[2], texts[3]}), "|"));
    return quoted(lines(texts), "|");
}

QString multicashTitle(const TransferExportRecord &t)
{
    switch (t.Kind) {
    case TransferExportRecord::Tax:
        return quoted("/TI/" + line(t.IdType + t.PayerId) + "|/OKR/" + line(t.period()) + "/SFP/"
                      + line(t.Title1.trimmed()) + "|/TXT/" + line(t.Obligation.trimmed()) + '|');
    case TransferExportRecord::Zus: {
        const bool yearFirst = t.options.on(Option::ZusPeriodYearFirst);
        const QString period = yearFirst ? t.declarationYearFirst() : t.Declaration;
        return quoted(
            lines({t.PayerId, t.SecondIdType + t.SecondId, t.PaymentType + period + t.DeclarationNumber, t.Obligation}),
            "|");
    }
    default:
        return quoted(lines({t.Title1, t.Title2, t.Title3, t.Title4}), "|");
    }
}

} // namespace

QString WriteMulticashLine(const TransferExportRecord &t)
{
    const bool bise = t.options.on(Option::Bise);
    const QString payerBank = t.options.on(Option::InvestBank) ? "16800007" : t.PayerBankNumber;
    const bool isTax = t.Kind == TransferExportRecord::Tax;
    QStringList fields{
        bise                                      ? ""
            : t.Kind == TransferExportRecord::Zus ? "120"
                                                  : "110",
        t.date("yyyyMMdd"),
        t.grosze(),
        payerBank,
        bise ? t.PayeeBankNumber : "0",
        quoted(line(MulticashPayerAccount(t))),
        quoted(line(MulticashPayeeAccount(t))),
        multicashName(t, {t.PayerName1A, t.PayerName1B, t.PayerName2A, t.PayerName2B}),
        multicashName(t, {t.PayeeName1A, t.PayeeName1B, t.PayeeName2A, t.PayeeName2B}),
        bise ? payerBank : "0",
        t.PayeeBankNumber,
        multicashTitle(t),
        quoted(""),
        quoted(""),
        quoted(bise        ? ""
                   : isTax ? "71"
                           : "51"),
    };
    if (bise)
        fields << quoted("");
    else if (t.options.on(Option::IBre))
        fields << quoted("REF:");
    return fields.join(u',');
}

// --- Minibank24

namespace {

/// The sum that closes a record: of the bytes of each field, doubled from field to field.
class ControlSum {
public:
    QString add(const QString &text) ///< answers the text as it has to be written
    {
        const QString cleaned = CollapseSpaces(text.trimmed());
        qint64 bytes = 0;
        for (const char byte : encodeWin1250(cleaned))
            bytes += static_cast<unsigned char>(byte);
        m_sum += bytes << ++m_fields;
        return cleaned;
    }
    QString text() const
    {
        double sum = double(m_sum);
        while (sum > 9'999'999'999.0)
            sum /= 10;
        return QString::number(qint64(RoundDecimal(0, sum)));
    }

private:
    qint64 m_sum = 0;
    int m_fields = 0;
};

constexpr char16_t zusSeparator = u'ţ'; ///< the byte 0xFE of the file

QString minibankTitle(const TransferExportRecord &t)
{
    switch (t.Kind) {
    case TransferExportRecord::Tax:
        return "/TI/" + t.IdType + t.PayerId + "/OKR/" + t.period() + "/SFP/" + t.Title1.trimmed() + "/TXT/"
            + t.Obligation.trimmed();
    case TransferExportRecord::Zus: {
        QStringList parts{t.PayerId, t.SecondIdType + t.SecondId,
                          t.PaymentType + t.declarationYearFirst() + t.DeclarationNumber};
        if (const QString decision = t.Obligation.trimmed(); !decision.isEmpty())
            parts << decision;
        return parts.join(QChar(zusSeparator));
    }
    default:
        return t.wholeTitle();
    }
}

} // namespace

QString WriteMinibank24Line(const TransferExportRecord &t)
{
    ControlSum sum;
    QStringList fields;
    const auto bare = [&](const QString &text) { fields << sum.add(text); };
    const auto enclosed = [&](const QString &text) { fields << '|' + sum.add(text) + '|'; };
    static constexpr Option codes[]{Option::OrdinaryCode, Option::TaxCode, Option::ZusCode};
    static constexpr const char *kinds[]{"1", "7", "5"};

    bare("0");
    bare(QString::number(t.Ordinal));
    enclosed(t.PayerBankNumber);
    enclosed(t.PayerIban());
    enclosed(t.PayeeBankNumber);
    enclosed(t.PayeeIban());
    enclosed("");
    enclosed(minibankTitle(t));
    sum.add(QString::number(t.Amount.rounded(0).raw() / Currency::scale)); // of the złotys only
    fields << t.amount();
    enclosed("PLN");
    enclosed(t.PayeeName1A.trimmed() + ' ' + t.PayeeName1B.trimmed() + ' ' + t.PayeeName2A.trimmed() + ' '
             + t.PayeeName2B.trimmed());
    enclosed("");
    enclosed("");
    enclosed(kinds[t.Kind]);
    bare(t.options.text(codes[t.Kind]));
    enclosed(t.date("yyyy-MM-dd"));
    enclosed("");
    return fields.join(u',') + ',' + sum.text();
}

// --- Netbank

QString WriteNetbankLine(const TransferExportRecord &t)
{
    QStringList fields(79);
    const auto put = [&](int place, const QStringList &texts) {
        for (const QString &text : texts)
            fields[place++ - 1] = text;
    };
    put(3, {t.PayerAccountText(), t.PayeeAccountText(), t.amount(), "111", t.date("yyyyMMdd"), "1", "1"});
    switch (t.Kind) {
    case TransferExportRecord::Tax:
        put(12, {t.taxLine(), t.Title1.trimmed(), t.Obligation.trimmed()});
        break;
    case TransferExportRecord::Zus:
        put(12, {t.zusLine()});
        break;
    default:
        put(12, {t.Title1.trimmed(), t.Title2.trimmed(), t.Title3.trimmed(), t.Title4.trimmed()});
    }
    if (t.options.on(Option::PayeeData))
        put(37, {t.PayeeName1A.left(20), t.PayeeName1A});
    put(41, {t.PayeeBankNumber});
    put(43, {t.PayeeBankNumber});
    put(45, {"111"});
    put(47, {"0", "1", "0", t.PayeeName1A.left(20), t.PayeeName1A, t.PayeeName1B, t.PayeeName2A, t.PayeeName2B});
    put(66, {t.PayerBankNumber});
    put(68, {t.PayerBankNumber});
    put(70, {"111"});
    put(72, {"1", "1", "1", t.PayerName1A.left(20), t.PayerName1A, t.PayerName1B, t.PayerName2A, t.PayerName2B});
    return CollapseSpaces(fields.join(u','));
}
