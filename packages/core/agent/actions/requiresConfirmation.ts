import type { Mention, TurnOrigin } from '#packages/core/agent/TurnRequest.ts'
import type { AgentReplay } from '#packages/core/agent/workspaceState.ts'
import type { ActionPayload, AgentAction } from './AgentAction.ts'
import { chartCountOf, type ChartOp, type ChartOpKind, type ChartOpOf } from './ChartOp.ts'
import type { WatchlistGroupChange } from './memberActions.ts'

/** What is known of the question when one of its answer's tools proposes an action. */
export interface AskedWith {
  question: string
  mentions?: readonly Mention[] | undefined
  origin?: TurnOrigin | undefined
  /** The turn has read something that other people wrote: news, scripts, a picture, a question of another screen. */
  hasOthersWords: boolean
  replay?: AgentReplay | undefined
}

type ClickRule<Kind extends ChartOpKind> = (op: ChartOpOf<Kind>, asked: AskedWith) => boolean

const atOnce = () => false
const afterClick = () => true

/**
 * Which changes wait for a click whoever has asked: those that can't be taken back as a whole, and those before which
 * the workspace would ask the user too.
 */
const WAITS_FOR_CLICK: { [Kind in ChartOpKind]: ClickRule<Kind> } = {
  indicator: atOnce,
  indicator_clear: afterClick,
  research_tool: atOnce,
  draw: atOnce,
  erase: atOnce,
  indicator_note: atOnce,
  // Intraday charts have no replay, so choosing them ends the one that runs.
  view: (op, { replay }) => op.op === 'set_timeframe' && op.interval === 'intraday' && replay !== undefined,
  // A chart that is no longer shown ends its replay, which an undo doesn't bring back.
  layout: ({ layout }, { replay }) => replay !== undefined && !hasChart(layout, replay.chartId),
  display: atOnce,
  template: afterClick,
  panel: atOnce,
  replay: (op, { replay }) => op.op === 'start' && replay !== undefined,
}

const ACTION_RULES: Record<string, (action: Proposed, asked: AskedWith) => boolean> = {
  chart_ops: ({ chartOps = [] }, asked) => chartOps.some((op) => waitsForClick(op, asked)),
  // Another instrument on the replayed chart ends the replay as well.
  switch_symbol: ({ symbolSwitch }, { replay }) => replay !== undefined && replay.chartId === symbolSwitch?.chartId,
  user_drawing_edit: afterClick,
  // Setting an alert can't be told from being told something, so the user reads first what it waits for.
  create_price_alert: afterClick,
  alert_change: ({ alertChange }) => alertChange?.op.startsWith('delete') !== false,
  watchlist_change: ({ watchlistChange }) => watchlistChange?.op !== 'add',
  watchlist_group_change: ({ watchlistGroupChange: change }) => !(change && fillsGroup(change)),
  watchlist_reorder: atOnce,
  settings_change: atOnce,
  notification_change: ({ notificationChange }) => notificationChange?.op !== 'mark_read',
  support_ticket: afterClick,
  template_manage: ({ templateManage: change }) => change?.op !== 'save' && change?.op !== 'rename',
  drawing_composition: afterClick,
  script_save: ({ scriptSave }) => scriptSave?.mode !== 'create',
  // A run in the studio replaces what its editor holds.
  script_run: ({ scriptRun }) => scriptRun?.target !== 'sandbox',
  pine_run: ({ pineRun }) => pineRun?.target !== 'sandbox',
  script_manage: ({ scriptManage }) => scriptManage?.op !== 'rename',
  community_install: afterClick,
  review_change: afterClick,
}

type Proposed = Pick<AgentAction, 'type' | 'authority'> & ActionPayload

function fillsGroup({ op, direction }: WatchlistGroupChange): boolean {
  return op === 'create' || op === 'rename' || (op === 'move' && direction === 'in')
}

/**
 * Whether an action runs only after the user's click. The service alone decides it, because a model reads texts of
 * strangers and any of them may hold a request. An action of an unknown type always waits.
 */
export function requiresConfirmation(action: Proposed, asked: AskedWith): boolean {
  const waits = Object.hasOwn(ACTION_RULES, action.type) ? ACTION_RULES[action.type]! : afterClick
  return asked.hasOthersWords || !isAuthorized(action, asked) || waits(action, asked)
}

/** Whether the words of the user ask for the action, or it only marks what the answer speaks of. */
function isAuthorized(action: Proposed, { question, mentions = [], origin }: AskedWith): boolean {
  const { authority } = action
  if (authority?.basis === 'answer_annotation') return !annotationExceedsScope(action)
  if (authority?.reasons.includes('negation_hint')) return false
  // The name of a script stands in the question, but its author may have chosen the words.
  const names = mentions.flatMap(({ kind, name }) => (kind === 'script' ? [name] : []))
  const ownWords = (text: string) => names.reduce((rest, name) => rest.replaceAll(name, ''), text)
  const quote = ownWords(authority?.quote ?? '').trim()
  // Of the buttons below an answer, only one that has said what it does counts as the user's own word.
  const isOwn = origin === 'typed' || (origin === 'follow_up' && authority?.basis === 'question')
  return quote !== '' && isOwn && ownWords(question).includes(quote)
}

const MAX_ANNOTATION_NOTES = 2

/** An answer may mark what it speaks of without being asked to. Anything beyond marks needs the user's word. */
export function annotationExceedsScope({ type, authority, chartOps = [] }: Proposed): boolean {
  if (authority?.basis !== 'answer_annotation') return false
  if (type !== 'chart_ops') return true
  const notes = chartOps.filter(({ kind }) => kind === 'indicator_note')
  return chartOps.length === 0 || notes.length > MAX_ANNOTATION_NOTES || !chartOps.every(isMark)
}

function isMark(op: ChartOp): boolean {
  switch (op.kind) {
    case 'draw':
      return !op.shapes.some(({ type }) => type === 'longPosition' || type === 'shortPosition')
    case 'erase':
    case 'indicator_note':
      return true
    case 'indicator':
      return op.indicator.op === 'open'
    case 'research_tool':
      return op.op === 'open'
    default:
      return false
  }
}

function waitsForClick<Kind extends ChartOpKind>(op: ChartOpOf<Kind>, asked: AskedWith): boolean {
  const rule = WAITS_FOR_CLICK[op.kind] as ClickRule<Kind>
  return rule(op, asked)
}

/** Whether a grid such as "2x3" has room for the chart. The charts are numbered from "chart-0". */
function hasChart(grid: ChartOpOf<'layout'>['layout'], chartId: string): boolean {
  return Number(chartId.slice('chart-'.length)) < chartCountOf(grid)
}
