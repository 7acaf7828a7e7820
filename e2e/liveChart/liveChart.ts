// What the journeys of the live chart share: opening a series, and holding the chart against the service.
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import type { OwnStage } from '#e2e/harness/OwnStage.ts'
import type { Probe } from '#e2e/harness/probe.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import type { BarsResponseV3 } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'

declare const probe: Probe

/** Each look takes the whole chart out of the page. */
export const RARELY = { interval: 250 }
const COMPARED_BARS = 500

export const mainChart = (page: Page) => page.evaluate(() => probe.mainChart())

/** Resolves when the chart holds the service's bars of the series, and the stream is connected. */
export async function openSeries(page: Page, symbol: string, timeframe: string): Promise<void> {
  await page.waitForFunction(() => 'probe' in window && probe.mainChart().freshness === 'fresh')
  expect(await page.evaluate((series) => probe.open(...series), [symbol, timeframe] as const)).toBe('opened')
  await page.waitForFunction(() => {
    const { freshness, symbol: shown } = probe.mainChart()
    return freshness === 'fresh' && shown?.tickSize && probe.streamState() === 'connected'
  })
}

/** Waits for a bar that the chart did not have, or that differs from the one it had. */
export async function expectLivingBars(page: Page): Promise<void> {
  const lastBar = async () => (await mainChart(page)).bars.at(-1)
  const before = await lastBar()
  await expect.poll(lastBar, RARELY).not.toEqual(before)
}

/** Waits until the chart's bars are the service's. Of a bar that is still forming, only the time is compared. */
export async function expectServiceBars(page: Page, stage: OwnStage, account: TestAccount): Promise<void> {
  const { token } = await operationsClient(stage.address).signIn(account)
  const differences = async () => {
    const { symbol, timeframe, bars } = await mainChart(page)
    const query = `instrument_id=${symbol?.instrumentId}&interval=${timeframe}&adjustment=qfq&limit=${COMPARED_BARS}`
    const headers = { Authorization: `Bearer ${token}` }
    const response = await fetch(`${stage.address.dataOrigin}${DATA_ROUTES.bars}?${query}`, { headers })
    const served = ((await response.json()) as BarsResponseV3).bars
    const shown = bars.slice(-served.length)
    return served.flatMap(({ start_ms: time, open, high, low, close, volume, state }, i) => {
      const expected = state === 'forming' ? { ...shown[i], time } : { time, open, high, low, close, volume }
      return JSON.stringify(shown[i]) === JSON.stringify(expected) ? [] : { shown: shown[i], expected }
    })
  }
  await expect.poll(async () => (await differences()).slice(-3), RARELY).toEqual([])
}
