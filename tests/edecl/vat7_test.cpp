#include "edecl/vat7.h"

#include "edecl/vat7positions.h"
#include "readxml.h"
#include "samples.h"
#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

struct Sample {
    const char *variant, *schema;
    int year, month;
    const char *kind; ///< the column that makes the row a VAT-7K or VAT-7D
    bool authorized = false;

    Declaration declaration(Row row, Taxpayer taxpayer = sampleCompany()) const
    {
        if (*kind)
            row.set(kind, true);
        return {row, authorized ? sampleOwner() : taxpayer, {false, "", authorized, 1234.5_zl}};
    }
};

const Sample samples[] = {
    {"VAT-7 (9)", "xsdVAT79_v20", 2008, 10, ""},
    {"VAT-7K (3)", "xsdVAT7K3_v20", 2008, 8, "@VAT7K"},
    {"VAT-7 (10)", "xsdVAT710_v10", 2008, 11, ""},
    {"VAT-7K (4)", "xsdVAT7K4_v10", 2008, 11, "@VAT7K"},
    {"VAT-7D (1)", "xsdVAT7D1_v10", 2008, 2, "@VAT7D"},
    {"VAT-7 (11)", "xsdVAT711_v10", 2010, 0, ""},
    {"VAT-7K (5)", "xsdVAT7K5_v10", 2010, 2, "@VAT7K"},
    {"VAT-7D (2)", "xsdVAT7D2_v10", 2010, 5, "@VAT7D"},
    {"VAT-7 (12)", "xsdVAT712_v10", 2012, 11, ""},
    {"VAT-7K (6)", "xsdVAT7K6_v10", 2011, 11, "@VAT7K"},
    {"VAT-7D (3)", "xsdVAT7D3_v10", 2012, 11, "@VAT7D"},
    {"VAT-7 (12)", "xsdVAT712_2-0E", 2012, 0, "", true},
    {"VAT-7K (6)", "xsdVAT7K6_2-0E", 2012, 11, "@VAT7K", true},
};

/// What each variant's positions are filled with, from P_20 on.
QString sourcesOf(const QString &variant)
{
    const bool d = variant.startsWith("VAT-7D");
    const int period = variant.section('(', 1).chopped(1).toInt() + (d ? 9 : variant.startsWith("VAT-7K") ? 6 : 0);
    QString sources
        = "S_zw S_eksp_usl s_WewExpUsl S_0 S_0p S_3 Vs_3 S_7 Vs_7 S_22 Vs_22 S_wdt S_eksp S_wnt Vs_wnt S_ImpTow Vs_ImpTow "
          "S_imp Vs_imp s_impUsl28b vs_ImpUsl28b S_nab Vs_nab Vs_spis Vs_sam =102000 Vs_razem Vz_poprz Vz_spis Z_st Vz_st "
          "Z_pz Vz_pz Vz_kor_st Vz_kor_pz Vz_razem V_kf_do_odlicz V_zaniech V_do_zaplaty "
          "V7d_Zaliczka V7d_nadplata_poprzednia V7d_do_zaplaty V7d_nadplata =1 NADZP-Kwota "
          "V_kf_do_zwrotu V_nadwyzka V_do_zwrotu V_do_zwr25 V_do_zwr60 V_do_zwr180 V_do_przen =1 =1 =1 =1 =1 =1 =1 =1 ";
    if (period < 11)
        sources.replace("s_WewExpUsl ", "").replace("s_impUsl28b vs_ImpUsl28b ", "");
    if (period < 10)
        sources.replace("S_ImpTow Vs_ImpTow ", "").replace("V_do_zwr25 ", "");
    if (period != 11)
        sources.chop(3);
    if (!d) {
        sources.remove("V7d_Zaliczka V7d_nadplata_poprzednia V7d_do_zaplaty V7d_nadplata =1 NADZP-Kwota ");
        sources.chop(3);
    }
    return sources.trimmed();
}

} // namespace

TEST(Vat7, FillsEveryPositionOfEveryVariant)
{
    for (const Sample &sample : samples) {
        const Declaration declaration = sample.declaration(filledVat7(sample.year, sample.month));
        const QStringList lines = written(sample.schema, [&](auto &path) { MakeEVat7(path, declaration); });
        QStringList expected;
        int number = 20;
        for (const QString &source : sourcesOf(sample.variant).split(' '))
            expected << QString("P_%1=").arg(number++)
                    + (source[0] == '=' ? source.mid(1) : declaration.row[source].asString());
        EXPECT_EQ(below(lines, "PozycjeSzczegolowe"), expected) << sample.schema;
        EXPECT_THAT(lines, Contains(QString("Naglowek/KodFormularza@kodSystemowy=") + sample.variant));
    }
}
