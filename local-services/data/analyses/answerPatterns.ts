/*
 * Answers requests for chart patterns and for Wyckoff structures, both computed on closed bars
 * only. Each answer first has the body checked and the bars loaded by the shared reader, then runs
 * its own analysis. A bad field or an unknown instrument is thrown as a refusal, while an
 * unsupported timeframe or a short history comes back as an ordinary reply.
 */
import { barsNeededFor, recognizePatterns } from '#analysis/patterns/recognizePatterns.ts'
import { findWyckoffStructures, MIN_WYCKOFF_BARS } from '#analysis/wyckoff/findWyckoffStructures.ts'
import { readSeries, toColumns } from '#local-services/data/bars/Series.ts'
import type { Sources } from '#local-services/data/Sources.ts'
import { readChoice, readText, readWhole, type Body } from '#local-services/http/readRequest.ts'
import { notFound } from '#local-services/http/Refusal.ts'
import type { Turns } from '#local-services/http/turns.ts'
import { MAX_PATTERN_LOOKBACK, type PatternsReply, type WyckoffReply } from '#packages/core/wire/analyses.ts'
import { ADJUSTMENTS, isBarInterval } from '#packages/core/wire/bars.ts'

export async function answerPatterns(sources: Sources, body: Body, turns: Turns): Promise<PatternsReply> {
  const asked = await readClosedBars(sources, body, turns)
  if (!asked) return { unsupported: true }
  const result = recognizePatterns(asked.bars, { lookback: asked.lookback })
  // Any status other than "ok" goes to the client unchanged as the error.
  if (result.status !== 'ok') return { error: result.status }
  const { asOf, structures, candles } = result
  return { asOf, structures, candles, meta: { ...asked.meta, scales: ['auto'] } }
}

export async function answerWyckoff(sources: Sources, body: Body, turns: Turns): Promise<WyckoffReply> {
  const { bars } = (await readClosedBars(sources, body, turns)) ?? {}
  if (!bars) return { unsupported: true }
  if (bars.length < MIN_WYCKOFF_BARS) return { error: 'insufficient_history' }
  // The length check above guarantees a last bar, whose time says how far the analysis reaches.
  return { asOf: bars.time[bars.length - 1]!, structures: findWyckoffStructures(bars) }
}

/** Returns the lookback's bars with their warm-up, or undefined for a timeframe that has no bars. */
async function readClosedBars(sources: Sources, body: Body, turns: Turns) {
  // The symbol may be missing, as it is only repeated in the reply's meta data.
  const symbol = readText('symbol', body['symbol'] ?? '')
  const instrumentId = readText('instrumentId', body['instrumentId'])
  const timeframe = readText('timeframe', body['timeframe'])
  const adjustment = readChoice('adjustment', body['adjustment'] ?? 'raw', ADJUSTMENTS)
  const lookback = readWhole('lookback', body['lookback'], 1, MAX_PATTERN_LOOKBACK)

  // Read once, so that the catalogue, the bars and the reply's timestamp all refer to the same
  // moment.
  const nowMs = sources.clock.now()
  const instrument = sources.market.catalogueAt(nowMs).find(instrumentId)
  if (!instrument) throw notFound(`instrument ${instrumentId}`)
  // Checked after the instrument, so an unknown instrument is refused even when the timeframe is
  // unsupported too.
  if (!isBarInterval(timeframe)) return undefined

  // One more than needed, because the newest may be forming.
  const limit = barsNeededFor(lookback) + 1
  const { bars } = readSeries(sources, { instrument, instrumentId, interval: timeframe }, { nowMs, limit, adjustment })
  // Waits here if the turn is used up, before the caller starts its analysis.
  if (turns.isOver) await turns.next()
  const meta = { symbol, timeframe, adjustment, generatedAt: nowMs }
  return { bars: toColumns(bars.filter(({ isFinal }) => isFinal)), lookback, meta }
}
