#include "core/exceptions.h"
#include "support/scripted_messages.h"

TEST(Exceptions, AreToldInPolish)
{
    struct Case {
        const char *message;
        const char *text;
        Translation::Outcome outcome = Translation::Shown;
    };
    for (const auto &[message, text, outcome] : std::initializer_list<Case>{
             {"Key violation.\r\nTable: KSIEGA", "Taka pozycja już istnieje"},
             {"Cannot focus a disabled or invisible window", "", Translation::Ignored},
             {"Field 'Nr dowodu' must have a value", "Nieokreślone pole NR DOWODU"},
             {"must have a value", "Nieokreślone pole "},
             {"Field value required.\r\nField: Miejscowość", "Nieokreślone pole MIEJSCOWOŚĆ"},
             {"'abc' is not a valid integer value for field 'Kwota'",
              "Źle wprowadzona lub zbyt duża liczba całkowita (abc) w polu KWOTA"},
             {"'abc' is not a valid integer value", "'abc' is not a valid integer value"},
             {"'12-13-2012' is not a valid date", "Źle wprowadzona data: '12-13-2012' "},
             {"Record locked by another user.\r\nTable: /b/DANE.1/KSIEGA\r\nUser: EWA",
              "Pozycja zablokowana przez innego użytkownika\rTabela: KSIĘGA\rUżytkownik: EWA\r"},
             {"Table does not exist.\r\nFile: /b/DANE.1/Ksiega.db", "Brak zbioru: /B/DANE.1/KSIEGA.DB",
              Translation::Abandoned},
             {"'25:00' is not a valid time", "Źle wprowadzona godzina: '25:00' "},
             {"PKCS#11 error code is 164", "Zablokowany PIN użytkownika"},
             {"426 ABOR command", "Operacja przerwana"},
             {"Connection refused", "Connection refused"}}) {
        const auto told = translateError(SystemError(ErrorKind::General, message), [](const QString &path) {
            return path == "/b/DANE.1/KSIEGA" ? QString("KSIĘGA") : QString();
        });
        EXPECT_EQ(told.text, text);
        EXPECT_EQ(told.outcome, outcome) << message;
    }
    EXPECT_TRUE(translateError(SystemError(ErrorKind::InvalidFloat, "'1O' is not a valid floating point value"))
                    .text.startsWith("Niedozwolona liczba"));
    EXPECT_TRUE(
        translateError(SystemError(ErrorKind::General, "Table does not exist. File or directory does not exist."))
            .text.startsWith("Wystąpił nieznany"));
}

// A write to a read-only disk must not pass for success, though typing into a read-only table is ignored.
TEST(Exceptions, AFailedWriteIsAlwaysTold)
{
    EXPECT_EQ(translateError(SystemError(ErrorKind::General, "Table is read only")).outcome, Translation::Ignored);
    EXPECT_EQ(translateError(SystemError(ErrorKind::ReadOnlyFile, "Table is read only")).outcome, Translation::Shown);
}

// What rules and files say is written for the user already, whatever words stand in it.
TEST(Exceptions, OwnTextsAreToldAsTheyAre)
{
    for (const auto &error : {Error("Kontrahent Range Rover Serwis już istnieje"),
                              Error("Nieokreślony użytkownik pojazdu"), Error(ErrorKind::KeyViolation, "Key violation"),
                              Error(ErrorKind::FileError, "Błąd otwarcia zbioru: a (No such file or directory)")}) {
        EXPECT_EQ(translateError(error).text, error.message);
        EXPECT_EQ(translateError(error).outcome, Translation::Shown) << error.message;
    }
    EXPECT_EQ(translateError(Error(ErrorKind::Fatal, "Brak miejsca")).outcome, Translation::Fatal);
    EXPECT_EQ(translateError(SystemError(ErrorKind::IndexOutOfDate, "Index is out of date\r\nFile: /b/lidvar.db")).text,
              "Uszkodzony zbiór bazy danych: /b/lidvar.db");
    SystemError typed(ErrorKind::InvalidValue, "Invalid value for field 'Kwota': x");
    typed.field = "Kwota";
    EXPECT_EQ(translateError(typed).text, "Niedozwolona wartość w polu KWOTA");
}

TEST(Exceptions, AreShownOnceAndAbortsNever)
{
    ScriptedMessages user;
    HandleException(AbortError());
    HandleException(Error(""));
    EXPECT_EQ(user.take(), "");
    HandleException(SystemError(ErrorKind::KeyViolation, "Key violation"));
    EXPECT_EQ(user.take(), "E Taka pozycja już istnieje");
    EXPECT_THROW(HandleException(SystemError(ErrorKind::TableMissing, "Table does not exist\r\nFile: a")), AbortError);
    EXPECT_EQ(user.take(), "E Brak zbioru: A");
    try {
        throw std::out_of_range("vector");
    } catch (...) {
        handleCurrentException();
    }
    EXPECT_TRUE(user.take().startsWith("E Wystąpił nieznany błąd"));
}
