/*
 * Checks that work done in one browser profile reaches another profile of the same account. Each
 * test opens both on services of its own, edits through the stores that the probe exposes, and
 * polls `lookAt` until the other page shows the change. A page that is only looked at must hear of
 * the change by itself, while `bringToFront` makes a page pull first. The last test also stops the
 * services, so that edits pile up on both sides before they meet.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { LOST_FILE, OwnStage } from '#e2e/harness/OwnStage.ts'
import type { Probe } from '#e2e/harness/probe.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import { ENGLISH, openTabBeside, untilOpen } from '#e2e/start/visitor.ts'

declare const probe: Probe

const workingFolder = buildProbedProduct()
const SLOWLY = { interval: 250 }

async function openTwoProfiles() {
  const stage = await OwnStage.open({ workingFolder })
  const account = await stage.registerAccount()
  const open = async () => {
    const page = await stage.openProduct('/', { ...ENGLISH, account, expectedErrors: LOST_FILE })
    await untilOpen(page)
    return page
  }
  // The calls run one after the other, so the second profile starts once the first is open.
  return { stage, first: await open(), second: await open() }
}

function addTimeframe(page: Page, minutes: number): Promise<unknown> {
  return page.evaluate(
    (count) => probe.workspace().addCustomTimeframe({ id: `${count}m`, label: `${count}m` }),
    minutes,
  )
}

function lookAt(page: Page) {
  return page.evaluate(() => {
    const { customTimeframes, watchlist, watchlistGroups, watchlistGroupAssign } = probe.workspace()
    // The values are made easy to compare: timeframes are sorted, because their order may differ
    // between pages, and a group whose assignment has not arrived reads "Currencies: undefined".
    return {
      theme: probe.theme().currentTheme,
      timeframes: customTimeframes.map(({ id }) => id).sort(),
      lastWatched: watchlist.at(-1)!.name,
      members: watchlistGroups.map(({ id, name }) => `${name}: ${watchlistGroupAssign['EUR/USD']?.includes(id)}`),
      lines: Object.values(probe.drawings().drawingsMap).flatMap((list) => list.map(({ id }) => id)),
    }
  })
}

/** The page looks again only when its last pull is half a minute old, so its clock is put forward for that moment. */
async function bringToFront(page: Page) {
  await page.evaluate(() => {
    const { now } = Date
    Date.now = () => now() + 31_000
    document.dispatchEvent(new Event('visibilitychange'))
    // `dispatchEvent` runs the listeners before it returns, so they have seen the later time by
    // now. Left in place, the shift would grow by 31 seconds with every call.
    Date.now = now
  })
  return lookAt(page)
}

test('theme, timeframe, watchlist, group and line follow to the other profile, which nobody touches', async () => {
  const { first, second } = await openTwoProfiles()
  await addTimeframe(first, 90)
  await first.evaluate(() => {
    probe.theme().setTheme('classic-light')
    probe.workspace().addWatchlistGroup('Currencies')
    // Its name is only its code, which the next load replaces by the catalogue's.
    const euro = { code: 'EUR/USD', name: 'EUR/USD', market: 'FX', type: 'forex' } as const
    // The store is asked for again, because the group has only just been added and its id is
    // needed here.
    probe.workspace().addToWatchlist(euro, probe.workspace().watchlistGroups[0]!.id)
    probe.drawings().loadDrawingsForSymbol('600519', 'SH')
    const points = [1, 2].map((days) => ({ time: Date.now() - days * 86_400_000, price: 100 }))
    probe.drawings().addDrawing({ id: 'line', type: 'trendLine', points })
  })
  // The instrument was added under the name "EUR/USD", so 欧元 can only have come from the
  // catalogue.
  const expected = {
    theme: 'classic-light',
    timeframes: ['90m'],
    lastWatched: expect.stringContaining('欧元'),
    members: ['Currencies: true'],
    lines: ['line'],
  }
  await expect.poll(() => lookAt(second), SLOWLY).toEqual(expected)
  // This comes second on purpose: once the other profile shows everything, the service has it, and
  // a pull must leave the first page with the same.
  await expect.poll(() => bringToFront(first), SLOWLY).toEqual(expected)
})

test('an instrument that is removed on one device leaves the other, which nobody touches', async () => {
  const { first, second } = await openTwoProfiles()
  // The first load fills an empty list.
  for (const page of [first, second]) await page.waitForFunction(() => probe.workspace().isWatchlistLoaded)
  const codesOn = (page: Page) => page.evaluate(() => probe.workspace().watchlist.map(({ code }) => code))
  // Taken from the second page's own list, so the last check cannot pass for an instrument that
  // was never there.
  const [removed] = await codesOn(second)
  await first.evaluate((code) => probe.workspace().removeFromWatchlist(code), removed!)
  await expect.poll(() => codesOn(second), SLOWLY).not.toContain(removed)
})

test('what two profiles and a second tab made while the services were down is everywhere afterwards', async () => {
  const { stage, first, second } = await openTwoProfiles()
  const tab = await openTabBeside(first)
  await untilOpen(tab)
  await stage.stop()
  await addTimeframe(first, 7)
  // With the services down, this can only come through the browser that both tabs share. Waiting
  // for it also means that the tab knows of 7m before it adds 8m.
  await expect.poll(async () => (await lookAt(tab)).timeframes).toEqual(['7m'])
  await addTimeframe(tab, 8)
  await addTimeframe(second, 9)
  // Nobody touches the pages: the returning events stream makes each of them look again.
  const pulled = second.waitForResponse((response) => response.url().endsWith('/watchlist') && response.ok())
  // The wait for the watchlist's response is set up before the start, since an answer that came
  // earlier would be missed.
  await stage.start()
  await pulled

  const timeframesOfAll = () =>
    Promise.all([first, tab, second].map(async (page) => (await bringToFront(page)).timeframes.join()))
  await expect.poll(timeframesOfAll, SLOWLY).toEqual(Array(3).fill('7m,8m,9m'))
})
