/*
 * Runs `OverlayHistory` against a fake window, whose history is a plain array with the current
 * entry at its end. `openWindow` builds both: `open` and `navigate` act as the page, `pressBack`
 * and `pressBackWhileBusy` as the user. Time is faked, so a step through `history.go` lands only
 * when a test runs the timers, which lets it act before, during or after the step. The tests then
 * compare the entries left with the names of the overlays that back has closed.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { OverlayHistory } from './OverlayHistory.ts'

const TRAVEL_MS = 10

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A window whose history, like a browser's, takes a moment to go back. */
function openWindow(entries: object[] = [{ route: 'chart' }]) {
  const events = new EventTarget()
  const goBack = (steps = 1) => {
    // Entries that were gone back over are dropped, as this history knows no way forward.
    entries.splice(-steps)
    events.dispatchEvent(new Event('popstate'))
  }
  let travel: ReturnType<typeof setTimeout> | undefined
  const history = {
    get state() {
      return entries.at(-1)
    },
    pushState: (state: object, _: '', path?: string) => void entries.push({ ...state, ...(path && { route: path }) }),
    replaceState: (state: object, _: '', path?: string) =>
      void entries.splice(-1, 1, { ...state, ...(path && { route: path }) }),
    /** As in a browser, a step that begins during another takes its place. */
    go: vi.fn((delta: number) => {
      clearTimeout(travel)
      travel = setTimeout(() => goBack(-delta), TRAVEL_MS)
    }),
  }
  const overlays = new OverlayHistory(Object.assign(events, { history }) as unknown as Window)
  onTestFinished(() => overlays.dispose())
  const closedByBack: string[] = []
  return {
    entries,
    history,
    closedByBack,
    overlays,
    open: (name: string) => {
      // Being asked to close is not enough: the callback must also call the release, or the
      // overlay counts as refusing and gets a new entry after a while.
      const close = overlays.open(() => {
        closedByBack.push(name)
        close()
      })
      return close
    },
    navigate: (path: string) => overlays.navigate(path),
    pressBack: () => {
      history.go(-1)
      vi.runAllTimers()
    },
    /** A busy page handles the step before its own timers. */
    pressBackWhileBusy: () => {
      goBack()
      vi.runAllTimers()
    },
  }
}

test('an overlay that opens as another closes takes over its entry', () => {
  const { open, entries, history } = openWindow()
  open('first')()
  open('second')
  vi.runAllTimers()
  // The depth stays 1 because the second overlay replaces the first one's entry, while the number
  // still goes up to 2.
  expect(entries).toEqual([{ route: 'chart' }, { route: 'chart', __ksOverlay: 'overlay-2', __ksOverlayDepth: 1 }])
  expect(history.go).not.toHaveBeenCalled()
})

test('an overlay that opens while the history is going back stays open and gets its entry', () => {
  const { open, entries, closedByBack, pressBack } = openWindow()
  open('first')()
  vi.advanceTimersByTime(TRAVEL_MS / 2)
  // `open` writes no entry here, as the step under way would take it away again. `arrive` writes
  // it once the step has landed.
  open('second')
  vi.runAllTimers()
  expect({ entries: entries.length, closedByBack }).toEqual({ entries: 2, closedByBack: [] })
  pressBack()
  expect(closedByBack).toEqual(['second'])
})

test('back skips the entry of an overlay that closed beneath another', () => {
  const { open, entries, closedByBack, pressBack } = openWindow()
  const [, closeMiddle] = ['bottom', 'middle', 'top'].map(open)
  closeMiddle!()
  vi.runAllTimers()
  // The entries are numbered 1 to 3, and 2 is stale. The step from 3 lands on 2, so `arrive` takes
  // another to 1, and only `top` lies above that.
  pressBack()
  expect({ entries: entries.length, closedByBack }).toEqual({ entries: 2, closedByBack: ['top'] })
})

test.each([1, 2])('back in the instant in which %i sheets close leads to the page before', (count) => {
  const { open, navigate, entries, pressBackWhileBusy } = openWindow()
  navigate('alerts')
  const releases = Array.from({ length: count }, (_, index) => open(`sheet ${index}`))
  for (const release of releases) release()
  // With two sheets this takes three steps: the user's from entry 3 to 2, one past 2, which has
  // become stale, and one more off `alerts`, because the user's own step has only passed a closed
  // sheet.
  pressBackWhileBusy()
  expect(entries).toEqual([{ route: 'chart' }])
})

test('after a reload the count goes on from the entry that is left', () => {
  // The counter starts at 0 but is raised to the 1 found here, so the sheet gets 2. With another 1
  // it would not lie above the entry that back leads to, and would stay open.
  const { open, closedByBack, pressBack } = openWindow([{}, { __ksOverlay: 'overlay-1' }])
  open('sheet')
  pressBack()
  expect(closedByBack).toEqual(['sheet'])
})

