/*
 * Walks through the indicator screens in a browser, twice on a desktop page and once on a phone.
 * Each test gives openAccustomed the path of its own text file and gets back walk, and hear where
 * it is needed, to take down what the page tells at named moments. The steps of a walk build on
 * one another: a menu opened in one is used in the next, and a name saved in one is looked up
 * later. So neither the steps nor the walks can be reordered freely.
 */
import type { Page } from 'playwright'
import { test } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { PHONE } from '#e2e/harness/openPage.ts'
import { changeFields } from '#e2e/workbench/changeFields.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import type { OwnStage } from '#e2e/harness/OwnStage.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { COMMUNITY_ROOT } from '#packages/core/wire/community.ts'
import { addAndEdit, openPicker, rowOf } from './indicatorJourney.ts'

/** Between them they have every kind of parameter, and lines, histograms and bands. */
const KINDS = ['ma', 'boll', 'macd', 'kdj', 'ichimoku', 'supertrend', 'obv', 'adx', 'vwap']
/**
 * The phone test finds the first script by its title, in names such as "Actions for Two averages",
 * so a new title has to be changed there too.
 */
const SHARED = [
  {
    title: 'Two averages',
    description: 'A fast and a slow one.',
    code: '//@version=5\nindicator("Two averages", overlay=true)\nplot(ta.sma(close, 5))',
  },
  {
    title: 'Range',
    description: 'High less low.',
    code: '//@version=5\nindicator("Range")\nplot(high - low)',
    sourceVisible: false,
  },
]

/** Somebody else shares scripts. */
async function shareScripts(stage: OwnStage): Promise<void> {
  // The scripts belong to a freshly registered account with its own token, so the page under test
  // meets them as somebody else's.
  const client = operationsClient(stage.address)
  const { token } = await client.register()
  await client.call(ROUTES.me, { token, body: { name: 'Neighbour' }, method: 'PATCH' })
  // Posted one after the other, so that they arrive in the order of SHARED.
  for (const script of SHARED) await client.call(`${COMMUNITY_ROOT}/my/scripts`, { token, body: script })
}

/**
 * The prefix match on the role also takes in menuitemcheckbox and menuitemradio, not just plain
 * menu items.
 */
const choose = (page: Page, name: string) =>
  page.locator('[role^="menuitem"]').filter({ hasText: name }).first().click()
/**
 * The last one in the document is taken, because the page behind a question may have red buttons
 * of its own.
 */
const confirm = (page: Page) => page.locator('.ks-btn--danger').last().click()

test('the picker of indicators tells what is written down of it', async () => {
  const { page, hear, walk } = await openAccustomed('e2e/indicators/told.txt', ({ stage }) => shareScripts(stage))
  const modal = page.locator('.indicator-modal')
  const categories = modal.locator('.indicator-modal__category')
  const toggle = (row: number) => modal.locator('.indicator-row__toggle').nth(row).click()
  // This counts stars while toggle counts toggles, so one number means the same row in both just
  // as long as every row has the two.
  const star = (row: number) => modal.locator('.indicator-star').nth(row).click()
  const field = await openPicker(page)
  await hear('picker')
  await walk('picker', {
    'two favourites': async () => {
      await star(4)
      await star(1)
    },
    'three on the chart': async () => {
      await toggle(1)
      await toggle(8)
      await toggle(20)
    },
  })
  // Each category is heard under its own label. The loop leaves the last category open, and the
  // community walk below works on the rows of that one.
  for (const category of await categories.all()) {
    await category.click()
    await hear(`picker > ${await category.locator('span').first().textContent()}`)
  }
  await walk('community', {
    starred: () => star(1),
    // It is marked as disabled, and still says why.
    closed: () => modal.locator('.indicator-row__toggle').first().click({ force: true }),
    added: () => toggle(1),
  })
  // From here on the rows are script rows, counted from 0 within this category.
  await categories.filter({ hasText: 'Scripts' }).click()
  const script = modal.locator('.script-row')
  await walk('scripts', {
    'one more': () => script.nth(2).locator('.indicator-row__toggle').click(),
    starred: () => script.nth(3).locator('.indicator-star').click(),
    'before uninstalling': () => modal.getByTitle('Uninstall').first().click(),
    uninstalled: () => confirm(page),
  })
  // Each fill replaces the whole text, so every search stands alone and none narrows the one
  // before.
  await walk('search', {
    'by a name': () => field.fill('average'),
    'by a code': () => field.fill('rsi'),
    nothing: () => field.fill('zzz'),
  })
})

