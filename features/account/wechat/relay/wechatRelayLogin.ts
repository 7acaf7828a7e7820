// What a relay sign-in keeps in the browser, so that either of its two pages survives a reload.
import { deviceStore } from '#app/platform/browserStores.ts'
import { RELAY_RESUME_KEY, RELAY_TICKET_KEY } from '#features/account/wechat/wechatSteps.ts'
import { WECHAT_PATHS } from '#packages/core/wire/identities.ts'

export interface WechatRelayTicket {
  relayId: string
  pollToken: string
  /** The address that the QR code holds. */
  url: string
  /** In milliseconds since 1970. */
  expiresAt: number
}

/** A ticket with less time left would expire before anybody has scanned it. */
const RELAY_TICKET_MIN_REMAINING_MS = 15_000
const RELAY_RESUME_MAX_AGE_MS = 600_000

const RELAY_ID = /^[\w-]{32}$/

export function isRelayId(text: string): boolean {
  return RELAY_ID.test(text)
}

export function saveRelayTicket(ticket: WechatRelayTicket): void {
  deviceStore.set(RELAY_TICKET_KEY, JSON.stringify(ticket))
}

export function clearRelayTicket(): void {
  deviceStore.remove(RELAY_TICKET_KEY)
}

/** Returns the stored ticket while it is worth showing, and removes any other. */
export function loadRelayTicket(nowMs: number): WechatRelayTicket | undefined {
  const { relayId, pollToken, url, expiresAt } = deviceStore.getRecord(RELAY_TICKET_KEY) ?? {}
  const isWhole =
    typeof relayId === 'string' &&
    typeof pollToken === 'string' &&
    typeof url === 'string' &&
    typeof expiresAt === 'number'
  if (isWhole && expiresAt - nowMs > RELAY_TICKET_MIN_REMAINING_MS) return { relayId, pollToken, url, expiresAt }
  clearRelayTicket()
  return undefined
}

/** Remembers the confirmation page, to which the user returns after signing in with WeChat. */
export function saveRelayResume(path: string): void {
  deviceStore.set(RELAY_RESUME_KEY, JSON.stringify({ path, at: Date.now() }))
}

export function clearRelayResume(): void {
  deviceStore.remove(RELAY_RESUME_KEY)
}

/** Returns the remembered page once, unless it is too old or no confirmation page. */
export function takeRelayResume(nowMs: number): string | undefined {
  const { path, at } = deviceStore.getRecord(RELAY_RESUME_KEY) ?? {}
  clearRelayResume()
  if (typeof path !== 'string' || typeof at !== 'number' || nowMs - at >= RELAY_RESUME_MAX_AGE_MS) return undefined
  const [start, id = ''] = path.split('?r=')
  return start === WECHAT_PATHS.relay && isRelayId(id) ? path : undefined
}
