import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import type { KindName, WorkProbe } from '#e2e/harness/workProbe.ts'
import { openTabBeside } from '#e2e/start/visitor.ts'
import { bringToFront, openBrowser, whenReady } from './workplace.ts'

declare const work: WorkProbe

const KINDS: KindName[] = ['templates', 'groups', 'watchlist', 'lines', 'alerts']
const SLOWLY = { interval: 500 }

const workingFolder = buildProbedProduct('workProbe.ts')

/** The tabs are busy until the same time, so neither hears of the other's writes before it makes its own. */
function makeAtOnce(tabs: Page[], kinds: KindName[], serials: number[]): Promise<unknown> {
  const atMs = Date.now() + 500
  const make = (tab: Page, serial: number) =>
    tab.evaluate(
      ([kinds, serial, atMs]) => {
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

test('two tabs save in the same instant, and each shows the work of both when it comes to the front', async () => {
  const stage = await OwnStage.open({ workingFolder })
  const first = await openBrowser(stage, await stage.registerAccount())
  const second = await whenReady(await openTabBeside(first))
  await first.evaluate(() => work.addIndicator('KDJ'))
  await makeAtOnce([first, second], KINDS, [2, 5])
  // Some ways to lose one of two need luck, and a tab that reads the store again before it has sent its own.
  for (const serial of [6, 8]) {
    await makeAtOnce([first, second], ['alerts'], [serial, serial + 1])
    await Promise.all([first, second].map(bringToFront))
  }

  const both = { ...Object.fromEntries(KINDS.map((kind) => [kind, 'W2,W5'])), hasIndicator: true }
  const expected = { ...both, alerts: 'W2,W5,W6,W7,W8,W9' }
  await expect.poll(() => Promise.all([first, second].map(lookAt)), SLOWLY).toEqual([expected, expected])
})
