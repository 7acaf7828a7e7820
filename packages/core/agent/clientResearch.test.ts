/*
 * Runs two tables of cases, one against the check of a research snapshot and one against the check
 * of what key levels cite. In the first, a good snapshot is accepted in the same test that refuses
 * its faulty counterpart. In the second, one turn holds evidence ids that each stand for a
 * situation, and the cases vary which ids the key levels cite, or take the context away.
 */
import { expect, test } from 'vitest'
import { checkKeyLevelSources } from './checkKeyLevelSources.ts'
import { CLIENT_RESEARCH_LIMITS, isClientResearchOf, type ClientResearchSnapshot } from './clientResearch.ts'
import { sampleContext, sampleRequest, sampleTurn } from './samples.testing.ts'
import type { AnalysisEvidence, InstrumentEvidence, KeyLevel, Turn } from './Turn.ts'

const point = { type: '1buy', barMs: 5, price: 10 } as const
const snapshot: ClientResearchSnapshot = {
  chartId: 'chart-0',
  instrumentId: sampleContext().instrumentId,
  interval: '1d',
  capturedAtMs: 10,
  tools: [{ tool: 'CHANLUN', state: 'open' }],
  results: [
    {
      kind: 'chanlun',
      engine: 'chanlun/standard/theory',
      fromMs: 1,
      toMs: 9,
      barCount: 9,
      data: { trend: 'up', strokes: [], segments: [], pivots: [], points: [point] },
    },
  ],
}
const [result] = snapshot.results
/**
 * Both spreads are shallow, so the members that a case does not name keep their good values and
 * cannot cause the refusal.
 */
const withData = (data: object) => ({ ...snapshot, results: [{ ...result, data: { ...result!.data, ...data } }] })

// "toString" is a name that objects inherit, so a lookup of kinds that did not ask for own keys
// would find a function there. The backwards span starts at 10 and ends at 9.
test.each<[fault: string, value: unknown]>([
  ['no record', null],
  ['another chart', { ...snapshot, chartId: 'chart-1' }],
  ['another timeframe', { ...snapshot, interval: '1w' }],
  ['two results of a kind', { ...snapshot, results: [result, result] }],
  ['an unknown kind', { ...snapshot, results: [{ ...result, kind: 'toString' }] }],
  ['a span that runs backwards', { ...snapshot, results: [{ ...result, fromMs: 10 }] }],
  ['a long name of its engine', { ...snapshot, results: [{ ...result, engine: 'x'.repeat(81) }] }],
  ['too many points', withData({ points: Array(CLIENT_RESEARCH_LIMITS.points.maxItems + 1).fill(point) })],
  ['a price that is none', withData({ points: [{ ...point, price: null }] })],
])('a snapshot with %s is refused', (_, value) => {
  // Without this line, a fault in the shared snapshot would make the cases below pass for the
  // wrong reason.
  expect(isClientResearchOf(sampleContext(), snapshot)).toBe(true)
  expect(isClientResearchOf(sampleContext(), value)).toBe(false)
})

const OWN = sampleContext().instrumentId
const evidence = (id: string, instrumentId: string): InstrumentEvidence => ({ id, instrumentId })
const citing = (...evidenceIds: string[]): KeyLevel => ({ price: 1, label: '', kind: 'other', evidenceIds })

// The id "none" belongs to no evidence and adds nothing, so the level that also cites "own" still
// counts as a match.
test.each<{ cited: KeyLevel[]; found: string; changes?: Partial<Turn> }>([
  { cited: [citing('own'), citing('own', 'none')], found: 'match' },
  { cited: [citing('own'), citing('other')], found: 'mismatch' },
  { cited: [citing('own'), citing('web')], found: 'unknown' },
  // Two instruments share the id, so nobody can tell which one is meant.
  { cited: [citing('both')], found: 'unknown' },
  { cited: [], found: 'unknown' },
  { cited: [citing('own')], found: 'unknown', changes: { context: null } },
])('key levels that cite $cited are a $found', ({ cited, found, changes }) => {
  // "both" stands for OWN in the set and for "x" in the analysis evidence, which leaves it with no
  // instrument.
  const turn = sampleTurn(sampleRequest(), {
    evidence: { id: 'own', instrumentId: OWN },
    evidenceSet: [evidence('other', 'x'), evidence('both', OWN)],
    analysisEvidence: [{ ...evidence('both', 'x'), kind: 'x', source: '', quality: 'complete' } as AnalysisEvidence],
    webEvidence: [{ id: 'web' }] as Turn['webEvidence'],
    answerSections: { keyLevels: cited, basis: [], risks: [], sources: [] },
    ...changes,
  })
  expect(checkKeyLevelSources(turn)).toBe(found)
})
