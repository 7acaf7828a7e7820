import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import type {
  ChartWatchlistEdit,
  ChartWatchlistSnapshot,
  ChartWindowDrawingsReport,
  ChartWindowInit,
  ChartWindowOpenResult,
  ChartWindowSlot,
  ChartWindowView,
  PendingDrawingBatch,
} from '#packages/core/desktop/chartWindows.ts'
import { DEV_SERVER_URL } from '#packages/core/desktop/devServer.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import type { IpcGate } from '#src/main/ipc/IpcGate.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { SettingsStore } from '#src/main/settings/SettingsStore.ts'
import { isBoundsVisible } from '#src/main/shell/isBoundsVisible.ts'
import type { Bounds, Shell, ShellWindow } from '#src/main/shell/Shell.ts'
import { getWindowArgs, type MainWindow } from '#src/main/window/MainWindow.ts'
import { DrawingReports } from './DrawingReports.ts'
import { clampChartWindowLimit, parseSavedChartWindows, type SavedChartWindow } from './payloads.ts'
import { centeredOn, CHART_WINDOW_MIN_SIZE, defaultBoundsForNewWindow } from './placement.ts'

export const CHART_WINDOWS_STORAGE_KEY = 'chartWindowsState'
const SAVE_DELAY_MS = 400

const log = createMainLogger('ChartWindows')

interface Surroundings {
  shell: Shell
  storage: SettingsStore
  gate: IpcGate
  mainWindow: Pick<MainWindow, 'getMainWindow' | 'bringForward' | 'isAppQuitting'>
  isDevelopment: boolean
  onOpen?: (window: ShellWindow) => void
  /** The window's document has ended, and what it had asked for with it. */
  onDocumentEnd?: (pageId: number) => void
}

interface Entry {
  win: ShellWindow
  view: ChartWindowView
  /** Whose window it is. It is absent while nobody is signed in. */
  userId?: string
  /** Names the window's drawings in the settings file, where those of several runs may meet. */
  liveKey: string
  /** The window closes with the program or with the main window, and comes back with it. */
  keepInList: boolean
  /** The window closes now, and its saved form is among the retained ones. */
  isRetained: boolean
}

/** One that was saved also has its place. */
type NewWindow = Pick<SavedChartWindow, 'view' | 'userId'> & Partial<SavedChartWindow>

/**
 * The windows beside the main one, each with a chart of its own. They come back at the next start, where they were. A
 * window belongs to the user who opened it: it closes when they sign out, and is back when they return.
 *
 * Such a window holds no credentials and stores nothing. Its view is kept here, its drawings go to the main window, which
 * merges them (`DrawingReports`), and the main window also carries out its changes to the watchlist.
 */
export class ChartWindows {
  /** By the id of the window's page, in the order of opening. */
  private readonly entries = new Map<number, Entry>()
  private readonly drawings: DrawingReports
  /** Windows open one after the other, so that each finds its place and the limit counts them all. */
  private readonly opening = new SerialQueue()
  private readonly saveTimer = new Timer()
  /** Saved windows that are not open now, and stay in the list: those of other users, and those that failed to load. */
  private retainedWindows: SavedChartWindow[] = []
  /** Who is signed in in the main window, as it said when it last asked for the saved windows. */
  private userId: string | undefined
  /** From now on the saved list follows the windows of this run. Before, it is left as the last run wrote it. */
  private restoredThisSession = false
  private lastLimit = 0
  private lastWatchlistSnapshot: ChartWatchlistSnapshot | null = null
  private lastLiveKey = 0

  constructor(private readonly surroundings: Surroundings) {
    const { shell, storage, mainWindow } = surroundings
    this.drawings = new DrawingReports(storage, () =>
      mainWindow.isAppQuitting() ? undefined : mainWindow.getMainWindow(),
    )
    shell.on('display-removed', () => this.bringBackLostWindows())
  }

  getChartWindows(): ShellWindow[] {
    return [...this.entries.values()].map(({ win }) => win).filter((win) => !win.isDestroyed)
  }

  openChartWindow(view: ChartWindowView, limit: unknown): Promise<ChartWindowOpenResult> {
    return this.opening.run(async () => {
      this.lastLimit = clampChartWindowLimit(limit)
      if (!this.canOpen()) return { ok: false, reason: 'unavailable' }
      if (this.openEntries().length >= this.lastLimit) return { ok: false, reason: 'limit' }
      this.restoredThisSession = true
      const { id } = await this.createChartWindow({ view, userId: this.userId })
      this.scheduleSave()
      return { ok: true, windowId: id }
    })
  }

  /**
   * Opens the saved windows of the user who is there now, once until another one comes, and resolves with their number.
   * Those of other users close and stay saved. What was opened while nobody was signed in goes to the next who is.
   */
  restoreChartWindows(limit: unknown, userId?: string): Promise<number> {
    return this.opening.run(async () => {
      if (!this.canOpen() || (this.restoredThisSession && userId === this.userId)) return 0
      this.lastLimit = clampChartWindowLimit(limit)
      // A window that isn't open yet stays in the list, whatever ends this on the way.
      if (!this.restoredThisSession)
        this.retainedWindows = parseSavedChartWindows(this.surroundings.storage.get(CHART_WINDOWS_STORAGE_KEY))
      this.restoredThisSession = true
      this.userId = userId
      for (const entry of this.openEntries()) {
        if (isWindowOf(entry, userId)) entry.userId = userId
        else this.retain(entry)
      }
      return this.openRetainedWindows()
    })
  }

