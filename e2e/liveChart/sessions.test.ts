// The chart at the edges of trading hours. The clocks of the services and of the page are set together.
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import { expectLivingBars, expectServiceBars, mainChart, openSeries, RARELY } from './liveChart.ts'
import { exposeChart, photographChart } from './openChart.ts'

/**
 * The offset is written into the string because without it Date.parse would read the time in the
 * zone of the machine that runs the test. '03-03 11:28:00' becomes 2026-03-03T11:28:00+08:00,
 * which is 03:28 UTC.
 */
const beijing = (time: string) => Date.parse(`2026-${time.replace(' ', 'T')}+08:00`)
/**
 * The offset is that of standard time, which fits the November dates used here. A date in summer
 * would need -04:00.
 */
const newYork = (time: string) => Date.parse(`2026-${time.replace(' ', 'T')}-05:00`)

const workingFolder = buildProbedProduct()

/** At each step the clocks jump to `now`, and the chart must then end with the bar `last`, live or closed. */
test.each([
  {
    name: 'a new minute, the lunch break and the close',
    symbol: '600519.SH',
    timeframe: '1m',
    opensAt: beijing('03-03 11:28:00'),
    steps: [
      { now: beijing('03-03 11:29:01'), last: beijing('03-03 11:29'), isLive: true },
      { now: beijing('03-03 11:31:01'), last: beijing('03-03 11:29'), isLive: false },
      { now: beijing('03-03 13:00:01'), last: beijing('03-03 13:00'), isLive: true },
      { now: beijing('03-03 15:01:01'), last: beijing('03-03 14:59'), isLive: false },
    ],
  },
  {
    name: 'a night session over midnight',
    symbol: 'AU9999.SHF',
    timeframe: '5m',
    opensAt: beijing('03-06 23:56:00'),
    steps: [
      { now: beijing('03-07 00:00:01'), last: beijing('03-07 00:00'), isLive: true },
      { now: beijing('03-07 02:31:01'), last: beijing('03-07 02:25'), isLive: false },
    ],
  },
  {
    name: 'the Friday night that counts for Monday',
    symbol: 'AU9999.SHF',
    timeframe: '1d',
    opensAt: beijing('03-06 14:50:00'),
    steps: [
      { now: beijing('03-06 21:00:01'), last: beijing('03-09 00:00'), isLive: true },
      { now: beijing('03-07 00:00:01'), last: beijing('03-09 00:00'), isLive: true },
    ],
  },
  {
    name: 'a half day',
    symbol: 'AAPL.US',
    timeframe: '5m',
    opensAt: newYork('11-27 12:56:00'),
    steps: [{ now: newYork('11-27 13:06:01'), last: newYork('11-27 12:55'), isLive: false }],
  },
])('the chart follows $name', async ({ symbol, timeframe, opensAt, steps }) => {
  // `opensAt` has to lie within trading hours, because the case waits for moving bars before its
  // first jump.
  const stage = await OwnStage.open({ timeMs: opensAt, workingFolder })
  const account = await stage.registerAccount()
  // An init script runs before the page's own code, so the hook is in place when the chart is
  // created. `photographChart` later reads the `hostedChart` that it sets.
  const page = await stage.openProduct('/', { account, prepare: (opened) => opened.addInitScript(exposeChart) })
  await openSeries(page, symbol, timeframe)
  await expectLivingBars(page)

  // Returns the same shape as a step without its `now`, so the two can be compared whole. Without
  // bars `last` is undefined, and the poll goes on.
  const lastBar = async () => {
    const { bars, lastBarState } = await mainChart(page)
    return { last: bars.at(-1)?.time, isLive: lastBarState === 'forming' }
  }
  for (const [index, { now, ...expected }] of steps.entries()) {
    await stage.setTime(now)
    // At 11:31:01, for example, the last one-minute bar must still be that of 11:29, and no longer
    // be forming.
    await expect.poll(lastBar, RARELY).toEqual(expected)
    await expectServiceBars(page, stage, account)
    // Only a forming bar can change. After a close this wait would run into its timeout.
    if (expected.isLive) await expectLivingBars(page)
    await photographChart(page, `${symbol}-${timeframe}-${index}`)
  }
})
