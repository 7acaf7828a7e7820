/*
 * Tests toasts in a real browser, from `notify` and `queuedToast` through the store to the
 * rendered host. Several tests stop the clock and move it on with `pass`, while the mouse and the
 * polls still work in real time. All share one store, which is emptied after each test. Each test
 * starts with the mouse in the page's corner, so that a position left by the last one does not
 * pause a countdown.
 */
import { Profiler, StrictMode } from 'react'
import { flushSync } from 'react-dom'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { notify, queuedToast } from './notify.ts'
import { ToastHost } from './ToastHost.tsx'
import { toastStore } from './toastStore.ts'

const titles = () => toastStore.getState().toasts.map((toast) => toast.title)
const toast = () => document.querySelector<HTMLElement>('.ks-toast')!
const onRender = vi.fn()
/**
 * `performance` must stop together with the timers, because the countdown measures with it how
 * much time a pause has left over.
 */
const stopClock = () => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
/**
 * `flushSync` applies the state that the timers have set, so the next line can read the finished
 * page.
 */
const pass = (ms: number) => flushSync(() => void vi.advanceTimersByTime(ms))

beforeEach(async () => {
  await speak('en')
  await userEvent.hover(document.documentElement, { position: { x: 0, y: 0 }, force: true })
  // On mount, `StrictMode` runs each effect, its cleanup and the effect again, so the countdown
  // and the container must also work after a cleanup.
  await render(
    <Profiler id="toasts" onRender={onRender}>
      <ToastHost />
    </Profiler>,
    { wrapper: StrictMode },
  )
})

afterEach(() => {
  vi.useRealTimers()
  toastStore.setState({ toasts: [] })
})

test('the countdown renders nothing, and waits under the mouse', async () => {
  const onClose = vi.fn()
  stopClock()
  flushSync(() => notify.info('Saved', { duration: 5000, onClose }))
  // Forgets the renders that made the toast appear, so that only those during the countdown count.
  onRender.mockClear()
  pass(2500)
  expect(onRender).not.toHaveBeenCalled()
  const bar = toast().querySelector('.ks-toast__progress-bar')!
  await userEvent.hover(toast())
  // The pause has arrived once the bar's animation is cancelled. Moving the clock on before that
  // could use up the countdown.
  await expect.poll(() => bar.getAnimations().length, { interval: 1 }).toBe(0)
  pass(60_000)
  await userEvent.hover(document.documentElement, { position: { x: 0, y: 0 }, force: true })
  await expect.poll(() => bar.getAnimations().length, { interval: 1 }).toBe(1)
  // 2500 of the 5000 ms had passed before the pause. These 2000 leave 500, which the next step
  // uses up.
  pass(2000)
  expect(onClose).not.toHaveBeenCalled()
  pass(500)
  expect(onClose).toHaveBeenCalledExactlyOnceWith('auto')
  // The exit takes 200 ms. Then the last toast is gone, the stack unmounts and its container goes
  // with it.
  pass(200)
  expect(document.querySelector('.ks-toast-container')).toBeNull()
})

test('while the page is held up, the time to press "Undo" stands still', async () => {
  flushSync(() => notify.info('Deleted', { duration: 600 }))
  const startMs = performance.now()
  // Holds the page's only thread for 700 ms, longer than the toast's 600, so a timer started with
  // the toast would be overdue when the loop ends.
  while (performance.now() - startMs < 700);
  // The end of the countdown would be due before this timer.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(toastStore.getState().toasts).toMatchObject([{ title: 'Deleted' }])
  expect(toast()).not.toHaveClass('ks-toast--exit')
})

test('a closing toast ignores a second click and the end of its countdown', async () => {
  const [onClick, onClose] = [vi.fn(), vi.fn()]
  stopClock()
  flushSync(() => notify.info('Deleted', { duration: 100, action: { label: 'Undo', onClick }, onClose }))
  // The second click arrives during the exit, which cannot finish while the clock stands still.
  await page.getByRole('button', { name: 'Undo' }).dblClick()
  // Goes past the countdown's 100 ms but not past the 200 ms of the exit, so the toast is still
  // there when its countdown would end.
  pass(150)
  expect({ clicks: onClick.mock.calls.length, closes: onClose.mock.calls }).toEqual({ clicks: 1, closes: [['manual']] })
})

