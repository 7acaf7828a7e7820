import type { DrawingChanges } from '#packages/core/drawings/drawingLists.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import type { DrawingsMap, Market } from './drawingKeys.ts'
import type { DrawingHistoryState } from './editing/drawingUndo.ts'
import type { Tombstones } from './editing/tombstones.ts'
import type { DrawingToolSlice } from './toolSlice.ts'

/** Per instrument key: the revision last saved to the cloud, and whether changes are unsent or in conflict. */
export interface DrawingSyncState {
  lastSavedVersions: Readonly<Record<string, number>>
  pendingDrawingSyncKeys: string[]
  drawingSyncConflicts: string[]
}

export interface DrawingListState extends DrawingHistoryState, Tombstones, DrawingSyncState {
  /** False until the current user's local cache has been read. Nothing is written before that. */
  isLoaded: boolean
  /** The drawings of the main chart's instrument, the lowest first. */
  drawings: DrawingRecord[]
  /** The instrument that `drawings` belongs to. It is empty when the list belongs to none, and is not kept. */
  drawingsKey: string
  drawingsMap: DrawingsMap
  selectedDrawingId: string | null
  selectedDrawingIds: string[]
  copiedDrawings: DrawingRecord[]
  /** The undo histories of the instruments that are not current. */
  symbolHistoryMap: Readonly<Record<string, DrawingHistoryState>>
}

export interface DrawingEditSlice {
  addDrawing: (drawing: DrawingRecord) => true
  updateDrawing: (id: string, patch: Partial<DrawingRecord>) => void
  removeDrawing: (id: string) => void
  toggleVisibility: (id: string) => void
  toggleLock: (id: string) => void
  clearAllDrawings: () => void
  undo: () => void
  redo: () => void
  canUndo: () => boolean
  canRedo: () => boolean
}

export interface DrawingSelectionSlice {
  addToSelection: (id: string) => void
  removeFromSelection: (id: string) => void
  clearSelection: () => void
  selectAll: () => void
  /** The last id is the primary one. */
  setSelection: (ids: string[]) => void
  deleteSelected: () => void
  copySelected: () => void
  pasteCopied: () => void
  bringToFront: (id: string) => void
  sendToBack: (id: string) => void
  exportDrawings: () => string
  importDrawings: (text: string) => void
}

/** For a guest, and while the service cannot be reached, these work on what this device has. */
export interface DrawingCloudSlice {
  /** Resolves to the instrument's list. A newer one of the cloud has been filed, and handed to the charts, by then. */
  fetchDrawingsForSymbol: (
    code: string,
    market: Market,
    source: string,
    options?: { onResolution?: (hasAnswered: boolean) => void },
  ) => Promise<DrawingRecord[]>
  loadDrawingsFromCloud: (isCurrent?: () => boolean) => Promise<void>
  /** On failure it rejects with a message for the user, and the conflict remains. */
  resolveDrawingSyncConflict: (key: string, choice: 'local' | 'remote') => Promise<void>
  /** Takes in what a detached chart window has changed. Resolves to null for an instrument whose drawings are not kept. */
  mergeDrawingChanges: (code: string, market: Market, changes: DrawingChanges) => Promise<DrawingRecord[] | null>
}

export interface DrawingsState
  extends DrawingListState, DrawingCloudSlice, DrawingEditSlice, DrawingSelectionSlice, DrawingToolSlice {
  /** Makes the instrument the one of `drawings`. */
  loadDrawingsForSymbol: (code: string | undefined, market?: Market) => void
  /** Saves `drawings`, if that is this instrument's list. `source` names who asks: a chart's index as text. */
  saveDrawingsForSymbol: (code: string, market?: Market, source?: string) => void
}

export interface DrawingSliceAccess {
  get: () => DrawingsState
  /** A patch that changes nothing notifies nobody. */
  set: (patch: Partial<DrawingsState>) => void
  /** Like `set`, for a patch that changes `drawings`: the new list is also saved, and handed to the charts. */
  edit: (patch: Partial<DrawingListState> & { drawings: DrawingRecord[] }) => void
}
