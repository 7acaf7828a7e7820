/*
 * Fetches paths of the data service on behalf of the windows and answers with a reply object,
 * where a failed fetch is a reply too. A request has its path checked, waits for a token, is sent,
 * and is sent once more if the token is refused and another arrives. Market-wide paths also use a
 * store of answers with ETags, so an unchanged answer comes from memory. Overlapping requests
 * share that store and the account it belongs to, which is why the account is looked at again
 * after the awaits.
 */
import { IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import type { DataKlineReply } from '#packages/core/desktop/HostBridge.ts'
import { delay } from '#packages/core/lifetime/abort.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { fieldsOf, scalarText } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { IpcGate } from '#src/main/ipc/IpcGate.ts'
import type { MainLocale } from '#src/main/language/MainLocale.ts'

const MAX_PATH_LENGTH = 2048
/**
 * A base for parsing relative paths; nothing is sent to it. A path that starts with two slashes
 * names its own host, so its origin differs from this one and validatePath turns it down.
 */
const PLACEHOLDER_ORIGIN = 'https://data.invalid'
/** These return large answers that change rarely, and that depend on the account. */
const MARKET_PATHS: readonly string[] = [
  DATA_ROUTES.marketOverview,
  DATA_ROUTES.marketRank,
  DATA_ROUTES.rankCategories,
  DATA_ROUTES.plateMembers,
  '/v5/k/plate-heatmap',
]
const ALLOWED_PATHS: readonly string[] = [DATA_ROUTES.bars, DATA_ROUTES.marketQuotes, ...MARKET_PATHS]
const MAX_TAGGED_ANSWERS = 64
const TAGGED_ANSWER_LIFETIME_MS = DAY_MS
const AUTH_RETRY_AFTER_MS = 250

interface DataKlineOptions {
  gate: IpcGate
  locale: Pick<MainLocale, 'mt'>
  resolveDataKlineUrl: () => string
  getOperationsAuthToken: () => string | null
  fetchImpl: typeof fetch
  /** The data service has refused the token. Somebody should bring a fresh one. */
  onTokenRefused?: () => void
  /** How long a request waits for a token, and how often it looks. */
  authWaitMs?: number
  authPollMs?: number
}

interface TaggedAnswer {
  etag: string
  data: unknown
  at: number
}

/** Answers the windows' requests for bars, quotes and market-wide data, whose token never leaves the host. */
export function registerDataKlineHandlers(options: DataKlineOptions): void {
  const { gate, locale } = options
  const proxy = new DataKlineProxy(options)
  gate.handle(
    IPC_CHANNELS.DATA_KLINE_GET,
    (refusal) =>
      refusal === 'Untrusted IPC sender'
        ? failure(403, 'UNTRUSTED_IPC_SENDER', locale.mt('dataKline.untrustedSender'))
        : failure(403, 'IPC_CAPABILITY_DENIED', locale.mt('dataKline.capabilityDenied')),
    (_from, path) => proxy.answer(path),
  )
}

class DataKlineProxy {
  private readonly tagged = new Map<string, TaggedAnswer>()
  /** The account for which the tagged answers were fetched. */
  private taggedFor = ''

  constructor(private readonly options: DataKlineOptions) {}

  async answer(requestedPath: unknown): Promise<DataKlineReply> {
    const { locale, resolveDataKlineUrl, getOperationsAuthToken, onTokenRefused } = this.options
    const path = validatePath(requestedPath)
    if (!path) return failure(400, 'INVALID_DATA_KLINE_PATH', 'Unsupported public Data path')
    const firstToken = await this.waitForAccessToken()
    if (!firstToken) {
      const message = locale.mt('dataKline.authPending')
      return { ...failure(401, 'DATA_KLINE_AUTH_REQUIRED', message), retryAfterMs: AUTH_RETRY_AFTER_MS }
    }
    const origin = resolveDataKlineUrl().replace(/\/+$/, '')
    if (!origin) return failure(503, 'DATA_KLINE_URL_UNCONFIGURED', 'Data K-line origin is not configured')

    // A renewed token that names the same user keeps the stored answers. A token that names nobody
    // stands for itself, so its successor starts with none.
    const account = userIdFromToken(firstToken) ?? firstToken
    if (account !== this.taggedFor) this.tagged.clear()
    this.taggedFor = account
    const url = origin + path
    const isMarketPath = MARKET_PATHS.includes(path.split('?', 1)[0]!)
    const cached = isMarketPath ? this.findTagged(url) : undefined

    let token = firstToken
    let response: Response
    let data: unknown
    try {
      response = await this.send(url, token, cached?.etag)
      data = readPayload(await response.text())
      if (response.status === 401) {
        onTokenRefused?.()
        // Waits for a token other than the refused one. If none comes, the 401 and its body stay
        // in place and go through the checks below.
        const freshToken = await this.waitForAccessToken(token)
        if (freshToken) {
          token = freshToken
          // Leaves out the ETag, so the answer comes whole and doesn't rest on the entry that was
          // picked under the first token.
          response = await this.send(url, token)
          data = readPayload(await response.text())
        }
      }
    } catch {
      return failure(0, 'NETWORK_ERROR', 'Data K-line network request failed')
    }
    if (!isMarketPath) return response.ok ? { ok: true, data } : upstreamError(response, data)

    // Compares with the token that was used last, before any market data is returned, so an answer
    // fetched for one named user isn't handed out once another has signed in.
    if (accountChanged(token, getOperationsAuthToken())) {
      return failure(409, 'DATA_MARKET_ACCOUNT_CHANGED', 'The account changed during the market request')
    }
    const meta = freshnessOf(response.headers)
    // A 304 has no body and isn't ok, so it has to be handled before the error check. Renewing the
    // time makes the lifetime count from the last confirmation.
    if (response.status === 304 && cached) {
      cached.at = Date.now()
      return { ok: true, data: cached.data, meta }
    }
    if (!response.ok) return upstreamError(response, data)
    // Without an ETag a later request could not ask whether the answer still holds, so such an
    // answer isn't kept. The check below uses the first token because the account was derived from
    // it.
    const etag = response.headers.get('ETag')
    // A request of another account may have emptied the answers meanwhile.
    if (etag && account === this.taggedFor && !accountChanged(firstToken, getOperationsAuthToken())) {
      this.keepTagged(url, { etag, data, at: Date.now() })
    }
    return { ok: true, data, meta }
  }

  /** Resolves with a token other than the refused one, or with undefined when none has come in time. */
  private async waitForAccessToken(refused?: string): Promise<string | undefined> {
    const { getOperationsAuthToken, authWaitMs = 1500, authPollMs = 50 } = this.options
    const deadline = Date.now() + authWaitMs
    for (;;) {
      const token = trimmedText(getOperationsAuthToken())
      if (token && token !== refused) return token
      const leftMs = deadline - Date.now()
      if (leftMs <= 0) return undefined
      // The last pause is cut to the time left, so the last look falls at the deadline: a wait of
      // 120 ms with looks 50 ms apart pauses 50, 50 and 20 ms.
      await delay(Math.min(authPollMs, leftMs))
    }
  }

  /**
   * A redirect is an error here, so the token isn't carried on to another address and the caller
   * reports a network failure. The fetch cache is bypassed, which leaves the ETag handling to this
   * class.
   */
  private send(url: string, token: string, etag?: string): Promise<Response> {
    return this.options.fetchImpl(url, {
      headers: {
        Accept: 'application/json',
        Authorization: `Bearer ${token}`,
        ...(etag && { 'If-None-Match': etag }),
      },
      redirect: 'error',
      cache: 'no-store',
    })
  }

  private findTagged(url: string): TaggedAnswer | undefined {
    const answer = this.tagged.get(url)
    return answer && Date.now() - answer.at < TAGGED_ANSWER_LIFETIME_MS ? answer : undefined
  }

  private keepTagged(url: string, answer: TaggedAnswer): void {
    // A Map keeps the place of a key that is set again. Deleting first moves the entry to the end,
    // and replacing one of 64 pushes out no other.
    this.tagged.delete(url)
    if (this.tagged.size >= MAX_TAGGED_ANSWERS) {
      const [oldest] = this.tagged.keys()
      this.tagged.delete(oldest!)
    }
    this.tagged.set(url, answer)
  }
}

/** Returns path and query as they are sent, or undefined for anything but one of the known reads. */
function validatePath(path: unknown): string | undefined {
  if (typeof path !== 'string' || path.length > MAX_PATH_LENGTH || !path.startsWith('/')) return undefined
  if (!URL.canParse(path, PLACEHOLDER_ORIGIN)) return undefined
  // Parsing resolves dot segments, so '/x/../y' is checked and sent as '/y'. A '#' is refused,
  // even one with nothing after it.
  const { origin, pathname, search } = new URL(path, PLACEHOLDER_ORIGIN)
  const isAllowed = origin === PLACEHOLDER_ORIGIN && ALLOWED_PATHS.includes(pathname) && !path.includes('#')
  return isAllowed ? pathname + search : undefined
}

/** The user whom a JSON Web Token names. Other tokens name nobody. */
export function userIdFromToken(token: string): string | undefined {
  // Reads the middle part of the token. The signature isn't checked, so the id serves to tell
  // accounts apart and proves nothing.
  const payload = Buffer.from(token.trim().split('.')[1] ?? '', 'base64url').toString()
  const { sub, user_id: userId, uid } = fieldsOf(parseJson(payload))
  const textOf = (id: unknown) => (typeof id === 'boolean' ? undefined : scalarText(id))
  return [sub, userId, uid].map(textOf).find(Boolean)
}

/**
 * Needs a named user on both sides. A missing token, or one that names nobody, doesn't count as a
 * change.
 */
function accountChanged(before: string, now: string | null): boolean {
  const [userBefore, userNow] = [userIdFromToken(before), userIdFromToken(now ?? '')]
  return userBefore !== undefined && userNow !== undefined && userBefore !== userNow
}

function readPayload(text: string): unknown {
  return text.trim() === '' ? undefined : (parseJson(text) ?? text)
}

function freshnessOf(headers: Headers) {
  // A missing header becomes 0 and a malformed one NaN, and both end as null.
  const fetchedAtMs = Number(headers.get('X-Data-Fetched-At'))
  return {
    stale: headers.get('X-Data-Stale') === 'true',
    fetchedAtMs: Number.isFinite(fetchedAtMs) && fetchedAtMs > 0 ? fetchedAtMs : null,
  }
}

/**
 * Looks for code and message inside an error object first, then at the top level, then in an error
 * that is a plain string, which can serve as both. A Retry-After of 3 becomes 3000 ms; a date
 * gives NaN and is left out, as is a missing header.
 */
function upstreamError({ status, headers }: Response, body: unknown): DataKlineReply {
  const { error, code, message } = fieldsOf(body)
  const structured = isRecord(error) ? error : {}
  const fallbackCode = status === 401 ? 'DATA_KLINE_UNAUTHORIZED' : 'DATA_KLINE_HTTP_ERROR'
  const retryAfterMs = Number(headers.get('Retry-After')) * 1000
  return {
    ...failure(
      status,
      trimmedText(structured['code']) || trimmedText(code) || trimmedText(error) || fallbackCode,
      trimmedText(structured['message']) ||
        trimmedText(message) ||
        trimmedText(error) ||
        `Data K-line request failed (${status})`,
    ),
    ...(Number.isFinite(retryAfterMs) && retryAfterMs > 0 && { retryAfterMs }),
  }
}

function failure(status: number, code: string, message: string) {
  return { ok: false as const, status, code, message }
}
