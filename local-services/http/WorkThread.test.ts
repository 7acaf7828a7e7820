import { expect, onTestFinished, test } from 'vitest'
import { WorkThread } from './WorkThread.ts'

test('an account with many runs holds up another by one run only', async () => {
  const beside = new URL('../operations/community/scriptKind.thread.ts', import.meta.url).href
  const thread = new WorkThread<string, object>({ name: 'scriptKind.thread', beside, deadlineMs: 60_000 })
  onTestFinished(() => thread.dispose())
  const finished: string[] = []
  const run = (account: string) => thread.run(account, 'plot(close)').then(() => finished.push(account))
  await Promise.all(['busy', 'busy', 'busy', 'quiet'].map(run))
  expect(finished).toEqual(['busy', 'quiet', 'busy', 'busy'])
})
