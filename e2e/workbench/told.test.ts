import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { rowsToldBy } from './rowsTold.ts'
import { takeTour, TOURS, type Tour } from './tours.ts'

const FOLDER = 'e2e/workbench/told'
/** `KESTRUNE_TELL=1 npm test -- e2e/workbench/told` writes down anew what the screens tell, after a change that is meant. */
const IS_WRITING = process.env['KESTRUNE_TELL'] !== undefined
/** On a Saturday the prices stand still, but for those of cryptocurrencies. */
const TIME_MS = Date.parse('2026-03-07T12:00:00+08:00')
/** A page whose clock is set measures no durations, and its code editor misses them. */
const UNMEASURED = /reading 'duration'/
/** The training draws its questions by lot. */
const CHANCE = 'training'
/** Ten pages that load at once would keep each other waiting. */
const PAGES_AT_ONCE = 4
const PATIENCE_MS = 120_000
/** Once a screen differs, the others need not have all that time to do so, too. */
const SHORT_PATIENCE_MS = 20_000
const TIMEOUT_MS = 1_800_000

test('every screen tells what is written down of it', { timeout: TIMEOUT_MS }, async () => {
  const stage = await OwnStage.open({ timeMs: TIME_MS })
  const waiting = TOURS.filter(({ name }) => name !== CHANCE)
  const differences: string[] = []
  const takeTours = async () => {
    for (let tour = waiting.shift(); tour; tour = waiting.shift()) await hearTour(tour, stage, differences)
  }
  await Promise.all(Array.from({ length: PAGES_AT_ONCE }, takeTours))
  expect(differences).toEqual([])
})

async function hearTour(tour: Tour, stage: OwnStage, differences: string[]): Promise<void> {
  const file = `${FOLDER}/${tour.name.replaceAll(/\W+/g, '-')}.txt`
  const written = readScreens(existsSync(file) ? readFileSync(file, 'utf8') : '')
  const known = new Set([...written.values()].flat())
  const told = new Map<string, string[]>()
  const isSignedOut = tour.options !== undefined && 'account' in tour.options
  const account = isSignedOut ? undefined : await stage.registerAccount()
  const read = (page: Page) => rowsToldBy(page, account?.username)
  const hear = async (page: Page, screen: string) => {
    if (IS_WRITING) {
      const before = new Set([...told.values()].flat())
      const rows = await readSettled(() => read(page))
      // Two ways may lead to one screen.
      told.set(screen, [...(told.get(screen) ?? []), ...rows.filter((row) => !before.has(row))])
      return
    }
    const compare = async () => {
      const rows = await read(page)
      const missing = written.get(screen)?.filter((row) => !rows.includes(row)) ?? ['(the whole screen)']
      const others = rows.filter((row) => !known.has(row))
      return [...missing.map((row) => `- ${row}`), ...others.map((row) => `+ ${row}`)]
    }
    const deadline = Date.now() + (differences.length > 0 ? SHORT_PATIENCE_MS : PATIENCE_MS)
    let found = await compare()
    while (found.length > 0 && Date.now() < deadline) {
      await page.waitForTimeout(100)
      found = await compare()
    }
    differences.push(...found.map((row) => `${tour.name}, ${screen}: ${row}`))
    // A row of the frame stands on every screen, and is told once.
    for (const row of found) known.add(row.slice(2))
  }
  const options = { ...(account && { account }), expectedErrors: UNMEASURED }
  await takeTour(tour, options, hear, (path, more) => stage.openProduct(path, more))
  if (!IS_WRITING) return
  mkdirSync(FOLDER, { recursive: true })
  writeFileSync(file, [...told].map(([screen, rows]) => [`== ${screen}`, ...rows, ''].join('\n')).join('\n'))
}

/** The rows by the way to their screen. Each stands where the tour meets it first. */
function readScreens(text: string): Map<string, string[]> {
  const screens = new Map<string, string[]>()
  let rows: string[] = []
  for (const line of text.split('\n')) {
    if (line.startsWith('== ')) screens.set(line.slice(3), (rows = []))
    else if (line !== '') rows.push(line)
  }
  return screens
}

/** What it tells once nothing has been added for a while. */
async function readSettled(read: () => Promise<string[]>): Promise<string[]> {
  const QUIET_READS = 20
  let rows = await read()
  for (let quiet = 0; quiet < QUIET_READS;) {
    await new Promise((resolve) => setTimeout(resolve, 100))
    const next = await read()
    quiet = next.join('\n') === rows.join('\n') ? quiet + 1 : 0
    rows = next
  }
  return rows
}
