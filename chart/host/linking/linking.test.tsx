/*
 * Checks on opened test charts that linked charts follow one another without echoes, first within
 * a page and then across windows. `linkCharts` wires each chart's view changes to one manager, as
 * "chart-0", "chart-1" and so on. A test then moves the first chart or its crosshair and reads the
 * result from the followers. For other windows, a fake bridge records what leaves the page and
 * lets the test play the sender.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { DesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { openTestChart, type TestChart, type TestChartOptions } from '#chart/engine/openTestChart.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { WindowViewportSync } from '#packages/core/desktop/HostBridge.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dateKeyOfDay, dayOfDate } from '#packages/core/markets/zones/days.ts'
import { ChartSyncManager, ChartSyncType } from './ChartSyncManager.ts'
import { CrossWindowChartSync } from './CrossWindowChartSync.ts'

/** Each chart reports every change of its view, also those that it only follows. */
function linkCharts(...options: TestChartOptions[]) {
  const manager = new ChartSyncManager()
  const charts = options.map((own, index) => {
    const opened = openTestChart({ ...own, onViewportChange: () => manager.broadcastViewportChange(`chart-${index}`) })
    manager.register(`chart-${index}`, opened.chart)
    return opened
  })
  // Linking goes on after the last chart is registered, so the views that charts report while they
  // open move no other chart.
  manager.setEnabled(true)
  return { manager, charts, ends: () => charts.map(({ viewport }) => viewport.getEndIndex()) }
}

test('a narrower chart follows to the same right edge without pulling the leader, and an empty one is left alone', () => {
  const { charts, ends } = linkCharts({}, { width: 400 }, { bars: [] })
  const emptyEnd = ends()[2]
  charts[0]!.chart.scrollToIndex(150)
  // The leader shows bars 114 to 186, with bar 150 in the middle. The follower shares the end,
  // while its start depends on its width.
  expect(ends()).toEqual([186, 186, emptyEnd])
  expect(charts[0]!.viewport.getStartIndex()).toBe(114)
})

test('a chart linked by its crosshair alone does not scroll, and switching off clears the crosshair', () => {
  const { manager, charts, ends } = linkCharts({}, {})
  const [leader, follower] = [charts[0]!, charts[1]!]
  const endBefore = ends()[1]
  // The masks are combined: 7 & 4 & 1 is 0, so the scroll is withheld, while 7 & 4 & 4 is 4 and
  // lets the crosshair through.
  manager.setSyncTypes('chart-1', ChartSyncType.Crosshair)
  leader.chart.scrollToIndex(150)
  manager.broadcastCrosshair('chart-0', leader.bars[280]!.time)
  expect({ end: ends()[1], crosshair: follower.context.mousePosition?.index }).toEqual({
    end: endBefore,
    crosshair: 280,
  })
  manager.setEnabled(false)
  // Sent after the switch, so a null position shows both that the old crosshair went and that no
  // new one came.
  manager.broadcastCrosshair('chart-0', leader.bars[281]!.time)
  expect(follower.context.mousePosition).toBeNull()
})

test('daily charts follow each other by the date, although their markets stamp its bar at different hours', () => {
  const { manager, charts } = linkCharts({}, {})
  // Turns a bar's time into a date by its own market's schedule. The raw times can't be compared
  // across markets.
  const dateOf = (market: string, time: number) => dateKeyOfDay(tradingScheduleOf({ market }).dayOfDailyBar(time))
  charts.forEach(({ chart }, index) => {
    const market = ['SH', 'US'][index]!
    chart.setSymbol(market, market, market)
    chart.setTimeframe('1d')
    chart.setCandles(dailyBars(market))
  })
  const [shanghai, newYork] = [charts[0]!, charts[1]!]
  const { time } = shanghai.viewport.getAllCandles()
  manager.broadcastCrosshair('chart-0', time[100]!)
  shanghai.chart.scrollToIndex(150)
  const rightEdgeOf = ({ viewport }: TestChart) => viewport.getAllCandles().time[viewport.getEndIndex()]!
  expect({
    crosshair: dateOf('US', newYork.context.mousePosition!.time),
    rightEdge: dateOf('US', rightEdgeOf(newYork)),
  }).toEqual({ crosshair: dateOf('SH', time[100]!), rightEdge: dateOf('SH', rightEdgeOf(shanghai)) })
})

function dailyBars(market: string): Candle[] {
  const schedule = tradingScheduleOf({ market })
  let day = dayOfDate(2025, 1, 1)
  return Array.from({ length: 300 }, () => {
    // `day` carries over from one bar to the next, so the bars come out in ascending order, one
    // for each trading day.
    day = schedule.nextTradingDay(day)
    return { time: schedule.dailyBarTime(day), open: 10, high: 11, low: 9, close: 10, volume: 1 }
  })
}

test('other windows get the newest range and crosshair once a frame, and what they send is not sent back', async () => {
  const { manager, charts, ends } = linkCharts({})
  const { chart, bars } = charts[0]!
  const sent: unknown[] = []
  let deliver: (viewport: WindowViewportSync) => void = () => {}
  const bridge: DesktopBridge = {
    syncWindowViewport: ({ endTime }) => sent.push({ endTime }),
    syncWindowCrosshair: (crosshair) => sent.push(crosshair),
    syncWindowCrosshairClear: () => sent.push('clear'),
    onWindowSyncViewport: (listener) => ((deliver = listener), vi.fn()),
    onWindowSyncCrosshair: () => vi.fn(),
    onWindowSyncCrosshairClear: () => vi.fn(),
  }
  const sync = new CrossWindowChartSync(manager, bridge)
  onTestFinished(() => sync.dispose())

  for (const index of [10, 11, 12]) manager.broadcastCrosshair('chart-0', bars[index]!.time)
  chart.scrollToIndex(100)
  chart.scrollToIndex(150)
  // The sync asked for its frame at the first broadcast, before this request, so it has sent by
  // the time the promise resolves.
  await new Promise(requestAnimationFrame)
  // Of three crosshairs and two scrolls the last of each is left. The range comes first because
  // `send` passes it on first, and `splice(0)` empties the record for the second half.
  expect(sent.splice(0)).toEqual([{ endTime: bars[186]!.time }, { time: bars[12]!.time }])

  manager.broadcastCrosshair('chart-0', bars[13]!.time)
  manager.broadcastCrosshairClear('chart-0')
  // Goes to the chart without a broadcast, so the manager drops the chart's own report because the
  // chart is applying an external view. The candle width of 3 is not passed on to the chart.
  deliver({ startTime: bars[50]!.time, endTime: bars[120]!.time, candleWidth: 3 })
  await new Promise(requestAnimationFrame)
  // The clear replaced bar 13 while both waited for the same frame, so that crosshair never left
  // the page.
  expect({ sent, ends: ends() }).toEqual({ sent: ['clear'], ends: [120] })
})
