import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import { trial } from './trial.ts'
import { DEVICES, Workbook } from '#e2e/sync/Workbook.ts'
import { countFaults, openBrowser, openDesktop, untilAtRest } from '#e2e/sync/workplace.ts'

const KINDS = [
  ['watchlist', 'groups', 'lines', 'scripts', 'alerts', 'templates', 'skills'] as const,
  ['holdings', 'deposits', 'reviewed', 'canvases', 'questions'] as const,
].flat()
const KILLS = 100
/** The kills in between also hit pages that are still recovering from the one before. */
const KILLS_PER_CHECK = 5
/** Longer than the pause after which scripts and settings are sent. */
const MAX_LIFETIME_MS = 3000
const MAX_PAUSE_MS = 400

const workingFolder = buildProbedProduct('workProbe.ts')

trial('The services are killed while two browsers and a desktop window edit', async ({ random, scaled, figures }) => {
  const stage = await OwnStage.open({ workingFolder })
  const account = await stage.registerAccount()
  const pages = await Promise.all([
    openBrowser(stage, account),
    openBrowser(stage, account),
    openDesktop(stage, account, workingFolder).then(({ page }) => page),
  ])
  const workbook = new Workbook(KINDS, random)
  const faults: string[] = []
  let kills = 0
  let longestMs = 0

  for (let round = 0; kills < scaled(KILLS); round++) {
    const killing = new AbortController()
    // Each round the pages swap their things, so each also changes and deletes what another has made.
    const keepEditing = async (page: Page, index: number) => {
      while (!killing.signal.aborted) {
        await workbook.editAtRandom(page, (index + round) % DEVICES)
        await wait(random() * MAX_PAUSE_MS)
      }
    }
    const editing = Promise.all(pages.map(keepEditing))
    do {
      await wait(random() * MAX_LIFETIME_MS)
      await stage.stop()
      await stage.start()
    } while (++kills % KILLS_PER_CHECK > 0 && kills < scaled(KILLS))
    killing.abort()
    await editing
    const rest = await untilAtRest(pages, workbook)
    faults.push(...rest.faults.map((fault) => `${fault} (kill ${kills})`))
    longestMs = Math.max(longestMs, rest.tookMs)
  }

  // A browser that knows nothing shows what the service really has.
  faults.push(...(await untilAtRest([...pages, await openBrowser(stage, account)], workbook)).faults)
  Object.assign(figures, {
    kills,
    edits: workbook.editCount,
    'of these refused with a message': workbook.refusedCount,
    ...countFaults(faults),
    'longest wait until all agreed, s': Math.ceil(longestMs / 1000),
  })
  expect(faults).toEqual([])
})
