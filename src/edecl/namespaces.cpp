#include "edecl/namespaces.h"

static const QString registry = "http://crd.gov.pl";
static const QString commonTypes = registry + "/xml/schematy/dziedzinowe/mf/2011/06/21/eD/DefinicjeTypy/";

/// Blanks do not matter to a reader, but have always been there: 0 means that the attachment has none.
static const struct {
    const char *element, *prefix, *path;
    int blanksBeforeParts, blanksBeforeEndOfPositions;
} attachments[] = {
    {"Wniosek_VAT-ZZ", "vzz", "/xml/schematy/dziedzinowe/mf/2012/08/28/eD/VATZZ/", 3, 4},
    {"Wniosek_VAT-ZT", "vzt", "/xml/schematy/dziedzinowe/mf/2012/08/28/eD/VATZT/", 3, 3},
    {"Zalacznik_ORD-ZU", "zzu", "/xml/schematy/dziedzinowe/mf/2011/10/07/eD/ORDZU/", 0, 0},
};

static void qualifySubject(XmlElement &subject)
{
    for (XmlElement &part : subject.children) {
        const bool isAddress = part.name.startsWith("Adres");
        XmlElement &values = isAddress ? part.children.front() : part;
        values.space(2, isAddress ? 2 : 0);
        part.qualify("etd");
    }
}

static void qualifyAttachments(XmlElement &container)
{
    for (const auto &known : attachments) {
        XmlElement *attachment = container.child(known.element);
        if (!attachment)
            continue;
        attachment->space(known.blanksBeforeParts, 0);
        attachment->child("Naglowek")->space(known.blanksBeforeParts * 2, known.blanksBeforeParts);
        attachment->child("PozycjeSzczegolowe")->space(known.blanksBeforeParts * 2, known.blanksBeforeEndOfPositions);
        attachment->qualify(known.prefix);
        attachment->setAttribute(QString("xmlns:") + known.prefix, registry + known.path);
    }
}

void addNamespaces(XmlElement &root, const QString &form)
{
    root.setAttribute("xmlns", registry + form);
    root.setAttribute("xmlns:etd", commonTypes);
    root.child("Naglowek")->blanksBefore = 1;
    qualifySubject(*root.child("Podmiot1"));
    if (XmlElement *container = root.child("Zalaczniki"))
        qualifyAttachments(*container);
}
