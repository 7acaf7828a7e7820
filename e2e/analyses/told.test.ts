/*
 * Takes the analyses through their states and has the page tell each one under a label, for a wide
 * window and for a phone. In the first test a loop adds one tool at a time, opens, changes, closes
 * and reopens its settings, tries what only that tool offers, and removes it again. Marks and
 * points on the chart follow at the end. Since the labels and their order make up the account, a
 * step that is moved or renamed changes it.
 */
import { test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { openPicker } from '#e2e/indicators/indicatorJourney.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { changeFields } from '#e2e/workbench/changeFields.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'
import { addAnalyses, clickChanLunPoint, clickMark } from './analysesJourney.ts'

/**
 * The keys are the types that get added, the values the names on their buttons. The order here is
 * the order in which they are told.
 */
const TOOLS = {
  VOLUME_PROFILE: 'Volume profile',
  SMC: 'Smart money',
  CHANLUN: 'ChanLun',
  RESONANCE: 'Resonance',
  DIVERGENCE_PANEL: 'Divergences',
  PATTERNS: 'Patterns',
  WYCKOFF: 'Wyckoff',
  DOW_THEORY: 'Dow theory',
}

const PATH = '/?symbol=600519&market=SH&type=stock'

test('the analyses tell what is written down of them', async () => {
  const { page, hear, press, walk } = await openAccustomed('e2e/analyses/told.txt', async () => {}, {
    path: PATH,
    hovered: '.analysis-panel, .resonance-lamp',
    tellsLists: true,
  })
  const panel = page.locator('.analysis-panel')
  const dialog = page.getByRole('dialog')
  const openSettings = async (name: string) => {
    await page.getByRole('button', { name: `Open the settings of ${name}` }).click()
    await panel.waitFor()
    // A scan still under way would make the telling depend on timing.
    await panel.getByText('Scanning…').waitFor({ state: 'detached' })
  }
  await waitForSeries(page, { code: '600519' })
  await chooseFromMenu(page, 'research', 'Dow theory')
  await hear('guide')
  await walk('guide', {
    'second step': () => dialog.getByRole('button', { name: 'Next' }).click(),
    'last step': () => dialog.getByRole('button', { name: 'Next' }).click(),
  })
  await dialog.locator('.ks-btn--ghost').click()

  const remove = (type: string) => page.evaluate((each) => workspaceState().removeIndicator(each), type)
  // The guide came with this entry. It goes now because the loop adds the same type again in its
  // turn.
  await remove('DOW_THEORY')
  for (const [type, name] of Object.entries(TOOLS)) {
    await addAnalyses(page, type)
    await walk(name, {
      settings: () => openSettings(name),
      changed: () => changeFields(panel),
      // Closing and opening again tells whether the changed fields were kept.
      closed: () => panel.getByRole('button', { name: 'Close', exact: true }).click(),
      'opened again': () => openSettings(name),
    })
    if (type === 'CHANLUN') {
      await walk(name, {
        expert: () => panel.getByRole('button', { name: 'Expert settings' }).click(),
        strict: () => panel.getByText('Strict', { exact: true }).click(),
        'own rules': () => panel.getByRole('combobox', { name: 'Stroke' }).selectOption('At least 3 bars'),
      })
    }
    if (type === 'RESONANCE') {
      const unopened = panel.getByRole('button', { name: 'Show the rule' })
      await walk(name, {
        async rules() {
          // The locator is looked up afresh each time, and an opened rule no longer matches its
          // name. So the first match is the next closed one, and the loop ends when none is left.
          while (await unopened.count()) await unopened.first().click()
        },
        'no voter': () => panel.getByRole('button', { name: 'All off' }).click(),
        'all voters': () => panel.getByRole('button', { name: 'All on' }).click(),
      })
    }
    for (const group of await panel.getByRole('radiogroup').all()) {
      // One choice per group is enough to hear what the group changes.
      await group.getByRole('radio').first().click()
      await hear(`${name} > the first ${await group.getAttribute('aria-label')}`)
    }
    if (type === 'DOW_THEORY') {
      await panel.getByText('Expert', { exact: true }).click()
      for (const preset of await panel.getByRole('button', { name: 'Swings of' }).all())
        await press(`${name} > ${await preset.textContent()}`, preset)
    }
    const restore = panel.getByRole('button', { name: 'Restore defaults' })
    // The button is not taken for granted: where it is not visible, the tool is simply removed.
    if (await restore.isVisible()) {
      await restore.click()
      await hear(`${name} > as at first`)
    }
    // Its settings go with it, and stay closed when it is added again.
    await remove(type)
    await panel.waitFor({ state: 'detached' })
  }
  await addAnalyses(page, 'DOW_THEORY')
  await hear('added again')
  await remove('DOW_THEORY')

  await addAnalyses(page, 'WYCKOFF')
  await walk('wyckoff', {
    card: () => clickMark(page, 'wyckoffOverlay'),
    'an event': () => panel.locator('.wyckoff-event').nth(1).click(),
  })
  await remove('WYCKOFF')
  await addAnalyses(page, 'CHANLUN')
  await walk('chanlun', {
    async point() {
      await clickChanLunPoint(page)
      // The status bar tells the price under the pointer.
      await page.mouse.move(0, 0)
    },
  })
})

test('on a phone the analyses tell what is written down of them', async () => {
  const { page, hear } = await openAccustomed('e2e/analyses/told-phone.txt', async () => {}, { ...PHONE, path: PATH })
  await waitForSeries(page, { code: '600519' })
  await openPicker(page)
  for (const [type, name] of Object.entries(TOOLS)) {
    await addAnalyses(page, type)
    // Playwright's tap works only in a context with touch, which the phone's options have to
    // bring.
    await page.getByRole('button', { name: `Settings of ${name}` }).tap()
    await page.locator('.analysis-form').waitFor()
    await page.getByText('Scanning…').waitFor({ state: 'detached' })
    await hear(name)
    await page.getByRole('button', { name: 'Done', exact: true }).tap()
    // Leaves the list as it was, so the next tool is told on its own.
    await page.evaluate((each) => workspaceState().removeIndicator(each), type)
  }
})
