/*
 * Tests the checks that stand between the agent's records and the code that uses them: the hash
 * and the validity of a chart context, the match of an answer with its request, the evidence of an
 * answer and the rows of quotes. Nearly all cases start from a sample that passes and lay a small
 * change over it, so a failing row points at the rule for that change. The tables give the name,
 * the changes and the expected result, in this order.
 */
import { expect, test } from 'vitest'
import { hashAgentContext, isAgentChartContext, type AgentChartContext } from './AgentChartContext.ts'
import { findInvalidCards, isValidQuoteRow } from './evidenceChecks.ts'
import { sampleContext, samplePicture, sampleRequest, sampleResearch, sampleTurn, TURN_ID } from './samples.testing.ts'
import type { DatasetEvidence, Turn } from './Turn.ts'
import { validateAgentTurn } from './validateAgentTurn.ts'

test('a context hashes alike everywhere, whatever the order of its fields and whatever else it holds', () => {
  // Taking out two fields and adding them again at the end changes the order in which the object
  // lists them. The ends of the range are swapped too, and `note` is a field that must not reach
  // the hash.
  const { chartId, instrumentId, ...rest } = sampleContext()
  const shuffled = { note: 'ignored', selectedRange: { toMs: 20, fromMs: 10 }, ...rest, instrumentId, chartId }
  // Made with another program from {"chartId":"chart-0","instrumentId":"cn.stock.sse.600519","interval":"1d",
  // "adjustment":"qfq","visibleFromMs":1,"visibleToMs":30,"selectedRange":{"fromMs":10,"toMs":20}} without the break.
  const expected = '6ec3d53ac6d753dfa569bc9150d68d6406cf9d5c536417cdc50e4923ad205a32'
  // Comparing with a fixed hash, and not with a second call, also catches a change of the hashed
  // text itself, such as another order of fields, which two calls would share.
  expect(hashAgentContext(shuffled as AgentChartContext)).toBe(expected)
  expect(hashAgentContext(sampleContext({ replayCutoffMs: 30 }))).not.toBe(hashAgentContext(sampleContext()))
})

// The sample shows the bars from 1 to 30. A chosen range may touch both ends, so 1 to 30 passes
// and 31 is too far. With `visibleToMs` at 1 the visible range starts and ends at once, which is
// refused.
test.each<[string, object, boolean]>([
  ['a range inside the visible one', { selectedRange: { fromMs: 1, toMs: 30 } }, true],
  ['a range that leaves it', { selectedRange: { fromMs: 1, toMs: 31 } }, false],
  ['an empty range', { visibleToMs: 1 }, false],
  ['a tenth chart', { chartId: 'chart-10' }, false],
  ['an id in upper case', { instrumentId: 'CN.STOCK' }, false],
  ['a cut-off of 0', { replayCutoffMs: 0 }, false],
])('a context with %s: %s', (_name, changes, isValid) => {
  expect(isAgentChartContext({ ...sampleContext(), ...changes })).toBe(isValid)
})

const PICTURES = [samplePicture(1), samplePicture(2)]
const RANGE = { fromMs: 10, toMs: 20 }
const marking = { mode: 'mark_key_levels', sourceTurnId: TURN_ID } as const

