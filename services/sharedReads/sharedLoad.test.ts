/*
 * Tests the shared loader against a service that answers by hand, which lets calls overlap and
 * finish in a chosen order. The number of recorded calls shows whether a load was shared, served
 * from a kept value or begun anew. The clock starts at zero, so the times in the tests are also
 * ages.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { createSharedLoader, type SharedLoader, type SharedLoadOptions } from './sharedLoad.ts'

beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => void vi.useRealTimers())

/** A service whose answers the test gives by hand: each call is numbered, and knows whether it was aborted. */
class Service {
  readonly calls: { answer: (value: string) => void; fail: (failure: Error) => void; signal: AbortSignal }[] = []

  constructor(private readonly loader: SharedLoader<string>) {}

  load(signal?: AbortSignal, options?: SharedLoadOptions): Promise<string> {
    // Runs synchronously inside `load`, so a new call can be counted without awaiting it.
    const run = (callSignal: AbortSignal) =>
      new Promise<string>((answer, fail) => this.calls.push({ answer, fail, signal: callSignal }))
    const loaded = this.loader.load('me', signal, run, options)
    // Turns a failure into text, so that a test can compare it like a value and a load nobody
    // awaits causes no unhandled rejection.
    return loaded.catch((failure: Error) => `${failure.name}: ${failure.message}`)
  }
}

test('overlapping loads share a call, and a value is served again until its age, counted from the start', async () => {
  const service = new Service(createSharedLoader({ defaultMaxAgeMs: 5000 }))
  const both = Promise.all([service.load(), service.load()])
  vi.setSystemTime(3000)
  service.calls[0]!.answer('first')
  expect(await both).toEqual(['first', 'first'])
  vi.setSystemTime(4000)
  expect(await service.load()).toBe('first')
  // The value is 6000 ms old, counted from the start at 0, and exceeds 5000, although it was
  // answered only 3000 ms ago.
  vi.setSystemTime(6000)
  void service.load()
  expect(service.calls).toHaveLength(2)
})

test('a fresh load leaves the older one to its waiters, and only the newer value is kept', async () => {
  const service = new Service(createSharedLoader({ defaultMaxAgeMs: 5000 }))
  const [older, newer] = [service.load(), service.load(undefined, { fresh: true })]
  service.calls[1]!.answer('new')
  // The older answer comes last on purpose: it is stored on an entry that the map no longer holds,
  // so it cannot replace "new".
  service.calls[0]!.answer('old')
  expect({ older: await older, newer: await newer, kept: await service.load() }).toEqual({
    older: 'old',
    newer: 'new',
    kept: 'new',
  })
})

test('a call ends with its last waiter, and its key is free at once', async () => {
  const service = new Service(createSharedLoader())
  const [one, other] = [new AbortController(), new AbortController()]
  const waits = [service.load(one.signal), service.load(other.signal)]
  one.abort()
  expect(service.calls[0]!.signal.aborted).toBe(false)
  other.abort()
  expect(service.calls[0]!.signal.aborted).toBe(true)
  // The first call never settles here. Its abort alone has removed the entry, so this load begins
  // a second call.
  void service.load()
  expect(service.calls).toHaveLength(2)
  expect(await Promise.all(waits)).toEqual(['AbortError: aborted', 'AbortError: aborted'])
  // A signal that is already aborted is turned away before any call begins.
  expect(await service.load(one.signal)).toBe('AbortError: aborted')
})

test('failures and refused values reach their waiters and are asked for again', async () => {
  const service = new Service(createSharedLoader({ defaultMaxAgeMs: 5000, cacheable: (value) => value !== 'pending' }))
  const failed = service.load()
  service.calls[0]!.fail(new Error('busy'))
  expect(await failed).toBe('Error: busy')
  const refused = service.load()
  service.calls[1]!.answer('pending')
  expect(await refused).toBe('pending')
  // The failure and the refused "pending" both removed their entries, so this is the third call.
  void service.load()
  expect(service.calls).toHaveLength(3)
})

test('another account gets nothing that was loaded or begun before it', async () => {
  const service = new Service(createSharedLoader({ defaultMaxAgeMs: 5000 }))
  const asGuest = service.load()
  service.calls[0]!.answer('of the guest')
  await asGuest
  // `fresh` is needed to get a running call, since the kept guest value would be served otherwise.
  const running = service.load(undefined, { fresh: true })
  useAuthStore.setState({ isLoggedIn: true })
  expect(service.calls[1]!.signal.aborted).toBe(true)
  // The service ignores its signal, so the late answer still reaches the one who waits, but it is
  // not kept for the new account.
  service.calls[1]!.answer('late')
  expect(await running).toBe('late')
  void service.load()
  expect(service.calls).toHaveLength(3)
})
