import type { StoreApi } from 'zustand/vanilla'
import { composedOf, joinQuestions, NOTHING_COMPOSED, type ComposedQuestion } from '#agent/sending/composedQuestion.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { PanelState } from './PanelState.ts'

/**
 * A question that was sent while the panel was still connecting or opening its conversation, or the chart's bars or the
 * code that describes them were still loading. It has left the composer, so that whatever is typed or attached meanwhile
 * belongs to the next one, and stands where its answer will be.
 */
export class EarlyQuestion extends Owner {
  private composed: ComposedQuestion | undefined

  constructor(
    private readonly store: StoreApi<PanelState>,
    private readonly showNoTurn: () => void,
  ) {
    super()
    this.own(listen(window, 'pagehide', () => this.putBack()))
  }

  get isWaiting(): boolean {
    return this.composed !== undefined
  }

  /** Takes the question out of the composer. Resolves with false when it was put back before the charts were ready. */
  async wait(ready: Promise<void>): Promise<boolean> {
    const composed = (this.composed = composedOf(this.store.getState()))
    this.showNoTurn()
    this.store.setState({
      ...NOTHING_COMPOSED,
      isPending: true,
      live: { question: composed.question, startedAt: Date.now(), events: [], blocks: new Map() },
    })
    await ready
    return this.composed === composed
  }

  /** Sends the question as it was composed. One that is refused returns to the composer, in front of what was typed since. */
  send(submit: () => void): void {
    const { composed } = this
    if (!composed) return
    const typed = composedOf(this.store.getState())
    this.composed = undefined
    this.showNoTurn()
    this.store.setState(composed)
    submit()
    this.store.setState(joinQuestions(composedOf(this.store.getState()), typed))
  }

  putBack(): void {
    this.send(() => {})
  }
}
