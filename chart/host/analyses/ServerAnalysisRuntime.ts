/*
 * Turns a chart's changing question into requests to the data service and reports every change of
 * state through one callback. ask compares the question with the previous one, then ignores it,
 * delays it or sends it at once; send reads the reply and plans retries. Debounce and retries
 * share one timer, and a new question cancels both timer and request first, so two questions never
 * run side by side.
 */
import { HttpError } from '#packages/core/http/HttpError.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import type { PatternsRequest } from '#packages/core/wire/analyses.ts'
import { isBarInterval } from '#packages/core/wire/bars.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { IDLE_RUNTIME, type AnalysisRuntime, type AnalysisRuntimeStatus } from '#state/analyses/recognitionStores.ts'

const DEBOUNCE_MS = 300
const RETRY_DELAYS_MS = [2000, 5000, 15_000]
const LOOKBACK = { stepBars: 250, maxBars: 1000 }
const UNAVAILABLE_STATUSES = [404, 501]

export interface ServerAnalysisQuestion extends PatternsRequest {
  /**
   * Never sent to the service: it tells questions apart and shows whether an answer lags behind
   * the chart.
   */
  lastClosedTime: number
  /** A payout raises it, since forward-adjusted prices are then lower in all earlier bars. */
  seriesRevision: number
}

const log = createLogger('ServerAnalysis')

/** Rounded up, so that a new bar or a short page of history does not change the question. */
export function lookbackFor(barCount: number): number {
  // For example, 260 bars give 500, 1200 bars are capped at 1000, and 0 bars give 0.
  return Math.min(LOOKBACK.maxBars, Math.ceil(barCount / LOOKBACK.stepBars) * LOOKBACK.stepBars)
}

/**
 * Keeps the data service's analysis of one chart up to date. The last result stays while a newer one of the same
 * series is on its way; an answer to an earlier question is never shown.
 */
export class ServerAnalysisRuntime<Result extends { asOf: number }> extends Owner {
  private readonly timer = new Timer()
  private readonly returnRetry = this.own(
    new ReturnRetry(() => {
      if (!this.question) return
      // Clears a retry that is still waiting, which would otherwise send the same question a
      // second time.
      this.cancel()
      void this.send(this.question, 0)
    }),
  )
  private request: AbortController | undefined
  private question: ServerAnalysisQuestion | undefined
  private asked = { series: '', key: '' }
  private shown: AnalysisRuntime<Result> = IDLE_RUNTIME

  constructor(
    private readonly fetch: (request: PatternsRequest, signal: AbortSignal) => Promise<unknown>,
    private readonly onChange: (runtime: AnalysisRuntime<Result>) => void,
  ) {
    super()
    this.own(() => this.cancel())
  }

  /** Takes the question, or the status that says why there is none. Asking the same again does nothing. */
  ask(question: ServerAnalysisQuestion | AnalysisRuntimeStatus): void {
    const hasQuestion = typeof question !== 'string'
    const series = hasQuestion ? [question.instrumentId, question.timeframe, question.adjustment].join('|') : question
    // The series says whose bars they are, the key which state of them. A newly closed bar changes
    // only the key, so the shown result may stay.
    const key = hasQuestion
      ? [series, question.seriesRevision, question.lookback, question.lastClosedTime].join('|')
      : series
    if (key === this.asked.key) return
    const isSameSeries = series === this.asked.series
    this.asked = { series, key }
    this.cancel()
    this.returnRetry.reset()
    this.question = hasQuestion ? question : undefined
    if (!hasQuestion) return this.report({ ...IDLE_RUNTIME, status: question })

    const { instrumentId, timeframe, adjustment } = question
    const source = { instrumentId, timeframe, adjustment }
    if (!isBarInterval(timeframe)) return this.report({ status: 'unsupported', result: null, source })
    // Nothing is reported here, so the previous result remains visible. As cancel has cleared the
    // timer, a burst of questions sends only the last.
    if (isSameSeries) return this.timer.start(DEBOUNCE_MS, () => void this.send(question, 0))
    // A result of another series must not linger, so it is withdrawn before the request goes out,
    // and this one is not delayed.
    this.report({ status: 'loading', result: null, source })
    void this.send(question, 0)
  }

  private async send(question: ServerAnalysisQuestion, attempt: number): Promise<void> {
    const { lastClosedTime, seriesRevision: _revision, ...request } = question
    // The signal is kept locally because this.request may belong to a later question once the
    // await returns.
    const { signal } = (this.request = new AbortController())
    const retry = () => {
      // Attempts 0, 1 and 2 wait 2, 5 and 15 seconds. Attempt 3 finds no delay, which ends the
      // chain after four sends.
      const delayMs = RETRY_DELAYS_MS[attempt]
      if (delayMs !== undefined) this.timer.start(delayMs, () => void this.send(question, attempt + 1))
    }
    try {
      const reply = fieldsOf(await this.fetch(request, signal))
      if (signal.aborted) return
      if (reply['unsupported']) return this.report({ status: 'unsupported', result: null })
      if (reply['error'] === 'insufficient_history') return this.report({ status: 'insufficient', result: null })
      if (!Array.isArray(reply['structures']))
        throw new Error(`The reply holds no structures: ${JSON.stringify(reply['error'])}`)
      const result = reply as Result
      this.report({ status: 'ready', result })
      // The service may not have the newest closed bar yet. Its result is shown anyway, and the
      // question is asked again.
      if (result.asOf < lastClosedTime) retry()
    } catch (error) {
      if (signal.aborted) return
      // These statuses end the matter without a retry, unlike the failures below.
      if (error instanceof HttpError && UNAVAILABLE_STATUSES.includes(error.status))
        return this.report({ status: 'unavailable', result: null })
      log.warn(`The analysis of ${request.instrumentId} failed.`, error)
      // Only the status changes, so report's merge keeps the last result and its source.
      this.report({ status: 'error' })
      this.returnRetry.after(error)
      retry()
    }
  }

  private report(changes: Partial<AnalysisRuntime<Result>>): void {
    this.onChange((this.shown = { ...this.shown, ...changes }))
  }

  private cancel(): void {
    this.timer.clear()
    this.request?.abort()
  }
}
