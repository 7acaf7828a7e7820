// What an operation does, in one line and in the words of the menus.
import { withChartName } from '#agent/actions/chart-ops/actionChart.ts'
import { findScript, isScriptIndicator } from '#agent/actions/chart-ops/indicators/scriptIndicators.ts'
import { toLayout } from '#agent/actions/chart-ops/workspace/chartGrid.ts'
import { findAgentPanel } from '#agent/actions/chart-ops/workspace/panels.ts'
import { chartVolumeText } from '#agent/answers/answerInstrument.ts'
import {
  agentDateText,
  agentDisplayTimeZone,
  instrumentTimeZone,
  withTimeZoneLabel,
} from '#agent/asking/data/agentTimes.ts'
import { chartTypeWord } from '#app/i18n/chartTypeWord.ts'
import { t } from '#app/i18n/i18n.ts'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { drawingToolLabelKey } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { formatIndicatorValue } from '#chart/engine/legend/readouts/indicatorReadoutItems.ts'
import { advancedIndicatorOf } from '#chart/indicators/catalogue/advancedIndicatorCatalog.ts'
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorNames.ts'
import { CHART_MODE_LABELS, CHART_SETTING_LABELS } from '#features/settings/chart/chartSettingLabels.ts'
import type { AgentShape, ChartOp, ChartOpOf, IndicatorOp, ViewOp } from '#packages/core/agent/actions/ChartOp.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { AgentIndicatorNote } from '#packages/core/analysis/agentNotes.ts'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { instrumentOfId } from '#packages/core/instruments/instrumentOfId.ts'
import { resolveBarDisplayTime } from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { isDatedTimeframe } from '#packages/core/markets/timeframes/isDatedTimeframe.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { decimalsToTell } from '#packages/core/numbers/decimals.ts'
import { cutText, trimmedText } from '#packages/core/records/trimmedText.ts'
import { chartCountOf } from '#state/workspace/symbols/chartSlots.ts'

/**
 * Further notes are counted and not written out.
 */
const MAX_LISTED = 3
/**
 * For the label that a custom timeframe brings with it.
 */
const MAX_LABEL_LENGTH = 20
/**
 * For the names of templates and the titles of scripts.
 */
const MAX_NAME_LENGTH = 30
/** Traders know these indicators by their type. A longer type is only an identifier. */
const ABBREVIATION = /^[A-Z]{2,5}$/
/**
 * `satisfies` makes a scope without a text a compile error, and `as const` keeps the exact words,
 * from which the translation key is built.
 */
const CLEARING_TEXTS = {
  indicators: 'indicatorClear',
  scripts: 'indicatorClearScripts',
  all: 'indicatorClearAll',
} as const satisfies Record<ChartOpOf<'indicator_clear'>['scope'], string>

/** One line for each operation of the turn's action. */
export function describeChartOps(turn: ActionTurn): string[] {
  // Here the chart is named in each line, while chartOpsSummary names it once for the joined text.
  return textsOf(turn).map((text) => onTarget(turn, text))
}

/**
 * Puts the whole action into one text. The erasures are joined first, so that two of them with 1
 * and 2 marks read as one erasure of 3.
 */
export function chartOpsSummary(turn: ActionTurn): string {
  // A turn without an action stays without one here. textsOf then gives an empty list, and the
  // summary is an empty string.
  const { action } = turn
  const joined = action && { ...action, chartOps: withJoinedErasures(action.chartOps ?? []) }
  return onTarget(turn, textsOf({ ...turn, action: joined }).join(t('chartAgent.common.listSeparator')))
}

/** "Take that back" may remove several marks, each by an operation of its own. */
function withJoinedErasures(ops: readonly ChartOp[]): ChartOp[] {
  const shapes = ops.flatMap((op) => (op.kind === 'erase' ? op.shapes : []))
  // This is -1 when nothing is erased. That does no harm, because the index is compared for
  // erasures alone.
  const first = ops.findIndex(({ kind }) => kind === 'erase')
  // The first erasure keeps its place and takes the shapes of the later ones, which the empty
  // array drops. Erase [a], draw, erase [b, c] becomes erase [a, b, c], draw. The joined erasure
  // is a copy, so the operations of the turn stay as they are.
  return ops.flatMap((op, index) => (op.kind !== 'erase' ? op : index === first ? { ...op, shapes } : []))
}

