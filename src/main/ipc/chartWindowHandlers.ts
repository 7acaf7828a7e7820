/*
 * Connects the channels of the chart windows to `ChartWindows`, which does the work. Requests go
 * through `gate.handle` and give a refused sender a harmless value of the usual kind, such as
 * `false`, `0` or an empty list. Reports go one way through `hear`, which cleans the payload
 * before anything else sees it. Where a call concerns the window that sent it, the window is known
 * by the sender's page id and not by anything in the payload.
 */
import { IPC_CHANNELS, type IpcChannel } from '#packages/core/desktop/channels.ts'
import type { ChartWindows } from '#src/main/chart-windows/ChartWindows.ts'
import {
  sanitizeChartWatchlistEdit,
  sanitizeChartWatchlistSnapshot,
  sanitizeChartWindowDrawingReport,
  sanitizeChartWindowView,
  sanitizeUserId,
} from '#src/main/chart-windows/payloads.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { IpcGate } from './IpcGate.ts'

const log = createMainLogger('ChartWindowIPC')

/** Lets the main window open chart windows, and lets these tell what they show and what was drawn in them. */
export function registerChartWindowHandlers(gate: IpcGate, windows: ChartWindows): void {
  // What windows of the last run have left must be there when the main window first asks for it.
  windows.recoverLiveDrawingsOnStartup()

  // Shared by refused senders and invalid views, so the page has one kind of failure to handle.
  const unavailable = { ok: false, reason: 'unavailable' } as const
  gate.handle(
    IPC_CHANNELS.CHART_WINDOW_OPEN,
    () => unavailable,
    (_from, value, limit) => {
      const view = sanitizeChartWindowView(value)
      // `pinned` stands after the spread and so wins over a value in the view: a window opened
      // this way starts unpinned.
      if (view) return windows.openChartWindow({ ...view, pinned: false }, limit)
      warnOfInvalid(IPC_CHANNELS.CHART_WINDOW_OPEN)
      return unavailable
    },
  )
  // The sanitizer's `null` for an unusable user id becomes `undefined` here, so the call goes on
  // without a user.
  gate.handle(
    IPC_CHANNELS.CHART_WINDOW_RESTORE,
    () => 0,
    (_from, limit, userId) => windows.restoreChartWindows(limit, sanitizeUserId(userId) ?? undefined),
  )
  gate.handle(
    IPC_CHANNELS.CHART_WINDOW_INIT,
    () => null,
    ({ pageId }, userId) => windows.getChartWindowInit(pageId, sanitizeUserId(userId) ?? undefined),
  )
  // A value that is not a boolean answers `false` and leaves the window as it was.
  gate.handle(
    IPC_CHANNELS.CHART_WINDOW_SET_PINNED,
    () => false,
    ({ pageId }, isPinned) => typeof isPinned === 'boolean' && windows.setChartWindowPinned(pageId, isPinned),
  )
  gate.handle(
    IPC_CHANNELS.CHART_WINDOW_DOCK,
    () => false,
    ({ pageId }) => windows.dockChartWindow(pageId),
  )
  gate.handle(
    IPC_CHANNELS.CHART_WINDOW_DRAWINGS_PENDING,
    () => [],
    () => windows.getPendingDrawingBatches(),
  )
  // An id that is not a string is dropped without a warning, unlike the payloads that `hear`
  // checks.
  gate.onMessage(IPC_CHANNELS.CHART_WINDOW_DRAWINGS_ACK, (_from, id) => {
    if (typeof id === 'string') windows.ackDrawingBatch(id)
  })

  hear(IPC_CHANNELS.CHART_WINDOW_REPORT_VIEW, sanitizeChartWindowView, (pageId, view) =>
    windows.updateChartWindowView(pageId, view),
  )
  hear(IPC_CHANNELS.CHART_WINDOW_WATCHLIST_EDIT, sanitizeChartWatchlistEdit, (pageId, edit) =>
    windows.forwardWatchlistEdit(pageId, edit),
  )
  hear(IPC_CHANNELS.CHART_WINDOW_DRAWINGS_REPORT, sanitizeChartWindowDrawingReport, (pageId, report) =>
    windows.reportChartWindowDrawings(pageId, report),
  )
  hear(IPC_CHANNELS.CHART_WINDOW_WATCHLIST_SNAPSHOT, sanitizeChartWatchlistSnapshot, (pageId, snapshot) => {
    // Chart windows may use the channel, but only to listen.
    if (gate.getRegisteredWindowIpcRole(pageId) === 'main') windows.publishWatchlistSnapshot(snapshot)
  })

  // Registers a one-way channel whose payload must pass `sanitize` first. Being a hoisted
  // declaration, it can be called above.
  function hear<Payload>(
    channel: IpcChannel,
    sanitize: (value: unknown) => Payload | undefined,
    take: (pageId: number, payload: Payload) => void,
  ): void {
    gate.onMessage(channel, ({ pageId }, value) => {
      // Just `undefined` means invalid, so a sanitizer may return `null`, `0` or `false` as a real
      // payload. The warning names the channel and not the content.
      const payload = sanitize(value)
      if (payload === undefined) warnOfInvalid(channel)
      else take(pageId, payload)
    })
  }
}

function warnOfInvalid(channel: IpcChannel): void {
  log.warn(`[IPC] ${channel} rejected: invalid payload`)
}
