/*
 * Checks in a real browser that a loading button stays focusable and keeps its size while it
 * blocks clicks and form submission, and that a badge's props lead to the right classes, text and
 * buttons.
 */
import { Plus } from 'lucide-react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import '#app/kit/theme/theme.testing.ts'
import { Badge, type BadgeProps } from './Badge.tsx'
import { Button } from './Button.tsx'
import { Icon } from './Icon.tsx'

test.each([
  { name: 'plain', icon: undefined },
  { name: 'with a glyph', icon: <Icon icon={Plus} /> },
])('a loading button, $name, keeps focus, name and width and sends nothing', async ({ icon }) => {
  // One mock serves both click and submit. It prevents the default, so the final click does not
  // also submit the form, which would count as a second call.
  const act = vi.fn((event: { preventDefault(): void }) => event.preventDefault())
  const form = (loading: boolean) => (
    <form onSubmit={act}>
      <input aria-label="Name" />
      <Button type="submit" icon={icon} loading={loading} onClick={act}>
        Save
      </Button>
    </form>
  )
  const { rerender } = await render(form(false))
  // A font that arrives between the two measurements would change the width.
  await document.fonts.ready
  const button = page.getByRole('button', { name: 'Save' })
  button.element().focus()
  const { width } = button.element().getBoundingClientRect()
  await rerender(form(true))
  await expect.element(button).toHaveFocus()
  await expect.element(button).toHaveAttribute('aria-busy', 'true')
  expect(button.element().getBoundingClientRect().width).toBe(width)
  // Enter is pressed on the focused button and then in the text field, where the browser would
  // submit the form through its submit button.
  await userEvent.keyboard('{Enter}')
  await userEvent.type(page.getByRole('textbox'), '{Enter}')
  expect(act).not.toHaveBeenCalled()
  // Shows that the same button works again, so the silence before came from `loading`.
  await rerender(form(false))
  await button.click()
  expect(act).toHaveBeenCalledOnce()
})

const removable = { onRemove: () => {}, removeLabel: 'Remove' }

// The columns are props, class names, text and number of buttons. The second row has a remove
// handler but is no filter, so it gets no button; the third loses its 'accent' tone; in the last,
// `dot` wins over everything else.
test.each<[BadgeProps, string, string, number]>([
  [{ kind: 'data' }, 'ks-badge ks-badge--data ks-badge--flat ks-badge--sm', 'ETH', 0],
  [removable, 'ks-badge ks-badge--status ks-badge--neutral ks-badge--sm', 'ETH', 0],
  [{ kind: 'filter', tone: 'accent', ...removable }, 'ks-badge ks-badge--filter ks-badge--sm', 'ETH', 1],
  [{ kind: 'filter', dot: true, ...removable }, 'ks-badge-dot ks-badge-dot--neutral', '', 0],
])('the badge %j', async (props, className, text, buttons) => {
  const badge = (await render(<Badge {...props}>ETH</Badge>)).container.firstElementChild!
  expect([badge.className, badge.textContent, badge.querySelectorAll('button').length]).toEqual([
    className,
    text,
    buttons,
  ])
})
