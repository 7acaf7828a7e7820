import type { StoreApi } from 'zustand/vanilla'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { PanelState } from './PanelState.ts'

type Composed = Pick<PanelState, 'question' | 'additions'>

/**
 * A question that was sent while the chart's bars, or the code that describes them, were still loading. It has left the
 * composer, so that whatever is typed meanwhile belongs to the next one, and stands where its answer will be.
 */
export class EarlyQuestion extends Owner {
  private composed: Composed | undefined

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
    const { question, additions } = this.store.getState()
    const composed = (this.composed = { question, additions })
    this.showNoTurn()
    this.store.setState({
      question: '',
      additions: { ...additions, attachments: [] },
      isPending: true,
      live: { question, startedAt: Date.now(), events: [], blocks: new Map() },
    })
    await ready
    return this.composed === composed
  }

  /** Sends the question as it was composed. One that is refused returns to the composer, in front of what was typed since. */
  send(submit: () => void): void {
    const { question: typed, additions } = this.store.getState()
    const { composed } = this
    if (!composed) return
    this.composed = undefined
    this.showNoTurn()
    this.store.setState(composed)
    submit()
    if (!typed.trim()) return
    const refused = this.store.getState()
    if (!refused.question.trim()) return this.store.setState({ question: typed, additions })
    const mentions = [...new Set([...refused.additions.mentions, ...additions.mentions])]
    this.store.setState({
      question: `${refused.question}\n${typed}`,
      additions: { ...refused.additions, mentions },
    })
  }

  putBack(): void {
    this.send(() => {})
  }
}
