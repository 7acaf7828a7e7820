/*
 * Drives the analysis stores through their own actions and compares the state that results. The
 * cases cover who controls `enabled`, what a reload keeps, how damaged stored data is read, how
 * overrides are removed, and when a selection is cleared. The stores live at module level, so the
 * steps inside a test build on each other and their order matters.
 */
import { expect, test } from 'vitest'
import { undoAppHistory } from '#state/workspace/appHistory.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { altered, openWorkspace } from '#state/workspace/workspace.testing.ts'
import { setAdvancedIndicatorVisible } from '#state/workspace/charts/indicatorSlice.ts'
import { DivergencePanelStore } from './DivergencePanelStore.ts'
import { PatternRecognitionStore, WyckoffStructureStore } from './recognitionStores.ts'
import { ResonancePanelStore } from './ResonancePanelStore.ts'

/**
 * This is the getter itself, not a state, so every `resonance()` call sees the latest
 * configuration.
 */
const resonance = ResonancePanelStore.getState

test.each([
  { type: 'RESONANCE', store: ResonancePanelStore },
  { type: 'DIVERGENCE_PANEL', store: DivergencePanelStore },
])('$type is enabled as its entry says, and a reset leaves that alone', ({ type, store }) => {
  // Each step starts from the state the last one left: the undo brings back the entry that was
  // just removed, and the final toggle can hide it only because it is visible again.
  const steps = [
    () => setAdvancedIndicatorVisible(useAppStore.getState(), type, true),
    () => store.getState().resetConfig(),
    () => useAppStore.getState().removeIndicator(type),
    undoAppHistory,
    () => useAppStore.getState().toggleAllIndicatorsVisibility(),
  ]
  // `enabled` is read after each step, so a wrong value points to the step that caused it.
  const enabled = steps.map((step) => {
    step()
    return store.getState().config.enabled
  })
  expect(enabled).toEqual([true, true, false, true, false])
})

test('every setting of the analyses and every choice of bars outlasts a reload', async () => {
  const settings = () => ({
    resonance: resonance().config,
    divergence: DivergencePanelStore.getState().config,
    patterns: PatternRecognitionStore.getState().params,
    wyckoff: WyckoffStructureStore.getState().params,
    klineAdjust: useChartPreferencesStore.getState().klineAdjust,
    showPrepostBars: useChartPreferencesStore.getState().showPrepostBars,
  })
  const device = await openWorkspace()
  // The values from before the edits are kept so that negating them below is certain to change
  // each setting, whatever the defaults are.
  const { resonance: vote, ...others } = settings()

  // Everything is switched on first, so that toggling MACD turns it off and the saved list holds
  // voters in both states.
  resonance().enableAllIndicators()
  resonance().toggleIndicator('MACD')
  resonance().setRuleOverride('MA', 'slowPeriod', 20)
  resonance().setThreshold(0.9)
  resonance().setShowFloatingLamp(!vote.showFloatingLamp)
  resonance().setCanvasMarkersEnabled(!vote.canvasMarkers.enabled)
  resonance().setWatchlistEnabled(!vote.watchlistEnabled)
  resonance().setIndicatorExpanded('MA', true)
  // These two fields are kept away from `altered`: the entry governs `enabled`, and the list of
  // types is given as empty explicitly, to show that an empty choice is kept as well.
  const { enabled: _entry, enabledIndicatorTypes: _types, ...divergence } = others.divergence
  DivergencePanelStore.getState().updateConfig({ ...altered(divergence), enabledIndicatorTypes: [] })
  PatternRecognitionStore.getState().updateParams(altered(others.patterns))
  WyckoffStructureStore.getState().updateParams({ ...altered(others.wyckoff), labelMode: 'L3' })
  useChartPreferencesStore.getState().setKlineAdjust('none')
  useChartPreferencesStore.getState().setShowPrepostBars(!others.showPrepostBars)
  // Taken after the edits, this is what the stores really hold, including any adjustment the
  // setters made to their arguments.
  const chosen = settings()

  await openWorkspace(device)
  expect(settings()).toEqual(chosen)
})

test('a stored vote is repaired: unknown voters go, missing ones join switched off, and numbers are kept in range', () => {
  // The list mixes a voter with one usable and one null override, an entry with nothing but a
  // type, and an entry that is no object.
  const mountedIndicators = [
    { type: 'RSI', enabled: true, ruleOverrides: { longThreshold: 60, shortThreshold: null } },
    { type: 'VOL' },
    null,
  ]
  // Calling `merge` directly tests the reading of stored data without touching storage, and the
  // result is not put into the store.
  const { config } = ResonancePanelStore.persist.getOptions().merge!(
    { config: { threshold: 0.2, mountedIndicators, uiState: [] } },
    resonance(),
  )

  expect(config.threshold).toBe(0.5)
  // The length shows that missing voters were filled in, and the filter below shows that none of
  // them was switched on.
  expect(config.mountedIndicators).toHaveLength(19)
  expect(config.mountedIndicators.filter(({ enabled }) => enabled)).toEqual([
    { type: 'RSI', enabled: true, ruleOverrides: { longThreshold: 60 } },
  ])
})

test('taking back the only override leaves a voter without overrides, and a reset leaves those of others', () => {
  const voter = (name: string) => resonance().config.mountedIndicators.find(({ type }) => type === name)
  resonance().setRuleOverride('MACD', 'confirmBars', undefined)
  expect(voter('MACD')).toEqual({ type: 'MACD', enabled: true })
  // Both voters get the same override, so the reset of MA can be told apart from one that clears
  // everybody's.
  for (const type of ['MACD', 'MA']) resonance().setRuleOverride(type, 'confirmBars', 3)
  resonance().resetRuleOverrides('MA')
  expect([voter('MACD')?.ruleOverrides, voter('MA')?.ruleOverrides]).toEqual([{ confirmBars: 3 }, undefined])
})

test('a selection outlives a new result, but not another instrument', () => {
  const { setRuntime, select } = WyckoffStructureStore.getState()
  // Timeframe and adjustment stay fixed, which leaves the instrument as the only thing that can
  // clear the selection.
  const selectionAfter = (instrumentId: string) => {
    setRuntime({ status: 'loading', result: null, source: { instrumentId, timeframe: '1d', adjustment: 'raw' } })
    return WyckoffStructureStore.getState().selectedId
  }
  selectionAfter('a')
  select('wyckoff-1')
  // Asking about "a" again keeps the selection, and moving to "b" clears it.
  expect([selectionAfter('a'), selectionAfter('b')]).toEqual(['wyckoff-1', null])
})
