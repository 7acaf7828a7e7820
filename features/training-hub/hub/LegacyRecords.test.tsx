/*
 * Checks in a real browser that archived rounds appear newest first, each with its exit reason and
 * R, under the right summary figures. It fills a stubbed storage through the archive store,
 * renders the component, opens it by its button and reads the DOM.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import {
  appendTrainingArchiveRecord,
  type TrainingArchiveRecord,
} from '#features/training/archive/trainingArchiveStore.ts'
import { LegacyRecords } from './LegacyRecords.tsx'

/** All rounds are of one day, whatever the time is. */
const NOON_MS = new Date().setHours(12, 0, 0, 0)

/**
 * The exit reason doubles as the id, so rounds in one test need different reasons or an id of
 * their own. The changes are spread last and override any default.
 */
const archive = (changes: Partial<TrainingArchiveRecord>) =>
  appendTrainingArchiveRecord({
    id: changes.exitReason!,
    finishedAt: NOON_MS,
    symbol: { market: 'SH', code: '600000', name: 'Bank', type: 'stock' },
    side: 'long',
    scored: true,
    realizedR: null,
    ...changes,
  } as TrainingArchiveRecord)

test('the rounds of this device are told with what ended them, and summed up', async () => {
  // Test files share the browser's storage, and another may empty it meanwhile.
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  await speak('en')
  archive({ exitReason: 'target', returnRate: 0.12, accountReturnRate: 0.06, realizedR: 2 })
  // The end times differ from the order of insertion, so the expected order of stop, unfilled,
  // target proves the sorting.
  archive({ exitReason: 'stop', returnRate: -0.03, realizedR: -1, finishedAt: NOON_MS + 2 })
  archive({ exitReason: 'unfilled', returnRate: 0, finishedAt: NOON_MS + 1 })
  await render(<LegacyRecords />)
  await page.getByRole('button', { name: 'On this device' }).click()
  // The unfilled round doesn't count: the average is (6% − 3%) / 2 = 1.5%, and the average R is (2
  // − 1) / 2 = 0.5.
  await expect
    .poll(() => [...document.querySelectorAll('dl > div')].map((fact) => fact.textContent))
    .toEqual(['Win rate50%', 'Average+1.50%', 'Average R+0.5R', 'Win to loss2', 'Losses in a row1', 'Days in a row1'])
  const rounds = Array.from(document.querySelectorAll('li small'), ({ textContent }) => textContent)
  // The start of each text holds a time that depends on the day and zone of the run, so it is cut
  // off.
  expect(rounds.map((round) => round.replace(/^.*Long · /, ''))).toEqual(['Stop · −1R', 'Not filled', 'Target · +2R'])
})
