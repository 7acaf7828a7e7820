import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { MarketStreamFrames } from '#packages/core/wire/stream.ts'
import { STREAM_OPTIONS } from './options.ts'

const utf8 = new TextEncoder()

/** The body of one stream's reply. It ends with the client's leaving, and the reply ends with it. */
export class SseOutlet extends Owner {
  readonly body: ReadableStream<Uint8Array>
  private controller!: ReadableStreamDefaultController<Uint8Array>
  private unsent = ''
  private isOpen = true

  constructor() {
    super()
    this.body = new ReadableStream<Uint8Array>(
      {
        start: (controller) => void (this.controller = controller),
        cancel: () => {
          this.isOpen = false
          this.dispose()
        },
      },
      new ByteLengthQueuingStrategy({ highWaterMark: STREAM_OPTIONS.maxUnreadBytes }),
    )
    this.own(() => {
      if (this.isOpen) this.controller.close()
    })
  }

  /** Frames wait for `flush`, so that a tick of many series is one write. */
  put<Name extends keyof MarketStreamFrames>(name: Name, data: MarketStreamFrames[Name]): void {
    this.unsent += `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`
  }

  putHeartbeat(): void {
    this.unsent += ': heartbeat\n\n'
  }

  flush(): void {
    if (!this.unsent || this.isDisposed) return
    if (this.controller.desiredSize! <= 0) return this.dispose()
    this.controller.enqueue(utf8.encode(this.unsent))
    this.unsent = ''
  }
}
