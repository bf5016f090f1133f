// The leak check guesses where drivers that were loaded late keep their thread-local storage, and sometimes crashes at
// the program's end. Without the guess it still finds our leaks.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }
extern "C" const char* __lsan_default_options() { return "intercept_tls_get_addr=0:print_suppressions=0"; }

/// Memory that libraries keep until the program ends.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\n"
           "leak:libopenxr_loader\n"
           "leak:libdbus-1\n"
           "leak:libcrypto\n";
}
