/*
 * Pins the exact text that `toCsv` writes for one row, byte order mark included. Texts that begin
 * like a formula gain an apostrophe, while signed numbers and percentages stay as they are.
 */
import { expect, test } from 'vitest'
import { toCsv } from './toCsv.ts'

test.each([
  { cell: '=HYPERLINK("http://a.b","c")', field: `"'=HYPERLINK(""http://a.b"",""c"")"` },
  { cell: '@SUM(A1)', field: "'@SUM(A1)" },
  { cell: '-2+3', field: "'-2+3" },
  { cell: '＝1+1', field: "'＝1+1" },
  { cell: '\t=1+1', field: "'\t=1+1" },
  { cell: '\n=1+1', field: `"'\n=1+1"` },
  { cell: '-2.50%', field: '-2.50%' },
  { cell: '+3', field: '+3' },
  { cell: -1e-7, field: '-1e-7' },
  { cell: 'a,\nb', field: '"a,\nb"' },
  { cell: null, field: '' },
])('a spreadsheet reads $cell as it is, and runs nothing', ({ cell, field }) => {
  expect(toCsv([['x', cell]])).toBe(`\uFEFFx,${field}`)
})
