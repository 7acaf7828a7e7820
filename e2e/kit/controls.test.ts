/*
 * Checks the shared controls in a real browser: the colours of the first frame, names and focus
 * rings, alignment, touch areas, and that no state shifts the layout. The first two tests open the
 * product with its scripts blocked, and the others open the showcase page of the kit. Most compare
 * measured boxes or computed styles, and the last also takes a picture of each forced state.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openProduct, openShowcase, PHONE, photograph } from '#e2e/harness/openPage.ts'

/**
 * Used for measuring and for forcing states alike, so both work on the same controls.
 */
const CONTROLS = 'main :is(button, input, select, textarea):enabled'

test('the first frame has the last visit’s theme, and the page code keeps it', async () => {
  const mirror = JSON.stringify({ mode: 'light', themeId: 'eye-light', background: '#f5f1e9' })
  const choice = JSON.stringify({ state: { currentTheme: 'eye-light' }, version: 0 })
  const ground = (page: Page) => page.evaluate(() => getComputedStyle(document.documentElement).backgroundColor)
  const page = await openProduct('/', {
    // Init scripts run again at every load, so the stored values are there after the reload too.
    // With the script files aborted, just what the HTML itself brings can colour the first frame.
    async prepare(page) {
      await page.addInitScript((text) => localStorage.setItem('ks:boot-theme', text), mirror)
      await page.addInitScript((text) => localStorage.setItem('kestrune___web__:theme-store', text), choice)
      await page.route('**/assets/*.js', (route) => route.abort())
    },
  })
  // The same colour as in the mirror: f5 is 245, f1 is 241 and e9 is 233.
  expect(await ground(page)).toBe('rgb(245, 241, 233)')
  await page.unrouteAll()
  await page.reload()
  // The shell appears once the page code has run, so the second check sees the colour which that
  // code has set.
  await page.locator('.app-shell-frame').waitFor()
  expect(await ground(page)).toBe('rgb(245, 241, 233)')
})

// Broken JSON, valid JSON that is no object, and an object with unusable values.
test.each(['{', 'null', '{"themeId":"EYE","background":"red"}'])(
  'the stored start-up colours %s give a dark first frame',
  async (text) => {
    const page = await openProduct('/', {
      async prepare(page) {
        await page.addInitScript((text) => localStorage.setItem('ks:boot-theme', text), text)
        await page.route('**/assets/*.js', (route) => route.abort())
      },
    })
    // The root element has just its language, so nothing of the stored text has reached it.
    expect(await page.evaluate(() => document.documentElement.getAttributeNames())).toEqual(['lang'])
  },
)

test('every control has a name, and every stop of the Tab key shows a ring', async () => {
  const page = await openShowcase('kit?theme=eye-dark', { edition: 'global' })
  await page.getByText('Not investment advice').waitFor()
  const unnamed =
    /- (button|textbox|spinbutton|checkbox|switch|combobox|radio|radiogroup|tab|tablist)( \[.*\])?(:.*)?$/gm
  // A snapshot writes the name in quotes after the role. `- button "Save"` does not match, while
  // `- button [pressed]` or a bare `- button` does.
  expect((await page.locator('body').ariaSnapshot()).match(unnamed)).toBeNull()

  const stops: { control: string; hasRing: boolean }[] = []
  // Ends when the focus is back on the body, after the last stop.
  for (;;) {
    await page.keyboard.press('Tab')
    const stop = await page.evaluate(() => {
      const focused = document.activeElement!
      if (focused === document.body) return null
      // A ring may be drawn by the control itself, its parent, its next sibling or its ::before,
      // so all four are looked at.
      const drawings = [focused, focused.parentElement, focused.nextElementSibling].filter((near) => near !== null)
      const styles = [...drawings.map((near) => getComputedStyle(near)), getComputedStyle(focused, '::before')]
      return {
        control: focused.outerHTML,
        hasRing: styles.some((style) => style.outlineStyle !== 'none' && style.opacity !== '0'),
      }
    })
    if (!stop) break
    stops.push(stop)
  }
  // Without this, a loop that ended at once would pass with an empty list.
  expect(stops.length).toBeGreaterThan(50)
  expect(stops.filter((stop) => !stop.hasRing)).toEqual([])
})

test.each(['100', '125'])('controls of one size line up to the pixel at zoom %s', async (zoom) => {
  const page = await openShowcase(`kit?zoom=${zoom}&lang=ja`, { viewport: { width: 1920, height: 1080 } })
  const rows = page.getByRole('region', { name: 'Sizes' }).locator('.kit-row__items')
  await rows.first().waitFor()
  // Each row yields the number of different pairs of top and bottom edges. One means that all its
  // controls start and end at the same height.
  const edgesByRow = await rows.evaluateAll((rows) =>
    rows.map(
      (row) =>
        new Set(
          [...row.children]
            .map((control) => control.getBoundingClientRect())
            .map(({ top, bottom }) => `${top} ${bottom}`),
        ).size,
    ),
  )
  expect(edgesByRow).toEqual([1, 1, 1])
})

test('a finger works the small controls, also from just beside them', async () => {
  const page = await openShowcase('kit?phone=1', PHONE)
  const chip = page.getByRole('group', { name: 'One market' }).getByRole('button', { name: 'Stocks' })
  await chip.scrollIntoViewIfNeeded()
  const box = (await chip.boundingBox())!
  // Five pixels above the upper edge, so this works just when the touch area is larger than the
  // visible chip.
  await page.touchscreen.tap(box.x + box.width / 2, box.y - 5)
  await expect.poll(() => chip.getAttribute('aria-pressed')).toBe('true')
  await page.getByRole('switch', { name: 'Log' }).tap()
  await expect.poll(() => page.getByRole('switch', { name: 'Log' }).isChecked()).toBe(true)
  await page.getByRole('button', { name: 'Clear' }).tap()
  await expect.poll(() => page.getByRole('textbox', { name: 'Search name or code' }).inputValue()).toBe('')
})

test('hover, press and focus move nothing', async () => {
  const page = await openShowcase('kit?theme=eye-dark', { reducedMotion: 'reduce', deviceScaleFactor: 2 })
  await page.locator('canvas').waitFor()
  // A font that arrives later changes the width of every text.
  await page.evaluate(() => document.fonts.ready.then(() => undefined))
  const boxes = () =>
    page
      .locator(CONTROLS)
      .evaluateAll((controls) => controls.map((control) => control.getBoundingClientRect().toJSON()))
  const atRest = await boxes()
  const tools = await page.context().newCDPSession(page)
  // Asking for the document also switches on the DOM domain, which CSS.enable needs.
  const { root } = await tools.send('DOM.getDocument')
  await tools.send('CSS.enable')
  const { nodeIds } = await tools.send('DOM.querySelectorAll', { nodeId: root.nodeId, selector: CONTROLS })
  // Each call replaces the forced classes of the node, so the states do not add up.
  for (const state of ['hover', 'active', 'focus-visible']) {
    await Promise.all(
      nodeIds.map((nodeId) => tools.send('CSS.forcePseudoState', { nodeId, forcedPseudoClasses: [state] })),
    )
    expect(await boxes(), state).toEqual(atRest)
    await photograph(page, `kit/state-${state}`, { fullPage: true })
  }
})
