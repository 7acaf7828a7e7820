/*
 * Drives the settings dialog in a real browser page, as a user would, and then reads the stores or
 * mocks to see what was kept. `show` opens it at a given place, together with the hosts for
 * confirmations and toasts that some settings need. The stores outlive a test, so the tests set or
 * reset the state that they depend on.
 */
import '#app/kit/theme/theme.testing.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { localeStore } from '#app/i18n/i18n.ts'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import { findMiswiredControls } from '#app/kit/form/findMiswiredControls.testing.ts'
import { applyTheme } from '#app/kit/theme/applyTheme.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { keepToasts } from '#app/kit/toast/keepToasts.testing.ts'
import { ToastHost } from '#app/kit/toast/ToastHost.tsx'
import { readAlertSoundSettings } from '#features/alerts/delivery/alertSounds.ts'
import type { GpuAccelerationState } from '#packages/core/desktop/HostBridge.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { DEFAULT_SHORTCUT_BINDINGS } from '#packages/core/shortcuts/shortcutTable.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openSettings } from './openSettings.ts'
import { SettingsModal } from './SettingsModal.tsx'

// The queries below look for English labels, and the language test changes the locale.
beforeEach(() => localeStore.getState().setLocale('en'))

/**
 * The place is set before the dialog is rendered, so it opens there at once. The returned mock
 * counts how often the dialog asked to be closed.
 */
async function show(...place: Parameters<typeof openSettings>) {
  keepToasts()
  const onClose = vi.fn<() => void>()
  useAuthStore.setState({ isLoggedIn: true })
  openSettings(...place)
  await render(
    <>
      <SettingsModal open onClose={onClose} />
      <ConfirmDialog />
      <ToastHost />
    </>,
  )
  return onClose
}

const button = (name: string | RegExp) => page.getByRole('button', { name })
/** What a variable of the theme gives on the page. */
function colorOf(variable: string): string {
  // Reading the color back from an element makes the browser resolve the variable, into the same
  // notation as the other computed colors.
  document.body.style.outlineColor = `var(${variable})`
  return getComputedStyle(document.body).outlineColor
}
const custom = () => useAppStore.getState().customShortcuts

test('a key is captured, refused while it is reserved, and saved with Enter; Escape ends only the edit', async () => {
  const onClose = await show('shortcuts')
  await button(/^Edit the shortcut/)
    .first()
    .click()
  await userEvent.keyboard('{Escape}')
  await button(/^Edit the shortcut/)
    .first()
    .click()
  await userEvent.keyboard('{Control}{Enter}{Enter}')
  await expect.element(page.getByText(/^Enter: This key is reserved/)).toBeVisible()
  // It must be cancelable, or `defaultPrevented` would stay false whatever the listener did. A
  // negative `deltaY` is a turn upwards, hence the 'WheelUp' that is saved.
  const wheel = new WheelEvent('wheel', { ctrlKey: true, altKey: true, deltaY: -5, cancelable: true })
  window.dispatchEvent(wheel)
  await userEvent.keyboard('{Enter}')
  // No closing so far, though Escape and Enter were pressed: those keys went to the edit and not
  // to the dialog.
  expect({
    saved: Object.values(custom()),
    zoomsPage: !wheel.defaultPrevented,
    closed: onClose.mock.calls.length,
  }).toEqual({ saved: ['Ctrl+Alt+WheelUp'], zoomsPage: false, closed: 0 })

  // An edit is left open by going to another tab. It must end with that, or the Escape that
  // follows would be spent on it and the dialog would stay open.
  await button(/^Edit the shortcut/)
    .first()
    .click()
  await page.getByRole('tab', { name: 'Language' }).click()
  await userEvent.keyboard('{Escape}')
  expect(onClose).toHaveBeenCalledOnce()
})

