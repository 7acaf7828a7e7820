/*
 * Builds the frame of a research result, to which a caller can add evidence of its own. The series
 * is settled once and goes into both the target and the evidence, so the two cannot disagree.
 */
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import type { BarRange } from '#packages/core/agent/AgentChartContext.ts'
import type { ResearchResult, ResearchTarget } from '#packages/core/agent/Turn.ts'

interface Subject extends Pick<ResearchTarget, 'rangeKind'> {
  source: string
  /**
   * Its fields are spread into the target.
   */
  range: BarRange
}

/** A research result always names the series of its instrument, even when no bar of it was read. */
export function researchResult(
  toolName: ResearchResult['toolName'],
  instrument: Instrument,
  { source, range, rangeKind }: Subject,
  reading: Reading,
): ResearchResult {
  const { instrumentId, displaySymbol, exchange, currency, schedule } = instrument
  const { context } = reading.request
  // False as well when the request has no chart context.
  const isOfChart = context?.instrumentId === instrumentId
  // The chart's interval and adjustment count only for the instrument it shows. Any other gets raw
  // daily bars as its series.
  const { interval, adjustment } = isOfChart ? context : { interval: '1d', adjustment: 'raw' as const }
  const series = { instrumentId, interval, adjustment }
  // Each call draws a new evidence id. The bar counts are 0 because no bars are handed in.
  return {
    toolName,
    state: 'succeeded',
    target: {
      ...series,
      name: nameIn(instrument, reading.language),
      displaySymbol,
      exchange,
      currency,
      timezone: schedule.profile.timezone,
      source: isOfChart ? 'current_chart' : 'named',
      rangeKind,
      ...range,
    },
    facts: [],
    unknowns: [],
    evidence: {
      ...series,
      id: reading.newEvidenceId(),
      source,
      retrievedAt: reading.retrievedAt,
      barCount: 0,
      visibleBarCount: 0,
      latestBarMs: 0,
      readiness: 'ready',
      quality: 'complete',
    },
  }
}
