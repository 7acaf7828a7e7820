/*
 * Checks the order that sortAnswerRows gives and the cycle that nextAnswerSort goes through when a
 * head is pressed. The sorting cases run through one helper that builds a table of a single
 * column, so they read as plain values.
 */
import { expect, test } from 'vitest'
import { nextAnswerSort, sortAnswerRows, type AnswerSort } from './answerTable.ts'

/**
 * The function under test returns row positions, so they are mapped back to values to compare.
 */
const order = (values: (string | number | null)[], sort: AnswerSort | null, numeric = true) =>
  sortAnswerRows(
    values.map((value) => [{ text: String(value), sortValue: value }]),
    [{ key: 'a', label: 'A', numeric }],
    sort,
    'en',
  ).map((row) => values[row])

// Two cases rest on the collator: "É", "e" and "E" are equal to it, so a stable sort leaves them
// alone, and "9" comes before 10 because digits compare as numbers even when one side is a text.
test.each([
  { name: 'nothing sorted', values: [2, 1], sort: null, gives: [2, 1] },
  { name: 'ascending', values: [3, null, 10, 1], sort: { column: 0, desc: false }, gives: [1, 3, 10, null] },
  {
    name: 'descending, with the empty still last',
    values: [3, null, 10],
    sort: { column: 0, desc: true },
    gives: [10, 3, null],
  },
  {
    name: 'digits within texts, and no letter case',
    values: ['b10', 'B2', 'a'],
    sort: { column: 0, desc: false },
    gives: ['a', 'B2', 'b10'],
  },
  {
    name: 'equal values keep their order',
    values: ['É', 'e', 'E'],
    sort: { column: 0, desc: true },
    gives: ['É', 'e', 'E'],
  },
  { name: 'a text among numbers', values: ['9', 10], sort: { column: 0, desc: false }, gives: ['9', 10] },
])('$name', ({ values, sort, gives }) => {
  expect(order(values, sort)).toEqual(gives)
})

test('a head sorts by the largest numbers first, then the other way round, then not at all', () => {
  const arrived = { column: 1, desc: true }
  const press = (sort: AnswerSort | null, column: number) => nextAnswerSort(sort, column, true, arrived)
  const first = press(null, 0)
  expect([first, press(first, 0), press(press(first, 0), 0)]).toEqual([
    { column: 0, desc: true },
    { column: 0, desc: false },
    null,
  ])
  // The rows have come by this column already, so the first press turns them round.
  expect(press(null, 1)).toEqual({ column: 1, desc: false })
})
