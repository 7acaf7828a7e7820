/*
 * Turns a table of member names into functions that talk to the host over a PageLink. Each entry
 * of the table gives a channel and a form, and the form decides whether a call asks for a reply,
 * sends a message or registers a listener. On creation the entries are filtered by the window's
 * role, and the remaining ones are bound to the link. Requests pass through one helper that turns
 * a failure into an error record, so callers have to look at the reply instead of catching.
 */
import {
  EXTRA_IPC_CHANNELS,
  IPC_CHANNELS,
  isChannelAllowedForRole,
  type IpcChannel,
} from '#packages/core/desktop/channels.ts'
import { isIpcErrorReply, type HostBridge, type IpcErrorReply } from '#packages/core/desktop/HostBridge.ts'
import {
  parseWindowIpcRoleFromArgv,
  VERBOSE_BRIDGE_ARG,
  type WindowIpcRole,
} from '#packages/core/desktop/windowArgs.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { PageLink } from '#src/main/shell/PageLink.ts'

/**
 * Describes one member as data. A new member with one of the existing forms needs only a table
 * entry, and no function of its own.
 */
interface Member {
  channel: IpcChannel
  /**
   * A request resolves with the host's reply or an error record. requestOrSend does the same, but
   * repeats a failed request as a one-way message. send returns nothing useful to wait for, and
   * listen takes a callback instead of values.
   */
  form: 'request' | 'requestOrSend' | 'send' | 'listen'
  /** The role that has the member although both may use its channel. */
  role?: WindowIpcRole
  /** Turns the page's arguments into what the host expects. */
  pack?: (...values: unknown[]) => unknown[]
}

/**
 * The key type demands an entry for each name in HostBridge except capabilityRole, so a member
 * added there does not compile until it is listed here. Two members may share a channel as its two
 * ends: syncWindowTheme sends on the one that onWindowSyncTheme listens to. Where the ends belong
 * to different windows, the role keeps them apart, as with chartWatchlistEdit for the chart window
 * and onChartWatchlistEdit for the main one.
 */
