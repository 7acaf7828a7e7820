/*
 * Checks which holdings a question names, in what order, and how its text reads in English.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { buildHoldingsAskText, pickAskHoldings } from './holdingsAskText.ts'

/**
 * The cost basis of 50 takes the place of a market value that is null.
 */
const item = (name: string, currency: string, marketValue: number | null, change: number | null = null) => {
  return { name, currency, marketValue, change, costBasis: 50 }
}

test('each currency gives its largest holdings in turn', () => {
  // In CNY, `c` ranks by its cost of 50, between 900 and 10. The first of each currency go in
  // before any second, so `a` with 1 beats `d` with 10.
  const items = [item('a', 'USD', 1), item('b', 'CNY', 900), item('c', 'CNY', null), item('d', 'CNY', 10)]
  expect(pickAskHoldings(items, 3).map(({ name }) => name)).toEqual(['b', 'c', 'a'])
})

test('the text names currencies only where there are several, and says what it leaves out', async () => {
  await speak('en')
  // Two more than the 12 that a text names.
  const many = Array.from({ length: 14 }, (_, index) => item(`n${index}`, 'CNY', 100 - index))
  expect({
    one: buildHoldingsAskText([item('a', 'CNY', 1, -1.5), item('b', 'CNY', 2)]),
    two: buildHoldingsAskText([item('a', 'CNY', 1), item('b', 'USD', 2, 1)]),
    many: buildHoldingsAskText(many).slice(0, 20),
    none: buildHoldingsAskText([]),
  }).toEqual({ one: 'b, a −1.50%', two: 'a (CNY), b (USD) +1.00%', many: '12 of 14: n0, n1, n2', none: '' })
})
