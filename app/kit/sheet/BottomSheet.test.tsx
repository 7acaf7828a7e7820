/*
 * Renders the bottom sheet in a real browser and checks it through roles, focus, styles and calls
 * of `onClose`. The sheet is controlled, so the tests open and close it by rerendering with
 * another `open`, and a close request shows only as a call of the mock. Text such as "Panel" and
 * "Done" is expected in English without being passed in.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { provideRotatedLayer } from '#app/platform/rotation/rotatedLayer.tsx'
import { BottomSheet } from './BottomSheet.tsx'

beforeEach(() => speak('en'))

test('a kept sheet holds its content while closed, out of everyone’s way', async () => {
  const sheet = (open: boolean) => (
    <BottomSheet open={open} keepMounted onClose={() => {}}>
      <input />
    </BottomSheet>
  )
  const { rerender } = await render(sheet(true))
  await expect.element(page.getByRole('dialog', { name: 'Panel' })).toHaveFocus()
  await page.getByRole('textbox').fill('draft')
  await rerender(sheet(false))
  // The role query skips hidden elements, so null fits an input that is still mounted. Being
  // uncontrolled, it would lose "draft" if it were unmounted.
  expect([page.getByRole('textbox').query(), document.body.style.overflow]).toEqual([null, ''])
  await rerender(sheet(true))
  await expect.element(page.getByRole('textbox')).toHaveValue('draft')
})

test('on a turned page the sheet turns too and down is left, unless it is upright', async () => {
  const layer = document.body.appendChild(document.createElement('div'))
  // After a clockwise quarter turn, the layer's bottom edge is on the screen's left. The drag
  // below ends at x = 600 + 100 = 700, near that edge.
  layer.style.cssText = 'position: fixed; top: 0; left: 600px; width: 600px; height: 600px; transform: rotate(90deg)'
  onTestFinished(
    provideRotatedLayer({
      getElement: () => layer,
      isUprightMode: () => false,
      Upright: ({ children }) => <aside>{children}</aside>,
    }),
  )
  const onClose = vi.fn()
  const { rerender } = await render(<BottomSheet open height="400px" title="Turned" onClose={onClose} />)
  const title = page.getByRole('heading')
  await expect.element(page.getByRole('dialog')).toHaveStyle({ transform: 'none' })
  await userEvent.dragAndDrop(title, layer, { targetPosition: { x: 100, y: 280 }, force: true })
  expect(onClose).toHaveBeenCalledOnce()
  await rerender(<BottomSheet open upright title="Upright" onClose={onClose} />)
  expect(title.element().closest('body > aside')).not.toBeNull()
})

test('a tap on the sheet or its backdrop does not reach the row that opens it', async () => {
  const [onRowClick, onClose] = [vi.fn(), vi.fn()]
  await render(
    <div onClick={onRowClick}>
      <BottomSheet open onClose={onClose} />
    </div>,
  )
  await page.getByRole('button', { name: 'Done' }).click()
  // React events bubble through the component tree, even out of a portal, so the row's handler
  // could hear both clicks.
  await userEvent.click(document.querySelector('.m-sheet-backdrop')!)
  expect([onClose.mock.calls.length, onRowClick.mock.calls.length]).toEqual([2, 0])
})

test('an impatient second tap does not close the sheet that a busy page has yet to show', async () => {
  const onClose = vi.fn()
  await render(<BottomSheet open onClose={onClose} />)
  const tap = (detail: number, timeStamp = performance.now()) => {
    const click = new MouseEvent('click', { bubbles: true, detail })
    // The constructor takes no `timeStamp`, so an own property hides the inherited getter.
    Object.defineProperty(click, 'timeStamp', { value: timeStamp })
    document.querySelector('.m-sheet-backdrop')!.dispatchEvent(click)
    return onClose.mock.calls.length
  }
  // The counts are cumulative and taken in order. A time stamp of 1 ms precedes the render, and
  // `detail` 2 marks a double click, so only the last tap counts.
  expect({ early: tap(1, 1), second: tap(2), later: tap(1) }).toEqual({ early: 0, second: 0, later: 1 })
})
