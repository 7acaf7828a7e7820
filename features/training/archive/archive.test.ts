/*
 * Tests the archive of finished training rounds together with its statistics and number formats.
 * The storage tests swap localStorage for a map, append rounds and read the stored JSON back, also
 * when space runs out or a guest signs in. The hand-over to an account runs on an event and
 * finishes later, so those tests wait for its effect. The remaining tests feed fixed records and
 * numbers to pure functions.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { archiveKeyOf, GUEST, startGuestRoundsHandOver, unstoredRounds } from './guestRounds.ts'
import {
  appendTrainingArchiveRecord,
  summarizeTrainingArchive,
  TRAINING_ARCHIVE_LIMIT,
  trainingArchiveStreak,
  type TrainingArchiveRecord,
} from './trainingArchiveStore.ts'
import { formatTrainingPercent, formatWholePercent, returnTone, trimDecimal } from './trainingFormat.ts'

const NOON = Date.parse('2026-03-02T12:00+08:00')
const KEY = 'kestrune:training-archive:v1:guest'

const record = (fields: Partial<TrainingArchiveRecord>) =>
  ({
    id: String(fields.finishedAt),
    finishedAt: NOON,
    returnRate: 0.1,
    realizedR: null,
    scored: true,
    exitReason: 'manual',
    side: 'long',
    symbol: { code: '600000', name: '', market: 'SH', type: 'stock' },
    ...fields,
  }) as TrainingArchiveRecord

/** A storage that holds so many characters. */
function useStorage(room = Infinity): Map<string, string> {
  const entries = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => entries.get(key) ?? null,
    setItem(key: string, text: string) {
      if (text.length > room) throw new Error('QuotaExceededError')
      entries.set(key, text)
    },
    removeItem: (key: string) => entries.delete(key),
  })
  return entries
}

function signIn(namespace: string): void {
  // The credentials come first, so that listeners of the event already find the new account.
  adoptCredentials(namespace, null)
  eventBus.emit('auth:user-stores-ready', { namespace, timestamp: 0 })
}

// Vitest runs the function that beforeEach returns as the cleanup after each test.
beforeEach(() => () => vi.unstubAllGlobals())

test('a round that is archived again replaces its record, and a full storage gives up the oldest', () => {
  const first = record({ finishedAt: NOON })
  // Ten such records as a JSON array need 11 characters more than this, for brackets and commas,
  // so they do not fit.
  const room = 10 * JSON.stringify(first).length
  const entries = useStorage(room)
  const stored = () => JSON.parse(entries.get(KEY)!) as TrainingArchiveRecord[]
  appendTrainingArchiveRecord(record({ finishedAt: NOON + 1 }))
  appendTrainingArchiveRecord(first)
  appendTrainingArchiveRecord({ ...first, returnRate: 0.2 })
  // The later round was appended first, yet the earlier one leads: the archive is ordered by
  // finishing time. The second append of the same round left its 0.2 in place of 0.1.
  expect(stored().map(({ returnRate }) => returnRate)).toEqual([0.2, 0.1])

  for (let i = 2; i < 12; i++) appendTrainingArchiveRecord(record({ finishedAt: NOON + i }))
  expect(stored().at(-1)).toMatchObject({ finishedAt: NOON + 11 })
  expect(stored().length).toBeLessThan(11)
  // A round without a valid finishing time is turned down.
  expect(appendTrainingArchiveRecord(record({ finishedAt: NaN }))).toBe(false)
  expect(TRAINING_ARCHIVE_LIMIT).toBe(2000)
})

test('rounds that the browser refuses to store stay with their player, and are stored once there is room', async () => {
  useStorage(0)
  onTestFinished(startGuestRoundsHandOver())
  for (let i = 0; i < 3; i++) appendTrainingArchiveRecord(record({ finishedAt: NOON + i }))
  signIn('ann')
  // The guest's rounds leave the in-memory store once the account has taken them over, though no
  // write has succeeded yet.
  await vi.waitUntil(() => !unstoredRounds.has(GUEST))
  const entries = useStorage()
  appendTrainingArchiveRecord(record({ finishedAt: NOON + 3 }))
  // Three rounds kept in memory and the new one, written together.
  expect(JSON.parse(entries.get(archiveKeyOf('ann'))!)).toHaveLength(4)
})

