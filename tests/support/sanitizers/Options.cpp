// The leak check guesses where a driver that was loaded late keeps its thread-local storage, and now and then crashes
// on its guess at the program's end. Without the guess it still finds our leaks.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }
extern "C" const char* __lsan_default_options() { return "intercept_tls_get_addr=0:print_suppressions=0"; }

/// What libraries keep until the program ends.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\n"
           "leak:libopenxr_loader\n"
           "leak:libdbus-1\n";
}
