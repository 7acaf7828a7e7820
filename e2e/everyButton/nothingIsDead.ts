import { test } from 'vitest'
import type { PageOptions } from '#e2e/harness/openPage.ts'
import { pressAll } from './frameButtons.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'

/** A page with a single chart has few parts, and must not offer the others. */
const SINGLE_CHART_BARS = ['.chart-only__bar', '.indicator-panel__header']
/** Some hundred buttons take minutes on a busy machine. */
const TIMEOUT_MS = 1_200_000

/**
 * Every button and menu item of the frame does something. The buttons are painted from the tables of `workbench/places/`,
 * so a new row is pressed here without further work. Each way to open the workbench has a test file of its own, since the
 * files share the cores.
 */
export function nothingIsDead(name: string, options: PageOptions = {}, path?: string): void {
  test(`nothing is dead, ${name}`, { timeout: TIMEOUT_MS }, async () => {
    const page = await openWorkbench(path, { ...options, reducedMotion: 'reduce' })
    await pressAll(page, path ? SINGLE_CHART_BARS : undefined)
  })
}
