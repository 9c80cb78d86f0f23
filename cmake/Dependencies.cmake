# Everything that the project calls and does not write itself. The Debian packages are in packages.txt;
# those that only the tests need are in tests/packages.txt.

find_package(Threads REQUIRED)
find_package(Boost 1.81 REQUIRED CONFIG COMPONENTS json)
find_package(OpenSSL 3 REQUIRED)
find_package(CURL REQUIRED)
find_package(ZLIB REQUIRED)
find_package(SQLite3 REQUIRED)
find_package(PkgConfig REQUIRED)

pkg_check_modules(GLIB REQUIRED IMPORTED_TARGET glib-2.0 gio-2.0 gio-unix-2.0)
pkg_check_modules(X11 REQUIRED IMPORTED_TARGET x11 xext xrandr xfixes xi xcomposite xdamage xrender)
pkg_check_modules(DBUSMENU REQUIRED IMPORTED_TARGET dbusmenu-glib-0.4)
pkg_check_modules(CAIRO REQUIRED IMPORTED_TARGET cairo cairo-xlib)
pkg_check_modules(PANGO REQUIRED IMPORTED_TARGET pangocairo pangoft2)
pkg_check_modules(RSVG REQUIRED IMPORTED_TARGET librsvg-2.0)
pkg_check_modules(PIXBUF REQUIRED IMPORTED_TARGET gdk-pixbuf-2.0)
pkg_check_modules(ATSPI REQUIRED IMPORTED_TARGET atspi-2 atk atk-bridge-2.0)
pkg_check_modules(VLC REQUIRED IMPORTED_TARGET libvlc)
pkg_check_modules(QRENCODE REQUIRED IMPORTED_TARGET libqrencode)
pkg_check_modules(LZ4 REQUIRED IMPORTED_TARGET liblz4)
pkg_check_modules(GLOG REQUIRED IMPORTED_TARGET libglog)
pkg_check_modules(SYSTEMD REQUIRED IMPORTED_TARGET libsystemd)

add_library(soci INTERFACE)
target_link_libraries(soci INTERFACE soci_core soci_sqlite3 SQLite::SQLite3)

find_path(FREEIMAGE_INCLUDE_DIR FreeImage.h REQUIRED) # the library is loaded when it is needed