test('an overlay without an entry takes none away', () => {
  const { open, history } = openWindow()
  // `writeEntry` catches this and forgets the overlay, so the release finds nothing to remove. A
  // step back would leave the chart itself.
  history.pushState = () => {
    throw new DOMException('Too many calls', 'SecurityError')
  }
  open('sheet')()
  vi.runAllTimers()
  expect(history.go).not.toHaveBeenCalled()
})

test.each([
  { name: 'in the instant in which a sheet closes', waitMs: 0 },
  { name: 'while the step back from a closed sheet is under way', waitMs: TRAVEL_MS / 2 },
])('a page that is opened $name stays, and back leads to the page before', ({ waitMs }) => {
  const { open, navigate, entries, pressBack } = openWindow()
  open('sheet')()
  vi.advanceTimersByTime(waitMs)
  // With the step half way, this only waits. `arrive` runs it on the chart's entry, so `alerts` is
  // pushed on top of that.
  navigate('alerts')
  vi.runAllTimers()
  expect(entries.map((entry) => 'route' in entry && entry.route)).toEqual(['chart', 'alerts'])
  pressBack()
  expect(entries).toEqual([{ route: 'chart' }])
})

test.each([1, 2])('two quick steps leave a page that was opened from %i sheets, and the one before', (count) => {
  const { open, navigate, entries, history } = openWindow([{ route: 'watchlist' }, { route: 'chart' }])
  const releases = Array.from({ length: count }, (_, index) => open(`sheet ${index}`))
  // The entry of a single sheet is replaced at once. From two sheets the history first goes back
  // two steps, then `alerts` is pushed. Either way the sheets' numbers are 0 by now, so their
  // releases remove nothing.
  navigate('alerts')
  for (const release of releases) release()
  vi.runAllTimers()
  expect(entries.map((entry) => 'route' in entry && entry.route)).toEqual(['watchlist', 'chart', 'alerts'])
  history.go(-1)
  vi.advanceTimersByTime(TRAVEL_MS)
  history.go(-1)
  vi.runAllTimers()
  expect(entries).toEqual([{ route: 'watchlist' }])
})

test('back closes a sheet of the new page, and leaves alone what is open on the page before', () => {
  const { open, navigate, closedByBack, pressBack } = openWindow()
  open('settings')
  navigate('alerts')
  open('sheet')
  pressBack()
  expect(closedByBack).toEqual(['sheet'])
  // Leads from `alerts` to the chart, where `settings` is still open and gets a fresh entry. Only
  // the third step leaves that one and closes it.
  pressBack()
  expect(closedByBack).toEqual(['sheet'])
  pressBack()
  expect(closedByBack).toEqual(['sheet', 'settings'])
})

test('an overlay that stays after it has asked is found by the next step back', async () => {
  const { history, ...page } = openWindow()
  const answers: (() => void)[] = []
  page.overlays.open(() => new Promise<void>((resolve) => answers.push(resolve)))
  page.pressBack()
  const closeQuestion = page.open('question')
  closeQuestion()
  answers[0]!()
  // Has to be the async variant: `close` sets its timer only after the awaited answer, which a
  // synchronous run would miss.
  await vi.runAllTimersAsync()
  page.pressBack()
  expect({ asked: answers.length, entry: history.state }).toEqual({ asked: 2, entry: { route: 'chart' } })
})

test('an overlay that refuses to close is asked again by the next step back, after the question it has opened', async () => {
  const { overlays, open, entries, closedByBack, pressBack } = openWindow()
  overlays.open(() => {
    closedByBack.push('refused')
    if (closedByBack.length === 1) open('question')
  })
  // After the first step the question holds entry 2 and the refusing overlay is given 3.
  // `addAgain` swaps the two numbers, so the second step, from 3 to 2, finds the question on top.
  for (const expected of [['refused'], ['refused', 'question'], ['refused', 'question', 'refused']]) {
    pressBack()
    await vi.runAllTimersAsync()
    expect(closedByBack).toEqual(expected)
  }
  expect(entries).toHaveLength(2)
})

test('after a reload the entries of the sheets are gone, and a page still knows the one before', () => {
  const before = openWindow()
  before.navigate('alerts')
  for (const name of ['sheet', 'question']) before.open(name)
  // Shares the array, as a reload keeps the history. Its last entry has depth 2, so the
  // constructor goes back two steps, onto `alerts`.
  const { overlays, entries } = openWindow(before.entries)
  vi.runAllTimers()
  expect(entries.map((entry) => 'route' in entry && entry.route)).toEqual(['chart', 'alerts'])
  expect(overlays.hasPageBefore).toBe(true)
})
