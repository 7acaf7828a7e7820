import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { parseColorRgb, toHex } from '#packages/core/theme/colorText.ts'
import type { ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import { resolveThemeId, themeModeOf, type ThemeMode } from './themeIds.ts'
import { themeVariables, type CustomColors, type ThemeOverrides } from './themeVariables.ts'

/** Read by public/themeBoot.js, which paints the next visit's first frame. */
const BOOT_MIRROR_KEY = 'ks:boot-theme'
/** The variables that the boot script sets inline. Once a theme is applied, the stylesheet derives them instead. */
const BOOT_VARIABLES = ['--ks-boot-canvas', '--ks-boot-seam', '--ks-boot-ring', '--ks-boot-ring-active']

const log = createLogger('theme')
const listeners = new Set<() => void>()

/** Restyles the page through the variables of its root; no component has to render for that. */
export function applyTheme(id: string, customColors: CustomColors = {}, overrides?: ThemeOverrides): void {
  const themeId = resolveThemeId(id)
  const mode = themeModeOf(themeId)
  const variables = themeVariables(themeId, customColors, overrides)
  const root = document.documentElement
  markRoot(root, themeId, mode)
  for (const name of BOOT_VARIABLES) root.style.removeProperty(name)
  for (const [name, value] of Object.entries(variables)) root.style.setProperty(name, value)
  // The boot script takes only the "#" form.
  const hexOf = (name: string) => toHex(parseColorRgb(variables[name]!)!)
  const background = hexOf('--ks-ds-s-bg-canvas')
  // The browser gives this colour to its own part of the title bar. Beside each change of it, a desktop window shows the
  // page's address for some seconds, which moves the controls. So the boot script sets the same one.
  const frame = hexOf('--ks-ds-s-bg-default')
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', frame)
  writeBootMirror({ mode, themeId, background, frame })
  for (const listener of Array.from(listeners)) listener()
}

/** Calls the listener after each theme change. It is for code that draws the theme's colours on a canvas. */
export function onThemeApplied(listener: () => void): Release {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

function markRoot(root: HTMLElement, themeId: ThemeId, mode: ThemeMode): void {
  root.setAttribute('data-theme', mode)
  root.setAttribute('data-theme-id', themeId)
  const idClasses = Array.from(root.classList).filter((name) => name.startsWith('theme-id-'))
  root.classList.remove('theme-dark', 'theme-light', ...idClasses)
  root.classList.add(`theme-${mode}`, `theme-id-${themeId}`)
}

function writeBootMirror(mirror: { mode: ThemeMode; themeId: ThemeId; background: string; frame: string }): void {
  try {
    localStorage.setItem(BOOT_MIRROR_KEY, JSON.stringify(mirror))
  } catch (error) {
    log.warn('The start-up colors could not be stored.', error)
  }
}
