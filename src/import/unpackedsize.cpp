#include "import/unpackedsize.h"

#include "base/folders.h"
#include "core/requiredvalues.h"
#include <QFileInfo>
#include <limits>

UnpackedSize::UnpackedSize(const QString &archive) : m_archive(archive)
{
    constexpr qint64 always = 64 << 20, times = 50;
    m_left = always + times * FileSizeOf(archive);
}

void UnpackedSize::add(qint64 bytes)
{
    m_left -= bytes;
    if (m_left >= 0)
        return;
    goOnOnlyIfConfirmed("Archiwum " + QFileInfo(m_archive).fileName()
                        + " rozpakowuje się do niezwykle wielu danych. Tak bywa, gdy z ksiąg wiele usunięto, ale ktoś "
                          "mógł je też przygotować po to, żeby zapełnić dysk.\r\n\r\nRozpakować je mimo to?");
    m_left = std::numeric_limits<qint64>::max();
}
