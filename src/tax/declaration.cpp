#include "tax/declaration.h"

#include "base/dates.h"

FormVariant Declaration::FormVersion(const QString &attachment) const
{
    const QString &asked = attachment.isEmpty() ? form : attachment;
    if (!WithData())
        return newestForm(asked);
    const bool quarter = asked == "VAT-7K" || asked == "VAT-7D";
    return formOf(asked, year(), quarter ? QuarterLastMonth(month() + 1) : month() + 1);
}

QString vat7FormOf(const Row &vat7)
{
    return vat7["@VAT7D"].asBoolean() ? "VAT-7D" : vat7["@VAT7K"].asBoolean() ? "VAT-7K" : "VAT-7";
}
