import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'

const STATE_KEY = '__ksOverlay'
const OVERLAY_ID = /^overlay-(\d+)$/

interface Overlay {
  onBack(): void
  /** The number of the overlay's history entry, or 0 while it has none. Newer entries have higher numbers. */
  number: number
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
  }

  /** Call the release when the overlay has closed, by whatever means. */
  open(onBack: () => void): Release {
    const overlay = { onBack, number: 0 }
    this.overlays.add(overlay)
    // While a step back is under way, the entry must wait: that step would leave a new entry instead of the old one.
    if (!this.isGoingBack) this.writeEntry(overlay)
    return () => {
      if (this.overlays.delete(overlay) && overlay.number) this.removeEntrySoon(overlay.number)
    }
  }

  /** Opens another page of the shell. A page that opens as a sheet closes takes over the sheet's entry. */
  navigate(path: string, { replace = false } = {}): void {
    if (this.isGoingBack) this.waitingNavigation = () => this.navigate(path, { replace })
    else this.writeState(path, replace)
  }

  private currentNumber(): number {
    const state: unknown = this.view.history.state
    return Number(OVERLAY_ID.exec(String(isRecord(state) && state[STATE_KEY]))?.[1] ?? 0)
  }

  private writeEntry(overlay: Overlay): void {
    try {
      overlay.number = this.writeState()
    } catch {
      // Browsers limit how often the history may be written. The overlay then has no entry, but still closes by its
      // other means.
      this.overlays.delete(overlay)
    }
  }

  /** Writes a numbered entry, which takes the place of one that is about to be removed. Returns its number. */
  private writeState(path?: string, replace = false): number {
    const { history } = this.view
    const current = this.currentNumber()
    // History entries survive a reload but the counter does not, so it is raised to the current entry's number.
    this.lastNumber = Math.max(this.lastNumber, current) + 1
    const state = { ...(isRecord(history.state) && history.state), [STATE_KEY]: `overlay-${this.lastNumber}` }
    history[replace || this.pendingRemovals.has(current) ? 'replaceState' : 'pushState'](state, '', path)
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

  private goBack(): void {
    this.isGoingBack = true
    this.view.history.back()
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
    for (const overlay of this.overlays) if (!overlay.number) this.writeEntry(overlay)
    for (const overlay of left.toReversed()) overlay.onBack()
  }
}