test('an action that gets its default key back takes it from the other, with a warning', async () => {
  // SZ holds the default key of SH here. The whole map is replaced, which also drops the key saved
  // by the test before.
  useAppStore.setState({
    customShortcuts: { QUICK_SH_INDEX: 'Alt+F9', QUICK_SZ_INDEX: DEFAULT_SHORTCUT_BINDINGS.QUICK_SH_INDEX },
  })
  await show('shortcuts')
  await button(/^Restore the shortcut of SSE/).click()
  await expect.element(page.getByText(/SZSE.* lost /).first()).toBeVisible()
  // Neither action keeps an entry: SH is back at its default, and the entry of SZ went with the
  // key it lost.
  expect(custom()).toEqual({})
})

test('a search finds an action, whose key can be turned off and comes back when all are reset', async () => {
  await show('shortcuts')
  await page.getByLabelText('Search shortcuts').fill('sse')
  const row = page.getByRole('group', { name: /^SSE/ })
  await button(/^Turn off the shortcut of SSE/).click()
  await expect.element(row).toHaveTextContent('Not set')
  await expect.element(page.getByText('1 changed · 1 off')).toBeVisible()
  // A key that is turned off is an entry of its own in the custom shortcuts, which is why the
  // count above shows it as changed and as off.
  expect(Object.keys(custom())).toEqual(['QUICK_SH_INDEX'])
  await button('Reset all shortcuts to their defaults').click()
  await expect.element(row).not.toHaveTextContent('Not set')
  expect(custom()).toEqual({})
})

test('each theme and each zoom is taken from its own option', async () => {
  await show('appearance')
  // `querySelector` does not wait, so the controls must be there before the section is looked up.
  await expect.element(page.getByLabelText('Interface zoom')).toBeVisible()
  const section = document.querySelector('[data-setting-key="appearance"]')!
  const readSettings = () => ({ theme: useThemeStore.getState().currentTheme, zoom: useAppStore.getState().uiZoom })
  expect(await findMiswiredControls(section, readSettings)).toEqual([])
})

test('the preview of a theme has the colors that the page takes from it', async () => {
  await show('appearance')
  const tiles = page.getByRole('radiogroup', { name: 'Theme' }).getByRole('radio')
  // `all()` does not wait either. With no tiles yet, the loop would run zero times and the test
  // would pass without a check.
  await expect.element(tiles.first()).toBeVisible()
  for (const tile of tiles.all()) {
    await tile.click()
    // Puts the chosen theme on the page, so that the variables read below are those of the tile
    // just clicked.
    applyTheme(useThemeStore.getState().currentTheme)
    const sample = tile.element().querySelector('svg')!
    const line = sample.querySelector('[fill="none"]')!
    const drawn = { ground: getComputedStyle(sample).backgroundColor, line: getComputedStyle(line).stroke }
    // Inside the loop this name hides the imported `page`, so locators have to be made above it.
    const page = { ground: colorOf('--ks-ds-s-bg-canvas'), line: colorOf('--ks-ds-s-accent') }
    expect(drawn).toEqual(page)
  }
})

test('the arrow keys choose the theme beside the current one', async () => {
  await show('appearance')
  const tiles = page.getByRole('radiogroup', { name: 'Theme' }).getByRole('radio')
  // Gives the keys a known start, whatever theme an earlier test has left.
  await tiles.first().click()
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(tiles.nth(1)).toBeChecked()
  await expect.element(tiles.nth(1)).toHaveFocus()
})

test('each choice of how this device announces an alert is kept in a setting of its own', async () => {
  const agent = vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('KestruneDesktop')
  // Registered at once, so the user agent is also restored when an assertion fails.
  onTestFinished(() => agent.mockRestore())
  await show('alerts')
  await expect.element(page.getByRole('switch', { name: /tray icon/ })).toBeVisible()
  const dialog = page.getByRole('dialog').element()
  expect(await findMiswiredControls(dialog, readAlertSoundSettings)).toEqual([])
})

