#include "edecl/xades.h"

#include "base/clock.h"
#include "base/errors.h"
#include "edecl/certificate.h"
#include "edecl/xml.h"
#include <QCryptographicHash>
#include <libxml/c14n.h>
#include <openssl/x509.h>
#include <xmlsec/crypto.h>
#include <xmlsec/errors.h>
#include <xmlsec/xmldsig.h>
#include <xmlsec/xmltree.h>

namespace {

const QString dsNamespace = "http://www.w3.org/2000/09/xmldsig#";
const QString xadesNamespace = "http://uri.etsi.org/01903/v1.3.2#";
const QString canonicalForm = "http://www.w3.org/TR/2001/REC-xml-c14n-20010315";
const QString sha256 = "http://www.w3.org/2001/04/xmlenc#sha256";

using Document = std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)>;

Document parsed(const QByteArray &xml)
{
    Document document(xmlReadMemory(xml.constData(), int(xml.size()), nullptr, nullptr,
                                    XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING),
                      xmlFreeDoc);
    if (!document)
        throw Error("Dokument nie jest poprawnym plikiem XML.");
    return document;
}

// --- Names and numbers as signatures write them

QString escapedPart(const QString &text)
{
    QString escaped;
    for (int i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        if (QStringLiteral("\"+,;<>\\").contains(c) || (i == 0 && (c == '#' || c == ' '))
            || (i == text.size() - 1 && c == ' '))
            escaped += '\\';
        escaped += c;
    }
    return escaped;
}

/// "CN=Jan" for the few types of parts that every reader knows; others as "2.5.4.97=#0C10…", the hex of their DER.
QString issuerPart(X509_NAME_ENTRY *part)
{
    static const QHash<int, QString> known{{NID_commonName, "CN"},
                                           {NID_localityName, "L"},
                                           {NID_stateOrProvinceName, "ST"},
                                           {NID_organizationName, "O"},
                                           {NID_organizationalUnitName, "OU"},
                                           {NID_countryName, "C"},
                                           {NID_streetAddress, "STREET"},
                                           {NID_domainComponent, "DC"},
                                           {NID_userId, "UID"}};
    const ASN1_OBJECT *type = X509_NAME_ENTRY_get_object(part);
    ASN1_STRING *value = X509_NAME_ENTRY_get_data(part);
    unsigned char *bytes = nullptr;
    if (const QString name = known.value(OBJ_obj2nid(type)); !name.isEmpty()) {
        const int size = ASN1_STRING_to_UTF8(&bytes, value);
        const QString text = QString::fromUtf8(reinterpret_cast<char *>(bytes), std::max(size, 0));
        OPENSSL_free(bytes);
        return name + '=' + escapedPart(text);
    }
    char number[80];
    OBJ_obj2txt(number, sizeof number, type, 1);
    ASN1_TYPE whole{};
    whole.type = value->type;
    whole.value.asn1_string = value;
    const int size = i2d_ASN1_TYPE(&whole, &bytes);
    const QByteArray der(reinterpret_cast<char *>(bytes), std::max(size, 0));
    OPENSSL_free(bytes);
    return QString(number) + "=#" + QString::fromLatin1(der.toHex().toUpper());
}

/// The last part first; parts of one set are joined by "+".
QString issuerName(const X509 *certificate)
{
    const X509_NAME *name = X509_get_issuer_name(certificate);
    QString text;
    int lastSet = -1;
    for (int i = X509_NAME_entry_count(name) - 1; i >= 0; --i) {
        X509_NAME_ENTRY *part = X509_NAME_get_entry(name, i);
        const int set = X509_NAME_ENTRY_set(part);
        if (!text.isEmpty())
            text += set == lastSet ? '+' : ',';
        text += issuerPart(part);
        lastSet = set;
    }
    return text;
}

QString serialNumber(const X509 *certificate) // longer than any integer type
{
    BIGNUM *number = ASN1_INTEGER_to_BN(X509_get0_serialNumber(certificate), nullptr);
    char *decimal = BN_bn2dec(number);
    const QString text = decimal;
    OPENSSL_free(decimal);
    BN_free(number);
    return text;
}

// --- The canonical form, in which digests are taken

int isBelow(void *top, xmlNodePtr node, xmlNodePtr parent)
{
    const bool isPart = node->type == XML_NAMESPACE_DECL || node->type == XML_ATTRIBUTE_NODE;
    for (xmlNodePtr above = isPart ? parent : node; above; above = above->parent)
        if (above == top)
            return 1;
    return 0;
}

/// Of one element, with the namespaces that it has from above.
QByteArray canonical(xmlNodePtr element)
{
    const std::unique_ptr<xmlOutputBuffer, decltype(&xmlOutputBufferClose)> buffer(xmlAllocOutputBuffer(nullptr),
                                                                                   xmlOutputBufferClose);
    if (xmlC14NExecute(element->doc, isBelow, element, XML_C14N_1_0, nullptr, 0, buffer.get()) < 0)
        throw Error("Nie można przygotować dokumentu do podpisu.");
    return {reinterpret_cast<const char *>(xmlOutputBufferGetContent(buffer.get())),
            qsizetype(xmlOutputBufferGetSize(buffer.get()))};
}

