/*
 * Names the channels between the desktop host and its pages, and decides which window role may use
 * which. The two name tables are joined into `ALL_KNOWN_CHANNELS`. The main window's set is that
 * whole minus the retired channels, while the chart window's set is listed by hand. A new channel
 * is therefore open to the main window at once, and closed to chart windows until it is added to
 * their list. `isChannelAllowedForRole` picks the set for a role and looks the channel up in it.
 */
import type { WindowIpcRole } from './windowArgs.ts'

/** The desktop host and its pages talk over these channels and no others. The host checks each sender's role again. */
export const IPC_CHANNELS = {
  WINDOW_MINIMIZE: 'window:minimize',
  WINDOW_MAXIMIZE: 'window:maximize',
  WINDOW_CLOSE: 'window:close',
  WINDOW_CLOSE_HIDES: 'window:close-hides',
  WINDOW_IS_MAXIMIZED: 'window:isMaximized',
  WINDOW_MAXIMIZE_CHANGE: 'window:maximizeChange',
  WINDOW_SYNC_VIEWPORT: 'window:sync-viewport',
  WINDOW_SYNC_CROSSHAIR: 'window:sync-crosshair',
  WINDOW_SYNC_CROSSHAIR_CLEAR: 'window:sync-crosshair-clear',
  WINDOW_SYNC_THEME: 'window:sync-theme',
  WINDOW_SYNC_DRAWING_SNAPSHOT: 'window:sync-drawing-snapshot',
  WINDOW_SYNC_DRAWING_PREVIEW: 'window:sync-drawing-preview',
  WINDOW_UPDATE_TITLE: 'window:update-title',
  WINDOW_NEW: 'window:new',
  WINDOW_LIST: 'window:list',
  WINDOW_FOCUS: 'window:focus',
  WINDOW_CLOSE_CHART: 'window:close-chart',
  WINDOW_SAVE_LAYOUT: 'window:save-layout',
  WINDOW_RESTORE_LAYOUT: 'window:restore-layout',
  WINDOW_DELETE_LAYOUT: 'window:delete-layout',
  WINDOW_GET_SAVED_LAYOUTS: 'window:get-saved-layouts',
  WINDOW_GET_DISPLAYS: 'window:get-displays',
  STORE_GET: 'store:get',
  STORE_SET: 'store:set',
  STORE_DELETE: 'store:delete',
  STORE_KEYS: 'store:keys',
  STORE_CLEAR: 'store:clear',
  AUTH_SESSION_GET: 'auth-session:get',
  AUTH_SESSION_COMMIT: 'auth-session:commit',
  AUTH_ACCESS_TOKEN_SET: 'auth-access-token:set',
  DATA_KLINE_GET: 'data-kline:get',
  GET_APP_VERSION: 'app:version',
  GET_INSTALL_SOURCE: 'app:install-source',
  OPEN_EXTERNAL: 'app:openExternal',
  GPU_ACCELERATION_GET: 'gpu-acceleration:get',
  GPU_ACCELERATION_SET: 'gpu-acceleration:set',
  WECHAT_DESKTOP_HANDOFF: 'wechat:desktop-handoff',
  WECHAT_LOGIN_POPUP_OPEN: 'wechat-login:open-popup',
  SHOW_NOTIFICATION: 'notify:show',
  ALERT_SHOW_NOTIFICATION: 'alert:show-notification',
  TRAY_SET_TOOLTIP: 'tray:setTooltip',
  TRAY_FLASH: 'tray:flash',
  REALTIME_DISCONNECT: 'realtime:disconnect',
  REALTIME_POLL_UPDATE: 'realtime:poll-update',
  REALTIME_RESET: 'realtime:reset',
  REALTIME_NOTIFICATION: 'realtime:notification',
  REALTIME_STATUS: 'realtime:status',
  REALTIME_AUTH_FAILURE: 'realtime:auth-failure',
  REALTIME_FORCE_LOGOUT: 'realtime:force-logout',
  REALTIME_CUSTOM_MSG: 'realtime:custom-msg',
  CHART_WINDOW_OPEN: 'chart-window:open',
  CHART_WINDOW_RESTORE: 'chart-window:restore',
  CHART_WINDOW_INIT: 'chart-window:init',
  CHART_WINDOW_SLOT: 'chart-window:slot',
  CHART_WINDOW_REPORT_VIEW: 'chart-window:report-view',
  CHART_WINDOW_SET_PINNED: 'chart-window:set-pinned',
  CHART_WINDOW_DOCK: 'chart-window:dock',
  CHART_WINDOW_WATCHLIST_EDIT: 'chart-window:watchlist-edit',
  CHART_WINDOW_WATCHLIST_SNAPSHOT: 'chart-window:watchlist-snapshot',
  CHART_WINDOW_DRAWINGS_REPORT: 'chart-window:drawings-report',
  CHART_WINDOW_DRAWINGS_MERGE: 'chart-window:drawings-merge',
  CHART_WINDOW_DRAWINGS_PENDING: 'chart-window:drawings-pending',
  CHART_WINDOW_DRAWINGS_ACK: 'chart-window:drawings-ack',
} as const

