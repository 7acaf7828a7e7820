/*
 * Checks how a question turns into a reusable text and how such texts are stored, titled and
 * handed to the composer. The text helpers are called directly with strings, while the storage
 * cases go through `useSkillsStore`, whose state lives outside the tests. The case about limits
 * counts from an empty store, so skills left behind by an earlier test would break its expected
 * names and its filling loop.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { TurnController } from '#agent/panel/TurnController.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { sampleRequest, sampleTurn } from '#packages/core/agent/samples.testing.ts'
import { SAMPLE_EVIDENCE } from '#packages/core/agent/evidence/evidence.testing.ts'
import { SKILL_LIMITS } from '#packages/core/wire/communitySkills.ts'
import { putSkill } from './putSkill.ts'
import { reusableQuestionsOf } from './reusableQuestions.ts'
import { deriveShortTitle, normalizeSavedTextItems } from './savedTexts.ts'
import { useSkillsStore } from './SkillsStore.ts'
import { fillSkill, isInSteps, isPresetQuestion, joinSteps, skillTextFromQuestion, splitSteps } from './skillTexts.ts'

// The slot token and the preset questions follow the current locale, and the texts expected below
// are the English ones.
beforeEach(() => speak('en'))

test.each([
  { question: 'Is @Apple cheap?', names: [], text: 'Is [instrument] cheap?' },
  { question: 'Compare @Apple with @Tesla', names: [], text: 'Compare [instrument] with Tesla' },
  { question: 'Add @RSI dip to @Apple', names: [], text: 'Add @RSI dip to [instrument]' },
  { question: 'Is @Apple (Apple) cheap?', names: ['Apple'], text: 'Is [instrument] cheap?' },
  { question: 'Is Apple (AAPL) cheap?', names: ['Apple'], text: 'Is Apple (AAPL) cheap?' },
  {
    question: 'How does @Lanchuan Spirits stand beside 600519.SH?',
    names: ['Lanchuan', '600519.SH', 'Lanchuan Spirits'],
    text: 'How does [instrument] stand beside [instrument]?',
  },
  { question: '@蓝川酒业走势如何？', names: [], text: '@蓝川酒业走势如何？' },
  { question: 'Is AI in MAIN?', names: ['AI'], text: 'Is [instrument] in MAIN?' },
  { question: 'Is @ABC Steel cheap?', names: ['ABC Steel'], text: 'Is [instrument] cheap?' },
  { question: '茅台今天如何', names: ['茅台'], text: '[instrument]今天如何' },
])('"$question" can be asked again as "$text"', ({ question, names, text }) => {
  // `names` are the names of one instrument, so whichever of them is found leads to the same slot.
  // "ABC Steel" is also among the other names, where the instrument takes precedence, and the
  // empty name is dropped before it can become a pattern.
  expect(skillTextFromQuestion(question, [names], ['RSI dip', 'ABC Steel', ''])).toBe(text)
})

test('a text in steps comes back as it was, and the slot takes the instrument', () => {
  const text = joinSteps(['Trend of [instrument]', ' ', 'Volume'])
  // The blank step goes before the numbers are given, so "Volume" gets 2 and not 3.
  expect({ text, isInSteps: isInSteps(text), steps: splitSteps(text) }).toEqual({
    text: '1. Trend of [instrument]\n2. Volume',
    isInSteps: true,
    steps: ['Trend of [instrument]', 'Volume'],
  })
  expect(fillSkill(text, '@BTC')).toContain('Trend of @BTC')
  // The tokens of all locales are filled, so a skill written in Chinese works while the app speaks
  // English.
  expect(fillSkill('【标的】走势如何？', '@BTC')).toBe('@BTC走势如何？')
  // The group question is recognized by the words before the group's name, so the name itself
  // doesn't matter.
  expect([isPresetQuestion('Check the watchlist group "Banks": what'), isPresetQuestion('Check it')]).toEqual([
    true,
    false,
  ])
})

test('the questions of a conversation name no instrument of their answers, and no button is one of them', () => {
  // The question has no @, so an instrument in it can be found only by a name that is already
  // known. The second one stays, since only the first gives way.
  const asked = sampleTurn(sampleRequest({ question: 'How do 600519.SH and 000001.SZ compare?' }), {
    analysisEvidence: [SAMPLE_EVIDENCE.symbol_comparison],
  })
  const pressed = sampleTurn(sampleRequest({ question: 'Mark on chart', mode: 'mark_key_levels' }))
  expect(reusableQuestionsOf([asked, pressed])).toEqual(['How do [instrument] and 000001.SZ compare?'])
})

test('skills are kept up to their limits, and a changed one keeps its place', () => {
  const { save } = useSkillsStore.getState()
  // The rocket takes two UTF-16 units, so this text has twice the limit as its `length` and still
  // fits: characters are counted.
  expect(save({ name: 'A', text: '🚀'.repeat(SKILL_LIMITS.text) })).toBe('saved')
  expect(save({ name: 'B', text: 'x'.repeat(SKILL_LIMITS.text + 1) })).toBe('invalid')
  save({ name: 'B', text: 'b' })
  // The newest skill comes first, so the second entry is the one saved first, "A".
  const [, first] = useSkillsStore.getState().skills
  save({ ...first!, name: 'Changed' })
  expect(useSkillsStore.getState().skills.map(({ name }) => name)).toEqual(['B', 'Changed'])
  // Two skills are stored already, hence the start at 2. The loop ends exactly at the limit.
  for (let i = 2; i < SKILL_LIMITS.skills; i++) save({ name: `${i}`, text: 'x' })
  // A full store refuses a new skill but still takes a change to one it holds.
  expect([save({ name: 'more', text: 'x' }), save({ ...first!, text: 'still' })]).toEqual(['full', 'saved'])
})

test.each([
  ['an own skill', undefined, undefined],
  ["somebody else's", 'shared-1', { prompt: 'Clear it' }],
])('%s asks with the words of its writer', (_name, sourceId, prefill) => {
  // Spreading undefined adds nothing, so an own skill is saved without the key `sourceId`.
  useSkillsStore.getState().save({ name: 'A', text: 'Clear it', ...(sourceId && { sourceId }) })
  const compose = vi.fn()
  putSkill({ compose } as unknown as TurnController, 'Clear it')
  expect(compose.mock.calls[0]![0].prefill).toEqual(prefill)
})

test('saved texts keep only whole items, and only their own fields', () => {
  const item = { id: '1', name: 'Trend', text: 'Check the trend', updatedAt: 5 }
  // Null and the item with a blank text are dropped. The last item stays, but loses its empty
  // `sourceId` and the unknown `extra`.
  expect(
    normalizeSavedTextItems([null, { ...item, text: ' ' }, { ...item, sourceId: '', sharedId: 's', extra: 1 }]),
  ).toEqual([{ ...item, sharedId: 's' }])
})

// Polite openings and later lines fall away, and English titles end at a whole word. A text that
// is nothing but such an opening keeps it, so the title isn't empty.
test.each([
  ['请帮我分析这只股票的趋势，并给出支撑位\n第二行', '分析趋势'],
  ['Please compare the momentum of this stock with its sector', 'compare the momentum'],
  ['Summarize earnings announcements', 'Summarize earnings'],
  ['请', '请'],
])('the title of "%s" is "%s"', (text, title) => {
  expect(deriveShortTitle(text)).toBe(title)
})
