/**
 * What a developer or a test may change about this runtime, from outside: the client itself must
 * not know that it runs on it. (`VYR_CHROMIUM`, which names the browser, is read by
 * tools/browsers.mjs, and `VYR_RUNTIME`, which names another build of this module, by register.cjs.)
 */
export const settings = {
  /** VYR_HEADED=1 shows the windows; they are invisible otherwise. */
  headed: process.env.VYR_HEADED === '1',
  /** As in Electron, makes the client believe that it was installed, whatever it says. */
  packaged: process.env.ELECTRON_FORCE_IS_PACKAGED !== undefined,
  /** VYR_RUNTIME_WAYLAND=1 makes the imagined desktop one that speaks Wayland; X11 is there too. */
  wayland: process.env.VYR_RUNTIME_WAYLAND === '1',
  /**
   * VYR_RUNTIME_KEYRING says what keeps secrets: `gnome_libsecret` unless set, `basic_text` for a
   * desktop without a key store, `none` for encryption that is not available at all.
   */
  keyring: process.env.VYR_RUNTIME_KEYRING ?? 'gnome_libsecret',
}
