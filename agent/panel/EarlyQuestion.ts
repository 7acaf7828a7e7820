import type { StoreApi } from 'zustand/vanilla'
import { composedOf, joinQuestions, NOTHING_COMPOSED, type ComposedQuestion } from '#agent/sending/composedQuestion.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { PanelState } from './PanelState.ts'

/**
 * A question that was sent while the panel was still connecting or opening its conversation, or the chart's bars or the
 * code that describes them were still loading. It has left the composer, so that whatever is typed or attached meanwhile
 * belongs to the next one, and stands where its answer will be. So does the question of a button.
 */
export class EarlyQuestion extends Owner {
  private composed: ComposedQuestion | undefined
  /** One for each press, so that a dropped question isn't sent when its charts are ready. */
  private pressed: symbol | undefined

  constructor(
    private readonly store: StoreApi<PanelState>,
    private readonly showNoTurn: () => void,
  ) {
    super()
    this.own(listen(window, 'pagehide', () => void this.putBack()))
  }

  get isWaiting(): boolean {
    return this.composed !== undefined || this.pressed !== undefined
  }

  /** Takes the question out of the composer. Resolves with false when it was put back before the charts were ready. */
  async wait(ready: Promise<void>): Promise<boolean> {
    const composed = (this.composed = composedOf(this.store.getState()))
    this.show(composed.question)
    this.store.setState(NOTHING_COMPOSED)
    await ready
    return this.composed === composed
  }

  /** Leaves the composer as it is. Resolves with false when the question was dropped before the charts were ready. */
  async waitForButton(question: string, ready: Promise<void>): Promise<boolean> {
    const pressed = (this.pressed = Symbol('pressed'))
    this.show(question)
    await ready
    if (this.pressed !== pressed) return false
    this.drop()
    return true
  }

  private show(question: string): void {
    this.showNoTurn()
    const live = { question, startedAt: Date.now(), events: [], blocks: new Map() }
    this.store.setState({ isPending: true, live })
  }

  private drop(): void {
    this.pressed = undefined
    this.showNoTurn()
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

  /** Returns whether a question is in the composer again. That of a button can be pressed anew. */
  putBack(): boolean {
    const isComposed = this.composed !== undefined
    if (this.pressed) this.drop()
    this.send(() => {})
    return isComposed
  }
}
