import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { TurnTicket } from './TurnStore.ts'

const log = createLogger('Agent')

/** An event before it gets its number. */
export type TurnEvent = AgentStreamEvent extends infer Event
  ? Event extends AgentStreamEvent
    ? Omit<Event, 'sequence' | 'turnId'>
    : never
  : never

/** Where a stream reads a turn's frames. */
export interface TurnFrames {
  /** The frames that follow number `after`. */
  readAfter(after: number): readonly AgentStreamEvent[]
  onFrame(listener: () => void): Release
}

/** A turn in memory: every frame from the first, and who is waiting for the next. */
export class LiveTurn implements TurnFrames {
  private readonly frames: AgentStreamEvent[] = []
  private readonly listeners = new Listeners<[]>('turn frame', log)
  private readonly ending = new AbortController()

  constructor(readonly ticket: TurnTicket) {}

  /** Aborts when the turn ends, by itself or by a stop. Whoever is still at work on it then gives up. */
  get signal(): AbortSignal {
    return this.ending.signal
  }

  get frameCount(): number {
    return this.frames.length
  }

  emit(event: TurnEvent): void {
    const { id: turnId } = this.ticket
    this.frames.push({ sequence: this.frames.length + 1, turnId, ...event } as AgentStreamEvent)
    this.listeners.emit()
  }

  end(lastEvent?: TurnEvent): void {
    this.ending.abort()
    if (lastEvent) this.emit(lastEvent)
    this.listeners.clear()
  }

  readAfter(after: number): readonly AgentStreamEvent[] {
    return this.frames.slice(after)
  }

  onFrame(listener: () => void): Release {
    return this.listeners.add(listener)
  }
}

/** The frames of a turn that has left the memory: its last one, which alone tells all. */
export function framesOfStored(event: TurnEvent, turnId: string): TurnFrames {
  return {
    readAfter: (after) => [{ sequence: after + 1, turnId, ...event } as AgentStreamEvent],
    onFrame: () => () => {},
  }
}