test('the settings of indicators tell what is written down of them', async () => {
  const { page, walk } = await openAccustomed('e2e/indicators/told-settings.txt', async () => {}, {
    hovered: '.indicator-settings, .indicator-panel__header',
  })
  const settings = page.locator('.indicator-settings')
  const tab = (name: string) => settings.getByRole('tab', { name }).click()
  // A string matches any part of a name, in either case, and the first hit is clicked. Where that
  // is too loose an anchored expression is passed: "Template 1" alone would also fit "Delete the
  // template Template 1".
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()
  const openSettings = (name: string) => press(`Open the settings of ${name}`)
  // Waiting until the settings are gone keeps the next step from finding the old ones still in the
  // document.
  const close = async () => {
    await page.keyboard.press('Escape')
    await settings.waitFor({ state: 'detached' })
  }
  for (const kind of KINDS) {
    // Empties the chart before each kind, so that what is heard comes from one indicator and not
    // from those of earlier rounds.
    await page.evaluate(() => workspaceState().indicators.forEach(({ type }) => workspaceState().removeIndicator(type)))
    await addAndEdit(page, kind)
    await walk(kind, {
      // changeFields is given the settings as a whole, so the tab has to be opened in the step
      // before it.
      inputs: () => tab('Inputs'),
      'other inputs': () => changeFields(settings),
      styles: () => tab('Style'),
      'other styles': () => changeFields(settings),
    })
    await close()
  }
  // The loop clears before it adds, so the last of KINDS, the VWAP, is still on the chart and can
  // be opened again.
  await openSettings('VWAP')
  await walk('opened again', {
    inputs: () => tab('Inputs'),
    styles: () => tab('Style'),
    // The same label is clicked twice below: the first click selects all timeframes, the second
    // takes them away again.
    timeframes: () => tab('Visibility'),
    'other timeframes': () => changeFields(settings),
    'all timeframes': () => settings.getByText('All timeframes').click(),
    'no timeframe': () => settings.getByText('All timeframes').click(),
    'as at first': () => press('Restore defaults'),
  })
  await close()

  // Nothing is cleared any more from here on. With kama and then ma added, the chart holds three
  // indicators, and the templates walk relies on that.
  await addAndEdit(page, 'kama')
  await walk('kama', { 'advanced inputs': () => press(/^Advanced/) })
  await close()

  await addAndEdit(page, 'ma')
  await walk('presets', {
    'one period more': () => press('Add a period'),
    'too long a period': () => settings.getByRole('textbox', { name: 'Period 1' }).fill('480'),
    naming: () => press('Save as preset'),
    saved: async () => {
      // The keys go to whatever has the focus, so this works just because the naming step has put
      // it in the name field.
      await page.keyboard.type('Mine')
      await page.keyboard.press('Enter')
    },
    'another chosen': () => press('Short term'),
    'the own one': () => settings.getByRole('button', { name: 'Mine', exact: true }).click(),
    // The name of this button contains "Mine" as well, which is why the step before asks for an
    // exact match.
    deleted: () => press('Delete the preset Mine'),
  })
  await close()

  const legend = page.getByRole('button', { name: 'Open the settings of Moving averages' }).first()
  // Earlier clicks have moved the pointer away, so it goes back to the legend before the template
  // button is pressed.
  const openTemplates = async () => {
    await legend.hover()
    await press('Indicator templates')
  }
  await walk('templates', {
    naming: async () => {
      await legend.hover()
      await press('Save as template')
    },
    // Enter accepts the name on offer. Later steps expect the names Template 1 and Template 2, in
    // the order of saving.
    saved: () => page.keyboard.press('Enter'),
    // Makes the chart differ from the saved template, so that there is something to save anew and
    // something to load back.
    changed: () => page.evaluate(() => workspaceState().removeIndicator('VWAP')),
    'saved as another': async () => {
      await legend.hover()
      await press('Save as a new template')
      await page.keyboard.press('Enter')
    },
    menu: openTemplates,
    'before loading': () => press(/^Template 1$/),
    loaded: () => press('Load template'),
    'menu again': openTemplates,
    'before deleting': () => press('Delete the template Template 2'),
    deleted: () => press(/^Delete template$/),
  })
})

test('on a phone the page of indicators tells what is written down of it', async () => {
  const { page, hear, walk } = await openAccustomed(
    'e2e/indicators/told-phone.txt',
    ({ stage }) => shareScripts(stage),
    PHONE,
  )
  const list = page.locator('.indicator-list')
  // A locator is looked up at each use, so this follows whichever dialog is last in the document
  // at that moment.
  const sheet = page.getByRole('dialog').last()
  const hold = async (row: number) => {
    // No pointerup follows, so the row counts as held until its menu appears. A tap would toggle
    // it instead.
    await rowOf(page, row).locator('.indicator-row__toggle').dispatchEvent('pointerdown', { pointerType: 'touch' })
    await page.getByRole('menuitem').first().waitFor()
  }
  await openPicker(page)
  await hear('list')
  await walk('list', {
    'an analysis and an indicator': async () => {
      await rowOf(page, 1).tap()
      await rowOf(page, 10).tap()
    },
    'held row': () => hold(10),
    favourite: () => choose(page, 'Add to favorites'),
    categories: () => list.locator('.indicator-list__bar button').last().tap(),
    favourites: () => sheet.getByText('Favorites').tap(),
    'a search': () => list.getByRole('textbox').fill('average'),
  })

  // Exact, because the title of a script or template also occurs in the names of the buttons
  // beside it.
  const open = (name: string) => page.getByRole('button', { name, exact: true }).tap()
  const tab = (name: string) => sheet.getByRole('tab', { name }).tap()
  const openActions = (name: string) => open(`Actions for ${name}`)
  await walk('scripts', {
    library: () => open('Scripts'),
    community: () => tab('Community'),
    starred: () => open('Add Two averages to favorites'),
    // The anchor leaves out "Add Two averages to favorites" and "Actions for Two averages". With
    // several matches tap would throw.
    added: () => sheet.getByRole('button', { name: /^Two averages/ }).tap(),
    favourites: () => tab('Favorites'),
    'in the library': () => tab('Library'),
    actions: () => openActions('Two averages'),
    'before uninstalling': () => choose(page, 'Uninstall'),
    uninstalled: () => confirm(page),
  })
  // Leaves the scripts before the templates are opened.
  await page.keyboard.press('Escape')
  await walk('templates', {
    none: () => open('Templates'),
    naming: () => open('Save as template'),
    saved: () => page.keyboard.press('Enter'),
    actions: () => openActions('Template 1'),
    renaming: () => choose(page, 'Rename'),
    renamed: async () => {
      // fill replaces the old name, and the next step finds the template by the new one.
      await sheet.getByRole('textbox').fill('Mine')
      await page.keyboard.press('Enter')
    },
    'before loading': () => sheet.getByRole('button', { name: /^Mine/ }).tap(),
  })
})
