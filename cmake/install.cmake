# What a site gets: "programs" builds it, "cmake --install" puts it into a tree that any login can use. The programs find
# their libraries, modules and files from the place where they lie.
set(programs dravik orderfetch_program menuhook_program meterlink_program metercounts kiptransfer pdfpages sheetcells
  djvupages settings_tool fileinfo queuewatch ripfile viewfile)
set(libraries platform tableconnect devices_rcl devices_plottercomm devices_printerxml windows_orderbridge
  devices_stocklist render_modules_hpdrlgl render_modules_rasterband webform)

add_custom_target(programs DEPENDS ${programs} ${libraries} tallytrack_plugin default_pens)
install(TARGETS ${programs} RUNTIME DESTINATION bin)
install(TARGETS ${libraries} LIBRARY DESTINATION lib/dravik)
install(TARGETS tallytrack_plugin LIBRARY DESTINATION lib/dravik/tracking)
install(DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/pensets DESTINATION share/dravik)
