#include "edecl/vatue.h"

#include "base/countries.h"
#include "base/errors.h"

namespace {

/// Where a kind of transaction stands: its group, and the letter of its fields.
struct Group {
    const char *element;
    char letter;
};

Group groupOf(EuTransaction kind)
{
    return kind == EuTransaction::Delivery   ? Group{"Grupa1", 'D'}
        : kind == EuTransaction::Acquisition ? Group{"Grupa2", 'N'}
                                             : Group{"Grupa3", 'U'};
}

/// The official variant of the period: each has another way to look at the taxpayer.
int variantOf(const Declaration &declaration, const QString &form)
{
    const int variant = declaration.FormVersion(form).variant;
    if (variant > 2)
        refuseVariant(form, variant);
    return variant;
}

/// Header and taxpayer, which the summary and its correction have in common.
XmlNode begin(const Declaration &declaration, const QString &form)
{
    const int variant = variantOf(declaration, form);
    const bool first = variant == 1;
    const XmlNode root =
        NewDeklaracja("xsd" + QString(form).remove('-') + QString::number(variant) + (first ? "_v20" : "_v10"));
    const XmlNode header = root["Naglowek"];
    const char *codes[][2] = {{"VAT-UE(1)", "VAT-UE (2)"}, {"VATUEK(1)", "VATUEK (2)"}};
    writeHeader(header, {form, variant, nullptr, codes[form == "VAT-UEK"][variant - 1]}, declaration,
                declaration.eu.month);

    const Taxpayer &taxpayer = declaration.taxpayer;
    if (first)
        header["KodUrzedu"] = requiredTaxOffice(taxpayer, false);
    writeTaxpayer(root["Podmiot1"], taxpayer, Identification::Strict,
                  first ? AddressRule::Checked : AddressRule::Abroad);
    if (!first)
        header["KodUrzedu"] = requiredTaxOffice(taxpayer, true);
    return root;
}

/// What one row says; what is not there is left out.
struct RowText {
    QString country, number;
    std::optional<Currency> amount;
    bool triangular = false;
};

/// `state` is "B" for what was, "J" for what is, "" in a summary.
void addRow(const XmlNode &root, EuTransaction kind, const char *state, const RowText &text)
{
    const Group group = groupOf(kind);
    const XmlNode row = root["PozycjeSzczegolowe"].list(group.element).Add();
    const QString field = QString("P_") + group.letter + state;
    if (!text.country.isEmpty())
        row[field + 'a'] = text.country;
    if (!text.number.isEmpty())
        row[field + 'b'] = text.number;
    if (text.amount)
        row[field + 'c'] = text.amount->rounded(0).toString(0);
    if (kind != EuTransaction::Service)
        row[field + 'd'] = text.triangular ? 2 : 1;
}

void addSummary(const XmlNode &root, const EuSummary &row, bool firstVariant)
{
    const auto [country, number] = SplitEuVatNumber(row.contractor);
    const bool mayLackAmount = !firstVariant && row.kind == EuTransaction::Delivery;
    addRow(root, row.kind, "", {country, number, mayLackAmount ? row.net : row.net.value_or(0)});
}

void addCorrection(const XmlNode &root, const EuCorrection &row, bool firstVariant)
{
    if (firstVariant) { // knows only one contractor
        const auto [country, number] = SplitEuVatNumber(row.contractor.value_or(EuContractor{}));
        addRow(root, row.kind, "B", {country, number, row.before.value_or(0)});
        addRow(root, row.kind, "J", {country, number, row.after, row.triangular});
        return;
    }
    if (row.before) {
        const QString country = euCountryCode(row.contractorBefore.country.value_or(-1));
        addRow(root, row.kind, "B", {country, euNumberWithout(country, row.contractorBefore.nip), row.before});
    }
    if (row.contractor) {
        const auto [country, number] = SplitEuVatNumber(*row.contractor);
        addRow(root, row.kind, "J", {country, number, row.after, row.triangular});
    }
}

/// The whole document; its groups stand in the schema's order, whatever the order of the rows.
template <typename Row>
XmlElement document(const Declaration &declaration, const QString &form, const QList<Row> &rows,
                    void (*add)(const XmlNode &, const Row &, bool firstVariant))
{
    const XmlNode root = begin(declaration, form);
    for (const auto kind : {EuTransaction::Delivery, EuTransaction::Acquisition, EuTransaction::Service})
        for (const Row &row : ofKind(rows, kind))
            add(root, row, declaration.year() <= 2009);
    root["Oswiadczenie"] = truthStatement;
    return root.element();
}

} // namespace

void MakeEVatUE(const QString &path, const Declaration &declaration)
{
    writeDeclaration(path, [&] { return document(declaration, "VAT-UE", declaration.eu.summaries, addSummary); });
}

void MakeEVatUEK(const QString &path, const Declaration &declaration)
{
    writeDeclaration(path, [&] { return document(declaration, "VAT-UEK", declaration.eu.corrections, addCorrection); });
}