/**
 * These names share one space with `IPC_CHANNELS`. A text used in both tables would be a single
 * entry in the sets below, and its permissions could no longer be told apart.
 */
export const EXTRA_IPC_CHANNELS = {
  UPDATER_CHECK: 'updater:check',
  UPDATER_DOWNLOAD: 'updater:download',
  UPDATER_INSTALL: 'updater:install',
  UPDATER_GET_INFO: 'updater:get-info',
  UPDATER_STATUS: 'updater:status',
  CRASH_RENDERER_REPORT: 'crash-renderer-report',
  CRASH_GET_RECENT: 'crash-get-recent',
  CRASH_CLEANUP: 'crash-cleanup',
  REALTIME_WINDOW_CLOSING: 'realtime:window-closing',
} as const

/**
 * Gives the union of a table's values. This relies on `as const` at both tables: without it the
 * values would be plain strings, and `IpcChannel` would accept any text.
 */
type ValueOf<Table> = Table[keyof Table]
export type IpcChannel = ValueOf<typeof IPC_CHANNELS> | ValueOf<typeof EXTRA_IPC_CHANNELS>

/**
 * Built from the tables, so a new row in either one is included without a change here.
 */
export const ALL_KNOWN_CHANNELS: ReadonlySet<IpcChannel> = new Set([
  ...Object.values(IPC_CHANNELS),
  ...Object.values(EXTRA_IPC_CHANNELS),
])

/** No role may use these. Their names stay taken, so that an old page never reaches a new channel. */
export const RETIRED_CHANNELS: ReadonlySet<IpcChannel> = new Set([
  IPC_CHANNELS.WINDOW_NEW,
  IPC_CHANNELS.WINDOW_LIST,
  IPC_CHANNELS.WINDOW_FOCUS,
  IPC_CHANNELS.WINDOW_CLOSE_CHART,
  IPC_CHANNELS.WINDOW_SAVE_LAYOUT,
  IPC_CHANNELS.WINDOW_RESTORE_LAYOUT,
  IPC_CHANNELS.WINDOW_DELETE_LAYOUT,
  IPC_CHANNELS.WINDOW_GET_SAVED_LAYOUTS,
  IPC_CHANNELS.WINDOW_GET_DISPLAYS,
])

/** These change credentials, settings or the installation. A chart window never gets one of them. */
export const SENSITIVE_CHANNELS: ReadonlySet<IpcChannel> = new Set([
  IPC_CHANNELS.STORE_CLEAR,
  IPC_CHANNELS.AUTH_SESSION_GET,
  IPC_CHANNELS.AUTH_SESSION_COMMIT,
  IPC_CHANNELS.AUTH_ACCESS_TOKEN_SET,
  EXTRA_IPC_CHANNELS.UPDATER_INSTALL,
  EXTRA_IPC_CHANNELS.UPDATER_DOWNLOAD,
  EXTRA_IPC_CHANNELS.CRASH_CLEANUP,
  IPC_CHANNELS.REALTIME_RESET,
])

/**
 * The filter runs while the module loads, so `RETIRED_CHANNELS` must be declared above it. The
 * sensitive channels stay in this set, since only the retired ones are taken out.
 */
export const MAIN_ALLOWED_CHANNELS: ReadonlySet<IpcChannel> = new Set(
  [...ALL_KNOWN_CHANNELS].filter((channel) => !RETIRED_CHANNELS.has(channel)),
)

