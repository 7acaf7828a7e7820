import { createLogger } from '#packages/core/logging/createLogger.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { findShellBrowser, isNativeShell } from '#services/config/shell.ts'
import type { DesktopBridge } from './desktopBridge.ts'

const STORE_PREFIX = 'sp:'
const WEB_APP_VERSION = '1.0.0-web'
const NEW_TAB_FEATURES = 'noopener,noreferrer'

const log = createLogger('Bridge')

const doNothing = () => {}

/** Stands in for the desktop host's bridge in a browser and on a phone, so that callers need no second code path. */
export const WebApiBridge = {
  minimizeWindow: doNothing,
  maximizeWindow: doNothing,
  closeWindow: () => window.close(),
  isMaximized: async () => false,

  async storeGet(key) {
    const text = localStorage.getItem(STORE_PREFIX + key)
    if (text === null) return null
    const value = parseJson(text)
    return value === undefined ? text : value
  },
  async storeSet(key, value) {
    try {
      // A missing value has no JSON text, and would be stored as the word "undefined".
      localStorage.setItem(STORE_PREFIX + key, JSON.stringify(value) ?? 'null')
      return true
    } catch {
      return false
    }
  },
  async storeDelete(key) {
    localStorage.removeItem(STORE_PREFIX + key)
    return true
  },

  getAppVersion: async () => WEB_APP_VERSION,
  async openExternal(address) {
    const inAppBrowser = isNativeShell() ? findShellBrowser() : undefined
    if (inAppBrowser) await inAppBrowser.open({ url: address })
    else window.open(address, '_blank', NEW_TAB_FEATURES)
  },

  showNotification: ({ title, body }) => showPageNotification(title, { body }),
  showAlertNotification: ({ title, body, icon, persistent = false }) =>
    showPageNotification(title, { body, icon, requireInteraction: persistent }),
  setTrayTooltip: doNothing,
  flashTray: doNothing,

  async reportRendererCrash(crash) {
    log.error('Renderer crash:', crash)
    return { success: true }
  },
  getRecentCrashes: async () => [],
  cleanupCrashes: async () => ({ cleaned: 0 }),

  checkForUpdates: async () => ({ updateAvailable: false }),
  downloadUpdate: async () => ({ success: false }),
  installUpdate: async () => {},
  getUpdateInfo: async () => null,
  onUpdaterStatus: () => doNothing,

  async windowNew(symbol) {
    const address = new URL(location.href)
    address.hash = ''
    address.search = new URLSearchParams({ mode: 'chart', ...(symbol && { symbol }) }).toString()
    window.open(address.href, '_blank', NEW_TAB_FEATURES)
    return 0
  },
  windowList: async () => [],
  windowFocus: async () => false,
  onMaximizeChange: () => doNothing,
} satisfies DesktopBridge

/** Puts the substitute in the bridge's place, unless the desktop host has given the window a bridge. */
export function injectWebApiBridge(): void {
  if (globalThis.desktopBridge) return log.info('The host bridge is used.')
  globalThis.desktopBridge = WebApiBridge
  log.info('The page-only bridge was installed.')
}

/** Asks for permission if the user has not decided yet, and returns whether the notification was shown. */
async function showPageNotification(title: string, options: NotificationOptions): Promise<boolean> {
  if (typeof Notification === 'undefined') return false
  try {
    const permission =
      Notification.permission === 'default' ? await Notification.requestPermission() : Notification.permission
    return permission === 'granted' && (showAsPage(title, options) || (await showAsServiceWorker(title, options)))
  } catch (error) {
    log.warn('The notification could not be shown.', error)
    return false
  }
}

/** Browsers on Android throw an error here, since a page may be gone when its notification is pressed. */
function showAsPage(title: string, options: NotificationOptions): boolean {
  try {
    new Notification(title, options)
    return true
  } catch {
    return false
  }
}

/** The service worker brings the page back when the notification is pressed. */
async function showAsServiceWorker(title: string, options: NotificationOptions): Promise<boolean> {
  const registration = await navigator.serviceWorker?.getRegistration()
  await registration?.showNotification(title, options)
  return registration !== undefined
}
