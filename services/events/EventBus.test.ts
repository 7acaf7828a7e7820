/*
 * Exercises `EventBus` through its public methods, with a fresh bus for each test. The tests cover
 * a handler that throws, handlers that come and go during a dispatch, and what the bus remembers
 * afterwards. The last one needs a real garbage collection, so it runs on real time.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, onTestFinished, test, vi } from 'vitest'
import { EventBus } from './EventBus.ts'

const openBus = () => new EventBus<{ tick: number; health: string; done: undefined; result: object }>(['health'])

test('a failing handler is reported and the others still run, each once', () => {
  const reported = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => reported.mockRestore())
  const bus = openBus()
  const heard = vi.fn()
  bus.on('tick', () => {
    throw new Error('broken')
  })
  // Handlers stand in a `Set`, so adding the same function twice leaves one entry and one call.
  bus.on('tick', heard)
  bus.on('tick', heard)
  bus.emit('tick', 1)
  expect(heard.mock.calls).toEqual([[1]])
  expect(reported).toHaveBeenCalledWith('[EventBus]', 'Handler error for "tick":', expect.any(Error))
})

test('a handler removed during a dispatch is not reached, one added waits for the next', () => {
  const bus = openBus()
  const heard: string[] = []
  // The first emit copies [once wrapper, later]. The wrapper removes `later`, which is then
  // skipped, and adds a new wrapper that is not in the copy. The second emit reaches only that
  // one.
  const listenAgain = () =>
    bus.once('done', () => {
      heard.push('again')
      removeLater()
      listenAgain()
    })
  listenAgain()
  const removeLater = bus.on('done', () => heard.push('later'))
  bus.emit('done')
  bus.emit('done')
  expect(heard).toEqual(['again', 'again'])
})

test('off silences one key only', () => {
  const bus = openBus()
  const heard = vi.fn()
  bus.on('tick', heard)
  bus.once('tick', heard)
  bus.on('health', heard)
  bus.off('tick')
  bus.emit('tick', 1)
  bus.emit('health', 'live')
  expect(heard.mock.calls).toEqual([['live']])
})

test('keeps the last sticky payload until cleared, and the newest 50 events beyond that', () => {
  const bus = openBus()
  // With the two `health` events this makes 51, one over the limit, so tick 1 drops out and tick 2
  // is the oldest.
  for (let tick = 1; tick <= 49; tick++) bus.emit('tick', tick)
  bus.emit('health', 'stale')
  bus.emit('health', 'live')
  expect([bus.getLastEvent('health'), bus.getLastEvent('tick')]).toEqual(['live', undefined])
  bus.clear()
  expect(bus.getLastEvent('health')).toBeUndefined()
  expect(bus.getRecentEvents()).toHaveLength(50)
  expect(bus.getRecentEvents('tick')[0]?.event).toBe(2)
})

test('the recent events keep no large payload in memory', async () => {
  const bus = openBus()
  // The payload is built inside the call, so no variable of the test keeps it alive.
  bus.emit('result', { values: new Float64Array(1000) })
  // A reference stays strong until the present task has ended.
  await new Promise((resolve) => setTimeout(resolve))
  // The flag gives `gc` only to contexts created after it, hence the new context.
  setFlagsFromString('--expose-gc')
  runInNewContext('gc')()
  expect(bus.getRecentEvents('result')).toMatchObject([{ key: 'result', event: undefined }])
})