const MEMBERS: Record<Exclude<keyof HostBridge, 'capabilityRole'>, Member> = {
  minimizeWindow: { form: 'requestOrSend', channel: IPC_CHANNELS.WINDOW_MINIMIZE },
  maximizeWindow: { form: 'requestOrSend', channel: IPC_CHANNELS.WINDOW_MAXIMIZE },
  closeWindow: { form: 'requestOrSend', channel: IPC_CHANNELS.WINDOW_CLOSE },
  closeHidesWindow: { form: 'request', channel: IPC_CHANNELS.WINDOW_CLOSE_HIDES },
  isMaximized: { form: 'request', channel: IPC_CHANNELS.WINDOW_IS_MAXIMIZED },
  gpuAccelerationGet: { form: 'request', channel: IPC_CHANNELS.GPU_ACCELERATION_GET },
  gpuAccelerationSet: {
    form: 'request',
    channel: IPC_CHANNELS.GPU_ACCELERATION_SET,
    // The page passes a bare value and the host gets a record: gpuAccelerationSet(false) invokes
    // the channel with { enabled: false }.
    pack: (enabled) => [{ enabled }],
  },
  storeGet: { form: 'request', channel: IPC_CHANNELS.STORE_GET },
  storeSet: { form: 'request', channel: IPC_CHANNELS.STORE_SET },
  storeDelete: { form: 'request', channel: IPC_CHANNELS.STORE_DELETE },
  storeKeys: { form: 'request', channel: IPC_CHANNELS.STORE_KEYS },
  storeClear: { form: 'request', channel: IPC_CHANNELS.STORE_CLEAR },
  authSessionGet: { form: 'request', channel: IPC_CHANNELS.AUTH_SESSION_GET },
  authSessionCommit: { form: 'request', channel: IPC_CHANNELS.AUTH_SESSION_COMMIT },
  authAccessTokenSet: { form: 'request', channel: IPC_CHANNELS.AUTH_ACCESS_TOKEN_SET },
  dataKlineGetJson: { form: 'request', channel: IPC_CHANNELS.DATA_KLINE_GET },
  getAppVersion: { form: 'request', channel: IPC_CHANNELS.GET_APP_VERSION },
  getInstallSource: { form: 'request', channel: IPC_CHANNELS.GET_INSTALL_SOURCE },
  openExternal: { form: 'request', channel: IPC_CHANNELS.OPEN_EXTERNAL },
  openWechatLoginPopup: { form: 'request', channel: IPC_CHANNELS.WECHAT_LOGIN_POPUP_OPEN },
  onWechatDesktopHandoff: { form: 'listen', channel: IPC_CHANNELS.WECHAT_DESKTOP_HANDOFF },
  showNotification: { form: 'request', channel: IPC_CHANNELS.SHOW_NOTIFICATION },
  showAlertNotification: { form: 'request', channel: IPC_CHANNELS.ALERT_SHOW_NOTIFICATION },
  setTrayTooltip: { form: 'send', channel: IPC_CHANNELS.TRAY_SET_TOOLTIP },
  flashTray: { form: 'send', channel: IPC_CHANNELS.TRAY_FLASH },
  reportRendererCrash: { form: 'request', channel: EXTRA_IPC_CHANNELS.CRASH_RENDERER_REPORT },
  getRecentCrashes: { form: 'request', channel: EXTRA_IPC_CHANNELS.CRASH_GET_RECENT },
  cleanupCrashes: { form: 'request', channel: EXTRA_IPC_CHANNELS.CRASH_CLEANUP },
  checkForUpdates: { form: 'request', channel: EXTRA_IPC_CHANNELS.UPDATER_CHECK },
  downloadUpdate: { form: 'request', channel: EXTRA_IPC_CHANNELS.UPDATER_DOWNLOAD },
  installUpdate: { form: 'request', channel: EXTRA_IPC_CHANNELS.UPDATER_INSTALL },
  getUpdateInfo: { form: 'request', channel: EXTRA_IPC_CHANNELS.UPDATER_GET_INFO },
  onUpdaterStatus: { form: 'listen', channel: EXTRA_IPC_CHANNELS.UPDATER_STATUS },
  syncWindowViewport: { form: 'send', channel: IPC_CHANNELS.WINDOW_SYNC_VIEWPORT },
  onWindowSyncViewport: { form: 'listen', channel: IPC_CHANNELS.WINDOW_SYNC_VIEWPORT },
  syncWindowCrosshair: { form: 'send', channel: IPC_CHANNELS.WINDOW_SYNC_CROSSHAIR },
  onWindowSyncCrosshair: { form: 'listen', channel: IPC_CHANNELS.WINDOW_SYNC_CROSSHAIR },
  syncWindowCrosshairClear: { form: 'send', channel: IPC_CHANNELS.WINDOW_SYNC_CROSSHAIR_CLEAR },
  onWindowSyncCrosshairClear: { form: 'listen', channel: IPC_CHANNELS.WINDOW_SYNC_CROSSHAIR_CLEAR },
  syncWindowTheme: { form: 'send', channel: IPC_CHANNELS.WINDOW_SYNC_THEME },
  onWindowSyncTheme: { form: 'listen', channel: IPC_CHANNELS.WINDOW_SYNC_THEME },
  syncWindowDrawingSnapshot: { form: 'send', channel: IPC_CHANNELS.WINDOW_SYNC_DRAWING_SNAPSHOT },
  onWindowSyncDrawingSnapshot: { form: 'listen', channel: IPC_CHANNELS.WINDOW_SYNC_DRAWING_SNAPSHOT },
  syncWindowDrawingPreview: { form: 'send', channel: IPC_CHANNELS.WINDOW_SYNC_DRAWING_PREVIEW },
  onWindowSyncDrawingPreview: { form: 'listen', channel: IPC_CHANNELS.WINDOW_SYNC_DRAWING_PREVIEW },
  windowUpdateTitle: { form: 'send', channel: IPC_CHANNELS.WINDOW_UPDATE_TITLE },
  chartWindowOpen: { form: 'request', channel: IPC_CHANNELS.CHART_WINDOW_OPEN },
  chartWindowRestore: { form: 'request', channel: IPC_CHANNELS.CHART_WINDOW_RESTORE },
  chartWindowInit: { form: 'request', channel: IPC_CHANNELS.CHART_WINDOW_INIT, role: 'chart' },
  onChartWindowSlot: { form: 'listen', channel: IPC_CHANNELS.CHART_WINDOW_SLOT, role: 'chart' },
  chartWindowReportView: { form: 'send', channel: IPC_CHANNELS.CHART_WINDOW_REPORT_VIEW, role: 'chart' },
  chartWindowSetPinned: { form: 'request', channel: IPC_CHANNELS.CHART_WINDOW_SET_PINNED, role: 'chart' },
  chartWindowDock: { form: 'request', channel: IPC_CHANNELS.CHART_WINDOW_DOCK, role: 'chart' },
  onChartWindowDrawingsMerge: { form: 'listen', channel: IPC_CHANNELS.CHART_WINDOW_DRAWINGS_MERGE },
  chartWindowDrawingsPending: { form: 'request', channel: IPC_CHANNELS.CHART_WINDOW_DRAWINGS_PENDING },
  chartWindowDrawingsAck: { form: 'send', channel: IPC_CHANNELS.CHART_WINDOW_DRAWINGS_ACK },
  onChartWatchlistEdit: { form: 'listen', channel: IPC_CHANNELS.CHART_WINDOW_WATCHLIST_EDIT, role: 'main' },
  chartWatchlistSnapshot: { form: 'send', channel: IPC_CHANNELS.CHART_WINDOW_WATCHLIST_SNAPSHOT, role: 'main' },
  chartWindowDrawingsReport: { form: 'send', channel: IPC_CHANNELS.CHART_WINDOW_DRAWINGS_REPORT, role: 'chart' },
  chartWatchlistEdit: { form: 'send', channel: IPC_CHANNELS.CHART_WINDOW_WATCHLIST_EDIT, role: 'chart' },
  onChartWatchlistSnapshot: { form: 'listen', channel: IPC_CHANNELS.CHART_WINDOW_WATCHLIST_SNAPSHOT, role: 'chart' },
  realtimeDisconnect: { form: 'request', channel: IPC_CHANNELS.REALTIME_DISCONNECT },
  realtimePollingUpdate: { form: 'request', channel: IPC_CHANNELS.REALTIME_POLL_UPDATE },
  realtimeReset: { form: 'request', channel: IPC_CHANNELS.REALTIME_RESET },
  onRealtimeNotification: { form: 'listen', channel: IPC_CHANNELS.REALTIME_NOTIFICATION },
  onRealtimeStatus: { form: 'listen', channel: IPC_CHANNELS.REALTIME_STATUS },
  onRealtimeAuthFailure: { form: 'listen', channel: IPC_CHANNELS.REALTIME_AUTH_FAILURE },
  onRealtimeForceLogout: { form: 'listen', channel: IPC_CHANNELS.REALTIME_FORCE_LOGOUT },
  onRealtimeCustomMsg: { form: 'listen', channel: IPC_CHANNELS.REALTIME_CUSTOM_MSG },
  onMaximizeChange: { form: 'listen', channel: IPC_CHANNELS.WINDOW_MAXIMIZE_CHANGE },
}

