/*
 * Feeds the watcher poll answers and page messages under a faked clock and records what it emits
 * on the event bus. The table covers which answers count as new, and the last test covers retries,
 * platforms and repeats.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { AppVersionWatcher } from './AppVersionWatcher.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

function watch(getLatestVersion: () => Promise<unknown>) {
  // A bare event target will do, as the watcher only listens on it.
  const window = new EventTarget() as Window
  const watcher = new AppVersionWatcher({ baseline: '3.2.39', platform: 'web', window, getLatestVersion })
  const heard: string[] = []
  onTestFinished(
    eventBus.on('app:upgrade-available', ({ source, newVersion }) => void heard.push(`${source} ${newVersion}`)),
  )
  onTestFinished(() => watcher.dispose())
  const send = (payload: object) =>
    window.dispatchEvent(new CustomEvent('ws:app-message', { detail: { type: 'app:upgrade', payload } }))
  return { heard, send }
}

// Parts compare as numbers, so 3.2.4 is older than 3.2.39, and a missing part is zero. Text such
// as "3.2.39-beta" or a build id cannot be ordered and counts as new.
test.each([
  { answer: { version: 'v3.2.100' }, isNew: true },
  { answer: { version: '3.2.39.0' }, isNew: false },
  { answer: { version: '3.2.4' }, isNew: false },
  { answer: { version: '3.2.39-beta' }, isNew: true },
  { answer: { version: '3.2.39', buildId: 'a1f' }, isNew: true },
  { answer: { version: '3.2.39', forced: true }, isNew: false },
  { answer: { version: '3.2.30', forced: true }, isNew: false },
  { answer: { version: '3.2.39', forced: true, minSupportedVersion: '3.3.0' }, isNew: true },
  { answer: { version: '3.2.39', minSupportedVersion: '3.3.0' }, isNew: false },
  { answer: null, isNew: false },
])('$answer is new: $isNew', async ({ answer, isNew }) => {
  const { heard } = watch(async () => answer)
  // Polls fall at 10 s, 5 min 10 s and 10 min 10 s, so a single event also proves that repeats are
  // silent.
  await vi.advanceTimersByTimeAsync(11 * MINUTE_MS)
  expect(heard).toHaveLength(Number(isNew))
})

test('a failed poll is repeated, and a message counts only for its platform and when it says something new', async () => {
  // `bind` delays the rejection until the poll asks for it.
  const answers = [Promise.reject.bind(Promise, new Error('down')), async () => ({ version: '4' })]
  const { heard, send } = watch(() => answers.shift()!())
  await vi.advanceTimersByTimeAsync(2 * MINUTE_MS)
  send({ platform: 'both', version: '4' })
  send({ platform: 'desktop', version: '5' })
  // Being forced changes the key, so version 4 is told a second time.
  send({ platform: 'both', version: '4', forced: true })
  expect(heard).toEqual(['poll 4', 'ws 4'])
})
