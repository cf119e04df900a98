# One program for each file in bench/, built by the target "bench" alone.
find_package(benchmark REQUIRED)
file(GLOB bench_sources CONFIGURE_DEPENDS bench/*.cpp)
add_custom_target(bench)
foreach(source IN LISTS bench_sources)
  cmake_path(GET source STEM name)
  add_executable(bench_${name} EXCLUDE_FROM_ALL ${source})
  target_link_libraries(bench_${name} PRIVATE qv2d benchmark::benchmark lzma snappy)
  add_dependencies(bench bench_${name})
endforeach()

# The npm packages that the scripts are measured against.
configure_file(bench/package.json package.json COPYONLY)
add_custom_command(OUTPUT node_modules/.package-lock.json
                   COMMAND npm install --no-package-lock --no-audit --no-fund
                   DEPENDS bench/package.json VERBATIM)
add_custom_target(packages DEPENDS node_modules/.package-lock.json)

target_link_libraries(bench_polylines PRIVATE polyclipping)
add_script_addons(bench/js)
add_dependencies(bench Qv2DNode ${addons} packages)
