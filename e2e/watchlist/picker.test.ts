import { expect, test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { openPicker, pickerOf, resultsOf, rowOf } from './locate.ts'

test('a code, a part of a name or pinyin initials, then Enter, opens the chart', async () => {
  const page = await openWorkbench('/', { language: 'zh-CN' })
  await openPicker(page)
  const field = pickerOf(page).getByRole('combobox')
  const size = await pickerOf(page).evaluate((picker) => picker.clientHeight)
  for (const [keyword, code] of [
    ['600526', '600526'],
    ['璟洲银', '000001'],
    ['lcjy', '600519'],
    ['eth', 'ETH/USDT'],
  ] as const) {
    await field.fill(keyword)
    await resultsOf(page).first().filter({ hasText: code }).waitFor()
    await page.keyboard.press('Enter')
    await waitForSeries(page, { code })
  }
  // A bank in Shenzhen, and an index in Shanghai.
  await field.fill('000001')
  await resultsOf(page).nth(1).waitFor()
  const found = await resultsOf(page).count()
  await page.keyboard.press('ArrowDown')
  await resultsOf(page).nth(1).and(page.locator('[aria-selected="true"]')).waitFor()
  await page.locator('.picker-scopes').getByRole('button').last().click()
  await expect.poll(() => resultsOf(page).count()).toBeLessThan(found)
  for (const keyword of ['(?[', '<img src=x onerror=alert(1)>', 'x'.repeat(10_000)]) {
    await field.fill(keyword)
    await pickerOf(page)
      .getByText(`没有找到「${keyword.slice(0, 64)}」`)
      .waitFor()
  }
  expect(await pickerOf(page).evaluate((picker) => picker.clientHeight)).toBe(size)
  await field.fill('')
  // The latest choice comes first.
  const chips = page.locator('.picker-chips__row').getByRole('button')
  await chips
    .first()
    .and(page.getByRole('button', { name: 'ETH/USDT 以太坊' }))
    .waitFor()
  await page.locator('.picker-chips__clear').click()
  await page.locator('.picker-chips__clear').waitFor({ state: 'detached' })
})

test('Enter opens neither the rows of an older keyword nor anything during composition', async () => {
  const page = await openWorkbench()
  await openPicker(page)
  const field = pickerOf(page).getByRole('combobox')
  await field.fill('AAPL')
  await resultsOf(page).first().filter({ hasText: 'AAPL' }).waitFor()
  await field.dispatchEvent('keydown', { key: 'Enter', isComposing: true })

  const held: (() => Promise<void>)[] = []
  await page.route(`**${DATA_ROUTES.search}`, (route) => void held.push(() => route.continue()))
  for (const [index, keyword] of ['BTC', 'XAU'].entries()) {
    await field.fill(keyword)
    await expect.poll(() => held.length).toBe(index + 1)
    await page.keyboard.press('Enter')
  }
  for (const answer of held.toReversed()) await answer().catch(() => 'The page has given the older one up.')
  await resultsOf(page).first().filter({ hasText: 'XAU/USD' }).waitFor()
  expect(await page.evaluate(() => workspaceState().currentSymbol?.code)).toBe('600519')
})

test('a failed search is tried again, and a visitor is told why the boards are locked', async () => {
  const page = await openWorkbench('/', { account: undefined, expectedErrors: /400/ })
  await page.getByText('Prices show once you sign in').waitFor()
  await openPicker(page)
  expect(await page.getByRole('button', { name: 'Sign in to use Sectors' }).isDisabled()).toBe(true)
  // A slow typist's first letters are searched for too, so only the whole code fails.
  await page.route(`**${DATA_ROUTES.search}`, (route) =>
    /aapl/i.test(route.request().postData() ?? '') ? route.fulfill({ status: 400, json: {} }) : route.fallback(),
  )
  await page.keyboard.type('AAPL')
  const retry = pickerOf(page).getByRole('button', { name: /try again|retry/i })
  await retry.waitFor()
  await page.unrouteAll()
  await retry.click()
  await resultsOf(page).first().filter({ hasText: 'AAPL' }).waitFor()
})

test('the boards tab locates a stock, shows live members, and stars them', async () => {
  const page = await openWorkbench()
  await openPicker(page)
  await page.getByRole('button', { name: 'Sectors' }).click()
  const textsOf = (part: string) => page.locator(`.board-item ${part}`).allTextContents()
  await page.getByLabel('Sort sectors by').selectOption('Most members')
  const counts = (await textsOf('small')).map(Number.parseFloat)
  expect(counts).toEqual(counts.toSorted((a, b) => b - a))
  for (const [choice, part] of [
    ['5 days', '.ks-badge'],
    ['Concept', '.board-item__name'],
    ['Industry', '.board-item__name'],
  ] as const) {
    const before = await textsOf(part)
    await page.getByRole('radio', { name: choice }).click()
    await expect.poll(() => textsOf(part)).not.toEqual(before)
  }
  await page.getByLabel('Find a sector or a member').fill('600526')
  await page.locator('.board-item').filter({ hasText: '600526' }).click()
  const member = page.locator('.board-member[data-located]').filter({ hasText: /600526\.SH\d+\.\d\d/ })
  await member.waitFor()
  const facts = await page.locator('.board-item[aria-pressed="true"] small').textContent()
  expect(await page.locator('li.board-member').count()).toBe(Number.parseFloat(facts!))
  await member.getByRole('button').click()
  await rowOf(page, '600526.SH').waitFor()
  await member.press('Enter')
  await waitForSeries(page, { code: '600526' })
})

test('on a phone a pick closes the picker, and a long press opens the menu of a row', async () => {
  const page = await openWorkbench('/', PHONE)
  await openPicker(page)
  await resultsOf(page).nth(1).tap()
  await pickerOf(page).waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Watchlist' }).tap()
  await rowOf(page, 'AAPL').dispatchEvent('pointerdown', { pointerType: 'touch' })
  await page.getByRole('menuitem', { name: 'Remove from watchlist' }).tap()
  await rowOf(page, 'AAPL').waitFor({ state: 'detached' })
})
