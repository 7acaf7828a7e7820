/*
 * Tests the search that opens when somebody types on a chart: when typing may begin it, what it
 * says when the catalogue fails, and what a quick Enter opens. The catalogue and the opening of a
 * symbol are mocked, so each test decides what is found and when the answer comes. Keys go to the
 * page as a user's would, and the results are read from the document or from the mocked call.
 */
import { useRef, type ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { loadStockList, searchUniverse } from '#market-data/instruments/searchUniverse.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { QuickSymbolSearch } from './QuickSymbolSearch.tsx'

// By default nothing is known and nothing is found. The tests that need more replace these
// answers.
vi.mock(import('#market-data/instruments/searchUniverse.ts'), () => ({
  loadStockList: vi.fn<() => Promise<StockInfo[]>>(async () => []),
  searchUniverse: vi.fn<typeof searchUniverse>(async () => ({ items: [], total: 0 })),
}))
// Only `selectChartSymbol` is replaced and the rest of the module stays real, so that an Enter is
// recorded without opening anything.
vi.mock(import('#state/workspace/symbols/openSymbol.ts'), async (importOriginal) => ({
  ...(await importOriginal()),
  selectChartSymbol: vi.fn<typeof selectChartSymbol>(async () => 'superseded'),
}))

/**
 * The least that the search needs of a chart: a root that can take the focus, with a button of its
 * own inside.
 */
function Chart() {
  const rootRef = useRef<HTMLDivElement>(null)
  return (
    <div ref={rootRef} tabIndex={0} data-testid="chart">
      <button>Legend</button>
      <QuickSymbolSearch chartIndex={0} rootRef={rootRef} />
    </div>
  )
}

// The list closes a few seconds after the last key, and on a busy machine the next one may come later than that.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
// Gives the real timers back, so that the faked ones don't reach into the next test.
afterEach(() => void vi.useRealTimers())

/**
 * Content that the page marks as belonging to the chart's shortcuts, though it stands outside the
 * chart's root.
 */
const toolbar = (content: ReactNode) => <div data-shortcut-scope="chart">{content}</div>
const click = (name: string) => page.getByText(name).click()

// Each row is something done just before typing. `begins` tells whether the keys should then reach
// the chart. `beside` is what stands next to it on the page.
test.each<{ name: string; beside?: ReactNode; act: () => Promise<unknown>; begins: boolean }>([
  { name: 'a press on the page', beside: <p>Page</p>, act: () => click('Page'), begins: true },
  { name: 'a click on the toolbar', beside: toolbar(<button>1h</button>), act: () => click('1h'), begins: true },
  { name: 'a click on the chart’s own button', act: () => click('Legend'), begins: true },
  {
    name: 'a click in the watchlist',
    beside: toolbar(<p tabIndex={-1}>Row</p>),
    // The row can take the focus through its negative `tabIndex`, but it is neither a button nor a
    // text field.
    act: () => click('Row'),
    begins: true,
  },
  {
    name: 'an Escape that gives the focus back to the toolbar',
    beside: toolbar(<button id="opener">1h</button>),
    async act() {
      // Plays the course of a closing menu: the opener loses the focus, Escape is pressed, and a
      // script focuses the opener again. No pointer takes part, unlike in the toolbar click above.
      const opener = document.getElementById('opener')!
      opener.focus()
      opener.blur()
      await userEvent.keyboard('{Escape}')
      opener.focus()
    },
    begins: true,
  },
  { name: 'Tab to a button', beside: toolbar(<button>1h</button>), act: () => userEvent.tab(), begins: false },
  { name: 'a click on another panel', beside: <button>News</button>, act: () => click('News'), begins: false },
  {
    name: 'a click on a text field',
    beside: toolbar(<input placeholder="Name" />),
    act: () => page.getByPlaceholder('Name').click(),
    begins: false,
  },
  {
    name: 'the opening of a menu',
    beside: toolbar(
      <button aria-haspopup="menu" aria-expanded>
        More
      </button>,
    ),
    // The button already carries the attributes of an open menu, so the click itself changes
    // nothing on the page.
    act: () => click('More'),
    begins: false,
  },
  { name: 'the opening of a dialog', beside: <div aria-modal="true" />, act: async () => {}, begins: false },
])('after $name, typing begins a search: $begins', async ({ beside, act, begins }) => {
  await render(
    <>
      {beside}
      <Chart />
    </>,
  )
  ;(document.activeElement as HTMLElement).blur()
  await act()
  // Takes in a correction as well: `etj` becomes `et` after the Backspace, and `h` makes it `eth`,
  // which the list shows as `ETH`.
  await userEvent.keyboard('etj{Backspace}h')
  const chart = page.getByTestId('chart').element()
  // Without a search there is no query element, and `typed` is undefined. The focus is checked
  // too, as a search that begins must move it to the chart's root.
  expect({
    typed: document.querySelector('.quick-search__query')?.textContent,
    hasFocus: document.activeElement === chart,
  }).toEqual({ typed: begins ? 'ETH' : undefined, hasFocus: begins })
})

test('a catalogue that could not be searched is not said to have no match', async () => {
  await speak('en')
  vi.mocked(searchUniverse).mockRejectedValue(new TypeError('fetch failed'))
  await render(<Chart />)
  await userEvent.keyboard('98765')
  await expect.element(page.getByRole('status')).toHaveTextContent('The search failed')
  // The catalogue works again from here on. One more key makes the query `987657`, and the new
  // answer must replace the failure.
  vi.mocked(searchUniverse).mockResolvedValue({ items: [] })
  await userEvent.keyboard('7')
  await expect.element(page.getByRole('status')).toHaveTextContent('No instrument matches')
})

const share = (code: string, name: string): StockInfo => ({ code, name, market: 'SZ', type: 'stock' })

// In both rows a known share matches in some way: `Tanner` begins with `ta`, and `001590` contains
// `159`. The code that begins with the typed text is known to the catalogue alone.
test.each<{ typed: string; known: StockInfo[]; found: StockInfo }>([
  {
    typed: 'ta',
    known: [share('000092', 'Tanner')],
    found: { code: 'TA9999', name: 'PTA', market: 'FUTURES', type: 'futures' },
  },
  {
    typed: '159',
    known: ['001590', '001591', '001592', '001593', '001594', '001595'].map((code) => share(code, `Tanner ${code}`)),
    found: { code: '159915', name: 'ChiNext ETF', market: 'SZ', type: 'etf' },
  },
])('an Enter right after "$typed" opens the code that the catalogue finds, and no share that is known', async (row) => {
  vi.mocked(loadStockList).mockResolvedValue(row.known)
  await render(<Chart />)
  // A first search shows that the known shares are loaded. Without it, the Enter below could pass
  // merely because there was no share to choose yet.
  await userEvent.keyboard('tan')
  // The second row has six shares of this name, and a locator that matches several elements needs
  // `first()`.
  await expect.element(page.getByText('Tanner').first()).toBeVisible()
  await userEvent.keyboard('{Escape}')
  let answer!: (found: Awaited<ReturnType<typeof searchUniverse>>) => void
  // The answer is held back until after the Enter, so the choice has to wait for the catalogue.
  vi.mocked(searchUniverse).mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await userEvent.keyboard(`${row.typed}{Enter}`)
  answer({ items: [row.found] })
  const openedCode = () => {
    // `setTimeout` is faked, so timers that are due run only when the clock is told to advance,
    // even by zero.
    vi.advanceTimersByTime(0)
    return vi.mocked(selectChartSymbol).mock.lastCall?.[0].code
  }
  await expect.poll(openedCode).toMatch(row.found.code)
})
