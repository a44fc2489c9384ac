#include "edecl/pitb.h"

#include "base/errors.h"
#include "base/formats.h"
#include "base/text.h"

QStringList missingPitbData(const Declaration &declaration)
{
    QStringList told;
    const auto require = [&](const QString &complaint, std::initializer_list<std::pair<const char *, QString>> parts) {
        QString missing;
        for (const auto &[part, value] : parts)
            if (value.isEmpty())
                missing += part + QString("\r\n");
        if (!missing.isEmpty())
            told << complaint + "\r\n" + missing;
    };
    for (const PitbFirm &firm : declaration.businesses)
        require((firm.name.isEmpty() ? QString() : "Firma: " + firm.name + " - ")
                    + "Brak określenia następujących danych (działalność na własny rachunek PIT-B):",
                {{"Rodzaj działalności", firm.kind}, {"Miejsce prowadzenia działalności", firm.place}});
    for (const PitbFirm &firm : declaration.partnerships)
        require("Dla spółki " + firm.name + " brak określenia następujących danych:",
                {{"Miejsce prowadzenia działalności", firm.place}, {"NIP", DigitsOnly(firm.nip)}});
    return told;
}

namespace {

QString positionText(const QString &box, const RowValue &value)
{
    if (value.value().metaType() == QMetaType::fromType<Currency>())
        return value.asCurrency().rounded().toString();
    if (box.endsWith("share"))
        return value.asString().replace(formats().decimalPoint, u'.');
    return box.endsWith("nip") || box.endsWith("regon") ? DigitsOnly(value.asString()) : value.asString();
}

/// The firms of an attachment, when each has room for so many.
PitbFirms firmsOf(PitbFirms firms, int attachment, size_t room)
{
    return firstOf(firms.subspan(std::min(size_t(attachment) * room, firms.size())), room);
}

} // namespace

void addPitbAttachments(const XmlNode &attachments, const Declaration &declaration, int variant)
{
    if (const QStringList missing = missingPitbData(declaration); !missing.isEmpty())
        throw Error(ErrorKind::FieldRequired, missing.first());
    const PitbFirms businesses = declaration.businesses, partnerships = declaration.partnerships;
    const int count = pitbAttachments(int(businesses.size()), int(partnerships.size()));
    for (int i = 0; i < count; ++i) {
        Row values = {{"Il_pb", count}};
        addPitbBoxes(values, firmsOf(businesses, i, 2), firmsOf(partnerships, i, 3));
        if (i + 1 == count) {
            values.set({{"income", QVariant::fromValue(Currency())}, {"loss", QVariant::fromValue(Currency())}});
            addPitbTotals(values, businesses, partnerships);
        }
        const XmlNode attachment = attachments.list("Zalacznik_PIT_B").Add();
        const char *schemaVersion = variant == 10 ? nullptr : "1-0E";
        writePositions(addAttachment(attachment, {"PIT/B", variant, schemaVersion}),
                       *formVariant("PIT/B", variant).boxes, "Il_pb", {},
                       [&](const QString &box) { return positionText(box, values[box]); });
    }
}
