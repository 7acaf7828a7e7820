/*
 * Pins down which agent notes pass validation, from the panel a note is about, through a single
 * note, to a whole group. Two tables feed one value per row to a type guard and compare the
 * boolean it returns. The last test builds groups whose notes are each valid alone, so the result
 * depends on the rules that span a group.
 */
import { expect, test } from 'vitest'
import { shapeIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { TURN_ID } from '#packages/core/agent/samples.testing.ts'
import { isValidAgentIndicatorNote, isValidAgentNotePane, isValidIndicatorNoteEvidence } from './agentNoteChecks.ts'
import type { AgentNoteTarget } from './agentNotes.ts'

const VOLUME: AgentNoteTarget = { pane: 'volume' }
const RSI: AgentNoteTarget = { pane: 'indicator', indicatorId: 'RSI', params: { period: 14 } }
/**
 * Single notes share this id, since repeated ids matter only within a group.
 */
const id = shapeIdOf(TURN_ID, 1)

/**
 * Names such as p0 and the value 1 are within their own limits, so only the number of entries can
 * decide: 16 pass, 17 fail.
 */
const keys = (count: number) => Object.fromEntries(Array.from({ length: count }, (_, index) => [`p${index}`, 1]))

// The refused sizes lie one above their limits: 41 for a name of 40, 65 for a text of 64, 11 for a
// list of 10.
test.each<[string, unknown, boolean]>([
  ['the volume', VOLUME, true],
  ['an indicator with parameters', RSI, true],
  ['the volume with an indicator', { ...VOLUME, indicatorId: 'RSI' }, false],
  ['an unknown indicator', { pane: 'indicator', indicatorId: 'NOPE' }, false],
  ['a field of another version', { ...RSI, since: 1 }, false],
  ['16 parameters', { ...RSI, params: keys(16) }, true],
  ['17 parameters', { ...RSI, params: keys(17) }, false],
  ['a long parameter name', { ...RSI, params: { ['k'.repeat(41)]: 1 } }, false],
  ['a long parameter text', { ...RSI, params: { source: 's'.repeat(65) } }, false],
  ['a list of eleven', { ...RSI, params: { periods: Array<number>(11).fill(5) } }, false],
])('notes can be about %s: %s', (_, target, isValid) => expect(isValidAgentNotePane(target)).toBe(isValid))

// A row's own `id` replaces the shared one, because `note` is spread after it. Ends must lie
// strictly beyond starts: with `timeMs` 5, a `toMs` of 5 fails and 6 passes.
test.each<[string, Record<string, unknown>, AgentNoteTarget, boolean]>([
  ['a point', { kind: 'point', timeMs: 5, line: 'RSI', value: 71, text: 'Hot' }, RSI, true],
  ['a point without text', { kind: 'point', timeMs: 5, line: 'RSI', value: 71 }, RSI, false],
  [
    'a point on a line of another indicator',
    { kind: 'point', timeMs: 5, line: 'DIF', value: 1, text: 'a' },
    RSI,
    false,
  ],
  ['a point on the volume', { kind: 'point', timeMs: 5, line: 'volume', value: 1, text: 'Busy' }, VOLUME, true],
  [
    'a point whose text names the buyer',
    { kind: 'point', timeMs: 5, line: 'volume', value: 1, text: '主力买入' },
    VOLUME,
    false,
  ],
  ['a level', { kind: 'hline', value: 70, tone: 'bearish' }, RSI, true],
  ['a level with a time', { kind: 'hline', value: 70, timeMs: 5 }, RSI, false],
  ['an empty zone', { kind: 'zone', value: 70, toValue: 70 }, RSI, false],
  ['a zone', { kind: 'zone', value: 70, toValue: 80 }, RSI, true],
  ['a span that ends where it starts', { kind: 'span', timeMs: 5, toMs: 5 }, RSI, false],
  ['a span', { kind: 'span', timeMs: 5, toMs: 6 }, RSI, true],
  ['an unknown tone', { kind: 'hline', value: 70, tone: 'loud' }, RSI, false],
  ["a drawing's id of the user", { id: 'drawing_1', kind: 'hline', value: 70 }, RSI, false],
])('%s', (_, note, target, isValid) => expect(isValidAgentIndicatorNote({ id, ...note }, target)).toBe(isValid))

test('evidence is refused for a repeated id, for a kind that is used too often, and for too many notes', () => {
  // By default each note's position numbers its id, which keeps ids distinct; passing [1, 1] makes
  // two equal. Any kind but `hline` gets the fields of a span.
  const evidence = (kinds: string[], numbers = kinds.map((_, index) => index)) => ({
    kind: 'indicator_note',
    evidenceId: 'ref-1',
    target: RSI,
    notes: kinds.map((kind, index) => ({
      id: shapeIdOf(TURN_ID, numbers[index]!),
      kind,
      ...(kind === 'hline' ? { value: 1 } : { timeMs: 1, toMs: 2 }),
    })),
  })
  const lines = (count: number) => Array<string>(count).fill('hline')
  // Five levels stay below the total of 8 notes, so it is the cap of 4 per `hline` that refuses
  // them. Four levels and a span are also five notes, yet pass.
  expect({
    sound: isValidIndicatorNoteEvidence(evidence([...lines(4), 'span'])),
    repeated: isValidIndicatorNoteEvidence(evidence(lines(2), [1, 1])),
    fiveLevels: isValidIndicatorNoteEvidence(evidence(lines(5))),
    empty: isValidIndicatorNoteEvidence(evidence([])),
  }).toEqual({ sound: true, repeated: false, fiveLevels: false, empty: false })
})
