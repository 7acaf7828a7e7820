// What a tick costs the page's thread in the built product, with divergences and resonance marks on the chart.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright'
import { build } from 'vite'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { openBrowserSession } from '#e2e/harness/accounts.ts'
import { browserArgumentsFor } from '#e2e/harness/ServicesProcess.ts'
import { exposeCharts, waitForCharts } from '#e2e/workbench/grid.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { findBrowser } from '#tools/browser.js'
import { reportFigure } from '#tools/testing/compareSpeed.ts'

const WARM_UP_MS = 8000
const DURATION_MS = 20_000

const pageFolder = mkdtempSync(join(tmpdir(), 'kestrune-bench-'))
const services = await TestServices.open({ pageFolder })
const address = { productOrigin: services.pageOrigin, dataOrigin: services.dataOrigin, outputFile: '' }
const browser = await chromium.launch({ executablePath: findBrowser(), args: browserArgumentsFor(address) })
try {
  await build({ logLevel: 'error', environments: { client: { build: { outDir: pageFolder } } } })
  // Side by side, both pages get the same ticks.
  const [analysed, plain] = await Promise.all([
    busySecondsWith(['DIVERGENCE_PANEL', 'RESONANCE']),
    busySecondsWith(['MA', 'MACD', 'RSI']),
  ])
  const name = 'ticks with divergences and resonance marks, against the same indicators on the chart'
  reportFigure({ name, value: analysed / plain, goal: 2, unit: '×' })
} finally {
  await browser.close()
  await services.close()
  rmSync(pageFolder, { recursive: true })
}

async function busySecondsWith(types: string[]): Promise<number> {
  const { cookies, localStorage } = await openBrowserSession(await services.register(), address)
  localStorage.push({ name: 'ks_locale_preference', value: JSON.stringify({ locale: 'en' }) })
  const context = await browser.newContext({
    storageState: { cookies, origins: [{ origin: address.productOrigin, localStorage }] },
  })
  const page = await context.newPage()
  await page.addInitScript(exposeCharts)
  await page.goto(`${address.productOrigin}/?symbol=ETH/USDT`)
  await waitForCharts(page, ['ETH/USDT'])
  const entries = types.map((type) => createIndicatorInstance(type))
  await page.evaluate((all) => all.forEach((entry) => workspaceState().addIndicator(entry)), entries)
  if (types.includes('RESONANCE')) {
    await page.evaluate(() => hostedChart.controller.getContext().host.onOpenAnalysisSettings?.('RESONANCE' as never))
    await page.getByText('Markers at the bars').locator('..').locator('label').click()
    await page.keyboard.press('Escape')
  }

  const session = await context.newCDPSession(page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const busySeconds = async () =>
    (await session.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value
  await wait(WARM_UP_MS)
  const before = await busySeconds()
  await wait(DURATION_MS)
  return (await busySeconds()) - before
}
