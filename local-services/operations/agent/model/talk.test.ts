import { expect, test } from 'vitest'
import { readResult } from './talk.ts'

test('a long table keeps whole rows, and says how many are missing', () => {
  const rows = Array.from({ length: 2000 }, (_, index) => `| 贵州茅台 ${index} | 1,700.00 |`)
  const { text } = readResult(['Stocks', '| Name | Price |', '| --- | --- |', ...rows, '', 'As of today'].join('\n'))
  const kept = text.split('\n').filter((line) => line.includes('贵'))
  expect(kept).toEqual(rows.slice(0, kept.length))
  expect(text).toContain(`(${rows.length - kept.length} more rows are left out)\n\nAs of today`)
})
