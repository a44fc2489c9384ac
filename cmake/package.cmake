# ./package: a Debian package for computers that don't compile. It installs what src/ names with install().
set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
set(CPACK_STRIP_FILES ON)
set(CPACK_PACKAGE_NAME lidvar)
set(CPACK_PACKAGE_CONTACT "Lidvar <lidvar@localhost>")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "bookkeeping for small Polish firms and accounting offices")
set(CPACK_PACKAGE_DESCRIPTION "Tax revenue and expense ledger, VAT, income tax and ZUS of the owners,
cash and bank, settlements, transfers, fixed assets, official forms.
lidvar-server makes a computer keep the books of an office.

Księgowość małych firm i biur rachunkowych: księga przychodów i rozchodów,
VAT, podatek dochodowy i ZUS właścicieli, kasa i bank, rozrachunki, przelewy,
środki trwałe, formularze urzędowe.
lidvar-server przygotowuje komputer, który przechowuje dane biura.")
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION misc)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON) # the libraries it is linked with; below is what it opens by itself
set(CPACK_DEBIAN_PACKAGE_DEPENDS
    "libqt6svg6, libqt6sql6-odbc, tdsodbc, qt6-translations-l10n, breeze-icon-theme, fonts-liberation")
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "xdg-utils, qt6-wayland")
install(FILES ${PROJECT_SOURCE_DIR}/share/copyright DESTINATION share/doc/lidvar)
install(FILES ${PROJECT_BINARY_DIR}/changelog.Debian.gz DESTINATION share/doc/lidvar OPTIONAL) # made by ./package
foreach(page lidvar.1 lidvar-server.8)
  set(packed ${PROJECT_BINARY_DIR}/${page}.gz)
  install(CODE "execute_process(COMMAND gzip -9nc \"${PROJECT_SOURCE_DIR}/share/${page}\" OUTPUT_FILE \"${packed}\")")
  string(REGEX REPLACE ".*\\." "" section ${page})
  install(FILES ${packed} DESTINATION share/man/man${section})
endforeach()
include(CPack)
