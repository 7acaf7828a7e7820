import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'

const MAX_HEAP_MIB = 1024

interface ThreadEntry {
  /** The entry's file name without its ending. `vite.config.ts` lists it for the build. */
  name: string
  /** The address of a module in the entry's folder. */
  beside: string
  /** The time allowed for one run, including the time to load the thread. */
  deadlineMs: number
}

/** A thread for work that cannot take turns, one run at a time. It starts when first needed, and anew after a failure. */
export class WorkThread<Request, Reply> {
  private readonly queue = new SerialQueue()
  private readonly ended = new AbortController()
  private worker: Worker | undefined

  constructor(private readonly entry: ThreadEntry) {}

  /** Never fails: a lost thread is an error of the run that lost it. */
  run(request: Request): Promise<Reply | { error: string; wasTooSlow: boolean }> {
    return this.queue.run(async () => {
      const deadline = new AbortController()
      const timer = setTimeout(() => deadline.abort(), this.entry.deadlineMs)
      try {
        this.ended.signal.throwIfAborted()
        const worker = (this.worker ??= startWorker(this.entry))
        // oxlint-disable-next-line unicorn/require-post-message-target-origin -- A thread has no origin.
        worker.postMessage(request)
        const [reply] = await once(worker, 'message', { signal: deadline.signal })
        return reply as Reply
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
function startWorker({ name, beside }: ThreadEntry): Worker {
  const here = import.meta.url
  const isBuilt = here.endsWith('.js')
  const worker = new Worker(new URL(isBuilt ? `${name}.js` : '../../tools/sourceWorker.js', here), {
    workerData: { entry: fileURLToPath(new URL(`${name}.ts`, beside)) },
    execArgv: [],
    resourceLimits: { maxOldGenerationSizeMb: MAX_HEAP_MIB },
  })
  // A run hears the error too and reports it. Without a listener, one between two runs would end the process.
  return worker.on('error', () => {})
}
