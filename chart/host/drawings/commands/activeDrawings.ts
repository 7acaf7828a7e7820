// How the drawings of the active chart stand, and how to command them, for screens that hold no chart.
import { create } from 'zustand'
import type { AlignMode } from '#chart/drawings/selection/alignDrawings.ts'
import type { SelectionMode } from '#chart/drawings/selection/DrawingSelection.ts'
import type { DrawingMetadata, DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/** The active chart carries them out. */
export interface DrawingCommands {
  'drawing:undo': undefined
  'drawing:redo': undefined
  'drawing:delete': undefined
  'drawing:deleteAll': undefined
  'drawing:copy': undefined
  'drawing:paste': undefined
  'drawing:setLock': { locked?: boolean }
  'drawing:setVisibility': { visible?: boolean }
  'drawing:toggleVisible': { id: string; visible: boolean }
  'drawing:toggleLock': { id: string; locked: boolean }
  'drawing:deleteById': { id: string }
  'drawing:setVisibilityByIds': { ids: string[]; visible: boolean }
  'drawing:setLockByIds': { ids: string[]; locked: boolean }
  'drawing:deleteByIds': { ids: string[] }
  'drawing:updateMetadata': DrawingMetadata & { id: string }
  'drawing:updateMetadataByIds': { ids: string[]; groupName: string | undefined }
  'drawing:select': { id: string; additive?: boolean; mode?: SelectionMode }
  'drawing:bringToFront': { id: string }
  'drawing:sendToBack': { id: string }
  'drawing:align': { mode: AlignMode; ids?: readonly string[] }
  'drawing:apply-composition': { id: string; mode: 'replace' | 'append' }
  /** `handled` is set when there was something to cancel. The bus is synchronous, so the emitter can read it at once. */
  'action:cancel': { handled?: boolean } | undefined
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents extends DrawingCommands {}
}

const NO_ACTIVE_DRAWINGS = {
  count: 0,
  areAllLocked: false,
  areAllHidden: false,
  canPaste: false,
  /** False over a chart without a time axis, and over the intraday view. */
  canDraw: true,
}

export const useActiveDrawings = create(() => NO_ACTIVE_DRAWINGS)

/** The lowest first, with those of the AI. The list stands still during a drag. */
export const useActiveDrawingRecords = create(() => ({ records: [] as readonly DrawingRecord[] }))

export function forgetActiveDrawings(): void {
  useActiveDrawings.setState(NO_ACTIVE_DRAWINGS)
  useActiveDrawingRecords.setState({ records: [] })
}

onStartFresh(forgetActiveDrawings)
