import type { Page } from 'playwright'
import type { KindName, WorkProbe } from '#e2e/harness/workProbe.ts'

declare const work: WorkProbe

/** A thing belongs to a device by its serial number, as in `workProbe.ts`. */
export const DEVICES = 3
/** Above this many things of one kind, no more are made. */
const MAX_THINGS = 16
/** Things of these kinds are only made and deleted. */
const WITHOUT_CONTENT: readonly KindName[] = ['watchlist', 'groups', 'templates', 'questions']

/** What a page shows: for "<kind> <name>", the thing's content. */
export type View = Record<string, number>

interface Edit {
  /** Undefined for a deletion. */
  content: number | undefined
  atMs: number
  /** The page showed it as saved. An edit that failed before the user's eyes may have arrived or not. */
  isSaved: boolean
}

interface Thing {
  kind: KindName
  serial: number
  /** The first is the state that was last seen. */
  edits: Edit[]
}

export interface Finding {
  fault: 'lost' | 'back' | 'unasked'
  thing: string
  /** When the oldest edit was made that the page no longer shows. */
  atMs: number
  story: string
}

/** Makes random edits in pages that hold `workProbe.ts`, remembers each, and later says which of them are missing. */
export class Workbook {
  editCount = 0
  refusedCount = 0
  private readonly things = new Map<string, Thing>()
  private lastSerial = 0

  constructor(
    readonly kinds: readonly KindName[],
    private readonly random: () => number,
  ) {}

  /** With `device`, from 0 to 2, it touches only things of that device, so that two pages never collide. */
  async editAtRandom(page: Page, device?: number, kind = this.pick(this.kinds)!): Promise<void> {
    const { thing, content } = this.chooseEdit(kind, device)
    const edit = { content, atMs: Date.now(), isSaved: false }
    thing.edits.push(edit)
    edit.isSaved = await page.evaluate((args) => work.edit(...args), [kind, thing.serial, content] as const)
    this.editCount++
    if (!edit.isSaved) this.refusedCount++
  }

  look(page: Page): Promise<View> {
    return page.evaluate(async (kinds) => {
      const view: Record<string, number> = {}
      for (const kind of kinds) {
        for (const [name, content] of await work.list(kind)) {
          const isTwice = `${kind} ${name}` in view
          view[`${kind} ${name}${isTwice ? ' again' : ''}`] = content
        }
      }
      return view
    }, this.kinds)
  }

  compare(view: View): Finding[] {
    const strangers = Object.keys(view).filter((thing) => !this.things.has(thing) && !thing.startsWith('draft'))
    const findings = strangers.map((thing): Finding => ({
      fault: 'unasked',
      thing,
      atMs: 0,
      story: `is ${view[thing]}`,
    }))
    for (const [thing, { edits }] of this.things) {
      const shown = edits.findLastIndex(({ content }) => content === view[thing])
      const missing = edits.slice(shown + 1).find(({ isSaved }) => isSaved)
      if (!missing) continue
      const fault = edits.at(-1)!.content === undefined ? 'back' : 'lost'
      const told = edits.map(({ content = 'none', isSaved }) => (isSaved ? content : `${content} (refused)`))
      const story = `is ${view[thing]} after ${told.join(', ')}`
      findings.push({ fault, thing, atMs: missing.atMs, story })
    }
    return findings
  }

  /** Goes on from what the page shows, so that no fault is counted twice. */
  accept(view: View): void {
    for (const [name, thing] of this.things) {
      const last = thing.edits.findLast(({ content }) => content === view[name])
      thing.edits = [{ content: view[name], atMs: last?.atMs ?? Date.now(), isSaved: true }]
    }
  }

  private chooseEdit(kind: KindName, device: number | undefined): { thing: Thing; content: number | undefined } {
    const content = WITHOUT_CONTENT.includes(kind) ? 0 : ++this.lastSerial
    if (kind === 'draft') return { thing: this.thingOf(kind, 0, 0), content }
    const isThere = ({ edits }: Thing) => edits.at(-1)!.isSaved && edits.at(-1)!.content !== undefined
    const existing = [...this.things.values()].filter((thing) => thing.kind === kind && isThere(thing))
    const known = this.pick(existing.filter(({ serial }) => device === undefined || serial % DEVICES === device))
    if (known && this.random() < 0.3 + existing.length / MAX_THINGS) {
      const isDeleted = WITHOUT_CONTENT.includes(kind) || this.random() < 0.35
      return { thing: known, content: isDeleted ? undefined : content }
    }
    const serial = DEVICES * ++this.lastSerial + (device ?? this.pick([0, 1, 2])!)
    return { thing: this.thingOf(kind, serial, undefined), content }
  }

  private thingOf(kind: KindName, serial: number, firstContent: number | undefined): Thing {
    const name = `${kind} W${serial}`
    if (!this.things.has(name))
      this.things.set(name, { kind, serial, edits: [{ content: firstContent, atMs: 0, isSaved: true }] })
    return this.things.get(name)!
  }

  private pick<Value>(values: readonly Value[]): Value | undefined {
    return values[Math.floor(this.random() * values.length)]
  }
}
