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
  /** For a thread that takes much memory: it ends after so long without a run. */
  idleMs?: number
  /** 1024 unless given. A thread keeps most of what it has once taken, and one that needs more ends. */
  maxHeapMib?: number
}

type Outcome<Reply> = Reply | { error: string; wasTooSlow: boolean }

/**
 * A thread for work that cannot be split into turns. It does one run at a time, of each account in turn. It starts when
 * first needed, and anew after a failure.
 */
export class WorkThread<Request, Reply> {
  private readonly waiting = new FairQueue<() => Promise<void>>()
  private isBusy = false
  private readonly ended = new AbortController()
  private worker: Worker | undefined
  private readonly idle = new Timer()

  constructor(private readonly entry: ThreadEntry) {}

  /**
   * Never fails: a lost thread is an error of the run that lost it. What is handed over is not copied, and is gone for
   * the caller.
   */
  run(account: string, request: Request, handedOver: ArrayBuffer[] = []): Promise<Outcome<Reply>> {
    return new Promise((resolve) => {
      this.waiting.push(account, async () => resolve(await this.runNow(request, handedOver)))
      if (!this.isBusy) void this.work()
    })
  }

  dispose(): void {
    this.ended.abort()
    this.idle.clear()
    // This fails the run that is waiting for its reply.
    this.worker?.emit('error', new Error('The service has stopped.'))
    this.endWorker()
  }

  private async work(): Promise<void> {
    this.isBusy = true
    this.idle.clear()
    for (let run = this.waiting.shift(); run; run = this.waiting.shift()) await run()
    this.isBusy = false
    if (this.entry.idleMs !== undefined) this.idle.start(this.entry.idleMs, () => this.endWorker())
  }

  private async runNow(request: Request, handedOver: ArrayBuffer[]): Promise<Outcome<Reply>> {
    const deadline = new AbortController()
    const timer = setTimeout(() => deadline.abort(), this.entry.deadlineMs + (this.worker ? 0 : LOADING_MS))
    try {
      this.ended.signal.throwIfAborted()
      const worker = (this.worker ??= startWorker(this.entry))
      worker.postMessage(request, handedOver)
      const [reply] = await once(worker, 'message', { signal: deadline.signal })
      return reply as Reply
    } catch (error) {
      this.endWorker()
      return { error: messageOf(error), wasTooSlow: deadline.signal.aborted }
    } finally {
      clearTimeout(timer)
    }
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
