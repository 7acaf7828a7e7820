/*
 * Checks the texts that canvases show, against a sample catalog and library: conditions, block
 * lines, the sections of an answer page, the label of a result and the line of a step. The tables
 * pair an input with the exact English line it must give. Other tests cover which fields can be
 * compared and how search results are ordered, and the last goes through the languages.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import type { Locale } from '#app/i18n/locale.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { NO_CONSENT } from '#local-services/operations/canvases/answers/chooseAuthor.ts'
import { newBlock, type CanvasRole } from '#packages/core/canvas/CanvasBlock.ts'
import type { ConditionGroup, ConditionLeaf, ConditionNode, ConditionRhs } from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT } from '#packages/core/canvas/conditionTree.ts'
import { comparableFields } from '#packages/core/canvas/FieldCatalog.ts'
import type { ReviewCanvasRun, ReviewRunStep } from '#packages/core/canvas/ReviewCanvas.ts'
import { blockLine, canvasRunBlocker } from './blockTexts.ts'
import { CATALOG, leafOf, LIBRARY, runOf, sampleDraft } from './canvases.testing.ts'
import { conditionText, findField } from './conditionText.ts'
import { answerNotes } from './results/answerNotes.ts'
import { composeRunSections } from './results/composeRunSections.ts'
import { runWhenLabel } from './runTimes.ts'
import { stepStatusLabel } from './runs/stepStatusLabel.ts'
import { searchCatalogFields } from './searchCatalogFields.ts'

// The last test changes the language, so each test sets its own. Returning the promise makes the
// runner wait for it.
beforeEach(() => speak('en'))

const ownAverage: ConditionRhs = { mode: 'selfAvg', field: null, n: 5, scale: 2, offset: 0 }
const otherSide = (rhs: ConditionRhs) => leafOf('c', 'volume', 'gte', { value: null, rhs })

// The unit belongs to the field: a `worth` of 1 to 500 counts in units of 100M, and so reads as
// 100M ~ 50B. A scale of 2 with an offset of −1.5 reads as "× 2 − 1.5", while an offset of 0 isn't
// written.
test.each<[leaf: ConditionLeaf, text: string]>([
  [leafOf('c', 'turnover', 'gt', { value: 3 }), 'Turnover rate > 3%'],
  [leafOf('c', 'turnover', 'between', { range: [1, 2.5], value: null }), 'Turnover rate between 1 ~ 2.5%'],
  [leafOf('c', 'changeOver', 'gt', { field: { id: 'changeOver', args: [20] }, value: 5 }), '20-day change > 5%'],
  [leafOf('c', 'worth', 'between', { range: [1, 500], value: null }), 'Market value between 100M ~ 50B'],
  [
    leafOf('c', 'changeOver', 'between', { field: { id: 'changeOver', args: [20] }, range: [-10, 60], value: null }),
    '20-day change between −10 ~ 60%',
  ],
  [leafOf('c', 'unlocks', 'withinNext', { value: 5 }), 'Share unlock in the next 5 days'],
  [leafOf('c', 'industry', 'in', { value: ['Banks', 'Gone'] }), 'Industry is one of Banks, Gone'],
  [leafOf('c', 'industry', 'notIn'), 'Industry is none of nothing chosen'],
  [leafOf('c', 'limitUp', 'isFalse'), 'not Limit-up today'],
  [otherSide(ownAverage), 'Volume ≥ own 5-bar average × 2'],
  [otherSide({ ...ownAverage, offset: -1.5 }), 'Volume ≥ own 5-bar average × 2 − 1.5'],
  [
    leafOf('c', 'turnover', 'lte', { value: null, rank: { within: 'market', top: 20, pct: null } }),
    'Turnover rate among the first 20 of the market',
  ],
  [
    leafOf('c', 'close', 'gt', { field: { id: 'close', args: [], tf: ['1d', '1w'] } }),
    'Close > 0 CNY · Daily + Weekly',
  ],
  [leafOf('c', 'gone', 'gt', { value: 1, label: 'Strong today' }), 'Strong today'],
])('a condition reads in a line', (leaf, text) => {
  expect(conditionText(t, CATALOG, leaf)).toBe(text)
})

const turnover = leafOf('a', 'turnover', 'gt', { value: 3 })
const limitUp = leafOf('b', 'limitUp', 'isTrue')
/**
 * With `gt` the rank reads as a place beyond 20. With `lte`, in the table above, it reads as being
 * among the first 20.
 */
