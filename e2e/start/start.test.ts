/*
 * Opens the product at addresses that carry a query and checks what the page makes of it: `?login`
 * brings up the sign-in in the browser's language, and `mode=chart` or `mode=embed` gives the tab
 * the name of an instrument.
 */
import { expect, test } from 'vitest'
import { openProduct } from '#e2e/harness/openPage.ts'
import { ENGLISH, untilOpen } from './visitor.ts'

test.each([
  { locale: 'zh-CN', title: '登录' },
  { locale: 'zh-TW', title: '登入' },
  { locale: 'en', title: 'Sign in' },
  { locale: 'ja', title: 'ログイン' },
  { locale: 'ko', title: '로그인' },
])('a link that asks for the sign-in opens it in $locale', async ({ locale, title }) => {
  const page = await openProduct('/?login', { language: locale })
  await page.getByRole('heading', { name: title, exact: true }).waitFor()
  expect(await page.getAttribute('html', 'lang')).toBe(locale)
})

// A group with a question mark, as in `AAPL(\.US)?`, lets the title pass with or without the
// market. `mode=embed` names no symbol, so its row expects 600519.SH without having asked for it.
test.each([
  { query: 'mode=chart&symbol=000001.SZ&tf=5m', title: /^.+ 000001\.SZ · Chart$/ },
  { query: 'mode=chart&symbol=aapl', title: /^.+ AAPL(\.US)? · Chart$/ },
  { query: 'mode=chart&symbol=ETH/USDT', title: /^.+ ETH\/USDT(\.FX)? · Chart$/ },
  { query: 'mode=chart&symbol=<img src=x onerror=alert(1)>', title: /^<img.* · Chart$/i },
  { query: `mode=chart&symbol=${'9'.repeat(10_000)}`, title: /^9{64}\S* · Chart$/ },
  { query: 'mode=embed', title: /600519\.SH · Chart$/ },
])('a chart tab is named $title', async ({ query, title }) => {
  const page = await openProduct(`/?${query}`, { ...ENGLISH, account: 'fresh' })
  await untilOpen(page)
  await expect.poll(() => page.title()).toMatch(title)
})