  /** There is nothing for a page that has another user by now. Its window is about to close. */
  getChartWindowInit(pageId: number, userId?: string): ChartWindowInit | null {
    const entry = this.entries.get(pageId)
    if (!entry || !isWindowOf(entry, userId)) return null
    return { ...entry.view, ...this.slotOf(entry), watchlist: this.lastWatchlistSnapshot }
  }

  /** Only `setChartWindowPinned` changes whether the window is pinned. */
  updateChartWindowView(pageId: number, view: ChartWindowView): void {
    const entry = this.entries.get(pageId)
    if (!entry) return
    entry.view = { ...view, pinned: entry.view.pinned }
    this.scheduleSave()
  }

  /** Returns whether the window is pinned now. */
  setChartWindowPinned(pageId: number, isPinned: boolean): boolean {
    const entry = this.entries.get(pageId)
    if (!entry) return false
    // Where the system can't keep a window above the others, it isn't pinned.
    const pinned = entry.win.setOnTop(isPinned) && isPinned
    entry.view = { ...entry.view, pinned }
    this.scheduleSave()
    return pinned
  }

  dockChartWindow(pageId: number): boolean {
    const entry = this.entries.get(pageId)
    if (!entry) return false
    this.surroundings.mainWindow.bringForward()
    entry.win.close()
    return true
  }

  publishWatchlistSnapshot(snapshot: ChartWatchlistSnapshot): void {
    this.lastWatchlistSnapshot = snapshot
    for (const win of this.getChartWindows()) win.send(IPC_CHANNELS.CHART_WINDOW_WATCHLIST_SNAPSHOT, snapshot)
  }

  forwardWatchlistEdit(pageId: number, edit: ChartWatchlistEdit): boolean {
    const mainWindow = this.surroundings.mainWindow.getMainWindow()
    if (!this.entries.has(pageId) || !mainWindow) return false
    mainWindow.send(IPC_CHANNELS.CHART_WINDOW_WATCHLIST_EDIT, edit)
    return true
  }

  reportChartWindowDrawings(pageId: number, report: ChartWindowDrawingsReport): void {
    const entry = this.entries.get(pageId)
    if (entry) this.drawings.report(entry.liveKey, report)
  }

  getPendingDrawingBatches(): PendingDrawingBatch[] {
    return this.drawings.getPendingDrawingBatches()
  }

  ackDrawingBatch(id: string): void {
    this.drawings.ackDrawingBatch(id)
  }

  recoverLiveDrawingsOnStartup(): void {
    this.drawings.recoverLiveDrawingsOnStartup()
  }

  /** Call it when the program begins to quit, before its windows close. */
  flushChartWindowsForShutdown(): void {
    for (const entry of this.entries.values()) entry.keepInList = true
    this.saveTimer.clear()
    this.save('final save failed:')
  }

  /** Call it when the main window has closed. The next one can restore the same windows. */
  closeAllChartWindowsKeepingState(): void {
    this.flushChartWindowsForShutdown()
    for (const win of this.getChartWindows()) win.close()
    this.restoredThisSession = false
    this.retainedWindows = []
  }

  handleQuitCancelled(): void {
    for (const entry of this.entries.values()) entry.keepInList = false
    this.drawings.sendAllAgain()
  }

  private canOpen(): boolean {
    const { mainWindow } = this.surroundings
    return mainWindow.getMainWindow() !== undefined && !mainWindow.isAppQuitting()
  }

  private slotOf(entry: Entry): ChartWindowSlot {
    return { index: this.openEntries().indexOf(entry) + 1, limit: this.lastLimit }
  }

  private openEntries(): Entry[] {
    return [...this.entries.values()].filter(({ win, isRetained }) => !win.isDestroyed && !isRetained)
  }

  /**
   * Closes a window that comes back later. Until it has closed, its page may still report what was drawn, and may also
   * fail to load, which must not save it twice.
   */
  private retain(entry: Entry): void {
    if (entry.isRetained) return
    this.retainedWindows = [...this.retainedWindows, savedFormOf(entry)]
    entry.isRetained = true
    entry.win.close()
  }

  private async openRetainedWindows(): Promise<number> {
    const own = this.retainedWindows.filter((saved) => isWindowOf(saved, this.userId))
    let count = 0
    for (const saved of own.slice(0, this.lastLimit - this.openEntries().length)) {
      if (!this.canOpen()) break
      await this.createChartWindow({ ...saved, userId: this.userId })
      this.retainedWindows = this.retainedWindows.filter((other) => other !== saved)
      count++
    }
    if (own.length > 0)
      log.info(`[ChartWindows] restored ${count}/${own.length} chart windows (limit=${this.lastLimit})`)
    return count
  }

