// Finds the frame's buttons and menu items without knowing their texts, so that a new row is found without further work.
import type { Locator, Page } from 'playwright'
import { expect } from 'vitest'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'

/** A window that is put aside stays in the page. */
export const LAYERS = '[role="dialog"]:not([hidden]), [role="alertdialog"], [role="menu"]'
/** A phone's page that was turned for the chart. */
const TURNED = '[data-forced-landscape]'
const BARS = '.title-bar, .top-toolbar, .rail, .status-bar, .narrow-header, .bottom-bar'
const PRESSABLE =
  ':not(:disabled, [aria-disabled="true"], [aria-selected="true"], [aria-current="true"], [aria-current="page"], [role="menuitemradio"][aria-checked="true"])'
const MENU_ITEMS = '[role^="menuitem"]:not(.timeframe-menu__pin, [data-beside-item])'
/** Text fields are left out, and so are the buttons that only close. */
const DIALOG_CONTROLS = `:is(button, [role="option"], [role="switch"])${PRESSABLE}:not(.ks-dialog__close, [aria-pressed="true"], [role="radio"][aria-checked="true"])`
const DIALOG = '[role="dialog"]:not([hidden])'
const DIALOG_TABS = '.indicator-modal__category, .picker__tabs > button'
/** The chart's own button for it goes when the first indicator comes. */
const INDICATOR_PICKER = '.indicator-modal'
const INDICATOR_PICKER_KEYS = 'Alt+I'
/** Of the workspace: what changes by itself, and that a dialog was asked for, since it has to open. */
const UNCOUNTED_FACTS =
  /^(chartSessions|dataTimestamps|loadingSymbols|watchlist(AddedAt|Loading)|is(Cloud|FirstPull|Watchlist).*|(account|settings)Modal.*)$/
/** Stand where something is still loading. */
const PLACEHOLDERS = '.ks-loading-fallback, [aria-busy="true"]:visible, [class*="ks-skeleton"]:visible'
/** Of a list that is longer, one row stands for all, as one option does. */
const LONGEST_PRESSED_LIST = 12
/** What some items open comes with its code, and would otherwise open over the next item. */
const LATE_SCREENS: [item: RegExp, screen: string][] = [
  [/Dow theory|道氏|ダウ理論|다우 이론/, '.dow-onboarding'],
  [/Training|训练|訓練|トレーニング|트레이닝/, '.training-lobby__body'],
]

/**
 * Yields the buttons that can be pressed, last first, and tidies up after each. A button is found by a number written on
 * it, since its position changes whenever another comes or goes. The data source's button is left out: it stands only
 * while a probe has failed, as one does on a busy machine.
 */
export async function* eachBarButton(page: Page, bars = BARS): AsyncGenerator<Locator> {
  const count = await page
    .locator(bars)
    .locator('button:not([aria-label^="Market data: "])')
    .evaluateAll((buttons) => buttons.map((button, index) => button.setAttribute('data-number', String(index))).length)
  for (let index = count - 1; index >= 0; index--) {
    const button = page.locator(bars).locator(`[data-number="${index}"]${PRESSABLE}:visible`)
    if ((await button.count()) === 0) continue
    // The button that resets the view needs something to reset.
    await page.evaluate(() => hostedChart.controller.zoomByDelta(2))
    yield button
    await closeLayers(page)
    await page.evaluate(() => {
      // A replay refuses the intraday view.
      workspaceState().setReplayMode(false)
      workspaceState().setChartLayout({ rows: 1, cols: 1 })
      workspaceState().setTimeframe('1d')
    })
    await waitForSeries(page)
  }
}

/**
 * Yields the items of the menu that the button has opened, last first, for the caller to press. It closes what an item
 * opened, and opens the menu again. `kind` is a selector that narrows the items.
 */
