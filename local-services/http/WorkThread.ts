import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { FairQueue } from './FairQueue.ts'

const MAX_HEAP_MIB = 1024
/** On a busy machine a thread needs long to load. That is no fault of its first run. */
const LOADING_MS = 60_000

interface ThreadEntry {
  /** The entry's file name without its ending. `vite.config.ts` lists it for the build. */
  name: string
  /** The address of a module in the entry's folder. */
  beside: string
  /** The time allowed for one run. The first one of a thread has more, to load it. */
  deadlineMs: number
  /** The same while another account waits. */
  sharedDeadlineMs?: number
  /** Two unless given. An account never has more than one at work, so that another account finds one free. */
  threads?: number
  /** For a thread that takes much memory: it ends after so long without a run. */
  idleMs?: number
  /** 1024 unless given. A thread keeps most of what it has once taken, and one that needs more ends. */
  maxHeapMib?: number
}

type Outcome<Reply> = Reply | { error: string; wasTooSlow: boolean }

interface Run<Request, Reply> {
  account: string
  request: Request
  handedOver: ArrayBuffer[]
  resolve: (outcome: Outcome<Reply>) => void
}

/**
 * A few threads for work that cannot be split into turns. Each does one run at a time, of the accounts in turn. It starts
 * when first needed, and anew after a failure.
 */
export class WorkThread<Request, Reply> {
  private readonly waiting = new FairQueue<Run<Request, Reply>>()
  private readonly atWork = new Map<Thread<Request, Reply>, string>()
  private readonly threads: readonly Thread<Request, Reply>[]

  constructor(private readonly entry: ThreadEntry) {
    this.threads = Array.from({ length: entry.threads ?? 2 }, () => new Thread(entry))
  }

  /**
   * Never fails: a lost thread is an error of the run that lost it. What is handed over is not copied, and is gone for
   * the caller.
   */
  run(account: string, request: Request, handedOver: ArrayBuffer[] = []): Promise<Outcome<Reply>> {
    return new Promise((resolve) => {
      this.waiting.push(account, { account, request, handedOver, resolve })
      this.goOn()
    })
  }

  dispose(): void {
    for (const thread of this.threads) thread.dispose()
  }

  private goOn(): void {
    const accounts = new Set(this.atWork.values())
    const isReady = (account: string) => !accounts.has(account)
    for (const thread of this.threads) {
      const run = this.atWork.has(thread) ? undefined : this.waiting.shift(isReady)
      if (!run) continue
      accounts.add(run.account)
      this.atWork.set(thread, run.account)
      void thread.run(run).then((outcome) => {
        this.atWork.delete(thread)
        run.resolve(outcome)
        this.goOn()
      })
    }
    const { sharedDeadlineMs } = this.entry
    if (sharedDeadlineMs === undefined || !this.waiting.has(isReady)) return
    for (const thread of this.atWork.keys()) thread.endAfter(sharedDeadlineMs)
  }
}

class Thread<Request, Reply> {
  private readonly ended = new AbortController()
  private readonly idle = new Timer()
  private readonly deadline = new Timer()
  private worker: Worker | undefined
  private startedMs = 0
  private endRun = () => {}

  constructor(private readonly entry: ThreadEntry) {}

  async run({ request, handedOver }: Run<Request, Reply>): Promise<Outcome<Reply>> {
    const tooSlow = new AbortController()
    this.idle.clear()
    this.endRun = () => tooSlow.abort()
    // Loading is no part of the run.
    this.startedMs = performance.now() + (this.worker ? 0 : LOADING_MS)
    this.endAfter(this.entry.deadlineMs)
    try {
      this.ended.signal.throwIfAborted()
      const worker = (this.worker ??= startWorker(this.entry))
      worker.postMessage(request, handedOver)
      const [reply] = await once(worker, 'message', { signal: tooSlow.signal })
      return reply as Reply
    } catch (error) {
      this.endWorker()
      return { error: messageOf(error), wasTooSlow: tooSlow.signal.aborted }
    } finally {
      this.deadline.clear()
      if (this.entry.idleMs !== undefined) this.idle.start(this.entry.idleMs, () => this.endWorker())
    }
  }

  /** The time counts from the start of the run. */
  endAfter(durationMs: number): void {
    this.deadline.start(Math.max(0, this.startedMs + durationMs - performance.now()), this.endRun)
  }

  dispose(): void {
    this.ended.abort()
    this.idle.clear()
    // This fails the run that is waiting for its reply.
    this.worker?.emit('error', new Error('The service has stopped.'))
    this.endWorker()
  }

  private endWorker(): void {
    void this.worker?.terminate()
    this.worker = undefined
  }
}

/** In a build the worker is a file beside the services. From the sources, as in tests, a loader has to compile it. */
function startWorker({ name, beside, maxHeapMib = MAX_HEAP_MIB }: ThreadEntry): Worker {
  const here = import.meta.url
  const isBuilt = here.endsWith('.js')
  const worker = new Worker(new URL(isBuilt ? `${name}.js` : '../../tools/sourceWorker.js', here), {
    workerData: { entry: fileURLToPath(new URL(`${name}.ts`, beside)) },
    execArgv: [],
    resourceLimits: { maxOldGenerationSizeMb: maxHeapMib },
  })
  // A run hears the error too and reports it. Without a listener, one between two runs would end the process.
  return worker.on('error', () => {})
}
