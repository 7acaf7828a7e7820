/*
 * These tests check how the text and prices of an answer are derived from a turn: the order of its
 * key levels, the close from which their distances are measured, the place of the ladder, and
 * which evidence counts. Turns are built from samples and changed only where a case needs it. The
 * evidence validators live in a registry that the tests of this module share.
 */
import { expect, test } from 'vitest'
import { sampleRequest, sampleResearch, sampleTurn } from '#packages/core/agent/samples.testing.ts'
import { SAMPLE_EVIDENCE } from '#packages/core/agent/evidence/evidence.testing.ts'
import type { AnalysisEvidence, KeyLevel } from '#packages/core/agent/Turn.ts'
import { answerAsOf, composeAnswerText, groupKeyLevels, latestCloseFromFacts } from './answerSections.ts'
import { isValidAnalysisEvidence, registerEvidenceValidator } from './chartAgentRegistry.ts'

const level = (kind: KeyLevel['kind'], price: number): KeyLevel => ({ kind, price, label: '', evidenceIds: [] })

// Groups come as resistances, supports, others. Without a reference, resistances rise and supports
// fall. With 14.5, the resistance at 15 is 0.5 away and the one at 13 is 1.5 away, so 15 moves to
// the front. A reference of 0 counts as none, since a distance in percent can't be divided by it.
test.each([
  { reference: undefined, prices: [[13, 15], [12, 10], [11]] },
  { reference: 14.5, prices: [[15, 13], [12, 10], [11]] },
  { reference: 0, prices: [[13, 15], [12, 10], [11]] },
])('around $reference, key levels stand as $prices', ({ reference, prices }) => {
  const levels = [
    level('support', 10),
    level('other', 11),
    level('resistance', 15),
    level('support', 12),
    level('resistance', 13),
  ]
  const groups = groupKeyLevels(levels, reference)
  expect(groups.map((group) => group.levels.map(({ price }) => price))).toEqual(prices)
})

test.each([
  { instrumentId: 'cn.stock.sse.600519', close: 1700 },
  // Measured from the chart's price, each of its levels would stand at a wrong distance.
  { instrumentId: 'global.us-stock.infoway.aapl-us', close: undefined },
])('levels of $instrumentId are measured from $close', ({ instrumentId, close }) => {
  const report = { id: 'ref-9', kind: 'report', source: 'bars', quality: 'complete', instrumentId }
  // The level cites ref-9, so the instrument of that report decides whose close is wanted. The
  // research result is of the chart's own instrument, so it gives 1700 in the first case and is
  // filtered out in the second.
  const turn = sampleTurn(sampleRequest(), {
    researchResults: [sampleResearch()],
    analysisEvidence: [report as unknown as AnalysisEvidence],
    answerSections: {
      conclusion: '',
      keyLevels: [{ ...level('support', 10), evidenceIds: ['ref-9'] }],
      basis: [],
      risks: [],
      sources: [],
    },
  })
  expect(latestCloseFromFacts(turn)).toBe(close)
})

test('levels are measured from the close of the analysis that has found them, wherever the chart was scrolled to', () => {
  // Facts of a cited analysis are tried before those of the research, so 1850 wins. The comma has
  // to go before parsing, or the price would be read as 1.
  const report = { ...SAMPLE_EVIDENCE.multi_timeframe_summary, facts: [{ label: 'Close', value: '1,850.00' }] }
  const turn = sampleTurn(sampleRequest(), {
    researchResults: [sampleResearch()],
    analysisEvidence: [report as unknown as AnalysisEvidence],
    answerSections: {
      conclusion: '',
      keyLevels: [{ ...level('resistance', 1900), evidenceIds: [report.id] }],
      basis: [],
      risks: [],
      sources: [],
    },
  })
  expect(latestCloseFromFacts(turn)).toBe(1850)
})

// The two texts take different branches: one with a heading returns early, and a plain one could
// also get reasons, of which there are none here.
test.each(['It rises.', '### Trend\nIt rises.'])('the ladder of key levels follows the text "%s"', (interpretation) => {
  const sections = { conclusion: '', keyLevels: [level('support', 10)], basis: [], risks: [], sources: [] }
  const turn = sampleTurn(sampleRequest(), { answer: { interpretation, facts: [], unknowns: [] } })
  expect(composeAnswerText(turn, sections)).toBe(`${interpretation}\n\n[[key-levels]]`)
})

test('an item of an unknown kind needs a validator, and a faulty one never breaks its answer', () => {
  const item = { id: 'ref-1', kind: 'weather', source: 'news', quality: 'complete' } as AnalysisEvidence
  const before = isValidAnalysisEvidence(item)
  // A kind can be registered only once, so no other test in this module may register it again.
  registerEvidenceValidator('weather', ({ source }) => source === 'news')
  expect([before, isValidAnalysisEvidence(item)]).toEqual([false, true])
  const faulty = { id: 'ref-2', kind: 'daily_brief' } as AnalysisEvidence
  expect(answerAsOf(sampleTurn(sampleRequest(), { analysisEvidence: [faulty] }))).toBeUndefined()
})