const first20 = leafOf('c', 'turnover', 'gt', { value: null, rank: { within: 'market', top: 20, pct: null } })
/**
 * `EMPTY_ROOT` supplies the remaining fields of a group, so a case names only its operator and
 * children.
 */
const group = (op: ConditionGroup['op'], ...children: ConditionNode[]): ConditionGroup => ({
  ...EMPTY_ROOT,
  op,
  children,
})

// Two children are written out, and of the rest the leaves are counted, not the groups: the last
// case leaves one group of three, and ends in "3 more". A disabled leaf is left out, and an `all`
// group of one leaf gets no brackets.
test.each([
  { where: group('all', group('not', limitUp)), line: 'not (Limit-up today)' },
  { where: group('any', turnover, limitUp), line: 'Turnover rate > 3% or Limit-up today' },
  {
    where: group('all', turnover, group('any', limitUp, group('all', turnover, first20)), limitUp, turnover),
    line: 'Turnover rate > 3%, Limit-up today or (Turnover rate > 3%, Turnover rate place in the market > 20) and 2 more',
  },
  { where: group('all', { ...limitUp, disabled: true }, group('all', turnover)), line: 'Turnover rate > 3%' },
  {
    where: group('all', turnover, limitUp, group('any', turnover, first20, limitUp)),
    line: 'Turnover rate > 3%, Limit-up today and 3 more',
  },
])('a filter’s card reads "$line"', ({ where, line }) => {
  expect(blockLine(t, LIBRARY, CATALOG, { ...newBlock([], 'filter'), where })).toBe(line)
})

test('each block says what it does, and the first gap keeps the canvas from running', () => {
  const { blocks } = sampleDraft()
  expect(blocks.map((block) => blockLine(t, LIBRARY, CATALOG, block))).toEqual([
    'Whole market',
    'Turnover rate > 3%, Close > MA 20',
    'First 10 by Turnover rate',
    'What do they share, and what could end it?',
  ])
  const blank = newBlock(blocks, 'prompt')
  expect(canvasRunBlocker(t, LIBRARY, blocks)).toBeNull()
  expect(canvasRunBlocker(t, LIBRARY, [...blocks, blank])?.uid).toBe(blank.uid)
  // Here the gap is the missing question, which belongs to no block. A null `uid` still proves
  // that there is a blocker, since without one the expression would be undefined.
  expect(canvasRunBlocker(t, LIBRARY, blocks.slice(0, 3))?.uid).toBeNull()
})

test('an average can be compared with one of another period', () => {
  const comparedWith = (id: string) => comparableFields(CATALOG, findField(CATALOG, id)!).map((field) => field.id)
  expect({ close: comparedWith('close'), ma: comparedWith('ma') }).toEqual({ close: ['ma'], ma: ['close', 'ma'] })
})

test.each([
  { query: 'clo', found: ['close'] },
  { query: 'ACTIVITY', found: ['turnover'] },
  { query: 'stocks', found: [] },
  { query: ' ', found: [] },
  { query: 's', found: ['unlocks', 'close', 'industry'] },
  // Of those that match as well, one that can't be used comes last.
  { query: 'u', found: ['turnover', 'volume', 'limitUp', 'industry', 'worth', 'unlocks'] },
])('a search for "$query" finds the best match first', ({ query, found }) => {
  // `unlocks` can't be used, which adds 0.5. For "s" it matches at the start and scores 1.5, still
  // ahead of the 2 of names that only contain it. For "u" it scores 2.5 and falls behind the
  // others at 2, which keep the catalog's order because the sort is stable.
  expect(searchCatalogFields(CATALOG, query).map(({ id }) => id)).toEqual(found)
})

