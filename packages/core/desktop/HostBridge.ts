import type { Release } from '#packages/core/lifetime/Owner.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import type { DataKlineMeta } from '#packages/core/wire/dataRoutes.ts'
import type {
  ChartWatchlistEdit,
  ChartWatchlistSnapshot,
  ChartWindowDrawingsReport,
  ChartWindowInit,
  ChartWindowOpenResult,
  ChartWindowSlot,
  ChartWindowView,
  PendingDrawingBatch,
} from './chartWindows.ts'
import type { RealtimeCustomMessage, RealtimeWindowSubscription } from './realtime.ts'
import type { UpdaterStatus } from './updater.ts'
import type { WindowIpcRole } from './windowArgs.ts'

/** What a request to the desktop host resolves with when it fails. The host's requests never reject. */
export interface IpcErrorReply {
  error: string
}

/** The reply's error where the host has no room for what a page wants to store. */
export const HOST_STORE_FULL = 'The settings file has no more room.'

type Reply<Value> = Promise<Value | IpcErrorReply>
type Listen<Notice> = (listener: (notice: Notice) => void) => Release

/** The host keeps both tokens as one sealed record, and replaces or removes them as a pair. */
export interface OperationsAuthSession {
  accessToken: string
  refreshToken: string
}

export interface NotificationContent {
  title: string
  body: string
}

export interface AlertNotificationContent extends NotificationContent {
  /** The path of an image among the application's own files. */
  icon?: string
  /** Asks that the notification stays until the user acts. */
  persistent?: boolean
}

export interface GpuAccelerationState {
  /** Crashes of the browser's graphics process since the last quiet run. */
  crashCount: number
  /** Whether the next start goes without hardware acceleration. */
  disabled: boolean
  disabledBy: 'auto' | 'user' | null
  /** An ISO time, or the empty text when the state was never written. */
  updatedAt: string
}

export type DataKlineReply =
  | { ok: true; data: unknown; meta?: DataKlineMeta }
  | {
      ok: false
      /** That of the service's answer, or 0 when there was none. */
      status: number
      code: string
      message: string
      retryAfterMs?: number
    }

/** The end of a process, as it lies in a crash file. */
export interface CrashRecord {
  id: string
  timestamp: number
  type: 'main' | 'renderer' | 'gpu' | 'plugin'
  reason?: string
  stack?: string
  exitCode?: number
  logs?: string[]
}

export interface WindowViewportSync {
  startTime: number
  endTime: number
  /** The last bar's date, as days since 1970. Absent on an intraday chart. */
  endDate?: number | undefined
  candleWidth: number
}

export interface WindowCrosshairSync {
  time: number
  /** The bar's date, as days since 1970. Absent on an intraday chart. */
  date?: number | undefined
}

export interface WindowThemeSync {
  theme: ThemeId
}

/**
 * What the desktop host offers the page of a window. The window's role decides which members exist. Requests resolve
 * with an `IpcErrorReply` when they fail, one-way members return nothing, and listeners return their release.
 */
