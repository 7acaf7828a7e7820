// Walks through the product's screens in any language, and stops at each so that a journey can examine the page.
import type { Locator, Page } from 'playwright'
import { ask } from '#e2e/agent/agentJourney.ts'
import { PHONE, type openProduct, type PageOptions } from '#e2e/harness/openPage.ts'
import { AVERAGES_WITH_INPUTS } from '#e2e/scripts/optimizerJourney.ts'
import { closeEditor, editInStudio, openStudio, runFirstBacktest, studioOf } from '#e2e/scripts/studioJourney.ts'
import { closeLayers, eachBarButton, eachMenuItem, LAYERS, press } from '#e2e/everyButton/frameButtons.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'

/** Called once a screen has loaded. `screen` tells the way to it, as "settings > Chart". */
type Examine = (page: Page, screen: string) => Promise<void>

export interface Tour {
  /**
   * Also titles the picture test and names its folder, where "title bar, rail and status bar"
   * becomes "title-bar-rail-and-status-bar". Two tours of one name would write to the same folder.
   */
  name: string
  /** Names the test file beside this one that examines its screens. */
  part: 'frame' | 'toolbar' | 'panels' | 'studio' | 'training' | 'review' | 'phone'
  /**
   * Their absence marks a tour at a desk: readsWell.ts then skips its start screens outside the
   * studio part, and tours.pictures.ts sets a viewport.
   */
  options?: PageOptions
  /**
   * Begins on the start screen, which takeTour has examined by then. For a part split by bars,
   * readsWell.ts puts walkBars in its place.
   */
  walk: (page: Page, examine: Examine) => Promise<void>
}

/**
 * While one of these is anywhere in the document, `settle` holds the tour back.
 */
const WAITING = '.ks-loading-fallback, [role="status"][aria-busy="true"], [role="listbox"][aria-busy="true"]'
/**
 * Disabled tabs are left out, since a click would not open them and the same screen would be
 * examined again.
 */
const TABS = '[role="tab"]:not(:disabled), .indicator-modal__category'
/** An item with a check mark opens nothing, but for the analyses, which put their legends on the chart. */
const OPENS_A_SCREEN = ':is([role="menuitem"], [role="menuitemcheckbox"])'
/** Their answers have levels and marks, a company's figures, and a card that waits for a click. */
const QUESTIONS = ['How does the chart stand?', 'Company results of this stock', 'Set an alert at the support']

/**
 * readsWell.ts picks tours by `part`, so a tour is examined there only if some test file passes
 * its part. Tours of one part run in parallel, each in a page of its own.
 */
export const TOURS: readonly Tour[] = [
  {
    name: 'title bar, rail and status bar',
    part: 'frame',
    // readsWell.ts replaces this walk when it is given bars, so a bar added here must also be
    // named in frame.test.ts or rail.test.ts.
    walk: (page, examine) => walkBars(page, examine, '.title-bar, .rail, .status-bar'),
  },
  { name: 'toolbar', part: 'toolbar', walk: (page, examine) => walkBars(page, examine, '.top-toolbar') },
  { name: 'menus of the drawing bar, the watchlist and the chart', part: 'panels', walk: walkMenus },
  { name: 'studio', part: 'studio', walk: walkStudio },
  { name: 'training', part: 'training', walk: walkTraining },
  { name: 'agent', part: 'panels', walk: walkAgent },
  { name: 'daily review', part: 'review', walk: walkReview },
  { name: 'lessons and holdings', part: 'panels', walk: walkLessonsAndHoldings },
  {
    name: 'a phone, signed out',
    part: 'phone',
    options: { ...PHONE, account: undefined },
    walk: (page, examine) => walkBars(page, examine),
  },
  { name: 'a phone, signed in', part: 'phone', options: PHONE, walk: walkOwnPages },
]

/** `open` may be that of an `OwnStage`. */
export async function takeTour(
  tour: Tour,
  options: PageOptions,
  examine: Examine,
  open?: typeof openProduct,
): Promise<void> {
  // Later spreads win: the caller's options override the tour's, and both override the reduced
  // motion.
  const page = await openWorkbench('/', { reducedMotion: 'reduce', ...tour.options, ...options }, open)
  // Screens reached from here are named "start" or "start > ...", the prefix by which readsWell.ts
  // skips them. This stop also marks the tabs it opens, so later stops pass over them.
  await stopAt(page, examine, 'start')
  await tour.walk(page, examine)
}

