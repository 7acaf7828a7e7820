// Prepared findings for the bars that a chart has in view: for tests, benches and the charts' test page.
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { AgentNotePane } from '#packages/core/analysis/agentNotes.ts'
import type { AnalysisAnnotation } from '#packages/core/analysis/annotations.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import type { CandleSignal, PatternOverlay, PatternStructure } from '#packages/core/analysis/patterns.ts'
import type { ResonanceBarVote } from '#packages/core/analysis/resonance.ts'
import type { WyckoffOverlay, WyckoffStructure } from '#packages/core/analysis/wyckoff.ts'
import type { ChartMark } from './providers/MarksProvider.ts'

/**
 * Picked by k % 3, so the fourth item has the first colour again. A change in the number of
 * colours needs the same change in those remainders.
 */
const COLORS = ['#d6a245', '#53aec6', '#c57fce']
/** The range is pinned, or the line that crosses it would fold it away. */
const PINNED_IDS: Record<number, string> = { 0: 'ai-conflict', 7: 'ai-thesis' }

/**
 * Derived from the function, so a finding added to its result needs no second declaration here.
 */
export type SampleFindings = ReturnType<typeof sampleFindings>

/** Places are shares of the bars in view, from 0 at the left to 1 at the right. */
export function sampleFindings(context: PassContext) {
  // The window is read once. The functions returned below keep these two ends after a scroll, so
  // findings for another window need a new call.
  const { candles, start, end } = context.viewport.getVisibleRange()
  const { time, high, low, close, volume } = candles
  // Turns a share into a bar index. With bars 114 to 186 in view, 0.5 gives 150 and 1 gives 186,
  // the last bar in view.
  const at = (share: number) => Math.round(start + share * (end - start))
  // Cuts the window into `count` equal stretches and makes one item in each, so that items lie
  // side by side. With a count of 4, item 2 gets `from` 0.5 and `share` 0.25. A count of 0 gives
  // an empty list.
  const several = <Item>(count: number, make: (k: number, from: number, share: number) => Item) =>
    Array.from({ length: count }, (_, k) => make(k, k / count, 1 / count))

  // Finds the bar with the highest high or the lowest low between two shares, so that what is
  // drawn touches a real extreme. Both ends are included: `subarray` leaves out its end, hence the
  // + 1, which also keeps one bar when both shares round to the same index.
  function pivot(side: 'high' | 'low', from: number, to: number) {
    const prices = candles[side].subarray(at(from), at(to) + 1)
    // `indexOf` counts from the start of the slice, so the slice's own offset is added back. Among
    // equal extremes the leftmost bar wins.
    const index = at(from) + prices.indexOf(Math[side === 'high' ? 'max' : 'min'](...prices))
    return { index, t: time[index]!, p: candles[side][index]! }
  }

  // Joins two highs for an odd k, two lows for an even one. The two searches cover 0.1 to 0.4 and
  // 0.55 to 0.85 of the stretch, so the start comes before the end unless the stretch is only a
  // few bars wide.
  function divergence(k: number, from: number, share: number): DivergenceRecord {
    const side = k % 2 ? 'high' : 'low'
    const [a, b] = [
      pivot(side, from + 0.1 * share, from + 0.4 * share),
      pivot(side, from + 0.55 * share, from + 0.85 * share),
    ]
    // The remainders mix the variants. The default three are a classic bullish MACD, a hidden
    // bearish RSI, and a classic bullish RSI that is still forming. The strength runs from 0.55 to
    // about 0.88 and starts again after five.
    return {
      indicator: k % 3 ? 'RSI' : 'MACD',
      kind: k % 3 === 1 ? 'hidden' : 'classic',
      direction: k % 2 ? 'bear' : 'bull',
      confirmation: k % 3 === 2 ? 'forming' : 'confirmed',
      startIndex: a.index,
      endIndex: b.index,
      startPrice: a.p,
      endPrice: b.p,
      startValue: 0,
      endValue: 0,
      strength: 0.55 + (k % 5) / 12,
    }
  }

  // Takes a high, a low and a high from 0.1–0.3, 0.35–0.55 and 0.6–0.8 of the stretch. These parts
  // do not overlap, which keeps the pivots in order of time. Whether the bars really form a double
  // top is not checked.
  function doubleTop(k: number, from: number, share: number): PatternStructure {
    const [a, neck, b] = (['high', 'low', 'high'] as const).map((side, n) =>
      pivot(side, from + (0.1 + n / 4) * share, from + (0.3 + n / 4) * share),
    )
    // The neckline is level, at the price of the low. The target lies as far below it as the
    // second top lies above: a neck at 95 and a top at 100 give 90.
    return {
      id: `structure-${k}`,
      pattern: 'double_top',
      direction: 'bearish',
      scale: 'medium',
      quality: 0.8,
      state: k % 2 ? 'confirmed' : 'expired',
      pivots: [
        { ...a!, role: 'top1' },
        { ...neck!, role: 'neck' },
        { ...b!, role: 'top2' },
      ],
      lines: [{ role: 'neckline', from: { t: a!.t, p: neck!.p }, to: { t: b!.t, p: neck!.p } }],
      levels: { breakout: neck!.p, target: 2 * neck!.p - b!.p, invalidation: b!.p },
      startT: a!.t,
      endT: b!.t,
      detectedAt: b!.t,
    }
  }

  // An odd k marks the highest bar of its stretch as a pending shooting star, an even k the lowest
  // as a confirmed hammer.
  function signal(k: number, from: number, share: number): CandleSignal {
    const { index, t } = pivot(k % 2 ? 'high' : 'low', from, from + share)
    return {
      id: `signal-${k}`,
      ...(k % 2
        ? { pattern: 'shooting_star', direction: 'bearish', state: 'pending' }
        : { pattern: 'hammer', direction: 'bullish', state: 'confirmed' }),
      bars: [t],
      context: 'after_decline',
      confirmedAt: 0,
      resolvedAt: 0,
      endIndex: index,
    }
  }

  function tradingRange(k: number, from: number, share: number): WyckoffStructure {
    // Maps 0 to 1 onto the middle 70 % of the stretch, which leaves a gap between neighbours. For
    // the second of two ranges, 0 becomes 0.575 and 1 becomes 0.925.
    const place = (part: number) => from + (0.15 + 0.7 * part) * share
    const timeAt = (part: number) => time[at(place(part))]!
    // Each phase ends at the very time at which the next begins. The events alternate between a
    // low and a high, one from each quarter, and since support and resistance are the extremes of
    // the same bars, no event lies outside the range.
    return {
      id: `range-${k}`,
      kind: k % 2 ? 'distribution' : 'accumulation',
      hypothesis: k % 2 === 1,
      phase: 'D',
      unproven: false,
      springMissing: false,
      confidence: 'medium',
      detectedAt: timeAt(0.5),
      state: 'forming',
      range: {
        startT: timeAt(0),
        endT: timeAt(1),
        support: pivot('low', place(0), place(1)).p,
        resistance: pivot('high', place(0), place(1)).p,
      },
      phases: (['A', 'B', 'C', 'D'] as const).map((phase, n) => ({
        phase,
        fromT: timeAt(n / 4),
        toT: timeAt((n + 1) / 4),
      })),
      events: (['sc', 'ar', 'spring', 'sos'] as const).map((type, n) => ({
        type,
        major: true,
        volumeRatio: 1,
        spreadAtr: 1,
        ...pivot(n % 2 ? 'high' : 'low', place(n / 4), place((n + 1) / 4)),
      })),
      levels: { invalidation: low[at(place(0))]!, measured1: high[at(place(1))]!, measured2: 0 },
    }
  }

  // Builds one annotation of each sort and returns the one for k, so the default count of eight
  // shows them all. The badge and the sixth label text have no position, so they belong to no bar.
  function annotation(k: number, from: number, share: number): AnalysisAnnotation {
    const position = at(from + share / 2)
    const detail = 'Price turned here three times in the last two hours, each time on rising volume.'
    const kinds: Omit<AnalysisAnnotation, 'id' | 'color'>[] = [
      {
        kind: 'range',
        startPosition: at(from + 0.2 * share),
        endPosition: at(from + share),
        text: 'Consolidation',
        detail,
      },
      { kind: 'hline', price: close[position]!, text: 'Support', detail },
      { kind: 'marker', position, text: 'Volume spike', signal: 'warn' },
      { kind: 'label', position, price: high[position]!, text: 'Pullback holds above the moving average' },
      { kind: 'priceband', price: low[position]!, startPosition: at(from), text: 'Demand' },
      { kind: 'badge', text: 'Trend: sideways' },
      { kind: 'label', text: 'Momentum is fading' },
      { kind: 'label', position, price: low[position]!, text: 'Range before a breakout' },
    ]
    // Past eight the sorts repeat under new ids: k = 9 is another support line, `annotation-9`.
    // The pinned ids go by k itself, not by the remainder, so they stay unique.
    return { ...kinds[k % kinds.length]!, id: PINNED_IDS[k] ?? `annotation-${k}`, color: COLORS[k % 3]! }
  }

  // Items 1, 2 and 3 are the three special kinds, and all others are bar marks. A larger count
  // therefore adds only bar marks, whose labels run from Top 1 to Top 9 and start again.
  function mark(k: number, from: number, share: number): ChartMark {
    const index = at(from + share / 2)
    const common = { id: `mark-${k}`, color: COLORS[k % 3]!, time: time[index]! }
    if (k === 1) return { ...common, kind: 'timescale', label: 'Earnings' }
    if (k === 2) return { ...common, kind: 'range', startTime: time[index]!, endTime: time[at(from + share)]! }
    if (k === 3) return { ...common, kind: 'hline', price: low[index]!, style: 'dashed', label: 'Cost' }
    return { ...common, kind: 'bar', position: k % 2 ? 'below' : 'above', label: `Top ${(k % 9) + 1}` }
  }

  // Counts how many of three earlier closes the bar has risen above; the rest count as short, an
  // equal close too. Two rises give 2 long and 1 short. Near the start an earlier bar may not
  // exist, and a comparison with undefined is false, so bar 0 has 3 short votes.
  function vote(index: number): ResonanceBarVote {
    const rises = [3, 8, 13].filter((back) => close[index]! > close[index - back]!).length
    return { state: 'mixed', longVotes: rises, shortVotes: 3 - rises, neutralVotes: 0, totalEnabledIndicators: 3 }
  }

  function notes(): AgentNotePane[] {
    // The value is read at the same bar as the time. It is undefined if the chart has no such
    // values.
    const point = (id: string, line: string, values: ArrayLike<number> | undefined, share: number, text: string) =>
      ({ id, kind: 'point', line, text, timeMs: time[at(share)]!, value: values?.[at(share)] }) as const
    // Looks among the sub-indicators the chart has now, and yields undefined for one that is not
    // there.
    const valuesOf = (type: string) => context.subIndicators.find((entry) => entry.type === type)?.result.values
    return [
      { target: { pane: 'volume' }, notes: [point('volume', 'volume', volume, 0.4, 'Heavy trading')] },
      {
        target: { pane: 'indicator', indicatorId: 'MACD' },
        notes: [
          { ...point('macd', 'dif', valuesOf('MACD')?.dif, 0.5, 'Golden cross'), tone: 'bullish' },
          { id: 'span', kind: 'span', timeMs: time[at(0.7)]!, toMs: time[at(0.85)]!, text: 'Fading' },
        ],
      },
      {
        target: { pane: 'indicator', indicatorId: 'RSI', params: {} },
        notes: [
          point('rsi', 'rsi', valuesOf('RSI')?.rsi, 0.45, 'Turning'),
          { id: 'zone', kind: 'zone', value: 70, toValue: 90, tone: 'bearish', text: 'Overbought' },
          { id: 'level', kind: 'hline', value: 20, tone: 'bullish', text: 'Earlier low' },
        ],
      },
    ]
  }

  // Nothing is computed until one of these is called. The votes cover all bars from index 0, so
  // that a vote's place in the list is its bar's index; the others keep to the window.
  return {
    marks: (count = 6) => several(count, mark),
    resonance: () => Array.from({ length: candles.length }, (_, index) => vote(index)),
    divergences: (count = 3) => several(count, divergence),
    annotations: (count = 8) => several(count, annotation),
    // There are two signals whatever the count, one of each pattern.
    patterns: (count = 2): PatternOverlay => ({
      structures: several(count, doubleTop),
      candles: several(2, signal),
      selectedId: null,
    }),
    // The primary id is that of the first structure, so it needs a count of at least 1 to match.
    wyckoff: (count = 2): WyckoffOverlay => ({
      structures: several(count, tradingRange),
      showAllEvents: false,
      labelMode: 'L1',
      primaryId: 'range-0',
      selectedId: null,
      highlight: null,
    }),
    notes,
  }
}
