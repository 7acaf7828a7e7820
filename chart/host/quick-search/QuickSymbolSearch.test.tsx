import { useRef, type ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { loadStockList, searchUniverse } from '#market-data/instruments/searchUniverse.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { QuickSymbolSearch } from './QuickSymbolSearch.tsx'

vi.mock(import('#market-data/instruments/searchUniverse.ts'), () => ({
  loadStockList: vi.fn<() => Promise<StockInfo[]>>(async () => []),
  searchUniverse: vi.fn<typeof searchUniverse>(async () => ({ items: [], total: 0 })),
}))
vi.mock(import('#state/workspace/symbols/openSymbol.ts'), async (importOriginal) => ({
  ...(await importOriginal()),
  selectChartSymbol: vi.fn<typeof selectChartSymbol>(async () => 'superseded'),
}))

function Chart() {
  const rootRef = useRef<HTMLDivElement>(null)
  return (
    <div ref={rootRef} tabIndex={0} data-testid="chart">
      <button>Legend</button>
      <QuickSymbolSearch chartIndex={0} rootRef={rootRef} />
    </div>
  )
}

const toolbar = (content: ReactNode) => <div data-shortcut-scope="chart">{content}</div>
const click = (name: string) => page.getByText(name).click()

test.each<{ name: string; beside?: ReactNode; act: () => Promise<unknown>; begins: boolean }>([
  { name: 'a press on the page', beside: <p>Page</p>, act: () => click('Page'), begins: true },
  { name: 'a click on the toolbar', beside: toolbar(<button>1h</button>), act: () => click('1h'), begins: true },
  { name: 'a click on the chart’s own button', act: () => click('Legend'), begins: true },
  {
    name: 'a click in the watchlist',
    beside: toolbar(<p tabIndex={-1}>Row</p>),
    act: () => click('Row'),
    begins: true,
  },
  {
    name: 'an Escape that gives the focus back to the toolbar',
    beside: toolbar(<button id="opener">1h</button>),
    async act() {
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
  await userEvent.keyboard('etj{Backspace}h')
  const chart = page.getByTestId('chart').element()
  expect({
    typed: document.querySelector('.quick-search__query')?.textContent,
    hasFocus: document.activeElement === chart,
  }).toEqual({ typed: begins ? 'ETH' : undefined, hasFocus: begins })
})

test('an Enter right after the last letter opens the code that the catalogue finds, not the first name that is known', async () => {
  const byName: StockInfo = { code: '000092', name: 'Tanner', market: 'SZ', type: 'stock' }
  const byCode: StockInfo = { code: 'TA9999', name: 'PTA', market: 'FUTURES', type: 'futures' }
  vi.mocked(loadStockList).mockResolvedValue([byName])
  let answer!: (found: Awaited<ReturnType<typeof searchUniverse>>) => void
  vi.mocked(searchUniverse).mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await render(<Chart />)
  await userEvent.keyboard('ta')
  await expect.element(page.getByText('Tanner')).toBeVisible()
  await userEvent.keyboard('{Enter}')
  answer({ items: [byCode] })
  await expect.poll(() => vi.mocked(selectChartSymbol).mock.lastCall?.[0].code).toMatch('TA9999')
})
