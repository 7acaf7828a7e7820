import type { NotesUndo } from '#agent/chart-layer/placeIndicatorNotes.ts'
import type { PanelSnapshot } from '#agent/registry/agentPanels.ts'
import type { AgentShape, CHART_GRIDS, ChartOpKind, ChartOpReceipt } from '#packages/core/agent/actions/ChartOp.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { IndicatorStep } from './indicators/IndicatorStep.ts'
import type { ResearchConfigUndo, ToolSnapshot } from './research/researchTools.ts'
import type { DisplaySnapshot } from './workspace/chartDisplay.ts'
import type { GridSnapshot } from './workspace/chartGrid.ts'
import type { ViewSnapshot } from './workspace/chartView.ts'
import type { ReplayUndo } from './workspace/replay.ts'
import type { TemplateUndo } from './workspace/templates.ts'

/** What takes an operation back. It is kept as plain data, and an undo removes from it what it has already reverted. */
export type ChartOpUndo =
  | { kind: 'indicator'; steps: IndicatorStep[] }
  | { kind: 'research_tool'; undo?: ToolSnapshot }
  | { kind: 'research_config'; undo: ResearchConfigUndo }
  | { kind: 'draw'; chartIndex: number; ids: string[] }
  | { kind: 'erase'; chartIndex: number; shapes: AgentShape[] }
  | NotesUndo
  | { kind: 'view'; snapshot: ViewSnapshot }
  | { kind: 'layout'; layout: (typeof CHART_GRIDS)[number]; snapshot: GridSnapshot }
  | { kind: 'display'; snapshot: DisplaySnapshot }
  | { kind: 'template'; undo: TemplateUndo }
  | { kind: 'panel'; panel: string; snapshot: PanelSnapshot }
  | { kind: 'replay'; undo: ReplayUndo }

/** What has become of one operation, as this device knows it. The service gets the fields of the receipt only. */
export interface ChartOpResult extends ChartOpReceipt {
  kind: ChartOpKind
  /** For the user, where the code doesn't say enough. */
  message?: string
  /** Drawings that a failed operation has left on the chart. */
  residueIds?: string[]
  undo?: ChartOpUndo
  /** The operation was carried out on another device, and can't be taken back from here. */
  unrevertable?: true
}

export function toOpReceipt({
  index,
  kind,
  status,
  objectIds,
  skippedShapes,
  errorCode,
}: ChartOpResult): ChartOpReceipt {
  const isDone = status === 'applied' || status === 'undone'
  const countsParts = kind === 'draw' || kind === 'erase' || kind === 'indicator_note'
  return withoutUndefined({
    index,
    status,
    objectIds: isDone ? [...objectIds] : [],
    skippedShapes: isDone && countsParts ? skippedShapes : undefined,
    errorCode: isDone ? undefined : errorCode,
  })
}

/** The code of an operation that an undo has left as it is, as a whole or in part. */
export const CHANGED_SINCE = 'changed_since'

/** Whether an undo would change anything for this result. An operation that found all in place has nothing to take back. */
export function isRevertable({ status, undo, residueIds, unrevertable }: ChartOpResult): boolean {
  if (!undo || unrevertable || isEmptyUndo(undo)) return false
  return status === 'applied' || (status === 'failed' && !!residueIds?.length)
}

function isEmptyUndo(undo: ChartOpUndo): boolean {
  switch (undo.kind) {
    case 'indicator':
      return undo.steps.length === 0
    case 'research_tool':
      return undo.undo === undefined
    case 'draw':
    case 'indicator_note':
      return undo.ids.length === 0
    case 'erase':
      return undo.shapes.length === 0
    default:
      return false
  }
}