QString digest(const QByteArray &data)
{
    return QString::fromLatin1(QCryptographicHash::hash(data, QCryptographicHash::Sha256).toBase64());
}

// --- The signature around the document

XmlElement reference(const QString &target)
{
    XmlElement reference("ds:Reference");
    reference.setAttribute("URI", '#' + target);
    reference.add("ds:Transforms").add("ds:Transform").setAttribute("Algorithm", canonicalForm);
    reference.add("ds:DigestMethod").setAttribute("Algorithm", sha256);
    reference.add("ds:DigestValue");
    return reference;
}

/// Who signs and when, which is signed too.
XmlElement signedProperties(const QByteArray &der)
{
    const auto certificate = x509From(der);
    XmlElement properties("xades:SignedProperties");
    properties.setAttribute("Id", "Wlasciwosci");
    XmlElement &ofSignature = properties.add("xades:SignedSignatureProperties");
    ofSignature.add("xades:SigningTime", Clock::now().toUTC().toString("yyyy-MM-ddTHH:mm:ssZ"));
    XmlElement &signer = ofSignature.add("xades:SigningCertificate").add("xades:Cert");
    XmlElement &certDigest = signer.add("xades:CertDigest");
    certDigest.add("ds:DigestMethod").setAttribute("Algorithm", sha256);
    certDigest.add("ds:DigestValue", digest(der));
    XmlElement &issuer = signer.add("xades:IssuerSerial");
    issuer.add("ds:X509IssuerName", issuerName(certificate.get()));
    issuer.add("ds:X509SerialNumber", serialNumber(certificate.get()));
    XmlElement &format = properties.add("xades:SignedDataObjectProperties").add("xades:DataObjectFormat");
    format.setAttribute("ObjectReference", "#Odwolanie");
    format.add("xades:MimeType", "text/xml");
    return properties;
}

/// On one line: the blanks between elements would be signed too.
QByteArray emptySignature(const QByteArray &certificate)
{
    XmlElement signature("ds:Signature");
    signature.setAttribute("xmlns:ds", dsNamespace);
    signature.setAttribute("Id", "Podpis");
    XmlElement &info = signature.add("ds:SignedInfo");
    info.add("ds:CanonicalizationMethod").setAttribute("Algorithm", canonicalForm);
    info.add("ds:SignatureMethod").setAttribute("Algorithm", "http://www.w3.org/2001/04/xmldsig-more#rsa-sha256");
    info.children.push_back(reference("Dokument"));
    info.children.back().setAttribute("Id", "Odwolanie");
    info.children.push_back(reference("Wlasciwosci"));
    info.children.back().setAttribute("Type", "http://uri.etsi.org/01903#SignedProperties");
    signature.add("ds:SignatureValue");
    signature.add("ds:KeyInfo")
        .add("ds:X509Data")
        .add("ds:X509Certificate", QString::fromLatin1(certificate.toBase64()));
    XmlElement &qualifying = signature.add("ds:Object").add("xades:QualifyingProperties");
    qualifying.setAttribute("xmlns:xades", xadesNamespace);
    qualifying.setAttribute("Target", "#Podpis");
    qualifying.children.push_back(signedProperties(certificate));
    XmlElement &object = signature.add("ds:Object");
    object.setAttribute("Id", "Dokument");
    object.setAttribute("MimeType", "text/xml");
    return signature.toString().toUtf8();
}

/// The element of that name at or behind `from` or below these, and with that Id where one is asked for.
xmlNodePtr find(xmlNodePtr from, const char *name, const QByteArray &id = {})
{
    for (xmlNodePtr node = from; node; node = node->next) {
        if (node->type != XML_ELEMENT_NODE)
            continue;
        const std::unique_ptr<xmlChar, xmlFreeFunc> nodeId(xmlGetNoNsProp(node, BAD_CAST "Id"), xmlFree);
        if ((!name || xmlStrEqual(node->name, BAD_CAST name))
            && (id.isEmpty() || xmlStrEqual(nodeId.get(), BAD_CAST id.constData())))
            return node;
        if (xmlNodePtr below = find(node->children, name, id))
            return below;
    }
    return nullptr;
}

void setText(xmlNodePtr element, const QString &text)
{
    xmlNodeSetContent(element, BAD_CAST text.toLatin1().constData()); // Base64
}

// --- Checking

void startChecking()
{
    xmlSecErrorsSetCallback([](auto...) {}); // else it writes to the terminal
    static const bool ready = xmlSecInit() >= 0 && xmlSecCryptoAppInit(nullptr) >= 0 && xmlSecCryptoInit() >= 0;
    if (!ready)
        throw Error("Nie można uruchomić sprawdzania podpisów.");
}

