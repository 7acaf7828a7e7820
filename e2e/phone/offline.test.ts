/*
 * Shows that a phone starts from what its service worker has kept, and that a banner tells of a
 * lost connection. The files must be kept before the stage stops, or the second start would find
 * nothing to load.
 */
import { test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { rowOf } from '#e2e/watchlist/locate.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { noteLoadedFiles, untilKept } from './untilKept.ts'

test('after one visit the phone starts without its services, and a line says that there is no connection', async () => {
  // The test stops the services halfway, so it can't run on a stage that others use.
  const stage = await OwnStage.open()
  const options = {
    ...PHONE,
    serviceWorkers: 'allow',
    expectedErrors: /fetch|network|Unable to/i,
    prepare: noteLoadedFiles,
  } as const
  const page = await openWorkbench('/', options, (path, more) => stage.openProduct(path, more))
  const banner = page.getByText('No connection.')
  await untilKept(page)

  // Services on this machine answer without a network, whatever the browser's flag says.
  await page.evaluate(() => {
    Object.defineProperty(navigator, 'onLine', { value: false, configurable: true })
    window.dispatchEvent(new Event('offline'))
  })
  await banner.waitFor({ state: 'detached' })

  await stage.stop()
  // A full load with the stage stopped. It also drops the faked `onLine`, which belonged to the
  // old document, so the flag is the browser's own again when `setOffline` changes it.
  await page.goto(new URL('/app/', page.url()).href)
  await page.waitForFunction(() => globalThis.hostedChart?.controller.getViewport().getAllCandles().length > 0)
  await pressRow(page, 'watchlist')
  await rowOf(page, 'AAPL').waitFor()
  await page.context().setOffline(true)
  await banner.waitFor()
})
