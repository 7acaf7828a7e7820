import { messageOf } from '#packages/core/logging/messageOf.ts'
import { defaultWorkerCount } from './pool/ScriptWorkerPool.ts'

const DEFAULT_SLICE_MS = 12

type BatchOutcome<Value> = { ok: true; value: Value } | { ok: false; message: string }

export interface BacktestBatch<Item, Value> {
  items: readonly Item[]
  run: (item: Item, signal: AbortSignal) => Promise<Value>
  /** Once it is aborted no run starts, and the results of the runs in flight are dropped. */
  signal: AbortSignal
  /** Called in the order in which the runs end. */
  onResult: (outcome: BatchOutcome<Value>, item: Item, index: number) => void
  /** After a value that meets it no run starts, but the runs in flight are still reported. */
  stopWhen?: (value: Value) => boolean
  /** How many runs are awaited at once. */
  concurrency?: number
  /** How long the batch goes on before it lets the page paint. */
  sliceMs?: number
  now?: () => number
}

/** One worker of the script pool stays free for the charts, unless it is the only one. */
export function backtestConcurrency(): number {
  return Math.max(1, defaultWorkerCount() - 1)
}

/** Runs many backtests, a few at a time. A run that throws is reported as a failure, and the others go on. */
export async function runBacktestBatch<Item, Value>({
  items,
  run,
  signal,
  onResult,
  stopWhen,
  concurrency = backtestConcurrency(),
  sliceMs = DEFAULT_SLICE_MS,
  now = () => performance.now(),
}: BacktestBatch<Item, Value>): Promise<void> {
  let cursor = 0
  let isStopped = false
  let sliceStartMs = now()

  async function attempt(item: Item): Promise<BatchOutcome<Value>> {
    try {
      return { ok: true, value: await run(item, signal) }
    } catch (error) {
      return { ok: false, message: messageOf(error) }
    }
  }

  async function work(): Promise<void> {
    while (!isStopped && !signal.aborted && cursor < items.length) {
      const index = cursor++
      const item = items[index]!
      const outcome = await attempt(item)
      if (signal.aborted) return
      if (outcome.ok && stopWhen?.(outcome.value)) isStopped = true
      onResult(outcome, item, index)
      if (now() - sliceStartMs < sliceMs) continue
      await yieldToEventLoop()
      sliceStartMs = now()
    }
  }

  const laneCount = Math.min(Math.max(1, Math.floor(concurrency)), items.length)
  await Promise.all(Array.from({ length: laneCount }, work))
}

/** A message, because a hidden tab gives a timer only one turn a second. */
function yieldToEventLoop(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(undefined)
  })
}