export async function walkBars(page: Page, examine: Examine, bars?: string): Promise<void> {
  for await (const button of eachBarButton(page, bars)) {
    // Name and menu are read before the press, as the press may change the button.
    const name = await nameOf(button)
    const hasMenu = (await button.getAttribute('aria-haspopup')) !== null
    await press(button)
    await stopAt(page, examine, name)
    if (hasMenu) {
      // `nameOf` prefers `data-row` to a label, so this comparison does not hang on the page's
      // language. The other menus skip their items with check marks.
      const kind = name === 'research' ? OPENS_A_SCREEN : '[role="menuitem"]'
      for await (const item of eachMenuItem(button, kind)) {
        const itemName = await nameOf(item)
        await press(item)
        await stopAt(page, examine, `${name} > ${itemName}`)
      }
    }
  }
}

async function walkMenus(page: Page, examine: Examine): Promise<void> {
  const drawingBar = page.locator('[data-guide-target="drawing-toolbar"] [aria-haspopup]:not(:disabled)')
  // `all()` below takes what is there at that moment and does not wait, so the bar has to be there
  // first.
  await drawingBar.first().waitFor()
  // The start has opened each tab once, and ended on that of the holdings.
  await page.locator('.watchlist [role="tab"]').first().click()
  // Functions, so that nothing opens before its turn in the loop. Each must bring up a layer, or
  // the wait for LAYERS times out.
  const openers = [
    ...(await drawingBar.all()).map((button) => () => button.click()),
    () => page.locator('.watchlist .ks-panel-header [aria-haspopup="menu"]').click(),
    () => page.locator('.watchlist-row').first().click({ button: 'right' }),
    () => page.locator('.chart-container').click({ button: 'right' }),
  ]
  for (const [index, open] of openers.entries()) {
    await open()
    await page.locator(LAYERS).first().waitFor()
    // Numbered, so the name is the same in every language. With four buttons in the drawing bar,
    // the watchlist's header menu is "menu 5".
    await stopAt(page, examine, `menu ${index + 1}`)
    await closeLayers(page)
  }
}

async function walkStudio(page: Page, examine: Examine): Promise<void> {
  await openStudio(page)
  await stopAt(page, examine, 'studio')
  // The script comes before the backtest, and the editor is closed before the run.
  await editInStudio(page, AVERAGES_WITH_INPUTS)
  await stopAt(page, examine, 'editor')
  await closeEditor(page)
  await runFirstBacktest(page)
  await stopAt(page, examine, 'report')
  // Looked up only after the backtest, when the report is open, so that the buttons of the report
  // bar are found along with those of the studio bar.
  const openers = studioOf(page).locator(':is(.studio-bar, .report-bar) [aria-haspopup]:not(:disabled)')
  for (const button of [...(await openers.all()), page.getByTestId('optimizer-btn')]) {
    const name = await nameOf(button)
    await button.click()
    await page.locator(LAYERS).first().waitFor()
    await stopAt(page, examine, `studio > ${name}`)
    await closeLayers(page)
  }
}

async function walkTraining(page: Page, examine: Examine): Promise<void> {
  await page.locator('[data-row="training"]').click()
  await page.locator('.training-setup [type="submit"]').click()
  const dock = page.locator('.training-dock')
  await dock.waitFor()
  await stopAt(page, examine, 'question')
  // Picks the fourth tick of the slider before the primary button places the trade.
  await dock.locator('.training-slider__ticks > :nth-child(4)').click()
  await dock.locator('.training-quick__buttons .ks-btn--primary').click()
  // A button other than the primary one has lost `is-idle`, which shows that the trade has gone
  // through. Without this wait the stop could still show the state before it.
  await dock.locator('.training-quick__buttons .ks-btn:not(.ks-btn--primary, .is-idle)').waitFor()
  await stopAt(page, examine, 'trade')
  // The second button of the header folds the dock into the capsule that the next line waits for.
  await dock.locator('.ks-panel-header__actions .ks-icon-btn').nth(1).click()
  await page.locator('.training-capsule').waitFor()
  await stopAt(page, examine, 'folded')
  // Unfolds the dock again, since the button that ends the training is inside it.
  await page.locator('.training-capsule > .ks-icon-btn').last().click()
  await dock.locator('.training-dock__end').click()
  await page.locator(LAYERS).first().waitFor()
  await stopAt(page, examine, 'ending')
  await page.locator(LAYERS).locator('.ks-btn').last().click()
  await dock.locator('.training-dock__actions').last().waitFor()
  await stopAt(page, examine, 'ended')
  await page.locator('[data-training-lobby-anchor]').click()
  // The hub is entered by the same row as the training, so the dock of the ended round has to be
  // gone first.
  await dock.waitFor({ state: 'detached' })
  await walkTrainingHub(page, examine)
}

