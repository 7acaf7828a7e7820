/*
 * Runs the saving, naming, loading and comparing of templates against the workspace and the stores
 * themselves. Only the toast and the scripts are replaced. Questions are answered through the
 * confirm store: a test starts `confirmAndApplyTemplate` without awaiting it, reads or answers the
 * question, and awaits the result last. Awaiting it at once would hang, since the promise settles
 * only after the answer.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { answerConfirmation, useConfirmStore } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { BUILTIN_TIMEFRAME_IDS } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { isSameIndicatorTemplateContent, type IndicatorTemplateContent } from '#state/indicators/IndicatorTemplate.ts'
import { IndicatorTemplatesStore } from '#state/indicators/IndicatorTemplatesStore.ts'
import { undoAppHistory } from '#state/workspace/appHistory.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { nextTemplateDefaultName } from './ActiveIndicatorTemplateBadge.tsx'
import { applyTemplateToCharts, confirmAndApplyTemplate, readChartContent } from './applyIndicatorTemplate.ts'
import { provideTemplateSources } from './templateSources.ts'

const instances = (...types: string[]) => types.map((type) => createIndicatorInstance(type))
/**
 * Goes through the workspace's own `addIndicator`, which also brings the companion panels of an
 * analysis.
 */
const add = (...types: string[]) => instances(...types).forEach(workspace().addIndicator)
const shownTypes = () => workspace().indicators.map(({ type }) => type)

beforeEach(async () => {
  await Promise.all([speak('en'), openWorkspace()])
  // Clears questions left by another test, so that `questions[0]` is the one the test has just
  // caused.
  useConfirmStore.setState({ questions: [], isAnswered: false })
})

/**
 * Returns the first of the list, where the store puts the newest. The name is fixed, so a test
 * that saves twice has to delete the first one before.
 */
function save(content: Partial<IndicatorTemplateContent>) {
  IndicatorTemplatesStore.getState().saveTemplate('Mine', content)
  return IndicatorTemplatesStore.getState().templates[0]!
}

test('a template replaces what the chart shows when the user confirms, and names the scripts that it missed', async () => {
  const warning = vi.spyOn(notify, 'warning').mockReturnValue('')
  add('VOL', 'MACD')
  // The list holds an unknown type, a repeated one and the volume indicator that the chart has
  // already.
  const template = save({
    indicators: instances('RSI', 'FUTURE_TYPE', 'RSI', 'VOL'),
    scriptCatalogIds: ['custom:gone'],
  })
  const applied = confirmAndApplyTemplate(template)
  // The chart counts 1, as VOL is left out beside MACD. The template counts 5, from four
  // indicators and one script.
  expect(useConfirmStore.getState().questions[0]!.options.message).toMatch(/\(1\).*\(5\)/)
  // Added while the question waits. It must vanish too, as the chart is read again after the
  // answer.
  add('KDJ')
  answerConfirmation(true)
  expect(await applied).toBe(true)
  // VOL stays in its place and is not doubled, while the unknown type and both RSI come through.
  expect(shownTypes()).toEqual(['VOL', 'RSI', 'FUTURE_TYPE', 'RSI'])
  expect(warning.mock.calls[0]![0]).toMatch(/Loaded: 4 .* not found: 1/)
  warning.mockRestore()
})

test('the name that a new template is offered is free, also after one was deleted', () => {
  const { saveTemplate, deleteTemplate } = IndicatorTemplatesStore.getState()
  // After the second save the last entry, "Template 1", is deleted, which leaves "Template 2"
  // alone. The count then suggests 2, which is taken, so 3 is offered, and after it 4 in the same
  // way.
  const offered = Array.from({ length: 4 }, (_, index) => {
    const name = nextTemplateDefaultName()
    saveTemplate(name, { indicators: instances('RSI') })
    if (index === 1) deleteTemplate(IndicatorTemplatesStore.getState().templates.at(-1)!.id)
    return name
  })
  expect(offered).toEqual(['Template 1', 'Template 2', 'Template 3', 'Template 4'])
})

test('the question before loading counts what the template brings to an empty chart', () => {
  void confirmAndApplyTemplate(save({ indicators: instances('RSI', 'MACD') }))
  const { title, message } = useConfirmStore.getState().questions[0]!.options
  expect([title, message]).toEqual(['Load the template "Mine"?', 'Its indicators (2) will be added to the chart.'])
  // Answers the question, so that the promise does not stay pending after the test.
  answerConfirmation(false)
})

