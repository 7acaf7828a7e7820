/*
 * Holds the table of sub-indicator panels against the calculators, so that a panel cannot name a
 * series that its calculator does not return.
 */
import { expect, test } from 'vitest'
import { subIndicatorCallOf } from '#chart/engine/panels/indicators/subIndicatorTable.ts'
import { indicatorCalculators } from '#chart/indicators/calculators/indicatorCalculators.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { SUB_INDICATOR_TYPES } from '#packages/core/indicators/indicatorMeta.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'

const callOf = (type: string) => subIndicatorCallOf({ type }, CLASSIC_DARK_THEME)

test('the table of panels knows every type but two, and names only series that are computed', () => {
  // A further type missing from the table fails here, and so does a new table entry for one of
  // these two.
  expect(SUB_INDICATOR_TYPES.filter((type) => !callOf(type))).toEqual(['EMV', 'CR'])

  const missing = SUB_INDICATOR_TYPES.flatMap((type) => {
    const options = callOf(type)?.options ?? {}
    // Options may name one series as `key` or several as `keys`; with neither, there is nothing to
    // check.
    const { key, keys = key ? [key] : [] } = options as { key?: string; keys?: string[] }
    const { values } = indicatorCalculators.get(type)!(randomWalk(50), {})
    return keys.filter((name) => !values[name]).map((name) => `${type}.${name}`)
  })
  expect(missing).toEqual([])
})
