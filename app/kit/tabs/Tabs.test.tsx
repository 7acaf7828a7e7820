/*
 * Drives the tabs in a browser through one small example that holds the chosen value in its own
 * state. The cases cover keyboard movement, the indicator's place under page zoom, what a panel
 * keeps in the document before and after a visit, and scrolling to the chosen tab. The indicator
 * is placed only after an observer has run, so its checks poll instead of reading once.
 */
import { useState } from 'react'
import { afterEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import '#app/kit/theme/theme.testing.ts'
import { TabList } from './TabList.tsx'
import { Tab, TabPanel, Tabs, type TabPanelProps } from './Tabs.tsx'
import type { TabsOrientation } from './TabsContext.ts'

/**
 * The space, quote and bracket would break an id reference or an attribute selector if they were
 * used raw, so this value puts tabKey to work.
 */
const ODD = '自选 "A"]'
const VALUES = ['off', 'first', 'second', ODD]

interface ExampleProps {
  start?: string
  values?: string[]
  orientation?: TabsOrientation
  panel?: Partial<TabPanelProps>
}

function Example({ start = 'first', values = VALUES, orientation, panel }: ExampleProps) {
  const [value, setValue] = useState(start)
  return (
    <Tabs value={value} onValueChange={setValue} orientation={orientation}>
      <TabList aria-label="Pages">
        {values.map((tab) => (
          <Tab key={tab} value={tab} disabled={tab === 'off'}>
            {tab}
          </Tab>
        ))}
      </TabList>
      <TabPanel value="second" {...panel}>
        <input data-testid="content" />
      </TabPanel>
    </Tabs>
  )
}

const tab = (name: string) => page.getByRole('tab', { name })
const indicator = () => document.querySelector<HTMLElement>('.ks-tab-list__indicator')!

/**
 * Adds up the differences of left edge, width and bottom edge as absolute values, so that opposite
 * errors cannot cancel out.
 */
function indicatorMissPx(name: string): number {
  const [mark, chosen] = [indicator().getBoundingClientRect(), tab(name).element().getBoundingClientRect()]
  return Math.abs(mark.left - chosen.left) + Math.abs(mark.width - chosen.width) + Math.abs(mark.bottom - chosen.bottom)
}

// The zoom sits on the root element, outside the rendered example, and would carry over into the
// next test.
afterEach(() => void (document.documentElement.style.zoom = ''))

// One press of Tab must first land on the tab stop. From the last tab, ArrowRight wraps past the
// disabled `off` to `first`; with Control held, or with ArrowDown in a horizontal list, nothing
// moves. With the start `gone` no tab is chosen, so the stop falls to `first` and ArrowRight
// reaches `second`. With the start `off`, Enter clicks that same fallback.
test.each<ExampleProps & { keys: string; ends: string }>([
  { start: ODD, keys: '{ArrowRight}', ends: 'first' },
  { keys: '{ArrowLeft}', ends: ODD },
  { keys: '{End}{Home}', ends: 'first' },
  { keys: '{Control>}{ArrowRight}{/Control}{ArrowDown}', ends: 'first' },
  { orientation: 'vertical', keys: '{ArrowRight}{ArrowDown}', ends: 'second' },
  { start: 'gone', keys: '{ArrowRight}', ends: 'second' },
  { start: 'off', keys: '{Enter}', ends: 'first' },
])('$keys chooses and focuses $ends', async ({ keys, ends, ...props }) => {
  await render(<Example {...props} />)
  await userEvent.tab()
  await userEvent.keyboard(keys)
  await expect.element(page.getByRole('tab', { name: ends, selected: true })).toHaveFocus()
})

test.each([0.8, 1.25, 1.5])(
  'at zoom %d the mark stays under its tab: scrolled, moved, and until it is removed',
  async (zoom) => {
    document.documentElement.style.zoom = String(zoom)
    const narrow = (values: string[]) => (
      <div style={{ width: 120 }}>
        <Example values={values} />
      </div>
    )
    const { rerender } = await render(narrow(VALUES))
    await tab(ODD).click()
    await expect.poll(() => indicatorMissPx(ODD)).toBeLessThan(1)
    // A tab added in front shifts the chosen one without resizing it, which a ResizeObserver alone
    // would miss.
    await rerender(narrow(['new', ...VALUES]))
    await expect.poll(() => indicatorMissPx(ODD)).toBeLessThan(1)
    // Takes the chosen tab away while the value still names it.
    await rerender(narrow(['first']))
    await expect.poll(() => indicator().style.opacity).toBe('0')
  },
)

test.each([
  { panel: {}, before: 'hidden', after: 'hidden' },
  { panel: { lazy: true }, before: 'absent', after: 'hidden' },
  { panel: { lazy: true, unmountWhenInactive: true }, before: 'absent', after: 'absent' },
  { panel: { keepLayout: true }, before: 'laid out', after: 'laid out' },
])('the content of a panel with $panel is $before, and after a visit $after', async ({ panel, before, after }) => {
  const content = page.getByTestId('content')
  // An input inside an undisplayed panel has a client width of 0, which tells `hidden` from `laid
  // out`.
  const look = () => (!content.query() ? 'absent' : content.element().clientWidth > 0 ? 'laid out' : 'hidden')
  await render(<Example panel={panel} />)
  expect(look()).toBe(before)
  await tab('second').click()
  await expect.element(page.getByRole('tabpanel', { name: 'second' })).toBeVisible()
  await tab('first').click()
  expect(look()).toBe(after)
  // A role query skips what is hidden from assistive technology, so this must hold even for the
  // panel that stays laid out.
  expect(page.getByRole('textbox').query()).toBeNull()
})

test('a chosen tab beyond the end of a narrow list is scrolled into view', async () => {
  await render(
    <div style={{ width: 120 }}>
      <Example start={ODD} />
    </div>,
  )
  await expect.element(tab(ODD)).toBeInViewport({ ratio: 0.98 })
})
