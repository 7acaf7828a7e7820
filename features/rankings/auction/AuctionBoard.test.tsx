/*
 * Renders the auction board in a browser with a fixed date and stubbed replies, and reads back
 * what a user would see. The cases cover the figures and paging, the sort orders and board
 * filters, the question about a row, the opening of a chart, and the states without rows. A shared
 * helper sets up the language, the account, the clock and the network, and undoes the last two
 * afterwards.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { figuresIn, miscoloredIn } from '#agent/answers/blocks/blocks.testing.ts'
import { getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { AuctionBoard } from './AuctionBoard.tsx'

/**
 * With a previous close of 10, the change is easy to read off the price: 10.5 is +5% and 9.5 is
 * -5%.
 */
const row = (ts_code: string, price: number, vol: number, volume_ratio: number | null) => {
  return { ts_code, price, vol, volume_ratio, pre_close: 10 }
}

/** The auction of a morning. The names of the shares never come, unless the catalogue has some. */
async function openBoard(rows: ReturnType<typeof row>[] | undefined, instruments?: object[], time = '10:00') {
  await speak('en')
  adoptCredentials('ann', 'ann')
  // Only the date is faked, so real timers still drive the polling. The time given is that of the
  // +08:00 zone.
  vi.useFakeTimers({ now: Date.parse(`2026-03-03T${time}+08:00`), toFake: ['Date'] })
  vi.stubGlobal('fetch', async (address: string) => {
    // Undefined rows stand for a failed request with status 400, while an empty array is a
    // successful reply without results.
    if (address.includes('stk_auction')) return Response.json({ rows }, { status: rows ? 200 : 400 })
    if (instruments && address.includes(DATA_ROUTES.instruments)) return Response.json({ instruments })
    // Other requests stay pending for good, so names remain absent and rows show their codes
    // instead.
    return new Promise(() => {})
  })
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  return render(<AuctionBoard />)
}

test('each figure stands under its own head, and a long list goes on where it ended', async () => {
  // Prices fall by 0.01 from 10.90, so the ranking follows the codes. The 110 rows need three
  // pages: 50, 100, then the rest.
  await openBoard(Array.from({ length: 110 }, (_, place) => row(`${600_101 + place}.SH`, 10.9 - place / 100, 2000, 3)))
  // The first entry is the head of the table.
  const rows = () => figuresIn(document).slice(1)
  await expect.poll(() => rows().length).toBe(50)
  // The amount is price times volume: 10.89 × 2000 = 21,780, shown as 21.8K. The code also stands
  // in for the name.
  expect(rows()[1]).toBe('2 600102.SH 10.89 +8.90% 600102.SH 21.8K 3.00')
  await expect.element(page.getByText('110 stocks')).toBeVisible()
  for (const shown of [50, 100]) await page.getByRole('button', { name: `Show more (${shown}/110)` }).click()
  await expect.poll(() => rows().at(-1)).toMatch(/^110 600210/)
  await expect.element(page.getByRole('button', { name: 'Show more' })).not.toBeInTheDocument()
})

