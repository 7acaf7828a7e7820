import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import { trial } from './trial.ts'
import { Workbook } from '#e2e/sync/Workbook.ts'
import { describe, openBrowser, untilAllIsSent, untilAtRest, whenReady } from '#e2e/sync/workplace.ts'

const CRASHES = 50
const ALLOWED_LOSS_MS = 5000
const MAX_LIFETIME_MS = 9000
const MAX_PAUSE_MS = 150

const workingFolder = buildProbedProduct('workProbe.ts')

trial('A tab crashes in the middle of the work', async ({ random, scaled, figures }) => {
  const stage = await OwnStage.open({ workingFolder })
  let page = await openBrowser(stage, await stage.registerAccount())
  const kinds = [
    'watchlist',
    'groups',
    'lines',
    'scripts',
    'alerts',
    'templates',
    'draft',
    'holdings',
    'deposits',
  ] as const
  const workbook = new Workbook(kinds, random)
  const faults: string[] = []
  const lostAgesMs: number[] = []

  for (let crashes = 1; crashes <= scaled(CRASHES); crashes++) {
    // Without the services, only the browser's own storage can have kept the work.
    const isOffline = crashes % 2 === 0
    if (isOffline) await stage.stop()
    // Short lives are the more frequent, since they also hit what a page does just after its start.
    const crashedAt = wait(random() ** 2 * MAX_LIFETIME_MS).then(() => crash(page))
    await keepEditing(page, workbook, random)
    const crashMs = await crashedAt
    if (isOffline) await stage.start()

    const context = page.context()
    await page.close()
    page = await context.newPage()
    await page.goto(stage.address.productOrigin)
    await whenReady(page)
    await untilAllIsSent(page)
    const view = await workbook.look(page)
    for (const finding of workbook.compare(view)) {
      const ageMs = crashMs - finding.atMs
      lostAgesMs.push(ageMs)
      if (ageMs > ALLOWED_LOSS_MS) faults.push(`${describe(finding)} (crash ${crashes}, ${ageMs} ms before)`)
    }
    workbook.accept(view)
    figures['crashes after which the tab opened again'] = crashes
  }

  faults.push(...(await untilAtRest([page], workbook)).faults)
  Object.assign(figures, {
    edits: workbook.editCount,
    'things that lost their last edits': lostAgesMs.length,
    'oldest lost edit, ms before its crash': Math.max(0, ...lostAgesMs),
    'losses older than five seconds': faults.length,
  })
  expect(faults).toEqual([])
})

async function keepEditing(page: Page, workbook: Workbook, random: () => number): Promise<void> {
  try {
    for (;;) {
      await workbook.editAtRandom(page)
      await wait(random() * MAX_PAUSE_MS)
    }
  } catch (error) {
    if (!/crashed/.test(String(error))) throw error
  }
}

/** Ends the page's process without any event reaching the page. Resolves to the time of that. */
async function crash(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page)
  const crashMs = Date.now()
  // A dead page sends no answer.
  session.send('Page.crash').catch(() => {})
  await page.waitForEvent('crash')
  return crashMs
}
