/*
 * Exercises saved indicator templates and presets, the companions that join a Wyckoff analysis,
 * and the grouping of a drag into one undo step, all through the real stores. Each test starts
 * with `open`, which sets up a workspace on a simulated device and reloads the user stores;
 * opening the same device again plays a page reload. The store getters are called anew for each
 * read, because a state object taken earlier does not show later changes.
 */
import { describe, expect, test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { reloadUserStores } from '#state/persistence/userStores.ts'
import { redoAppHistory, undoAppHistory, useAppHistoryStore, withinGesture } from '#state/workspace/appHistory.ts'
import { deviceWith, openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { IndicatorTemplatesStore } from './IndicatorTemplatesStore.ts'
import { IndicatorUserPresets } from './IndicatorUserPresets.ts'

const templates = IndicatorTemplatesStore.getState
const presets = IndicatorUserPresets.getState
const WITH_RSI = { indicators: [createIndicatorInstance('RSI')] }
/**
 * A companion gets a plus sign after its type: 'WEIS_WAVE+' came with the analysis, a plain
 * 'WEIS_WAVE' belongs to the user.
 */
const shownTypes = () => workspace().indicators.map(({ type, bundledBy }) => type + (bundledBy ? '+' : ''))

/**
 * Returns the device so that a test can open it a second time and see what was really stored.
 */
async function open(device = deviceWith({})) {
  await openWorkspace(device)
  await reloadUserStores()
  return device
}

describe('templates', () => {
  // 'Swing ' collides with ' Swing ' because names are trimmed before they are compared. 'swing'
  // passes beside 'Swing', so case counts. The last row shows that script ids alone are content
  // enough, while an empty object is not.
  test.each([
    { name: ' ', content: WITH_RSI, error: 'invalid_name' },
    { name: 'x'.repeat(41), content: WITH_RSI, error: 'invalid_name' },
    { name: 'Swing ', content: WITH_RSI, error: 'duplicate_name' },
    { name: 'swing', content: {}, error: 'empty_indicators' },
    { name: 'swing', content: { scriptCatalogIds: ['custom:1'] }, error: undefined },
  ])('saving "$name" beside "Swing" gives $error', async ({ name, content, error }) => {
    await open()
    templates().saveTemplate(' Swing ', WITH_RSI)
    expect(templates().saveTemplate(name, content)).toMatchObject(error ? { error } : { success: true })
  })

  test('they are updated, renamed and deleted, and the rest outlives a reload', async () => {
    const device = await open()
    for (const name of ['a', 'b']) templates().saveTemplate(name, WITH_RSI)
    // The newest template comes first, so 'b', saved last, is at index 0.
    const [b, a] = templates().templates
    expect(templates().renameTemplate(a!.id, 'b')).toMatchObject({ error: 'duplicate_name' })
    expect(templates().updateTemplate('gone', { name: 'c' })).toMatchObject({ error: 'not_found' })
    const resonanceSnapshot = { enabled: true, threshold: 0.7, enabledIndicatorTypes: ['MACD'] }
    // The update brings script ids but no indicators, and the list is expected to be empty
    // afterwards: new content replaces the old content whole, RSI included.
    templates().updateTemplate(a!.id, { name: 'c', scriptCatalogIds: ['custom:1'], resonanceSnapshot })
    templates().saveTemplate('d', WITH_RSI)
    // Saving 'd' has made it the active template. Deleting another one and reloading must leave
    // that choice alone.
    const { activeTemplateId } = templates()
    templates().deleteTemplate(b!.id)
    await open(device)
    const { createdAt } = a!
    expect(templates()).toMatchObject({
      templates: [
        { id: activeTemplateId, name: 'd', ...WITH_RSI },
        { id: a!.id, name: 'c', createdAt, indicators: [], scriptCatalogIds: ['custom:1'], resonanceSnapshot },
      ],
      activeTemplateId,
    })
  })

  test('a damaged stored template goes alone', async () => {
    // Two of the five entries survive. The name 7 and the null are refused, the second '1' repeats
    // an id, and ' c ' is trimmed while its unusable indicators become an empty list. The active
    // id '2' belonged to a dropped entry, so it ends as null.
    const stored = [
      { id: '1', name: 'a' },
      { id: '2', name: 7 },
      null,
      { id: '1', name: 'b' },
      { id: '3', name: ' c ', indicators: 5 },
    ]
    await open(
      deviceWith({
        'indicator-templates-storage': { version: 1, state: { templates: stored, activeTemplateId: '2' } },
      }),
    )
    expect(templates()).toMatchObject({
      templates: [{ name: 'a' }, { name: 'c', indicators: [] }],
      activeTemplateId: null,
    })
  })
})

test('a type keeps at most twelve presets, each name once', async () => {
  const device = await open()
  for (let period = 1; period <= 12; period++) presets().savePreset('RSI', `p${period}`, { period })
  const saved = presets().presets
  await open(device)
  expect(presets().presets).toEqual(saved)
  // RSI already has its twelve presets here, yet the answer is 'duplicate_name': the name is
  // checked before the count.
  expect(presets().savePreset('RSI', 'p1', {})).toMatchObject({ error: 'duplicate_name' })
  expect(presets().savePreset('RSI', 'more', {})).toMatchObject({ error: 'too_many' })
  // Both rules hold per type, so SMA may have a 'p1' of its own although RSI is full.
  expect(presets().savePreset('SMA', 'p1', {}).success).toBe(true)
  // The first preset has to be one of RSI, or that list would stay full and the next save would
  // fail.
  presets().deletePreset(presets().presets[0]!.id)
  expect(presets().savePreset('RSI', 'more', {}).success).toBe(true)
})

describe('the Wyckoff companions', () => {
  test('come and go with the analysis, in its undo step', async () => {
    await open()
    workspace().addIndicator(createIndicatorInstance('WYCKOFF'))
    expect(shownTypes()).toEqual(['WYCKOFF', 'WEIS_WAVE+', 'EFFORT_RESULT+'])
    // One undo takes away all three and one redo brings them back, so the companions have made no
    // steps of their own.
    undoAppHistory()
    expect(shownTypes()).toEqual([])
    redoAppHistory()
    expect(shownTypes()).toHaveLength(3)
    workspace().removeIndicator('WYCKOFF')
    expect(shownTypes()).toEqual([])
  })

  test('keep their settings while the eye hides them, and one that the user has closed stays away', async () => {
    await open()
    workspace().addIndicator(createIndicatorInstance('WYCKOFF'))
    workspace().updateIndicator('WEIS_WAVE', { params: { period: 7 } })
    workspace().removeIndicator('EFFORT_RESULT')
    // Taken after EFFORT_RESULT was closed and the period set to 7. The comparison at the end
    // therefore fails if showing the analysis again brings back the closed companion or resets the
    // period.
    const before = workspace().indicators
    workspace().updateIndicator('WYCKOFF', { visible: false })
    expect(workspace().indicators.map(({ visible }) => visible)).toEqual([false, false])
    workspace().updateIndicator('WYCKOFF', { visible: true })
    expect(workspace().indicators).toEqual(before.map((indicator) => ({ ...indicator, visible: true })))
  })

  test('one that the user shows stays, a hidden one is adopted, and none is there twice', async () => {
    await open()
    // Added twice on purpose: the list must still hold one of this type.
    for (const type of ['WEIS_WAVE', 'WEIS_WAVE']) workspace().addIndicator(createIndicatorInstance(type))
    workspace().addIndicator(createIndicatorInstance('EFFORT_RESULT', { visible: false }))
    workspace().addIndicator(createIndicatorInstance('WYCKOFF'))
    // The visible WEIS_WAVE stays unmarked and so outlives the analysis. The hidden EFFORT_RESULT
    // is taken over where it stands, and leaves with the analysis.
    expect(shownTypes()).toEqual(['WEIS_WAVE', 'EFFORT_RESULT+', 'WYCKOFF'])
    workspace().removeIndicator('WYCKOFF')
    expect(shownTypes()).toEqual(['WEIS_WAVE'])
  })
})

test('a drag of 200 steps is one step of the history', async () => {
  await open()
  workspace().addIndicator(createIndicatorInstance('SMA'))
  // The same object is passed with each update, which ties the 200 updates from 21 to 220 into one
  // gesture.
  const drag = {}
  for (let period = 21; period <= 220; period++) {
    withinGesture(drag, () => workspace().updateIndicator('SMA', { params: { period } }))
  }
  // The two steps are the adding of SMA and the whole drag. Undoing the second goes back to 20,
  // the period SMA was created with, and not to 219.
  expect(useAppHistoryStore.getState().done).toHaveLength(2)
  undoAppHistory()
  expect(workspace().indicators[0]!.params).toEqual({ period: 20 })
  redoAppHistory()
  expect(workspace().indicators[0]!.params).toEqual({ period: 220 })
})