// The limit is 80 px and must be exceeded, so 81 closes the toast. A move to the left counts as no
// travel.
test.each([
  { travelPx: 60, closes: [] },
  { travelPx: 81, closes: [['swipe']] },
  { travelPx: -100, closes: [] },
])('a swipe of $travelPx px', async ({ travelPx, closes }) => {
  const onClose = vi.fn()
  flushSync(() => notify.info('Saved', { duration: 0, onClose }))
  const element = toast()
  const { x, y } = element.getBoundingClientRect()
  // The target is the whole page, so its position needs the toast's own `x` and `y` added.
  await userEvent.dragAndDrop(element, document.documentElement, {
    force: true,
    sourcePosition: { x: 119, y: 10 },
    targetPosition: { x: x + 120 + travelPx, y: y + 10 },
  })
  expect(onClose.mock.calls).toEqual(closes)
  // A toast that closes keeps its shift, and one that stays goes back to its place.
  expect(element.style.transform === '').toBe(closes.length === 0)
})

test('a key holds while its toast shows, so a retry that fails at once is told again', async () => {
  // The action is the function itself, so "Retry" asks for a toast with the same key while the old
  // one is closing.
  const fail = (): string => queuedToast.error('Failed', { action: { label: 'Retry', onClick: fail } })
  const id = fail()
  expect(fail()).toBe(id)
  await page.getByRole('button', { name: 'Retry' }).click()
  // One toast with a new id is left: the old one no longer held the key `error:Failed` when its
  // action ran.
  await expect.poll(() => toastStore.getState().toasts.map((shown) => shown.id === id)).toEqual([false])
  // None of these three is a repeat: the first has the key `warning:Failed`, the second turns its
  // key off, and `notify` sets none. With the toast of the retry that makes 4.
  queuedToast.warning('Failed')
  queuedToast.error('Failed', { dedupeKey: false })
  notify.error('Failed')
  expect(titles()).toHaveLength(4)
})

test('a flood shows the newest four, counts the rest and drops only ambient toasts', async () => {
  // One unbroken word, which would push the region out of the window if a toast grew with it.
  const long = `<b>${'W'.repeat(2000)}`
  // These 199 and the important toast make 200, of which 4 show and 196 are counted. The ambient
  // one finds the stack full and is never added.
  for (let count = 1; count <= 199; count++) notify.info(`${count} ${long}`, { duration: 0, description: long })
  notify.error('ambient', { priority: 'ambient' })
  notify.info('important', { priority: 'important', duration: 0 })
  await expect.element(page.getByRole('status', { name: '196 more notifications' })).toHaveTextContent('+196')
  expect(page.getByRole('button', { name: 'Close' }).all()).toHaveLength(4)
  expect(titles().at(-1)).toBe('important')
  await expect.element(page.getByRole('region', { name: 'Notifications' })).toBeInViewport({ ratio: 0.99 })
})

test('a running task’s toast stays until it turns into the result', () => {
  stopClock()
  const id = flushSync(() => notify.loading('Saving…'))
  // A loading toast has the duration 0, so even a minute does not end it. The update below gives
  // it a countdown.
  pass(60_000)
  flushSync(() => notify.update(id, { type: 'error', title: 'Failed', duration: 5000 }))
  expect([toast().role, toast().textContent]).toEqual(['alert', 'Failed'])
  pass(5000)
  pass(200)
  expect(titles()).toEqual([])
})

test('toasts move to the body while the review window shows', async () => {
  flushSync(() => notify.info('Saved', 0))
  const isInBody = () => toast().closest('.ks-toast-container')!.parentNode === document.body
  expect(isInBody()).toBe(false)
  const reviewWindow = document.body.appendChild(
    Object.assign(document.createElement('div'), { id: 'review-floating-window' }),
  )
  // A `MutationObserver` reports after the change and not during it, so the move has to be polled.
  await expect.poll(isInBody).toBe(true)
  // A minimised window stays in the body with `hidden` set, and the toasts must return to the page
  // all the same.
  reviewWindow.hidden = true
  await expect.poll(isInBody).toBe(false)
  reviewWindow.remove()
})

test('dismiss plays the exit and reports the close once', () => {
  const onClose = vi.fn()
  stopClock()
  const id = flushSync(() => queuedToast.loading('Saving', { onClose }))
  flushSync(() => queuedToast.dismiss(id))
  // This toast is already closing, so the call must not report a second close.
  queuedToast.dismiss(id)
  expect(toast()).toHaveClass('ks-toast--exit')
  expect(onClose).toHaveBeenCalledExactlyOnceWith('manual')
  pass(200)
  expect(titles()).toEqual([])
})

test('dismiss also removes a toast for which the stack has no room', () => {
  stopClock()
  const ids = flushSync(() => ['a', 'b', 'c', 'd', 'e', 'f'].map((title) => notify.loading(title)))
  // With six toasts and room for four, `a` is hidden and `f` is visible. Both must go after the
  // same 200 ms.
  notify.dismiss(ids[0]!)
  notify.dismiss(ids[5]!)
  pass(200)
  expect(titles()).toEqual(['b', 'c', 'd', 'e'])
})
