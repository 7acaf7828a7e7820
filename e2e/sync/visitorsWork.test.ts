/*
 * Follows one page through a change of users: an account makes W3, a visitor makes W6 after the
 * sign-out, and signing in again must show both. A second account then has to find neither. `make`
 * creates one thing of each kind, and `look` lists their names for comparison with `everywhere`.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import type { KindName, WorkProbe } from '#e2e/harness/workProbe.ts'
import { signIn, signOut } from '#e2e/start/visitor.ts'
import { openBrowser, untilAllIsSent, whenReady } from './workplace.ts'

declare const work: WorkProbe

/** What a visitor can make too. */
const KINDS: KindName[] = [
  'watchlist',
  'groups',
  'lines',
  'scripts',
  'templates',
  'skills',
  'holdings',
  'deposits',
  'reviewed',
]

const workingFolder = buildProbedProduct('workProbe.ts')

const make = (page: Page, serial: number) =>
  page.evaluate(([kinds, serial]) => Promise.all(kinds.map((kind) => work.edit(kind, serial, serial))), [
    KINDS,
    serial,
  ] as const)

/** The names of the things of each kind that `make` has made, as far as they are there. */
const look = (page: Page) =>
  page.evaluate(async (kinds) => {
    // Only names of the form that `make` gives count, so anything else a list holds does not
    // disturb the comparison.
    const namesOf = async (kind: KindName) =>
      (await work.list(kind)).map(([name]) => name).filter((name) => /^W\d+$/.test(name))
    return Object.fromEntries(await Promise.all(kinds.map(async (kind) => [kind, (await namesOf(kind)).sort().join()])))
  }, KINDS)

const everywhere = (names: string) => Object.fromEntries(KINDS.map((kind) => [kind, names]))

test('what a visitor has made joins the work of the account, and the next account finds neither', async () => {
  const stage = await OwnStage.open({ workingFolder })
  const [ada, bob] = [await stage.registerAccount(), await stage.registerAccount()]
  const page = await openBrowser(stage, ada)
  // Serial numbers three apart draw on the same instrument.
  await make(page, 3)
  // Signing out sooner could leave W3 unsent, and the later check for it would then depend on
  // timing.
  await untilAllIsSent(page)
  await signOut(page)
  await whenReady(page)
  expect(await look(page)).toEqual(everywhere(''))

  await make(page, 6)
  await signIn(page, ada)
  await whenReady(page)
  // Polled, because the visitor's work may join the account's only some time after the page is
  // ready.
  await expect.poll(() => look(page)).toEqual(everywhere('W3,W6'))
  await untilAllIsSent(page)
  await signOut(page)
  await signIn(page, bob)
  await whenReady(page)
  expect(await look(page)).toEqual(everywhere(''))
})
