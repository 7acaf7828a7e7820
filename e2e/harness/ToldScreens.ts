import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { rowsToldBy } from './rowsTold.ts'

/** On a Saturday the prices stand still, but for those of cryptocurrencies. */
export const RESTING_MS = Date.parse('2026-03-07T12:00:00+08:00')
const ROW_COUNT = /^\(\d+ rows\)$/
const PATIENCE_MS = 120_000
/** Once a screen differs, the others need not have all that time to do so, too. */
const SHORT_PATIENCE_MS = 20_000
/** They stay for the journey's next step, which may press "Undo". */
const HEARD_TOASTS = '.ks-toast[data-heard]:not(.ks-toast--loading)'
/** Begins the line of a row that the screen before had and this one must not have, such as one that a filter hides. */
const GONE = 'gone: '

/**
 * Compares what screens tell with what a file has written down of them. With `KESTRUNE_TELL=1` it writes the file anew,
 * after a change that is meant.
 */
export class ToldScreens {
  private static readonly isWriting = process.env['KESTRUNE_TELL'] !== undefined
  private readonly told = new Map<string, string[]>()
  private readonly written: Map<string, string[]>
  /** A row of the frame stands on every screen, and is told once. */
  private readonly known: Set<string>
  private readonly isThorough: boolean
  private readonly hovered: string
  private readonly tellsLists: boolean
  private lastRows: string[] = []

  constructor(
    private readonly file: string,
    private readonly userName?: string,
    /** What differs, to be compared with an empty list at the end. Several files may share one. */
    readonly differences: string[] = [],
    /**
     * `isThorough` also tells what fields offer while they are empty, the rows that a step brings back, and how many there
     * are. `hovered` matches what also tells the tooltips that open under the pointer. With `tellsLists` a list field tells
     * all its options.
     */
    { isThorough = false, hovered = '', tellsLists = false } = {},
  ) {
    this.written = readScreens(existsSync(file) ? readFileSync(file, 'utf8') : '')
    const hasCounts = [...this.written.values()].some((rows) => rows.some((row) => ROW_COUNT.test(row)))
    this.isThorough = isThorough && (ToldScreens.isWriting || hasCounts)
    this.known = new Set([...this.written.values()].flat())
    this.hovered = hovered
    this.tellsLists = tellsLists
  }

  /** `screen` tells the way to it, as "settings > Chart". */
  readonly hear = async (page: Page, screen: string): Promise<void> => {
    await page.locator(`${HEARD_TOASTS} .ks-toast__close`).evaluateAll((buttons: HTMLElement[]) => {
      for (const button of buttons) button.click()
    })
    await this.listen(page, screen)
    await page
      .locator('.ks-toast')
      .evaluateAll((toasts) => toasts.forEach((toast) => toast.setAttribute('data-heard', '')))
  }

  private async listen(page: Page, screen: string): Promise<void> {
    if (ToldScreens.isWriting) {
      const before = new Set([...this.told.values()].flat())
      const rows = await readSettled(async () => rowsOf(await this.read(page)))
      const moved = movedRows(this.lastRows, rows)
      const isFirst = !this.told.has(screen)
      const gone = isFirst && !this.isThorough ? goneRows(this.lastRows, rows) : []
      const comesBack = (row: string) => this.isThorough && !this.lastRows.includes(row)
      const isToldAgain = (row: string) => moved.has(row) || comesBack(row) || (isFirst && ROW_COUNT.test(row))
      // Two ways may lead to one screen.
      const earlier = (this.told.get(screen) ?? []).filter((line) => !rows.some((row) => line === GONE + row))
      const told = rows.filter((row) => !before.has(row) || (isToldAgain(row) && !earlier.includes(row)))
      this.lastRows = rows
      this.told.set(screen, [...earlier, ...told, ...gone.map((row) => GONE + row)])
      this.write()
      return
    }
    const compare = async () => this.compare(screen, await this.read(page))
    const deadline = Date.now() + (this.differences.length > 0 ? SHORT_PATIENCE_MS : PATIENCE_MS)
    let found = await compare()
    while (found.length > 0 && Date.now() < deadline) {
      await page.waitForTimeout(100)
      found = await compare()
    }
    this.differences.push(...found.map((row) => `${path.basename(this.file, '.txt')}, ${screen}: ${row}`))
    for (const row of found) this.known.add(row.slice(2))
  }

