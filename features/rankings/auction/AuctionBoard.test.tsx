import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { AuctionBoard } from './AuctionBoard.tsx'

const row = (ts_code: string, price: number, vol: number, volume_ratio: number) => {
  return { ts_code, price, vol, volume_ratio, pre_close: 10 }
}

test('each head and each tab puts its own figure in order, and the chosen boards add up', async () => {
  await speak('en')
  adoptCredentials('ann', 'ann')
  vi.useFakeTimers({ now: Date.parse('2026-03-03T10:00+08:00'), toFake: ['Date'] })
  const rows = [row('600001.SH', 10.5, 2000, 3), row('600002.SH', 9.5, 900, 1), row('300001.SZ', 10.9, 50, 2)]
  // The names of the shares never come.
  vi.stubGlobal('fetch', (address: string) =>
    address.includes('stk_auction') ? Promise.resolve(Response.json({ rows })) : new Promise(() => {}),
  )
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  await render(<AuctionBoard />)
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
