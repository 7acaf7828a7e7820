/*
 * Runs the dialogs in a browser and checks what a user would notice: focus, typed text, scrolling,
 * closing and answers. Where a result depends on time, the test takes over just the clock
 * concerned: timeouts for the exit, `performance.now` for the opening, animation frames for the
 * first showing of a question.
 */
import { StrictMode, useState } from 'react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { closeTopMobileOverlay } from '#app/platform/back/closeTopMobileOverlay.ts'
import { confirmDialog, useConfirmStore } from './confirm/confirmDialog.ts'
import { ConfirmDialog } from './confirm/ConfirmDialogHost.tsx'
import { Dialog, DialogPortal, type DialogProps } from './Dialog.tsx'
import { DialogContent, type DialogContentProps } from './DialogContent.tsx'
import { dialogStack } from './dialogStack.ts'

const dialog = page.getByRole('dialog')
const button = (name: string) => page.getByRole('button', { name })

/**
 * A request to close only reaches `onOpenChange` and leaves `open` as it is, so a test that wants
 * the exit has to rerender. StrictMode runs mount effects twice in development, which brings out a
 * missing cleanup.
 */
function Sample({ backdrop, ...state }: Omit<DialogProps, 'children'> & Pick<DialogContentProps, 'backdrop'>) {
  return (
    <StrictMode>
      <Dialog {...state}>
        <DialogPortal>
          <DialogContent backdrop={backdrop}>
            <button>inside</button>
          </DialogContent>
        </DialogPortal>
      </Dialog>
    </StrictMode>
  )
}

beforeEach(() => speak('en'))

test('a dialog stays for its exit, can reopen during it, and leaves nothing when unmounted in it', async () => {
  // With the timeouts faked, the exit of 120 ms can't run out between the steps, however slow the
  // machine is.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { rerender, unmount } = await render(<Sample open />)
  const panel = dialog.element()
  await rerender(<Sample open={false} />)
  expect(panel.className).toContain('--exit')
  // A fading dialog has already given up the phone's back button, so there is nothing to close.
  expect(closeTopMobileOverlay()).toBe(false)
  await rerender(<Sample open />)
  // If reopening had not cleared the exit timer, it would fire here and take the panel off the
  // page. `panel` is the element from the first render, so this also shows that it was not
  // replaced.
  vi.runAllTimers()
  vi.useRealTimers()
  expect({ isConnected: panel.isConnected, overflow: document.body.style.overflow }).toEqual({
    isConnected: true,
    overflow: 'hidden',
  })
  // The unmount follows without a wait for the exit, so the effect cleanups have to empty the
  // stack and give back the scrolling.
  await rerender(<Sample open={false} />)
  await unmount()
  expect({ stack: dialogStack.getState().stack, overflow: document.body.style.overflow }).toEqual({
    stack: [],
    overflow: '',
  })
})

test('the backdrop ignores the click that opened the dialog, however late a busy page handles it', async () => {
  // The dialog opens at 1000 by this clock, and the click times below count from there.
  const now = vi.spyOn(performance, 'now').mockReturnValue(1000)
  const onOpenChange = vi.fn()
  await render(<Sample open onOpenChange={onOpenChange} />)
  now.mockRestore()
  // The click at 1119 comes 119 ms after the opening, within the limit of 120. The one at 1300 is
  // later, but its `detail` of 2 makes it the second of a double click. Only the one at 1900 may
  // close the dialog.
  for (const [timeStamp, detail] of [
    [1119, 1],
    [1300, 2],
    [1900, 1],
  ] as const) {
    const click = new MouseEvent('click', { bubbles: true, detail })
    // The browser sets `timeStamp` itself and it can't be assigned, so a property on the event
    // object hides it.
    Object.defineProperty(click, 'timeStamp', { value: timeStamp })
    document.querySelector('.ks-dialog__backdrop')!.dispatchEvent(click)
  }
  expect(onOpenChange.mock.calls).toEqual([[false]])
})

// The first click opens the dialog, and the second press then lands on its backdrop, where it must
// not take the focus from the field. The button before the input shows that the focus follows
// `autoFocus` and not the order of the elements.
test('what is typed after a double click goes into the dialog that it has opened', async () => {
  function Finder() {
    const [open, setOpen] = useState(false)
    return (
      <>
        <button onClick={() => setOpen(true)}>Find</button>
        <Dialog open={open} onOpenChange={setOpen}>
          <DialogPortal>
            <DialogContent>
              <button>All</button>
              <input aria-label="Name" autoFocus />
            </DialogContent>
          </DialogPortal>
        </Dialog>
      </>
    )
  }
  await render(<Finder />)
  await button('Find').dblClick()
  await expect.element(dialog).toBeVisible()
  await userEvent.keyboard('abc')
  await expect.element(page.getByLabelText('Name')).toHaveValue('abc')
})

