/*
 * Checks how entries of the indicator catalogue turn into definitions, and what a registry holds
 * once they have been added to it. The first test converts single entries through `definitionOf`;
 * the others fill a registry of their own, so no test sees what another has registered.
 */
import { expect, test } from 'vitest'
import {
  getIndicatorMeta,
  OVERLAY_INDICATOR_TYPES,
  SUB_INDICATOR_TYPES,
} from '#packages/core/indicators/indicatorMeta.ts'
import { builtinIndicatorToScriptInfo, registerBuiltinIndicatorDefinitions } from './builtinDefinitions.ts'
import { IndicatorDefinitionRegistry } from './IndicatorDefinitionRegistry.ts'

const definitionOf = (type: string) => builtinIndicatorToScriptInfo(getIndicatorMeta(type)!)

test('an entry becomes a definition with one plot for each colour and one input for each parameter', () => {
  const ma = definitionOf('MA')
  expect(ma).toMatchObject({ id: 'MA', nameEn: 'MA', category: 'trend', overlay: true })
  expect(ma.plots.at(-1)).toEqual({ id: 'plot_3', type: 'line', title: 'Line 4', color: '#9c27b0', width: 1 })
  expect(ma.inputs).toMatchObject([{ id: 'periods', type: 'select', defval: '5,10,20,60', min: 1, max: 9999 }])
  expect(definitionOf('SAR').defaults).toEqual({
    styles: { plot_0: { color: '#ff5722', width: 1 } },
    inputs: { step: 0.02, max: 0.2 },
  })
})

test('the catalogue completes the registry without displacing a script', () => {
  const script = { ...definitionOf('RSI'), category: 'custom' as const }
  const registry = new IndicatorDefinitionRegistry([script])
  const { typeByName } = registerBuiltinIndicatorDefinitions(registry)

  // `toBe` compares identity: the script keeps both its first place and its object, although the
  // catalogue has an RSI too.
  expect(registry.getAll()[0]).toBe(script)
  expect(registry.getByCategory('custom')).toEqual([script])
  expect({ overlays: registry.getOverlays().length, separate: registry.getSeparate().length }).toEqual({
    overlays: OVERLAY_INDICATOR_TYPES.length,
    separate: SUB_INDICATOR_TYPES.length,
  })
  expect(typeByName.get('Weis 波')).toBe('WEIS_WAVE')
})

test.each([
  ['macd', ['MACD']],
  ['布林带', ['BOLL', 'BBW', 'BBP']],
  ['Ultimate', ['ULTOSC']],
  ['ultimate', []],
])('searching for "%s"', (query, ids) => {
  const registry = new IndicatorDefinitionRegistry()
  registerBuiltinIndicatorDefinitions(registry)
  // The order of the ids counts as well. Lower-case "macd" finds MACD while "ultimate" finds
  // nothing, so case matters for some of the searched text.
  expect(registry.search(query).map(({ id }) => id)).toEqual(ids)
})
