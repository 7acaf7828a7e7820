/*
 * Covers where the fields of a new instance come from: the catalogue, the overrides or the generic
 * defaults.
 */
import { expect, test } from 'vitest'
import { createIndicatorInstance } from './createIndicatorInstance.ts'

test('an instance starts from the defaults, and editing it leaves the catalogue alone', () => {
  // Popping shortens an array in place, so an array shared with the catalogue would show up as a
  // missing item in the next instance.
  const edited = createIndicatorInstance('MA')
  ;(edited.params.periods as number[]).pop()
  edited.style.colors.pop()
  createIndicatorInstance('GMMA').style.lineWidths!.pop()

  // The strict comparison also rejects a `lineWidths` key that is present but undefined.
  expect(createIndicatorInstance('MA')).toStrictEqual({
    type: 'MA',
    params: { periods: [5, 10, 20, 60] },
    style: { colors: ['#f5a623', '#2196f3', '#e91e63', '#9c27b0'], lineWidth: 1 },
    visible: true,
    panelId: 'main',
  })
  expect(createIndicatorInstance('GMMA').style.lineWidths).toHaveLength(12)
})

test('overrides replace whole fields; an undefined one is no override', () => {
  const instance = createIndicatorInstance('MACD', { params: { fast: 8 }, bundledBy: 'WYCKOFF', style: undefined })
  // The defaults of the other MACD parameters are gone, because `params` was replaced and not
  // merged.
  expect(instance.params).toEqual({ fast: 8 })
  expect(instance).toMatchObject({ bundledBy: 'WYCKOFF', panelId: 'sub', style: { lineWidth: 1 } })
})

test.each([
  ['DEMA', 'main'],
  ['SMC', 'main'],
  ['PPO', 'sub'],
])('%s, which has no entry, goes to "%s" with generic defaults', (type, panelId) => {
  const style = { colors: ['#5b5ef4'], lineWidth: 1 }
  expect(createIndicatorInstance(type)).toEqual({ type, params: {}, style, visible: true, panelId })
})
