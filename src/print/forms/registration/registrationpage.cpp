/*
 * Turns the numbered rows of registration forms into the boxes of a `FormPage`. `writeForm` makes
 * one page object after another, lets the form's function for that page fill it, and saves it.
 * Those functions pass the box numbers themselves and the object keeps no running count, so adding
 * or dropping a box means renumbering the calls after it. Addresses, accounts, places and office
 * sections all end in `boxes`, which puts the numbers before the labels.
 */
#include "print/forms/registration/registrationpage.h"


RegistrationPage::RegistrationPage(Printout &printout, int document, const RegistrationForm &form, int number,
                                   const Row &values)
    : FormPage(printout, document, {.form = form.symbol, .variant = form.version},
               {.file = form.file,
                .pages = int(form.pages.size()),
                .styles = WriteNipFormCss,
                .title = form.title,
                .tag = form.version > 0},
               number, values),
      m_document(document)
{
}

// A box takes the next number whether or not it has a name. A missing label becomes what follows
// the first dot of the name: "firm.Imię os. reprez." gives "Imię os. reprez.". A name without a
// dot has nothing to give, so it needs a label of its own.
void RegistrationPage::boxes(int first, std::vector<FormBox> boxes)
{
    for (FormBox &box : boxes) {
        const Html label = box.label.isEmpty() ? Html(QString(box.name).section(u'.', 1)) : box.label;
        box.label = Html(first++) + ". " + label;
        if (box.name.isEmpty())
            box.name = "-";
    }
    FormPage::boxes(std::move(boxes));
}

void RegistrationPage::address(int first, const QByteArray &whose)
{
    // The order matters: the overload below picks the parts by their index.
    std::array<QByteArray, 10> parts = {"country", "voivodeship", "county", "municipality", "street",
                                        "houseNo", "flatNo",      "town",   "postCode",     "postOffice"};
    for (QByteArray &part : parts)
        part.prepend(whose + '.');
    address(first, parts);
}

// Uses ten numbers in rows of three, four and three. From 15 these are 15 to 17, 18 to 21 and 22
// to 24, so the caller goes on at `first` + 10.
void RegistrationPage::address(int first, const std::array<QByteArray, 10> &parts)
{
    boxes(first, {{parts[0], "Kraj", 23}, {parts[1], "Województwo", 62}, {parts[2], "Powiat"}});
    boxes(first + 3,
          {{parts[3], "Gmina", 28}, {parts[4], "Ulica", 76}, {parts[5], "Nr domu", 88}, {parts[6], "Nr lokalu"}});
    boxes(first + 7, {{parts[7], "Miejscowość", 43}, {parts[8], "Kod pocztowy", 62}, {parts[9], "Poczta"}});
}

void RegistrationPage::subjectAddress(int first)
{
    group("B.2. ADRES SIEDZIBY* / AKTUALNY ADRES ZAMIESZKANIA**");
    address(first, "subject");
}

void RegistrationPage::account(int first, const QByteArray &which, const std::pair<QByteArray, Html> &mark,
                               const Html &bank)
{
    boxes(first, {{{}, "Kraj siedziby banku (oddziału)", 30}, {which + ".Bank", bank}});
    boxes(first + 2, {{which + ".holder", "Posiadacz rachunku"}});
    std::vector<FormBox> last = {{which + ".number", "Pełny numer rachunku"}};
    // With a mark, the account number ends at 76 to leave room for it, and the mark becomes box
    // `first` + 4. `this->` is needed because the parameter hides the method.
    if (!mark.first.isEmpty()) {
        last.front().to = 76;
        last.push_back(this->mark(mark.first, mark.second));
    }
    boxes(first + 3, std::move(last));
}

void RegistrationPage::place(int first, const QByteArray &which, const Html &reason, const Html &unusual,
                             const Html &stop)
{
    options(first, reason, which + ".Aktywny",
            {Html("1. prowadzenie działalności pod tym adresem") + stop,
             Html("2. zakończenie działalności pod tym adresem") + stop},
            30);
    address(first + 1, which);
    boxes(first + 11, {{which + ".Adres_nietypowy", unusual}});
}

