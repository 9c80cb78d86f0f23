# What is installed beside the programs and libraries, which their rooms put into ${VEMO_INSTALL_DIR}.

install(DIRECTORY resources DESTINATION ${VEMO_INSTALL_DIR} PATTERN gallery EXCLUDE)
install(DIRECTORY DESTINATION ${VEMO_INSTALL_DIR}/config) # for the operator's service.json

install(FILES cmake/desktop/vemo.desktop DESTINATION share/applications)
install(FILES resources/themes/default/public/vemo.svg DESTINATION share/icons/hicolor/scalable/apps)

# A link will do: the client finds its resources and libraries beside its real file.
install(DIRECTORY DESTINATION bin)
install(CODE "
  file(CREATE_LINK ../${VEMO_INSTALL_DIR}/VemoClient \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/bin/vemo\" SYMBOLIC)
  list(APPEND CMAKE_INSTALL_MANIFEST_FILES \"\${CMAKE_INSTALL_PREFIX}/bin/vemo\")")