export async function* eachMenuItem(button: Locator, kind = ''): AsyncGenerator<Locator> {
  const page = button.page()
  const items = page.locator(MENU_ITEMS + kind)
  await page.locator(LAYERS).first().waitFor()
  for (let index = (await items.count()) - 1; index >= 0; index--) {
    if ((await items.count()) === 0) await button.click()
    await items.first().waitFor()
    const item = items.nth(index).and(page.locator(PRESSABLE))
    if ((await item.count()) === 0) continue
    const text = (await item.textContent()) ?? ''
    const late = LATE_SCREENS.find(([name]) => name.test(text))
    yield item
    if (late) await page.locator(late[1]).waitFor()
    await closeLayers(page)
  }
}

/**
 * Presses every button of the bars and every item of their menus. On a page with a single chart, which lacks most of the
 * product's parts, it goes through the dialogs, too.
 */
export async function pressAll(page: Page, bars: readonly string[] = [], left = ''): Promise<void> {
  // Some come after the first bars of the chart.
  for (const bar of bars) await page.locator(bar).first().waitFor()
  const pressed: string[] = []
  for await (const button of eachBarButton(page, bars.join() || undefined)) {
    if (left && (await button.and(page.locator(left)).count()) > 0) continue
    const hasMenu = (await button.getAttribute('aria-haspopup')) !== null
    await press(button)
    if (hasMenu) for await (const item of eachMenuItem(button)) await press(item)
    else if (bars.length > 0 && (await page.locator(DIALOG).isVisible())) await pressInDialog(button, pressed)
  }
}

/**
 * Presses the controls of the dialog that the button opens, last first, so that what a tab shows comes before the next
 * tab. Where a control closes the dialog, it opens that again on the same tab. What is in `pressed` is left out, and what
 * it presses is added there, since several buttons may open the same dialog.
 */
async function pressInDialog(button: Locator, pressed: string[]): Promise<void> {
  const page = button.page()
  const dialog = page.locator(DIALOG)
  const next = dialog.locator('[data-next]')
  const isIndicatorPicker = await page.locator(INDICATOR_PICKER).isVisible()
  let tab: string | undefined
  for (;;) {
    if ((await page.locator(LAYERS).count()) !== 1 || !(await dialog.isVisible())) {
      await closeLayers(page)
      await (isIndicatorPicker ? page.keyboard.press(INDICATOR_PICKER_KEYS) : button.click())
      await dialog.waitFor()
      if (tab) await dialog.locator(DIALOG_TABS).filter({ hasText: tab }).click()
    }
    await expect.poll(() => dialog.locator('[aria-busy="true"]').count()).toBe(0)
    const kind = await dialog.evaluate(markNextControl, {
      controls: DIALOG_CONTROLS,
      longestList: LONGEST_PRESSED_LIST,
      pressed,
    })
    if (!kind) return
    pressed.push(kind)
    if (await next.evaluate((control, tabs) => control.matches(tabs), DIALOG_TABS)) {
      tab = (await next.textContent())!.replace(/\d+$/, '')
    }
    // What the pointer and the focus change by themselves doesn't count.
    await next.hover()
    await next.focus()
    await press(next)
  }
}

/** In the page. Returns what tells the marked control from others, or undefined when all have been pressed. */
function markNextControl(
  dialog: Element,
  options: { controls: string; longestList: number; pressed: readonly string[] },
): string | undefined {
  dialog.querySelector('[data-next]')?.removeAttribute('data-next')
  // Settings that nobody has changed have nothing to restore.
  const controls = [...dialog.querySelectorAll(options.controls)].filter(
    (control) => control.checkVisibility() && control.textContent !== 'Restore defaults',
  )
  const placeOf = (control: Element) => `${control.parentElement!.className} > ${control.className}`
  const places = controls.map(placeOf)
  for (const control of controls.reverse()) {
    const place = placeOf(control)
    const isOneOfMany =
      control.role === 'option' || places.filter((other) => other === place).length > options.longestList
    const kind = isOneOfMany ? place : `${place}: ${(control.ariaLabel ?? control.textContent).replace(/\d+/g, '')}`
    if (options.pressed.includes(kind)) continue
    control.setAttribute('data-next', '')
    return kind
  }
  return undefined
}

