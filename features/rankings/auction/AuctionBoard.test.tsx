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

const row = (ts_code: string, price: number, vol: number, volume_ratio: number) => {
  return { ts_code, price, vol, volume_ratio, pre_close: 10 }
}

/** The auction of a morning. The names of the shares never come, unless the catalogue has some. */
async function openBoard(rows: ReturnType<typeof row>[], instruments?: object[]) {
  await speak('en')
  adoptCredentials('ann', 'ann')
  vi.useFakeTimers({ now: Date.parse('2026-03-03T10:00+08:00'), toFake: ['Date'] })
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.includes('stk_auction')) return Response.json({ rows })
    if (instruments && address.includes(DATA_ROUTES.instruments)) return Response.json({ instruments })
    return new Promise(() => {})
  })
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  await render(<AuctionBoard />)
}

test('each figure stands under its own head, and a long list goes on where it ended', async () => {
  await openBoard(Array.from({ length: 60 }, (_, place) => row(`${600_101 + place}.SH`, 10.9 - place / 100, 2000, 3)))
  const rows = () => figuresIn(document).slice(1)
  await expect.poll(() => rows().length).toBe(50)
  expect(rows()[1]).toBe('2 600102.SH 10.89 +8.90% 600102.SH 21.8K 3.00')
  await expect.element(page.getByText('60 stocks')).toBeVisible()
  const more = page.getByRole('button', { name: 'Show more (50/60)' })
  await more.click()
  await expect.poll(() => rows().at(-1)).toMatch(/^60 600160/)
  await expect.element(more).not.toBeInTheDocument()
})

test('each head and each tab puts its own figure in order, and the chosen boards add up', async () => {
  await openBoard([row('600001.SH', 10.5, 2000, 3), row('600002.SH', 9.5, 900, 1), row('300001.SZ', 10.9, 50, 2)])
  const codes = () =>
    Array.from(document.querySelectorAll('.rank-row__under:nth-child(5)'), ({ textContent }) => textContent.slice(0, 6))
  const head = (name: string) => page.getByRole('columnheader', { name }).getByRole('button')
  await expect.poll(codes).toEqual(['300001', '600001', '600002'])
  for (const [button, order] of [
    [head('Chg'), ['600002', '600001', '300001']],
    [head('Amount'), ['600001', '600002', '300001']],
    [head('Vol ratio'), ['600001', '300001', '600002']],
    [head('Chg'), ['300001', '600001', '600002']],
    [page.getByRole('tab', { name: 'Losers' }), ['600002', '600001', '300001']],
    [page.getByRole('button', { name: 'ChiNext' }), ['300001']],
    [page.getByRole('button', { name: 'Main Board' }), ['600002', '600001', '300001']],
    [page.getByRole('button', { name: 'ChiNext' }), ['600002', '600001']],
  ] as const) {
    await button.click()
    await expect.poll(codes).toEqual(order)
  }
})

test('a question takes the figures of its own row along, and a name opens the intraday view', async () => {
  await openWorkspace()
  const listed = {
    instrumentId: 'cn.stock.sse.600519',
    displaySymbol: '600519.SH',
    exchange: 'SSE',
    assetClass: 'cn-stock',
  }
  const rows = [row('600101.SH', 10.5, 2000, 3), row('600519.SH', 9.5, 900, 1)]
  await openBoard(rows, [{ ...listed, localizedNames: { en: 'Orchard' }, status: 'active' }])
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