export interface HostBridge {
  capabilityRole: WindowIpcRole
  minimizeWindow: () => unknown
  maximizeWindow: () => unknown
  closeWindow: () => unknown
  /** Whether closing the window would only hide it in the tray, where its page goes on. */
  closeHidesWindow: () => Reply<boolean>
  isMaximized: () => Reply<boolean>
  gpuAccelerationGet: () => Reply<GpuAccelerationState | null>
  /** The choice holds from the next start on. */
  gpuAccelerationSet: (enabled: boolean) => Reply<GpuAccelerationState | null>
  storeGet: (key: string) => Promise<unknown>
  /** The write has succeeded only when the result is exactly true. The same holds for `storeDelete`. */
  storeSet: (key: string, value: unknown) => Reply<boolean>
  storeDelete: (key: string) => Reply<boolean>
  storeKeys: () => Reply<string[]>
  storeClear: () => Reply<boolean>
  authSessionGet: () => Reply<OperationsAuthSession | null>
  authSessionCommit: (session: OperationsAuthSession | null) => Reply<boolean>
  /** The host keeps this token in memory only, for requests of its own. */
  authAccessTokenSet: (accessToken: string | null) => Reply<boolean>
  /** Reads bars, quotes and market-wide data of the data service with the token that the host holds. */
  dataKlineGetJson: (path: string) => Reply<DataKlineReply>
  getAppVersion: () => Reply<string>
  /** Tells which download link the installed program came from, where the host knows. */
  getInstallSource: () => Promise<unknown>
  openExternal: (address: string) => Promise<unknown>
  /** Resolves with true when the login window is shown. */
  openWechatLoginPopup: (address: string) => Reply<boolean>
  onWechatDesktopHandoff: Listen<string>
  /** Resolves with true when the notification was shown. */
  showNotification: (content: NotificationContent) => Reply<boolean>
  showAlertNotification: (content: AlertNotificationContent) => Reply<boolean>
  setTrayTooltip: (text: string) => void
  flashTray: () => void
  reportRendererCrash: (crash: Partial<CrashRecord>) => Promise<unknown>
  getRecentCrashes: () => Reply<CrashRecord[]>
  cleanupCrashes: () => Promise<unknown>
  checkForUpdates: () => Promise<unknown>
  downloadUpdate: () => Promise<unknown>
  installUpdate: () => Promise<unknown>
  getUpdateInfo: () => Promise<unknown>
  onUpdaterStatus: Listen<UpdaterStatus>
  /** What a linked chart shows goes out through the first of each pair, and reaches other windows through the second. */
  syncWindowViewport: (viewport: WindowViewportSync) => void
  onWindowSyncViewport: Listen<WindowViewportSync>
  syncWindowCrosshair: (crosshair: WindowCrosshairSync) => void
  onWindowSyncCrosshair: Listen<WindowCrosshairSync>
  syncWindowCrosshairClear: () => void
  onWindowSyncCrosshairClear: Listen<null>
  syncWindowTheme: (message: WindowThemeSync) => void
  onWindowSyncTheme: Listen<WindowThemeSync>
  /** An instrument's saved drawings, and those being edited. */
  syncWindowDrawingSnapshot: (snapshot: object) => void
  onWindowSyncDrawingSnapshot: Listen<unknown>
  syncWindowDrawingPreview: (preview: object) => void
  onWindowSyncDrawingPreview: Listen<unknown>
  windowUpdateTitle: (title: string) => void
  chartWindowOpen: (view: ChartWindowView, limit: number) => Reply<ChartWindowOpenResult>
  /** Shows this user's windows in place of another's. Resolves with the number of those that were opened again. */
  chartWindowRestore: (limit: number, userId: string | null) => Reply<number>
  /** Resolves with null in a window that belongs to another user. */
  chartWindowInit: (userId: string | null) => Reply<ChartWindowInit | null>
  /** The window's new place, when another one has closed. */
  onChartWindowSlot: Listen<ChartWindowSlot>
  chartWindowReportView: (view: ChartWindowView) => void
  chartWindowSetPinned: (isPinned: boolean) => Reply<boolean>
  /** Closes the chart window and brings the main window forward. */
  chartWindowDock: () => Reply<boolean>
  onChartWindowDrawingsMerge: Listen<PendingDrawingBatch>
  chartWindowDrawingsPending: () => Reply<PendingDrawingBatch[]>
  chartWindowDrawingsAck: (batchId: string) => void
  onChartWatchlistEdit: Listen<ChartWatchlistEdit>
  chartWatchlistSnapshot: (snapshot: ChartWatchlistSnapshot) => void
  chartWindowDrawingsReport: (report: ChartWindowDrawingsReport) => void
  chartWatchlistEdit: (edit: ChartWatchlistEdit) => void
  onChartWatchlistSnapshot: Listen<ChartWatchlistSnapshot>
  realtimeDisconnect: () => Promise<unknown>
  /** Takes all that the window wants of the live streams, in place of what it wanted before. */
  realtimePollingUpdate: (subscription: RealtimeWindowSubscription) => Promise<unknown>
  realtimeReset: () => Promise<unknown>
  onRealtimeNotification: Listen<unknown>
  onRealtimeStatus: Listen<string>
  onRealtimeAuthFailure: Listen<string>
  onRealtimeForceLogout: Listen<unknown>
  onRealtimeCustomMsg: Listen<RealtimeCustomMessage>
  onMaximizeChange: Listen<boolean>
}

export function isIpcErrorReply(reply: unknown): reply is IpcErrorReply {
  return isRecord(reply) && 'error' in reply
}

/** Returns null unless both tokens are there. */
export function normalizeOperationsAuthSession(value: unknown): OperationsAuthSession | null {
  if (!isRecord(value)) return null
  const accessToken = trimmedText(value['accessToken'])
  const refreshToken = trimmedText(value['refreshToken'])
  return accessToken && refreshToken ? { accessToken, refreshToken } : null
}
