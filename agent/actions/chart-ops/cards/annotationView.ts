import { shownView } from '#agent/actions/cards/cardButtons.ts'
import { chartOpsView } from '#agent/actions/chart-ops/chartOps.ts'
import { journalRecords } from '#agent/actions/journal/JournalRecords.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { isPlanTurn } from '#packages/core/agent/actions/planTurn.ts'
import { annotationExceedsScope } from '#packages/core/agent/actions/requiresConfirmation.ts'
import type { AdvancedIndicatorType } from '#packages/core/indicators/IndicatorConfig.ts'

/** The marks that an answer has put on the chart for what it speaks of. */
export interface AnnotationView {
  /** A "card" has something to tell beyond one line. */
  mode: 'strip' | 'card'
  /** How many things were put on the chart. */
  count: number
  /** The marks that made room for them. */
  replaced: string[]
  /** A later answer has erased these marks. */
  superseded: boolean
  shapeIds: string[]
  noteIds: string[]
  canUndo: boolean
  canCleanup: boolean
  researchTools: readonly AdvancedIndicatorType[]
}

/** Undefined for an action that is more than its answer's own marks. */
export function annotationView(turn: ActionTurn, isBusy: boolean): AnnotationView | undefined {
  const { action } = turn
  if (!action || isPlanTurn(turn) || action.authority?.basis !== 'answer_annotation') return undefined
  const view = shownView(chartOpsView(turn), isBusy)
  const applied = view.ops.filter(({ status }) => status === 'applied')
  const idsOf = (kind: string) => applied.flatMap((result) => (result.kind === kind ? result.objectIds : []))
  const [shapeIds, noteIds] = [idsOf('draw'), idsOf('indicator_note')]
  const opened = applied.filter(({ kind }) => kind === 'indicator' || kind === 'research_tool')
  const isUnsettled = [view.recoveryRequired, view.receiptPending, view.discardable, view.canCleanup].includes(true)
  return {
    mode: isUnsettled || annotationExceedsScope(action) ? 'card' : 'strip',
    count: shapeIds.length + noteIds.length + opened.length,
    replaced: idsOf('erase'),
    superseded: view.state === 'applied' && wereErasedLater(shapeIds, action.id),
    shapeIds,
    noteIds,
    canUndo: view.canUndo,
    canCleanup: view.canCleanup === true,
    researchTools: view.openedTools,
  }
}

function wereErasedLater(shapeIds: readonly string[], actionId: string): boolean {
  if (shapeIds.length === 0) return false
  const erasedIds = new Set<string>()
  for (const { entry, actionId: otherId } of journalRecords.getState().records.values()) {
    const { chartOps = [], state } = entry?.turn.action ?? {}
    if (otherId === actionId || state !== 'applied') continue
    for (const { index, objectIds } of entry?.receipt.chartOpResults ?? []) {
      if (chartOps[index]?.kind === 'erase') for (const id of objectIds) erasedIds.add(id)
    }
  }
  return shapeIds.every((id) => erasedIds.has(id))
}