test('each head and each tab puts its own figure in order, and the chosen boards add up', async () => {
  const { unmount } = await openBoard([
    row('600001.SH', 10.5, 2000, 3),
    row('600002.SH', 9.5, 900, 1),
    row('300001.SZ', 10.9, 50, 2),
    // Newly listed, and so without a price limit.
    row('600003.SH', 25, 10, null),
  ])
  // The fifth cell of a row holds the code; the first six characters leave out the exchange.
  const codes = () =>
    Array.from(document.querySelectorAll('.rank-row__under:nth-child(5)'), ({ textContent }) => textContent.slice(0, 6))
  const head = (name: string) => page.getByRole('columnheader', { name }).getByRole('button')
  await expect.poll(codes).toEqual(['300001', '600001', '600002'])
  const notes = () => Array.from(document.querySelectorAll('.rankings-note'), ({ textContent }) => textContent)
  // The stock without a limit is counted among the four, though the order by change leaves it out.
  expect(notes()).toEqual([
    'Opening auction 03-03 · 4 stocks',
    '1 newly listed or resumed stock without price limits is left out',
  ])
  // Matches both "ascending" and "descending" but not "none", so it finds the one head that is
  // sorted.
  const sortedHead = () => document.querySelector('[aria-sort$="cending"]')?.textContent
  // Each step starts from the state the step before has left, so their order matters. Amounts are
  // 21,000, 8,550, 545 and 250, and the row without a volume ratio comes last in that order.
  for (const [button, arrow, order] of [
    [head('Chg'), 'Chg↑', ['600002', '600001', '300001']],
    [head('Amount'), 'Amount↓', ['600001', '600002', '300001', '600003']],
    [head('Vol ratio'), 'Vol ratio↓', ['600001', '300001', '600002', '600003']],
    [head('Chg'), 'Chg↓', ['300001', '600001', '600002']],
    [page.getByRole('tab', { name: 'Losers' }), 'Chg↑', ['600002', '600001', '300001']],
    [page.getByRole('button', { name: 'ChiNext' }), 'Chg↑', ['300001']],
    [page.getByRole('button', { name: 'Main Board' }), 'Chg↑', ['600002', '600001', '300001']],
    [page.getByRole('button', { name: 'ChiNext' }), 'Chg↑', ['600002', '600001']],
    [page.getByRole('button', { name: 'All' }), 'Chg↑', ['600002', '600001', '300001']],
    [page.getByRole('button', { name: 'Shenzhen' }), 'Chg↑', ['300001']],
  ] as const) {
    await button.click()
    await expect.poll(() => [sortedHead(), ...codes()]).toEqual([arrow, ...order])
  }
  await unmount()
  // A second mount shows that both the view and the chosen boards are kept.
  await render(<AuctionBoard />)
  await expect.element(page.getByRole('tab', { name: 'Losers', selected: true })).toBeVisible()
  await expect.poll(codes).toEqual(['300001'])
  // Pressing the chosen board again releases it, which leaves BSE alone, and no row belongs to
  // that.
  await page.getByRole('button', { name: 'Shenzhen' }).click()
  await page.getByRole('button', { name: 'BSE' }).click()
  await expect.poll(notes).toEqual(['Opening auction 03-03 · 0 stocks', 'No stocks match the current filter'])
})

test('a question takes the figures of its own row along, and a name opens the intraday view', async () => {
  await openWorkspace()
  const listed = {
    instrumentId: 'cn.stock.sse.600519',
    displaySymbol: '600519.SH',
    exchange: 'SSE',
    assetClass: 'cn-stock',
  }
  // Only the second share is in the catalogue, so it alone has a name and a button to ask about
  // it.
  const rows = [row('600101.SH', 10.5, 2000, 3), row('600519.SH', 9.5, 900, 1)]
  await openBoard(rows, [{ ...listed, localizedNames: { en: 'Orchard' }, status: 'active' }])
  // The pattern wants text before the name, which tells the ask button from the button that is
  // just the name.
  await page.getByRole('button', { name: /.+Orchard$/ }).click()
  expect(getAskAiMenuState()).toMatchObject({
    values: { price: '9.50', change: '-5.00%', volumeRatio: '1.00', amount: '8550' },
    data: { board: { sortKey: 'change', rank: 2 }, quote: { price: 9.5, changePct: -5, amount: 8550, volumeRatio: 1 } },
  })
  expect(miscoloredIn(document)).toEqual([])
  await page.getByRole('button', { name: 'Orchard', exact: true }).click()
  await expect
    .poll(() => workspace())
    .toMatchObject({ currentSymbol: { instrumentId: listed.instrumentId }, timeframe: 'intraday' })
})

test.each([
  {
    time: '09:20',
    told: 'Waiting for the opening matchThe board appears once the 09:25 match completes and refreshes by itself.',
  },
  { time: '10:00', told: 'No auction data yet' },
])('at $time a board without results says why', async ({ time, told }) => {
  await openBoard([], undefined, time)
  await expect.poll(() => document.querySelector('.ks-empty-state')?.textContent).toBe(told)
})

test('a board that has failed can be read again', async () => {
  await openBoard(undefined)
  await expect.element(page.getByText('Failed to load the auction board')).toBeVisible()
  // Replaced before the click, so the retry is the first request to get rows.
  vi.stubGlobal('fetch', async () => Response.json({ rows: [row('600001.SH', 10.5, 2000, null)] }))
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.poll(() => figuresIn(document)[1]).toBe('1 600001.SH 10.50 +5.00% 600001.SH 21.0K --')
})
