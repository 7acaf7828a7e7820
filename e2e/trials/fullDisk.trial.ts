/*
 * Fills the disk under the services once for each mishap, keeps editing before, during and after,
 * and checks that the work is still there in the end. Each round must come to rest with the disk
 * freed before the next one fills it. Faults gather over all rounds, while a listener on the page
 * separately collects the server errors it was sent. Those that report a full disk are expected,
 * and others fail the trial.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import { SmallDisk } from '#e2e/harness/SmallDisk.ts'
import { OPERATIONS_API_ROOT } from '#packages/core/wire/operationsRoutes.ts'
import { trial } from './trial.ts'
import { Workbook } from '#e2e/sync/Workbook.ts'
import { countFaults, openBrowser, untilAtRest, whenReady } from '#e2e/sync/workplace.ts'

/** What else happens while the disk is full, one in each round. */
const MISHAPS = ['nothing', 'the page is reloaded', 'the services are restarted'] as const
const KINDS = [
  ['watchlist', 'lines', 'scripts', 'alerts', 'templates', 'skills'] as const,
  ['holdings', 'deposits', 'reviewed', 'canvases', 'questions'] as const,
].flat()
/**
 * Unscaled, the trial asks for 400 edits: one phase before the first round, then three in each of
 * the three rounds.
 */
const EDITS_PER_PHASE = 40
const PAUSE_MS = 100

const workingFolder = buildProbedProduct('workProbe.ts')

trial("The data folder's disk is full, and then freed", async ({ random, scaled, figures }) => {
  const disk = await SmallDisk.mount()
  const stage = await OwnStage.open({ workingFolder, disk })
  const account = await stage.registerAccount()
  const page = await openBrowser(stage, account)
  const workbook = new Workbook(KINDS, random)
  const failures = collectFailures(page)
  const faults: string[] = []
  const edit = async () => {
    for (let count = 0; count < scaled(EDITS_PER_PHASE); count++) {
      await workbook.editAtRandom(page)
      await wait(PAUSE_MS)
    }
  }

  await edit()
  // Everything must be in order before the disk is first filled, or older faults would be blamed
  // on it.
  faults.push(...(await untilAtRest([page], workbook)).faults)
  let longestMs = 0
  for (const mishap of MISHAPS) {
    disk.fill()
    // The message is awaited alongside the edits, since it is they that run into the full disk. In
    // the other rounds the second entry is just `false`, which counts as done.
    await Promise.all([
      edit(),
      mishap === 'nothing' &&
        page
          .getByText(/disk .*is full/)
          .first()
          .waitFor(),
    ])
    // Shows that the disk is still full when the mishap begins. Being soft, a failure here is
    // noted and the rounds go on.
    await expect.soft(operationsClient(stage.address).signIn(account)).rejects.toThrow('DISK_FULL')
    if (mishap === 'the page is reloaded') await page.reload().then(() => whenReady(page))
    if (mishap === 'the services are restarted') await stage.stop().then(() => stage.start())
    await edit()
    disk.free()
    await edit()
    const rest = await untilAtRest([page], workbook)
    faults.push(...rest.faults.map((fault) => `${fault} (${mishap})`))
    longestMs = Math.max(longestMs, rest.tookMs)
  }

  // Only what is on the disk outlasts a kill, and only that reaches a new browser.
  await stage.stop()
  await stage.start()
  faults.push(...(await untilAtRest([page, await openBrowser(stage, account)], workbook)).faults)
  // Each entry starts with its status, and 507 is HTTP's "Insufficient Storage". A 500 or 503
  // would stay in this list.
  const unclear = failures.filter((failure) => !failure.startsWith('507'))
  Object.assign(figures, {
    'times full': MISHAPS.length,
    edits: workbook.editCount,
    'of these refused with a message': workbook.refusedCount,
    'requests that failed with "disk full"': failures.length - unclear.length,
    'requests that failed otherwise': unclear.length,
    ...countFaults(faults),
    'longest wait until all was sent, s': Math.ceil(longestMs / 1000),
  })
  expect({ faults, unclear: [...new Set(unclear)] }).toEqual({ faults: [], unclear: [] })
})

/**
 * The returned array goes on growing as responses arrive, also after a reload. A request that gets
 * no response, as when the services are down, adds nothing, and neither does a status below 500.
 */
function collectFailures(page: Page): string[] {
  const failures: string[] = []
  page.on('response', (response) => {
    const { pathname } = new URL(response.url())
    if (response.status() >= 500 && pathname.startsWith(OPERATIONS_API_ROOT))
      failures.push(`${response.status()} ${pathname}`)
  })
  return failures
}
