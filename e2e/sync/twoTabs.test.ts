import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import type { KindName, WorkProbe } from '#e2e/harness/workProbe.ts'
import { openTabBeside } from '#e2e/start/visitor.ts'
import { bringToFront, openBrowser, whenReady } from './workplace.ts'

declare const work: WorkProbe

const KINDS: KindName[] = ['templates', 'groups', 'watchlist', 'lines', 'alerts']
const SLOWLY = { timeout: 40_000, interval: 500 }

const workingFolder = buildProbedProduct('workProbe.ts')

/** The tab is busy until the given time, so it hears nothing of the other's writes before it makes its own. */
function makeOneOfEach(tab: Page, serial: number, atMs: number): Promise<unknown> {
  return tab.evaluate(
    ([kinds, serial, atMs]) => {
      while (Date.now() < atMs);
      return Promise.all(kinds.map((kind) => work.edit(kind, serial, serial)))
    },
    [KINDS, serial, atMs] as const,
  )
}

async function lookAt(tab: Page) {
  await bringToFront(tab)
  return tab.evaluate((kinds) => {
    const namesOf = (kind: KindName) => work.list(kind).map(([name]) => name)
    const lists = Object.fromEntries(kinds.map((kind) => [kind, namesOf(kind).sort().join()]))
    return { ...lists, hasIndicator: work.indicators().includes('KDJ') }
  }, KINDS)
}

test('two tabs save in the same instant, and each shows the work of both when it comes to the front', async () => {
  const stage = await OwnStage.open({ workingFolder })
  const first = await openBrowser(stage, await stage.registerAccount())
  const second = await whenReady(await openTabBeside(first))
  await first.evaluate(() => work.addIndicator('KDJ'))
  const atMs = Date.now() + 1000
  await Promise.all([makeOneOfEach(first, 2, atMs), makeOneOfEach(second, 4, atMs)])

  const both = { ...Object.fromEntries(KINDS.map((kind) => [kind, 'W2,W4'])), hasIndicator: true }
  await expect.poll(() => Promise.all([first, second].map(lookAt)), SLOWLY).toEqual([both, both])
})
