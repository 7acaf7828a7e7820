/*
 * Drives the choice controls in a browser with real keys and clicks, and checks what ends up
 * chosen, focused or reported. The segments and both rows of chips share one list of options,
 * whose disabled entries lie where the keys have to skip them.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import '#app/kit/theme/theme.testing.ts'
import { Checkbox } from './Checkbox.tsx'
import { FilterChips, ToggleChips } from './Chips.tsx'
import { Segmented } from './Segmented.tsx'

const OPTIONS = [
  { value: 'a', label: 'a', disabled: true, title: 'Not now' },
  { value: 'b', label: 'b', count: 0 },
  { value: 'c', label: 'c', disabled: true },
  { value: 'd', label: 'd', title: 'The fourth' },
  { value: 'e', label: 'e' },
]

function Segments({ start }: { start: string }) {
  const [value, setValue] = useState(start)
  return <Segmented options={OPTIONS} value={value} onChange={setValue} />
}

// The enabled options are b, d and e. ArrowUp from b gives position -1, which is e, and ArrowDown
// from e gives 3 % 3 = 0, which is b. From an unknown or disabled start, Tab lands on b, so Space
// chooses b itself.
test.each([
  { start: 'b', keys: '{ArrowRight}', ends: 'd' },
  { start: 'b', keys: '{ArrowUp}', ends: 'e' },
  { start: 'e', keys: '{ArrowDown}', ends: 'b' },
  { start: 'd', keys: '{Home}', ends: 'b' },
  { start: 'unknown', keys: '{End}', ends: 'e' },
  { start: 'c', keys: ' ', ends: 'b' },
])('segments: from $start, $keys chooses and focuses $ends', async ({ start, keys, ends }) => {
  await render(<Segments start={start} />)
  await userEvent.tab()
  await userEvent.keyboard(keys)
  await expect.element(page.getByRole('radio', { name: ends, checked: true })).toHaveFocus()
})

test('a click on a disabled segment with a tooltip chooses nothing', async () => {
  const { container } = await render(<Segments start="b" />)
  // The first anchor belongs to the disabled a, since b has no title.
  await userEvent.click(container.querySelector('.ks-tooltip-anchor')!)
  await expect.element(page.getByRole('radio', { name: 'b' })).toBeChecked()
})

test('the pressed chip ignores a click in a filter, and reports it among toggles', async () => {
  const [onChange, onToggle] = [vi.fn(), vi.fn()]
  await render(
    <>
      <FilterChips options={OPTIONS} value="b" onChange={onChange} />
      <ToggleChips options={OPTIONS} pressed={['b']} onToggle={onToggle} />
    </>,
  )
  // The count is part of a chip's name, hence "b 0". Each name finds one chip in either row, so
  // both rows get the same two clicks.
  for (const name of ['b 0', 'd']) for (const chip of page.getByRole('button', { name }).all()) await chip.click()
  expect(onChange.mock.calls).toEqual([['d']])
  expect(onToggle.mock.calls).toEqual([['b'], ['d']])
})

test('a check box is mixed for as long as its owner says so', async () => {
  const box = (indeterminate: boolean) => (
    <Checkbox label="All" indeterminate={indeterminate} checked={false} onChange={() => {}} />
  )
  const { rerender } = await render(box(true))
  await page.getByText('All').click()
  // The props are the same as before the click, so only an effect that runs after every render can
  // bring the mixed state back.
  await rerender(box(true))
  await expect.element(page.getByRole('checkbox')).toBePartiallyChecked()
  await rerender(box(false))
  await expect.element(page.getByRole('checkbox')).not.toBePartiallyChecked()
})
