/*
 * Posts a question, reads the answer as server-sent events and resolves to the finished turn. One
 * stream object serves one question and holds what must outlast a single connection: the number of
 * frames accepted and the id of the turn. When a connection ends early, a loop opens the next one
 * behind the last counted frame. The caller's signal, a change of account and both time limits all
 * abort the same session, and the failure is translated only at the end, in `describe`. Disposing
 * of the object releases its timers and listeners.
 */
import { t } from '#app/i18n/i18n.ts'
import { MAX_FRAME_LENGTH, type AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { HttpError, parseRetryAfterMsValue } from '#packages/core/http/HttpError.ts'
import { createAbortError, delay, isAbortError, unlessAborted } from '#packages/core/lifetime/abort.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isText } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { consumeSseBlocks } from '#packages/core/wire/consumeSseBlocks.ts'
import { captureAccountScope, isAccountScopeCurrent, type AccountScope } from '#services/auth/accountScope.ts'
import { refreshAuthToken } from '#services/auth/refreshAuthToken.ts'
import { resolveOperationsUrl } from '#services/config/resolveOperationsUrl.ts'
import { withOperationsAuthorization } from '#services/http/operationsHeaders.ts'
import { getErrorReporter } from '#services/reporting/reporterSlot.ts'
import { parseAgentStreamFrame, type StreamRejection } from './parseAgentStreamFrame.ts'

/** The service sends a sign of life far more often, so a silence of this length means a dead line. */
const IDLE_TIMEOUT_MS = 90_000
/**
 * These 15 minutes cover all connections and waits of one question together; unlike the idle time,
 * they never start anew.
 */
const TOTAL_TIMEOUT_MS = 900_000
/** The waits before the attempts to go on with a broken stream. Any frame that arrives allows all of them again. */
const RESUME_DELAYS_MS = [0, 1000, 3000]

const log = createLogger('AgentStream')

export interface StreamOptions {
  /** Whether the caller can show answer blocks. Without it such a block ends the stream. */
  answerBlocks?: boolean
}

/**
 * Asks a question and follows its answer to the end, over as many connections as it takes. Each event is handed on at
 * once, in its order. It rejects with an `HttpError`, or with an "AbortError" when the caller's signal fires or the
 * account changes.
 */
export async function streamAgentTurn(
  request: TurnRequest,
  onEvent: (event: AgentStreamEvent) => void,
  signal?: AbortSignal,
  options: StreamOptions = {},
): Promise<Turn> {
  const account = captureAccountScope()
  if (!account) throw new HttpError(t('agentCards.error.loginFirst'), { status: 401, code: 'UNAUTHORIZED' })
  const stream = new TurnStream(request, onEvent, account, options)
  try {
    stream.endWith(account.signal)
    if (signal) stream.endWith(signal)
    // The `await` matters: without it `finally` would dispose of the stream while it is still
    // being read.
    return await stream.readToEnd()
  } finally {
    stream.dispose()
  }
}

/** A plain record of headers can be extended. */
type PlainRequest = Omit<RequestInit, 'headers'> & { headers?: Record<string, string> }

class TurnStream extends Owner {
  private readonly session = new AbortController()
  private readonly idleTimer = new Timer()
  /**
   * Tells a timeout from the other reasons to abort, since the session's signal looks the same for
   * all of them.
   */
  private isTimedOut = false
  /**
   * Counts over all connections and so equals the sequence number of the last accepted frame.
   */
  private framesRead = 0
  /** Known as soon as an event names it. Without it a broken stream can't go on. */
  private turnId: string | undefined

  constructor(
    private readonly request: TurnRequest,
    private readonly onEvent: (event: AgentStreamEvent) => void,
    private readonly account: AccountScope,
    private readonly options: StreamOptions,
  ) {
    super()
    // Both timers start before the request is sent, so a service that never answers is caught,
    // too.
    const totalTimer = new Timer()
    totalTimer.start(TOTAL_TIMEOUT_MS, () => this.timeOut())
    this.own(() => totalTimer.clear())
    this.own(() => this.idleTimer.clear())
    this.waitForChunk()
  }

  endWith(signal: AbortSignal): void {
    // A signal that has already fired sends no further event, so listening alone would miss it.
    if (signal.aborted) this.session.abort()
    else this.own(listen(signal, 'abort', () => this.session.abort()))
  }

  async readToEnd(): Promise<Turn> {
    try {
      // The body is a text and not a stream, so `open` can send it a second time after a refresh
      // of the token.
      const body = JSON.stringify({ ...this.request, resumableStream: true })
      const headers = { 'Content-Type': 'application/json' }
      const response = await this.open('/turns/stream', { method: 'POST', headers, body })
      // Only here does a refusal keep the service's own message and code. Once the answer has
      // begun, a refused resumption counts as an interruption.
      if (!response.ok) throw await readAgentStreamError(response)
      return (await this.readConnection(response)) ?? (await this.resume())
    } catch (failure) {
      throw this.describe(failure)
    }
  }

  private async resume(): Promise<Turn> {
    // The waits are 0, 1 and 3 s. If the third attempt brings even one frame before it breaks, the
    // next wait is 0 s again; if it brings none, the loop ends. Without the id of a turn there is
    // no attempt at all.
    for (let attempt = 0; this.turnId !== undefined && attempt < RESUME_DELAYS_MS.length;) {
      await delay(RESUME_DELAYS_MS[attempt]!, this.session.signal)
      const framesBefore = this.framesRead
      // After four accepted frames this asks for `after=4`, and the next frame must then have the
      // number 5.
      const path = `/turns/${encodeURIComponent(this.turnId)}/events?after=${framesBefore}`
      // Only connections that opened and then ended count as attempts. A refusal or a failed
      // `fetch` throws and leaves the loop at once.
      const turn = await this.readConnection(await this.open(path))
      if (turn) return turn
      attempt = this.framesRead > framesBefore ? 0 : attempt + 1
    }
    throw interruption()
  }

  private async open(path: string, init: PlainRequest = {}): Promise<Response> {
    this.assertCurrent()
    const response = await this.fetch(path, init)
    // The first response goes back unread unless the token was refreshed, so the caller can still
    // read its error. The request is repeated only once; a second 401 is returned like any other
    // answer.
    if (response.status !== 401 || !(await refreshAuthToken())) return response
    discard(response)
    // The account may have changed during the refresh, and the question must not go out under
    // another one.
    this.assertCurrent()
    return this.fetch(path, init)
  }

  private fetch(path: string, init: PlainRequest): Promise<Response> {
    const headers = { Accept: 'text/event-stream', ...init.headers }
    // The authorization is added on each call, so the repeated request doesn't reuse the headers
    // of the first.
    const request = withOperationsAuthorization({ ...init, headers, signal: this.session.signal })
    return fetch(resolveOperationsUrl(CHART_AGENT_ROOT + path), request)
  }

  /** Returns the completed turn, or undefined when the connection ended without one. */
  private async readConnection(response: Response): Promise<Turn | undefined> {
    // The type may be followed by a charset, hence the comparison of its beginning only.
    const isStream = response.headers.get('Content-Type')?.startsWith('text/event-stream')
    if (!response.ok || !isStream || !response.body) {
      discard(response)
      throw interruption()
    }
    const reader = response.body.getReader()
    // A wrong byte means that something on the way has changed the answer, which no reconnection mends.
    const decoder = new TextDecoder('utf-8', { fatal: true })
    let text = ''
    try {
      for (;;) {
        // A read can hang for good, so the abort has to be able to end the wait. Any other failure
        // of the line becomes undefined and is treated like an ordinary end, which leads to a
        // resumption.
        const chunk = await unlessAborted(reader.read(), this.session.signal).catch(passOnAbort)
        this.assertCurrent()
        if (!chunk || chunk.done) return undefined
        // Bytes that form no event, such as a comment line, count as a sign of life, too.
        if (chunk.value.length > 0) this.waitForChunk()
        // `stream: true` holds back a character whose bytes are split between two chunks.
        const { frames, rest } = consumeSseBlocks(text + decoder.decode(chunk.value, { stream: true }))
        for (const { event, data } of frames) {
          // Skipped blocks are not counted, so they use up no sequence number.
          const turn = event !== 'retry' && data ? this.readFrame(data) : undefined
          if (turn) return turn
        }
        if (rest.length > MAX_FRAME_LENGTH) this.reject('frame_too_large')
        text = rest
      }
    } finally {
      // Cancelling comes first, because a reader that has given up its lock can't cancel any more.
      // This runs on every way out, also when the turn is complete.
      void reader.cancel().catch(() => {})
      reader.releaseLock()
    }
  }

  private readFrame(data: string): Turn | undefined {
    // The check in `readConnection` sees only the unfinished rest; a long frame that arrives
    // complete is caught here.
    if (data.length > MAX_FRAME_LENGTH) this.reject('frame_too_large')
    const { request, options } = this
    const context = { request, sequence: this.framesRead + 1, answerBlocks: options.answerBlocks ?? false }
    const event = parseAgentStreamFrame(data, context)
    if (typeof event === 'string') return this.reject(event)
    this.framesRead++
    // The first id that arrives is adopted and so equals itself. From then on a different one ends
    // the stream.
    if (event.turnId !== undefined && event.turnId !== (this.turnId ??= event.turnId)) this.reject('invalid_progress')
    if (event.type === 'completed' && event.turn.id !== (this.turnId ?? event.turn.id)) this.reject('invalid_turn')

    this.onEvent(event)
    // The callback may have stopped the request or changed the account, so this must be checked
    // before the next event is handed on.
    this.assertCurrent()
    if (event.type === 'failed') {
      const { message, status, code } = event.error
      // The body is shaped like that of a refused request, so the details of the failure, such as
      // its reason, stay within reach.
      throw new HttpError(message, { status, code, body: { success: false, error: event.error } })
    }
    return event.type === 'completed' ? event.turn : undefined
  }

  /** A stream that breaks the rules is given up, since going on would only repeat the fault. */
  private reject(reason: StreamRejection): never {
    const context = { source: 'chart_agent_stream', reason, ...(this.turnId && { turnId: this.turnId }) }
    getErrorReporter().captureException(new Error(`chart_agent_stream_rejected:${reason}`), context)
    throw interruption()
  }

  private assertCurrent(): void {
    if (!isAccountScopeCurrent(this.account)) this.session.abort()
    if (this.session.signal.aborted) throw createAbortError('Agent request aborted')
  }

  private waitForChunk(): void {
    this.idleTimer.start(IDLE_TIMEOUT_MS, () => this.timeOut())
  }

  private timeOut(): void {
    // A timer that fires late must not turn the caller's abort into a timeout.
    if (this.session.signal.aborted) return
    this.isTimedOut = true
    this.session.abort()
  }

  private describe(failure: unknown): Error {
    // The order counts: a timeout also aborts the session, so it has to be asked for before the
    // abort.
    if (failure instanceof HttpError) return failure
    if (this.isTimedOut) return interruption('chartAgent.errors.streamTimedOut')
    if (this.session.signal.aborted || isAbortError(failure)) return createAbortError('Agent request aborted')
    log.warn('The stream broke off', failure)
    return interruption()
  }
}

/** Makes the failure of an answer that is no stream. */
export async function readAgentStreamError(response: Response): Promise<HttpError> {
  const { status } = response
  const body: unknown = await response.json().catch(() => undefined)
  // A body that is no JSON, or has no `error` record, leaves message and code empty. The text then
  // names the status, and the code is "UNAUTHORIZED" for 401 or else that of an interruption.
  const error = isPlainRecord(body) && isPlainRecord(body['error']) ? body['error'] : {}
  const { message, code } = error
  return new HttpError(isText(message) ? message : t('chartAgent.errors.requestFailedStatus', { status }), {
    status,
    code: isText(code) ? code : status === 401 ? 'UNAUTHORIZED' : 'CHART_AGENT_STREAM_INTERRUPTED',
    retryAfterMs: parseRetryAfterMsValue(response.headers.get('Retry-After')),
    body: isPlainRecord(body) ? body : undefined,
  })
}

/**
 * Status 0 stands for a failure without an answer that could be used.
 */
function interruption(text = 'agentCards.error.streamInterrupted'): HttpError {
  return new HttpError(t(text), { status: 0, code: 'CHART_AGENT_STREAM_INTERRUPTED', isNetworkError: true })
}

function passOnAbort(failure: unknown): undefined {
  if (isAbortError(failure)) throw failure
}

function discard(response: Response): void {
  // Releases a body that nobody will read. A failure to cancel is swallowed, as it would otherwise
  // surface as an unhandled rejection.
  void response.body?.cancel().catch(() => {})
}
