import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'

const STATE_KEY = '__ksOverlay'
const OVERLAY_ID = /^overlay-(\d+)$/
/** How many entries of overlays, with this one, lie on their page's. It stands in the entry, to outlast a reload. */
const DEPTH_KEY = '__ksOverlayDepth'
/** True in the entries of a page that was opened from another one. */
const PAGE_BEFORE_KEY = '__ksPageBefore'
/** A closed overlay has been released by then. */
const CLOSING_MS = 50

/** An overlay that first asks whether it may close returns a promise of the answer. */
export type BackHandler = () => unknown

interface Overlay {
  onBack: BackHandler
  /** The number of the overlay's history entry, or 0 while it has none. Newer entries have higher numbers. */
  number: number
  /** The number of the page that took the overlay's entry over. The overlay gets a new one on the way back from there. */
  coveredBy?: number
  isReleased?: boolean
}

/**
 * Gives each open overlay a history entry, so that the back button closes the top overlay and stays on the page. Whoever
 * changes the page's address does it through `navigate`, so that both kinds of entry keep their order.
 *
 * Going back is asynchronous, and entries cannot be removed from the middle of the history. So the class numbers its
 * entries, skips those of closed overlays, and writes none while a step back is under way.
 */
export class OverlayHistory extends Owner {
  private readonly overlays = new Set<Overlay>()
  private readonly pendingRemovals = new Map<number, ReturnType<typeof setTimeout>>()
  /** Entries of overlays that closed beneath another. They cannot be taken out, so going back skips them. */
  private readonly stale = new Set<number>()
  private lastNumber = 0
  private isGoingBack = false
  /** True while a step back of the user has only passed entries of overlays that had just closed. */
  private owesStep = false
  /** What was asked for during a step back. That step would undo it, so it waits. */
  private waitingNavigation: (() => void) | undefined

  constructor(private readonly view: Pick<Window, 'history' | 'addEventListener' | 'removeEventListener'>) {
    super()
    this.own(listen(view, 'popstate', () => this.arrive()))
    // The overlays that were open before a reload are gone, but their entries are not.
    const depth = this.currentDepth()
    if (depth > 0) this.goBack(depth)
  }

  /** Call the release when the overlay has closed, by whatever means. */
  open(onBack: BackHandler): Release {
    const overlay: Overlay = { onBack, number: 0 }
    this.add(overlay)
    return () => {
      overlay.isReleased = true
      if (this.overlays.delete(overlay) && overlay.number) this.removeEntrySoon(overlay.number)
    }
  }

  /**
   * Opens another page of the shell, in place of the present one if `replace` is true. It takes over the entry of a sheet
   * from which it was opened. Left between the pages, that entry would need a second step back, and browsers lose a step
   * that the user takes meanwhile.
   */
  navigate(path: string, { replace = false } = {}): void {
    const depth = this.currentDepth()
    const mustGoBack = depth > 1 || (depth > 0 && replace)
    if (this.isGoingBack || mustGoBack) this.waitingNavigation = () => this.navigate(path, { replace })
    if (this.isGoingBack) return
    for (const overlay of this.overlays) {
      if (overlay.number) Object.assign(overlay, { number: 0, coveredBy: this.lastNumber + 1 })
    }
    if (mustGoBack) {
      this.giveUpRemovals()
      this.goBack(depth)
    } else {
      const hasPageBefore = !replace || this.hasPageBefore
      this.writeState({ [DEPTH_KEY]: 0, [PAGE_BEFORE_KEY]: hasPageBefore }, { path, replace: replace || depth > 0 })
    }
  }

  /** Whether the history leads from the present page to another one of the shell. */
  get hasPageBefore(): boolean {
    return this.currentState()[PAGE_BEFORE_KEY] === true
  }

  /** Whether another page has been asked for whose address does not show yet. */
  get isNavigating(): boolean {
    return this.waitingNavigation !== undefined
  }

  private add(overlay: Overlay): void {
    this.overlays.add(overlay)
    // While a step back is under way, the entry must wait: that step would leave a new entry instead of the old one.
    if (!this.isGoingBack) this.writeEntry(overlay)
  }

