/*
 * Checks when an answer names its chart and how the label reads. The cases for `boundChartLabel`
 * change one sample turn at a time, and the last test calls `contextLabel` directly with a chosen
 * range.
 */
import { beforeEach, expect, test } from 'vitest'
import { SAMPLE_EVIDENCE } from '#packages/core/agent/evidence/evidence.testing.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { sampleRequest, sampleResearch, sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { boundChartLabel, contextLabel } from './contextLabel.ts'

const research = sampleResearch()
/**
 * The same research with another source, so that the source alone decides whether the chart is
 * named.
 */
const quotedElsewhere = { ...research, target: { ...research.target, source: 'named' as const } }
const timeframeOf = (instrumentId: string) => ({ ...SAMPLE_EVIDENCE.multi_timeframe_summary, instrumentId })

// Labels are translated, so the language has to be set before each test.
beforeEach(() => speak('en'))

// 'Moutai' comes from the research target; without one, the label falls back on the instrument's
// own name. The id in capitals checks that case is ignored in the comparison.
test.each<{ name: string; changes: Partial<Turn>; label: string | undefined }>([
  { name: 'figures of the chart', changes: { researchResults: [research] }, label: 'Moutai Daily' },
  { name: 'figures of another instrument', changes: { researchResults: [quotedElsewhere] }, label: undefined },
  {
    name: 'an analysis of its instrument',
    changes: { analysisEvidence: [timeframeOf('CN.stock.sse.600519')] },
    label: 'Lanchuan Spirits Daily',
  },
  {
    name: 'an analysis of another instrument',
    changes: { analysisEvidence: [timeframeOf('us.stock.aapl')] },
    label: undefined,
  },
  {
    name: 'a change of the chart',
    changes: { action: { type: 'add_indicator', state: 'executed' } as unknown as AgentAction },
    label: 'Lanchuan Spirits Daily',
  },
  { name: 'nothing of the market', changes: {}, label: undefined },
])('an answer with $name names the chart "$label"', ({ changes, label }) => {
  expect(boundChartLabel(sampleTurn(sampleRequest(), changes))).toBe(label)
})

test('chosen bars have the times that the chart gives them', () => {
  // The fixed offset keeps the times independent of the machine's time zone.
  const at = (time: string) => Date.parse(`2026-06-18T${time}+08:00`)
  const selectedRange = { fromMs: at('09:30'), toMs: at('14:00') }
  const context = { ...sampleTurn(sampleRequest(), {}).context!, interval: '1h', selectedRange }
  // Both ends read one bar later than they were given: with 1h bars, 09:30 shows as 10:30 and
  // 14:00 as 15:00.
  expect(contextLabel(context)).toContain('2026-06-18 10:30 to 2026-06-18 15:00')
})
