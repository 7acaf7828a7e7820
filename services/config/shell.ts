/** The object that the phone shell gives its page. */
interface PhoneShell {
  isNativePlatform?(): boolean
  getPlatform?(): string
  Plugins?: { Keyboard?: ShellKeyboard; Browser?: ShellBrowser }
}

interface ShellListening {
  remove(): unknown
}

interface ShellKeyboard {
  addListener(
    name: string,
    listener: (event: { keyboardHeight: number }) => void,
  ): ShellListening | Promise<ShellListening>
}

interface ShellBrowser {
  open(options: { url: string }): Promise<void>
}

export function isDesktopHost(userAgent: string | undefined = globalThis.navigator?.userAgent): boolean {
  return /electron/i.test(userAgent ?? '') && /kestrune/i.test(userAgent ?? '')
}

/** True in a browser and in the phone shell. */
export function isWeb(): boolean {
  return !isDesktopHost()
}

export function isNativeShell(shell = findShell()): boolean {
  try {
    return shell?.isNativePlatform?.() === true || ['ios', 'android'].includes(shell?.getPlatform?.() ?? '')
  } catch {
    return false
  }
}

export function findShellKeyboard(): ShellKeyboard | undefined {
  return findShell()?.Plugins?.Keyboard
}

/** The shell's in-app browser. */
export function findShellBrowser(): ShellBrowser | undefined {
  return findShell()?.Plugins?.Browser
}

function findShell(): PhoneShell | undefined {
  return (globalThis as { Capacitor?: PhoneShell }).Capacitor
}