/**
 * Makes the object through which a window's page reaches the host. The window's arguments name its role, and only the
 * members that this role may use are there. The host checks every message again, so a withheld member is a convenience
 * and no protection.
 */
export function createDesktopBridge(link: PageLink): Partial<HostBridge> {
  // Role and verbosity are read once, so a bridge keeps both for as long as it exists.
  const role = parseWindowIpcRoleFromArgv(link.args)
  const isVerbose = link.args.includes(VERBOSE_BRIDGE_ARG)

  /** Never rejects: a failed exchange resolves with an error record. */
  async function safeInvoke(channel: IpcChannel, ...values: unknown[]): Promise<unknown> {
    try {
      // The await is needed here: without it a rejected promise would be returned as it is and
      // pass the catch by.
      return await link.invoke(channel, ...values)
    } catch (error) {
      // The arguments of the call are left out of the log, since they can hold private values such
      // as what storeSet writes. Only the verbose form adds the whole error object.
      if (isVerbose) console.error(`[IPC Error] ${channel}:`, error)
      else console.warn(`[IPC Error] ${channel}: ${messageOf(error)}`)
      return { error: messageOf(error) } satisfies IpcErrorReply
    }
  }

  /** For the window controls, which have to work even while the host cannot answer. */
  async function invokeOrSend(channel: IpcChannel, ...values: unknown[]): Promise<unknown> {
    const reply = await safeInvoke(channel, ...values)
    // Only an error record leads to the second attempt. Any other reply, false included, is an
    // answer and goes back unchanged. An error record that the host itself replied with counts as
    // a failure too.
    if (!isIpcErrorReply(reply)) return reply
    try {
      link.send(channel, ...values)
      // A message has no reply, so true means that it was sent and not that the window has
      // changed.
      return true
    } catch (error) {
      // The caller gets the error of the message here. That of the request has already been logged
      // by safeInvoke.
      return { error: messageOf(error) } satisfies IpcErrorReply
    }
  }

  // Binds one table entry to the link. Without a pack of its own an entry passes the page's
  // arguments through unchanged. The request form is the one that applies pack; the other forms
  // hand on their values directly.
  function createMember({ form, channel, pack = (...values) => values }: Member) {
    switch (form) {
      case 'request':
        return (...values: unknown[]) => safeInvoke(channel, ...pack(...values))
      case 'requestOrSend':
        return (...values: unknown[]) => invokeOrSend(channel, ...values)
      case 'send':
        // There is no error record on this path: what link.send throws reaches the page's call.
        return (...values: unknown[]) => link.send(channel, ...values)
      case 'listen':
        // The page gets back what link.on returns, which is the function that releases the
        // listener.
        return (listener: (...values: unknown[]) => void) => link.on(channel, listener)
    }
  }

  // A member has to pass both tests. One without a role takes the window's own role in the
  // comparison and so passes the first, which leaves the decision to its channel. One with a role
  // fails in the other window even if the channel is allowed there: chartWindowDock has the role
  // chart, so a main window does not get it.
  const members = Object.entries(MEMBERS)
    .filter(([, member]) => (member.role ?? role) === role && isChannelAllowedForRole(role, member.channel))
    .map(([name, member]) => [name, createMember(member)])
  // A withheld member is absent and not a function that fails, so the page can test for it with
  // "in" before calling. capabilityRole cannot be overwritten by the spread, as the table's type
  // excludes that name.
  return { capabilityRole: role, ...Object.fromEntries(members) }
}
