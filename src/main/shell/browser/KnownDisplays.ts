import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseJson } from '#packages/core/records/parseJson.ts'
import type { Display } from '#src/main/shell/Shell.ts'

/**
 * The displays, as they were seen last. Only a page can see them, and the host wants to know them before the first window
 * opens, so they are remembered from one run to the next.
 */
export class KnownDisplays {
  list: readonly Display[]
  readonly #file: string

  constructor(folder: string) {
    this.#file = join(folder, 'displays.json')
    this.list = this.#read()
  }

  /** Returns whether a display is gone. */
  take(seen: readonly Display[]): boolean {
    const before = this.list
    if (JSON.stringify(seen) === JSON.stringify(before)) return false
    this.list = seen
    try {
      writeFileSync(this.#file, JSON.stringify(seen))
    } catch {
      // The next run then begins with the displays of an earlier one, which does no harm.
    }
    return seen.length < before.length
  }

  #read(): Display[] {
    try {
      const list = parseJson(readFileSync(this.#file, 'utf8'))
      return Array.isArray(list) ? (list as Display[]) : []
    } catch {
      return []
    }
  }
}
