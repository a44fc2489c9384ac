#include "edecl/pdfsignature.h"

#include "base/clock.h"
#include "base/errors.h"
#include <map>
#define POINTERHOLDER_TRANSITION 4 // standard pointers only
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>

namespace {

using Object = QPDFObjectHandle;
constexpr int signatureRoom = 16384; ///< bytes: a chain of certificates takes some 6000

/// New and changed objects behind the end of a document, and the list of their places.
class Update {
public:
    Update(QPDF &pdf, const QByteArray &document) : m_pdf(pdf), m_bytes(document)
    {
        if (!m_bytes.endsWith('\n'))
            m_bytes += '\n';
    }

    Object newObject() { return m_pdf.makeIndirectObject(Object::newDictionary()); }
    /// Answers the document, to write the object's contents behind it.
    QByteArray &begin(Object object)
    {
        m_places[object.getObjectID()] = {m_bytes.size(), object.getGeneration()};
        return m_bytes +=
            QByteArray::number(object.getObjectID()) + ' ' + QByteArray::number(object.getGeneration()) + " obj\n";
    }
    void write(Object object, const std::string &contents)
    {
        begin(object) += QByteArray::fromStdString(contents) + "\nendobj\n";
    }
    void write(Object object) { write(object, object.unparseResolved()); }

    QByteArray finish();

private:
    struct Place {
        qsizetype offset;
        int generation;
    };
    Object size() const { return Object::newInteger(qlonglong(m_pdf.getObjectCount()) + 1); }

    QPDF &m_pdf;
    QByteArray m_bytes;
    std::map<int, Place> m_places; ///< by number
};

/// The list of places is a table or a stream, as in the document: not every reader takes both in one file.
QByteArray Update::finish()
{
    const qsizetype last = m_bytes.lastIndexOf("startxref") + 9;
    const qsizetype previous = m_bytes.mid(last, m_bytes.indexOf("%%EOF", last) - last).trimmed().toLongLong();
    const qsizetype place = m_bytes.size();
    Object trailer = Object::newDictionary();
    for (const char *key : {"/Root", "/Info", "/ID"})
        if (m_pdf.getTrailer().hasKey(key))
            trailer.replaceKey(key, m_pdf.getTrailer().getKey(key));
    trailer.replaceKey("/Prev", Object::newInteger(previous));

    if (m_bytes.mid(previous, 20).trimmed().startsWith("xref")) {
        m_bytes += "xref\n";
        for (const auto &[number, at] : m_places)
            m_bytes += QByteArray::number(number) + " 1\n" + QByteArray::number(at.offset).rightJustified(10, '0') + ' '
                + QByteArray::number(at.generation).rightJustified(5, '0') + " n \n";
        trailer.replaceKey("/Size", size());
        m_bytes += "trailer\n" + QByteArray::fromStdString(trailer.unparse()) + '\n';
    } else {
        Object list = newObject();
        m_places[list.getObjectID()] = {place, 0};
        Object index = Object::newArray();
        QByteArray places;
        for (const auto &[number, at] : m_places) {
            index.appendItem(Object::newInteger(number));
            index.appendItem(Object::newInteger(1));
            places += '\1';
            for (int byte = 7; byte >= 0; --byte)
                places += char(at.offset >> 8 * byte);
            places += char(at.generation >> 8);
            places += char(at.generation);
        }
        trailer.replaceKey("/Type", Object::newName("/XRef"));
        trailer.replaceKey("/W", Object::parse("[1 8 2]"));
        trailer.replaceKey("/Index", index);
        trailer.replaceKey("/Size", size());
        trailer.replaceKey("/Length", Object::newInteger(places.size()));
        write(list, trailer.unparse() + "\nstream\n" + places.toStdString() + "\nendstream");
    }
    return m_bytes += "startxref\n" + QByteArray::number(place) + "\n%%EOF\n";
}

/// Puts one more object into the list under that key.
void append(Object owner, const char *key, Object added)
{
    Object list = owner.getKey(key);
    list = Object::newArray(list.isArray() ? list.getArrayAsVector() : std::vector<Object>());
    list.appendItem(added);
    owner.replaceKey(key, list);
}

} // namespace

QByteArray signedPdf(const QByteArray &document, const SignatureCard &card)
try {
    QPDF pdf;
    pdf.setSuppressWarnings(true);
    pdf.setAttemptRecovery(false); // the places of its objects must be right
    pdf.processMemoryFile("PDF", document.constData(), size_t(document.size()));
    if (pdf.isEncrypted())
        throw Error("Nie można podpisać zakodowanego dokumentu PDF");

    Update update(pdf, document);
    Object signature = update.newObject(), field = update.newObject();
    Object page = QPDFPageDocumentHelper(pdf).getAllPages().at(0).getObjectHandle();
    Object root = pdf.getRoot(), form = root.getKey("/AcroForm");
    if (!form.isDictionary())
        root.replaceKey("/AcroForm", form = Object::newDictionary());

    // A signature that nobody sees still needs its field on some page.
    Object widget = Object::parse("<< /Type /Annot /Subtype /Widget /FT /Sig /Rect [0 0 0 0] /F 132 >>");
    widget.replaceKey("/T", Object::newString("Podpis" + std::to_string(field.getObjectID())));
    widget.replaceKey("/P", page);
    widget.replaceKey("/V", signature);
    update.write(field, widget.unparse());
    append(page, "/Annots", field);
    update.write(page);
    append(form, "/Fields", field);
    form.replaceKey("/SigFlags", Object::newInteger(3));
    if (form.isIndirect())
        update.write(form);
    update.write(root);

    // It signs every byte but its own place.
    Object facts = Object::newDictionary();
    facts.replaceKey("/Type", Object::newName("/Sig"));
    facts.replaceKey("/Filter", Object::newName("/Adobe.PPKMS"));
    facts.replaceKey("/SubFilter", Object::newName("/adbe.pkcs7.detached"));
    facts.replaceKey("/Name", Object::newUnicodeString(card.current()->subject.toStdString()));
    facts.replaceKey("/M", Object::newString(Clock::now().toUTC().toString("'D:'yyyyMMddHHmmss'Z'").toStdString()));
    QByteArray &bytes = update.begin(signature);
    bytes += QByteArray::fromStdString(facts.unparse()).chopped(2) + "/Contents ";
    const qsizetype begin = bytes.size();
    bytes += '<' + QByteArray(2 * signatureRoom, '0') + '>';
    const qsizetype end = bytes.size();
    bytes += " /ByteRange [0 " + QByteArray::number(begin) + ' ' + QByteArray::number(end) + ' ';
    const qsizetype rest = bytes.size();
    bytes += QByteArray(10, ' ') + "] >>\nendobj\n";

    QByteArray whole = update.finish();
    const QByteArray length = QByteArray::number(whole.size() - end);
    whole.replace(rest, length.size(), length);
    const QByteArray proof = card.detachedSignature(whole.first(begin) + whole.sliced(end)).toHex();
    if (proof.size() > 2 * signatureRoom)
        throw Error("Certyfikaty na karcie są zbyt długie.");
    return whole.replace(begin + 1, proof.size(), proof);
} catch (const QPDFExc &failure) {
    if (failure.getErrorCode() == qpdf_e_password)
        throw Error("Nie można podpisać zakodowanego dokumentu PDF");
    throw Error("Nie można podpisać pliku PDF: " + QString::fromStdString(failure.getMessageDetail()));
}
