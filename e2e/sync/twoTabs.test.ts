/*
 * Checks that two tabs of one browser lose nothing of each other's work. The tabs first write by
 * turns, then in the same instant through `makeAtOnce`, and `lookAt` pulls and lists the names
 * until both tabs show the same. Each thing's serial number is also its content, so the names tell
 * which writes survived. What a tab shows, its `TabView`, must stay its own throughout, even after
 * a reload.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import type { KindName, TabView, WorkProbe } from '#e2e/harness/workProbe.ts'
import { openTabBeside } from '#e2e/start/visitor.ts'
import { bringToFront, openBrowser, whenReady } from './workplace.ts'

declare const work: WorkProbe

const KINDS: KindName[] = [
  ...(['templates', 'groups', 'watchlist', 'lines', 'alerts'] as const),
  ...(['scripts', 'skills', 'holdings', 'deposits', 'reviewed'] as const),
]
const VIEWS: TabView[] = [
  { code: 'AAPL', timeframe: '1h', draft: 1 },
  { code: 'MSFT', timeframe: '5m', draft: 2 },
]
const SLOWLY = { interval: 500 }

const workingFolder = buildProbedProduct('workProbe.ts')

/** The tabs are busy until the same time, so neither hears of the other's writes before it makes its own. */
function makeAtOnce(tabs: Page[], kinds: KindName[], serials: number[]): Promise<unknown> {
  // Half a second ahead, so that both tabs have received the call before the moment comes.
  const atMs = Date.now() + 500
  const make = (tab: Page, serial: number) =>
    tab.evaluate(
      ([kinds, serial, atMs]) => {
        // Blocks the tab's thread on purpose: with an awaited timer, it could handle messages from
        // the other tab meanwhile.
        while (Date.now() < atMs);
        return Promise.all(kinds.map((kind) => work.edit(kind, serial, serial)))
      },
      [kinds, serial, atMs] as const,
    )
  return Promise.all(tabs.map((tab, index) => make(tab, serials[index]!)))
}

async function lookAt(tab: Page) {
  await bringToFront(tab)
  return tab.evaluate(async (kinds) => {
    const namesOf = async (kind: KindName) => (await work.list(kind)).map(([name]) => name)
    const lists = await Promise.all(kinds.map(async (kind) => [kind, (await namesOf(kind)).sort().join()]))
    return { ...Object.fromEntries(lists), hasIndicator: work.indicators().includes('KDJ') }
  }, KINDS)
}

test('two tabs save by turns and in the same instant, and each keeps its own view and shows the work of both', async () => {
  const stage = await OwnStage.open({ workingFolder })
  const first = await openBrowser(stage, await stage.registerAccount())
  const second = await whenReady(await openTabBeside(first))
  const tabs = [first, second]
  for (const [index, tab] of tabs.entries()) await tab.evaluate((view) => work.show(view), VIEWS[index]!)
  await first.evaluate(() => work.addIndicator('KDJ'))
  // One tab per call, each awaited: the first makes W3, then the second makes W4. The next call
  // makes W2 and W5 together.
  for (const [index, tab] of tabs.entries()) await makeAtOnce([tab], KINDS, [3 + index])
  await makeAtOnce(tabs, KINDS, [2, 5])
  // Some ways to lose one of two need luck, and a tab that reads the store again before it has sent its own.
  for (const serial of [6, 8]) {
    await makeAtOnce(tabs, ['alerts'], [serial, serial + 1])
    await Promise.all(tabs.map(bringToFront))
  }

  // Names are sorted as text, which suits single digits: W10 would stand before W2.
  const both = { ...Object.fromEntries(KINDS.map((kind) => [kind, 'W2,W3,W4,W5'])), hasIndicator: true }
  const expected = { ...both, alerts: 'W2,W3,W4,W5,W6,W7,W8,W9' }
  await expect.poll(() => Promise.all(tabs.map(lookAt)), SLOWLY).toEqual([expected, expected])

  // After the reload, the first tab has only what was stored, so this shows that nothing lived in
  // its memory alone.
  await first.reload()
  await whenReady(first)
  await expect.poll(() => lookAt(first), SLOWLY).toEqual(expected)
  expect(await Promise.all(tabs.map((tab) => tab.evaluate(() => work.view())))).toEqual(VIEWS)
})
