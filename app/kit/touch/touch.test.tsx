/*
 * Drives the touch components in a real browser with made-up touch events and checks where rows
 * rest, when a list refreshes and how a price flashes. The drag helper sends a whole gesture to
 * one element, as a browser does, even if that element leaves the page midway. Positions are read
 * from computed styles, so the expected numbers depend on the default action width of 72 px and
 * pull threshold of 64 px.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { keepTouches } from './keepTouches.ts'
import { PullToRefresh } from './PullToRefresh.tsx'
import { SwipeRow } from './SwipeRow.tsx'
import { usePriceFlash } from './usePriceFlash.ts'

await speak('en')

/** Drags a finger along the points, which are relative to its first one. */
async function drag(target: Element, ...points: [x: number, y: number][]): Promise<void> {
  const at = (x: number, y: number) => new Touch({ identifier: 1, target, clientX: 200 + x, clientY: 200 + y })
  const send = (type: string, touches: Touch[]) =>
    target.dispatchEvent(new TouchEvent(type, { bubbles: true, cancelable: true, touches, changedTouches: touches }))
  send('touchstart', [at(0, 0)])
  for (const point of points) send('touchmove', [at(...point)])
  // No finger is left on the screen, so the components must decide by what they stored during the
  // moves.
  send('touchend', [])
  await new Promise(requestAnimationFrame)
}

function Row({
  name,
  onOpen = () => {},
  onRemove = () => {},
}: {
  name: string
  onOpen?: () => void
  onRemove?: () => void
}) {
  // Two actions at the right make 144 px, and the one at the left makes 72 px. Each of them calls
  // the same handler.
  const actions = ['Group', 'Remove'].map((label) => ({ key: label, label, onClick: onRemove }))
  return (
    <SwipeRow rightActions={actions} leftActions={actions.slice(0, 1)} onClick={onOpen}>
      {name}
    </SwipeRow>
  )
}

/**
 * The horizontal shift in the element's transform matrix, negative when the row has moved left.
 */
const offsetOf = (content: Element) => new DOMMatrix(getComputedStyle(content).transform).e

// A side opens beyond half its width: 72 px at the right, 36 px at the left. So -73 opens and -71
// doesn't, while 40 opens the left side. In the last case, 10 is not more than 1.2 times 9, so the
// touch counts as vertical and the later 100 px sideways no longer matter.
test.each<{ name: string; points: [number, number][]; offset: number }>([
  { name: 'just over half of the actions', points: [[-73, 0]], offset: -144 },
  { name: 'just under half of them', points: [[-71, 0]], offset: 0 },
  { name: 'to the other side', points: [[40, 0]], offset: 72 },
  { name: 'further than the actions reach', points: [[-500, 0]], offset: -144 },
  {
    name: 'first down, as a scroll begins',
    points: [
      [-10, 9],
      [-100, 9],
    ],
    offset: 0,
  },
])('a row dragged $name rests at $offset px', async ({ points, offset }) => {
  const { container } = await render(<Row name="A" />)
  const content = container.querySelector('.m-swipe__content')!
  await drag(content, ...points)
  await expect.poll(() => offsetOf(content)).toBe(offset)
})

test('a row and a list follow the finger at any zoom of the interface', async () => {
  document.documentElement.style.zoom = '1.5'
  onTestFinished(() => void (document.documentElement.style.zoom = ''))
  const onRefresh = vi.fn(async () => {})
  const { container } = await render(
    <PullToRefresh onRefresh={onRefresh}>
      <Row name="A" />
    </PullToRefresh>,
  )
  const row = container.querySelector('.m-swipe__content')!
  // Without the zoom, both would be far enough.
  await drag(row, [-100, 0])
  await expect.poll(() => offsetOf(row)).toBe(0)
  // 180 px become 120, less the dead zone 112, and half of that is 56, below the threshold of 64.
  // Unzoomed, the same way would pass it.
  await drag(row, [0, 10], [0, 180])
  expect(onRefresh).not.toHaveBeenCalled()
})

