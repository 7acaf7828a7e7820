// What passes between charts besides the store: the live preview of an edit, and for the desktop's other windows,
// which have stores of their own, each saved list.
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { readDrawingRecords, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import {
  onDrawingsCommitted,
  onDrawingsReplaced,
  replaceDrawings,
  useDrawingsStore,
} from '#state/drawings/DrawingsStore.ts'

const OTHER_WINDOW = -1

export interface DrawingPreview {
  symbolKey: string
  sourceChartIndex: number
  /** The drawings that are being edited. An empty list ends the preview. */
  drawings: DrawingRecord[]
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'drawing:preview': DrawingPreview
  }
}

/** Per instrument key, the number of the last list that went between the windows. */
const snapshotVersions = new Map<string, number>()
let connection: { users: number; release: Release } | undefined
let isReceiving = false

export function sendDrawingPreview(preview: DrawingPreview): void {
  eventBus.emit('drawing:preview', preview)
  const baseSnapshotVersion = versionOf(preview.symbolKey)
  getDesktopBridge().syncWindowDrawingPreview?.({ ...preview, baseSnapshotVersion, emittedAt: Date.now() })
}

/** Exchanges lists and previews with the other windows. All charts of a page share one connection. */
export function connectOtherWindows(): Release {
  const shared = (connection ??= { users: 0, release: connect() })
  shared.users++
  return () => {
    if (--shared.users > 0) return
    shared.release()
    connection = undefined
  }
}

function connect(): Release {
  const bridge = getDesktopBridge()
  return releaseAll(
    onDrawingsCommitted((key, source) => sendSnapshot(key, Number(source) || 0)),
    onDrawingsReplaced((key) => sendSnapshot(key, 0)),
    bridge.onWindowSyncDrawingSnapshot?.(receiveSnapshot) ?? (() => {}),
    bridge.onWindowSyncDrawingPreview?.(receivePreview) ?? (() => {}),
  )
}

function sendSnapshot(symbolKey: string, sourceChartIndex: number): void {
  const { syncWindowDrawingSnapshot } = getDesktopBridge()
  if (isReceiving || !syncWindowDrawingSnapshot) return
  const snapshotVersion = versionOf(symbolKey) + 1
  snapshotVersions.set(symbolKey, snapshotVersion)
  const drawings = useDrawingsStore.getState().drawingsMap[symbolKey]
  syncWindowDrawingSnapshot({ symbolKey, sourceChartIndex, drawings, snapshotVersion, emittedAt: Date.now() })
}

function receiveSnapshot(message: unknown): void {
  const { symbolKey, drawings, snapshotVersion } = fieldsOf(message)
  if (typeof symbolKey !== 'string' || !Array.isArray(drawings)) return
  snapshotVersions.set(symbolKey, Number(snapshotVersion) || 0)
  isReceiving = true
  try {
    replaceDrawings(symbolKey, readDrawingRecords(drawings))
  } finally {
    isReceiving = false
  }
}

/** A preview that was sent before the last list would show the drawing where it no longer is. */
function receivePreview(message: unknown): void {
  const { symbolKey, drawings, baseSnapshotVersion } = fieldsOf(message)
  if (typeof symbolKey !== 'string' || Number(baseSnapshotVersion) < versionOf(symbolKey)) return
  eventBus.emit('drawing:preview', {
    symbolKey,
    sourceChartIndex: OTHER_WINDOW,
    drawings: readDrawingRecords(drawings),
  })
}

function versionOf(symbolKey: string): number {
  return snapshotVersions.get(symbolKey) ?? 0
}
