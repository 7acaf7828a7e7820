import {
  changedAiLayerShapes,
  drawAiLayerShapes,
  eraseAiLayerShapes,
  removeAiLayerDrawings,
  restoreAiLayerShapes,
} from '#agent/chart-layer/layerDrawings.ts'
import { applyIndicatorNotes } from '#agent/chart-layer/placeIndicatorNotes.ts'
import { t } from '#app/i18n/i18n.ts'
import { layerIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import type { ChartOp, ChartOpKind, ChartOpOf } from '#packages/core/agent/actions/ChartOp.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { aiLayerRecords, recordsOfSeries, removeAiLayerNotes } from '#state/agent/aiLayerRecords.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { assertChartUnchanged, chartIndexOfAction, instrumentOfAction, type ChartCheck } from './actionChart.ts'
import { ChartOpError } from './ChartOpError.ts'
import type { ChartOpResult, ChartOpUndo } from './ChartOpResult.ts'
import { applyIndicatorOp, clearIndicators } from './indicators/indicatorOps.ts'
import { undoIndicatorStep } from './indicators/undoIndicatorStep.ts'
import {
  configureResearchTool,
  openOrCloseResearchTool,
  restoreResearchConfig,
  restoreResearchTool,
} from './research/researchTools.ts'
import { applyDisplayOp, undoDisplayOp } from './workspace/chartDisplay.ts'
import { applyLayoutOp, undoLayoutOp } from './workspace/chartGrid.ts'
import { applyViewOp, isSwitchedAgain, isSwitchedBack, restoreView, showsOnlyPart } from './workspace/chartView.ts'
import { openAgentPanel, restoreAgentPanel } from './workspace/panels.ts'
import { applyReplayOp, undoReplayOp } from './workspace/replay.ts'
import { applyTemplateOp, undoTemplateOp } from './workspace/templates.ts'

/** What an operation must know of the action that it belongs to. */
export interface OpSituation {
  turn: ActionTurn
  /** The timeframe to which an earlier operation of the action has switched. */
  interval?: string | undefined
  /** The action draws new marks, for which it only makes room by erasing. */
  replacesMarks: boolean
  /** An earlier operation of the action has begun the replay that runs. */
  isOwnReplay: boolean
}

interface Done {
  objectIds: string[]
  undo?: ChartOpUndo
  skippedShapes?: number
  message?: string
}

interface Place {
  turn: ActionTurn
  chartIndex: number
  /** The operation's position in the action. */
  index: number
}

/** The result is a promise only where the operation has to wait, so that the others take effect in one frame. */
type Family<Kind extends ChartOpKind> = (op: ChartOpOf<Kind>, place: Place) => Done | Promise<Done>

const FAMILIES: { [Kind in ChartOpKind]: Family<Kind> } = {
  indicator({ indicator }, { turn, chartIndex }) {
    const { instanceIds, undo } = applyIndicatorOp(indicator, layerIdOf(turn.id), chartIndex)
    return { objectIds: instanceIds.slice(0, 2), undo: { kind: 'indicator', steps: undo } }
  },
  indicator_clear({ scope }) {
    const { instanceIds, undo } = clearIndicators(scope)
    return { objectIds: instanceIds, undo: { kind: 'indicator', steps: undo } }
  },
  research_tool({ op, tool, params = {} }, { chartIndex }) {
    const objectIds = [`research:${tool}`]
    if (op !== 'configure') {
      const undo = openOrCloseResearchTool({ op, tool }, chartIndex)
      return { objectIds, undo: withoutUndefined({ kind: 'research_tool', undo }) }
    }
    return configureResearchTool(tool, params).then((undo) => ({
      objectIds: [`research:${tool}:config`],
      undo: { kind: 'research_config', undo },
    }))
  },
  draw({ shapes }, { turn, chartIndex }) {
    const { drawnIds, skippedShapes } = drawAiLayerShapes({
      turnId: turn.id,
      chartIndex,
      instrumentId: instrumentOfAction(turn),
      shapes,
      analysisTimestamp: writtenAt(turn),
    })
    return { objectIds: drawnIds, skippedShapes, undo: { kind: 'draw', chartIndex, ids: [...drawnIds] } }
  },
  erase({ shapes }, { turn, chartIndex }) {
    const { erasedIds, skippedShapes } = eraseAiLayerShapes(chartIndex, instrumentOfAction(turn), shapes)
    const erased = shapes.filter(({ id }) => erasedIds.includes(id))
    return { objectIds: erasedIds, skippedShapes, undo: { kind: 'erase', chartIndex, shapes: erased } }
  },
  indicator_note: (op, { turn, chartIndex, index }) =>
    applyIndicatorNotes(turn, op, index, chartIndex).then(({ ids, skipped, undo }) => ({
      objectIds: ids,
      skippedShapes: skipped,
      undo,
    })),
  view(op, { chartIndex, index }) {
    const snapshot = applyViewOp(chartIndex, op)
    const done = (taken: Awaited<typeof snapshot>): Done => {
      const message = showsOnlyPart(chartIndex, op) ? t('chartAgent.chartActions.viewPartly') : undefined
      return withoutUndefined<Done>({ objectIds: [`view:${index}`], undo: { kind: 'view', snapshot: taken }, message })
    }
    return snapshot instanceof Promise ? snapshot.then(done) : done(snapshot)
  },
  layout({ layout }, { index }) {
    return { objectIds: [`layout:${index}`], undo: { kind: 'layout', layout, snapshot: applyLayoutOp(layout) } }
  },
  display(op, { chartIndex, index }) {
    return { objectIds: [`display:${index}`], undo: { kind: 'display', snapshot: applyDisplayOp(chartIndex, op) } }
  },
  template({ templateId }, { index }) {
    const { undo, missingScripts: count } = applyTemplateOp(templateId)
    const message = count > 0 ? t('chartAgent.chartActions.templateMissingScripts', { count }) : undefined
    return withoutUndefined<Done>({ objectIds: [`template:${index}`], undo: { kind: 'template', undo }, message })
  },
  panel({ panel }, { index }) {
    return { objectIds: [`panel:${index}`], undo: { kind: 'panel', panel, snapshot: openAgentPanel(panel) } }
  },
  replay(op, { chartIndex, index }) {
    const undo = applyReplayOp(chartIndex, op)
    const done = (taken: Awaited<typeof undo>): Done => ({
      objectIds: [`replay:${index}`],
      undo: { kind: 'replay', undo: taken },
    })
    return undo instanceof Promise ? undo.then(done) : done(undo)
  },
}

/** These are drawn at times and values of one timeframe. */
const NEEDS_INTERVAL: readonly ChartOpKind[] = ['draw', 'indicator_note', 'view', 'replay']

/** With these nothing went wrong: there was nothing to do. */
const SKIPPED_CODES = ['view_no_change', 'research_tool_already_open', 'drawing_duplicate', 'drawing_already_removed']

const log = createLogger('ChartOps')

/** What the operation needs of its chart. Undefined for one that has nothing to do with it. */
export function chartCheckOf(
  { kind }: ChartOp,
  { replacesMarks, interval, isOwnReplay }: Omit<OpSituation, 'turn'>,
): ChartCheck | undefined {
  if (kind === 'panel') return undefined
  const needsInterval = kind === 'erase' ? replacesMarks : NEEDS_INTERVAL.includes(kind)
  return { needsInterval, needsScale: kind === 'draw', interval, isOwnReplay }
}

/** Carries one operation out. It never throws: a failure is a result too, and the next operation still runs. */
export function applyChartOp(
  situation: OpSituation,
  op: ChartOp,
  index: number,
): ChartOpResult | Promise<ChartOpResult> {
  const { kind } = op
  const { turn } = situation
  const done = (outcome: Done): ChartOpResult => ({ index, kind, status: 'applied', ...outcome })
  const failed = (failure: unknown) => failedResult(failure, { index, kind }, situation)
  try {
    if (!Object.hasOwn(FAMILIES, kind)) throw new ChartOpError('invalid_params')
    const check = chartCheckOf(op, situation)
    if (check) assertChartUnchanged(turn, check)
    const family = FAMILIES[kind] as Family<typeof kind>
    const outcome = family(op as never, { turn, chartIndex: chartIndexOfAction(turn), index })
    return outcome instanceof Promise ? outcome.then(done, failed) : done(outcome)
  } catch (failure) {
    return failed(failure)
  }
}

function failedResult(
  failure: unknown,
  { index, kind }: Pick<ChartOpResult, 'index' | 'kind'>,
  { turn, replacesMarks }: OpSituation,
): ChartOpResult {
  if (!(failure instanceof ChartOpError)) log.warn('A chart operation failed', failure)
  const {
    code: errorCode,
    message,
    residueIds,
  } = failure instanceof ChartOpError ? failure : new ChartOpError('chart_unavailable')
  const isSkipped =
    isOneOf(errorCode, SKIPPED_CODES) || (kind === 'erase' && replacesMarks && errorCode === 'drawing_modified')
  const hasResidue = kind === 'draw' && residueIds.length > 0
  const undo = { kind: 'draw' as const, chartIndex: chartIndexOfAction(turn), ids: [...residueIds] }
  return withoutUndefined<ChartOpResult>({
    index,
    kind,
    status: isSkipped ? 'skipped' : 'failed',
    objectIds: [],
    errorCode,
    message: isSkipped ? undefined : message || undefined,
    ...(hasResidue && { residueIds: [...residueIds], undo }),
  })
}

/** "left" when the user has changed since all that the operation had set, and "partly" when only some of it. */
export type UndoOutcome = 'undone' | 'partly' | 'left'

/**
 * Takes one operation back, as far as the user hasn't changed the same thing since. What has been reverted goes out of
 * the result's undo record, so that an undo that fails halfway goes on from there. Throws when something else is left.
 */
export async function undoChartOp(
  turn: ActionTurn,
  { undo, index }: ChartOpResult,
  signal?: AbortSignal,
): Promise<UndoOutcome> {
  switch (undo?.kind) {
    case undefined:
      return 'undone'
    case 'indicator': {
      const total = undo.steps.length
      let left = 0
      for (let step = undo.steps.at(-1); step; step = undo.steps.at(-1)) {
        if (!undoIndicatorStep(step)) left += 1
        undo.steps.pop()
      }
      return outcomeOf(left, total)
    }
    case 'research_tool':
      if (undo.undo) restoreResearchTool(undo.undo)
      return 'undone'
    case 'research_config':
      return outcomeOf(await restoreResearchConfig(undo.undo), Object.keys(undo.undo.set).length)
    case 'draw': {
      assertChartUnchanged(turn, {})
      const op = turn.action?.chartOps?.[index]
      const shapes = op?.kind === 'draw' ? op.shapes.filter(({ id }) => undo.ids.includes(id)) : []
      // A line that the user has moved since is theirs.
      const changedIds = changedAiLayerShapes(turn.id, undo.chartIndex, shapes)
      const own = undo.ids.filter((id) => !changedIds.includes(id))
      undo.ids = removeAiLayerDrawings(turn.id, undo.chartIndex, own)
      if (undo.ids.length > 0) throw new Error('drawings left')
      return outcomeOf(changedIds.length, changedIds.length + own.length)
    }
    case 'erase': {
      assertChartUnchanged(turn, {})
      const leftIds = restoreAiLayerShapes(undo.chartIndex, undo.shapes, writtenAt(turn))
      undo.shapes = undo.shapes.filter(({ id }) => leftIds.includes(id))
      if (undo.shapes.length > 0) throw new Error('drawings not restored')
      return 'undone'
    }
    case 'indicator_note':
      await removeAiLayerNotes(undo.ids)
      if (undo.volumeShown && !hasVolumeNotes(turn)) useAppStore.getState().updateChartSettings({ showVolume: false })
      return 'undone'
    case 'view':
      assertChartUnchanged(turn, {})
      if (isSwitchedAgain(undo.snapshot)) return isSwitchedBack(undo.snapshot) ? 'undone' : 'left'
      await restoreView(undo.snapshot, { signal })
      return 'undone'
    case 'layout':
      return unlessChanged(() => undoLayoutOp(undo.snapshot, undo.layout))
    case 'display':
      return unlessChanged(() => undoDisplayOp(undo.snapshot))
    case 'template':
      return unlessChanged(() => undoTemplateOp(undo.undo))
    case 'panel':
      return unlessChanged(() => restoreAgentPanel(undo.snapshot, undo.panel))
    case 'replay':
      return unlessChanged(() => undoReplayOp(undo.undo))
  }
}

function outcomeOf(leftCount: number, total: number): UndoOutcome {
  if (leftCount === 0) return 'undone'
  return leftCount < total ? 'partly' : 'left'
}

/** These are taken back as a whole, and refuse with this code when the user has changed them. */
function unlessChanged(undo: () => void): UndoOutcome {
  try {
    undo()
    return 'undone'
  } catch (failure) {
    if (failure instanceof ChartOpError && failure.code === 'chart_changed') return 'left'
    throw failure
  }
}

function writtenAt({ createdAt }: ActionTurn): number {
  return Date.parse(createdAt) || Date.now()
}

/** Another answer may have noted something on the volume, too. */
function hasVolumeNotes(turn: ActionTurn): boolean {
  const series = chartSeriesOf(useAppStore.getState(), chartIndexOfAction(turn))
  return !!series && recordsOfSeries(aiLayerRecords(), series).some(({ target }) => target.pane === 'volume')
}
