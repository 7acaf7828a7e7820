/*
 * Checks what the ranking and the optimiser remember, and how they answer settings that cannot be
 * used. The first test changes the settings of a ranking one by one, runs it, reloads the page and
 * expects to find the result and its settings again. The second gives the optimiser a series of
 * wrong ranges, corrects the last, runs it, and then closes and reopens the dialog. In both, each
 * step starts from what the one before left behind, so moving a step changes what is heard after
 * it.
 */
import { test } from 'vitest'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { AVERAGES_WITH_INPUTS, openOptimizer, setRange } from '#e2e/scripts/optimizerJourney.ts'
import { chooseScan, startScan, STRATEGIES } from '#e2e/scripts/scansJourney.ts'
import { openStudio } from '#e2e/scripts/studioJourney.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const LAPTOP = { viewport: { width: 1600, height: 1000 } }

test('a ranking keeps what was chosen for it, and tells what is written down of it after a reload', async () => {
  const { page, hear, walk } = await openAccustomed(
    'e2e/scripts/rankings/toldAgain.txt',
    async ({ call }) => {
      const scripts = Object.entries(STRATEGIES).map(([title, code]) => ({
        localId: title,
        title,
        code,
        kind: 'strategy',
      }))
      await call(ROUTES.scriptsSync, { scripts })
    },
    { ...LAPTOP, hovered: '[role="dialog"]' },
  )
  const dialog = page.getByRole('dialog')
  const press = (name: string | RegExp) => dialog.getByRole('button', { name }).click()
  // The ticked boxes of the dialog stand for the strategies; they are narrowed down by label where
  // one is meant.
  const scripts = dialog.getByRole('checkbox')
  await openStudio(page)
  await chooseScan(page, 'single')
  await walk('settings', {
    'long, by Sharpe ratio': async () => {
      await press('Long only')
      await press('Sharpe')
    },
    'dates of one’s own': () => press('Daily · Custom'),
    'wrong dates': () => dialog.getByLabel('End date').fill('2020-01-02'),
    'right dates': async () => {
      await dialog.getByLabel('Start date').fill('2024-01-02')
      await dialog.getByLabel('End date').fill('2025-12-31')
    },
    'another timeframe': () => press(/^Weekly/),
    'the same dates again': () => press('Daily · Custom'),
    'by hand': () => press(/^Pick by hand/),
    'two picked': async () => {
      // A label is matched in part, so "Follower" would also find the star button "Add Follower to
      // favorites". Asking for a checkbox as well leaves one element.
      for (const name of ['Follower', 'Sleeper']) await scripts.and(page.getByLabel(name)).check()
    },
    'one unpicked': () => scripts.and(page.getByLabel('Sleeper')).uncheck(),
    all: () => press('Select all'),
    none: () => press('Select none'),
    starred: () => press('Add Follower to favorites'),
    unstarred: () => press('Remove Follower from favorites'),
  })
  // The walk ended with nothing selected, and a ranking needs strategies to run on.
  await press('Select all')
  await startScan(page)
  await hear('ranking')
  await walk('ranking', {
    'by another column': () => dialog.getByRole('button', { name: 'Win rate' }).click(),
    'the settings behind it': () => press('New ranking'),
    'back to it': () => press('Last result'),
  })

  // Nothing is started after the reload, so the ranking heard below can only come from what was
  // kept.
  await page.reload()
  await waitForSeries(page)
  await openStudio(page)
  await chooseScan(page, 'single')
  await hear('ranking after a reload')
  await walk('ranking after a reload', { settings: () => press('New ranking') })
})

test('the optimiser refuses ranges, keeps corrected ones, and tells what is written down of it', async () => {
  // The furnishing does nothing, because the script is typed into the studio by openOptimizer.
  const { page, hear, walk } = await openAccustomed('e2e/scripts/rankings/toldRanges.txt', async () => {}, {
    ...LAPTOP,
    hovered: '.optimizer',
  })
  const dialog = await openOptimizer(page, AVERAGES_WITH_INPUTS)
  const press = (name: string | RegExp) => dialog.getByRole('button', { name }).click()
  await walk('ranges', {
    emptied: async () => {
      await dialog.getByLabel('Fast length: from').fill('')
      // The focus moves to the next field, so that the emptied one is left and its content judged.
      await dialog.getByLabel('Fast length: to').focus()
    },
    'no step': () => setRange(dialog, 0, [4, 12, 0]),
    'the wrong way round': () => setRange(dialog, 0, [12, 4, 2]),
    'no whole numbers': () => setRange(dialog, 0, [4, 12, 0.5]),
    'less than allowed': () => setRange(dialog, 0, [1, 12, 1]),
    'one unpicked': () => dialog.getByRole('checkbox', { name: 'Vary Fast length' }).uncheck(),
    'none picked': () => dialog.getByRole('checkbox', { name: 'Vary Slow length' }).uncheck(),
    'too many': async () => {
      await dialog.getByRole('checkbox', { name: 'Vary Slow length' }).check()
      // The slow length is varied alone here, and 2 to 9000 in steps of 1 still makes 8,999
      // combinations.
      await setRange(dialog, 1, [2, 9000, 1])
    },
    // The steps give 20, 35 and 50. The fast length stays unpicked, so these are the three
    // combinations waited for below.
    corrected: () => setRange(dialog, 1, [20, 50, 15]),
  })
  await press('Start optimization')
  await dialog.getByText('Tested 3 of 3').waitFor()
  await walk('results', {
    'by return': () => press('Sort by Return'),
    'by return, turned round': () => press('Sort by Return'),
    'by drawdown': () => press('Sort by Drawdown'),
    question: () => press(/Ask AI/),
  })
  await page.keyboard.press('Escape')
  await hear('results > no question')
  // The first Escape put away the question and left the optimiser open; this one closes the
  // optimiser itself.
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })
  await page.getByTestId('optimizer-btn').click()
  // The dialog is heard before anything is touched, so this shows what it kept while it was
  // closed.
  await hear('opened again')
  // The range now reaches 80, giving five slow lengths instead of three, so it no longer agrees
  // with the results from before.
  await setRange(dialog, 1, [20, 80, 15])
  await hear('opened again > another range')
  // Reading the inputs anew comes last, as it is heard against the range changed just before.
  await press('Read inputs')
  await hear('opened again > read anew')
})
