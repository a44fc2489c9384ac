#include "assets/typedplans.h"

#include <QStringList>

static const QString ofTaxes = " P";

TypedPlans TypedPlans::fromText(const QString &text)
{
    TypedPlans plans;
    for (const QString &part : text.split(';', Qt::SkipEmptyParts)) {
        const QString month = part.section('=', 0, 0);
        plans.tracks[month.endsWith(ofTaxes)][{month.left(4).toInt(), month.mid(5, 2).toInt()}] =
            Currency::fromText(part.section('=', 1)).value_or(0);
    }
    return plans;
}

QString TypedPlans::toText() const
{
    QStringList parts;
    for (std::size_t track = 0; track < tracks.size(); ++track)
        for (const auto &[month, amount] : tracks[track])
            parts << month.FirstDayDate().toString("yyyy-MM") + (track == 0 ? QString() : ofTaxes) + '='
                    + amount.toString(0);
    return parts.join(';');
}
