// Streams whose frames a test writes itself, on a fake clock.
import { onTestFinished, vi } from 'vitest'
import { marketStreamShardForInstrument, type ReceivedEnvelope } from '#packages/core/wire/stream.ts'
import type { KeyValueStore } from './streamClient.ts'

const utf8 = new TextEncoder()

/** Delays get their nominal length, and the warnings that these tests provoke stay off the console. */
export function useSteadyClock(): void {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const spies = [vi.spyOn(Math, 'random').mockReturnValue(0.5), vi.spyOn(console, 'warn').mockReturnValue()]
  onTestFinished(() => {
    for (const spy of spies) spy.mockRestore()
    vi.useRealTimers()
  })
}

export function sseText(event: string, data: unknown): string {
  return `event: ${event}\ndata: ${JSON.stringify(data)}\n\n`
}

export class PreparedStream {
  isOpen = true
  private controller!: ReadableStreamDefaultController<Uint8Array>
  readonly body = new ReadableStream<Uint8Array>({
    start: (controller) => void (this.controller = controller),
    cancel: () => void (this.isOpen = false),
  })

  write(chunk: string | Uint8Array): void {
    if (this.isOpen) this.controller.enqueue(typeof chunk === 'string' ? utf8.encode(chunk) : chunk)
  }

  /** Resolves when the client has read the frame. It needs the fake clock. */
  async send(event: string, data: unknown): Promise<void> {
    this.write(sseText(event, data))
    await vi.advanceTimersByTimeAsync(0)
  }

  async end(): Promise<void> {
    this.isOpen = false
    this.controller.close()
    await vi.advanceTimersByTimeAsync(0)
  }

  /** Lets time pass with a heartbeat every ten seconds. */
  async idle(durationMs: number): Promise<void> {
    for (let leftMs = durationMs; leftMs > 0; leftMs -= 10_000) {
      this.write(': beat\n\n')
      await vi.advanceTimersByTimeAsync(Math.min(leftMs, 10_000))
    }
  }
}

export function envelopeOf(type: string, data: Record<string, unknown>, more: Partial<ReceivedEnvelope> = {}) {
  const { sequence = 1 } = more
  const shard = marketStreamShardForInstrument(String(data['instrumentId']))
  const envelope = {
    version: 3,
    streamId: 's',
    sequence,
    serverTime: Date.now(),
    shard,
    cursor: `c${sequence}`,
  } as const
  return { ...envelope, type, data, ...more }
}

export function memoryStore(entries: Record<string, string> = {}): KeyValueStore & { entries: Record<string, string> } {
  return {
    entries,
    get: (key) => entries[key] ?? null,
    set: (key, value) => (entries[key] = value),
    remove: (key) => delete entries[key],
  }
}
