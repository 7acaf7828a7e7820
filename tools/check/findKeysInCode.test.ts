/*
 * Checks which quoted, dotted texts count as message keys.
 */
import { expect, test } from 'vitest'
import { findKeysInCode, groupsOf } from './findKeysInCode.js'

test.each([
  ["t(\n  'unknown.key', { count })", ['unknown.key']],
  ["{ labelKey: 'ui.chart.volme' }", ['ui.chart.volme']],
  ["const prefix = 'ui.chart.units'", []],
  ["open('ui.json'), split('a.b')", []],
])('%j names %j', (source, keys) => {
  // The groups are `ui`, `ui.chart` and `ui.chart.units`: `ui.chart.volme` begins like one, while
  // `ui.chart.units` is one itself and is passed over.
  expect(findKeysInCode(source, groupsOf(['ui.chart.units.lot']))).toEqual(keys)
})
