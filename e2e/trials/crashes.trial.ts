/*
 * Ends the process behind a page again and again while random edits are made in it, and measures
 * how old the lost edits were. Both trials share one loop and differ only in how they crash and
 * reopen their device. In each round a timer is set for the crash, editing runs until the page is
 * gone, and the page that opens next is compared with the workbook. After the last crash, faults
 * found at rest join the losses that were too old.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import { Workbook } from '#e2e/sync/Workbook.ts'
import { describe, openBrowser, openDesktop, untilAllIsSent, untilAtRest, whenReady } from '#e2e/sync/workplace.ts'
import { trial, type Trial } from './trial.ts'

const KINDS = [
  ['watchlist', 'groups', 'lines', 'scripts', 'alerts', 'templates'] as const,
  ['draft', 'holdings', 'deposits', 'reviewed', 'skills'] as const,
].flat()
const CRASHES = 50
const ALLOWED_LOSS_MS = 5000
/**
 * About a quarter of the lives outlast ALLOWED_LOSS_MS, since the random draw is squared: 0.745
 * gives about 5000 ms, while 0.5 gives 2250 ms.
 */
const MAX_LIFETIME_MS = 9000
const MAX_PAUSE_MS = 150
const LOST_PAGE = /crashed|has been closed|Target closed/

interface Device {
  page: Page
  /** Ends the page's process, or the one that stores its work, without any event reaching the page. */
  crash: (page: Page) => Promise<unknown>
  reopen: (crashed: Page) => Promise<Page>
}

const workingFolder = buildProbedProduct('workProbe.ts')

trial('A tab crashes in the middle of the work', async (trial) => {
  const stage = await OwnStage.open({ workingFolder })
  const page = await openBrowser(stage, await stage.registerAccount())
  await keepCrashing(trial, stage, {
    page,
    async crash(tab) {
      const session = await tab.context().newCDPSession(tab)
      // A dead page sends no answer.
      session.send('Page.crash').catch(() => {})
      // The command above is not awaited, so this listener is in place before the event can
      // arrive.
      await tab.waitForEvent('crash')
    },
    async reopen(crashed) {
      const context = crashed.context()
      await crashed.close()
      // The tab must come from the same context, since the browser storage that outlived the crash
      // belongs to it.
      const tab = await context.newPage()
      await tab.goto(stage.address.productOrigin)
      return tab
    },
  })
})

trial('The desktop host is killed in the middle of the work', async (trial) => {
  const stage = await OwnStage.open({ workingFolder })
  const { desktop, page } = await openDesktop(stage, await stage.registerAccount(), workingFolder)
  await keepCrashing(trial, stage, {
    page,
    crash: () => desktop.stop('SIGKILL'),
    reopen: () => desktop.start(),
  })
})

async function keepCrashing({ random, scaled, figures }: Trial, stage: OwnStage, device: Device): Promise<void> {
  let { page } = device
  const workbook = new Workbook(KINDS, random)
  const faults: string[] = []
  const lostAgesMs: number[] = []

  for (let crashes = 1; crashes <= scaled(CRASHES); crashes++) {
    // Without the services, only the device's own storage can have kept the work.
    const isOffline = crashes % 2 === 0
    if (isOffline) await stage.stop()
    // Short lives are the more frequent, since they also hit what a page does just after its start.
    const crashed = wait(random() ** 2 * MAX_LIFETIME_MS).then(async () => {
      // Taken before the crash, so an edit's age leaves out the time that ending the process
      // takes.
      const atMs = Date.now()
      await device.crash(page)
      return atMs
    })
    // `page` must stay the old one until the crash is over, since the timer's callback reads it
    // only when it fires.
    await keepEditing(page, workbook, random)
    const crashMs = await crashed
    if (isOffline) await stage.start()

    page = await whenReady(await device.reopen(page))
    await untilAllIsSent(page)
    const view = await workbook.look(page)
    for (const finding of workbook.compare(view)) {
      const ageMs = crashMs - finding.atMs
      lostAgesMs.push(ageMs)
      if (ageMs > ALLOWED_LOSS_MS) faults.push(`${describe(finding)} (crash ${crashes}, ${ageMs} ms before)`)
    }
    workbook.accept(view)
    figures['crashes after which the page opened again'] = crashes
  }

  faults.push(...(await untilAtRest([page], workbook)).faults)
  Object.assign(figures, {
    edits: workbook.editCount,
    'things that lost their last edits': lostAgesMs.length,
    'oldest lost edit, ms before its crash': Math.max(0, ...lostAgesMs),
    'losses older than five seconds': faults.length,
  })
  expect(faults).toEqual([])
}

async function keepEditing(page: Page, workbook: Workbook, random: () => number): Promise<void> {
  try {
    for (;;) {
      await workbook.editAtRandom(page)
      await wait(random() * MAX_PAUSE_MS)
    }
  } catch (error) {
    // Losing the page is the loop's only regular end. Any other error is passed on and fails the
    // trial.
    if (!LOST_PAGE.test(String(error))) throw error
  }
}
