#include "edecl/vat12.h"

#include "base/errors.h"

static const Instruction instruction{"W wypadku", "niepełnej wysokości", "późn.zm.)."};

static XmlElement vat12Document(const Declaration &declaration)
{
    const FormVariant form = declaration.FormVersion("VAT-12");
    if (form.variant > 1)
        throw Error("Nie można zapisać e-deklaracji VAT-12 (2): nie są znane kody jej schematu.");

    const XmlNode root = NewDeklaracja("xsdVAT121_v20");
    const XmlNode header = root["Naglowek"];
    header["KodFormularza"]["kodSystemowy"] = "VAT-12 (1)";
    header["KodFormularza"]["kodPodatku"] = "VAT";
    header["KodFormularza"]["rodzajZobowiazania"] = "Z";
    header["KodFormularza"] = "VAT-12";
    header["WariantFormularza"] = 1;
    header["CelZlozenia"]["poz"] = "P_7";
    header["CelZlozenia"] = QString::number(declaration.options.purpose());
    header["Rok"]["poz"] = "P_5";
    header["Rok"] = QString::number(declaration.year());
    header["Miesiac"]["poz"] = "P_4";
    header["Miesiac"] = declaration.month() + 1;
    header["KodUrzedu"] = requiredTaxOffice(declaration.taxpayer, false);
    writeTaxpayer(root["Podmiot1"], declaration.taxpayer, Identification::Plain, AddressRule::Checked);

    const FormBoxes &boxes = *form.boxes;
    for (const char *column : {"S_3", "Vs_3", "V_kf_do_odlicz", "V_do_zaplaty"}) {
        const RowValue value = declaration.row[column];
        if (!value.isNull() || column != QString("V_kf_do_odlicz"))
            root["PozycjeSzczegolowe"]["P_" + QString::number(boxes.number(column))] = value.asCurrency().toString(0);
    }
    root["Pouczenie"] = instruction.text(boxes.number("V_do_zaplaty"));
    root["Oswiadczenie"] = truthStatement;
    if (declaration.options.correction)
        addCorrectionReason(root, declaration.options.reason);
    return root.element();
}

void MakeEVat12(const QString &path, const Declaration &declaration)
{
    writeDeclaration(path, [&] { return vat12Document(declaration); });
}
