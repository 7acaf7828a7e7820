/*
 * Photographs each analysis of the catalogue with its settings open, in English on a wide window
 * and in Chinese on a phone, and then all of them together. A second test pictures an explained
 * ChanLun point on a light chart and the research menu. The pictures go through shoot, which waits
 * before it takes them.
 */
import type { Page } from 'playwright'
import { test } from 'vitest'
import { ADVANCED_INDICATOR_CATALOG } from '#chart/indicators/catalogue/advancedIndicatorCatalog.ts'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'
import { addAnalyses, clickChanLunPoint, openEther } from './analysesJourney.ts'

/**
 * Taken from the catalogue, so an analysis added there is photographed without a change here.
 */
const TYPES = ADVANCED_INDICATOR_CATALOG.map(({ type }) => type)
/** The pictures are for the eye, so they simply leave the workers some time. */
const SETTLE_MS = 1500

async function shoot(page: Page, name: string): Promise<void> {
  await page.waitForTimeout(SETTLE_MS)
  await photograph(page, `analyses/${name}`, { animations: 'disabled' })
}

test.each([
  { name: 'en', options: {} },
  { name: 'zh-phone', options: { viewport: PHONE.viewport, language: 'zh-CN' } },
])('each analysis with its settings, $name', { timeout: 180_000 }, async ({ name, options }) => {
  const page = await openEther(options)
  for (const type of TYPES) {
    await addAnalyses(page, type)
    await page.evaluate(
      (each) => hostedChart.controller.getContext().host.onOpenAnalysisSettings?.(each as never),
      type,
    )
    await shoot(page, `${name}-${type}`)
    // Removed before the next one is added, so that each picture shows a single analysis.
    await page.evaluate((each) => workspaceState().removeIndicator(each), type)
  }
  await addAnalyses(page, ...TYPES)
  await shoot(page, `${name}-all`)
})

test('the menu, and an explained point on a light chart', async () => {
  const page = await openEther()
  await chooseFromMenu(page, 'theme', 'Classic light')
  await addAnalyses(page, 'CHANLUN', 'SMC')
  await clickChanLunPoint(page)
  await shoot(page, 'explained')
  await page.locator('[data-row="research"]').click()
  await shoot(page, 'menu')
})
