import { Suspense, useState } from 'react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { onServiceReturn, watchReachability } from '#services/http/reachability.ts'
import { LateBoundary } from './LateBoundary.tsx'
import { lazyWithRetry } from './lazyWithRetry.tsx'
import { isStaleDevModule, loadWithRetries } from './loadWithRetries.ts'

beforeEach(async () => {
  await speak('en')
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each([
  { failures: 2, retries: 3, triedAtMs: [0, 1000, 3000], ok: true },
  { failures: 9, retries: 3, triedAtMs: [0, 1000, 3000, 6000], ok: false },
  { failures: 9, retries: 0, triedAtMs: [0], ok: false },
])('$failures failures with $retries retries', async ({ failures, retries, triedAtMs, ok }) => {
  vi.useFakeTimers({ now: 0, toFake: ['setTimeout', 'Date'] })
  const times: number[] = []
  const load = () => (times.push(Date.now()) > failures ? Promise.resolve() : Promise.reject(new Error('offline')))
  const outcome = loadWithRetries(load, { tag: 'Panel', retries, isHopeless: () => false })
  await vi.runAllTimersAsync()
  expect([(await outcome).ok, times]).toEqual([ok, triedAtMs])
})

test('only the development server’s failures are given up at once', () => {
  const failure = new TypeError('Failed to fetch dynamically imported module: http://127.0.0.1:8030/a.js')
  expect([isStaleDevModule(failure, true), isStaleDevModule(failure, false)]).toEqual([true, false])
})

test('without a network it says at once that it could not load', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  const Greeting = () => <h1>Hello</h1>
  const loader = vi.fn(() => Promise.resolve({ Greeting })).mockRejectedValue(new Error('offline'))
  const Lazy = lazyWithRetry(loader, 'Greeting', { displayKey: 'platformUi.lazyLoad.chart' })
  await render(
    <Suspense>
      <Lazy />
    </Suspense>,
  )
  await expect.element(page.getByRole('alert')).toHaveTextContent('The chart could not be loaded')
  expect(loader).toHaveBeenCalledOnce()
})

test.each([
  { name: 'Escape', close: () => userEvent.keyboard('{Escape}') },
  { name: 'back on a phone', close: async () => history.back() },
])('$name closes a dialog whose code is still loading', async ({ close }) => {
  const root = document.documentElement
  root.setAttribute('data-mobile-ui', 'v2')
  onTestFinished(() => root.removeAttribute('data-mobile-ui'))
  // A step back that nothing answers then stays on the page of the tests.
  history.pushState(null, '')
  const Lazy = lazyWithRetry(() => new Promise<{ Content: () => string }>(() => {}), 'Content', 'Content')
  function LateDialog() {
    const [isOpen, setOpen] = useState(true)
    if (!isOpen) return 'closed'
    return (
      <LateBoundary screen={Lazy} fallback="loading" onEscape={() => setOpen(false)}>
        <Lazy />
      </LateBoundary>
    )
  }
  const { container } = await render(<LateDialog />)
  expect(container.textContent).toBe('loading')
  await close()
  await expect.poll(() => container.textContent).toBe('closed')
  // A new entry during the dialog's own step back would undo that step.
  await expect.poll(() => history.state as unknown).toBeNull()
})

test('one click asks again for every part that failed, and the returning service for none of them', async () => {
  let isBack = false
  const probe = async () => (isBack ? new Response() : Promise.reject(new TypeError('offline')))
  onTestFinished(watchReachability({ data: probe, operations: probe }))
  const returned = vi.fn()
  const loaders = ['Chart', 'Panel'].map((name) =>
    vi.fn(async () => ({ Part: () => <h1>{name}</h1> })).mockRejectedValueOnce(new Error('offline')),
  )
  const parts = loaders.map((loader, index) => lazyWithRetry(loader, 'Part', `${index}`, { retries: 0 }))
  await render(parts.map((Part, index) => <Part key={index} />))
  await page.getByRole('button').first().click()
  await expect.poll(() => page.getByRole('heading').all().length).toBe(2)
  onTestFinished(onServiceReturn(returned))
  isBack = true
  window.dispatchEvent(new Event('online'))
  await expect.poll(() => returned.mock.calls.length).toBeGreaterThan(0)
  expect(loaders.map((loader) => loader.mock.calls.length)).toEqual([2, 2])
})

test('instances share one load, and the returning network brings all back with one more', async () => {
  const answer = () => Promise.resolve(new Response())
  onTestFinished(watchReachability({ data: answer, operations: answer }))
  const announce = () => window.dispatchEvent(new Event('online'))
  const Greeting = ({ name }: { name: string }) => <h1>{name}</h1>
  const loader = vi.fn(() => Promise.resolve({ Greeting })).mockRejectedValueOnce(new Error('offline'))
  const Lazy = lazyWithRetry(loader, 'Greeting', { displayKey: 'platformUi.lazyLoad.chart' }, { retries: 0 })
  await render(
    <Suspense>
      <Lazy name="one" />
      <Lazy name="two" />
    </Suspense>,
  )
  await expect.element(page.getByRole('alert').last()).toHaveTextContent('The chart could not be loaded')
  announce()
  await expect.element(page.getByRole('heading', { name: 'two' })).toBeVisible()
  announce()
  expect([loader.mock.calls.length, page.getByRole('heading').all().length]).toEqual([2, 2])
})