function textsOf({ action, context }: ActionTurn): string[] {
  // The action's own target goes before the chart of the question, as the times have to be written
  // for the chart that is changed.
  const { interval = '', instrumentId = '' } = action?.chartTarget ?? context ?? {}
  return (action?.chartOps ?? []).map((op) => describeChartOp(op, interval, instrumentId))
}

/** Only another chart than that of the question has to be named. */
function onTarget({ action }: ActionTurn, text: string): string {
  return action?.chartTarget ? withChartName(text, action.chartTarget.chartId) : text
}

/** `interval` and `instrumentId` are those of the chart that the answer is about. They decide how times are written. */
export function describeChartOp(op: ChartOp, interval: string, instrumentId: string): string {
  // Bound to the chart once, so that the texts for views and replays write times alike. The notes
  // make a formatter of their own, because their times can be missing.
  const timeText = (timeMs: number) => formatAgentTime(timeMs, interval, instrumentId)
  // There is no default case: the compiler then reports a kind of operation without a text, since
  // the function could end without a string.
  switch (op.kind) {
    case 'indicator':
      return describeIndicatorOp(op.indicator)
    case 'indicator_clear':
      return t(`chartAgent.chartActions.op.${CLEARING_TEXTS[op.scope]}`)
    case 'research_tool': {
      const name = t(advancedIndicatorOf(op.tool)?.labelKey ?? '')
      if (op.op === 'configure') return t('chartAgent.chartActions.op.researchConfigure', { name })
      return t(op.op === 'open' ? 'chartAgent.research.toolOpen' : 'chartAgent.research.toolClose', { name })
    }
    case 'draw':
      // The count is that of the shapes, while listShapes groups them by type. Three levels and a
      // text give a count of 4 and a list of two entries.
      return t('chartAgent.chartOps.opDrawShapes', { count: op.shapes.length, shapes: listShapes(op.shapes) })
    case 'erase':
      return t('chartAgent.chartActions.op.erase', { count: op.shapes.length })
    case 'indicator_note':
      return describeIndicatorNoteOp(op, interval, instrumentId)
    case 'view':
      return describeViewOp(op, timeText)
    case 'layout': {
      const grid = toLayout(op.layout)
      const count = chartCountOf(grid)
      const text = t('chartAgent.chartActions.op.layout', { count })
      // Two charts can stand beside or below one another.
      return count > 1 ? `${text} · ${grid.rows} × ${grid.cols}` : text
    }
    case 'display':
      return describeDisplayOp(op)
    case 'template':
      // The name comes with the operation and is not looked up in the store. It is trimmed before
      // it is cut, so that spaces at its start do not use up the 30 characters.
      return t('chartAgent.chartActions.op.template', { name: cutText(trimmedText(op.templateName), MAX_NAME_LENGTH) })
    case 'panel': {
      // A panel that is not found has no label, and its id is shown as it stands.
      const labelKey = findAgentPanel(op.panel)?.labelKey
      return t('chartAgent.chartActions.op.panel', { panel: labelKey ? t(labelKey) : op.panel })
    }
    case 'replay':
      return describeReplayOp(op, timeText)
  }
}

/**
 * Writes the first notes in the order given and then the number of those left. With 5 notes the
 * text lists 3, adds a count of 2, and also gets the total of 5.
 */
