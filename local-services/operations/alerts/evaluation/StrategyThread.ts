import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { RUN_TIME_BUDGET_MS } from '#pine/limits.ts'
import type { FillsReply, FillsRequest } from './findFills.ts'

/** The engine ends a run at its own budget. This is for one that it cannot end, and leaves time to load the thread. */
const DEADLINE_MS = 3 * RUN_TIME_BUDGET_MS
const MAX_HEAP_MIB = 1024

/** The thread in which strategies run, one at a time. It starts when first needed, and anew after a failure. */
export class StrategyThread {
  private readonly queue = new SerialQueue()
  private readonly ended = new AbortController()
  private worker: Worker | undefined

  /** Never fails: a lost thread is an error of the run that lost it. */
  run(request: FillsRequest): Promise<FillsReply> {
    return this.queue.run(async () => {
      const deadline = new AbortController()
      const timer = setTimeout(() => deadline.abort(), DEADLINE_MS)
      try {
        this.ended.signal.throwIfAborted()
        const worker = (this.worker ??= startWorker())
        // oxlint-disable-next-line unicorn/require-post-message-target-origin -- A thread has no origin.
        worker.postMessage(request)
        const [reply] = await once(worker, 'message', { signal: deadline.signal })
        return reply as FillsReply
      } catch (error) {
        this.endWorker()
        return { error: messageOf(error), wasTooSlow: deadline.signal.aborted }
      } finally {
        clearTimeout(timer)
      }
    })
  }

  dispose(): void {
    this.ended.abort()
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
function startWorker(): Worker {
  const here = import.meta.url
  const isBuilt = here.endsWith('.js')
  const worker = new Worker(new URL(isBuilt ? 'fills.thread.js' : '../../../../tools/sourceWorker.js', here), {
    workerData: { entry: fileURLToPath(new URL('fills.thread.ts', here)) },
    execArgv: [],
    resourceLimits: { maxOldGenerationSizeMb: MAX_HEAP_MIB },
  })
  // A run hears the error too and reports it. Without a listener, one between two runs would end the process.
  return worker.on('error', () => {})
}
