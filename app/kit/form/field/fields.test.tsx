/*
 * Checks the fields in a real browser, because half-typed dates, focus and text heights depend on
 * its own controls and layout. Where a field is controlled, a small owner component holds the
 * value and feeds back what the field reports. Some owners also log the calls, so that their
 * number and order count and not just the last value. Results that arrive only after a render or a
 * frame are polled for.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { createStore, useStore } from 'zustand'
import { speak } from '#app/i18n/speak.testing.ts'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import '#app/kit/theme/theme.testing.ts'
import { DateInput, HALF_TYPED_DATE } from './DateInput.tsx'
import { Input } from './Input.tsx'
import { NumberInput } from './NumberInput.tsx'
import { Textarea } from './Textarea.tsx'

test.each([{ Field: Input }, { Field: Textarea }, { Field: Checkbox }])(
  '$Field.name is described by its error, else its hint, unless the caller says',
  async ({ Field }) => {
    // The same control is rendered again with other texts, so the description has to follow the
    // props and not just the first render.
    const { rerender } = await render(<Field label="Period" hint="In bars" />)
    const control = page.getByLabelText('Period')
    await expect.element(control).toHaveAccessibleDescription('In bars')
    await rerender(<Field label="Period" hint="In bars" error="Enter 2 to 250" />)
    await expect.element(control).toHaveAccessibleDescription('Enter 2 to 250')
    await expect.element(control).toHaveAttribute('aria-invalid', 'true')
    await expect.element(page.getByRole('alert')).toBeVisible()
    await expect.element(page.getByText('In bars')).not.toBeInTheDocument()
    // The field has an error to point at and the caller names another element: the caller's
    // attribute must win.
    await rerender(<Field label="Period" error="Enter 2 to 250" aria-describedby="other" />)
    await expect.element(control).toHaveAttribute('aria-describedby', 'other')
  },
)

// The log holds blurs too, so the exact list also proves that the click on the button never took
// the focus from the field for a moment. The button goes once the value is empty.
test('clearing is heard like typing, and the field never loses the focus', async () => {
  await speak('en')
  const heard: string[] = []
  function Search() {
    const [value, setValue] = useState('ETH')
    return (
      <Input
        clearable
        value={value}
        onClear={() => heard.push('clear')}
        onBlur={() => heard.push('blur')}
        onChange={({ target }) => {
          heard.push(`change "${target.value}"`)
          setValue(target.value)
        }}
      />
    )
  }
  await render(<Search />)
  await page.getByRole('textbox').click()
  await page.getByRole('button', { name: 'Clear' }).click()
  expect(heard).toEqual(['clear', 'change ""'])
  await expect.element(page.getByRole('textbox')).toHaveFocus()
  await expect.element(page.getByRole('button')).not.toBeInTheDocument()
})

// The log shows when the owner hears of a date that is not complete. It gets the marker
// `HALF_TYPED_DATE` while some parts are missing, and an empty string only once all of them are
// gone.
test('a half-typed date is none, and neither an empty one', async () => {
  const typed: string[] = []
  function Day() {
    const [value, setValue] = useState('2030-01-31')
    const take = (date: string) => {
      typed.push(date)
      setValue(date)
    }
    return <DateInput label="Day" value={value} onType={take} />
  }
  await render(<Day />)
  // A click near the left edge lands on the first part of the date, here the month.
  await page.getByLabelText('Day').click({ position: { x: 12, y: 10 } })
  await userEvent.keyboard('{Backspace}')
  // The 3 completes the date as March and moves on to the day. Emptying the day makes it
  // half-typed again, emptying the year adds no second report, and emptying the month, two parts
  // to the left, leaves nothing.
  await userEvent.keyboard('3{Backspace}{ArrowRight}{Backspace}{ArrowLeft}{ArrowLeft}{Backspace}')
  expect(typed).toEqual([HALF_TYPED_DATE, '2030-03-31', HALF_TYPED_DATE, ''])
})

test('a half-typed date goes when the field is left, if its owner drops it then', async () => {
  function Day() {
    const [typed, setTyped] = useState('')
    return <DateInput label="Day" value={typed} onType={setTyped} onBlur={() => setTyped('')} />
  }
  await render(<Day />)
  const field = page.getByLabelText('Day')
  await field.click({ position: { x: 12, y: 10 } })
  await userEvent.keyboard('3')
  // The browser gives an empty `value` both for an empty date and for a half-typed one; only
  // `badInput` tells them apart.
  const isHalfTyped = () => (field.element() as HTMLInputElement).validity.badInput
  expect(isHalfTyped()).toBe(true)
  // Tab stops at the parts of a date before it leaves the field, hence several presses.
  await userEvent.keyboard('{Tab}{Tab}{Tab}{Tab}')
  await expect.poll(isHalfTyped).toBe(false)
})

// The keys are month 01, day 05 and then five digits for the year. Only the length of the year is
// checked, not which of the digits stay.
test('a date has a year of four digits, also without a limit of its own', async () => {
  await render(<Input label="Day" type="date" />)
  const field = page.getByLabelText('Day')
  await field.click({ position: { x: 12, y: 10 } })
  await userEvent.keyboard('010520245')
  await expect.element(field).toHaveAttribute('max', '9999-12-31')
  expect((field.element() as HTMLInputElement).value.split('-')[0]).toHaveLength(4)
})

// Follows the height through the lower limit, the upper one, a hidden parent and a narrower one.
// The last steps change only the style of the parent, not the text, so there just the width
// observer can bring about the fit.
test('a growing text area stays within its rows, and follows its width and being shown', async () => {
  const area = (value: string, style = {}) => (
    <div style={{ width: 600, ...style }}>
      <Textarea fullWidth autoResize rows={2} maxRows={6} value={value} readOnly />
    </div>
  )
  const { rerender, container } = await render(area(''))
  const { style } = container.querySelector('textarea')!
  // Turns the height back into lines of 20 px after taking off 6 px: 46 px are 2 lines, and 126 px
  // are 6.
  const look = () => ({ lines: (Number.parseFloat(style.height) - 6) / 20, overflow: style.overflowY })
  expect(look()).toEqual({ lines: 2, overflow: 'hidden' })
  // Nine line breaks make ten lines, which is more than `maxRows`, so the height stops at 6 and
  // the rest scrolls.
  await rerender(area('a\n'.repeat(9)))
  expect(look()).toEqual({ lines: 6, overflow: 'auto' })
  await rerender(area('a\nb\nc', { display: 'none' }))
  // The observer reports during one frame and fits in the next, so two have to pass before an
  // unchanged height proves anything. A hidden area has no boxes to measure and keeps its 6 lines.
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
  expect(look().lines).toBe(6)
  await rerender(area('a\nb\nc'))
  await expect.poll(look).toEqual({ lines: 3, overflow: 'hidden' })
  await rerender(area('breakout '.repeat(4)))
  // The four words fit on one line at 600 px, where `rows` still holds the height at 2. At 90 px
  // each takes a line of its own.
  await rerender(area('breakout '.repeat(4), { width: 90 }))
  await expect.poll(look).toEqual({ lines: 4, overflow: 'hidden' })
})

/**
 * Shows the number its owner holds beside the field, so that a test can tell it from the text in
 * the field. `null` shows as nothing.
 */
