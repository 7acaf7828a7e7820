/*
 * Runs chart templates through the workspace store: a saved one is loaded over a changed
 * workspace, and file texts are imported, refused or trimmed. The first test works on a device
 * that it opens three times, so its last checks read values that have been through storage. The
 * import tests open no workspace and need a template list that is empty at their start.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'

/**
 * The given fields come last and win over the defaults. JSON.stringify drops a field that is
 * undefined, so `chartSettings: undefined` makes a file without that key.
 */
const file = (fields: object) =>
  JSON.stringify({ _type: 'derazur-template', name: 'Mine', indicators: [], chartSettings: {}, ...fields })

// The expected errors and the suffix of imported names are Chinese texts, so the language has to
// be set before each test.
beforeEach(() => speak('zh-CN'))

test('a template brings back its own look and grid, whatever was saved or arranged since', async () => {
  const device = await openWorkspace()
  workspace().setChartLayout({ rows: 1, cols: 2 })
  const own = { id: 'custom_45m', label: '45分' }
  workspace().addCustomTimeframe(own)
  workspace().addIndicator(createIndicatorInstance('CHANLUN'))
  workspace().updateChartSettings({ chartType: 'kagi', invertScale: true })
  workspace().saveChartTemplate('Two')

  // From here on everything that the template holds is changed, since a load that did nothing
  // would otherwise pass.
  workspace().removeIndicator('CHANLUN')
  workspace().updateChartSettings({ chartType: 'line', invertScale: false, dblClickTogglesIndicators: true })
  workspace().setChartLayout({ rows: 2, cols: 2 })
  workspace().removeCustomTimeframe(own.id)
  workspace().addCustomTimeframe({ id: 'custom_90m', label: '90分' })
  for (const chartIndex of [1, 2, 3]) workspace().setChartOverride(chartIndex, usStock('MSFT'))
  // Chart 3 exists in a grid of 2 × 2 but not in one of 1 × 2, so loading has to move the active
  // index back to 0.
  workspace().setActiveChartIndex(3)
  workspace().saveChartTemplate('Four')
  await openWorkspace(device)

  // New templates go to the end of the list, so the first one is 'Two'.
  workspace().loadChartTemplate(workspace().chartTemplates[0]!.id)
  expect(Object.keys(workspace().chartSessions)).toEqual(['chart-0', 'chart-1'])
  await openWorkspace(device)
  // The double-click setting was turned on after 'Two' was saved. It is true here because loading
  // keeps the current value of this one setting.
  expect(workspace()).toMatchObject({
    indicators: [{ type: 'CHANLUN' }],
    chanLunParams: { enabled: true },
    chartSettings: { chartType: 'kagi', invertScale: true, dblClickTogglesIndicators: true },
    customTimeframes: [own],
    activeChartIndex: 0,
  })
})

test.each([
  { name: 'an empty file', text: '', error: '解析 JSON 失败' },
  { name: 'null', text: 'null', error: '无效的 JSON 格式' },
  { name: 'another kind of file', text: file({ _type: 'other' }), error: '不是有效的图表导出文件' },
  { name: 'an export without a layout', text: file({ _type: 'kestrune-chart-export' }), error: '无效的模板文件格式' },
  { name: 'a file without a name', text: file({ name: '' }), error: '模板数据不完整' },
  { name: 'a file without settings', text: file({ chartSettings: undefined }), error: '模板数据不完整' },
  {
    name: '100,000 indicators',
    text: file({ indicators: Array(100_000).fill({ type: 'MA' }) }),
    error: '一个模板最多包含 100 个指标',
  },
])('$name is refused', ({ text, error }) => {
  expect(workspace().importChartTemplate(text)).toEqual({ success: false, error })
  // A refused file must leave no entry behind.
  expect(workspace().chartTemplates).toEqual([])
})

test('an imported file is cut down to what a chart can use', () => {
  const indicators = [null, {}, { type: 'UNKNOWN', style: { colors: ['red', 3] }, params: 7, origin: {} }]
  workspace().importChartTemplate(
    file({
      name: 'n'.repeat(120),
      indicators,
      chartSettings: { chartType: 'footprint', scaleType: 'log' },
      layout: { rows: 3, cols: 3 },
    }),
  )
  const [template] = workspace().chartTemplates
  // The name is cut from 120 to 100 letters before the suffix is added, so the result is longer
  // than 100.
  expect(template).toMatchObject({
    name: `${'n'.repeat(100)} (导入)`,
    chartSettings: { chartType: 'candle', scaleType: 'log' },
    layout: { rows: 1, cols: 1 },
  })
  // The two entries without a type are gone, while an unknown type stays. Its colours lose the
  // number 3, and its params of 7 become an empty record.
  expect(template?.indicators).toEqual([
    { type: 'UNKNOWN', visible: true, params: {}, style: { colors: ['red'], lineWidth: 1 } },
  ])
})

test('a chart export keeps its grid, within bounds, and gets an id of its own', () => {
  const text = JSON.stringify({
    _type: 'kestrune-chart-export',
    layout: { id: 'same', name: 'Wide', layout: { rows: 1, cols: 10_000 } },
  })
  workspace().importChartTemplate(text)
  // Of the grid, 10,000 columns come down to 3 and the single row stays.
  expect(workspace().chartTemplates).toMatchObject([
    { id: expect.stringMatching(/^tpl-/), name: 'Wide (导入)', layout: { rows: 1, cols: 3 } },
  ])
})
