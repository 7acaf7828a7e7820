import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'

/** What a pool needs of a worker. A page's `Worker` fits, and so does a fake in a test. */
export interface PoolWorker extends Pick<EventTarget, 'addEventListener' | 'removeEventListener'> {
  postMessage(request: unknown): void
  terminate(): void
}

export type JobOutcome<Reply> =
  | { ok: true; reply: Reply }
  /** `notPosted`: the channel refused the request. `message` is empty when the platform gave none. */
  | { ok: false; reason: 'crashed' | 'notPosted'; message: string }
  | { ok: false; reason: 'timedOut' | 'cancelled' | 'noWorker' | 'destroyed' }

export interface WorkerJob<Reply> {
  requestId: string
  /** The job waits for this worker, which holds state that it needs. Once that worker is gone, any will do. */
  waitsFor?: PoolWorker
  /** Builds the message to post. It gets the chosen worker, so it can leave out data which that worker holds. */
  createRequest: (worker: PoolWorker) => unknown
  /** Called exactly once, and before the job's worker is given another job. */
  finish: (outcome: JobOutcome<Reply>) => void
}

interface SlotListener<Reply> {
  onMessage: (message: Reply) => void
  onCrash: (message: string) => void
  onTimeout: () => void
}

/**
 * One place in a `WorkerPool`: a worker, the one job that it runs, and the timer that watches that job.
 * The slot reports what its worker does; the pool decides what follows.
 */
export class WorkerSlot<Reply, Job extends WorkerJob<Reply>> extends Owner {
  job: Job | undefined
  /** Jobs and crashes are counted over all the workers that the slot has had. */
  jobCount = 0
  crashCount = 0
  /** Crashes since the last message from any of the slot's workers. */
  crashesInARow = 0
  /** Whether the present worker has ever sent a message. One that has not may have failed to load. */
  hasAnswered = false

  private worker: PoolWorker | undefined
  private readonly connection = this.own(new Slot())
  private readonly watchdog = this.own(new Slot())

  constructor(private readonly listener: SlotListener<Reply>) {
    super()
  }

  get hasWorker(): boolean {
    return this.worker !== undefined
  }

  holds(worker: PoolWorker): boolean {
    return this.worker === worker
  }

  attach(worker: PoolWorker): void {
    const { onMessage, onCrash } = this.listener
    const connection = new Owner()
    connection.own(() => {
      this.worker = undefined
      worker.terminate()
    })
    connection.own(listen(worker, 'message', (event: Event & { data: Reply }) => onMessage(event.data)))
    connection.own(listen(worker, 'messageerror', () => onCrash('unreadable reply')))
    connection.own(
      listen(worker, 'error', (event: Event & { message?: string }) => {
        // Otherwise the browser reports the crash a second time, as an uncaught error of the page.
        event.preventDefault()
        onCrash(event.message ?? '')
      }),
    )
    this.connection.set(connection)
    this.worker = worker
    this.hasAnswered = false
  }

  /** Nothing that the worker has sent or still sends is reported after this. */
  terminateWorker(): void {
    this.connection.clear()
  }

  run(job: Job, timeoutMs: number): void {
    this.job = job
    this.jobCount++
    this.watch(timeoutMs)
    try {
      this.worker!.postMessage(job.createRequest(this.worker!))
    } catch (error) {
      this.finishJob({ ok: false, reason: 'notPosted', message: messageOf(error) })
    }
  }

  /** Gives the running job this much time from now on. */
  watch(timeoutMs: number): void {
    const timer = setTimeout(this.listener.onTimeout, timeoutMs)
    this.watchdog.set(() => clearTimeout(timer))
  }

  finishJob(outcome: JobOutcome<Reply>): void {
    const { job } = this
    this.job = undefined
    this.watchdog.clear()
    job?.finish(outcome)
  }
}