test('one page for several prompts says which of them it answers, and what a filter has kept', () => {
  const { blocks, answers } = runOf({ ...sampleDraft(), version: 1 })
  const more = [0, 1, 2].map((index) =>
    newBlock(blocks, 'prompt', { name: ['Risks', 'Leaders', 'Keep the quiet'][index]! }),
  )
  const [written] = answers
  // A filter's answer gets no section. Its 12 kept and 28 removed make the "12 of 40" of the line,
  // and the blank note adds no line.
  const filtered = { ...written!, uid: more[2]!.uid, mode: 'filter' as const, kept: 12, removed: 28, notes: [' '] }
  // One answer stands for two prompts here: the sample's own and Risks.
  const covers = [blocks.at(-1)!.uid, more[0]!.uid]
  const shared = { ...written!, covers }
  const own = { ...written!, uid: more[1]!.uid, title: 'Leaders' }
  const run = { layout: 'composed' as const, blocks: [...blocks, ...more], answers: [shared, own, filtered] }
  const page = composeRunSections(run, t)!
  // The second section lists no names, as its title is already that of its prompt. `covered` adds
  // the 2 prompts of the shared answer and the 1 of Leaders, without the filter.
  expect({ ...page, sections: page.sections.map(({ names }) => names) }).toEqual({
    sections: [['Common ground', 'Risks'], []],
    covered: 3,
    filterLines: ['As you asked, 12 of 40 stocks were kept'],
  })
})

test.each<Pick<ReviewCanvasRun, 'session'> & { finishedAt?: string; text: string }>([
  { session: null, text: 'Dec 15 close' },
  { session: 'prevClose', text: "Figures of the Dec 15 close (today's are complete after 19:30)" },
  { session: 'closedDay', text: 'Figures of the Dec 15 close' },
  // On a later day, nothing of that day is still to come.
  { session: 'prevClose', finishedAt: '2020-12-16T04:00:00Z', text: 'Figures of the Dec 15 close · finished 12:00' },
  {
    session: 'prevClose',
    finishedAt: '2026-12-16T04:00:00Z',
    text: "Figures of the Dec 15 close (today's are complete after 19:30) · finished 12:00",
  },
])('a result says which close it rests on ($session $finishedAt)', ({ session, finishedAt = null, text }) => {
  // In Beijing this is 14:00 on 16 December. A run that finished at 04:00 UTC ended at 12:00 the
  // same day, so that day's figures are still awaited, while the one from 2020 takes the wording
  // of `closedDay`.
  vi.setSystemTime('2026-12-16T06:00:00Z')
  expect(runWhenLabel(t, { date: '2026-12-15', session, finishedAt })).toBe(text)
})

test.each<[role: CanvasRole, step: Partial<ReviewRunStep>, filterMode: boolean, label: string]>([
  ['scope', { out: 5204 }, false, '5,204 stocks'],
  ['filter', { in: 5204, out: 578, note: 'no data for 6' }, false, '5,204 → 578 · no data for 6'],
  ['prompt', { out: 3 }, true, '3 kept'],
  ['prompt', { out: 3 }, false, 'Written'],
  ['sort', { status: 'failed', note: 'The figures are late' }, false, 'The figures are late'],
])('the line of a %s that has ended says what came of it', (role, step, filterMode, label) => {
  // The case is spread last, so it can turn the finished step into a failed one.
  const ended: ReviewRunStep = { uid: 'b', status: 'done', in: null, out: null, note: null, ...step }
  expect(stepStatusLabel(t, role, ended, filterMode)).toBe(label)
})

test('the note of a missing consent has its button in each language', async () => {
  for (const [locale, note] of Object.entries(NO_CONSENT)) {
    await speak(locale as Locale)
    // `answerNotes` must know the note in the language being spoken, or the reader would get it
    // without its button.
    expect(answerNotes({ notes: [note] }, t)).toMatchObject([{ action: 'consent' }])
  }
})