/**
 * Each row is a deliberate grant, and a new one has to be checked against `SENSITIVE_CHANNELS` by
 * hand. A chart window may read the store through `STORE_GET` and `STORE_KEYS`, but has no channel
 * here to set, delete or clear values. Opening and restoring chart windows, and fetching or
 * acknowledging pending drawings, are likewise left to the main window.
 */
export const CHART_ALLOWED_CHANNELS: ReadonlySet<IpcChannel> = new Set([
  IPC_CHANNELS.WINDOW_MINIMIZE,
  IPC_CHANNELS.WINDOW_MAXIMIZE,
  IPC_CHANNELS.WINDOW_CLOSE,
  IPC_CHANNELS.WINDOW_CLOSE_HIDES,
  IPC_CHANNELS.WINDOW_IS_MAXIMIZED,
  IPC_CHANNELS.WINDOW_MAXIMIZE_CHANGE,
  IPC_CHANNELS.WINDOW_SYNC_VIEWPORT,
  IPC_CHANNELS.WINDOW_SYNC_CROSSHAIR,
  IPC_CHANNELS.WINDOW_SYNC_CROSSHAIR_CLEAR,
  IPC_CHANNELS.WINDOW_SYNC_THEME,
  IPC_CHANNELS.WINDOW_SYNC_DRAWING_SNAPSHOT,
  IPC_CHANNELS.WINDOW_SYNC_DRAWING_PREVIEW,
  IPC_CHANNELS.WINDOW_UPDATE_TITLE,
  IPC_CHANNELS.STORE_GET,
  IPC_CHANNELS.STORE_KEYS,
  IPC_CHANNELS.DATA_KLINE_GET,
  IPC_CHANNELS.GET_APP_VERSION,
  IPC_CHANNELS.OPEN_EXTERNAL,
  IPC_CHANNELS.SHOW_NOTIFICATION,
  IPC_CHANNELS.ALERT_SHOW_NOTIFICATION,
  IPC_CHANNELS.TRAY_SET_TOOLTIP,
  IPC_CHANNELS.TRAY_FLASH,
  IPC_CHANNELS.REALTIME_DISCONNECT,
  IPC_CHANNELS.REALTIME_POLL_UPDATE,
  IPC_CHANNELS.REALTIME_NOTIFICATION,
  IPC_CHANNELS.REALTIME_STATUS,
  IPC_CHANNELS.REALTIME_AUTH_FAILURE,
  IPC_CHANNELS.REALTIME_FORCE_LOGOUT,
  IPC_CHANNELS.REALTIME_CUSTOM_MSG,
  IPC_CHANNELS.CHART_WINDOW_INIT,
  IPC_CHANNELS.CHART_WINDOW_SLOT,
  IPC_CHANNELS.CHART_WINDOW_REPORT_VIEW,
  IPC_CHANNELS.CHART_WINDOW_SET_PINNED,
  IPC_CHANNELS.CHART_WINDOW_DOCK,
  IPC_CHANNELS.CHART_WINDOW_WATCHLIST_EDIT,
  IPC_CHANNELS.CHART_WINDOW_WATCHLIST_SNAPSHOT,
  IPC_CHANNELS.CHART_WINDOW_DRAWINGS_REPORT,
  EXTRA_IPC_CHANNELS.CRASH_RENDERER_REPORT,
  EXTRA_IPC_CHANNELS.CRASH_GET_RECENT,
])

/**
 * Every role other than 'chart' gets the main window's set. If `WindowIpcRole` gains a member, it
 * receives that wider set without a compile error, so a narrower role needs a branch of its own.
 * The result is the shared set itself and not a copy, read-only by its type.
 */
export function getAllowedChannelsForRole(role: WindowIpcRole): ReadonlySet<IpcChannel> {
  return role === 'chart' ? CHART_ALLOWED_CHANNELS : MAIN_ALLOWED_CHANNELS
}

/**
 * 'store:get' is allowed for both roles, 'store:set' for the main window but not for a chart
 * window, and the retired 'window:new' for neither. A text that is in no table gives false as
 * well, because the answer is plain membership in the role's set.
 */
export function isChannelAllowedForRole(role: WindowIpcRole, channel: IpcChannel): boolean {
  return getAllowedChannelsForRole(role).has(channel)
}
