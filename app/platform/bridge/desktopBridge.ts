import type { Release } from '#packages/core/lifetime/Owner.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'

/** What a request to the desktop host resolves with when it fails. The host's requests never reject. */
export interface IpcErrorReply {
  error: string
}

/** The host keeps both tokens as one sealed record, and replaces or removes them as a pair. */
export interface OperationsAuthSession {
  accessToken: string
  refreshToken: string
}

interface NotificationContent {
  title: string
  body: string
}

interface AlertNotificationContent extends NotificationContent {
  icon?: string
  /** Asks that the notification stays until the user acts. */
  persistent?: boolean
}

export interface WindowViewportSync {
  startTime: number
  endTime: number
  candleWidth: number
}

export interface WindowCrosshairSync {
  time: number
}

/** The members that the desktop host's bridge and its page-only substitute both offer. */
export interface SharedBridge {
  minimizeWindow: () => unknown
  maximizeWindow: () => unknown
  closeWindow: () => unknown
  isMaximized: () => Promise<boolean>
  storeGet: (key: string) => Promise<unknown>
  /** The write has succeeded only when the result is exactly true. The same holds for `storeDelete`. */
  storeSet: (key: string, value: unknown) => Promise<boolean | IpcErrorReply>
  storeDelete: (key: string) => Promise<boolean | IpcErrorReply>
  getAppVersion: () => Promise<string>
  openExternal: (address: string) => Promise<unknown>
  showNotification: (content: NotificationContent) => Promise<boolean>
  showAlertNotification: (content: AlertNotificationContent) => Promise<boolean>
  setTrayTooltip: (text: string) => void
  flashTray: () => void
  reportRendererCrash: (crash: unknown) => Promise<unknown>
  getRecentCrashes: () => Promise<unknown[]>
  cleanupCrashes: () => Promise<unknown>
  checkForUpdates: () => Promise<unknown>
  downloadUpdate: () => Promise<unknown>
  installUpdate: () => Promise<unknown>
  getUpdateInfo: () => Promise<unknown>
  onUpdaterStatus: (listener: (status: unknown) => void) => Release
  onMaximizeChange: (listener: (isMaximized: boolean) => void) => Release
}

/** The members that only the substitute offers. */
export interface TabBridge {
  windowNew: (symbol?: string) => Promise<number>
  windowList: () => Promise<unknown[]>
  windowFocus: (windowId: number) => Promise<boolean>
}

/**
 * The page's one way to the desktop host. Any member may be absent, depending on the setting and the window's role, so
 * callers test a member before they call it. Whoever needs a further member of the host adds it here.
 */
export interface DesktopBridge extends Partial<SharedBridge>, Partial<TabBridge> {
  capabilityRole?: 'main' | 'chart'
  /** Tells which download link the installed program came from, where the host knows. */
  getInstallSource?: () => Promise<unknown>
  syncWindowTheme?: (message: { theme: string }) => void
  /** Hears what another window passed to `syncWindowTheme`. */
  onWindowSyncTheme?: (listener: (message: { theme?: string }) => void) => Release
  /** An instrument's saved drawings, and those being edited. The host relays the main window's to the others. */
  syncWindowDrawingSnapshot?: (snapshot: object) => void
  syncWindowDrawingPreview?: (preview: object) => void
  onWindowSyncDrawingSnapshot?: (listener: (snapshot: unknown) => void) => Release
  onWindowSyncDrawingPreview?: (listener: (preview: unknown) => void) => Release
  /** What a linked chart shows goes out through the first three, and reaches the other windows through the rest. */
  syncWindowViewport?: (viewport: WindowViewportSync) => void
  syncWindowCrosshair?: (crosshair: WindowCrosshairSync) => void
  syncWindowCrosshairClear?: () => void
  onWindowSyncViewport?: (listener: (viewport: WindowViewportSync) => void) => Release
  onWindowSyncCrosshair?: (listener: (crosshair: WindowCrosshairSync) => void) => Release
  onWindowSyncCrosshairClear?: (listener: () => void) => Release
  windowUpdateTitle?: (title: string) => void
  authSessionGet?: () => Promise<OperationsAuthSession | IpcErrorReply | null>
  authSessionCommit?: (session: OperationsAuthSession | null) => Promise<boolean | IpcErrorReply>
  authAccessTokenSet?: (accessToken: string | null) => Promise<boolean | IpcErrorReply>
}

declare global {
  var desktopBridge: DesktopBridge | undefined
}

/** Returns the host's bridge, or the substitute once it is installed, or else a bridge without members. */
export function getDesktopBridge(): DesktopBridge {
  return globalThis.desktopBridge ?? {}
}

export function isIpcErrorReply(reply: unknown): reply is IpcErrorReply {
  return isRecord(reply) && 'error' in reply
}

/** A detached chart window shares the main window's storage and only reads it. */
export function isDetachedChartWindow(): boolean {
  return getDesktopBridge().capabilityRole === 'chart'
}
