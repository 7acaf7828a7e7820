/*
 * Calls the registered names, except `runtime.error`, with odd arguments and fails when an error
 * reads like one from JavaScript itself. The names come from the registry, so a new function is
 * covered without a change here.
 */
import { expect, test } from 'vitest'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { SAMPLE_CHARTS } from '#pine/samples/sampleCharts.testing.ts'
import { getPineRegistryNames } from './registry.ts'

/**
 * Defines the names used in `ODD_VALUES`, among them a deleted line and an array that contains
 * itself.
 */
const SET_UP = `strategy("All")
gone = line.new(0, 1, 1, 2)
line.delete(gone)
ring = array.from(1)
array.push(ring, ring)
grid = matrix.new(2, 2, 1)
cells = table.new(position.top_right, 2, 2)`

const ODD_VALUES = [
  'na',
  '"constructor"',
  'gone',
  'map.new()',
  'ring',
  'grid',
  'cells',
  '-1',
  '1e300',
  '0.5',
  '["__table__", 9, 9]',
]

test.each(getPineRegistryNames().filter((name) => name !== 'runtime.error'))(
  '%s gives a value, na or its own message for odd arguments',
  (name) => {
    // One empty list and three for each of the 11 values give 34 scripts for a name.
    const lists = [
      '',
      ...ODD_VALUES.flatMap((value) => [value, `${value}, 1e300, -1`, Array(5).fill(value).join(', ')]),
    ]
    const failures = lists.flatMap(
      (list) => runScript(`${SET_UP}\nx = ${name}(${list})`, {}, SAMPLE_CHARTS.twoDays).errors,
    )
    // Other errors are fine: a function may refuse an argument in its own words.
    expect(
      failures.filter(({ message }) => /(?:Type|Range|Reference|Syntax)Error|Invalid|Cannot/.test(message)),
    ).toEqual([])
  },
)
