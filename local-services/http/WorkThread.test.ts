import { expect, onTestFinished, test } from 'vitest'
import { WorkThread } from './WorkThread.ts'

const MINUTE_MS = 60_000

function startSleeper(options: { threads?: number; sharedDeadlineMs?: number } = {}) {
  const entry = { name: 'sleeper.testing', beside: import.meta.url, deadlineMs: MINUTE_MS, ...options }
  const thread = new WorkThread<number, string>(entry)
  onTestFinished(() => thread.dispose())
  return thread
}

test.each([
  { threads: 1, order: ['busy', 'quiet', 'busy', 'busy'] },
  { threads: 2, order: ['quiet', 'busy', 'busy', 'busy'] },
])('with $threads threads, an account with many runs holds up another by one at most', async ({ threads, order }) => {
  const thread = startSleeper({ threads })
  await Promise.all(['first', 'second'].map((account) => thread.run(account, 0)))
  const finished: string[] = []
  const run = (account: string) => thread.run(account, account === 'busy' ? 500 : 0).then(() => finished.push(account))
  await Promise.all(['busy', 'busy', 'busy', 'quiet'].map(run))
  expect(finished).toEqual(order)
})

test('a run that takes too long ends as soon as another account waits', async () => {
  const thread = startSleeper({ sharedDeadlineMs: 100 })
  await thread.run('endless', 0)
  const endless = thread.run('endless', MINUTE_MS)
  expect(await thread.run('other', 0)).toBe('awake')
  expect(await endless).toMatchObject({ wasTooSlow: true })
})