async function walkTrainingHub(page: Page, examine: Examine): Promise<void> {
  await page.locator('[data-row="training"]').click()
  const entries = page.locator('.lobby-entry > button')
  // The first entry leads to the lobby and the last to the hub. Both are clicked from the same
  // list, which therefore has to stay on the page.
  await entries.first().click()
  await page.locator('.official-standing').waitFor()
  await stopAt(page, examine, 'lobby')
  await entries.last().click()
  const hub = page.locator('.training-hub')
  // A Playwright click fails if its locator matches several elements, so this counts on exactly
  // one record. The walk comes here straight after one round.
  await hub.locator('.session-record').click()
  await stopAt(page, examine, 'hub > quick review')
  await hub.locator('.training-hub__back').click()
  await stopAt(page, examine, 'hub')
  // Only the first group of radio buttons in the bar is walked. Choices in further groups are not
  // combined with it, which keeps the number of stops down.
  for (const board of await hub.locator('.board-bar [role="radiogroup"]:first-child [role="radio"]').all()) {
    await board.click()
    await stopAt(page, examine, `hub > ${await board.textContent()}`)
  }
  const openers = hub.locator('.board-bar > button')
  for (const opener of await openers.all()) {
    const name = await nameOf(opener)
    await opener.click()
    await stopAt(page, examine, `hub > ${name}`)
    await page.keyboard.press('Escape')
  }
}

async function walkAgent(page: Page, examine: Examine): Promise<void> {
  await page.locator('[data-row="agent"]').click()
  const panel = page.locator('.agent-panel')
  // Locators are resolved anew at each use, so `tools` can serve two of the openers below.
  const tools = panel.locator('.agent-composer__tools [aria-haspopup="menu"]').first()
  const skills = panel.locator('.agent-empty li:last-child button').last()
  await skills.waitFor()
  await stopAt(page, examine, 'agent')
  // The keys become screen names and the entries run in this order. They come before the questions
  // because `skills` is looked up in `.agent-empty`, which a conversation may replace.
  const openers: Record<string, () => Promise<void>> = {
    history: () => panel.locator('.agent-panel__switcher').click(),
    tools: () => tools.click(),
    'skill editor': () => skills.click(),
    // Lies behind an item of the tools menu, so that menu must have been closed after its own
    // stop.
    async 'shared skills'() {
      await tools.click()
      await page.locator('[data-row="skill-hub"]').click()
    },
  }
  for (const [name, open] of Object.entries(openers)) {
    await open()
    await page.locator(LAYERS).first().waitFor()
    await stopAt(page, examine, `agent > ${name}`)
    await closeLayers(page)
  }
  for (const question of QUESTIONS) {
    await ask(panel, question)
    await stopAt(page, examine, `agent > ${question}`)
  }
}

async function walkReview(page: Page, examine: Examine): Promise<void> {
  await page.locator('[data-row="review"]').click()
  const review = page.locator('#review-floating-window')
  // The canvases come first; the radio button clicked afterwards switches the window to the steps.
  await walkCanvas(page, examine, review)
  await review.getByRole('radio').first().click()
  const steps = review.locator('.review-nav__stop')
  await steps.first().waitFor()
  for (const market of await review.locator('.review-markets [role="tab"]').all()) {
    await market.click()
    // Read again for each market, so markets may differ in their steps. Two markets with five
    // steps each give ten screens.
    for (const step of await steps.all()) {
      await step.click()
      // Calls `examine` directly, since `stopAt` would click through the market tabs by itself
      // while these loops already do.
      await examine(page, `review > ${await market.textContent()} > ${await step.textContent()}`)
    }
  }
}

/** The list, each block of a canvas, all conditions of its filter, and the result of a run. */
async function walkCanvas(page: Page, examine: Examine, review: Locator): Promise<void> {
  const cards = review.locator('.canvas-card')
  await cards.first().waitFor()
  await examine(page, 'review > canvases')
  await cards.last().locator('.canvas-card__name').click()
  const blocks = review.locator('.canvas-block__body')
  await blocks.first().waitFor()
  for (const block of await blocks.all()) {
    await block.click()
    await examine(page, `review > canvas > ${await block.textContent()}`)
    const conditions = review.locator('.filter-panel + .canvas-panel__foot button')
    if (await conditions.isVisible()) {
      await conditions.click()
      await review.locator('.conditions').waitFor()
      await examine(page, 'review > canvas > all conditions')
    }
  }
  await review.locator('.canvas-editor__run').click()
  await review.locator('.canvas-result').waitFor()
  await examine(page, 'review > canvas > result')
}

