/** The object that the phone shell gives its page. */
interface PhoneShell {
  isNativePlatform?(): boolean
  getPlatform?(): string
  Plugins?: {
    App?: ShellPart<AppEvents>
    Keyboard?: ShellKeyboard
    Browser?: ShellBrowser
    SecureStorage?: ShellSecureStorage
  }
}

interface ShellListening {
  remove(): unknown
}

interface ShellPart<Events> {
  addListener<Name extends keyof Events>(
    name: Name,
    listener: (event: Events[Name]) => void,
  ): ShellListening | Promise<ShellListening>
}

interface AppEvents {
  /** The phone has opened the app for a link. */
  appUrlOpen: { url: string }
  /** While somebody listens, the shell leaves it to the page what the back button does. */
  backButton: unknown
}

type ShellKeyboard = ShellPart<Record<`keyboard${'Will' | 'Did'}${'Show' | 'Hide'}`, { keyboardHeight: number }>>

interface ShellBrowser {
  open(options: { url: string }): Promise<void>
}

interface ShellSecureStorage {
  /** Resolves to null for a key that holds nothing. */
  get(key: string): Promise<unknown>
  set(key: string, value: unknown, options: typeof DEVICE_ONLY): Promise<void>
  remove(key: string): Promise<unknown>
}

/** Keeps a secret off the user's other devices, and unreadable until the phone has been unlocked once. */
export const DEVICE_ONLY = { sync: false, access: 'afterFirstUnlockThisDeviceOnly' } as const

export function isDesktopHost(userAgent: string | undefined = globalThis.navigator?.userAgent): boolean {
  return userAgent?.includes('KestruneDesktop') ?? false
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

export function isWechatBrowser(): boolean {
  return /MicroMessenger/i.test(globalThis.navigator?.userAgent ?? '')
}

export function findShellKeyboard(): ShellKeyboard | undefined {
  return findShell()?.Plugins?.Keyboard
}

export function findShellApp(): ShellPart<AppEvents> | undefined {
  return findShell()?.Plugins?.App
}

export function releaseShellListeners(listeners: readonly (ShellListening | Promise<ShellListening>)[]): void {
  for (const listener of listeners) void Promise.resolve(listener).then((listening) => listening.remove())
}

/** Returns the shell's in-app browser, if it has one. */
export function findShellBrowser(): ShellBrowser | undefined {
  return findShell()?.Plugins?.Browser
}

/** Throws when the shell has none, which callers treat like any other failure of that storage. */
export function openShellSecureStorage(): ShellSecureStorage {
  const storage = findShell()?.Plugins?.SecureStorage
  if (!storage) throw new Error('The phone shell offers no secure storage.')
  return storage
}

function findShell(): PhoneShell | undefined {
  return (globalThis as { Capacitor?: PhoneShell }).Capacitor
}
