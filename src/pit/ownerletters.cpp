#include "pit/ownerletters.h"

#include "core/session.h"
#include "data/taxpayer.h"
#include "pit/dtmpit.h"
#include "templates/documents.h"

namespace {

/// A letter of the current owner to his tax office.
class OwnerLetter : public TMKL {
protected:
    OwnerLetter(int documentNumber, const QString &documentName, const QString &outputPrefix)
        : TMKL(documentNumber, documentName, outputPrefix, {.leftMargin = 15, .rightMargin = 15, .fontSize = 11})
    {
        AddTag("#Podatnik#", "Imię i nazwisko właściciela");
        AddTag("#Adres#", "Adres właściciela");
        AddTag("#NIP#", "NIP właściciela");
        AddTag("#UrządSkarbowy#", "Urząd skarbowy właściciela");
        AddTag("#Rok#", "Rok pracy");
        AddTag("#Treść#", "Formy opodatkowania lub cel zaświadczenia");
    }

    QStringList letter(const QStringList &text) const
    {
        return QStringList{R"(<TABLE width="100%"><TR valign="top">)",
                           "  <TD>#AON##Podatnik##AOF#<BR>#Adres#<BR>NIP: #NIP#</TD>",
                           R"(  <TD align="right">#AktualnaData#</TD>)",
                           "</TR></TABLE>",
                           R"(<P align="right">#AON##UrządSkarbowy##AOF#</P>)",
                           R"(<H2 align="center">#TytułDokumentu#</H2>)"}
        + text + QStringList{"<BR><BR><BR>", R"(<P align="right">.................................<BR>podpis</P>)"};
    }

    void FillTags() override
    {
        const Taxpayer owner = ownerTaxpayer(currentOwner());
        const QString house = owner.flatNo.isEmpty() ? owner.houseNo : owner.houseNo + '/' + owner.flatNo;
        QString street = (owner.street.isEmpty() ? owner.town : owner.street) + ' ' + house;
        if (!owner.street.isEmpty() && !owner.town.isEmpty() && owner.town != owner.postOffice)
            street += ", " + owner.town;
        SetTagValue("#Podatnik#", owner.displayName());
        SetTagValue("#Adres#",
                    Html::lines(street.trimmed() + '\n' + (owner.postCode + ' ' + owner.postOffice).trimmed()));
        SetTagValue("#NIP#", owner.nip);
        SetTagValue("#UrządSkarbowy#", owner.taxOffice);
        SetTagValue("#Rok#", firstWorkingDay().year());
    }
};

class FormOfTaxationStatement : public OwnerLetter {
public:
    FormOfTaxationStatement() : OwnerLetter(formOfTaxation, "Oświadczenie o formie opodatkowania", "_fo") { }

protected:
    QStringList Body() const override
    {
        return letter(
            {"<P>Oświadczam, że w roku #Rok# moje przychody (dochody) są opodatkowane:</P>", "<P>#Treść#</P>"});
    }
};

class NoArrearsRequest : public OwnerLetter {
public:
    NoArrearsRequest() : OwnerLetter(noArrears, "Wniosek o wydanie zaświadczenia o niezaleganiu", "_nz") { }

protected:
    QStringList Body() const override
    {
        return letter({"<P>Proszę o wydanie zaświadczenia o niezaleganiu w podatkach.</P>",
                       "<P>Zaświadczenie jest mi potrzebne w celu: #Treść#</P>"});
    }
};

} // namespace

void registerOwnerLetters()
{
    RegisterDocument(std::make_shared<FormOfTaxationStatement>());
    RegisterDocument(std::make_shared<NoArrearsRequest>());
}
