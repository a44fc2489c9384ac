#pragma once

#include <QFileInfo>
#include <QString>

// Pictures that layouts show: <img src="logo.png">. On one computer they lie in the folder IMAGES of the database,
// where users may put them. In an office they are shared files, called "images.logo.png"; in archives, too.

/// Where pages find them. What an archive brought takes its place there first.
QString folderOfPictures();

/// Gives a picture to all who work here, and answers the name by which layouts call it. Throws where another one is
/// called so.
QString addPicture(const QString &file);

bool isPictureOfLayouts(const QString &sharedName);
QFileInfoList picturesOnDisk(); ///< those that aren't shared files
QString sharedNameOf(const QFileInfo &picture);