/** Presses the control, and waits until something has opened or changed. */
export async function press(control: Locator): Promise<void> {
  const page = control.page()
  const name = (await control.getAttribute('aria-label')) ?? (await control.textContent())
  await control.evaluate((element) =>
    element.closest('[role="dialog"], [role="menu"]')?.setAttribute('data-pressed-in', ''),
  )
  // What arrives by itself would pass for what the press has done.
  const loading = page.locator(PLACEHOLDERS)
  await expect.poll(() => loading.count(), { message: `still loading before "${name}"` }).toBe(0)
  const before = await visibleState(page)
  await control.click()
  await expect
    .poll(
      async () => {
        const { dialog, ...rest } = await visibleState(page)
        return { ...rest, dialog: dialog ?? before.dialog }
      },
      { message: `"${name}" did nothing` },
    )
    .not.toEqual(before)
}

interface VisibleState {
  page: string
  /** What stands in the dialog of the pressed control. That it has closed does not count. */
  dialog: string | undefined
}

/**
 * What a press may change. A menu that only closes does not count, nor does anything that changes with a tick or that the
 * page loads in the background.
 */
function visibleState(page: Page): Promise<VisibleState> {
  return page.evaluate(
    ([layers, turned, uncounted]) => {
      const workspace = Object.entries(workspaceState()).filter(([key]) => !uncounted.test(key))
      const opened = [...document.querySelectorAll(layers)].filter(
        (layer) => !layer.matches('[data-pressed-in], :has([data-pressed-in])'),
      )
      const view = hostedChart.controller.getViewport().getCandleWidth()
      const tool = hostedChart.status.getState().drawings?.manager.getCurrentTool()
      const switchedOn = [
        ...document.querySelectorAll(':is([aria-expanded="true"], [aria-pressed="true"]):not([aria-haspopup])'),
      ].filter((control) => !control.closest(layers))
      const page = [
        document.documentElement.dataset['theme'],
        !!document.fullscreenElement,
        !!document.querySelector('.narrow-pane'),
        location.pathname,
        !!document.querySelector(turned),
        !!document.querySelector('.dock--bottom'),
        !!document.querySelector('.first-minute'),
        document.querySelector('.watchlist')?.textContent.replace(/\P{L}/gu, ''),
        switchedOn.map((control) => (control.ariaLabel ?? control.textContent ?? '').replace(/\d/g, '')),
        [...document.querySelectorAll('.ks-toast--success, .ks-toast--info')].map((toast) => toast.textContent),
      ]
      // A control under the pointer names its tooltip once that shows.
      const dialog = document
        .querySelector('[role="dialog"][data-pressed-in]')
        ?.innerHTML.replace(/ aria-describedby="[^"]*"|\P{L}/gu, '')
      // The other fields of an instrument come from the catalogue, some time after it was chosen.
      const withoutDetails = (_key: string, value: unknown) =>
        value && typeof value === 'object' && 'code' in value && 'market' in value ? [value.code, value.market] : value
      return { page: JSON.stringify([workspace, opened.length, view, tool, page], withoutDetails), dialog }
    },
    [LAYERS, TURNED, UNCOUNTED_FACTS] as const,
  )
}

export async function closeLayers(page: Page): Promise<void> {
  if ((await page.locator(TURNED).count()) > 0) await page.goBack()
  // A dialog whose code is still loading would open over the next button.
  await expect.poll(() => page.locator('.ks-loading-fallback').count()).toBe(0)
  await expect
    .poll(async () => {
      const layers = await page.locator(LAYERS).allTextContents()
      if (layers.length > 0) await page.keyboard.press('Escape')
      return layers
    })
    .toEqual([])
  await page.evaluate(() => document.fullscreenElement && document.exitFullscreen())
  // On a phone a button may have opened another page.
  const chartTab = page.locator('.m2-tabbar > :nth-child(2)')
  if ((await chartTab.count()) > 0) await chartTab.click()
}
