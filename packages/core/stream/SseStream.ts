import { Timer } from '#packages/core/lifetime/Timer.ts'
import { consumeSseBlocks, type SseFrame } from '#packages/core/wire/consumeSseBlocks.ts'

/** Both services send a comment line well within this time. */
export const HEARTBEAT_TIMEOUT_MS = 30_000
/** Characters. A frame that grows beyond this will never end, and would fill the memory. */
export const MAX_FRAME_LENGTH = 16 * 2 ** 20

const BLANK_LINE = /\n\r?\n/

export interface StreamResponse {
  body: ReadableStream<Uint8Array> | null
}

interface SseStreamHandlers {
  /** Must reject when the service refuses the stream, and must honour the signal. */
  open(signal: AbortSignal): Promise<StreamResponse>
  onOpen(): void
  onFrame(frame: SseFrame): void
  onEnd(reason: 'server_closed' | 'heartbeat_timeout'): void
  onFailure(failure: unknown): void
}

/**
 * One attempt at a stream of server-sent events: it opens the stream, cuts it into frames and gives it up when it
 * falls silent. It reports its end once, and calls no handler after `close`. So a client that closes its old stream
 * need not ask whether a late frame or failure still concerns it.
 */
export class SseStream {
  private readonly controller = new AbortController()
  private readonly watchdog = new Timer()
  private reader: ReadableStreamDefaultReader<Uint8Array> | undefined
  private isClosed = false

  /** The `name` stands in the messages of failures. */
  constructor(
    private readonly name: string,
    private readonly handlers: SseStreamHandlers,
  ) {}

  /** Fires when the stream is closed, for requests that mean nothing without it. */
  get signal(): AbortSignal {
    return this.controller.signal
  }

  start(): void {
    // The watchdog also covers the opening: a request that is accepted but never answered must not hang for ever.
    this.armWatchdog()
    this.read().then(
      () => this.end('server_closed', () => this.handlers.onEnd('server_closed')),
      (failure: unknown) => this.end('stream_error', () => this.handlers.onFailure(failure)),
    )
  }

  close(reason: string): void {
    this.isClosed = true
    this.watchdog.clear()
    this.controller.abort(reason)
    this.reader?.cancel().catch(ignoreEndedStream)
  }

  private async read(): Promise<void> {
    const { body } = await this.handlers.open(this.signal)
    if (this.isClosed) return body?.cancel().catch(ignoreEndedStream)
    if (!body) throw new Error(`${this.name} stream has no readable body`)
    this.reader = body.getReader()
    this.handlers.onOpen()

    const decoder = new FrameDecoder()
    while (!this.isClosed) {
      this.armWatchdog()
      const { done, value } = await this.reader.read()
      if (done) return
      for (const frame of decoder.push(value)) if (!this.isClosed) this.handlers.onFrame(frame)
    }
  }

  private armWatchdog(): void {
    const reason = 'heartbeat_timeout'
    this.watchdog.start(HEARTBEAT_TIMEOUT_MS, () => this.end(reason, () => this.handlers.onEnd(reason)))
  }

  private end(reason: string, report: () => void): void {
    if (this.isClosed) return
    this.close(reason)
    report()
  }
}

/** Turns chunks of bytes into frames. It keeps the unfinished frame, and the unfinished character, for the next chunk. */
class FrameDecoder {
  private readonly utf8 = new TextDecoder()
  private pending = ''
  /** The last two characters received, in which a blank line may have begun. */
  private tail = ''

  push(bytes: Uint8Array): SseFrame[] {
    const text = this.utf8.decode(bytes, { stream: true })
    // Only the new text is searched. Searching all that is pending would take quadratic time for a long frame.
    const endsFrame = BLANK_LINE.test(this.tail + text.slice(0, 2)) || BLANK_LINE.test(text)
    this.tail = (this.tail + text.slice(-2)).slice(-2)
    this.pending += text
    if (this.pending.length > MAX_FRAME_LENGTH) throw new Error('frame_too_large')
    if (!endsFrame) return []
    const { frames, rest } = consumeSseBlocks(this.pending)
    this.pending = rest
    return frames
  }
}

/** Cancelling rejects when the stream has already failed, which is as good as cancelled. */
function ignoreEndedStream(): void {}
