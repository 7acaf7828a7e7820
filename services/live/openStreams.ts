// The page's own requests for the two streams. Neither has a time-out: the stream clients watch for silence.
import { HttpError } from '#packages/core/http/HttpError.ts'
import { createAbortError, throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import type { MarketStreamTransport } from '#packages/core/stream/market/MarketDataSSE.ts'
import type { OperationsEventsQuery } from '#packages/core/wire/events.ts'
import { resolveOperationsUrl } from '#services/config/resolveOperationsUrl.ts'
import {
  buildMarketAuthHeaders,
  dataMarketOrigin,
  isDataOwnedPath,
  marketReplyError,
  marketRequestHeaders,
  requestMarketData,
  type MarketRequestOptions,
} from '#services/data/requestMarketData.ts'
import { clientType, withOperationsAuthorization } from '#services/http/operationsHeaders.ts'
import { dataFetch } from '#services/http/reachability.ts'
import { demandEventsStream, eventsStreamPath } from './NamespaceEventsHubs.ts'

const EVENT_STREAM = 'text/event-stream'

export const pageMarketTransport: MarketStreamTransport = {
  // `clientType()` is asked at each request, not once when the module loads.
  openStream: (path, signal) => openMarketStreamWeb(path, {}, { signal, clientSurface: clientType() }),
  subscribe: (path, body, signal) =>
    requestMarketData(
      path,
      { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) },
      { signal, clientSurface: clientType() },
    ),
}

/** It tries once more with a fresh token after a 401. Every failure is an `HttpError`, except the caller's abort. */
export async function openMarketStreamWeb(
  path: string,
  init: RequestInit = {},
  { signal, errorLabel = path, clientSurface }: MarketRequestOptions = {},
): Promise<Response> {
  // This stands outside the `try`, so a signal that is already aborted ends the call before a
  // token is fetched or a request is sent.
  throwIfAborted(signal)
  // A path of another owner fails here with a 503 made on the spot. Nothing reaches the network.
  if (!isDataOwnedPath(path)) {
    throw new HttpError('Market stream route is not Data-owned', { status: 503, code: 'MARKET_ROUTE_OWNER_UNKNOWN' })
  }
  const url = dataMarketOrigin() + path
  // Each attempt builds its headers anew, since the second one must carry the refreshed token
  // instead of the refused one.
  const send = async (forceRefresh: boolean) => {
    const auth = await buildMarketAuthHeaders(path, forceRefresh, signal)
    const headers = marketRequestHeaders(init.headers, auth, clientSurface)
    headers.set('Accept', EVENT_STREAM)
    // Cookies stay out of the request. The identity travels in the headers alone.
    const response = await dataFetch(url, { ...init, headers, credentials: 'omit', signal })
    // It is read from the finished headers, so it also counts an `Authorization` that came from
    // `init`.
    return { response, hadToken: headers.has('Authorization') }
  }
  try {
    const first = await send(false)
    // A 401 to a request without a token is final, as there was nothing to refresh. A second 401
    // is final too, so a call sends two requests at most.
    const { response } = first.response.status === 401 && first.hadToken ? await send(true) : first
    // A successful status without a body, such as a 204, has no stream to read and goes on to the
    // error below.
    if (response.ok && response.body) return response
    const body = parseJson(await response.text().catch(() => ''))
    throw marketReplyError(response, body, `Market Data V3 stream ${errorLabel} ${response.status}`)
  } catch (error) {
    // The `throw` a few lines above lands here as well and must keep its status and code.
    if (error instanceof HttpError) throw error
    // An aborted `fetch` doesn't reject with a `TypeError`, so without this check the next line
    // would wrap the caller's own abort in an `HttpError`.
    if (signal?.aborted) throw createAbortError()
    // `fetch` reports a failed connection as a `TypeError`. Other errors keep their message and
    // aren't marked as network errors.
    if (!(error instanceof TypeError))
      throw new HttpError(messageOf(error) || `Market Data V3 ${errorLabel} stream failed`)
    throw new HttpError('Market Data V3 stream request failed', {
      status: 0,
      code: 'NETWORK_ERROR',
      isNetworkError: true,
    })
  }
}

/**
 * There is no second attempt and no wrapping here: a rejection of `fetch`, an abort included,
 * reaches the caller as it is.
 */
export async function openOperationsEventsStreamWeb(
  query: OperationsEventsQuery,
  signal: AbortSignal,
): Promise<Response> {
  const init = withOperationsAuthorization({ headers: { Accept: EVENT_STREAM }, signal })
  return demandEventsStream(await fetch(resolveOperationsUrl(eventsStreamPath(query)), init))
}
