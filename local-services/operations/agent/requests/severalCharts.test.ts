import { afterAll, expect, test } from 'vitest'
import { chartOf } from '#local-services/operations/agent/agent.testing.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { openWorkspaces } from './workspaces.testing.ts'

/**
 * Opened at the top level and not in a hook, because the rows of the table below call `charts`,
 * and thus need the services, while the tests are still being declared.
 */
const { services, askIn } = await openWorkspaces()
const ask = askIn('busy')
afterAll(() => services.close())

/** Daily charts side by side, of which four stand two by two. The question is asked beside one of them. */
function charts(count: number, asked = 0): Partial<TurnRequest> {
  // There are four symbols, so `count` can't go beyond four. The first chart shows BTC/USDT in
  // every case.
  const symbols = ['BTC/USDT', 'ETH/USDT', 'AAPL', 'XAU/USD'].slice(0, count)
  const shown = symbols.map((symbol, index) => chartOf(services, symbol, { chartId: `chart-${index}` }))
  const panes = shown.map(({ chartId, instrumentId, interval, adjustment }) => {
    return { chartId, instrumentId, interval, adjustment }
  })
  // `asked` is the index of a chart and has to be below `count`.
  const context = shown[asked]!
  // Four charts fill the grid row by row: chart-1 is at the top right, chart-2 at the bottom left
  // and chart-3 at the bottom right. Fewer stand in one row, so with three of them chart-1 is the
  // middle one.
  const grid = count === 4 ? { rows: 2, cols: 2 } : { rows: 1, cols: count }
  // A field that is given as undefined still replaces the one of the "busy" workspace. Left out, a
  // single chart would keep the layout with two panes, and the drawings of another share would
  // come along.
  return {
    context,
    layout: count > 1 ? { ...grid, activeChartId: context.chartId, panes } : undefined,
    userDrawings: undefined,
  }
}

// The other charts may follow the first one, and then get their own timeframe back.
test.each<[beside: Partial<TurnRequest>, text: string, changes: string[]]>([
  [charts(2), 'Put all charts on weekly, but leave the left one', ['timeframe 1w @chart-1']],
  [charts(1), 'Two charts, ETH on the right in 4h', ['grid 1x2', 'show ETH/USDT @chart-1', 'timeframe 4h @chart-1']],
  [charts(2), 'Put all charts on weekly except the left one', ['timeframe 1w @chart-1']],
  [charts(2), '所有圖都切到週線，左邊的不要動', ['timeframe 1w @chart-1']],
  [charts(2), '除了左边的都切到周线', ['timeframe 1w @chart-1']],
  [charts(2), 'すべてのチャートを週足に、左はそのままで', ['timeframe 1w @chart-1']],
  [charts(2), '왼쪽 빼고 다 주봉으로 바꿔줘', ['timeframe 1w @chart-1']],
  [charts(2), 'Put all charts on weekly but not the right one', ['timeframe 1w', 'timeframe 1d @chart-1']],
  [charts(3), 'Put all charts on weekly except the left and the middle one', ['timeframe 1w @chart-2']],
  [charts(3), '中间的不要动，其他都切到15分钟', ['timeframe 15m @chart-2', 'timeframe 15m', 'timeframe 1d @chart-1']],
  [charts(2), '除左图外全部换成月线', ['timeframe 1mo @chart-1']],
  [
    charts(2),
    'Change all charts to weekly but leave the right one, volume stays',
    ['timeframe 1w', 'timeframe 1d @chart-1'],
  ],
  [charts(2), '왼쪽 차트 말고 다 15분봉으로 바꿔줘', ['timeframe 15m @chart-1']],
  [
    charts(2),
    'Mark 3000 on the right chart. Put both on weekly',
    ['draw horizontalLine 3000 @chart-1', 'timeframe 1w @chart-1', 'timeframe 1w'],
  ],
  [charts(2), 'Right chart stays as it is, and open AAPL on the left chart', ['show AAPL']],
  [charts(2), 'Add MACD but leave the left chart alone', []],
  // The main chart comes last, since others may follow it.
  [charts(2), 'Put both charts on weekly', ['timeframe 1w @chart-1', 'timeframe 1w']],
  [
    charts(2),
    'zoom both charts to the last month',
    ['view 2026-02-01 – 2026-03-01 @chart-1', 'view 2026-02-01 – 2026-03-01'],
  ],
  [charts(3), 'Draw a line at 3000 on the middle chart', ['draw horizontalLine 3000 @chart-1']],
  [charts(3), '가운데 차트 3000에 선 그어줘', ['draw horizontalLine 3000 @chart-1']],
  [charts(3), 'chart 5 to weekly', []],
  [charts(3), 'Left on 1h, the others on weekly', ['timeframe 1h', 'timeframe 1w @chart-1', 'timeframe 1w @chart-2']],
  [
    charts(3),
    '左は15分、真ん中は1時間、右は4時間',
    ['timeframe 15m', 'timeframe 1h @chart-1', 'timeframe 4h @chart-2'],
  ],
  [
    charts(1),
    '左边比特币1小时，右边以太坊4小时',
    ['grid 1x2', 'timeframe 1h', 'show ETH/USDT @chart-1', 'timeframe 4h @chart-1'],
  ],
  [
    charts(1),
    '两个图，左边比特币1小时，右边以太坊4小时',
    ['grid 1x2', 'timeframe 1h', 'show ETH/USDT @chart-1', 'timeframe 4h @chart-1'],
  ],
  [charts(1), 'BTC left, ETH middle, AAPL right', ['grid 1x3', 'show ETH/USDT @chart-1', 'show AAPL @chart-2']],
  [charts(2), 'next timeframe down', ['timeframe 4h']],
  [charts(4), 'Put the bottom right one on weekly', ['timeframe 1w @chart-3']],
  [charts(4), '左下换成岚川酒业', ['show 600519.SH @chart-2']],
  [charts(4), '右上切到15分钟', ['timeframe 15m @chart-1']],
  [charts(4), '左下を週足にして', ['timeframe 1w @chart-2']],
])('$1 is done as it is meant, or not at all', async (beside, text, changes) => {
  // Either nothing changes, or exactly these changes in this order. A request that is carried out
  // in part fails, and so does one with a change too many. Where the row has an empty list,
  // nothing may change.
  expect([[], changes]).toContainEqual((await ask(text, beside)).changes)
})