export function describeIndicatorNoteOp(
  { target, notes }: ChartOpOf<'indicator_note'>,
  interval: string,
  instrumentId: string,
): string {
  const isVolume = target.pane === 'volume'
  // Which fields a note has depends on its kind, so they are optional in its type. The default
  // lets them be passed on without a check at every use.
  const valueText = (value = NaN) => {
    if (isVolume) return chartVolumeText(value, instrumentId)
    // That of a cheap coin is far below 0.01.
    if (target.indicatorId !== 'MACD') return String(roundTo(value, 2))
    // Rounded to two decimals, a value of 0.0004 would read as 0. Here the number of decimals is
    // derived from the value itself.
    return formatIndicatorValue('MACD', value, { priceDecimals: decimalsToTell(value, 2) })
  }
  // A missing time becomes NaN, for which formatAgentTime gives an empty string.
  const timeText = (timeMs = NaN) => formatAgentTime(timeMs, interval, instrumentId)
  const describe = ({ kind, text, timeMs, toMs, value, toValue }: AgentIndicatorNote) => {
    // A point is told by its own text, and by its time when that text is empty.
    if (kind === 'point') return text || timeText(timeMs)
    if (kind === 'hline') return t('chartAgent.chartActions.note.hline', { value: valueText(value) })
    if (kind === 'zone') {
      return t('chartAgent.chartActions.note.zone', { from: valueText(value), to: valueText(toValue) })
    }
    // What is left is told as a span of time, so a new kind of note needs a branch of its own
    // above this line.
    return t('chartAgent.chartActions.note.span', { from: timeText(timeMs), to: timeText(toMs) })
  }
  const listed = notes.slice(0, MAX_LISTED).map(describe)
  const left = notes.length - listed.length
  if (left > 0) listed.push(t('chartAgent.chartOps.moreShapes', { count: left }))
  return t('chartAgent.chartActions.op.indicatorNote', {
    count: notes.length,
    pane: isVolume ? t('chartAgent.chartActions.note.volumePane') : nameOfIndicator(target.indicatorId ?? ''),
    notes: listed.join(t('chartAgent.common.listSeparator')),
  })
}

/**
 * The moment by which the chart names the bar. Days are dated as the instrument's market dates them, and clock times as the
 * reader's own clock shows them.
 */
export function formatAgentTime(startMs: number, interval: string, instrumentId: string): string {
  if (!isFiniteNumber(startMs)) return ''
  // A date must not move to the reader's zone: a bar that starts at 00:00 UTC on the 5th would be
  // dated the 4th for a reader at UTC−5, and the text would name another day than the chart.
  if (isDatedTimeframe(interval)) return agentDateText(startMs, instrumentTimeZone(instrumentId))
  // The start of a bar need not be the time that the chart writes for it. That time depends on the
  // instrument and the interval, so it is settled before the reader's zone comes in.
  const shownMs = resolveBarDisplayTime(startMs, instrumentOfId(instrumentId), interval)
  return withTimeZoneLabel(formatDateTimeInZone(shownMs, agentDisplayTimeZone()))
}

/** "3 levels, 2 × Text, Trend line" */
function listShapes(shapes: readonly AgentShape[]): string {
  // A Set keeps the order of insertion, so the types are listed in the order in which they first
  // appear among the shapes.
  const types = [...new Set(shapes.map(({ type }) => type))]
  return types
    .map((type) => {
      const count = shapes.filter((shape) => shape.type === type).length
      // A level is told with its count even when there is one. Other types get a count from two
      // on, and otherwise their bare name.
      if (type === 'horizontalLine') return t('chartAgent.chartOps.levelCount', { count })
      const name = t(drawingToolLabelKey(type))
      return count > 1 ? t('chartAgent.chartOps.shapeCount', { count, name }) : name
    })
    .join(t('chartAgent.common.listSeparator'))
}

/**
 * Builds the name from the indicator and the values of its parameters, in the order of their keys.
 * Lists are flattened, so MA with periods [5, 10, 60] reads "MA 5 10 60".
 */
function describeIndicatorOp({ op, indicatorId, visible, params = {} }: IndicatorOp): string {
  // "EMA 50", as the legend has it.
  const name = [nameOfIndicator(indicatorId), ...Object.values(params).flat()].join(' ')
  if (op === 'open') return t('chartAgent.chartActions.op.indicatorOpen', { name })
  if (op === 'close') return t('chartAgent.chartActions.op.indicatorClose', { name })
  // From here on the operation is a change of settings. One that sets `visible` is told as showing
  // or hiding, even when it changes something else as well.
  if (visible === undefined) return t('chartAgent.chartActions.op.indicatorConfigure', { name })
  return t(visible ? 'chartAgent.chartActions.op.indicatorShow' : 'chartAgent.chartActions.op.indicatorHide', { name })
}

/**
 * Scripts go by their title. An id that the catalogue does not know is shown raw, as is a short
 * one in capitals such as RSI, and other known ids get their localized name.
 */
function nameOfIndicator(indicatorId: string): string {
  if (isScriptIndicator(indicatorId)) return cutText(findScript(indicatorId)?.title ?? '', MAX_NAME_LENGTH)
  const isKnown = getIndicatorMeta(indicatorId) !== undefined
  return !isKnown || ABBREVIATION.test(indicatorId) ? indicatorId : localizedIndicatorName(indicatorId)
}

