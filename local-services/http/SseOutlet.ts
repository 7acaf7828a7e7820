import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { Caller } from './callerOf.ts'

const SSE_HEADERS = { 'Content-Type': 'text/event-stream; charset=utf-8', 'Cache-Control': 'no-store' }

const utf8 = new TextEncoder()

/**
 * The reply of one stream of server-sent events; `Frames` maps each event name to its data. The outlet is disposed
 * when its client leaves or has left `maxUnreadBytes` unread. Disposing it ends the reply after what was flushed.
 */
export class SseOutlet<Frames> extends Owner {
  private readonly body: ReadableStream<Uint8Array>
  private controller!: ReadableStreamDefaultController<Uint8Array>
  private unsent = ''
  private isOpen = true

  constructor(
    private readonly caller: Caller,
    maxUnreadBytes: number,
  ) {
    super()
    this.body = new ReadableStream<Uint8Array>(
      {
        start: (controller) => void (this.controller = controller),
        cancel: () => {
          this.isOpen = false
          this.dispose()
        },
      },
      new ByteLengthQueuingStrategy({ highWaterMark: maxUnreadBytes }),
    )
    this.own(() => {
      if (this.isOpen) this.controller.close()
    })
    this.own(listen(caller.hangUp, 'abort', () => this.dispose()))
    if (caller.hangUp.aborted) this.dispose()
  }

  toResponse(): Response {
    return new Response(this.body, { headers: { ...SSE_HEADERS } })
  }

  /** Frames wait for `flush`, so that many of them are one write. */
  put<Name extends keyof Frames & string>(name: Name, data: Frames[Name]): void {
    this.unsent += `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`
  }

  putHeartbeat(): void {
    this.unsent += ': heartbeat\n\n'
  }

  flush(): void {
    if (!this.unsent || this.isDisposed) return
    if (this.controller.desiredSize! <= 0) {
      // An orderly end would wait behind the unread bytes, and hold them for ever.
      this.caller.cutOff()
      return this.dispose()
    }
    this.controller.enqueue(utf8.encode(this.unsent))
    this.unsent = ''
  }
}
