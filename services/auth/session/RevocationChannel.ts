import type { SessionEndCode } from '#packages/core/accounts/errorCodes.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { toSessionEndCode } from '#services/auth/authEvents.ts'

const CHANNEL_NAME = 'kestrune-auth'
/** Many tabs may find the same session ended at once. One check for all of their messages is enough. */
const THROTTLE_MS = 3000

/** Lets the tabs of one browser tell each other that the service has ended their shared session. */
export class RevocationChannel extends Owner {
  private readonly channel = ensureAuthRevokedChannel()
  private readonly passedOnAt = new Map<SessionEndCode, number>()

  constructor(private readonly onAuthRevoked: (cause: SessionEndCode) => void) {
    super()
    const { channel } = this
    if (!channel) return
    this.own(() => channel.close())
    this.own(listen(channel, 'message', (event: MessageEvent) => this.receive(event.data)))
  }

  announce(cause: SessionEndCode): void {
    if (!this.isDisposed) this.channel?.postMessage({ kind: 'auth-revoked', cause })
  }

  private receive(message: unknown): void {
    if (!isRecord(message) || message['kind'] !== 'auth-revoked') return
    const cause = toSessionEndCode(message['cause'])
    if (Date.now() - (this.passedOnAt.get(cause) ?? 0) < THROTTLE_MS) return
    this.passedOnAt.set(cause, Date.now())
    this.onAuthRevoked(cause)
  }
}

/** Without a channel, each tab finds out at its own next call. */
function ensureAuthRevokedChannel(): BroadcastChannel | undefined {
  try {
    return new BroadcastChannel(CHANNEL_NAME)
  } catch {
    return undefined
  }
}
