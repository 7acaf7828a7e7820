/*
 * Checks how rows become what the table shows. The first test takes an answer's table through
 * `screenViewFromEvidence` and `withNames`, and the second formats equal numbers under two
 * columns.
 */
import { expect, onTestFinished, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { instrumentDisplayName, provideCatalogNames } from '#market-data/instruments/instrumentNames.ts'
import type { ScreenColumn } from '#packages/core/screen/ScreenAnswer.ts'
import { formatScreenCells, screenViewFromEvidence, withNames, type ScreenEvidence } from './screenViews.ts'

const columns: ScreenColumn[] = [
  { key: 'name', kind: 'text', label: 'Name' },
  { key: 'instrument', kind: 'instrument', label: 'Code' },
  { key: 'price', kind: 'number', label: 'Price' },
  { key: 'limitUpDays', kind: 'number', label: 'Limit-up days' },
]

test('a stock that the page has not seen shows its code, and its name is requested', async () => {
  await speak('en')
  const asked: string[][] = []
  // The returned function runs when the test ends, so the collector doesn't outlive it.
  onTestFinished(provideCatalogNames((lookups) => asked.push(lookups)))
  // The name column is left out here, since `screenViewFromEvidence` puts its own in front, with
  // null in each row for `withNames` to fill.
  const sections = [{ columns: columns.slice(1), rows: [['cn.stock.szse.000183', 3, 1]] }]
  const answer = { screen: {}, sections, scopeNote: '' } as unknown as ScreenEvidence
  const view = withNames(screenViewFromEvidence(answer), instrumentDisplayName)
  await Promise.resolve()
  expect({ row: view.rows[0], columns: view.columns.map(({ key }) => key), asked }).toEqual({
    row: ['000183.SZ', 'cn.stock.szse.000183', 3, 1],
    columns: columns.map(({ key }) => key),
    asked: [['000183.SZ']],
  })
})

test('only prices are written as prices', () => {
  // Both cells hold 3, so only the column's key can make one "3.00" and the other "3".
  const [row] = formatScreenCells(columns, [['A', 'cn.stock.szse.000183', 3, 3]], 'en')
  expect(row!.slice(2).map(({ text }) => text)).toEqual(['3.00', '3'])
})
