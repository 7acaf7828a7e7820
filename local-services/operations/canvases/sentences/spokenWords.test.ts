/*
 * Applies the `NUMERALS` row alone, and checks that counts become figures while words like "以后一直"
 * stay as typed.
 */
import { expect, test } from 'vitest'
import { NUMERALS, reword } from './spokenWords.ts'

test.each([
  ['市值两百亿', '市值200亿'],
  ['市值前十', '市值前10'],
  ['成交额前一百名', '成交额前100名'],
  ['涨幅后三只', '涨幅后3只'],
  ['以后一直跌', '以后一直跌'],
  ['盘后零股', '盘后零股'],
  ['之后十分强势', '之后十分强势'],
])('of the numerals in "%s", only those that count are put in figures', (typed, read) => {
  expect(reword(typed, [NUMERALS])).toBe(read)
})
