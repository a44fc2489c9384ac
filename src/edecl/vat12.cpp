#include "edecl/vat12.h"

static const Instruction instruction{"W wypadku", "niepełnej wysokości", "późn.zm.)."};

static XmlElement vat12Document(const Declaration &declaration)
{
    const FormVariant form = declaration.FormVersion("VAT-12");
    if (form.variant > 1)
        refuseVariant("VAT-12", form.variant);

    const XmlNode root = NewDeklaracja("xsdVAT121_v20");
    writeHeader(root["Naglowek"], {"VAT-12", 1}, declaration);
    root["Naglowek"]["KodUrzedu"] = requiredTaxOffice(declaration.taxpayer, false);
    writeTaxpayer(root["Podmiot1"], declaration.taxpayer, Identification::Strict, AddressRule::Checked);

    writePositions(root["PozycjeSzczegolowe"], *form.boxes, "S_3", "Imie", [&](const QString &column) {
        const RowValue value = declaration.row[column];
        return value.isNull() && column == "V_kf_do_odlicz" ? QString() : value.asCurrency().toString(0);
    });
    root["Pouczenie"] = instruction.text(form.boxes->number("V_do_zaplaty"));
    root["Oswiadczenie"] = truthStatement;
    if (declaration.options.correction)
        addCorrectionReason(root, declaration.options.reason);
    return root.element();
}

void MakeEVat12(const QString &path, const Declaration &declaration)
{
    writeDeclaration(path, [&] { return vat12Document(declaration); });
}
