/** The object that the phone shell gives its page. */
interface PhoneShell {
  isNativePlatform?(): boolean
  getPlatform?(): string
}

export function isDesktopHost(userAgent: string | undefined = globalThis.navigator?.userAgent): boolean {
  return /electron/i.test(userAgent ?? '') && /kestrune/i.test(userAgent ?? '')
}

/** True in a browser and in the phone shell. */
export function isWeb(): boolean {
  return !isDesktopHost()
}

export function isNativeShell(shell = (globalThis as { Capacitor?: PhoneShell }).Capacitor): boolean {
  try {
    return shell?.isNativePlatform?.() === true || ['ios', 'android'].includes(shell?.getPlatform?.() ?? '')
  } catch {
    return false
  }
}
