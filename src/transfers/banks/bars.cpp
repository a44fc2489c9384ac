// Lines of fields separated by vertical bars.

#include "base/text.h"
#include "transfers/banks/writers.h"

// --- BZWBK24

/// "61-682 ul. Polna 5, Poznań" in the widths that the parts of an address have there.
static QString bzwbk24Address(const TransferExportRecord &t)
{
    QString street = t.PayeeAddress1, rest = t.PayeeAddress2;
    if (!t.PayeePostalCode.isEmpty())
        street = (' ' + street).left(32);
    if (!rest.isEmpty() && !rest.startsWith(u' '))
        rest = (' ' + rest).left(32);
    return t.PayeePostalCode + street + rest;
}

QString WriteBzwbk24Line(const TransferExportRecord &t)
{
    const QString date = t.date("dd-MM-yyyy");
    const QString payer = (t.PayerName1A + t.PayerName1B).trimmed().left(50);
    const QStringList payee{t.PayeeAddressName, bzwbk24Address(t)};
    QStringList fields{t.PayerAccountText(), t.PayeeAccountText()};
    switch (t.Kind) {
    case TransferExportRecord::Tax:
        fields.prepend("3");
        fields << payee << t.amount(u',') << date << payer << t.IdType << t.PayerId << t.PeriodYear << t.PeriodType
               << t.PeriodNumber << t.Title1.trimmed().left(6) << t.Obligation.trimmed().left(20);
        break;
    case TransferExportRecord::Zus:
        fields.prepend("2");
        fields << t.amount(u',') << date << payer << t.PayerId << t.SecondIdType << t.SecondId << t.PaymentType
               << t.declarationYearFirst() << t.DeclarationNumber << t.Obligation.trimmed().left(15);
        break;
    default:
        fields.prepend("1");
        fields << payee << t.amount(u',') << (t.options.on(Option::Elixir) ? "1" : "6") << t.wholeTitle().trimmed()
               << date;
    }
    return ended(fields, "|");
}

QString bzwbk24Header(const TransferExportRecord &first)
{
    return first.options.text(Option::TemplateVersion) + "|1";
}

// --- Sezam BPH

QString WriteSezamLine(const TransferExportRecord &t)
{
    static constexpr const char *kinds[]{"R", "U", "Z"};
    QStringList fields{kinds[t.Kind],
                       t.Title1 + t.Title2 + t.Title3 + t.Title4,
                       t.PayerClientNumber,
                       t.PayerAccountText(),
                       "",
                       "",
                       t.amount(),
                       t.CurrencyCode,
                       t.date("dd-MM-yyyy"),
                       t.PayerName1A + ' ' + t.PayerName1B,
                       t.PayerStreet(),
                       t.PayerCity(),
                       t.PayeeAccountText(),
                       t.PayeeName1A + ' ' + t.PayeeName1B,
                       t.PayeeStreet(),
                       t.PayeeCity(),
                       "",
                       "N",
                       "",
                       ""};
    if (t.options.on(Option::Sorbnet))
        fields << "N";
    switch (t.Kind) {
    case TransferExportRecord::Tax:
        fields << t.IdType << DigitsOnly(t.PayerId) << t.Title1 << t.Obligation << t.PeriodType << t.PeriodNumber
               << t.PeriodYear;
        break;
    case TransferExportRecord::Zus:
        fields << t.PayerName1A + ' ' + t.PayerName1B << DigitsOnly(t.PayerId) << t.SecondIdType
               << DigitsOnly(t.SecondId) << t.PaymentType << t.Declaration << t.DeclarationNumber << t.Obligation;
        break;
    default:
        fields << "";
    }
    return fields.join(u'|');
}

// --- defCOM

QString WriteDefcomLine(const TransferExportRecord &t)
{
    return ended({t.date("MM/dd/yy"), t.amount(), t.PayerAccountWithBank(), t.PayeeAccountWithBank(), t.Title1 + ' ',
                  t.Title2 + ' '},
                 "|");
}

QString defcomHeader(const TransferExportRecord &)
{
    return "Zlecenia|MAZOVIA";
}

QString defcomContractor(const TransferExportRecord &t)
{
    const QString bank = t.PayeeBankNumber.size() == 8 ? t.PayeeBankName : QString();
    return ended({t.PayeeName1A + ' ', t.PayeeName1B + ' ', t.PayeeName2A + ' ', t.PayeeName2B + ' ',
                  t.PayeeAccountText() + ' ', bank, " ", " ", " "},
                 "|");
}
