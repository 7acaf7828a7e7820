/*
 * Polls a set of indicators on several timeframes of one instrument and reports how many point up
 * and how many down on each. Each timeframe is polled by pollOn, which also notes where the
 * majority changed sides. The polls fill the table and the votes, while the chart shows the bars
 * of a single poll. Timeframes with too few bars drop out quietly, and the tool refuses only when
 * none is left.
 */
import { z } from 'zod'
import { countVotes, describeVote } from '#local-services/data/analyses/answerResonance.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import { drawKline } from '#local-services/operations/agent/blocks/drawKline.ts'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableSection } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import {
  chooseSeries,
  type ChosenSeries,
  dateOfBar,
  instrumentIdArg,
} from '#local-services/operations/agent/tools/chosenSeries.ts'
import { describeReference } from '#local-services/operations/agent/tools/market/describeReference.ts'
import { timeframeName } from '#local-services/operations/agent/wording/barNames.ts'
import { sourceName, term } from '#local-services/operations/agent/wording/terms.ts'
import { buildDefaultMountedIndicators, RESONANCE_DAILY_LOOKBACK_BARS } from '#packages/core/analysis/resonance.ts'
import { DEFAULT_RESONANCE_THRESHOLD } from '#packages/core/analysis/resonanceThreshold.ts'
import type { ResonanceSignal } from '#packages/core/analysis/resonanceVerdict.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { MAX_RESONANCE_TIMEFRAMES, MIN_RESONANCE_BARS, type TimeframeVote } from '#packages/core/wire/analyses.ts'
import { BAR_INTERVALS, type BarInterval } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'

const USUAL_TIMEFRAMES: BarInterval[] = ['1h', '1d', '1w']
/** The indicators and the share of votes with which the chart begins. */
const CONFIG = {
  enabled: true,
  threshold: DEFAULT_RESONANCE_THRESHOLD,
  mountedIndicators: buildDefaultMountedIndicators(),
}

/**
 * The votes may cover fewer timeframes than were asked for, and their order is that of
 * BAR_INTERVALS, not that of the request. The series keeps the interval that was chosen, even when
 * the chart had to show another.
 */
export interface ResonanceReading {
  series: ChosenSeries
  votes: (Pick<TimeframeVote, 'score' | 'indicatorCounts'> & { interval: BarInterval; signal: ResonanceSignal })[]
  evidenceId: string
}

const args = z.object({
  instrumentId: instrumentIdArg,
  timeframes: z.array(z.enum(BAR_INTERVALS)).min(1).max(MAX_RESONANCE_TIMEFRAMES).optional(),
})

export const readResonance = defineTool({
  purpose: 'How many of the usual indicators point up and down for an instrument, on each of several timeframes.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run({ instrumentId, timeframes }: z.output<typeof args>, reading) {
    const { language, turns } = reading
    const series = chooseSeries({ instrumentId }, reading)
    // Without a request the series' own timeframe joins the usual three. On a daily series this
    // gives 1d, 1h, 1d, 1w; the repeated 1d does no harm, because the loop walks BAR_INTERVALS and
    // merely asks whether each is wanted.
    const wanted = timeframes ?? [series.interval, ...USUAL_TIMEFRAMES]
    const polls: Poll[] = []
    for (const interval of BAR_INTERVALS.filter((one) => wanted.includes(one))) {
      const poll = pollOn({ ...series, interval }, reading)
      if (poll) polls.push(poll)
      // The counting is synchronous and repeated per timeframe, so the loop pauses between polls
      // once its turn is over, letting other work go on. These turns belong to the reading and
      // have nothing to do with the turns of a Poll.
      if (turns.isOver) await turns.next()
    }
    // Prefers the timeframe of the series. If that was not asked for or had too few bars, the last
    // poll stands in. Undefined means that no timeframe could be polled.
    const shown = polls.find(({ interval }) => interval === series.interval) ?? polls.at(-1)
    if (!shown) throw new ToolRefusal('no_bars')

    const title = sourceName('resonance', language)
    const table = {
      columns: [
        { key: 'timeframe', label: 'timeframe', form: 'text' },
        { key: 'score', label: 'score', form: 'count' },
        { key: 'bullish', label: 'bullish', form: 'count' },
        { key: 'bearish', label: 'bearish', form: 'count' },
      ],
      rows: polls.map(({ interval, vote: { score, indicatorCounts } }) => [
        timeframeName(interval, language),
        score,
        indicatorCounts.bullish,
        indicatorCounts.bearish,
      ]),
    } as const
    // The evidence's day and the chart must match the bars shown, so both take this copy with its
    // interval replaced.
    const shownSeries = { ...series, interval: shown.interval }
    const evidence = describeReference(
      {
        topic: 'resonance',
        title,
        source: DATA_ROUTES.resonance,
        day: dayOfDateKey(dateOfBar(shownSeries, shown.bars.at(-1)!)),
        instrumentId: series.instrument.instrumentId,
        sections: [tableSection(table, { id: 'votes', title, language })],
      },
      reading,
    )
    // Marks for a turn up stand below the bar, those for a turn down above it.
    const kline = drawKline({
      series: shownSeries,
      bars: shown.bars,
      language,
      evidenceId: evidence.id,
      sources: [sourceOf(evidence, title, reading.retrievedAt)],
      marks: shown.turns.map(({ barMs, isUp }) => ({
        barMs,
        label: term(isUp ? 'bullish' : 'bearish', language),
        isAbove: !isUp,
        tone: isUp ? 'up' : 'down',
      })),
    })
    // Leaves out the bars and turns, which only the chart needs.
    const votes = polls.map(({ interval, vote: { signal, score, indicatorCounts } }) => ({
      interval,
      signal,
      score,
      indicatorCounts,
    }))
    const data: ResonanceReading = { series, votes, evidenceId: evidence.id }
    return { data, evidence: [evidence], blocks: kline ? [kline] : [] }
  },
})

interface Poll {
  interval: BarInterval
  bars: MarketBar[]
  vote: TimeframeVote
  /** The bars from which on most indicators have pointed another way than before. */
  turns: { barMs: number; isUp: boolean }[]
}

/**
 * Returns undefined for a short history instead of throwing, so that one young timeframe does not
 * spoil the others. The adjustment is fixed here, and the one in the series is not used.
 */
function pollOn({ instrument, interval }: ChosenSeries, { markets }: Reading): Poll | undefined {
  const bars = markets.newestBars(instrument, interval, RESONANCE_DAILY_LOOKBACK_BARS, 'qfq')
  if (bars.length < MIN_RESONANCE_BARS) return undefined
  const votes = countVotes(bars, CONFIG)
  const turns: Poll['turns'] = []
  let last: string | undefined
  // Needs votes.bars to match bars index by index. The states bull, bull, mixed, bull, bear give
  // two turns, at the first and the fifth bar: mixed bars are skipped without clearing the last
  // side, so returning to the same side is no new turn. The first bar with a clear side counts as
  // a turn.
  for (const [i, { state }] of votes.bars.entries()) {
    if (state === 'mixed' || state === last) continue
    last = state
    turns.push({ barMs: bars[i]!.startMs, isUp: state === 'bull' })
  }
  return { interval, bars, vote: describeVote(bars, votes, CONFIG.threshold), turns }
}
