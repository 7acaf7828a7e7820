/*
 * Takes the tours of the product and compares what their screens tell with text files, one for
 * each tour. Several workers share one stage, one queue and one list of differences, which is
 * judged after the last tour, so one difference does not hide those of later tours.
 */
import { test } from 'vitest'
import type { PageOptions } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { expectAsWritten, holdToasts, RESTING_MS, ToldScreens } from '#e2e/harness/ToldScreens.ts'
import { takeTour, TOURS, type Tour } from '#e2e/everyScreen/tours.ts'

/** The training draws its questions by lot. */
const CHANCE = 'training'
/** Ten pages that load at once would keep each other waiting. */
const PAGES_AT_ONCE = 4
const TIMEOUT_MS = 1_800_000

test('every screen tells what is written down of it', { timeout: TIMEOUT_MS }, async () => {
  const stage = await OwnStage.open({ timeMs: RESTING_MS })
  const waiting = TOURS.filter(({ name }) => name !== CHANCE)
  const differences: string[] = []
  const takeTours = async () => {
    // The queue is shortened without an await in between, so two workers can't take the same tour.
    // An empty queue ends the worker.
    for (let tour = waiting.shift(); tour; tour = waiting.shift()) await hearTour(tour, stage, differences)
  }
  await Promise.all(Array.from({ length: PAGES_AT_ONCE }, takeTours))
  expectAsWritten(differences)
})

async function hearTour(tour: Tour, stage: OwnStage, differences: string[]): Promise<void> {
  const file = `e2e/workbench/told/${tour.name.replaceAll(/\W+/g, '-')}.txt`
  // The key alone counts: `{ account: undefined }` means signed out, while options without the key
  // get a new account.
  const isSignedOut = tour.options !== undefined && 'account' in tour.options
  const account = isSignedOut ? undefined : await stage.registerAccount()
  const screens = new ToldScreens(file, account?.username, differences)
  const options: PageOptions = {
    ...(account && { account }),
    prepare: (page) => page.addInitScript(holdToasts),
  }
  await takeTour(tour, options, screens.hear, (path, more) => stage.openProduct(path, more))
}
