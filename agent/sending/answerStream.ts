import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'

/** Pieces that came too early wait for the missing ones. More than these can only come from a broken stream. */
const MAX_EARLY_PIECES = 64

/** The text of a growing answer. */
export interface AnswerStreamState {
  readonly text: string
  /** The number of the piece that is expected next. */
  readonly nextSeq: number
  readonly pending: ReadonlyMap<number, { text: string; reset?: true }>
}

export const EMPTY_ANSWER: AnswerStreamState = { text: '', nextSeq: 1, pending: new Map() }

/** Adds a piece of text in its order. An event that changes nothing returns the same state. */
export function appendAnswerDelta(state: AnswerStreamState, event: AgentStreamEvent): AnswerStreamState {
  if (event.type !== 'answer_delta') return state
  const { deltaSeq, text: piece, reset } = event
  if (deltaSeq < state.nextSeq || state.pending.has(deltaSeq)) return state
  const pending = new Map(state.pending)
  if (pending.size >= MAX_EARLY_PIECES) {
    const latest = Math.max(...pending.keys())
    if (deltaSeq >= latest) return state
    pending.delete(latest)
  }
  pending.set(deltaSeq, { text: piece, reset })

  let { text, nextSeq } = state
  for (let next = pending.get(nextSeq); next; next = pending.get(++nextSeq)) {
    text = next.reset ? next.text : text + next.text
    pending.delete(nextSeq)
  }
  return { text, nextSeq, pending }
}

/** Collects the pieces, and publishes the text at most once a frame. */
export class AnswerStream {
  private state = EMPTY_ANSWER
  private frame: number | undefined

  constructor(private readonly publish: (text: string) => void) {}

  get text(): string {
    return this.state.text
  }

  push(event: AgentStreamEvent): void {
    const next = appendAnswerDelta(this.state, event)
    if (next === this.state) return
    this.state = next
    this.frame ??= requestAnimationFrame(() => {
      this.frame = undefined
      this.publish(this.state.text)
    })
  }

  reset(): void {
    if (this.frame !== undefined) cancelAnimationFrame(this.frame)
    this.frame = undefined
    this.state = EMPTY_ANSWER
    this.publish('')
  }
}