test('one row is open at a time; a press closes it, and an action runs once', async () => {
  const [onOpen, onRemove] = [vi.fn(), vi.fn()]
  const { container } = await render(
    <>
      <Row name="A" onOpen={onOpen} onRemove={onRemove} />
      <Row name="B" />
    </>,
  )
  const [first, second] = container.querySelectorAll('.m-swipe__content')
  await drag(first!, [-100, 0])
  await drag(second!, [-100, 0])
  await expect.poll(() => [offsetOf(first!), offsetOf(second!)]).toEqual([0, -144])

  // Opening the first row again closes the second, as only one key is stored as open.
  await drag(first!, [-100, 0])
  await page.getByText('A', { exact: true }).click()
  await expect.poll(() => offsetOf(first!)).toBe(0)
  expect(onOpen).not.toHaveBeenCalled()

  await drag(first!, [-100, 0])
  // Both rows have rendered their actions by now, but those of the closed one are hidden from role
  // queries, so just one button matches. It is looked up once, because the first press closes its
  // row too.
  const remove = page.getByRole('button', { name: 'Remove' }).element() as HTMLElement
  remove.click()
  // This press comes within the pause of 500 ms after the first and is dropped.
  remove.click()
  expect(onRemove).toHaveBeenCalledOnce()
})

test('a pull beyond the threshold refreshes, and a failure leaves the list usable', async () => {
  const onRefresh = vi.fn(() => Promise.reject(new Error('offline')))
  const { container } = await render(
    <div style={{ display: 'flex', height: 200 }}>
      <PullToRefresh onRefresh={onRefresh}>
        <div style={{ height: 1000 }} />
      </PullToRefresh>
    </div>,
  )
  const list = container.querySelector('.m-pull__content')!
  const state = () => container.querySelector<HTMLElement>('.m-pull')!.dataset['state']
  // 130 px less the dead zone of 8 are 122, which move the list 61 px: just short of the threshold
  // of 64.
  await drag(list, [0, 10], [0, 130])
  expect(onRefresh).not.toHaveBeenCalled()
  await drag(list, [0, 10], [0, 900])
  // Waiting for rest matters for the next drag as well: during a refresh it would be ignored for
  // that reason, and not for the scroll position.
  await expect.poll(state).toBe('idle')
  expect(onRefresh).toHaveBeenCalledOnce()

  // A single pixel away from the top is enough for the touch to be left to scrolling.
  list.scrollTop = 1
  await drag(list, [0, 10], [0, 900])
  expect(onRefresh).toHaveBeenCalledOnce()
})

test('a pull that begins on a placeholder goes on once the rows have taken its place', async () => {
  onTestFinished(keepTouches())
  function List() {
    const [hasLoaded, setLoaded] = useState(false)
    if (hasLoaded) return 'Rows'
    // The first move swaps the content synchronously, so the next event already goes to an element
    // that is no longer in the page.
    return (
      <section>
        <p onTouchMove={() => flushSync(() => setLoaded(true))}>Loading</p>
      </section>
    )
  }
  const onRefresh = vi.fn(async () => {})
  const onTouchEnd = vi.fn()
  await render(
    <div onTouchEnd={onTouchEnd}>
      <PullToRefresh onRefresh={onRefresh}>
        <List />
      </PullToRefresh>
    </div>,
  )
  const placeholder = page.getByText('Loading').element()
  // A bare tap on the section, which makes it an element on which a finger has landed before the
  // placeholder inside it is dragged.
  await drag(placeholder.parentElement!)
  await drag(placeholder, [0, 10], [0, 900])
  expect(onRefresh).toHaveBeenCalledOnce()
  // Once for each drag, although a finger has landed on both elements that are gone.
  expect(onTouchEnd).toHaveBeenCalledTimes(2)
})

test('a price flashes anew in the direction of each move, and not when it first appears', async () => {
  // On a busy machine, a flash could end before the next price is there.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const Price = ({ price }: { price: number | null }) => <b ref={usePriceFlash<HTMLElement>(price)} />
  const { container, rerender } = await render(<Price price={null} />)
  const element = container.querySelector('b')!
  const flashes: string[] = []
  const animations: string[] = []
  // The first price and the one after null have nothing to compare with, so no new flash is
  // expected for them. The class of the last flash stays, since the faked timers never run out.
  for (const price of [10, 10.01, 10.02, 9, null, 11]) {
    await rerender(<Price price={price} />)
    flashes.push(/m-flash-(?:up|down)/.exec(element.className)?.[0] ?? '')
    animations.push(getComputedStyle(element).animationName)
  }
  expect(flashes).toEqual(['', 'm-flash-up', 'm-flash-up', 'm-flash-down', 'm-flash-down', 'm-flash-down'])
  // Only a change of the name lets the browser start an animation again.
  const starts = animations.filter((name, index) => name !== animations[index - 1])
  // The first entry always counts, having none before it. The other three are the two rises and
  // the fall, so the second rise needs another animation name than the first.
  expect(starts).toHaveLength(4)
})
