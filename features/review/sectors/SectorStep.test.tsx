/*
 * Seeds the review cache with board flows, rotation and momentum for one day, renders the sector
 * step and walks through its views as a user would. The cache entries take the place of loaded
 * figures, so each key has to match the one its hook in useSectorData builds. The clicks build on
 * each other: the chosen days, the followed board and the selected kind carry over from one check
 * to the next.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { figuresIn } from '#agent/answers/blocks/blocks.testing.ts'
import { openReviewEvening } from '#features/review/reviewEvening.testing.ts'
import { writeReviewCache } from '#market-data/end-of-day/reviewCache.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { SectorStep } from './SectorStep.tsx'

const DAY = '2026-03-03'

const know = (key: string, value: unknown) => writeReviewCache(key, { value, failures: [] }, HOUR_MS)
const board = (code: string, netAmount: number, more: object = {}) => ({
  code,
  name: `Board ${code}`,
  netAmount,
  ...more,
})

beforeEach(async () => {
  await openReviewEvening(DAY)
  // With an empty id no board is selected by hand, so the step falls back to the first one in the
  // list.
  useReviewWorkspaceStore.setState({ selectedSectorKind: 'industry', selectedSectorId: '' })
})

test('each view of the sectors tells its own figures, for the chosen kind and the chosen days', async () => {
  const flowKey = (kind: string, days: number) => `review:board-flow:native-v2:${kind}:${days}:${DAY}`
  // Amounts count in hundred millions, so 3 is shown as +300.00M.
  know(flowKey('industry', 1), { tradeDate: DAY, boards: [board('a', 3, { memberCount: 12 }), board('b', -2)] })
  know(flowKey('industry', 5), { tradeDate: DAY, boards: [board('b', 9), board('a', -4)] })
  know(flowKey('concept', 5), { tradeDate: DAY, boards: [board('c', 1)] })
  const ranked = (code: string, rank: number, netAmount: number) => ({ ...board(code, netAmount), rank })
  // This is what the rotation hook's loader would return, after withMissingDays, so the days
  // already carry dashes and follow one another.
  know(`review:board-rotation:native-v2:industry:${DAY}`, [
    { tradeDate: '2026-03-02', boards: [ranked('b', 1, 8), ranked('a', 2, 5)] },
    { tradeDate: DAY, boards: [ranked('a', 1, 3), ranked('d', 2, -2)] },
  ])
  know('review:board-momentum:v1:industry', {
    tradeDate: DAY,
    boards: [
      { code: 'a', name: 'Board a', rank: 1, avgChangePercent: 4, upRatio: 0.9 },
      { code: 'b', name: 'Board b', rank: 2, avgChangePercent: -1, upRatio: 0.25 },
    ],
  })
  const { container } = await render(<SectorStep />)
  const figures = (part: string) => figuresIn(container.querySelector(part)!)
  const cells = () =>
    Array.from(container.querySelectorAll('.sector-list button'), (row) =>
      Array.from(row.children, (cell) => cell.textContent).join(' '),
    )
  await expect.poll(cells).toEqual(['1 Board a +300.00M', '2 Board b −200.00M'])
  // Ranked rows have no title on their number, so the first title in the list is the member count
  // of Board a.
  expect(container.querySelector<HTMLElement>('.sector-list [title]')?.title).toBe('12 companies')
  await page.getByRole('radio', { name: '5D' }).click()
  await expect.poll(cells).toEqual(['1 Board b +900.00M', '2 Board a −400.00M'])
  await page.getByRole('radio', { name: 'Momentum' }).click()
  await expect.poll(cells).toEqual(['1 Board a 90% rose +4.00%', '2 Board b 25% rose −1.00%'])
  await page.getByRole('radio', { name: 'Rotation' }).click()
  const rotation = () => Array.from(container.querySelectorAll<HTMLElement>('.rotation button'), ({ title }) => title)
  await expect
    .poll(rotation)
    .toEqual([
      'Board b · No. 1, no day before to compare · +800.00M',
      'Board a · No. 2, no day before to compare · +500.00M',
      'Board a · No. 1, up 1 from the day before · +300.00M',
      'Board d · No. 2, not listed the day before · −200.00M',
    ])
  // Board a stands in both columns, so the name matches more than one button.
  await page
    .getByRole('button', { name: /Follow Board a/ })
    .last()
    .click()
  await expect
    .poll(() => container.querySelector('.rotation-focus > p')?.textContent)
    .toBe('Following Board a Listed on 2 days · best No. 1 · last No. 1')
  // Board a took in 5 and then 3, which makes 8 in all, on two neighbouring days.
  expect(figures('.rotation-focus')).toEqual(['In all +800.00M', 'Last day +300.00M', 'In a row 2 days'])
  await page.getByRole('button', { name: 'Show its stocks' }).click()
  await expect.element(page.getByRole('heading', { name: 'Board a' })).toBeVisible()
  // The 5D choice still holds here, which is why the concept flows are seeded for five days only.
  await page.getByRole('radio', { name: 'Concepts' }).click()
  await expect.poll(cells).toEqual(['1 Board c +100.00M'])
})