function describeViewOp(op: ViewOp, timeText: (timeMs: number) => string): string {
  if (op.op === 'scroll_to') return t('chartAgent.chartOps.opScroll', { time: timeText(op.barMs) })
  if (op.op === 'zoom_range') {
    return t('chartAgent.chartOps.opZoom', { from: timeText(op.fromMs), to: timeText(op.toMs) })
  }
  // A custom timeframe counts only where the interval says "custom". Next to another interval it
  // is ignored.
  const custom = op.interval === 'custom' ? op.customTimeframe : undefined
  const label = cutText(trimmedText(custom?.label), MAX_LABEL_LENGTH)
  // The label goes first, then the id of the custom timeframe, then the interval. A label of mere
  // spaces is empty after trimming and falls through to the id.
  const interval = label || translateTimeframeLabel(custom?.id ?? op.interval, t)
  return t('chartAgent.chartOps.opTimeframe', { interval })
}

/** "Size by Fixed, Brick size 10", in the words of the settings. */
function listSettings(settings: Readonly<Record<string, unknown>>): string {
  // The wider type allows a lookup by any field name, with undefined for one that has no label.
  const labels: Partial<Record<string, string>> = CHART_SETTING_LABELS
  return Object.entries(settings)
    .flatMap(([field, value]) => {
      const key = labels[field]
      // A field without a label is left out, since its raw name would mean nothing to the reader.
      if (!key) return []
      const name = t(key)
      if (typeof value === 'boolean') return t(`chartAgent.chartActions.op.setting${value ? 'On' : 'Off'}`, { name })
      // A value that is the name of a mode is translated. Others, such as the number 10, are
      // written as they are.
      const mode = CHART_MODE_LABELS[String(value)]
      return `${name} ${mode ? t(mode) : String(value)}`
    })
    .join(t('chartAgent.common.listSeparator'))
}

function describeDisplayOp(op: ChartOpOf<'display'>): string {
  switch (op.op) {
    case 'set_volume_pane':
      return t(
        op.volumePane ? 'chartAgent.chartActions.op.volumePaneShow' : 'chartAgent.chartActions.op.volumePaneHide',
      )
    case 'set_display':
      // When none of the fields has a label the list is an empty string, and a general text takes
      // its place.
      return listSettings(op.display) || t('chartAgent.chartActions.op.displaySwitches')
    case 'set_chart_params':
      return listSettings(op.chartParams) || t('chartAgent.chartActions.op.chartParams')
    case 'set_magnet':
      return t('chartAgent.chartActions.op.magnet', { mode: t(`configUi.drawing.magnetModes.${op.magnet}`) })
    case 'set_chart_type': {
      const type = t(`toolbar.chartTypes.${chartTypeWord(op.chartType as ChartType)}`)
      return t('chartAgent.chartActions.op.chartType', { type })
    }
    case 'set_scale':
      return t('chartAgent.chartActions.op.scale', { scale: scaleLabel(op.scale) })
  }
}

function scaleLabel(scale: string): string {
  if (scale === 'log') return t('chartScaleCompare.priceScale.logTitle')
  // Anything but "log" and "percent" reads as the linear scale.
  return t(scale === 'percent' ? 'chartScaleCompare.priceScale.percentTitle' : 'chartAgent.chartActions.linearScale')
}

/**
 * The start is the one case that tells a time. describeChartOp passes the formatter in, already
 * bound to the interval and instrument of the chart.
 */
function describeReplayOp(op: ChartOpOf<'replay'>, timeText: (timeMs: number) => string): string {
  switch (op.op) {
    case 'start':
      return t('chartAgent.chartActions.op.replayStart', { time: timeText(op.barMs) })
    case 'play':
      return t('chartAgent.chartActions.op.replayPlay')
    case 'pause':
      return t('chartAgent.chartActions.op.replayPause')
    case 'set_speed':
      return t('chartAgent.chartActions.op.replaySpeed', { speed: op.speed })
    case 'step':
      return t('chartAgent.chartActions.op.replayStep', { count: op.steps })
    case 'exit':
      return t('chartAgent.chartActions.op.replayExit')
  }
}
