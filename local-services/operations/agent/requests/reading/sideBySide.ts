// Gives each of several instruments or timeframes a chart of its own: "BTC and ETH side by side".
import type {
  ActionOf,
  ChartMeant,
  RequestedAction,
} from '#local-services/operations/agent/requests/RequestedAction.ts'
import { CHART_GRIDS, chartCountOf } from '#packages/core/agent/actions/ChartOp.ts'

/** A chart has one of each at a time. */
const SINGLE = new Set<RequestedAction['kind']>([
  'show',
  'timeframe',
  'type',
  'scale',
  'theme',
  'grid',
  'newCharts',
  'stepReplay',
  'view',
])

type Content = ActionOf<'show'> | ActionOf<'timeframe'>
const isOf =
  <Kind extends Content['kind']>(kind: Kind) =>
  (action: RequestedAction): action is ActionOf<Kind> =>
    action.kind === kind && !action.charts

/** Undefined when two of them are meant for one chart, and nobody can tell which. */
export function sideBySide(
  actions: readonly RequestedAction[],
  isBeside: boolean,
  chartCount: number,
): RequestedAction[] | undefined {
  const [shown, timeframes] = [actions.filter(isOf('show')), actions.filter(isOf('timeframe'))]
  const contents: readonly Content[] = shown.length > 1 ? shown : timeframes
  const named = actions.find((action): action is ActionOf<'grid'> => action.kind === 'grid')
  const [one] = shown
  if (one && shown.length === 1 && timeframes.length < 2 && isBeside && !named)
    return besideThis(actions, one, chartCount)
  if (contents.length < 2) return areRivals(actions) ? undefined : [...actions]
  if (!(isBeside || named)) return areRivals(actions) ? undefined : [...actions]
  const grid = named?.grid ?? CHART_GRIDS.find((one) => chartCountOf(one) >= contents.length)
  if (!grid || chartCountOf(grid) < contents.length) return undefined
  let number = 0
  const placed = actions.flatMap((action): RequestedAction[] => {
    if (action === named) return []
    if (contents.includes(action as Content)) number++
    if (action.charts || (action.kind !== 'show' && action.kind !== 'timeframe')) return [action]
    // "BTC and ETH hourly" is about both, and so is "BTC in 4h and 1d".
    const isOfAll = action.kind === 'show' ? shown.length === 1 : timeframes.length === 1 && number === shown.length
    return [{ ...action, charts: isOfAll ? (['all'] as const) : [{ number }] }]
  })
  const { quote } = named ?? contents[0]!
  return [{ kind: 'grid', grid, quote }, ...placed]
}

/** "Side by side with AAPL" */
function besideThis(actions: readonly RequestedAction[], shown: Content, chartCount: number): RequestedAction[] {
  const charts: readonly ChartMeant[] = [chartCount > 1 ? 'other' : 'last']
  const placed = actions.map((action) => (action === shown ? { ...action, charts } : action))
  return chartCount > 1 ? placed : [{ kind: 'addChart', quote: shown.quote }, ...placed]
}

function areRivals(actions: readonly RequestedAction[]): boolean {
  const isMore = (action: RequestedAction) => action.kind === 'view' && (action.view === 'in' || action.view === 'out')
  const single = actions.filter((action) => SINGLE.has(action.kind) && !isMore(action))
  const contents = single.map((action) =>
    JSON.stringify([action.charts ?? ['all'], { ...action, quote: '', charts: undefined }]),
  )
  const keys = single.map(({ kind, charts = ['all'] }) => `${kind} ${JSON.stringify(charts)}`)
  return new Set(keys).size < new Set(contents).size
}
