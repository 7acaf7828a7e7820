import { expect, test } from 'vitest'
import { isPasswordOf } from './passwords.ts'

test('somebody who signs in during a flood of attempts is next, and whoever hangs up leaves the queue', async () => {
  const outcomes: string[] = []
  const attempt = (name: string, hangUp?: AbortSignal) =>
    isPasswordOf('wrong-123', undefined, { name, hangUp }).then(
      () => outcomes.push(name),
      () => outcomes.push(`${name} left`),
    )
  const flood = Array.from({ length: 6 }, (_, index) => attempt(`invented ${index}`))
  const client = new AbortController()
  const leaving = [attempt('impatient', client.signal), attempt('late', client.signal)]
  client.abort()
  await Promise.all([attempt('person'), ...leaving])
  expect(outcomes.slice(0, 2)).toEqual(['impatient left', 'late left'])
  expect(outcomes.length).toBeLessThan(2 + 5)
  await Promise.all(flood)
  expect(outcomes).toHaveLength(2 + 7)
})

test('attempts for one name run one after the other, and leave room for others', async () => {
  let finished = 0
  const attempt = () => isPasswordOf('wrong-123', undefined, { name: 'somebody' }).then(() => finished++)
  const attempts = [attempt(), attempt()]
  await isPasswordOf('wrong-123', undefined, { name: 'other' })
  expect(finished).toBeLessThan(2)
  await Promise.all(attempts)
})
