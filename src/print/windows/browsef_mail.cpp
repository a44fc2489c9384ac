#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/settings.h"
#include "data/dm.h"
#include "mail/windows/saveallfakt.h"
#include "mail/windows/send.h"
#include "mail/windows/sendallfakt.h"
#include "print/windows/browsef.h"
#include <algorithm>

// What leaves the preview by mail, and series that are saved.

static QString sendAllCaption(const QString &recipients)
{
    for (const QString caption :
         {"Wyślij jako e-mail do poszczególnych kontrahentów", "Wyślij jako e-mail do poszczególnych firm",
          "Wyślij jako e-mail do poszczególnych właścicieli"})
        if (caption.endsWith(' ' + recipients))
            return caption;
    return {};
}

void TBrowseF::offerMail()
{
    const QString hint = sendAllCaption(m_printout->recipients);
    SendAllBtn->setText(hint);
    SendAllBtn->setToolTip(hint);
    SendAllBtn->setVisible(m_printout->hasPageList() && !hint.isEmpty());
    miSaveAll->setVisible(m_printout->isSeries());
}

/// Whether its documents are for several people, who may not see each other's.
static bool isForSeveral(const Printout &printout)
{
    if (!printout.isSeries())
        return false;
    const PrintoutDocument &first = printout.documents().front();
    return std::ranges::any_of(printout.documents(),
                               [&first, address = recipientOf(first)](const PrintoutDocument &one) {
                                   return recipientOf(one) != address || (address.isEmpty() && one.name != first.name);
                               });
}

/// The documents that concern the firm go to the firm, others to whom they are written for.
QString TBrowseF::usualRecipient() const
{
    if (isForSeveral(*m_printout)) // they all go to whoever is named
        return {};
    const PrintoutDocument &shown = m_printout->documents()[size_t(m_document)];
    const QString own = recipientOf(shown);
    if (!own.isEmpty() || !contractorOf(shown).isEmpty()) // else a debtor's letter would go to whom the last mail went
        return own;
    constexpr struct {
        int from, to;
    } firms[] = {{200, 220}, {228, 235}, {239, 239}, {241, 241}, {243, 252}, {255, 256},
                 {258, 261}, {300, 301}, {400, 413}, {760, 761}, {800, 800}};
    const int kind = m_printout->kind > 1000 ? m_printout->kind - 1000 : m_printout->kind;
    const bool ofFirm =
        std::ranges::any_of(firms, [&](const auto &some) { return some.from <= kind && kind <= some.to; });
    const QString firm = ofFirm && isDatabaseOpen() && session().firm().number > 0
        ? DM().CurrentFirmValue("Email").toString()
        : QString();
    return firm.isEmpty() ? IniReadString(u"SMTP", u"EmailToSend", 1, "@") : firm;
}

void TBrowseF::SendBtnClick()
{
    const MailConnection settings(chosenMailServer()); // throws when there are none
    if (m_printout->kind == PrintKind::TaxInformation && m_printout->documents().size() > 1) {
        const Answer each = ConfirmMsg(
            "Wybierz TAK jeśli chcesz seryjnie rozesłać informacje o podatkach do wszystkich " + m_printout->recipients
                + ".\r\rWybierz NIE jeśli chcesz wysłać wszystkie przygotowane informacje na jeden wskazany adres.",
            Buttons::YesNoCancel);
        if (each == Answer::Yes)
            return SendAllBtnClick();
        if (each != Answer::No
            || !userAgrees("Czy na pewno chcesz wysłać wszystkie informacje na JEDEN wskazany adres mailowy?")
            || ConfirmMsg("Wybrałeś opcję, która spowoduje wysłanie wszystkich przygotowanych informacji na JEDEN "
                          "wskazany adres mailowy. Może to spowodować, że informacje zostaną przesłane do niepowołanej "
                          "osoby. Rezygnujesz z wykonania tej operacji?")
                != Answer::No)
            return;
    } else if (isForSeveral(*m_printout)
               && !confirmed(QString("Pod jeden wskazany adres zostaną wysłane wszystkie dokumenty tego wydruku (%1), "
                                     "także te, które są dla innych adresatów. Kontynuować?")
                                 .arg(m_printout->documents().size())))
        return;
    TfrmSend({*m_printout, *m_sheets, m_document}, usualRecipient()).Execute(this);
}

void TBrowseF::SendAllBtnClick()
{
    const MailConnection settings(chosenMailServer());
    TfrmSendAllFakt({*m_printout, *m_sheets, m_document}).Execute(this);
}

void TBrowseF::miSaveAllClick()
{
    TfrmSaveAllFakt({*m_printout, *m_sheets, m_document}).Execute(this);
}