test.each([
  { name: 'declined', isConfirmed: false, isStillAllowed: true },
  { name: 'refused meanwhile', isConfirmed: true, isStillAllowed: false },
])('a template that is $name changes nothing', async ({ isConfirmed, isStillAllowed }) => {
  add('MACD')
  // The first answer lets the question appear, and the second is taken only after a yes. In the
  // declined case it stays unused.
  const answers = [true, isStillAllowed]
  const applied = confirmAndApplyTemplate(save({ indicators: instances('RSI') }), () => answers.shift()!)
  // The question is already there, because an async function runs up to its first `await` before
  // it returns.
  answerConfirmation(isConfirmed)
  expect({ applied: await applied, types: shownTypes() }).toEqual({ applied: false, types: ['MACD'] })
})

test("a template of ChanLun's first settings brings them back, also one that lacks a field", async () => {
  add('CHANLUN', 'DOW_THEORY')
  const untouched = readChartContent()
  // The second content holds only `enabled` for ChanLun, like a template that lacks the other
  // fields. Loading it must still set `signalMode` back.
  for (const content of [
    untouched,
    { ...untouched, advancedParams: { ...untouched.advancedParams, chanLun: { enabled: true } } },
  ]) {
    const template = save(content as IndicatorTemplateContent)
    workspace().updateChanLunParams({ signalMode: 'assisted' })
    workspace().updateDowTheoryParams({ analysisWindow: 60 })
    applyTemplateToCharts(template)
    expect(workspace().chanLunParams.signalMode).toBe('theory')
    // This also covers the Dow theory window of 60, which has to be gone for the contents to
    // match.
    expect(isSameIndicatorTemplateContent(readChartContent(), template)).toBe(true)
    // Frees the name "Mine" for the next round.
    IndicatorTemplatesStore.getState().deleteTemplate(template.id)
  }
})

test('a saved chart comes back whole, and counts as changed only while it is', async () => {
  // A plain set plays the script feature. `has` accepts any id, so no script is missing here.
  const active = new Set(['custom:a'])
  provideTemplateSources({
    scripts: {
      activeIds: () => [...active],
      has: () => true,
      activate: (id) => active.add(id),
      deactivate: (id) => active.delete(id),
      refresh() {},
    },
  })
  // WYCKOFF brings WEIS_WAVE and EFFORT_RESULT along, so the template holds six indicators.
  // Loading must not add these two a second time.
  add('WYCKOFF', 'CHANLUN', 'RSI', 'RESONANCE')
  const template = save(readChartContent())
  const isUnchanged = () => isSameIndicatorTemplateContent(readChartContent(), template)

  // The threshold, a mounted indicator and the active scripts now all differ from the template,
  // and loading has to restore each of them.
  ResonancePanelStore.getState().setThreshold(0.8)
  ResonancePanelStore.getState().toggleIndicator('RSI')
  active.add('custom:b').delete('custom:a')
  const applied = confirmAndApplyTemplate(template)
  answerConfirmation(true)
  await applied
  expect(shownTypes()).toEqual(['WYCKOFF', 'WEIS_WAVE', 'EFFORT_RESULT', 'CHANLUN', 'RSI', 'RESONANCE'])
  expect(isUnchanged()).toBe(true)
  workspace().updateIndicator('RSI', { params: { period: 7 } })
  expect(isUnchanged()).toBe(false)
  // The undo takes back only the edit of the period, and the equal content is enough to count as
  // unchanged again.
  undoAppHistory()
  expect(isUnchanged()).toBe(true)
})

test('a template that was saved without Resonance leaves it on, and counts as unchanged', () => {
  add('RSI')
  const template = save(readChartContent())
  // The template was saved while Resonance was off, so it has no snapshot of it, and the
  // comparison must not count the difference.
  ResonancePanelStore.getState().setEnabled(true)
  applyTemplateToCharts(template)
  expect({
    isOn: ResonancePanelStore.getState().config.enabled,
    isUnchanged: isSameIndicatorTemplateContent(readChartContent(), template),
  }).toEqual({ isOn: true, isUnchanged: true })
})

test('a new timeframe shows what is hidden on a few others only, on the chart and in the saved templates', () => {
  add('MACD', 'RSI')
  // MACD is hidden on a single timeframe and RSI is shown on a single one, the two cases that a
  // new timeframe must treat differently.
  const allBut1m = BUILTIN_TIMEFRAME_IDS.filter((id) => id !== '1m')
  workspace().updateIndicator('MACD', { visibleTimeframes: allBut1m })
  workspace().updateIndicator('RSI', { visibleTimeframes: ['1d'] })
  const { id } = save(readChartContent())

  workspace().addCustomTimeframe({ id: 'custom_90m', label: '90m' })
  // Fetched again by its id, since adding the timeframe has changed the lists in the store and the
  // object saved before may lack it.
  const template = IndicatorTemplatesStore.getState().getTemplateById(id)!
  expect(isSameIndicatorTemplateContent(readChartContent(), template)).toBe(true)
  applyTemplateToCharts(template)
  expect(workspace().indicators.map(({ visibleTimeframes }) => visibleTimeframes)).toEqual([
    [...allBut1m, 'custom_90m'],
    ['1d'],
  ])
})