test('each language is taken from its own option', async () => {
  await show('language')
  // Each option is found by the language's own name for itself, which holds while the labels
  // around it change. English comes last, so that each click is a real change from the locale
  // before.
  const locales = { 繁體中文: 'zh-TW', 日本語: 'ja', 한국어: 'ko', 简体中文: 'zh-CN', English: 'en' }
  for (const [name, locale] of Object.entries(locales)) {
    await page.getByRole('radio', { name }).click()
    await expect.poll(() => localeStore.getState().locale).toBe(locale)
  }
})

test('the dialog scrolls to the setting that it was opened for', async () => {
  // A low page, so that the language setting would lie out of view without scrolling.
  await page.viewport(1000, 400)
  await show('appearance', 'language')
  await expect.element(page.getByRole('heading', { name: /^Language/ })).toBeInViewport()
})

test('a drawing conflict is resolved only after a confirmation that still applies, and a failure is shown', async () => {
  // It rejects each time, so both later attempts reach the failure path and the conflict stays in
  // the list.
  const resolveDrawingSyncConflict = vi
    .fn<() => Promise<void>>()
    .mockRejectedValue(new Error('The cloud changed again'))
  useDrawingsStore.setState({ drawingSyncConflicts: ['SH:600519', 'SZ:000001'], resolveDrawingSyncConflict })
  await show()
  const question = page.getByRole('dialog', { name: /^Drawings · / })
  const failure = page.getByText('The cloud changed again')
  const confirm = async (choice: string, told: string) => {
    await expect.element(question).toHaveTextContent(told)
    // Searched within the question, because the button behind it that opened it has the same name.
    await question.getByRole('button', { name: choice }).click()
  }
  const useCloud = () => confirm("Use the cloud's", "The cloud's drawings replace those on this device")
  await button("Use the cloud's").first().click()
  // The first conflict disappears while its question is still open. Confirming it now must do
  // nothing, which the list of calls at the end proves: it has no entry for SH:600519.
  useDrawingsStore.setState({ drawingSyncConflicts: ['SZ:000001'] })
  await useCloud()
  await expect.element(question).not.toBeInTheDocument()
  await button("Use the cloud's").click()
  await useCloud()
  await expect.element(failure).toBeVisible()
  await button("Keep this device's").click()
  // The old failure goes as soon as the next question is opened, before it is answered.
  await expect.element(failure).not.toBeInTheDocument()
  await confirm("Keep this device's", "This device's drawings replace those in the cloud")
  await expect
    .poll(() => resolveDrawingSyncConflict.mock.calls)
    .toEqual(['remote', 'local'].map((side) => ['SZ:000001', side]))
})

test('a desktop window can do without the graphics card from its next start on', async () => {
  const state: GpuAccelerationState = { crashCount: 3, disabled: true, disabledBy: 'auto', updatedAt: '' }
  const set = vi.fn(async (isEnabled: boolean) => ({ ...state, disabled: !isEnabled, disabledBy: null }))
  // The bridge must be in place before the dialog is rendered, since the setting is read from it.
  vi.stubGlobal('desktopBridge', { gpuAccelerationGet: async () => state, gpuAccelerationSet: set })
  await show('appearance')
  const control = page.getByRole('switch', { name: 'Hardware acceleration' })
  await expect.element(page.getByText(/repeated crashes/)).toBeVisible()
  await control.click()
  await expect.element(control).toBeChecked()
  expect(set.mock.calls).toEqual([[true]])
  // This refusal arrives as a resolved value with an `error`, not as a rejection, and for one call
  // only.
  set.mockResolvedValueOnce({ error: 'Read-only' } as never)
  await control.click()
  await expect.element(page.getByText('Failed to save the hardware acceleration setting')).toBeVisible()
  // The switch keeps showing the last state that was really saved, not the one that was clicked.
  await expect.element(control).toBeChecked()
  vi.unstubAllGlobals()
})
