/*
 * Tests the evidence guards through `isKnownEvidence`, and the backtest notes by writing a
 * sentence and recognising it again. The samples are the common ground: the first test shows that
 * they pass as they are, and the later ones copy a sample and alter it, so that a refusal comes
 * from the alteration.
 */
import { expect, test } from 'vitest'
import { isKnownEvidence, type EvidenceKind } from './analysisEvidence.ts'
import { BACKTEST_NOTE_PATTERNS, writeBacktestNote } from './backtestNotes.ts'
import { SAMPLE_EVIDENCE } from './evidence.testing.ts'

const KINDS = Object.keys(SAMPLE_EVIDENCE) as EvidenceKind[]

/** A text that no field may hold, because it is too long for those that hold texts. */
const WRONG_VALUES = [Number.NaN, { deep: JSON.parse('['.repeat(5000) + ']'.repeat(5000)) as unknown }, [null]]

// Fields are taken from the sample, so an optional field is tried only if the sample holds it.
test.each(KINDS)('%s: a sound item passes, and a value of another type in any field refuses it', (kind) => {
  const item = SAMPLE_EVIDENCE[kind]
  expect(isKnownEvidence(item)).toBe(true)
  // Collects the names of fields that let a wrong value through, so that a failure says which. A
  // name comes up once for each such value, hence the sets below.
  const accepted = Object.keys(item).flatMap((field) =>
    WRONG_VALUES.filter((value) => isKnownEvidence({ ...item, [field]: value })).map(() => field),
  )
  // Whatever an indicator was set to is shown as it is.
  expect(new Set(accepted)).toEqual(new Set(kind === 'indicator_values' ? ['params'] : []))
})

const { reference, strategy_backtest: backtest, structure_analysis: structure } = SAMPLE_EVIDENCE
/**
 * The row cases below count on three columns, the third of percentages. Null passes in any column,
 * so in `[null, null, '10']` only the text can fail.
 */
const [section] = reference.sections
/**
 * Replaces the set alone; rows and `asOf` stay the sample's.
 */
const selecting = (selected: string[], primary = '1d') => ({
  timeframeSet: { selected, primary, requestedPrimary: primary },
})

test.each<[string, object]>([
  ['a kind that nobody knows', { ...reference, kind: 'rumour' }],
  ['the name of a member of every object', { ...reference, kind: 'constructor' }],
  ['two sections with one id', { ...reference, sections: [section, section] }],
  ['a title of 61 characters', { ...reference, title: 'x'.repeat(61) }],
  ['a row with a cell too few', { ...reference, sections: [{ ...section, rows: [[null, null]] }] }],
  ['a text among percentages', { ...reference, sections: [{ ...section, rows: [[null, null, '10']] }] }],
  ['a hash in upper case', { ...backtest, codeSha256: 'A'.repeat(64) }],
  ['a warning of 201 characters', { ...backtest, warnings: ['x'.repeat(201)] }],
  ['a timeframe twice', { ...structure, ...selecting(['1d', '1d']) }],
  ['a primary timeframe that was not chosen', { ...structure, ...selecting(['1d', '1w'], '1h') }],
  ['a split without its sides', { ...structure, resonance: { code: 'split' } }],
  ['the first rules with the fields of the second', { ...structure, rulesVersion: 1 }],
])('%s is refused', (_name, item) => {
  expect(isKnownEvidence(item)).toBe(false)
})

test('an analysis by the first rules still passes, with and without its strength', () => {
  // Without `rulesVersion` the item is checked by the first rules, which also want `asOf.interval`
  // to be "1d". That stays as the sample has it.
  const {
    timeframeSet: _set,
    rulesVersion: _version,
    ...rest
  } = structure as typeof structure & Record<string, unknown>
  const [row] = structure.timeframes
  const first = {
    ...rest,
    strength: null,
    resonance: { code: 'higher', direction: 'up' },
    timeframes: [row, { ...row, interval: '1w' }, { ...row, interval: '1mo' }],
  }
  expect(isKnownEvidence(first)).toBe(true)
  // The first rules take exactly three timeframes, and this leaves two.
  expect(isKnownEvidence({ ...first, timeframes: first.timeframes.slice(1) })).toBe(false)
})

test.each([
  ['defaultSize', '12.5', 'chartAgent.backtest.position.default'],
  ['declaredFixed', '100', 'chartAgent.backtest.position.declaredFixed'],
  ['commissionPerOrder', '5 CNY', 'chartAgent.backtest.commission.perOrder'],
] as const)('the page recognises the note "%s" with its value', (name, value, key) => {
  const sentence = writeBacktestNote(name, value)
  // Takes the first pattern that matches, as the order of the patterns is part of what is tested.
  const found = BACKTEST_NOTE_PATTERNS.find(({ pattern }) => pattern.test(sentence))
  expect({ key: found?.key, value: found?.pattern.exec(sentence)?.[1] }).toEqual({ key, value })
})
