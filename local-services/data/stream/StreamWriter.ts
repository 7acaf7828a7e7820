import type { Faults } from '#local-services/data/faults/Faults.ts'
import { Turns } from '#local-services/http/turns.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { StreamConnection } from './StreamConnection.ts'

type Job = 'catchUp' | (() => void)

const log = createLogger('MarketStreams')

/**
 * Writes to one connection in the order in which it is asked to. A catch-up of many series takes turns with other
 * work and is flushed after each turn, so its first events arrive at once; a short one is done before the call returns.
 */
export class StreamWriter {
  private readonly jobs: Job[] = []
  private isRunning = false

  constructor(
    readonly connection: StreamConnection,
    private readonly faults: Faults,
    private readonly now: () => number,
  ) {}

  write(put: () => void): void {
    this.add(put)
  }

  /** A catch-up reads the clock when it starts, so one that still waits covers every later tick too. */
  catchUp(): void {
    if (!this.jobs.includes('catchUp')) this.add('catchUp')
  }

  /** A heartbeat belongs nowhere in particular, so it waits for nothing. */
  beat(): void {
    this.connection.outlet.putHeartbeat()
    this.flush()
  }

  private add(job: Job): void {
    this.jobs.push(job)
    if (!this.isRunning) void this.run()
  }

  /** A stream that fails is ended: its client then resumes from its cursors, and misses nothing. */
  private async run(): Promise<void> {
    const { connection } = this
    const turns = new Turns(connection.client.account)
    this.isRunning = true
    try {
      for (const _ of this.steps()) {
        if (!turns.isOver) continue
        this.flush()
        await turns.next(connection.isSubscriptionNew ? 'ordinary' : 'urgent')
        if (connection.outlet.isDisposed) return
      }
    } catch (error) {
      log.error('A stream failed', error)
      connection.outlet.dispose()
    } finally {
      this.isRunning = false
    }
  }

  private *steps(): Iterable<void> {
    for (let job = this.jobs.shift(); job; job = this.jobs.shift()) {
      if (job === 'catchUp') yield* this.connection.catchUp(this.now())
      else job()
      this.flush()
    }
  }

  private flush(): void {
    if (this.faults.all('silence').length === 0) this.connection.outlet.flush()
  }
}
