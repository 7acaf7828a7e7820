/*
 * Drives indicators and pinned or custom timeframes through the actions of the workspace store and
 * reads the outcome back from that store. Several cases reduce it to one text from shown(), such
 * as "(MA) MACD", so that order, visibility and the volume setting are compared together. Undo and
 * redo run on the app history, which the actions fill as they go. Changes from another tab or
 * window are imitated by going round the actions, either with setState or with a write to storage
 * and a reload of that key.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { redoAppHistory, undoAppHistory, useAppHistoryStore } from '#state/workspace/appHistory.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { reloadAppStoreKeys } from '#state/workspace/load/mergeAppStoreFromCloud.ts'
import { collectToasts, openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { setAdvancedIndicatorVisible } from './indicatorSlice.ts'

const add = (type: string, overrides?: Partial<IndicatorConfig>) =>
  workspace().addIndicator(createIndicatorInstance(type, overrides))

/** A hidden indicator stands in brackets. */
function shown(): string {
  // An instance without a `visible` field counts as visible; only an explicit false earns
  // brackets.
  const names = workspace().indicators.map(({ type, visible }) => (visible === false ? `(${type})` : type))
  return [...names, ...(workspace().chartSettings.showVolume ? ['volume'] : [])].join(' ')
}

beforeEach(() => speak('en'))

test('each change is one step that can be undone and redone, and what stands then is stored', async () => {
  const device = await openWorkspace()
  add('MA')
  add('MACD')
  workspace().updateIndicator('MA', { visible: false })
  // This repeated update and the removal of the absent RSI change nothing and must leave no step,
  // or three undos would not get back to MA alone.
  workspace().updateIndicator('MA', { visible: false })
  workspace().removeIndicator('RSI')
  workspace().removeIndicator('MACD')
  const after = (step: () => unknown) => (step(), shown())
  expect([undoAppHistory, undoAppHistory, undoAppHistory, redoAppHistory].map(after)).toEqual([
    '(MA) MACD',
    'MA MACD',
    'MA',
    'MA MACD',
  ])
  await openWorkspace(device)
  expect(shown()).toBe('MA MACD')
})

test('a step that is undone or redone leaves what another tab or device has added and removed since', () => {
  add('MA')
  add('RSI')
  // Stands for another tab: MA is gone and KDJ is new, without a step in the history. Undoing the
  // addition of RSI may then take away only RSI, and redoing it must not bring MA back.
  useAppStore.setState({ indicators: [workspace().indicators[1]!, createIndicatorInstance('KDJ')] })
  undoAppHistory()
  expect(shown()).toBe('KDJ')
  redoAppHistory()
  expect(shown()).toBe('RSI KDJ')
})

test('an update reaches every match that differs, or only those of a layer', () => {
  add('MA')
  add('MA', { origin: { layerId: 'agent' } })
  add('MA')
  workspace().updateIndicator('MA', { visible: false })
  workspace().updateIndicator('MA', { visible: true }, 'agent')
  expect(shown()).toBe('(MA) MA (MA)')
  // Only the second MA still differs here; the first and third are hidden already.
  workspace().updateIndicator('MA', { visible: false })
  expect(shown()).toBe('(MA) (MA) (MA)')
})

test('an instance without a panel counts as one of a sub-panel', () => {
  workspace().addIndicator({ ...createIndicatorInstance('MACD'), panelId: undefined })
  add('MACD', { panelId: 'main' })
  workspace().removeIndicator('MACD', 'sub')
  expect(workspace().indicators).toMatchObject([{ panelId: 'main' }])
})

