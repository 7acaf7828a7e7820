import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import {
  openIndicatorPicker,
  openIndicatorSettings,
  useIndicatorScreens,
} from '#features/indicators/indicatorScreens.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { openAnalysisSettings, startAnalysisScreens, toggleAnalysis, useOpenAnalysis } from './analysisScreens.ts'

const shown = () => useOpenAnalysis.getState().type

beforeEach(async () => {
  await openWorkspace()
})

test('switching an analysis on opens its settings if they say most, and the intraday view closes them', () => {
  onTestFinished(startAnalysisScreens())
  const opened = ['SMC', 'DIVERGENCE_PANEL', 'PATTERNS', 'DOW_THEORY'].map((type) => {
    toggleAnalysis(type)
    return shown()
  })
  expect(opened).toEqual([null, 'DIVERGENCE_PANEL', 'DIVERGENCE_PANEL', 'DOW_THEORY'])
  workspace().setTimeframe('intraday')
  expect(shown()).toBeNull()
  openAnalysisSettings('SMC')
  expect(shown()).toBeNull()
})

test('a second switch takes an analysis off, also one that was only hidden', () => {
  toggleAnalysis('SMC')
  toggleAnalysis('SMC')
  workspace().addIndicator({ ...createIndicatorInstance('PATTERNS'), visible: false })
  const types = () => workspace().indicators.map(({ type, visible }) => [type, visible !== false])
  expect(types()).toEqual([['PATTERNS', false]])
  toggleAnalysis('PATTERNS')
  expect(types()).toEqual([['PATTERNS', true]])
})

test('switching the resonance on brings its lamp, also when an earlier visit has hidden it', async () => {
  const lamp = () => ResonancePanelStore.getState().config.showFloatingLamp
  ResonancePanelStore.getState().setShowFloatingLamp(false)
  toggleAnalysis('RESONANCE')
  await expect.poll(lamp).toBe(true)
})

test('the picker takes the place of open settings', () => {
  workspace().addIndicator(createIndicatorInstance('RSI'))
  openIndicatorSettings('RSI')
  expect(useIndicatorScreens.getState()).toMatchObject({ editing: { type: 'RSI', chartIndex: 0 } })
  openIndicatorPicker()
  expect(useIndicatorScreens.getState()).toMatchObject({ editing: undefined, isPickerOpen: true })
})