  /** An overlay that stays, because it refuses or its user chose to, gets a new entry in place of the one left. */
  private async close(overlay: Overlay): Promise<void> {
    await overlay.onBack()
    setTimeout(() => overlay.isReleased || this.isDisposed || this.addAgain(overlay), CLOSING_MS)
  }

  /** What has opened over the overlay meanwhile, such as a question, stays on top: it takes the newer entry. */
  private addAgain(overlay: Overlay): void {
    const above = [...this.overlays].filter(({ number }) => number > overlay.number)
    this.add(Object.assign(overlay, { number: 0 }))
    if (!overlay.number) return
    for (const upper of above.toReversed()) [upper.number, overlay.number] = [overlay.number, upper.number]
  }

  private currentState(): Record<string, unknown> {
    const state: unknown = this.view.history.state
    return isRecord(state) ? state : {}
  }

  private currentNumber(): number {
    return Number(OVERLAY_ID.exec(String(this.currentState()[STATE_KEY]))?.[1] ?? 0)
  }

  private currentDepth(): number {
    return Number(this.currentState()[DEPTH_KEY] ?? 0)
  }

  private writeEntry(overlay: Overlay): void {
    try {
      const isTakingOver = this.pendingRemovals.has(this.currentNumber())
      overlay.number = this.writeState({ [DEPTH_KEY]: this.currentDepth() + (isTakingOver ? 0 : 1) })
    } catch {
      // Browsers limit how often the history may be written. The overlay then has no entry, but still closes by its
      // other means.
      this.overlays.delete(overlay)
    }
  }

  /** Writes a numbered entry, which takes the place of one that is about to be removed. Returns its number. */
  private writeState(facts: object, { path, replace = false }: { path?: string; replace?: boolean } = {}): number {
    const { history } = this.view
    const current = this.currentNumber()
    const isReplacing = replace || this.pendingRemovals.has(current)
    // History entries survive a reload but the counter does not, so it is raised to the current entry's number.
    this.lastNumber = Math.max(this.lastNumber, current) + 1
    const state = { ...this.currentState(), ...facts, [STATE_KEY]: `overlay-${this.lastNumber}` }
    history[isReplacing ? 'replaceState' : 'pushState'](state, '', path)
    clearTimeout(this.pendingRemovals.get(current))
    this.pendingRemovals.delete(current)
    return this.lastNumber
  }

  /** The delay lets an overlay that opens in the same moment take the entry over. */
  private removeEntrySoon(number: number): void {
    const remove = () => {
      this.pendingRemovals.delete(number)
      if (this.currentNumber() === number) this.goBack()
      else this.stale.add(number)
    }
    this.pendingRemovals.set(number, setTimeout(remove))
  }

  /** A step back can come before the timers of entries about to be removed. From then on, going back skips them. */
  private giveUpRemovals(): number[] {
    const numbers = [...this.pendingRemovals.keys()]
    for (const timer of this.pendingRemovals.values()) clearTimeout(timer)
    for (const number of numbers) this.stale.add(number)
    this.pendingRemovals.clear()
    return numbers
  }

  private goBack(steps = 1): void {
    this.isGoingBack = true
    this.view.history.go(-steps)
  }

  private arrive(): void {
    this.isGoingBack = false
    const current = this.currentNumber()
    this.owesStep ||= this.giveUpRemovals().some((number) => number > current)
    if (this.stale.has(current)) return this.goBack()
    if (this.owesStep) {
      this.owesStep = false
      return this.goBack()
    }
    const left = [...this.overlays].filter((overlay) => overlay.number > current)
    for (const overlay of left) this.overlays.delete(overlay)
    const navigate = this.waitingNavigation
    this.waitingNavigation = undefined
    navigate?.()
    for (const overlay of this.overlays) {
      if (!overlay.number && !(overlay.coveredBy! <= this.currentNumber())) this.writeEntry(overlay)
    }
    for (const overlay of left.toReversed()) void this.close(overlay)
  }
}
