/*
 * Checks what the agent is told about indicators, how its parameter values are merged, and how its
 * operations on the chart are refused or undone. The tests work on the real workspace and script
 * stores and share them, so those that compare the whole list of indicators set it themselves
 * first. Refusals are expected as a thrown ChartOpError or by its code. Where an operation is
 * refused, the list must afterwards equal what it was before.
 */
import { applyIndicatorOp } from '#agent/actions/chart-ops/indicators/indicatorOps.ts'
import { undoIndicatorStep } from '#agent/actions/chart-ops/indicators/undoIndicatorStep.ts'
import { openOrCloseResearchTool } from '#agent/actions/chart-ops/research/researchTools.ts'
import { ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { CATALOG_INDICATORS, getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { applyAgentIndicatorParams } from './applyAgentIndicatorParams.ts'
import { buildAgentIndicatorInventory } from './indicatorInventory.ts'

test('the inventory has the whole catalogue and the scripts, and hidden ones come last', async () => {
  await speak('en')
  // The title is that of a built-in indicator, so the test also shows that the "script:" id keeps
  // the two apart. The overlay setting is what puts the script on the main panel.
  const code = '//@version=5\nindicator("MACD", overlay = true)\nplot(close)'
  StrategyCatalog.addScript({ title: 'MACD', code, kind: 'indicator' })
  const scripts = useScriptStore.getState()
  const { id } = scripts.savedScripts[0]!
  scripts.activateScript(id)
  scripts.setScriptVisible(id, false)
  useAppStore.getState().addIndicator(createIndicatorInstance('RSI'))
  const { available, active } = buildAgentIndicatorInventory()
  // One script was added, and scripts follow the built-in ones, so all but the last entry must be
  // the catalogue in its own order.
  expect(available.slice(0, -1).map((entry) => entry.id)).toEqual(CATALOG_INDICATORS.map(({ type }) => type))
  expect(available.at(-1)).toEqual({ id: `script:${id}`, name: 'MACD', panel: 'main' })
  expect(active.at(-1)).toMatchObject({ instanceId: `script:${id}`, visible: false })
  // Asks only that RSI is among them, so other indicators in the workspace don't matter.
  expect(active.slice(0, -1)).toMatchObject(expect.arrayContaining([expect.objectContaining({ id: 'RSI' })]))
})

const [MA, BOLL] = [getIndicatorMeta('MA')!, getIndicatorMeta('BOLL')!]

test('good values are taken over, and the old ones stay as they were', () => {
  // A copy, so that a write to the object passed in would show up against the defaults at the end.
  const current = { ...BOLL.defaultParams }
  expect(applyAgentIndicatorParams(BOLL, current, { stdDev: 2.5 })).toEqual({ ...current, stdDev: 2.5 })
  expect(current).toEqual(BOLL.defaultParams)
})

// The lists are too long, empty or hold a fraction, and a bare 5 is no list. JSON.parse makes
// "__proto__" a key of its own, which an object literal would not. The name "constructor" is
// inherited by plain objects, so a lookup that counts inherited names would take it for a known
// parameter.
test.each([
  { overrides: { periods: Array.from({ length: 11 }, (_, i) => i + 1) } },
  { overrides: { periods: [] } },
  { overrides: { periods: [5, 2.5] } },
  { overrides: { periods: 5 } },
  { overrides: { color: 1 } },
  { overrides: JSON.parse('{"__proto__": 5}') as object },
  { overrides: { constructor: 5 } },
])('$overrides are refused', ({ overrides }) => {
  expect(() => applyAgentIndicatorParams(MA, MA.defaultParams, { ...overrides })).toThrow(ChartOpError)
})

test.each(['open', 'configure'] as const)('"%s" with a style for more lines than there are changes nothing', (op) => {
  // Opening starts from an empty chart, while configuring needs an RSI that is already there.
  if (op === 'open') useAppStore.setState({ indicators: [] })
  else useAppStore.setState({ indicators: [createIndicatorInstance('RSI')] })
  const before = useAppStore.getState().indicators
  // The period is fine and just the second line width is too much, so a period that was applied
  // before the refusal would be noticed.
  const change = { op, indicatorId: 'RSI', params: { period: 9 }, style: { lineWidths: [3, 3] } }
  expect(() => applyIndicatorOp(change, 'layer', 0)).toThrow(ChartOpError)
  expect(useAppStore.getState().indicators).toEqual(before)
})

test('an indicator that shows on other timeframes only is shown on the chart as well, until that is undone', () => {
  // Hidden and limited to another timeframe at once, so opening has to change both fields, and
  // undoing has to restore both.
  const limited = { ...createIndicatorInstance('RSI'), visible: false, visibleTimeframes: ['1w'] }
  useAppStore.setState({ indicators: [limited], timeframe: '1h' })
  const shown = () =>
    useAppStore.getState().indicators.map(({ visible, visibleTimeframes }) => [visible, visibleTimeframes])
  const { undo } = applyIndicatorOp({ op: 'open', indicatorId: 'RSI' }, 'layer', 0)
  expect(shown()).toEqual([[true, ['1w', '1h']]])
  // The steps are undone from the last to the first, so each one meets the state that it left
  // behind.
  undo.toReversed().forEach(undoIndicatorStep)
  expect(shown()).toEqual([[false, ['1w']]])
})

test('an analysis that the intraday view does not draw is refused, with the reason', async () => {
  await speak('en')
  useAppStore.setState({ indicators: [], timeframe: 'intraday' })
  // Wrapped in a function, so that expect makes the call and can catch what it throws.
  const open = () => openOrCloseResearchTool({ op: 'open', tool: 'CHANLUN' }, 0)
  expect(open).toThrow(expect.objectContaining({ code: 'not_in_intraday' }))
  expect(useAppStore.getState().indicators).toEqual([])
})
