import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { OverlayHistory } from './OverlayHistory.ts'

const TRAVEL_MS = 10

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A window whose history, like a browser's, takes a moment to go back. */
function openWindow(entries: object[] = [{ route: 'chart' }]) {
  const events = new EventTarget()
  const history = {
    get state() {
      return entries.at(-1)
    },
    pushState: (state: object) => void entries.push(state),
    replaceState: (state: object) => void entries.splice(-1, 1, state),
    back: vi.fn(() => {
      setTimeout(() => {
        entries.pop()
        events.dispatchEvent(new Event('popstate'))
      }, TRAVEL_MS)
    }),
  }
  const overlays = new OverlayHistory(Object.assign(events, { history }) as unknown as Window)
  onTestFinished(() => overlays.dispose())
  const closedByBack: string[] = []
  return {
    entries,
    history,
    closedByBack,
    open: (name: string) => overlays.open(() => closedByBack.push(name)),
    pressBack: () => {
      history.back()
      vi.runAllTimers()
    },
  }
}

test('an overlay that opens as another closes takes over its entry', () => {
  const { open, entries, history } = openWindow()
  open('first')()
  open('second')
  vi.runAllTimers()
  expect(entries).toEqual([{ route: 'chart' }, { route: 'chart', __ksOverlay: 'overlay-2' }])
  expect(history.back).not.toHaveBeenCalled()
})

test('an overlay that opens while the history is going back stays open and gets its entry', () => {
  const { open, entries, closedByBack, pressBack } = openWindow()
  open('first')()
  vi.advanceTimersByTime(TRAVEL_MS / 2)
  open('second')
  vi.runAllTimers()
  expect([entries.length, closedByBack]).toEqual([2, []])
  pressBack()
  expect(closedByBack).toEqual(['second'])
})

test('back skips the entry of an overlay that closed beneath another', () => {
  const { open, entries, closedByBack, pressBack } = openWindow()
  const [, closeMiddle] = ['bottom', 'middle', 'top'].map(open)
  closeMiddle!()
  vi.runAllTimers()
  pressBack()
  expect([entries.length, closedByBack]).toEqual([2, ['top']])
})

test('after a reload the count goes on from the entry that is left', () => {
  const { open, closedByBack, pressBack } = openWindow([{}, { __ksOverlay: 'overlay-1' }])
  open('sheet')
  pressBack()
  expect(closedByBack).toEqual(['sheet'])
})

test('an overlay without an entry takes none away', () => {
  const { open, history } = openWindow()
  history.pushState = () => {
    throw new DOMException('Too many calls', 'SecurityError')
  }
  open('sheet')()
  vi.runAllTimers()
  expect(history.back).not.toHaveBeenCalled()
})
