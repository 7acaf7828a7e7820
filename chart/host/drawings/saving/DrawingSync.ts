import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import { mergeDrawingsThreeWay } from '#packages/core/drawings/drawingLists.ts'
import { isSavedDrawing, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import type { CodeAndMarket } from '#packages/core/instruments/toQualifiedCode.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { drawingSymbolKey, findDrawings, NO_DRAWINGS, storedDrawingsKey } from '#state/drawings/drawingKeys.ts'
import { commitDrawingsForKey, useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'
import { connectOtherWindows, sendDrawingPreview, type DrawingPreview } from './drawingPreviews.ts'

const FLUSH_INTERVAL_MS = 2000

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** The drawings that a chart shows have changed. It is not sent for the moves of a drag. */
    'drawing:list-changed': { chartIndex: number }
    /** Every chart saves its drawings now, and answers. */
    'kestrune:drawing-flush-request': { respond?: (answer: { handled: true; hasChanges: boolean }) => void }
  }
}

/** The text that is open in an editor, which the manager does not have yet. */
export interface OpenText {
  isOpen(): boolean
  commit(): void
}

/** Tells the lists apart that are not kept. No step of one, such as a question's, can be undone on another. */
let unkeptListCount = 0

type Instrument = CodeAndMarket & { instrumentId?: string | undefined }

const log = createLogger('DrawingSync')
const store = useDrawingsStore.getState
/** For each manager that shows what the cloud has answered, the instrument of that answer. */
const resolvedInstruments = new WeakMap<DrawingManager, string | undefined>()

/** Whether the manager holds the cloud's drawings of the instrument, so that one that it lacks is really gone. */
export function isDrawingSnapshotReady(manager: DrawingManager, instrumentId: string): boolean {
  return resolvedInstruments.get(manager) === instrumentId
}

/**
 * Keeps one chart's drawings and the store's list of its instrument the same, in both directions.
 *
 * It remembers the list on which the two last agreed. Whichever has changed since, `flush` brings the other up to date,
 * and when both have, it merges them. So other charts, other tabs, the cloud and the store's own actions all reach the
 * chart in one way. What arrives during an edit waits for its end, since an import would take the edit away.
 */
export class DrawingSync extends Owner {
  private symbol: Instrument = {}
  /** The shown instrument, also one whose drawings are not kept. Undefined until one has been shown. */
  private shownKey: string | undefined
  /** Empty while the chart's drawings are not kept: without an instrument, or in a drill. */
  private key = ''
  private agreed: readonly DrawingRecord[] = NO_DRAWINGS
  private flushedRevision = -1
  private isFlushQueued = false
  private isPreviewing = false
  /** Advances with the instrument and the user, so that a late answer of the cloud is known to be about another list. */
  private visit = 0
  private hasCloudAnswered = false

  constructor(
    private readonly manager: DrawingManager,
    private readonly chartIndex: number,
    private readonly openText: OpenText,
  ) {
    super()
    this.own(connectOtherWindows())
    this.own(manager.onDrawingContentChange(() => this.queueFlush()))
    this.own(useDrawingsStore.subscribe(() => this.queueFlush()))
    this.own(onUserNamespaceChange(() => this.startEmpty()))
    this.own(eventBus.on('operations:connected', () => this.hasCloudAnswered || this.askCloud()))
    this.own(eventBus.on('drawing:preview', (preview) => this.showPreview(preview)))
    this.own(eventBus.on('kestrune:auth-logout-drawing-flush', () => this.finishAndFlush()))
    this.own(
      eventBus.on('kestrune:drawing-flush-request', ({ respond }) => {
        const hasChanges = this.finishAndFlush()
        respond?.({ handled: true, hasChanges })
      }),
    )
    this.own(listen(document, 'visibilitychange', () => document.hidden && this.finishAndFlush()))
    for (const type of ['beforeunload', 'pagehide']) this.own(listen(window, type, () => this.finishAndFlush()))
    const timer = setInterval(() => this.flush(), FLUSH_INTERVAL_MS)
    this.own(() => clearInterval(timer))
    this.own(() => this.finishAndFlush())
  }