test('with the right chart active, the left one changes last, and the right one then no more', async () => {
  // The question is asked beside chart-1. The action without a target is the one for that active
  // chart, and the one for chart-0 follows with the interval that this chart had when the question
  // came.
  const actions = turnActions(await ask('Put both charts on weekly', charts(2, 1)))
  expect(actions.map(({ chartTarget }) => chartTarget)).toEqual([
    undefined,
    expect.objectContaining({ chartId: 'chart-0', interval: '1d' }),
  ])
})

test('levels that are marked on two charts are those of each', async () => {
  // The main chart is changed last, so the actions for the second chart come first. The empty
  // defaults let a missing action fail at the check of the length, not while it is taken apart.
  const [second = [], first = []] = turnActions(await ask('Mark support on both charts', charts(2))).map(
    ({ chartOps = [] }) =>
      chartOps.flatMap((op) => (op.kind === 'draw' ? op.shapes.map(({ points }) => points[0]!.price) : [])),
  )
  // Without any levels on the first chart, the comparison below would hold for no reason.
  expect(first).not.toHaveLength(0)
  expect(second.filter((price) => first.includes(price))).toEqual([])
})

test.each([
  'Show bitcoin in 15m, 1h, 4h and daily side by side',
  'Four charts of bitcoin: 15m, 1h, 4h and daily',
  'ビットコインの15分足、1時間足、4時間足、日足を並べて',
  '비트코인 15분, 1시간, 4시간, 일봉 나란히 보여줘',
])('"%s" gives each timeframe a chart of its own', async (text) => {
  // The first chart shows bitcoin already, so only the other three have to open it.
  const opened = [1, 2, 3].map((chart) => `show BTC/USDT @chart-${chart}`)
  const timeframes = ['timeframe 15m', 'timeframe 1h @chart-1', 'timeframe 4h @chart-2', 'timeframe 1d @chart-3']
  const changes = (await ask(text, charts(1))).changes
  // Both sides are sorted, since only the set of changes matters here and not their order.
  expect(changes.toSorted()).toEqual(['grid 2x2', ...timeframes, ...opened].toSorted())
})

// Both requests name the deletion of lines only to rule it out, beside a change to weekly.
test.each(['선은 지우지 말고 주봉으로 바꿔줘', '週足に変えて線は消さないで'])('"%s" needs no click', async (text) => {
  const actions = turnActions(await ask(text, charts(1)))
  // The list has one entry, so this also proves that there is a single action and no second one
  // for the lines.
  expect(actions.map(({ requiresConfirmation }) => requiresConfirmation)).toEqual([false])
})
