/*
 * Draws made-up instruments beside the chart's own bars, to show how comparison lines cope with
 * series that start late, end early or share no time at all. The chosen case supplies one function
 * per line, and each cuts or shifts the generated bars before they reach the chart.
 */
import type { ComparisonInput } from '#chart/engine/bars/comparisons.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import type { ChartController } from '#chart/engine/ChartController.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { Choice, Section, type SectionProps } from '#showcase/chart/controls/controls.tsx'

const COMPARED_BARS = 5000
const COLORS = ['#d6a245', '#53aec6']
const YEAR_MS = 365 * DAY_MS

/** What each line keeps of its bars. */
const CASES = {
  none: [],
  one: [(bars) => bars],
  two: [(bars) => bars, (bars) => bars],
  'starts late': [(bars) => bars.slice(-40)],
  'ends early': [(bars) => bars.slice(0, -40)],
  'no shared bar': [(bars) => bars.map((bar) => ({ ...bar, time: bar.time + 50 * YEAR_MS }))],
} satisfies Record<string, ((bars: Candle[]) => Candle[])[]>

type CaseName = keyof typeof CASES

export function ComparisonSection({ chart }: SectionProps) {
  return (
    <Section title="Comparison">
      <Choice
        name="compare"
        label="Compare with"
        options={Object.keys(CASES) as CaseName[]}
        apply={(name) => chart.setComparisonSeries(comparisonsOf(chart, name))}
      />
    </Section>
  )
}

/** Made-up instruments on the times of the bars that are loaded now. */
function comparisonsOf(chart: ChartController, name: CaseName): ComparisonInput[] {
  const { currentMarket: market, currentSymbolCode: code, viewport } = chart.getContext()
  // Taken once per call: bars that load later get no counterpart until the choice is applied
  // again.
  const times = viewport.getAllCandles().time.slice(-COMPARED_BARS)
  return CASES[name].map((keep, n) => {
    // Bars are paired with times by position, so the count must equal the number of times. The
    // seed differs per line, and `COLORS` has to hold a colour for each line of a case.
    const bars = generateBars({ count: times.length, seed: 20 + n }).map((bar, i) => ({ ...bar, time: times[i]! }))
    return { id: `peer-${n}`, label: `Peer ${n + 1}`, color: COLORS[n]!, market, code, candles: keep(bars) }
  })
}
