import { afterAll, expect, test } from 'vitest'
import { chartOf } from '#local-services/operations/agent/agent.testing.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { changesOf, openWorkspace } from './requests.testing.ts'

const { services, ask } = await openWorkspace()
afterAll(() => services.close())

/** Daily charts side by side, of which four stand two by two. The question is asked beside one of them. */
function charts(count: number, asked = 0): Partial<TurnRequest> {
  const symbols = ['BTC/USDT', 'ETH/USDT', 'AAPL', 'XAU/USD'].slice(0, count)
  const shown = symbols.map((symbol, index) => chartOf(services, symbol, { chartId: `chart-${index}` }))
  const panes = shown.map(({ chartId, instrumentId, interval, adjustment }) => {
    return { chartId, instrumentId, interval, adjustment }
  })
  const context = shown[asked]!
  const grid = count === 4 ? { rows: 2, cols: 2 } : { rows: 1, cols: count }
  return {
    context,
    layout: count > 1 ? { ...grid, activeChartId: context.chartId, panes } : undefined,
    userDrawings: undefined,
  }
}

// "1: 1w" is a change of the second chart. The others may follow the first one, and then get their own timeframe back.
test.each<[beside: Partial<TurnRequest>, text: string, changes: string[]]>([
  [charts(2), 'Put all charts on weekly, but leave the left one', ['1: 1w']],
  [charts(1), 'Two charts, ETH on the right in 4h', ['1x2', '1: open ETH/USDT', '1: 4h']],
  [charts(2), 'Put all charts on weekly except the left one', ['1: 1w']],
  [charts(2), '所有圖都切到週線，左邊的不要動', ['1: 1w']],
  [charts(2), '除了左边的都切到周线', ['1: 1w']],
  [charts(2), 'すべてのチャートを週足に、左はそのままで', ['1: 1w']],
  [charts(2), '왼쪽 빼고 다 주봉으로 바꿔줘', ['1: 1w']],
  [charts(2), 'Put all charts on weekly but not the right one', ['1w', '1: 1d']],
  [charts(3), 'Put all charts on weekly except the left and the middle one', ['2: 1w']],
  [charts(3), '中间的不要动，其他都切到15分钟', ['2: 15m', '15m', '1: 1d']],
  [charts(2), '除左图外全部换成月线', ['1: 1mo']],
  [charts(2), 'Change all charts to weekly but leave the right one, volume stays', ['1w', '1: 1d']],
  [charts(2), '왼쪽 차트 말고 다 15분봉으로 바꿔줘', ['1: 15m']],
  [charts(2), 'Mark 3000 on the right chart. Put both on weekly', ['1: horizontalLine 3000', '1: 1w', '1w']],
  [charts(2), 'Right chart stays as it is, and open AAPL on the left chart', ['open AAPL']],
  [charts(2), 'Add MACD but leave the left chart alone', []],
  // The main chart comes last, since others may follow it.
  [charts(2), 'Put both charts on weekly', ['1: 1w', '1w']],
  [charts(2), 'zoom both charts to the last month', ['1: zoom_range', 'zoom_range']],
  [charts(3), 'Draw a line at 3000 on the middle chart', ['1: horizontalLine 3000']],
  [charts(3), '가운데 차트 3000에 선 그어줘', ['1: horizontalLine 3000']],
  [charts(3), 'chart 5 to weekly', []],
  [charts(3), 'Left on 1h, the others on weekly', ['1h', '1: 1w', '2: 1w']],
  [charts(3), '左は15分、真ん中は1時間、右は4時間', ['15m', '1: 1h', '2: 4h']],
  [charts(1), '左边比特币1小时，右边以太坊4小时', ['1x2', '1h', '1: open ETH/USDT', '1: 4h']],
  [charts(1), '两个图，左边比特币1小时，右边以太坊4小时', ['1x2', '1h', '1: open ETH/USDT', '1: 4h']],
  [charts(1), 'BTC left, ETH middle, AAPL right', ['1x3', '1: open ETH/USDT', '2: open AAPL']],
  [charts(2), 'next timeframe down', ['4h']],
  [charts(4), 'Put the bottom right one on weekly', ['3: 1w']],
  [charts(4), '左下换成岚川酒业', ['2: open 600519.SH']],
  [charts(4), '右上切到15分钟', ['1: 15m']],
  [charts(4), '左下を週足にして', ['2: 1w']],
])('$1 is done as it is meant, or not at all', async (beside, text, changes) => {
  expect([[], changes]).toContainEqual(changesOf(await ask(text, beside)))
})

test('with the right chart active, the left one changes last, and the right one then no more', async () => {
  const actions = turnActions(await ask('Put both charts on weekly', charts(2, 1)))
  expect(actions.map(({ chartTarget }) => chartTarget)).toEqual([
    undefined,
    expect.objectContaining({ chartId: 'chart-0', interval: '1d' }),
  ])
})

test('levels that are marked on two charts are those of each', async () => {
  const [second, first] = changesOf(await ask('Mark support on both charts', charts(2)))
  const pricesOf = (shapes = ''): string[] => shapes.match(/\d+(?:\.\d+)?/g) ?? []
  expect(pricesOf(first)).not.toHaveLength(0)
  expect(pricesOf(second?.slice(2)).filter((price) => pricesOf(first).includes(price))).toEqual([])
})

test.each([
  'Show bitcoin in 15m, 1h, 4h and daily side by side',
  'Four charts of bitcoin: 15m, 1h, 4h and daily',
  'ビットコインの15分足、1時間足、4時間足、日足を並べて',
  '비트코인 15분, 1시간, 4시간, 일봉 나란히 보여줘',
])('"%s" gives each timeframe a chart of its own', async (text) => {
  const opened = [1, 2, 3].map((chart) => `${chart}: open BTC/USDT`)
  const changes = changesOf(await ask(text, charts(1)))
  expect(changes.toSorted()).toEqual(['2x2', '15m', '1: 1h', '2: 4h', '3: 1d', ...opened].toSorted())
})

test.each(['선은 지우지 말고 주봉으로 바꿔줘', '週足に変えて線は消さないで'])('"%s" needs no click', async (text) => {
  const actions = turnActions(await ask(text, charts(1)))
  expect(actions.map(({ requiresConfirmation }) => requiresConfirmation)).toEqual([false])
})
