/*
 * Renders the status components in a browser and checks what they put on the page: roles and
 * names, inline sizes, text, and the calls that their buttons make. Buttons and statuses are found
 * by role through page locators, while parts without a role of their own are read through `all`.
 * The expected texts are English, so the language is set once before the tests.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { FadeContent } from './FadeContent.tsx'
import { InformationalFooter } from './InformationalFooter.tsx'
import { PanelHeader } from './PanelHeader.tsx'
import { Skeleton, SkeletonCards, SkeletonRows } from './placeholders/Skeleton.tsx'
import { EmptyState } from './states/EmptyState.tsx'
import { ErrorState } from './states/ErrorState.tsx'
import { LoadingState } from './states/LoadingState.tsx'

/**
 * Reads the document at the moment of the call, in document order, so it has to come after the
 * awaited render.
 */
const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]

beforeAll(() => speak('en'))

test.each([{ View: SkeletonRows }, { View: SkeletonCards }, { View: LoadingState }])(
  '$View.name is announced as one busy status',
  async ({ View }) => {
    await render(<View />)
    await expect.element(page.getByRole('status', { name: 'Loading' })).toHaveAttribute('aria-busy', 'true')
  },
)

test('a circle takes its height from its width, and the last line of a text is short', async () => {
  await render(
    <>
      <Skeleton variant="circular" width={40} />
      <Skeleton lines={3} width={90} />
    </>,
  )
  // The circle is given only a width of 40, so its height must come from that. The three lines are
  // 12px high, and only the last one swaps the given 90px for 60%.
  expect(all('.ks-skeleton').map(({ style }) => `${style.width} ${style.height}`)).toEqual([
    '40px 40px',
    '90px 12px',
    '90px 12px',
    '60% 12px',
  ])
})

test('an empty view shows only well-formed actions, and its hints key by key', async () => {
  const onClick = vi.fn()
  await render(
    <EmptyState
      title="None"
      action={{ label: '', onClick }}
      secondaryAction={{ label: 'Import', onClick }}
      hints={['Ctrl++', [], ['Alt', 'K']]}
    />,
  )
  // The locator must match exactly one button, so this click also proves that the action with the
  // blank label was not drawn.
  await page.getByRole('button').click()
  // One call with no arguments: the button must not hand its click event on.
  expect(onClick.mock.calls).toEqual([[]])
  expect(all('kbd, .ks-empty-state__hint-sep').map((key) => key.textContent)).toEqual(['Ctrl', '+', 'or', 'Alt', 'K'])
})

test('a lost connection is marked offline and offers a retry only when there is one', async () => {
  const onRetry = vi.fn()
  const { rerender } = await render(<ErrorState errorType="network" />)
  // The comparison takes the whole text, so a retry button would show up here as extra words.
  expect(all('[data-state-view="offline"]')[0]?.textContent).toBe('Failed to load')
  await rerender(<ErrorState onRetry={onRetry} />)
  await page.getByRole('button', { name: 'Try again' }).click()
  expect(onRetry.mock.calls).toEqual([[]])
})

test('a panel header shows a count of 0, and no bar for tabs alone', async () => {
  await render(
    <>
      <PanelHeader count={0} />
      <PanelHeader tabs="Tabs" />
    </>,
  )
  // A count of 0 is falsy but still has to be drawn; the header with tabs alone must add no second
  // entry.
  expect(all('.ks-panel-header__bar').map((bar) => bar.textContent)).toEqual(['0'])
})

test('a new content key fades in a new element', async () => {
  const { rerender, container } = await render(<FadeContent contentKey="a">a</FadeContent>)
  const first = container.firstElementChild
  await rerender(<FadeContent contentKey="b">b</FadeContent>)
  // Compares the nodes themselves, so an element that was kept and only got new text would fail.
  expect(container.firstElementChild).not.toBe(first)
})

test('the mainland edition has no informational footer', async () => {
  expect((await render(<InformationalFooter />)).container.innerHTML).toBe('')
})