/// A document is read as its signature tells, before that one is checked: by programs in it too, and from addresses
/// that they name. So only what receipts and declarations use is done.
void allowOnlyPlainReading(xmlSecDSigCtx &context)
{
    for (const xmlSecTransformId way : {xmlSecTransformInclC14NId, xmlSecTransformInclC14NWithCommentsId,
                                        xmlSecTransformSha1Id, xmlSecTransformSha256Id})
        xmlSecDSigCtxEnableReferenceTransform(&context, way);
    for (const xmlSecTransformId way : {xmlSecTransformInclC14NId, xmlSecTransformInclC14NWithCommentsId,
                                        xmlSecTransformRsaSha1Id, xmlSecTransformRsaSha256Id})
        xmlSecDSigCtxEnableSignatureTransform(&context, way);
    context.enabledReferenceUris = xmlSecTransformUriTypeSameDocument; // no files, no network
    context.flags |= XMLSEC_DSIG_FLAGS_IGNORE_MANIFESTS;
}

/// How often the document is read whole, at most: for each reference, and for each of its transformations.
unsigned long readingsFor(xmlNodePtr info)
{
    unsigned long readings = 0;
    for (xmlNodePtr part = xmlFirstElementChild(info); part; part = xmlNextElementSibling(part))
        readings += 1 + xmlChildElementCount(xmlFirstElementChild(part));
    return readings;
}

/// The object around the content; nothing when the signature doesn't hold.
xmlNodePtr checkedPart(xmlNodePtr signature)
{
    const xmlNodePtr info = xmlFirstElementChild(signature);
    if (!info || readingsFor(info) > 20) // those of the document and of who signed it
        return {};
    const std::unique_ptr<xmlSecKeysMngr, decltype(&xmlSecKeysMngrDestroy)> keys(xmlSecKeysMngrCreate(),
                                                                                 xmlSecKeysMngrDestroy);
    xmlSecCryptoAppDefaultKeysMngrInit(keys.get());
    const std::unique_ptr<xmlSecDSigCtx, decltype(&xmlSecDSigCtxDestroy)> context(xmlSecDSigCtxCreate(keys.get()),
                                                                                  xmlSecDSigCtxDestroy);
    context->keyInfoReadCtx.flags |= XMLSEC_KEYINFO_FLAGS_X509DATA_DONT_VERIFY_CERTS;
    allowOnlyPlainReading(*context);
    // Only a certificate may say what key it was, not a bare key beside it.
    xmlSecPtrListAdd(&context->keyInfoReadCtx.enabledKeyData,
                     const_cast<xmlSecPtr>(static_cast<const void *>(xmlSecKeyDataX509Id)));
    if (xmlSecDSigCtxVerify(context.get(), signature) < 0 || context->status != xmlSecDSigStatusSucceeded)
        return {};
    for (xmlNodePtr part = xmlFirstElementChild(info); part; part = xmlNextElementSibling(part)) {
        const std::unique_ptr<xmlChar, xmlFreeFunc> uri(xmlGetNoNsProp(part, BAD_CAST "URI"), xmlFree);
        // Others may have the same Id: this is the one whose digest was checked.
        const xmlAttrPtr id = uri && *uri == '#' ? xmlGetID(signature->doc, uri.get() + 1) : nullptr;
        if (id && xmlStrEqual(id->parent->name, BAD_CAST "Object")) // else it tells who signed, and when
            return id->parent;
    }
    return {};
}

} // namespace

QByteArray signedDocument(const QByteArray &document, const QByteArray &certificate,
                          const std::function<QByteArray(const QByteArray &data)> &sign)
{
    const Document given = parsed(document);
    // The gateway wants the document itself in canonical order, not only its digest.
    const Document ordered = parsed(canonical(xmlDocGetRootElement(given.get())));
    const Document result = parsed(emptySignature(certificate));
    xmlNodePtr root = xmlDocGetRootElement(result.get());
    xmlAddChild(xmlGetLastChild(root), xmlDocCopyNode(xmlDocGetRootElement(ordered.get()), result.get(), 1));

    xmlNodePtr info = find(root, "SignedInfo");
    xmlNodePtr ofDocument = find(info->children, "Reference");
    setText(find(ofDocument->children, "DigestValue"), digest(canonical(find(root, "Object", "Dokument"))));
    setText(find(ofDocument->next->children, "DigestValue"), digest(canonical(find(root, "SignedProperties"))));
    setText(find(root, "SignatureValue"), QString::fromLatin1(sign(canonical(info)).toBase64()));

    xmlChar *bytes = nullptr;
    int size = 0;
    xmlDocDumpMemoryEnc(result.get(), &bytes, &size, "UTF-8");
    const QByteArray finished(reinterpret_cast<char *>(bytes), size);
    xmlFree(bytes);
    return finished;
}

QByteArray checkSignature(const QByteArray &document)
{
    startChecking();
    const Document signedXml = parsed(document);
    xmlNodePtr root = xmlDocGetRootElement(signedXml.get());
    xmlNodePtr signature = xmlSecFindNode(root, xmlSecNodeSignature, xmlSecDSigNs);
    if (!signature)
        throw Error("Dokument nie jest podpisany.");
    const xmlNodePtr object = checkedPart(signature);
    xmlNodePtr content = object ? xmlFirstElementChild(object) : nullptr;
    if (!content)
        throw Error("Podpis dokumentu jest nieprawidłowy albo dokument zmieniono po podpisaniu.");

    return canonical(content);
}
