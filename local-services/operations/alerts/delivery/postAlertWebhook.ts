import { createHmac } from 'node:crypto'
import { lookup } from 'node:dns/promises'
import { request as httpRequest, type IncomingMessage } from 'node:http'
import { request as httpsRequest } from 'node:https'
import { isIP, isIPv6 } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import { isPrivateHost, parseWebhookUrl } from '#packages/core/alerts/webhookAddress.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { WEBHOOK_HEADERS, type AlertTriggerEvent } from '#packages/core/wire/alerts.ts'

const ATTEMPTS = 4
const QUOTED_CHARACTERS = 120
const INVALID_URL = 'platformUi.alerts.notifier.webhookInvalidUrl'
const PRIVATE_HOST = 'platformUi.alerts.notifier.webhookPrivateHost'
const NO_ANSWER = 'platformUi.alerts.notifier.webhookTimedOut'

const log = createLogger('AlertNotifier')

/** What a test replaces, to reach its own receiver and not to wait. */
export interface WebhookNetwork {
  /** Returns every address of a host name. */
  resolve(name: string): Promise<string[]>
  /** Takes a name or an address as a `URL` writes it. */
  isRefused(hostname: string): boolean
  attemptMs: number
  /** The delay before the first retry. It doubles with each further one. */
  firstRetryMs: number
}

export const PUBLIC_NETWORK: WebhookNetwork = {
  resolve: async (name) => (await lookup(name, { all: true })).map(({ address }) => address),
  isRefused: isPrivateHost,
  attemptMs: 10_000,
  firstRetryMs: 2000,
}

export type SendOutcome = { ok: true } | { ok: false; error: string; isRetryable: boolean }

interface PostOptions {
  network: WebhookNetwork
  /** Ends the work, which then throws. */
  signal: AbortSignal
  /** The number of attempts that were made before a restart. */
  attemptsMade: number
  /** Hears of every attempt. `isRetryable` is false for the last. */
  onAttempt: (attempt: number, outcome: SendOutcome) => void
}

/** Delivers one hit, with retries. An empty secret means no signature. */
export async function postAlertWebhook(
  address: string,
  payload: AlertTriggerEvent,
  secret: string,
  { network, signal, attemptsMade, onAttempt }: PostOptions,
): Promise<void> {
  for (let attempt = attemptsMade + 1; ; attempt++) {
    const outcome = await attemptPost(address, payload, secret, network, signal)
    signal.throwIfAborted()
    if (outcome.ok) return onAttempt(attempt, outcome)
    const isRetryable = outcome.isRetryable && attempt < ATTEMPTS
    onAttempt(attempt, { ...outcome, isRetryable })
    if (!isRetryable) return
    const delayMs = network.firstRetryMs * 2 ** (attempt - 1)
    log.warn(`Webhook 第 ${attempt}/${ATTEMPTS} 次失败，${delayMs}ms 后重试: ${outcome.error}`)
    await sleep(delayMs, undefined, { signal })
  }
}

export function hmacSha256Hex(message: string, key: string): string {
  return createHmac('sha256', key).update(message).digest('hex')
}

async function attemptPost(
  address: string,
  payload: AlertTriggerEvent,
  secret: string,
  network: WebhookNetwork,
  stopped: AbortSignal,
): Promise<SendOutcome> {
  const url = parseWebhookUrl(address)
  if (!url) return { ok: false, error: INVALID_URL, isRetryable: false }
  const attempt = new AbortController()
  const abort = () => attempt.abort()
  const timer = setTimeout(abort, network.attemptMs)
  stopped.addEventListener('abort', abort)
  try {
    const host = await checkedAddressOf(url, network)
    if (!host) return { ok: false, error: PRIVATE_HOST, isRetryable: false }
    const response = await send(url, host, payload, secret, attempt.signal)
    const status = response.statusCode!
    if (status >= 200 && status < 300) return { ok: true }
    const text = await readStart(response)
    const isRetryable = status === 408 || status === 429 || status >= 500
    return { ok: false, error: `status=${status}${text && ` body=${text}`}`, isRetryable }
  } catch (error) {
    return { ok: false, error: attempt.signal.aborted ? NO_ANSWER : messageOf(error), isRetryable: true }
  } finally {
    clearTimeout(timer)
    stopped.removeEventListener('abort', abort)
    // This also hangs up on an answer that never ends.
    abort()
  }
}

/** Returns undefined when the host, or any of its addresses, is refused. */
async function checkedAddressOf({ hostname }: URL, network: WebhookNetwork): Promise<string | undefined> {
  if (network.isRefused(hostname)) return undefined
  const bare = withoutBrackets(hostname)
  if (isIP(bare)) return bare
  const addresses = await network.resolve(hostname)
  const asHostname = (address: string) => (isIPv6(address) ? new URL(`http://[${address}]`).hostname : address)
  if (addresses.some((address) => network.isRefused(asHostname(address)))) return undefined
  return addresses.find((address) => !isIPv6(address)) ?? addresses[0]
}

/** Connects to the address that was checked, since a second lookup could give another. No redirect is followed. */
function send(url: URL, host: string, payload: AlertTriggerEvent, secret: string, signal: AbortSignal) {
  const body = JSON.stringify(payload)
  const timestamp = String(Date.now())
  const headers = {
    Host: url.host,
    'Content-Type': 'application/json',
    [WEBHOOK_HEADERS.eventId]: payload.triggerEventId,
    [WEBHOOK_HEADERS.timestamp]: timestamp,
    ...(secret && { [WEBHOOK_HEADERS.signature]: hmacSha256Hex(`${timestamp}.${body}`, secret) }),
  }
  const request = url.protocol === 'https:' ? httpsRequest : httpRequest
  const servername = isIP(withoutBrackets(url.hostname)) ? '' : url.hostname
  const options = { method: 'POST', hostname: host, servername, headers, signal, agent: false }
  return new Promise<IncomingMessage>((resolve, reject) => request(url, options, resolve).on('error', reject).end(body))
}

async function readStart(response: IncomingMessage): Promise<string> {
  let text = ''
  try {
    for await (const chunk of response.setEncoding('utf8')) if ((text += chunk).length >= QUOTED_CHARACTERS) break
  } catch {
    // The status is the answer. A text that breaks off only adds less to it.
  }
  return text.slice(0, QUOTED_CHARACTERS)
}

function withoutBrackets(hostname: string): string {
  return hostname.replace(/^\[|\]$/g, '')
}
