/*
 * Checks that symbol, timeframe and zoom are kept per user. The steps run on one page and build on
 * each other: ada changes her workspace, temporary tabs must not alter it, and bob's changes must
 * not reach it. A probe inside a specially built product sets and reads the state directly.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import type { Probe } from '#e2e/harness/probe.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import { ENGLISH, openTabBeside, signIn, signOut, untilOpen } from './visitor.ts'

declare const probe: Probe

const workingFolder = buildProbedProduct()

/**
 * Joins the state into one string for comparison: code "00700.HK" with market HK and 15m gives
 * "00700 HK 15m".
 */
async function lookAt(page: Page) {
  await untilOpen(page)
  return page.evaluate(() => {
    const { currentSymbol, timeframe } = probe.workspace()
    const { code, market } = currentSymbol!
    return { shown: `${code.split('.')[0]} ${market} ${timeframe}`, zoom: document.documentElement.style.zoom }
  })
}

test('a workspace survives a reload and a chart tab, and stays apart from another user’s', async () => {
  const stage = await OwnStage.open({ workingFolder })
  const [ada, bob] = await Promise.all([stage.registerAccount(), stage.registerAccount()])
  const untouched = { shown: '600519 SH 1d', zoom: '1' }
  const adas = { shown: '00700 HK 15m', zoom: '1.25' }
  const page = await stage.openProduct('/', { ...ENGLISH, account: ada })
  expect(await lookAt(page)).toEqual(untouched)
  await page.evaluate(() => probe.open('00700.HK', '15m'))
  // 125 percent reads back as a zoom of "1.25".
  await page.evaluate(() => probe.workspace().setUiZoom(125))
  await page.reload()
  expect(await lookAt(page)).toEqual(adas)

  const chartTab = await openTabBeside(page, '/?mode=chart&symbol=AAPL&tf=5m')
  expect(await lookAt(chartTab)).toMatchObject({ shown: 'AAPL US 5m' })
  // Neither ada's workspace nor the timeframe in the address counts here, so the default 1d is
  // expected.
  await chartTab.goto(new URL('/?mode=embed&tf=5m', page.url()).href)
  expect(await lookAt(chartTab)).toMatchObject({ shown: '600519 SH 1d' })
  await chartTab.goto(new URL('/', page.url()).href)
  expect(await lookAt(chartTab)).toEqual(adas)
  await chartTab.close()

  await signOut(page)
  expect(await lookAt(page)).toEqual(untouched)
  await signIn(page, bob)
  expect(await lookAt(page)).toEqual(untouched)
  // Gives bob a state of his own, which would show up below if the two were mixed.
  await page.evaluate(() => probe.open('000001.SZ', '1w'))
  await signOut(page)
  await signIn(page, ada)
  expect(await lookAt(page)).toEqual(adas)
})