  /** The count tells that a row has stayed which should have gone. */
  private async read(page: Page): Promise<string[][]> {
    const layers = await rowsToldBy(page, this.userName, {
      isThorough: this.isThorough,
      hovered: this.hovered,
      tellsLists: this.tellsLists,
    })
    return this.isThorough ? [[`(${rowsOf(layers).length} rows)`], ...layers] : layers
  }

  private compare(screen: string, layers: string[][]): string[] {
    const rows = rowsOf(layers)
    const lines = this.written.get(screen) ?? ['(the whole screen)']
    const written = lines.filter((line) => !line.startsWith(GONE))
    const missing = written.filter((row) => !rows.includes(row))
    const others = rows.filter((row) => !this.known.has(row) || lines.includes(GONE + row))
    const found = [...missing.map((row) => `- ${row}`), ...others.map((row) => `+ ${row}`)]
    if (found.length > 0) return found
    const isOnce = (row: string) => layers.filter((layer) => layer.includes(row)).length === 1
    return layers.flatMap((layer) => {
      const places = layer.filter(isOnce).flatMap((row) => (written.includes(row) ? written.indexOf(row) : []))
      const moved = places.findIndex((place, index) => place < places[index - 1]!)
      return moved < 0 ? [] : [`^ ${written[places[moved]!]} (stood above: ${written[places[moved - 1]!]})`]
    })
  }

  private write(): void {
    mkdirSync(path.dirname(this.file), { recursive: true })
    const screens = [...this.told].map(([screen, rows]) => [`== ${screen}`, ...rows, ''].join('\n'))
    writeFileSync(this.file, screens.join('\n'))
  }
}

/** Fails the running test if a screen has told something else than is written down, and says what to do then. */
export function expectAsWritten(differences: readonly string[]): void {
  const file = path.relative('.', expect.getState().testPath!).replaceAll(path.sep, '/')
  const advice = `The screens tell something else than is written down of them. If that is meant, write them down anew with
KESTRUNE_TELL=1 npm test -- ${file}
and read the changed lines as a user would before you commit them`
  expect(differences, advice).toEqual([])
}

function rowsOf(layers: string[][]): string[] {
  return [...new Set(layers.flat())]
}

/** Runs in the page. However slow the machine, a toast stays until it has been heard, as if the pointer rested on it. */
export function holdToasts(): void {
  const hold = () => {
    for (const toast of document.querySelectorAll('.ks-toast:not([data-held])')) {
      toast.setAttribute('data-held', '')
      toast.dispatchEvent(new PointerEvent('pointerover', { bubbles: true, pointerType: 'mouse' }))
    }
  }
  new MutationObserver(hold).observe(document, { childList: true, subtree: true })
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

/** A choice may only bring known rows into another order, which is then told again from the first to the last of them. */
function movedRows(before: readonly string[], after: readonly string[]): Set<string> {
  const stood = before.filter((row) => after.includes(row))
  const stands = after.filter((row) => before.includes(row))
  const isMoved = (row: string, index: number) => row !== stood[index]
  return new Set(stands.slice(stands.findIndex(isMoved), stands.findLastIndex(isMoved) + 1))
}

/** What a choice has taken from a screen that is otherwise the same. Another screen has none. */
function goneRows(before: readonly string[], after: readonly string[]): string[] {
  const gone = before.filter((row) => !after.includes(row))
  return gone.length < before.length / 2 ? gone : []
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
