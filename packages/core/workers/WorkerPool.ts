import { Owner } from '#packages/core/lifetime/Owner.ts'
import { WorkerSlot, type JobOutcome, type PoolWorker, type WorkerJob } from './WorkerSlot.ts'

/** For `loadTimeoutMs`. It has room for a slow line and a busy machine. */
export const LOAD_TIMEOUT_MS = 120_000

interface CrashCounts {
  /** Crashes in the slot whose worker has just crashed, this one included. */
  inSlot: number
  /** How many of the crashes in the slot came after its last message. */
  inARow: number
  /** Crashes of workers that never sent a message, since the last message from any worker of the pool. */
  loadFailures: number
}

export interface WorkerPoolOptions<Reply> {
  createWorker: () => PoolWorker
  workerCount: number
  /** Returns the request that a message completes, or undefined for a message that completes none. */
  requestIdOf: (message: Reply) => string | undefined
  /** Counted from the moment of posting. A worker that stays silent for this long is terminated. */
  answerTimeoutMs: number
  /**
   * For workers that send a message once they have loaded: how long that may take. It does not count towards the answer,
   * since a slow line or a busy machine says nothing about the job.
   */
  loadTimeoutMs?: number
  /** For work that always ends by itself: silence then means that the worker was killed, which raises no event. */
  timeoutCountsAsCrash?: boolean
  /** Whether `cancel` terminates the worker of a running job. Otherwise such a job runs on and finishes as usual. */
  cancelStopsWorker?: boolean
  /** Gives a job to the idle slot that has had the fewest. Otherwise the first idle one gets it, whose caches are warm. */
  spreadsLoad?: boolean
  /** Whether a crashed worker gets a successor; by default it does. A slot without one is retired. */
  mayReplace?: (crashes: CrashCounts) => boolean
  /** Whether a reply shows that its worker must not be used again. Replacing it counts as no crash. */
  spoilsWorker?: (reply: Reply) => boolean
  /** Receives the messages that complete no running job, such as a refined result that follows a first one. */
  onOtherMessage?: (message: Reply) => void
  onCrash: (message: string) => void
  onCreateFailure: (error: unknown, moment: 'start' | 'replacement') => void
}

/**
 * Runs jobs in a fixed number of workers, one job in each at a time, in the order of submission. It replaces workers
 * that crash, time out or are stopped, and finishes every job exactly once, whatever happens to them.
 *
 * The pool knows nothing of the work. Its user defines the messages, writes the log lines and decides what each
 * failed outcome means. Once no worker is left, every job finishes with `noWorker`.
 */
export class WorkerPool<Reply, Job extends WorkerJob<Reply> = WorkerJob<Reply>> extends Owner {
  private readonly slots: WorkerSlot<Reply, Job>[] = []
  private queue: Job[] = []
  private loadFailures = 0

  constructor(private readonly options: WorkerPoolOptions<Reply>) {
    super()
    this.own(() => this.finishAllJobs())
    while (this.slots.length < options.workerCount) {
      if (!this.startWorker(this.addSlot(), 'start')) break
    }
  }

  get isAvailable(): boolean {
    return this.slots.some((slot) => slot.hasWorker)
  }

  /** Gives the retired slots another chance. One more crash retires a slot again, unless it has replied in between. */
  reviveSlots(): void {
    for (const slot of this.slots) if (!slot.hasWorker && !this.isDisposed) this.startWorker(slot, 'replacement')
  }

  submit(job: Job): void {
    this.queue.push(job)
    this.dispatch()
  }

  /** Finishes the matching jobs as `cancelled` (see `cancelStopsWorker`). Returns whether there was any. */
  cancel(matches: (job: Job) => boolean): boolean {
    const running = this.options.cancelStopsWorker ? this.slots.filter(({ job }) => job && matches(job)) : []
    const waiting = this.takeWaitingJobs(matches)
    for (const slot of running) this.replaceWorker(slot, { ok: false, reason: 'cancelled' })
    for (const job of waiting) job.finish({ ok: false, reason: 'cancelled' })
    this.dispatch()
    return running.length + waiting.length > 0
  }

  private addSlot(): WorkerSlot<Reply, Job> {
    const slot: WorkerSlot<Reply, Job> = new WorkerSlot({
      onMessage: (message) => this.handleMessage(slot, message),
      onCrash: (message) => this.handleCrash(slot, message, { ok: false, reason: 'crashed', message }),
      onTimeout: () => this.handleTimeout(slot),
    })
    this.slots.push(this.own(slot))
    return slot
  }

