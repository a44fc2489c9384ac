#include "core/secrets.h"

#include "base/errors.h"
#include "base/filelock.h"
#include "base/files.h"
#include "base/polish.h"
#include "core/session.h"
#include <QJsonDocument>
#include <QJsonObject>
#include <QStandardPaths>
#include <array>
#include <functional>
#include <sodium.h>

QString secretsFile()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/Lidvar/secrets.json";
}

static QJsonObject readAll()
{
    return pathExists(secretsFile()) ? QJsonDocument::fromJson(readOwnFile(secretsFile())).object() : QJsonObject();
}

/// Two databases of one user have secrets of their own.
static QString keyOf(const QString &name)
{
    return session().databaseFolder + '|' + name;
}

QString readSecret(const QString &name, const QString &server)
{
    const QJsonValue kept = readAll().value(keyOf(name));
    if (server.isEmpty())
        return kept.toString();
    return kept["server"].toString().compare(server, Qt::CaseInsensitive) == 0 ? kept["secret"].toString() : QString();
}

static void changeSecrets(const std::function<void(QJsonObject &secrets)> &change)
{
    ForceFileFolder(secretsFile());
    const auto lock = FileLock::wait(secretsFile() + ".lock");
    QJsonObject secrets = readAll();
    change(secrets);
    replaceFile(secretsFile(), QJsonDocument(secrets).toJson(), FileAccess::OnlyOwner);
}

void writeSecret(const QString &name, const QString &secret, const QString &server)
{
    changeSecrets([&](QJsonObject &secrets) {
        if (secret.isEmpty())
            secrets.remove(keyOf(name));
        else if (server.isEmpty())
            secrets.insert(keyOf(name), secret);
        else
            secrets.insert(keyOf(name), QJsonObject{{"server", server}, {"secret", secret}});
    });
}

void forgetSecrets(const QString &owner)
{
    const QString beginning = keyOf(owner + ' ');
    const QStringList names = readAll().keys();
    if (std::ranges::none_of(names, [&](const QString &name) { return name.startsWith(beginning); }))
        return;
    changeSecrets([&](QJsonObject &secrets) {
        for (const QString &name : names)
            if (name.startsWith(beginning))
                secrets.remove(name);
    });
}

static void startSodium()
{
    if (sodium_init() < 0)
        throw Error("Nie można uruchomić funkcji szyfrujących");
}

QString hashPassword(const QString &password)
{
    if (password.isEmpty())
        return {};
    startSodium();
    const QByteArray text = PolishUpperCase(password).toUtf8();
    std::array<char, crypto_pwhash_STRBYTES> hash{};
    if (crypto_pwhash_str(hash.data(), text.constData(), size_t(text.size()), crypto_pwhash_OPSLIMIT_INTERACTIVE,
                          crypto_pwhash_MEMLIMIT_INTERACTIVE)
        != 0)
        throw Error("Za mało pamięci, aby zapisać hasło");
    return QString::fromLatin1(hash.data());
}

bool verifyPassword(const QString &password, const QString &hash)
{
    if (hash.isEmpty())
        return password.isEmpty();
    startSodium();
    const QByteArray text = PolishUpperCase(password).toUtf8();
    return crypto_pwhash_str_verify(hash.toLatin1().constData(), text.constData(), size_t(text.size())) == 0;
}