test('a round joins those that another tab has archived meanwhile', () => {
  const entries = useStorage()
  appendTrainingArchiveRecord(record({ finishedAt: NOON }))
  // Writes past the archive's own functions, as another tab would. The shared round counts once,
  // so three remain and not four.
  entries.set(KEY, JSON.stringify([record({ finishedAt: NOON }), record({ finishedAt: NOON + 1 })]))
  appendTrainingArchiveRecord(record({ finishedAt: NOON + 2 }))
  expect(JSON.parse(entries.get(KEY)!)).toHaveLength(3)
})

test("a guest's rounds go to the account that signs in, and are gone for the next one", async () => {
  const entries = useStorage()
  onTestFinished(startGuestRoundsHandOver())
  appendTrainingArchiveRecord(record({ finishedAt: NOON }))
  // Goes straight into the account's archive while the guest is still active, so the hand-over has
  // something to merge with.
  appendTrainingArchiveRecord(record({ finishedAt: NOON + 1 }), 'ann')
  signIn('ann')
  await expect.poll(() => entries.get(KEY)).toBeUndefined()
  signIn('bob')
  // A single entry is left in the storage: the guest's is gone and the second account has received
  // none.
  const [kept, ...others] = entries.values()
  expect({ kept: JSON.parse(kept!), others }).toMatchObject({
    kept: [{ finishedAt: NOON }, { finishedAt: NOON + 1 }],
    others: [],
  })
})

test('the streak counts days with a trade, and today may still be missing', () => {
  const daysAgo = (days: number, fields = {}) => record({ finishedAt: NOON - days * DAY_MS, ...fields })
  const records = [1, 2, 3, 5].map((days) => daysAgo(days))
  // Days 1, 2 and 3 count, and the gap at day 4 ends the streak before day 5.
  expect(trainingArchiveStreak(records, NOON)).toEqual({ todayCount: 0, streakDays: 3, practicedToday: false })
  const practised = [...records, daysAgo(0, { scored: false }), daysAgo(4, { exitReason: 'void' })]
  // An unscored round today still counts as practice, which makes four days. The void one does not
  // fill the gap at day 4. Eleven hours after noon it is still the same day at +08:00.
  expect(trainingArchiveStreak(practised, NOON + 11 * HOUR_MS)).toMatchObject({ todayCount: 1, streakDays: 4 })
})

test('the statistics take scored trades in the order in which they ended, by what the account made of them', () => {
  const returns = [-0.1, 0.2, -0.1, -0.3, 0]
  const records = returns.map((returnRate, i) =>
    record({ finishedAt: NOON + i, returnRate, side: i ? 'long' : 'short' }),
  )
  // It was traded with half of the account.
  records[1]!.accountReturnRate = 0.1
  const uncounted = [record({ scored: false }), record({ exitReason: 'unfilled' }), record({ exitReason: 'void' })]
  // Handed over in reverse, so the run of losses comes out right only if the summary sorts by
  // finishing time.
  const summary = summarizeTrainingArchive([...records.toReversed(), ...uncounted])
  expect(summary).toMatchObject({
    settledCount: 5,
    winRate: 0.2,
    maxConsecutiveLosses: 2,
    averageR: null,
    long: { count: 4, winRate: 0.25 },
    short: { winRate: 0 },
  })
  // The second round counts with the account's 0.1 instead of its own 0.2: −0.1 + 0.1 − 0.1 − 0.3
  // + 0 is −0.4, over five rounds.
  expect(summary.averageReturnRate).toBeCloseTo(-0.08)
  // The average win of 0.1 over the average loss of 0.5 / 3. The round at 0 is neither.
  expect(summary.payoffRatio).toBeCloseTo(0.6)
})

// The tone follows the rounded text: a loss too small to show reads 0.00%, without a sign, and is
// flat. Halves round up even where the binary fraction lies slightly off.
test.each([
  [0.1234, '+12.34%', 'up'],
  [-0.5, '−50.00%', 'down'],
  [-0.00004, '0.00%', 'flat'],
  [0.0001, '+0.01%', 'up'],
  [0.01005, '+1.01%', 'up'],
  // What an account has made of 1.375 %, which the service tells as 0.01375.
  [1 + 0.01375 - 1, '+1.38%', 'up'],
  [null, '--', 'flat'],
])('a return of %s reads %s', (rate, text, tone) => {
  expect([formatTrainingPercent(rate), returnTone(rate)]).toEqual([text, tone])
})

test('other numbers lose what says nothing', () => {
  // Trailing zeros go only after the decimal point, so 10 stays 10.
  expect([1.5, 2, 10, 0.125].map(trimDecimal)).toEqual(['1.5', '2', '10', '0.13'])
  expect([0.125, null].map(formatWholePercent)).toEqual(['13%', '--'])
})