  /** Saves the drawings of the instrument that the chart leaves, and shows those of this one. */
  showInstrument(symbol: Instrument | null): void {
    const { code, market } = symbol ?? {}
    const [key, shownKey] = [storedDrawingsKey(code, market), drawingSymbolKey(code, market)]
    if (key === this.key && shownKey === this.shownKey) {
      // An instrument may be identified only after its drawings have been asked for.
      this.symbol = symbol ?? {}
      return this.queueFlush()
    }
    this.finishAndFlush()
    this.symbol = symbol ?? {}
    this.shownKey = shownKey
    this.key = key
    this.startEmpty()
    this.flush()
    this.askCloud()
  }

  /** The store files a newer list by itself, from where it reaches the chart like any other. */
  private askCloud(): void {
    const { visit, symbol } = this
    if (!this.key || !symbol.code) return
    const onResolution = (hasAnswered: boolean) => {
      if (visit !== this.visit) return
      this.hasCloudAnswered ||= hasAnswered
      this.queueFlush()
    }
    store()
      .fetchDrawingsForSymbol(symbol.code, symbol.market, String(this.chartIndex), { onResolution })
      .catch((error: unknown) => log.warn('绘图快照加载未完成:', error))
  }

  /** Returns whether anything was saved. */
  private flush(): boolean {
    const { manager, key } = this
    if (!store().isLoaded || manager.isDragging()) return false
    if (this.chartIndex === 0) store().loadDrawingsForSymbol(this.symbol.code, this.symbol.market)
    const stored = key ? findDrawings(store().drawingsMap, key) : this.agreed
    const hasArrived = stored !== this.agreed
    if (hasArrived && (manager.isEditing() || this.openText.isOpen())) return false
    if (this.hasCloudAnswered) resolvedInstruments.set(manager, this.symbol.instrumentId)
    if (!hasArrived && manager.getRevision() === this.flushedRevision) return false

    const shown = manager.exportDrawings()
    const local = shown.filter(isSavedDrawing)
    const merged = hasArrived ? mergeDrawingsThreeWay(this.agreed, local, stored) : local
    if (!isSameJson(merged, local)) {
      manager.importDrawings([...merged, ...shown.filter((record) => !isSavedDrawing(record))], {
        preserveHistory: true,
      })
    }
    const hasChanges = key !== '' && !isSameJson(merged, stored)
    this.agreed = hasChanges ? merged : stored
    this.flushedRevision = manager.getRevision()
    if (hasChanges) commitDrawingsForKey(key, merged, String(this.chartIndex))
    eventBus.emit('drawing:list-changed', { chartIndex: this.chartIndex })
    return hasChanges
  }

  private finishAndFlush(): boolean {
    this.openText.commit()
    this.manager.endEditing()
    const hasChanges = this.flush()
    this.sendPreview()
    return hasChanges
  }

  /** It runs when the edit has finished notifying, and once for all the changes of one task. */
  private queueFlush(): void {
    if (this.isFlushQueued) return
    this.isFlushQueued = true
    queueMicrotask(() => {
      this.isFlushQueued = false
      if (this.isDisposed) return
      if (!this.manager.isEditing()) this.flush()
      this.sendPreview()
    })
  }

  /** With nothing agreed and nothing drawn, the next flush takes the stored list as it is. */
  private startEmpty(): void {
    this.visit++
    this.hasCloudAnswered = false
    resolvedInstruments.delete(this.manager)
    this.agreed = NO_DRAWINGS
    this.manager.importDrawings([], { instrumentKey: this.key || `unkept-${++unkeptListCount}` })
  }

  private sendPreview(): void {
    const drawings = this.manager.exportPreviewDrawings().filter(isSavedDrawing)
    if (!this.key || (drawings.length === 0 && !this.isPreviewing)) return
    this.isPreviewing = drawings.length > 0
    sendDrawingPreview({ symbolKey: this.key, sourceChartIndex: this.chartIndex, drawings })
  }

  private showPreview({ symbolKey, sourceChartIndex, drawings }: DrawingPreview): void {
    if (symbolKey !== this.key || sourceChartIndex === this.chartIndex) return
    this.manager.setRemotePreviewDrawings(this.manager.isEditing() ? [] : drawings)
  }
}