function ShareField() {
  const [value, setValue] = useState<number | null>(1)
  return (
    <>
      <NumberInput
        aria-label="Share"
        {...{ value, min: 0.5, max: 2, step: 0.1 }}
        onType={setValue}
        onSettle={setValue}
      />
      <output>{value}</output>
    </>
  )
}

// Text that is no number brings back the 1 from before the edit, even where it begins with a
// readable one, as "2o" does. A blank counts as an emptied field and leaves no number.
test.each([
  { text: '1,5', left: '1' },
  { text: '2o', left: '1' },
  { text: ' ', left: '' },
])('"$text" in a field that holds 1 leaves "$left"', async ({ text, left }) => {
  await render(<ShareField />)
  const field = page.getByRole('spinbutton')
  await field.clear()
  await userEvent.type(field, text)
  await expect.element(page.getByRole('status')).toHaveTextContent(left)
  await userEvent.tab()
  await expect.element(field).toHaveValue(left)
})

test('a number is read as an input method writes it, and the arrows change it by a step', async () => {
  await render(<ShareField />)
  const field = page.getByRole('spinbutton')
  await field.fill('1。5')
  await expect.element(page.getByRole('status')).toHaveTextContent('1.5')
  await expect.element(field).toHaveValue('1。5')
  // Two steps of 0.1 lead from 1.5 to 1.7, without a remainder of binary fractions in the text.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}')
  await expect.element(field).toHaveValue('1.7')
  // Five repeats of the held key would lead to 2.2, but `max` stops them at 2.
  await userEvent.keyboard('{ArrowUp>5/}')
  await expect.element(page.getByRole('status')).toHaveTextContent('2')
})

test('a number that changes elsewhere while its field has the focus is not overwritten when the field is left', async () => {
  const share = createStore<number | null>(() => 1)
  // `true` replaces the state instead of merging into it, as it is a bare number and no record.
  const write = (number: number | null) => share.setState(number, true)
  function Field() {
    return <NumberInput aria-label="Share" value={useStore(share)} onType={write} onSettle={write} />
  }
  await render(<Field />)
  const field = page.getByRole('spinbutton')
  await field.fill('5')
  expect(share.getState()).toBe(5)
  // Comes from outside the field, which still has the focus and last reported 5.
  write(7)
  await expect.element(field).toHaveValue('7')
  await userEvent.tab()
  // Makes sure that the field has been left, since a late write of the old 5 could only come then.
  await expect.element(field).not.toHaveFocus()
  expect(share.getState()).toBe(7)
})
