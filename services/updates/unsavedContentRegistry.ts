import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/** What the exit guard does with a piece of unsaved work. `save` rejects when the work could not be saved. */
export interface UnsavedContentSteps {
  save?: () => unknown
  discard?: () => unknown
  /** The next page of this tab finds the work again, as it does the studio's draft. */
  outlastsPage?: boolean
}

interface UnsavedContent extends UnsavedContentSteps {
  /** A short key, such as "script-editor". */
  reason: string
  /** Names the work to the user. */
  description: string
  since: number
}

/** Screens declare here what would be lost if the page went away now. */
export class UnsavedContentRegistry {
  private readonly entries = new Map<string, UnsavedContent>()

  register(reason: string, description: string, steps: UnsavedContentSteps = {}): void {
    this.entries.set(reason, { ...steps, reason, description, since: Date.now() })
  }

  unregister(reason: string): void {
    this.entries.delete(reason)
  }

  hasAny(): boolean {
    return this.entries.size > 0
  }

  list(): UnsavedContent[] {
    return [...this.entries.values()]
  }

  reset(): void {
    this.entries.clear()
  }
}

export const unsavedContentRegistry = new UnsavedContentRegistry()

let isLeavingUnasked = false

onStartFresh(() => unsavedContentRegistry.reset())

/** Has the browser ask before the page goes with work that lies nowhere else. */
export function askBeforeLeaving(): Release {
  return listen(window, 'beforeunload', (event: BeforeUnloadEvent) => {
    const wouldLose = unsavedContentRegistry.list().some(({ outlastsPage }) => !outlastsPage)
    if (wouldLose && !isLeavingUnasked) event.preventDefault()
    isLeavingUnasked = false
  })
}

/** For a reload that the page has decided on by itself, or has asked its user about already. */
export function leaveUnasked(leave: () => void): void {
  isLeavingUnasked = true
  leave()
}
