/*
 * Checks the indicator catalogue as a whole, so that a new entry is covered without a test of its
 * own, and pins a few entries by value. The list, the lookup map, the pickers' list and the two
 * panes' types must agree with each other.
 */
import { expect, test } from 'vitest'
import {
  AVAILABLE_INDICATORS,
  CATALOG_INDICATORS,
  getIndicatorMeta,
  INDICATOR_META_MAP,
  OVERLAY_INDICATOR_TYPES,
  SUB_INDICATOR_TYPE_SET,
} from './indicatorMeta.ts'

test('every type is listed once, on one of the two panes', () => {
  // A type listed twice would leave the map smaller than the list.
  const { length } = AVAILABLE_INDICATORS
  const onPanes = OVERLAY_INDICATOR_TYPES.length + SUB_INDICATOR_TYPE_SET.size
  expect({ types: INDICATOR_META_MAP.size, onPanes }).toEqual({ types: length, onPanes: length })
})

test('hidden entries are missing from the pickers only', () => {
  // `includes` compares by identity, so both lists have to share the same entry objects.
  const hidden = AVAILABLE_INDICATORS.filter((entry) => !CATALOG_INDICATORS.includes(entry))
  expect(hidden.map(({ type }) => type)).toEqual(['WEIS_WAVE', 'EFFORT_RESULT'])
  expect(
    hidden.every((entry) => getIndicatorMeta(entry.type) === entry && SUB_INDICATOR_TYPE_SET.has(entry.type)),
  ).toBe(true)
})

// Types are case-sensitive, and a lookup in a plain object would find inherited members for the
// last two names.
test.each(['DEMA', 'ma', 'constructor', '__proto__'])('%s has no entry', (type) => {
  expect(getIndicatorMeta(type)).toBeUndefined()
})

test('presets name only declared parameters, and one of them leads back to the defaults', () => {
  for (const { type, paramsMeta, defaultParams, presets = [] } of AVAILABLE_INDICATORS) {
    if (paramsMeta.length === 0) continue
    const applied = presets.map(({ params }) => ({ ...defaultParams, ...params }))
    expect(applied, type).toContainEqual(defaultParams)
    // The spread keeps the order of `defaultParams` and appends unknown names, so this catches a
    // stray parameter as well as defaults ordered differently from `paramsMeta`.
    for (const params of applied) expect(Object.keys(params), type).toEqual(paramsMeta.map(({ key }) => key))
  }
})

test('a preset names every parameter, but leaves the label switches of the Weis wave alone', () => {
  expect(getIndicatorMeta('SAR')?.presets?.[0]).toEqual({ name: '经典', params: { step: 0.02, max: 0.2 } })
  expect(getIndicatorMeta('WEIS_WAVE')?.presets?.[1]).toEqual({
    name: '灵敏',
    params: { mode: 0, mult: 0.6, pct: 1.5 },
  })
})

test('the A-share edition doubles the MACD histogram and rises in red', () => {
  const macd = getIndicatorMeta('MACD')!
  expect(macd.defaultParams.histogramScale).toBe(2)
  expect(macd.presets?.map(({ params }) => params.histogramScale)).toEqual([2, 1, 2, 2])
  expect(getIndicatorMeta('AO')?.defaultColors).toEqual(['#f23645', '#089981'])
})
