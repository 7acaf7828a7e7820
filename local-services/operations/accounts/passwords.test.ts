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
  const { outcomes, attempt } = tryPasswords()
  const flood = Array.from({ length: 10 }, () => attempt('invented'))
  const client = new AbortController()
  const leaving = attempt('impatient', { hangUp: client.signal })
  client.abort()
  await Promise.all([...flood, leaving, attempt('address'), attempt('user', { isKnown: true })])
  expect(outcomes[0]).toBe('impatient left')
  // Two run at a time, and the system may let either of them wait for a while.
  expect(outcomes.indexOf('user')).toBeLessThan(6)
  expect(outcomes.indexOf('address')).toBeLessThan(8)
  expect(outcomes).toHaveLength(13)
})

test('attempts for one name run one after the other, also when it is known', async () => {
  const { outcomes, attempt } = tryPasswords()
  const attempts = ['user', 'user', 'other'].map((name) => attempt(name, { isKnown: true }))
  await Promise.all(attempts)
  expect(outcomes.at(-1)).toBe('user')
})