test('showing all brings back just what hiding all took away', () => {
  const toggled = () => (workspace().toggleAllIndicatorsVisibility(), shown())
  // Properties are evaluated in order, so the toggle has run before the steps are counted. With
  // nothing to hide or show it leaves none.
  expect({ toggled: toggled(), steps: useAppHistoryStore.getState().done.length }).toEqual({ toggled: '', steps: 0 })
  add('MA', { visible: false })
  add('VOL')
  expect(toggled()).toBe('MA VOL')
  add('RSI', { visible: false })
  workspace().updateChartSettings({ showVolume: true })
  // RSI was hidden by hand, so showing all leaves it hidden, while MA and the volume setting
  // return together. VOL stays visible throughout. Each toggle is one step, so a single undo
  // restores both the instance and the setting.
  expect([toggled(), toggled(), toggled()]).toEqual(['(MA) VOL (RSI)', 'MA VOL (RSI) volume', '(MA) VOL (RSI)'])
  undoAppHistory()
  expect(shown()).toBe('MA VOL (RSI) volume')
})

test('ChanLun is enabled exactly while a visible instance of it is on the chart', () => {
  const enabledAfter = (step: () => unknown) => (step(), workspace().chanLunParams['enabled'])
  // Undoing the hide has to switch the parameter back on along with the instance, hence the fourth
  // result is true.
  const steps = [
    () => add('CHANLUN', { visible: false }),
    () => setAdvancedIndicatorVisible(workspace(), 'CHANLUN', true),
    () => workspace().toggleAllIndicatorsVisibility(),
    undoAppHistory,
    () => workspace().removeIndicator('CHANLUN'),
  ]
  expect(steps.map(enabledAfter)).toEqual([false, true, false, true, false])
})

test('the next volume profile opens with the parameters of the last', () => {
  add('VOLUME_PROFILE', { params: { rowCount: 48 } })
  workspace().removeIndicator('VOLUME_PROFILE')
  setAdvancedIndicatorVisible(workspace(), 'VOLUME_PROFILE', true)
  expect(workspace().indicators[0]?.params).toMatchObject({ rowCount: 48, valueAreaPercent: 70 })
})

test('an indicator that shows only on a deleted timeframe shows on all again', () => {
  workspace().addCustomTimeframe({ id: 'custom_90m', label: '90m' })
  add('RSI', { visibleTimeframes: ['custom_90m'] })
  add('KDJ', { visibleTimeframes: ['1d', 'custom_90m'] })
  workspace().removeCustomTimeframe('custom_90m')
  // An empty list means all timeframes, so RSI must lose its last entry without becoming
  // invisible, while KDJ keeps to 1d.
  expect(workspace().indicators.map(({ visibleTimeframes }) => visibleTimeframes)).toEqual([[], ['1d']])
})

test('an indicator follows a timeframe that another window has deleted', async () => {
  await openWorkspace()
  workspace().addCustomTimeframe({ id: 'custom_90m', label: '90m' })
  add('RSI', { visibleTimeframes: ['custom_90m'] })
  // Written straight to storage, so the store still holds the timeframe until the reload merges
  // the empty list.
  await persistenceManager.persist('customTimeframes', [])
  await reloadAppStoreKeys(['customTimeframes'])
  expect(workspace().indicators.map(({ visibleTimeframes }) => visibleTimeframes)).toEqual([[]])
})

test('pins stay in order of duration and within their limit, and go with their custom timeframe', () => {
  const toasts = collectToasts()
  workspace().addCustomTimeframe({ id: 'custom_90m', label: '90m' })
  workspace().togglePinnedTimeframe('custom_90m')
  // Four pins stand by default, so a fifth is refused. Had it been added all the same, the second
  // toggle would have removed it instead of placing it between 1h and 1d.
  expect(toasts).toEqual([expect.stringContaining('up to 4')])
  workspace().setExtendedPinnedTimeframesEnabled(true)
  workspace().togglePinnedTimeframe('custom_90m')
  expect(workspace().pinnedTimeframes).toEqual(['15m', '1h', 'custom_90m', '1d', '1w'])
  workspace().removeCustomTimeframe('custom_90m')
  expect(workspace().pinnedTimeframes).toEqual(['15m', '1h', '1d', '1w'])
})
