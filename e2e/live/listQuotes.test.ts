// A long list in a real browser, of which the stream takes only a part.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { beforeAll, expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import type { ListProbe } from './lists/main.tsx'

/**
 * The page built from lists/main.tsx puts this on its window, so it exists only inside
 * page.evaluate.
 */
declare const probe: ListProbe

/** A Tuesday morning in Shanghai. */
const OPENING_MS = Date.parse('2026-03-03T09:31:00+08:00')

let workingFolder: string

// The build goes to dist/page inside the folder that the stage is given as well. Vitest runs the
// returned function as the teardown.
beforeAll(async () => {
  workingFolder = mkdtempSync(join(tmpdir(), 'kestrune-lists-'))
  const options = { outDir: join(workingFolder, 'dist/page') }
  const settings = { root: 'e2e/live/lists', configFile: 'vite.config.ts' }
  await build({ ...settings, logLevel: 'error', environments: { client: { build: options } } })
  return () => rmSync(workingFolder, { recursive: true })
})

test('300 instruments have one price in the store and in the watchlist, also those that the stream refuses', async () => {
  const stage = await OwnStage.open({ timeMs: OPENING_MS, workingFolder })
  // Of 300 instruments the stream takes 200, so the page has to report exactly 100 as refused.
  await stage.addFaults({ kind: 'instrumentLimit', max: 200 })
  const page = await stage.openProduct('/', { account: 'fresh' })
  await page.evaluate(() => probe.showList())
  const refusedTimes = () => page.evaluate(() => probe.refusedTimes())
  await expect.poll(async () => (await refusedTimes()).length).toBe(100)
  // A row stays empty until its quote has a price, so this counts priced rows.
  await expect.poll(() => page.locator('li:not(:empty)').count()).toBe(300)

  const before = Math.max(...(await refusedTimes()))
  // Plays a return to the tab on each poll, until one of the refused instruments has a newer price
  // than before.
  const newestAfterReturn = async () => {
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
    return Math.max(...(await refusedTimes()))
  }
  await expect.poll(newestAfterReturn).toBeGreaterThan(before)

  expect(await page.evaluate(() => probe.refreshAndCompare())).toEqual([])
  expect(await page.evaluate(() => probe.countBatchQuotes())).toBe(300)
  // Compares again, now that a batch has been fetched and the previous quotes are filled.
  expect(await page.evaluate(() => probe.refreshAndCompare())).toEqual([])
})
