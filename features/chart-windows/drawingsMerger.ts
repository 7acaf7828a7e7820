import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import type { PendingDrawingBatch } from '#packages/core/desktop/chartWindows.ts'
import { readDrawingRecords } from '#packages/core/drawings/DrawingRecord.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { storedDrawingsKey } from '#state/drawings/drawingKeys.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'

const log = createLogger('chartWindowDrawings')

/** The batches that this page has merged. The host may deliver one again before it hears of that. */
const merged = new Set<string>()
const merges = new SerialQueue()

/**
 * Takes what was drawn in chart windows into the user's drawings. A batch stays at the host until it has been merged, and
 * one of another user until that user is signed in again.
 */
export function startChartWindowDrawingsMerger(): Release {
  const { onChartWindowDrawingsMerge, chartWindowDrawingsPending } = getDesktopBridge()
  if (!onChartWindowDrawingsMerge) return () => {}
  const queue = (batch: PendingDrawingBatch) => void merges.run(() => merge(batch))
  const askForPending = async () => {
    const pending = await chartWindowDrawingsPending?.()
    if (Array.isArray(pending)) pending.forEach(queue)
  }
  void askForPending()
  return releaseAll(
    onChartWindowDrawingsMerge(queue),
    onUserNamespaceChange(() => void askForPending()),
  )
}

async function merge({ id, report: { userId, changes } }: PendingDrawingBatch): Promise<void> {
  const owner = userId ?? persistenceManager.anonymousNamespace
  try {
    for (const { symbol, upserts, deletedIds } of changes) {
      if (merged.has(id) || owner !== persistenceManager.getNamespace()) return
      const { code, market } = symbol
      if (!storedDrawingsKey(code, market)) continue
      const { mergeDrawingChanges } = useDrawingsStore.getState()
      const list = await mergeDrawingChanges(code, market, { upserts: readDrawingRecords(upserts), deletedIds })
      if (!list) throw new Error('The user has changed, or their drawings could not be read.')
    }
    merged.add(id)
    getDesktopBridge().chartWindowDrawingsAck?.(id)
  } catch (error) {
    log.warn('merging chart window drawings failed', error)
  }
}
