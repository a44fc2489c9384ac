#pragma once

#include <QList>
#include <QString>
#include <functional>

class IniFile;
class IniStore;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QSpinBox;
class RadioBox;

/// Controls that each show one key of a settings file. Nothing is written before `save`, and then all in one write.
class SettingControls {
public:
    struct Key {
        QString section;
        QString name;
    };
    enum class Path { File, Folder };

    explicit SettingControls(IniStore &file) : m_file(file) { }

    QCheckBox *flag(const Key &key, const QString &caption, bool byDefault);
    QCheckBox *oppositeFlag(const Key &key, const QString &caption); ///< ticked while the key is false or missing
    RadioBox *choice(const Key &key, const QString &title, const QStringList &texts, int byDefault);
    QSpinBox *number(const Key &key, int byDefault, int most); ///< from 0
    QLineEdit *text(const Key &key, const QString &byDefault = {});
    QComboBox *oneOf(const Key &key, const QStringList &texts, const QString &byDefault); ///< a text of a list
    QLineEdit *path(const Key &key, Path kind, const QString &byDefault = {}); ///< with a button that looks for it
    /// A password: never shown, and kept under this name among the secrets in place of the file. It belongs to the
    /// server, "host:port", that the user sees beside it.
    QLineEdit *secret(const QString &name, const std::function<QString()> &server);

    void save() const;

private:
    template <class Read> void keep(const Key &key, Read read);

    IniStore &m_file;
    QList<std::function<void(IniFile &)>> m_writes;
    QList<std::function<void()>> m_secrets;
};