test('a panel without a backdrop leaves the page usable, and still answers Escape', async () => {
  const onOpenChange = vi.fn()
  await render(
    <>
      <button>page</button>
      <Sample open backdrop={false} onOpenChange={onOpenChange} />
    </>,
  )
  await button('inside').click()
  // Going backwards from the panel's only button leads to the page, because Tab is not trapped
  // without a backdrop. Escape is then pressed with the focus outside the panel.
  await userEvent.tab({ shift: true })
  await expect.element(button('page')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  expect([dialog.element().ariaModal, document.body.style.overflow]).toEqual(['false', ''])
  expect(onOpenChange).toHaveBeenCalledExactlyOnceWith(false)
})

test('questions wait their turn, each gets its own answer, and the focus returns after the last', async () => {
  await render(
    <>
      <button>opener</button>
      <ConfirmDialog />
    </>,
  )
  await button('opener').click()
  const answers = Promise.all([
    confirmDialog({ message: 'one', confirmText: 'First' }),
    confirmDialog({ message: 'two', confirmText: 'Second', initialFocus: 'cancel' }),
    confirmDialog({ message: 'three', confirmText: 'Third', cancelText: '', initialFocus: 'cancel' }),
  ])
  // The second click of this double click must not answer the question that comes next.
  await button('First').dblClick()
  await expect.element(button('Second')).toBeVisible()
  await expect.element(button('Cancel')).toHaveFocus()
  // The arrow moves the focus from Cancel to the confirming button, and Enter presses that one,
  // hence the second `true`.
  await userEvent.keyboard('{ArrowRight}{Enter}')
  await expect.element(button('Third')).toHaveFocus()
  // An empty `cancelText` leaves the button out, so the wish to start on it falls back to the
  // confirming button.
  expect(button('Cancel').query()).toBeNull()
  // The back button counts as a refusal, which gives the last answer, `false`.
  closeTopMobileOverlay()
  expect(await answers).toEqual([true, true, false])
  await expect.element(button('opener')).toHaveFocus()
})

test.each(['Enter', 'Space'])('%s does not confirm a question that is not on the screen yet', async (key) => {
  const frames: FrameRequestCallback[] = []
  // The frames are collected instead of run, so the buttons exist while the question still counts
  // as not shown. `push` returns the new length, which serves as the frame's handle.
  const delayed = vi.spyOn(window, 'requestAnimationFrame').mockImplementation((frame) => frames.push(frame))
  onTestFinished(() => delayed.mockRestore())
  await render(<ConfirmDialog />)
  const answer = confirmDialog({ message: 'one' })
  await expect.element(button('Confirm')).toBeVisible()
  // The first press only moves the focus to the question.
  await userEvent.keyboard(`[${key}][${key}]`)
  expect(useConfirmStore.getState().isAnswered).toBe(false)
  // Once the held frames have run, the same key confirms. `splice` empties the list first, so
  // frames requested meanwhile are collected and not run in this loop.
  for (const frame of frames.splice(0)) frame(0)
  await userEvent.keyboard(`[${key}]`)
  expect(await answer).toBe(true)
})

test('endless texts and markup stay text, and the buttons stay in view, and the keyboard reaches all of it', async () => {
  await render(<ConfirmDialog />)
  // The tag would become an image if it were read as markup, and 2000 letters without a space have
  // no natural place to wrap.
  const text = `<img src=x>${'W'.repeat(2000)}`
  const answer = confirmDialog({
    title: text,
    message: text,
    detail: text,
    summary: [{ label: text, value: text }],
    cancelText: text,
  })
  // The test's frame is scaled, so a button that is wholly in view is reported as 0.9999991.
  await expect.element(button('Confirm')).toBeInViewport({ ratio: 0.999 })
  const body = document.querySelector('.ks-dialog__body')!
  // A difference of 0 means that nothing sticks out sideways.
  expect([body.scrollWidth - body.clientWidth, document.querySelector('img')]).toEqual([0, null])
  await expect.element(button('Confirm')).toHaveFocus()
  // Tab has to lead from the last button to the scrolling text, or End would not scroll it.
  await userEvent.keyboard('{Tab}{End}')
  await expect.poll(() => body.scrollTop).toBeGreaterThan(0)
  await button('Confirm').click()
  expect(await answer).toBe(true)
})
