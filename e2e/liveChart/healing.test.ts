// The chart against services that lose, repeat and correct data, and that fail altogether.
import { expect, test } from 'vitest'
import type { PageOptions } from '#e2e/harness/openPage.ts'
import { LOST_FILE, OwnStage } from '#e2e/harness/OwnStage.ts'
import type { Probe } from '#e2e/harness/probe.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { expectLivingBars, expectServiceBars, mainChart, openSeries } from './liveChart.ts'
import { exposeChart, photographChart } from './openChart.ts'

declare const probe: Probe

/** The index, whose bare code is also that of a stock. */
const SERIES = { instrumentId: 'cn.index.sse.000001', interval: '1m' } as const
/**
 * Counts minutes from 10:00 in Shanghai. `minute(-20)` is 09:40, and `minute(5.5)` is 10:05:30, in
 * the middle of a bar.
 */
const minute = (count: number) => Date.parse('2026-03-03T10:00:00+08:00') + count * MINUTE_MS

/**
 * Built once, and shared by the stages of all tests here.
 */
const workingFolder = buildProbedProduct()

/**
 * Opens a stage of its own for each test, with the clock at 10:00, and returns only when the bars
 * are moving. A test can therefore add its faults to a chart that is known to work.
 */
async function openChart(options: PageOptions = {}) {
  const stage = await OwnStage.open({ timeMs: minute(0), workingFolder })
  const account = await stage.registerAccount()
  const page = await stage.openProduct('/', {
    ...options,
    account,
    prepare: (opened) => opened.addInitScript(exposeChart),
  })
  await openSeries(page, '000001.SH', SERIES.interval)
  await expectLivingBars(page)
  return { stage, account, page }
}

test('after a cut stream, missing bars, a correction and repeated sequences, the chart equals the service', async () => {
  const { stage, account, page } = await openChart()
  const highOf = async (time: number) => (await mainChart(page)).bars.find((bar) => bar.time === time)!.high
  // Raises the high that the chart shows at this moment by 3, so the corrected bar is sure to
  // differ from the one on screen.
  const correct = async (time: number) =>
    ({ kind: 'correctedBar', ...SERIES, startMs: time, prices: { high: (await highOf(time)) + 3 } }) as const

  // The cut ends the open stream, and the 503 turns away the attempts to connect again until the
  // faults are cleared.
  await stage.addFaults({ kind: 'route', path: DATA_ROUTES.stream, status: 503 }, { kind: 'cut' })
  await page.waitForFunction(() => probe.streamState() !== 'connected')
  await photographChart(page, 'stream-cut')
  // The clock moves on while the stream is down, so the chart has to fetch the bars of these
  // minutes afterwards.
  await stage.setTime(minute(5.5))
  await stage.clearFaults()
  // These come after `clearFaults`, which would otherwise remove them too. Minutes 2 and 3 are
  // missing from both sources, over HTTP twice, while minute 6 is missing from the stream alone.
  await stage.addFaults(
    { kind: 'missingFromHttp', ...SERIES, startsMs: [minute(2), minute(3)], times: 2 },
    { kind: 'missingFromStream', ...SERIES, startsMs: [minute(2), minute(3), minute(6)] },
    { kind: 'sequences', mode: 'repeated', times: 5 },
    await correct(minute(-20)),
  )
  await page.waitForFunction(() => probe.streamState() === 'connected')
  // At 10:05:30 the newest bar is the one that began at 10:05.
  await expect.poll(async () => (await mainChart(page)).bars.at(-1)!.time).toBeGreaterThanOrEqual(minute(5))

  // At 10:07:30 minute 6 is over, so its absence from the stream leaves a gap between bars.
  await stage.setTime(minute(7.5))
  // The bar at minute -20 was corrected before and is now invalidated, so a chart that keeps its
  // first correction would not equal the service.
  await stage.addFaults(await correct(minute(-3)), { kind: 'invalidatedBar', ...SERIES, startMs: minute(-20) })
  await expectServiceBars(page, stage, account)
  await expectLivingBars(page)
  await photographChart(page, 'healed')
})

test('a start without the data service shows cached bars and a notice, and comes alive without a click', async () => {
  const { stage, account, page } = await openChart()
  // Remembers the hundredth bar from the end, which must still be there after the reload, when no
  // route delivers any.
  const [firstBar] = (await mainChart(page)).bars.slice(-100)
  await stage.addFaults(...Object.values(DATA_ROUTES).map((path) => ({ kind: 'route', path, status: 503 }) as const))
  await stage.setTime(minute(12))
  await page.reload()

  // After the reload `probe` may not exist yet, and its bare name would throw, so the window is
  // asked first.
  await page.waitForFunction(() => 'probe' in window && probe.mainChart().error)
  const failed = await mainChart(page)
  expect(failed).toMatchObject({ freshness: 'stale', bars: expect.arrayContaining([firstBar]) })
  // The notice is found by the very text of the chart's error, so the user must be able to read
  // that message.
  const notice = page.getByText(failed.error!)
  await notice.waitFor()
  await photographChart(page, 'service-down')

  await stage.clearFaults()
  // Nothing is clicked or reloaded after the faults are cleared, so the page has to try again by
  // itself.
  await notice.waitFor({ state: 'hidden' })
  await expectServiceBars(page, stage, account)
  await expectLivingBars(page)
})

test('without the network, and then without the services, the chart says so and heals', async () => {
  // On a slow machine an outage may meet layers of the chart that are still loading. They must come afterwards.
  const { stage, account, page } = await openChart({ expectedErrors: LOST_FILE })
  const notice = page.locator('.chart-notice[data-tone=warning]')
  // First the browser loses its network while the services run on, then the services stop while
  // the network stays.
  const outages = [
    { begin: () => page.context().setOffline(true), end: () => page.context().setOffline(false) },
    { begin: () => stage.stop(), end: () => stage.start() },
  ]
  for (const [index, { begin, end }] of outages.entries()) {
    await begin()
    await notice.waitFor()
    // Set during the outage, to 10:04 in the first round and 10:08 in the second, so each time
    // there are new bars to catch up on.
    await stage.setTime(minute(4 * (index + 1)))
    await end()
    await notice.waitFor({ state: 'hidden' })
    await expectServiceBars(page, stage, account)
    // Parts of the page that could not load during the outage must have recovered too, not just
    // the bars.
    await expect.poll(() => page.locator('.ks-lazy-error').count()).toBe(0)
  }
  await expectLivingBars(page)
})
