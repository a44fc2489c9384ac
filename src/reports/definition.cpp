#include "reports/definition.h"

#include "base/errors.h"
#include "base/text.h"
#include "engine/values.h"
#include <QJsonDocument>
#include <QJsonObject>
#include <QSet>

// --- Columns: their labels in "Aktywne kolumny", what else is said of them in "DefinicjeKolumn"

int StatementColumn::widthFor(const Field *field) const
{
    if (width > 0)
        return width;
    if (!field)
        return 35;
    if (!isTextual(field->type()))
        return 90;
    return 7 * (field->size() > 0 ? std::clamp(field->size(), 8, 30) : 30);
}

bool StatementColumn::isSummed(const Field *field) const
{
    return field && canBeSummed(*field) && summed.value_or(field->type() == FieldType::Currency);
}

static StatementColumn columnFrom(const QString &label, const QJsonObject &looks)
{
    StatementColumn column{label, looks["title"].toString(), std::clamp(looks["width"].toInt(), 0, 2000),
                           Qt::Alignment(looks["alignment"].toInt())};
    if (looks.contains("sum"))
        column.summed = looks["sum"].toBool();
    column.bold = looks["bold"].toBool();
    column.italic = looks["italic"].toBool();
    if (looks.contains("background"))
        column.background = looks["background"].toInt() & 0xFFFFFF;
    return column;
}

static QJsonObject looksOf(const StatementColumn &column)
{
    QJsonObject looks{{"title", column.title},
                      {"width", column.width},
                      {"alignment", int(column.alignment)},
                      {"bold", column.bold},
                      {"italic", column.italic}};
    if (column.summed)
        looks["sum"] = *column.summed;
    if (column.background)
        looks["background"] = int(*column.background);
    return looks;
}

QList<StatementColumn> readStatementColumns(const Dataset &zestaw)
{
    const QJsonObject looks = QJsonDocument::fromJson(zestaw["DefinicjeKolumn"].asBytes()).object();
    QList<StatementColumn> columns;
    for (QString labels = zestaw["Aktywne kolumny"].asString(); labels.count(u'"') >= 2;) {
        const QString label = TakeQuoted(labels, u'"');
        columns.append(columnFrom(label, looks[label].toObject()));
    }
    return columns;
}

void writeStatementColumns(Dataset &zestaw, const QList<StatementColumn> &columns)
{
    QStringList labels;
    QJsonObject looks;
    for (const StatementColumn &column : columns) {
        labels.append('"' + column.label + '"');
        looks[column.label] = looksOf(column);
    }
    zestaw["DefinicjeKolumn"] = QString::fromUtf8(QJsonDocument(looks).toJson(QJsonDocument::Compact));
    zestaw["Aktywne kolumny"] = labels.join(u',');
}

// --- The whole definition

StatementDefinition readStatement(const Dataset &zestaw)
{
    const auto nth = [&](const char *name, int number) -> Field & { return zestaw[QString(name).arg(number)]; };
    StatementDefinition statement{.name = zestaw["Nazwa"].asString(),
                                  .columns = readStatementColumns(zestaw),
                                  .total = zestaw["TotalSummary"].asBoolean(),
                                  .header = zestaw["Nagłówek"].asString().trimmed(),
                                  .footer = zestaw["Stopka"].asString().trimmed(),
                                  .firmData = zestaw["Dane firmy"].asBoolean(),
                                  .frame = zestaw["Ramka"].asBoolean(),
                                  .landscape = zestaw["OrientacjaPapieru"].asString() == "pozioma",
                                  .pageForGroup = zestaw["ForceNewPage"].asBoolean()};
    for (int level = 1; level <= 3; ++level) {
        if (const Field &group = nth("Z podziałem na %1", level); !group.isNull())
            statement.groups.append(
                {group.asString(), nth("Desc%1", level).asBoolean(), nth("GF%1Summary", level).asBoolean()});
        if (const Field &order = nth("Uporządkowanie %1", level); !order.isNull())
            statement.order.append({order.asString(), nth("Desc%1", 3 + level).asBoolean()});
    }
    for (int number = 1; number <= 9; ++number)
        if (const Field &merged = nth("Wiersz %1", number); !merged.isNull())
            statement.merged.append(merged.asString());
    if (!zestaw["Czcionka"].isNull())
        statement.fontName = zestaw["Czcionka"].asString();
    if (zestaw["Rozmiar"].asInteger() > 0)
        statement.fontSize = zestaw["Rozmiar"].asInteger();
    return statement;
}

// --- Fields

static bool isPrintable(const Field &field)
{
    const FieldType type = field.type();
    const bool counts = field.name() == "Lp" && field.kind() == Field::Kind::Calculated; // the rows of the window
    return type != FieldType::Graphic && type != FieldType::Blob && type != FieldType::Bytes && !counts;
}

/// Labels are given to all fields, so that they are the same for every user.
QList<StatementField> statementFields(const Dataset &rows, bool systemColumns)
{
    constexpr int longest = 40; // what a definition has room for
    QList<StatementField> offered;
    QSet<QString> given{rowNumberLabel};
    for (const auto &field : rows.fields()) {
        if (!isPrintable(*field))
            continue;
        const QString own = field->label().replace(u'"', u'\'');
        QString label = own.left(longest);
        for (int again = 2; given.contains(label); ++again)
            label = own.left(longest - 5) + " (" + QString::number(again) + ')';
        given.insert(label);
        if (field->visible && !field->isConcealed() && (systemColumns || !label.startsWith(u'@')))
            offered.append({label, field.get()});
    }
    return offered;
}

const Field *findStatementField(const Dataset &rows, const QString &label)
{
    const QList<StatementField> offered = statementFields(rows);
    auto found = std::ranges::find(offered, label, &StatementField::label);
    if (found == offered.end()) // defined before the field had a label
        found = std::ranges::find_if(offered, [&](const auto &one) { return one.field->name() == label; });
    return found == offered.end() ? nullptr : found->field;
}

const Field &statementField(const Dataset &rows, const QString &label)
{
    if (const Field *field = findStatementField(rows, label))
        return *field;
    throw Error("Zestawienie używa pola \"" + label + "\", które w tym oknie nie jest dostępne.");
}

bool canBeSummed(const Field &field)
{
    return field.isNumeric() && field.codedValues.isEmpty() && !field.isInternal();
}