  private startWorker(slot: WorkerSlot<Reply, Job>, moment: 'start' | 'replacement'): boolean {
    try {
      slot.attach(this.options.createWorker())
    } catch (error) {
      this.options.onCreateFailure(error, moment)
    }
    return slot.hasWorker
  }

  private replaceWorker(slot: WorkerSlot<Reply, Job>, outcome: JobOutcome<Reply>, hasSuccessor = true): void {
    slot.terminateWorker()
    // The successor comes first: `finish` may submit a job, which must not find the pool without workers.
    if (hasSuccessor && !this.isDisposed) this.startWorker(slot, 'replacement')
    slot.finishJob(outcome)
  }

  private handleMessage(slot: WorkerSlot<Reply, Job>, reply: Reply): void {
    const { requestIdOf, spoilsWorker, onOtherMessage, answerTimeoutMs } = this.options
    const hasJustLoaded = this.isLoading(slot)
    slot.hasAnswered = true
    slot.crashesInARow = 0
    this.loadFailures = 0
    if (!slot.job || requestIdOf(reply) !== slot.job.requestId) {
      if (slot.job && hasJustLoaded) slot.watch(answerTimeoutMs)
      return onOtherMessage?.(reply)
    }

    if (spoilsWorker?.(reply)) this.replaceWorker(slot, { ok: true, reply })
    else slot.finishJob({ ok: true, reply })
    this.dispatch()
  }

  private handleTimeout(slot: WorkerSlot<Reply, Job>): void {
    if (this.isLoading(slot)) {
      const message = 'not loaded in time'
      return this.handleCrash(slot, message, { ok: false, reason: 'crashed', message })
    }
    const outcome = { ok: false, reason: 'timedOut' } as const
    if (this.options.timeoutCountsAsCrash) return this.handleCrash(slot, 'no answer', outcome)
    this.replaceWorker(slot, outcome)
    this.dispatch()
  }

  private handleCrash(slot: WorkerSlot<Reply, Job>, message: string, outcome: JobOutcome<Reply>): void {
    const { onCrash, mayReplace = () => true } = this.options
    onCrash(message)
    slot.crashCount++
    slot.crashesInARow++
    if (!slot.hasAnswered) this.loadFailures++
    const crashes = { inSlot: slot.crashCount, inARow: slot.crashesInARow, loadFailures: this.loadFailures }
    this.replaceWorker(slot, outcome, mayReplace(crashes))
    this.dispatch()
  }

  private isLoading({ hasAnswered }: WorkerSlot<Reply, Job>): boolean {
    return this.options.loadTimeoutMs !== undefined && !hasAnswered
  }

  private dispatch(): void {
    if (!this.isAvailable) {
      for (const job of this.takeWaitingJobs()) job.finish({ ok: false, reason: 'noWorker' })
      return
    }
    const { spreadsLoad, answerTimeoutMs, loadTimeoutMs = answerTimeoutMs } = this.options
    const slots = spreadsLoad ? this.slots.toSorted((a, b) => a.jobCount - b.jobCount) : this.slots
    for (const slot of slots) {
      // A job that cannot be posted leaves its slot idle, and no reply will come to wake the rest of the queue.
      while (slot.hasWorker && !slot.job) {
        const position = this.queue.findIndex((job) => this.mayRun(slot, job))
        if (position < 0) break
        slot.run(this.queue.splice(position, 1)[0]!, this.isLoading(slot) ? loadTimeoutMs : answerTimeoutMs)
      }
    }
  }

  private mayRun(slot: WorkerSlot<Reply, Job>, { waitsFor }: Job): boolean {
    return !waitsFor || slot.holds(waitsFor) || !this.slots.some((other) => other.holds(waitsFor))
  }

  private takeWaitingJobs(matches: (job: Job) => boolean = () => true): Job[] {
    const taken = this.queue.filter(matches)
    this.queue = this.queue.filter((job) => !matches(job))
    return taken
  }

  private finishAllJobs(): void {
    const outcome = { ok: false, reason: 'destroyed' } as const
    const waiting = this.takeWaitingJobs()
    for (const slot of this.slots) slot.terminateWorker()
    for (const slot of this.slots) slot.finishJob(outcome)
    for (const job of waiting) job.finish(outcome)
  }
}
