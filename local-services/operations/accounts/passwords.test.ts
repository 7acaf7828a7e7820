import { expect, test } from 'vitest'
import { isPasswordOf, type Asker } from './passwords.ts'

/** Names the attempts in the order of their outcomes. */
function tryPasswords() {
  const outcomes: string[] = []
  const attempt = (name: string, more: Partial<Asker> = {}) =>
    isPasswordOf('wrong-123', undefined, { name, isKnown: false, ...more }).then(
      () => outcomes.push(name),
      () => outcomes.push(`${name} left`),
    )
  return { outcomes, attempt }
}

test('a user signs in beside a flood of invented names, any other name soon, and who hangs up leaves', async () => {
  const { outcomes, attempt: attemptOf } = tryPasswords()
  // Two run at a time, and on a busy machine either may end first. Their turns come in order all the same.
  const turns: string[] = []
  const attempt = (name: string, more: Parameters<typeof attemptOf>[1] = {}) =>
    attemptOf(name, { ...more, admit: () => void turns.push(name) })
  const flood = Array.from({ length: 5 }, () => attempt('invented'))
  const client = new AbortController()
  const leaving = attempt('impatient', { hangUp: client.signal })
  client.abort()
  await Promise.all([...flood, leaving, attempt('address'), attempt('user', { isKnown: true })])
  expect(outcomes[0]).toBe('impatient left')
  expect(turns.indexOf('user')).toBeLessThan(2)
  expect(turns.indexOf('address')).toBeLessThan(4)
  expect(outcomes).toHaveLength(8)
})

test('attempts for one name run one after the other, also when it is known', async () => {
  const { outcomes, attempt } = tryPasswords()
  const attempts = ['user', 'user', 'other'].map((name) => attempt(name, { isKnown: true }))
  await Promise.all(attempts)
  expect(outcomes.at(-1)).toBe('user')
})
