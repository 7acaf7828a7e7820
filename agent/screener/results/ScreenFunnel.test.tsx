/*
 * Renders the funnel and the result card in a real browser page and reads back the figures a user
 * would see. The funnel gets a hand-made view directly, while the card runs against a stubbed
 * `chartAgentApi`, so its own reading and searching are exercised too. The card's test is one long
 * walk in which each step builds on the state left by the one before: read on, enlarge, close,
 * search again, remove.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { captionsIn, figuresIn } from '#agent/answers/blocks/blocks.testing.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { ScreenAnswer, ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { ScreenFunnel } from './ScreenFunnel.tsx'
import { ScreenResultCard } from './ScreenResultCard.tsx'
import { screenViewFromRun, type ScreenView } from './screenViews.ts'

/**
 * Shared by the answers, the record and the expected change, so a search run again without edits
 * must report this very condition.
 */
const SPEC = { market: 'CN', where: { field: 'pb', op: '>', value: 1 } } as const

/** A search that has found three stocks, and brings as many of them as asked for. */
const answerOf = (count: number): ScreenAnswer => ({
  spec: SPEC,
  specHash: 'a',
  tradeDate: '2026-03-05',
  totalMatched: 3,
  eligibleRows: 4900,
  universeRows: 5000,
  quality: 'complete',
  figuresAtMs: Date.parse('2026-03-05T06:31:00Z'),
  columns: [
    { key: 'name', kind: 'text', label: 'Name' },
    { key: 'instrument', kind: 'instrument', label: 'Code' },
    { key: 'price', kind: 'number', label: 'Price' },
    { key: 'pctChg', kind: 'percent', label: 'Change' },
    { key: 'pb', kind: 'number', label: 'P/B' },
  ],
  rows: [
    ['Lanchuan', 'cn.stock.sse.600519', 1700, 1.2, 9.1],
    ['Jingzhou', 'cn.stock.szse.000001', 11, -0.4, 3],
    ['Tinggu', 'cn.stock.szse.000002', 7, 0, 1.5],
  ].slice(0, count),
  notes: [],
})

test('a search without a result tells what each condition has left, and goes on without one of them', async () => {
  await speak('en')
  const onLeaveOut = vi.fn()
  // The label doubles as the id, so the expected text can be read straight off the conditions.
  const fields = ['Price', 'P/B', 'Change'].map((labelZh) => ({ id: labelZh, labelZh, group: 'price', kind: 'number' }))
  // The thresholds follow the position: 5 for Price, 6 for P/B and 7 for Change.
  const where = { all: fields.map(({ id }, index) => ({ field: id, op: '>', value: 5 + index })) }
  const [price, book, change] = ['where.all[0]', 'where.all[1]', 'where.all[2]'] as const
  // There is no universe in the spec, so no row for it comes before the conditions. Change has no
  // relaxation on purpose, to cover a row that offers nothing.
  const view = {
    spec: { where },
    universeRows: 5000,
    funnel: [
      { path: price, count: 12 },
      { path: book, count: 0 },
      { path: change, count: 0 },
    ],
    relaxations: [
      { path: price, count: 3 },
      { path: book, count: 12 },
    ],
  }
  await render(
    <ScreenFunnel
      view={view as unknown as ScreenView}
      catalog={{ market: 'CN', fields, names: {}, universe: [], templates: [] } as unknown as ScreenCatalog}
      disabled={false}
      onLeaveOut={onLeaveOut}
    />,
  )
  // The last column has a button only where leaving the condition out finds something: 3 without
  // Price and 12 without P/B. Change falls back to a plain 0.
  expect(figuresIn(document)).toEqual([
    'Condition Left Without it',
    'Price > 5 12 Show 3',
    'P/B > 6 0 Show 12',
    'Change > 7 0 0',
  ])
  // The mark is on the condition that has left nothing.
  expect(document.querySelector('[data-last]')).toHaveTextContent('P/B')
  // Two rows have a button. This one belongs to the second row, so the path handed on must be that
  // of P/B and not of Price.
  await page.getByRole('button', { name: 'Show 12' }).click()
  expect(onLeaveOut).toHaveBeenCalledExactlyOnceWith(book)
})

test('what a search has found is told with its moment and conditions, and read on, enlarged and kept', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const fields = [{ id: 'pb', labelZh: 'P/B', group: 'company', kind: 'number' }]
  vi.spyOn(chartAgentApi, 'screenCatalog').mockResolvedValue({
    market: 'CN',
    fields,
    names: {},
    universe: [],
    templates: [],
  } as unknown as ScreenCatalog)
  // Rows start at the offset while the total stays 3. An offset of 2 brings Tinggu alone, and a
  // search without an offset brings all three.
  vi.spyOn(chartAgentApi, 'runScreen').mockImplementation(async ({ offset = 0 }) => {
    const answer = answerOf(3)
    return { ...answer, rows: answer.rows.slice(offset) }
  })
  // Registered before the card is rendered, so the stubs are taken back even when a check below
  // fails.
  onTestFinished(() => void vi.restoreAllMocks())
  const record = { id: 'a', spec: SPEC, specHash: 'a', tradeDate: '2026-03-05', createdAt: 1, afterTurnId: null }
  const [onChange, onRemove] = [vi.fn(), vi.fn()]
  // The narrow box stands for a conversation's column. The card starts with two of the three rows,
  // which is what makes it offer to read on.
  await render(
    <div style={{ width: 296 }}>
      <ScreenResultCard record={record} result={screenViewFromRun(answerOf(2))} {...{ onChange, onRemove }} />
    </div>,
  )
  const card = page.getByRole('region', { name: 'Stocks found' })
  // The conditions appear only once the catalogue has arrived, so this wait has to come before the
  // checks below, which do not wait.
  await expect.element(card.getByText('P/B > 1')).toBeVisible()
  // The figures are of 06:31 UTC, which is 14:31 in Shanghai.
  expect(captionsIn(card.element())).toEqual(['3 stocks03/05 14:31', 'P/B > 1'])
  // Code and Price are missing, since the narrow table shows a choice of the five columns.
  const found = ['Name Change P/B', 'Lanchuan +1.20% 9.1', 'Jingzhou −0.40% 3']
  expect(figuresIn(card.element())).toEqual(found)
  await card.getByRole('button', { name: 'Show all 3' }).click()
  // The new row must follow the two already there without repeating them.
  await expect.poll(() => figuresIn(card.element())).toEqual([...found, 'Tinggu 0.00% 1.5'])
  expect(card.getByRole('button', { name: /^Show all/ }).query()).toBeNull()

  await card.getByRole('button', { name: 'Enlarge' }).click()
  const dialog = page.getByRole('dialog', { name: 'Stocks found' })
  // The dialog has all five columns, so code and price show up here.
  await expect.element(dialog.getByRole('row', { name: 'Lanchuan 600519 1700.00 +1.20% 9.1' })).toBeVisible()
  await dialog.getByRole('button', { name: 'Close' }).click()
  await card.getByRole('button', { name: 'Search again' }).click()
  // The change is reported only after the stubbed search has answered, hence the polling.
  await expect
    .poll(() => onChange.mock.lastCall)
    .toEqual([{ spec: SPEC, specHash: 'a', tradeDate: '2026-03-05', edited: false }])
  await card.getByRole('button', { name: 'Remove result' }).click()
  expect(onRemove).toHaveBeenCalledOnce()
})
