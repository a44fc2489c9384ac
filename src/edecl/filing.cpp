#include "edecl/filing.h"

#include "base/files.h"
#include "engine/values.h"

namespace {

QString suffixOf(EdekTyp type)
{
    return type == EdekTyp::VatUE ? "_UE" : type == EdekTyp::VatUEK ? "_UEK" : "";
}

} // namespace

QString EdekTypName(int type)
{
    static const QStringList names{"VAT-7",  "VAT-UE", "VAT-UEK", "VAT-12", "PIT-36L",
                                   "PIT-28", "CIT-8",  "VAT-R",   "VAT-Z"};
    return names.value(type, "Błąd!");
}

bool IsSealed(const QzTable &declarations, EdekTyp type)
{
    return declarations["STATUS" + suffixOf(type)].asInteger() >= int(EdekStatus::Signed);
}

void StoreDocument(QzTable &declarations, EdekTyp type, const QString &xmlFile)
{
    declarations.finishEdit();
    declarations.refresh();
    if (IsSealed(declarations, type))
        throw Error("Ta e-deklaracja jest już podpisana lub wysłana.");
    const QString columns = QString(R"("DOK_IMAGE%1"=?2,"SIGNED_BY%1"=NULL,"REF_ID%1"=NULL,"DOK_STATUS%1"=NULL,)"
                                    R"("UPO_IMAGE%1"=NULL,"STATUS%1"=NULL)")
                                .arg(suffixOf(type));
    declarations.database().exec("UPDATE " + declarations.SqlName() + " SET " + columns + R"( WHERE "@I"=?1)",
                                 {declarations["@I"].asInteger(), readFile(xmlFile)});
    declarations.refresh();
}
