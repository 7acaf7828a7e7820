// The seed fixes the monkey's choices, but what is on the screen at each depends on the markets and on timing. So a
// fault is printed with the actions before it, to be repeated by hand.
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { isFault, PHONE, reportedErrors, type PageOptions } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { openStudio, editInStudio, closeEditor, runFirstBacktest, TWO_AVERAGES } from '#e2e/scripts/studioJourney.ts'
import { LAYERS } from '#e2e/everyButton/frameButtons.ts'
import { NINE_INSTRUMENTS, showGrid } from '#e2e/workbench/grid.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { Monkey } from './monkey/Monkey.ts'
import { trial, type Trial } from './trial.ts'

const ACTIONS = 5000
/** The monkey may sign out, hide the bars or rebind the keys, so it gets a new account now and then. */
const ACTIONS_PER_VISIT = 500
const ACTIONS_PER_CHECK = 50
const PRINTED_ACTIONS = 25
const CLOSING_ATTEMPTS = 24
const CLOSING_PAUSE_MS = 150
/** A question about unsaved work comes back after each Escape, until one of its buttons answers it. */
const CLOSING_BUTTONS = 'button[class*="close"], .ks-dialog__confirm-submit, .ks-dialog__footer button'

/** What a visit begins with. */
type Opening = (page: Page) => Promise<unknown>

const opensRow =
  (rowId: string): Opening =>
  (page) =>
    pressRow(page, rowId)

const WORKBENCH_OPENINGS: Opening[] = [
  async () => {},
  opensRow('agent'),
  opensRow('review'),
  opensRow('training'),
  // A report is too many right steps away for chance to get there often.
  async (page) => {
    await openStudio(page)
    await editInStudio(page, TWO_AVERAGES)
    await closeEditor(page)
    await runFirstBacktest(page)
  },
  (page) => showGrid(page, { rows: 2, cols: 2 }, NINE_INSTRUMENTS.slice(0, 4)),
  ...['auction', 'education', 'news'].map(opensRow),
]
const PHONE_OPENINGS: Opening[] = [
  ...['chart', 'agent', 'training', 'auction', 'watchlist'].map(opensRow),
  async (page) => {
    await pressRow(page, 'me')
    await pressRow(page, 'education')
  },
]

trial('Random clicks, keys and drags in the workbench', (trial) =>
  letMonkeyPlay(trial, { openings: WORKBENCH_OPENINGS, device: { viewport: { width: 1440, height: 900 } } }),
)

trial('Random taps, swipes and steps back on a phone', (trial) =>
  letMonkeyPlay(trial, { openings: PHONE_OPENINGS, device: PHONE }),
)

async function letMonkeyPlay(
  { seed, random, scaled, figures }: Trial,
  { openings, device }: { openings: readonly Opening[]; device: PageOptions },
): Promise<void> {
  const stage = await OwnStage.open()
  const monkey = new Monkey(random, device === PHONE)
  const errors = new Set<string>()
  const stuckLayers = new Set<string>()
  let checksWithDrawings = 0

  function record(faults: Set<string>, fault: string, actionCount = PRINTED_ACTIONS): void {
    if (faults.has(fault)) return
    faults.add(fault)
    const actions = monkey.log.slice(-actionCount).join('\n  ')
    process.stdout.write(`\nFault by action ${monkey.log.length}: ${fault}\nThe last actions:\n  ${actions}\n`)
  }

  for (let visit = 0; monkey.log.length < scaled(ACTIONS); visit++) {
    const prepare = (opened: Page) => fenceIn(opened, stage, (error) => record(errors, error))
    const options = { ...device, acceptDownloads: false, hasDoubleTaps: true, prepare }
    const page = await openWorkbench('/', options, stage.openProduct.bind(stage))
    await openings[(seed + visit) % openings.length]!(page)

    const lastAction = Math.min(monkey.log.length + ACTIONS_PER_VISIT, scaled(ACTIONS))
    while (monkey.log.length < lastAction) {
      const nextCheck = monkey.log.length + ACTIONS_PER_CHECK
      while (monkey.log.length < nextCheck) await despiteReload(page, () => monkey.move(page))
      await despiteReload(page, async () => {
        for (const error of await reportedErrors(page)) record(errors, error, ACTIONS_PER_CHECK)
        const layer = await findStuckLayer(page, monkey)
        if (layer) record(stuckLayers, `This layer does not close: ${layer}`, ACTIONS_PER_CHECK)
        const drawings = await page.evaluate(
          () => globalThis.hostedChart?.status.getState().drawings?.manager.exportDrawings().length,
        )
        if (drawings) checksWithDrawings++
      })
      Object.assign(figures, {
        actions: monkey.log.length,
        'different controls': monkey.controlsPressed.size,
        ...Object.fromEntries([...monkey.pressesByPlace].map(([place, count]) => [`presses in ${place}`, count])),
        'checks at which the main chart had drawings': checksWithDrawings,
        errors: errors.size,
        'layers that did not close': stuckLayers.size,
      })
    }
    await page.context().close()
  }
  expect([...errors, ...stuckLayers]).toEqual([])
}

/** Keeps the page from other origins, windows and the system's dialogs, and tells of its errors as they happen. */
async function fenceIn(page: Page, stage: OwnStage, onError: (error: string) => void): Promise<void> {
  page.on('pageerror', (error) => onError(error.stack || error.message))
  page.on('console', (line) => line.type() === 'error' && isFault(line) && onError(line.text()))
  page.on('popup', (popup) => void popup.close())
  page.on('filechooser', () => {})
  await page.addInitScript((ownOrigin) => {
    navigation.addEventListener('navigate', (event) => {
      if (new URL(event.destination.url).origin !== ownOrigin) event.preventDefault()
    })
    const open = window.open.bind(window)
    window.open = (url = '', ...rest) => (new URL(url, location.href).origin === ownOrigin ? open(url, ...rest) : null)
  }, stage.address.productOrigin)
}

/** Some controls load the page anew, which ends whatever was being asked of it. */
async function despiteReload(page: Page, step: () => Promise<void>): Promise<void> {
  // A step back that meets a layer just as it closes goes on to what was before it, and that can lie before the product.
  if (page.url() === 'about:blank') await page.goForward()
  try {
    await step()
  } catch (error) {
    if (!/context was destroyed/.test(String(error))) throw error
    await page.waitForLoadState()
  }
}

/** Closes all layers, at every third attempt with a button. Returns the text of one that stays. */
async function findStuckLayer(page: Page, monkey: Monkey): Promise<string | undefined> {
  const layers = page.locator(LAYERS).filter({ visible: true })
  for (let attempt = 1; attempt <= CLOSING_ATTEMPTS; attempt++) {
    // A person's first Escape leaves the full screen, but the browser does not act on a key that a test sends. What the last
    // action has asked for may also begin only now.
    await page.evaluate(() => document.fullscreenElement && document.exitFullscreen())
    if ((await layers.count()) === 0) return undefined
    if (attempt % 3 > 0) await monkey.leave(page)
    else {
      const places = await layers
        .last()
        .locator(CLOSING_BUTTONS)
        .evaluateAll((buttons) => buttons.map((button) => button.getBoundingClientRect().toJSON() as DOMRect))
      const box = places[(attempt / 3) % places.length]
      if (box) await page.mouse.click(box.x + box.width / 2, box.y + box.height / 2)
    }
    await wait(CLOSING_PAUSE_MS)
  }
  return (await layers.allTextContents()).at(-1)?.slice(0, 100)
}
