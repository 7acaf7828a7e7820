import { quoteForCall, writeMessage } from './messageText.ts'

/** One frame of a display. Nobody sees that a price comes so much later, and a thousand events become sixty calls. */
const COLLECT_MS = 16

const HEAD = quoteForCall('["pushes",[')

/** The message that was written last. The host often sends the same one to several windows. */
let last: { channel: string; args: unknown[]; quoted: string } | undefined

/**
 * Collects what the host sends to a page without being asked. Every call into a page costs the browser and the host far
 * more than the text that it brings.
 */
export class PushQueue {
  private quoted = ''
  private timer: NodeJS.Timeout | undefined

  /** `deliver` gets the text of a `ShellMessage`, quoted for a call. */
  constructor(private readonly deliver: (text: string) => void) {}

  add(channel: string, args: unknown[]): void {
    this.quoted += (this.quoted && ',') + quotedMessageOf(channel, args)
    this.timer ??= setTimeout(() => this.flush(), COLLECT_MS)
  }

  /** Call it before the page is sent anything else, which must not overtake. */
  flush(): void {
    clearTimeout(this.timer)
    this.timer = undefined
    const { quoted } = this
    this.quoted = ''
    if (quoted) this.deliver(`${HEAD}${quoted}]]`)
  }
}

/** A value is written once for all windows that get it in the same go. Afterwards its owner may change it. */
function quotedMessageOf(channel: string, args: unknown[]): string {
  const isSame =
    last?.channel === channel && last.args.length === args.length && args.every((arg, n) => arg === last!.args[n])
  if (!last || !isSame) {
    if (!last) queueMicrotask(() => (last = undefined))
    last = { channel, args, quoted: quoteForCall(writeMessage([channel, args])) }
  }
  return last.quoted
}