async function walkLessonsAndHoldings(page: Page, examine: Examine): Promise<void> {
  await page.locator('[data-row="education"]').click()
  const lesson = page.locator('.lesson__head').first()
  await lesson.click()
  // `and` asks for the same element in its expanded state, so the stop sees the open lesson and
  // not just its heading.
  await lesson.and(page.locator('[aria-expanded="true"]')).waitFor()
  await stopAt(page, examine, 'lesson')

  await page.locator('[data-row="watchlist"]').click()
  const holdings = page.locator('.watchlist')
  await holdings.locator('[role="tab"]').last().click()
  await holdings.locator('.ks-btn--primary').click()
  const dialog = page.getByRole('dialog')
  await dialog.locator('input').first().fill('600519')
  // Choosing a found row replaces the search with the form, whose fields are filled next.
  await dialog.locator('.add-holding__row').first().click()
  const fields = dialog.getByRole('textbox')
  // The search has one field, so a second one is the form's.
  await fields.nth(1).fill('1500')
  // Filling the second field has waited for the form, so the first field is now the form's too. In
  // the opposite order, 100 could land in the search.
  await fields.first().fill('100')
  await stopAt(page, examine, 'holdings > add')
  // Sent only after the stop, so that the filled form is examined before it closes.
  await fields.first().press('Enter')
  const holding = holdings.locator('.holding-row:not([aria-hidden])')
  await holding.waitFor()
  await stopAt(page, examine, 'holdings')
  await holding.hover()
  await holding.locator('[aria-haspopup="menu"]').click()
  await page.getByRole('menuitem').first().click()
  await dialog.locator('.trade-history').waitFor()
  await stopAt(page, examine, 'holdings > trades')
}

/** The pages of a phone that differ for its user. The tour of a signed-out phone goes to all. */
async function walkOwnPages(page: Page, examine: Examine): Promise<void> {
  for (const row of ['alerts', 'notifications', 'agent', 'me']) {
    // Resolved again at each use, so after the "more" button has been clicked it finds the row
    // that has just appeared.
    const button = page.locator(`[data-row="${row}"]:visible`)
    if (!(await button.isVisible())) await page.locator('[data-guide-target="more-btn"]').click()
    await press(button)
    await stopAt(page, examine, row)
    // A page or sheet left open could cover the button of the next row.
    await closeLayers(page)
  }
}

/** Examines the page as it is, and then with each tab that has not been opened yet, also those within a tab. */
async function stopAt(page: Page, examine: Examine, screen: string): Promise<void> {
  await settle(page)
  await examine(page, screen)
  const layer = page.locator(LAYERS).last()
  // With a layer open, only the tabs of the topmost one are taken. The click below is a DOM click
  // that no overlay stops, so it would otherwise switch tabs behind a dialog.
  const scope = (await layer.count()) > 0 ? layer : page
  // Counted anew in each round: marked tabs drop out, and tabs revealed by a click join in. The
  // tab already open counts as unseen too, so three new tabs give four examinations, one as found
  // and three after clicks.
  const unseenTabs = scope.locator(`:is(${TABS}):not([data-toured]):visible`)
  while ((await unseenTabs.count()) > 0) {
    // Marking, clicking and reading share one call, because the locator stops matching this tab
    // once it is marked; a separate click would hit the next one.
    const name = await unseenTabs.first().evaluate((tab: HTMLElement) => {
      tab.setAttribute('data-toured', '')
      tab.click()
      return tab.textContent
    })
    await settle(page)
    await examine(page, `${screen} > ${name}`)
  }
}

/** A bar that folds what it has no room for measures itself in one frame and changes in the next. */
export async function settle(page: Page): Promise<void> {
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))))
  // Comes after the two frames, so that a placeholder put up during them is waited for as well.
  // The selector is passed in, since the function runs in the page and cannot see this module.
  await page.waitForFunction((waiting) => !document.querySelector(waiting), WAITING)
}

function nameOf(control: Locator): Promise<string> {
  // A `data-row` of "alerts" wins over any label and is the same in all languages. Text is the
  // last resort, cut to 30 characters to keep screen names short.
  return control.evaluate((element) => element.dataset['row'] ?? element.ariaLabel ?? element.textContent.slice(0, 30))
}
