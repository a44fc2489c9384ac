#include "edecl/pit28attachments.h"

#include "base/errors.h"
#include "base/text.h"
#include "core/condmessages.h"

namespace {

XmlNode begin(const XmlNode &attachment, const FormVariant &form)
{
    const bool plain = form.form == "PIT-28/A" ? form.variant == 12 : form.variant == 10; // without a schema's name
    const QByteArray systemName = QString("PIT28%1 (%2)").arg(form.form.back()).arg(form.variant).toLatin1();
    const char *version = !plain ? "1-0E" : form.form == "PIT-28/A" ? "1-0" : nullptr;
    return addAttachment(attachment, {form.form, form.variant, version, systemName.constData()});
}

void warn(const QString &text)
{
    ShowCondWarning(CondMessage::Pit28Attachment, text);
}

void addPit28a(const XmlNode &attachment, const Declaration &declaration)
{
    std::optional<Pit28Activity> activity = GetDzialalnoscData(declaration.lumpSum, false);
    if (!activity)
        activity = GetDzialalnoscData(declaration.lumpSum, true);
    if (!activity)
        throw Error("Brak firmy na ryczałcie dla tego właściciela.");
    if (activity->kinds.isEmpty())
        warn("Brak rodzaju prowadzenia działalności (pole nr 7 w PIT-28/A)");

    const FormVariant form = declaration.FormVersion("PIT-28/A");
    writePositions(begin(attachment, form), *form.boxes, "kind", {}, [&](const QString &box) {
        return box == "kind" ? activity->kinds
            : box == "regon" ? DigitsOnly(activity->regon)
            : box == "place" ? activity->place
                             : declaration.row[box].asString();
    });
}

/// What is missing in a firm's data, with the number of its box. Only the second firm of an attachment must tell its
/// place and kind.
void warnOfMissing(const Pit28Firm &firm, const FormBoxes &boxes, const QString &prefix, int variant)
{
    const Pit28Partner partner = firm.partners.empty() ? Pit28Partner() : firm.partners.front();
    const struct {
        const char *box, *what;
        bool missing;
    } parts[] = {
        {"partner1", "nazwiska wspólnika", partner.surname.isEmpty()},
        {"partner2", "imienia wspólnika", partner.firstName.isEmpty()},
        {"nip", "NIP", DigitsOnly(firm.nip).isEmpty() && variant > 10},
        {"regon", "REGON", DigitsOnly(firm.regon).isEmpty() && variant > 10},
        {"place", "miejsca prowadzenia działalności", firm.place.isEmpty() && prefix == "b."},
        {"kind", "rodzaju prowadzenia działalności", firm.kind.isEmpty() && prefix == "b."},
    };
    for (const auto &part : parts)
        if (const int number = boxes.number(prefix + part.box); number != 0 && part.missing)
            warn(QString("Firma: %1\r\nBrak %2 (pole nr %3 w PIT-28/B)").arg(firm.name, part.what).arg(number));
}

QString pit28bText(const QString &box, const RowValue &value)
{
    if (value.value().metaType() == QMetaType::fromType<Currency>())
        return value.asCurrency().rounded().toString();
    return box.endsWith("nip") || box.endsWith("regon") ? DigitsOnly(value.asString()) : value.asString();
}

void addPit28b(const XmlNode &attachment, const Declaration &declaration, int number)
{
    const FormVariant form = declaration.FormVersion("PIT-28/B");
    const auto firms = pit28bFirms(declaration.lumpSum.partnerships, number);
    for (size_t i = 0; i < firms.size(); ++i)
        warnOfMissing(firms[i], *form.boxes, i == 0 ? "a." : "b.", form.variant);
    Row values = pit28bBoxes(firms);
    values.set("Il_pit28B", declaration.row["Il_pit28B"].value());
    writePositions(begin(attachment, form), *form.boxes, "Il_pit28B", {},
                   [&](const QString &box) { return pit28bText(box, values[box]); });
}

} // namespace

void addPit28Attachments(const XmlNode &attachments, const Declaration &declaration)
{
    if (declaration.row["Il_pit28A"].asInteger() > 0)
        addPit28a(attachments["Zalacznik_PIT-28_A"], declaration);
    for (int number = 1; number <= declaration.row["Il_pit28B"].asInteger(); ++number)
        addPit28b(attachments.list("Zalacznik_PIT-28_B").Add(), declaration, number);
}
