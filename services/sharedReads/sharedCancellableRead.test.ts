/*
 * Checks how reads of one key behave after their readers have left, and how a changed account is
 * reported. The answers are given by hand, so the test decides when abandoned work ends.
 */
import { expect, test } from 'vitest'
import { assertAccountUnchanged, createSharedCancellableRead } from './sharedCancellableRead.ts'

test('a new reader waits for abandoned work to end, and then reads anew', async () => {
  const read = createSharedCancellableRead<string>()
  // Holds one resolver per started work, so its length counts the starts.
  const answers: ((value: string) => void)[] = []
  const start = () => new Promise<string>((resolve) => answers.push(resolve))
  const [first, second] = [new AbortController(), new AbortController()]

  const left = [first, second].map(({ signal }) => read({ key: 'boards', start, signal, abortMessage: 'closed' }))
  first.abort()
  second.abort()
  const messages = Promise.all(left.map((wait) => wait.catch((failure: Error) => failure.message)))
  expect(await messages).toEqual(['closed', 'closed'])

  const next = read({ key: 'boards', start })
  // The abandoned work has not settled, so the new reader has started nothing yet.
  expect(answers).toHaveLength(1)
  answers[0]!('abandoned')
  await expect.poll(() => answers.length).toBe(2)
  answers[1]!('new')
  expect(await next).toBe('new')
})

test('work whose account has changed fails like an abort', () => {
  expect(() => assertAccountUnchanged(() => 'bob', 'ada')).toThrow(
    expect.objectContaining({ name: 'AbortError', message: 'The account changed.' }),
  )
})
