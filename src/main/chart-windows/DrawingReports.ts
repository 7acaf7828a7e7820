import { IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import type { ChartWindowDrawingsReport, PendingDrawingBatch } from '#packages/core/desktop/chartWindows.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { SettingsStore } from '#src/main/settings/SettingsStore.ts'
import type { ShellWindow } from '#src/main/shell/Shell.ts'
import { parsePendingDrawingBatches } from './payloads.ts'

const CHART_WINDOW_DRAWINGS_STORAGE_KEY = 'chartWindowsPendingDrawings'
const CHART_WINDOW_LIVE_DRAWINGS_STORAGE_KEY = 'chartWindowsLiveDrawings'
const LIVE_WRITE_DELAY_MS = 500

const log = createMainLogger('ChartWindows')

/**
 * Brings what was drawn in chart windows to the main window, which merges it into the user's drawings.
 *
 * A window's report holds all of its changes so far, and lies in the live list of the settings file while the window is
 * open. When the window's document ends, its last report becomes a batch, which stays until the main window says that it
 * has merged it. So no change depends on a process that may end at any moment.
 */
export class DrawingReports {
  /** The latest report of each open window that has changed something, by the window's own key. */
  private readonly live = new Map<string, ChartWindowDrawingsReport>()
  private readonly liveWrite = new Timer()
  private pending: PendingDrawingBatch[]
  private lastBatch = 0

  constructor(
    private readonly storage: SettingsStore,
    /** The window that merges. There is none while the program quits. */
    private readonly findMergingWindow: () => ShellWindow | undefined,
  ) {
    this.pending = parsePendingDrawingBatches(storage.get(CHART_WINDOW_DRAWINGS_STORAGE_KEY))
  }

  report(key: string, report: ChartWindowDrawingsReport): void {
    if (report.changes.length > 0) this.live.set(key, report)
    else this.live.delete(key)
    if (!this.liveWrite.isPending)
      this.liveWrite.start(LIVE_WRITE_DELAY_MS, () => this.save('saving live drawings failed:'))
  }

  /** Call it when a window's document has ended. The next one counts its changes from its own beginning. */
  handOver(key: string, windowId: number): void {
    const report = this.live.get(key)
    if (!report) return
    const batch = { id: `${Date.now()}-${windowId}-${++this.lastBatch}`, report }
    this.live.delete(key)
    this.pending = [...this.pending, batch]
    this.save('saving pending drawings failed:')
    this.findMergingWindow()?.send(IPC_CHANNELS.CHART_WINDOW_DRAWINGS_MERGE, batch)
    log.info(`[ChartWindows] queued drawings of win#${windowId}: ${report.changes.length} symbol(s)`)
  }

  getPendingDrawingBatches(): PendingDrawingBatch[] {
    return this.pending
  }

  ackDrawingBatch(id: string): void {
    const rest = this.pending.filter((batch) => batch.id !== id)
    if (rest.length === this.pending.length) return
    this.pending = rest
    this.save('saving pending drawings failed:')
  }

  sendAllAgain(): void {
    for (const batch of this.pending) this.findMergingWindow()?.send(IPC_CHANNELS.CHART_WINDOW_DRAWINGS_MERGE, batch)
  }

  /** Call it before any chart window opens. What an ended run has left live becomes batches. */
  recoverLiveDrawingsOnStartup(): void {
    const stored = this.storage.get(CHART_WINDOW_LIVE_DRAWINGS_STORAGE_KEY)
    if (!isPlainRecord(stored) || Object.keys(stored).length === 0) return
    const batches = Object.entries(stored).map(([key, report]) => ({ id: `live-${key}`, report }))
    const recovered = parsePendingDrawingBatches(batches)
    this.pending = [...this.pending, ...recovered]
    this.save('clearing live drawings failed:')
    log.info(`[ChartWindows] recovered ${recovered.length} unmerged chart window drawing report(s)`)
  }

  /**
   * Both lists change in one write, so a report stands in exactly one of them whenever the program ends. After a failure
   * the next write that succeeds carries everything.
   */
  private save(complaint: string): void {
    this.liveWrite.clear()
    try {
      this.storage.change([
        [CHART_WINDOW_DRAWINGS_STORAGE_KEY, this.pending],
        [CHART_WINDOW_LIVE_DRAWINGS_STORAGE_KEY, Object.fromEntries(this.live)],
      ])
    } catch (error) {
      log.error(`[ChartWindows] ${complaint}`, error)
    }
  }
}