  private async createChartWindow({ view, userId, ...saved }: NewWindow): Promise<ShellWindow> {
    const { shell, gate, isDevelopment } = this.surroundings
    const page = isDevelopment ? DEV_SERVER_URL : pathToFileURL(join(shell.rendererFolder, 'index.html')).href
    const win = await shell.createWindow({
      url: `${page}?${buildQuery(view)}`,
      args: getWindowArgs('chart'),
      bounds: this.boundsFor(saved.bounds),
      minSize: CHART_WINDOW_MIN_SIZE,
    })
    const liveKey = `${Date.now()}-${win.id}-${++this.lastLiveKey}`
    const entry: Entry = { win, view, userId, liveKey, keepInList: false, isRetained: false }
    this.entries.set(win.pageId, entry)
    gate.registerWindowIpcRole(win.pageId, 'chart')
    this.followWindow(entry, saved.isMaximized === true)
    this.surroundings.onOpen?.(win)
    // The program may have begun to quit, or the main window to close, while this one opened.
    if (!this.canOpen()) win.close()
    log.info(`[ChartWindows] opened win#${win.id}${view.symbol ? ` ${view.symbol.code}` : ''}`)
    return win
  }

  private boundsFor(saved: Bounds | undefined) {
    const { shell, mainWindow } = this.surroundings
    const [primary] = shell.displays
    if (saved) return isBoundsVisible(saved, shell.displays) || !primary ? saved : centeredOn(primary)
    const bounds = defaultBoundsForNewWindow({
      displays: shell.displays,
      mainWindow: mainWindow.getMainWindow()?.bounds,
      chartWindows: this.getChartWindows().map((win) => win.bounds),
    })
    return bounds ?? CHART_WINDOW_MIN_SIZE
  }

  private followWindow(entry: Entry, isMaximized: boolean): void {
    const { win, liveKey } = entry
    win.once('ready', () => {
      win.setState(isMaximized ? 'maximized' : 'normal')
      if (entry.view.pinned) win.setOnTop(true)
    })
    const endDocument = () => {
      this.surroundings.onDocumentEnd?.(win.pageId)
      this.drawings.handOver(liveKey, win.id)
    }
    win.on('new-document', endDocument)
    win.on('page-gone', endDocument)
    win.on('load-failed', (reason) => {
      log.warn(`[ChartWindows] win#${win.id} failed to load (${reason}), closing`)
      this.retain(entry)
    })
    win.on('maximize', () => win.send(IPC_CHANNELS.WINDOW_MAXIMIZE_CHANGE, true))
    win.on('unmaximize', () => win.send(IPC_CHANNELS.WINDOW_MAXIMIZE_CHANGE, false))
    for (const event of ['move', 'resize', 'maximize', 'unmaximize'] as const) win.on(event, () => this.scheduleSave())
    win.on('closed', () => {
      endDocument()
      this.surroundings.gate.unregisterWindowIpcRole(win.pageId)
      this.entries.delete(win.pageId)
      for (const other of this.openEntries()) other.win.send(IPC_CHANNELS.CHART_WINDOW_SLOT, this.slotOf(other))
      if (!entry.keepInList) this.saveNow()
    })
  }

  private bringBackLostWindows(): void {
    const { displays } = this.surroundings.shell
    for (const win of this.getChartWindows()) {
      if (win.state === 'fullscreen' || !displays[0] || isBoundsVisible(win.bounds, displays)) continue
      if (win.state === 'maximized') win.setState('normal')
      win.setBounds(centeredOn(displays[0]))
      log.info(`[ChartWindows] moved win#${win.id} back to primary display`)
    }
    this.scheduleSave()
  }

  private scheduleSave(): void {
    if (!this.surroundings.mainWindow.isAppQuitting()) this.saveTimer.start(SAVE_DELAY_MS, () => this.saveNow())
  }

  private saveNow(): void {
    this.saveTimer.clear()
    if (!this.surroundings.mainWindow.isAppQuitting()) this.save('save failed:')
  }

  private save(complaint: string): void {
    if (!this.restoredThisSession) return
    const open = this.openEntries().map(savedFormOf)
    try {
      this.surroundings.storage.set(CHART_WINDOWS_STORAGE_KEY, [...open, ...this.retainedWindows])
    } catch (error) {
      log.error(`[ChartWindows] ${complaint}`, error)
    }
  }
}

function isWindowOf(window: { userId?: string }, userId: string | undefined): boolean {
  return window.userId === undefined || window.userId === userId
}

function savedFormOf({ win, view, userId }: Entry): SavedChartWindow {
  const { x, y, width, height } = win.state === 'normal' ? win.bounds : win.normalBounds
  const isMaximized = win.state === 'maximized' || win.state === 'fullscreen'
  return { view, ...(userId !== undefined && { userId }), bounds: { x, y, width, height }, isMaximized }
}

/** The page needs its instrument at once, before it could ask for its view. */
function buildQuery({ symbol, timeframe }: ChartWindowView): URLSearchParams {
  const query = new URLSearchParams({ mode: 'chart' })
  if (symbol) query.set('symbol', symbol.code)
  if (timeframe) query.set('tf', timeframe)
  return query
}