void RegistrationPage::head(std::vector<FormBox> boxes)
{
    int number = 1;
    for (FormBox &box : boxes) {
        // Only a box with a label uses up a number. One without leaves no gap, so the page goes on
        // with the number after the last labelled box.
        if (!box.label.isEmpty())
            box.label = Html(number++) + ". " + box.label;
        if (box.name.isEmpty())
            box.name = "-";
    }
    headBoxes(std::move(boxes), "100%");
}

void RegistrationPage::options(int number, const Html &label, const QByteArray &value, const std::vector<Html> &texts,
                               int blanks)
{
    boxes(number, {choiceBox(value, label, texts, 0, blanks)});
}

void RegistrationPage::marks(int first, const std::vector<Mark> &marks)
{
    for (const auto &[value, text] : marks) {
        row({{.look = {.css = "stylLTR", .bg = CellBgWhite},
              .content = div("Naglowek", check(Html(first) + ". " + text, isOn(value)))}});
        ++first;
    }
}

// Each mark follows its own value, so several can be set at once, unlike in `options`.
void RegistrationPage::markList(int number, const Html &label, const std::vector<Mark> &marks)
{
    std::vector<Html> checks;
    for (const auto &[value, text] : marks)
        checks.push_back(check(text, isOn(value)));
    markList(number, label, checks);
}

void RegistrationPage::markList(int number, const Html &label, const std::vector<Html> &checks)
{
    Html lines;
    for (const Html &check : checks)
        lines += div("Naglowek", check);
    row({{.look = {.css = "stylLTR", .bg = CellBgWhite},
          .content = div("Naglowek", Html(number) + ". " + label) + lines}});
}

FormBox RegistrationPage::office(const Html &label, int to) const
{
    return {.label = label, .to = to, .content = Html("&nbsp;"), .bg = CellBgNormal};
}

FormBox RegistrationPage::mark(const QByteArray &value, const Html &label, int to, const Html &text) const
{
    return {.name = value, .label = label, .to = to, .content = check(text, isOn(value))};
}

FormBox RegistrationPage::choiceBox(const QByteArray &value, const Html &label, const std::vector<Html> &texts, int to,
                                    int blanks) const
{
    return {.name = value, .label = label, .to = to, .content = choice(value, texts, blanks)};
}

void RegistrationPage::officeSection(const Html &title, int first, int height, const std::vector<Html> &labels)
{
    section(title);
    // `labels` must hold at least one text, the one for the remarks. `this->` reaches the method
    // that the parameter hides.
    this->height(height).boxes(first, {office(labels.front())});
    // The label at index i gets the number `first` + i. Three labels from 71 give 71 alone, then
    // 72 and 73 side by side; an even count leaves the last box alone in its row.
    for (size_t i = 1; i < labels.size(); i += 2) {
        std::vector<FormBox> pair = {office(labels[i])};
        if (i + 1 < labels.size())
            pair.push_back(office(labels[i + 1]));
        boxes(first + int(i), std::move(pair));
    }
}

void RegistrationPage::penalties()
{
    footnoteHeading("8pt", "Pouczenie:");
    footnote(
        "7pt",
        "Za wykroczenia skarbowe dotyczące obowiązków ewidencyjnych grozi kara grzywny przewidziana w art.81 Kodeksu "
        "karnego skarbowego.");
}

Html struck(const Html &text, bool out)
{
    return out ? Html("<STRIKE>") + text + "</STRIKE>" : text;
}

void writeForm(Printout &printout, int document, const RegistrationForm &form, const Row &values)
{
    // The index starts at 0, the page number at 1.
    for (size_t i = 0; i < form.pages.size(); ++i) {
        RegistrationPage page(printout, document, form, int(i) + 1, values);
        form.pages[i](page);
        page.save();
    }
}
