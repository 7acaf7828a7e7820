import { expect, test } from 'vitest'
import { isPasswordOf, type Asker } from './passwords.ts'

/**
 * Names the attempts in the order of their outcomes, and in that of their turns. Two run at a time, and on a busy
 * machine either may end first. Their turns come in order all the same.
 */
function tryPasswords() {
  const outcomes: string[] = []
  const turns: string[] = []
  const admit = (name: string) => () => void turns.push(name)
  const attempt = (name: string, more: Partial<Asker> = {}) =>
    isPasswordOf('wrong-123', undefined, { name, isKnown: false, admit: admit(name), ...more }).then(
      () => outcomes.push(name),
      () => outcomes.push(`${name} left`),
    )
  return { outcomes, turns, attempt }
}

test('a user signs in beside a flood of invented names, any other name soon, and who hangs up leaves', async () => {
  const { outcomes, turns, attempt } = tryPasswords()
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
  const { turns, attempt } = tryPasswords()
  await Promise.all(['user', 'user', 'other'].map((name) => attempt(name, { isKnown: true })))
  expect(turns).toEqual(['user', 'other', 'user'])
})
