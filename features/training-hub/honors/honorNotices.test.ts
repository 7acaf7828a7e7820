/*
 * Checks how honour notices travel from an answer of the drill service to toasts, the notice store
 * and the report of what was seen, and how single honours are put into words. The real toast,
 * notice and auth stores are used, and only the call that reports to the service is replaced.
 * Titles are compared in English, so the language is set before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { toastStore } from '#app/kit/toast/toastStore.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { eventually } from '#tools/testing/eventually.ts'
import { parseHonors } from '#features/training-hub/model/honors.ts'
import { honorStatusLines, honorTooltipTitle } from './honorTexts.ts'
import { processDrillHonorNotices, useHonorNoticeStore } from './honorNotices.ts'

const STEADY = { key: 'steady', count: 1, lastAt: 5 }
const REWARD = { id: 'r1', period: 'day', periodKey: '2026-06-18', rank: 1, kind: 'points', points: 30 }
/**
 * Toasts that are closing still count here, as long as the store lists them.
 */
const titles = () => toastStore.getState().toasts.map(({ title }) => title)

const markSeen = vi.spyOn(drillApi, 'markHonorsSeen')

beforeEach(async () => {
  await speak('en')
  // Drops the calls and one-time answers of the test before, then lets each report succeed unless
  // a test says otherwise.
  markSeen.mockReset().mockResolvedValue(null)
})

test('an honour is announced once, and again when it is earned again', () => {
  // A streak of 2 days without a level is not yet obtained, so it is neither announced nor
  // reported.
  const pending = { key: 'practice_streak', tier: null, streakCurrent: 2 }
  processDrillHonorNotices({ newHonors: [STEADY, pending] })
  processDrillHonorNotices({ newHonors: [STEADY] })
  expect(titles()).toEqual(['New honor: Steady'])
  expect(markSeen).toHaveBeenCalledExactlyOnceWith({ honorKeys: ['steady'], rewardIds: [] })
  // The id of an honour holds its time, so lastAt 6 is news although the same key was announced
  // with 5.
  processDrillHonorNotices({ newHonors: [{ ...STEADY, lastAt: 6 }] })
  expect(titles()).toHaveLength(2)
})

test('several things come as one toast, which opens them', () => {
  // The honour and the reward make the "2 new awards"; the league week is not counted but adds the
  // second sentence.
  const league = { weekKey: '2026-06-15', result: 'up', tierAfter: 'silver' }
  processDrillHonorNotices({ newHonors: [STEADY], newRewards: [REWARD], newLeagueResults: [league] })
  expect(titles()).toEqual(['2 new awards. Your league weeks have closed.'])
  toastStore.getState().toasts[0]!.action!.onClick()
  expect(useHonorNoticeStore.getState().batch).toMatchObject({ rewards: [{ id: 'r1' }], leagues: [{ result: 'up' }] })
  processDrillHonorNotices({ newHonors: [{ ...STEADY, key: 'one_shot' }] })
  expect(useHonorNoticeStore.getState().recentHonorKeys).toEqual(['one_shot', 'steady'])
})

test('what could not be reported as seen travels with the next answer', async () => {
  // Only the first report fails. Later ones fall back to the answer set before each test.
  markSeen.mockRejectedValueOnce(new Error('offline'))
  processDrillHonorNotices({ newHonors: [STEADY] })
  // The marks are kept for a retry only after the failure has arrived, so the next answer must
  // wait for it.
  await eventually(() => expect(markSeen.mock.settledResults[0]?.type).toBe('rejected'))
  // An answer without any news is enough to send the kept marks again.
  processDrillHonorNotices({})
  await eventually(() => expect(markSeen).toHaveBeenCalledTimes(2))
  expect(markSeen.mock.lastCall).toEqual([{ honorKeys: ['steady'], rewardIds: [] }])
  // Without this wait a retry still under way would hold back a third call by itself, and the
  // check below would prove nothing.
  await eventually(() => expect(markSeen.mock.settledResults[1]?.type).toBe('fulfilled'))
  processDrillHonorNotices({})
  expect(markSeen).toHaveBeenCalledTimes(2)
  expect(titles()).toHaveLength(1)
})

test('the next user hears of their own honours', () => {
  processDrillHonorNotices({ newHonors: [STEADY] })
  useAuthStore.setState({ user: { id: 'next' } as never })
  // The old toast is dismissed but still listed, which is why two titles are counted at the end.
  expect(toastStore.getState().toasts).toMatchObject([{ isClosing: true }])
  expect(useHonorNoticeStore.getState()).toEqual({ batch: null, recentHonorKeys: [] })
  processDrillHonorNotices({ newHonors: [{ ...STEADY, key: 'one_shot' }] })
  expect(titles()).toHaveLength(2)
})

test.each([
  {
    honor: { key: 'practice_streak', tier: 2, streakCurrent: 7, streakBest: 9 },
    told: ['7-day streak', 'Now 7 days · Best 9 days'],
  },
  {
    honor: { key: 'finished_questions', tier: 1, progress: { value: 37, next: 50 } },
    told: ['10 questions', '37 questions in total', '13 questions to the next level'],
  },
  {
    honor: { key: 'finished_questions', tier: 4, progress: { value: 1200 } },
    told: ['1000 questions', '1200 questions in total', 'The highest level'],
  },
  {
    honor: { key: 'week_top3', tier: 2, count: 3, current: true },
    told: ['Week top 3', 'Earned 3 times · Best #2 · Held now'],
  },
])('$honor.key at level $honor.tier says how far it is', ({ honor, told }) => {
  // The raw record goes through the parser first, as an answer would. For 37 questions with the
  // next level at 50, the line must say 50 - 37 = 13.
  const [read] = parseHonors([honor])
  expect([honorTooltipTitle(read!, t), ...honorStatusLines(read!, t)]).toEqual(told)
})