// The first object changes the request, the second the answer to it. The question has to match to
// the last space. A missing context doesn't equal null, yet an empty list of pictures equals none.
// An answer may carry a cut-off that the request lacks, but not a range or a source turn that it
// lacks.
test.each<[string, object, object, boolean]>([
  ['an earlier cut-off', {}, { context: sampleContext({ replayCutoffMs: 20 }) }, true],
  ['another conversation', { conversationId: 'other' }, { conversationId: 'conversation-1' }, false],
  ['another question', {}, { question: 'How does it stand? ' }, false],
  ['another timeframe', {}, { context: sampleContext({ interval: '1h' }) }, false],
  ['the chosen bars', { context: sampleContext({ selectedRange: RANGE }) }, {}, true],
  ['bars that nobody chose', {}, { context: sampleContext({ selectedRange: RANGE }) }, false],
  ['no context for a question about none', { context: null }, { context: undefined }, false],
  ['pictures in another order', { attachments: PICTURES }, { attachments: PICTURES.toReversed() }, false],
  ['an empty list of pictures', {}, { attachments: [] }, true],
  ['the source that it was asked for', marking, marking, true],
  ['a source that it was not asked for', { mode: 'mark_key_levels' }, marking, false],
])('an answer with %s', (_name, asked, answered, isValid) => {
  // The turn is built from the request that was already changed, so the two agree until `answered`
  // is laid over the turn.
  const request = sampleRequest(asked)
  const turn = { ...sampleTurn(request), ...answered }
  // The validator returns null for a sound turn and otherwise a code, not a boolean.
  expect(validateAgentTurn(turn, request)).toBe(isValid ? null : 'invalid_turn')
})

const dataset: DatasetEvidence = {
  id: 'ref-2',
  dataset: 'daily_basic',
  label: '',
  source: '',
  scopeNote: '',
  retrievedAt: '2024-03-05T02:00:00Z',
  cutoffDate: '20240304',
  query: {},
  quality: 'partial',
  limitReached: false,
  columns: [{ key: 'pe', label: 'P/E', unit: '', kind: 'number' }],
  rows: [[31.5], [null]],
}
const web = { id: 'w1', items: [] }
const research = sampleResearch()
/**
 * Changes the target and leaves the evidence as it was.
 */
const onTarget = (changes: object) => ({
  researchResults: [sampleResearch({ target: { ...research.target, ...changes } })],
})
const instrumentId = 'CN.STOCK.SSE.600519'
/**
 * Target and evidence are changed together, so they still agree with each other. The case passes
 * only if the comparison with the chart ignores upper and lower case.
 */
const shouted = { target: { ...research.target, instrumentId }, evidence: { ...research.evidence!, instrumentId } }

// An id may occur twice if both records have the same content: the copy of the data set passes,
// while the one with 31.4 in place of 31.5 doesn't. The result names the faulty fields of the turn
// in a fixed order, and one fault doesn't hide the next.
test.each<[string, object, string[]]>([
  ['sound research', { researchResults: [research] }, []],
  ['research on the chart, spelt in upper case', { researchResults: [sampleResearch(shouted)] }, []],
  ['research on another timeframe of the chart', onTarget({ interval: '1h' }), ['researchResults']],
  [
    'an id that names the evidence of two ranges',
    { researchResults: [research, { ...research, target: { ...research.target, toMs: 29 } }] },
    ['researchResults'],
  ],
  ['a fact without evidence', { researchResults: [{ ...research, evidence: undefined }] }, ['researchResults']],
  ['a data set twice', { datasetEvidence: [dataset, { ...dataset }] }, []],
  ['two data sets with one id', { datasetEvidence: [dataset, { ...dataset, rows: [[31.4]] }] }, ['datasetEvidence']],
  ['a text among numbers', { datasetEvidence: [{ ...dataset, rows: [['31.5']] }] }, ['datasetEvidence']],
  [
    'several faults',
    { webEvidence: [web], answerSections: { keyLevels: [{ sourceType: 'hearsay' }] } },
    ['webEvidence', 'answerSections'],
  ],
])('%s', (_name, changes, expected) => {
  expect(findInvalidCards({ ...sampleTurn(), ...changes } as Turn)).toEqual(expected)
})

/**
 * The rows below replace `last` and add `state`. An unavailable quote must have null as its price,
 * though the other figures may stay.
 */
const quote = { instrumentId: 'x', name: '', asOfMs: 1, last: 9, changePct: 1, open: 9, high: 9, low: 9, volume: null }
test.each([
  ['ready', 9, true],
  ['stale', 9, true],
  ['unavailable', null, true],
  ['unavailable', 9, false],
])('a quote that is %s with the price %s: %s', (state, last, isValid) => {
  expect(isValidQuoteRow({ ...quote, state, last })).toBe(isValid)
})
