import type { Caller } from '#local-services/http/callerOf.ts'
import { SseOutlet } from '#local-services/http/SseOutlet.ts'
import { every } from '#local-services/http/turns.ts'
import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import type { TurnFrames } from './LiveTurn.ts'

/** The client gives up after 90 s without a sign of life. */
const HEARTBEAT_MS = 15_000
const MAX_UNREAD_BYTES = 2 ** 21

/** One client that follows a turn. When it leaves, the turn goes on. */
export class TurnStream extends SseOutlet<{ turn: AgentStreamEvent }> {
  constructor(
    caller: Caller,
    private readonly frames: TurnFrames,
    /** The number of the last frame that the client has. */
    private cursor: number,
  ) {
    super(caller, MAX_UNREAD_BYTES)
  }

  /** Nothing is sent before this, because the turn may still turn out not to be stored. */
  start(): void {
    this.own(this.frames.onFrame(() => this.send()))
    this.own(
      every(HEARTBEAT_MS, () => {
        this.putHeartbeat()
        this.flush()
      }),
    )
    this.send()
  }

  private send(): void {
    let isOver = false
    for (const event of this.frames.readAfter(this.cursor)) {
      this.put('turn', event)
      this.cursor = event.sequence
      isOver = event.type === 'completed' || event.type === 'failed'
    }
    this.flush()
    if (isOver) this.dispose()
  }
}
