// Every button and menu item of the frame does something. The buttons are painted from the tables of
// `workbench/places/`, so a new row is pressed here without further work.
import { test } from 'vitest'
import { PHONE, type PageOptions } from '#e2e/harness/openPage.ts'
import { pressAll } from './frameButtons.ts'
import { openWorkbench } from './openWorkbench.ts'

/** A page with a single chart has few parts, and must not offer the others. */
const SINGLE_CHART_BARS = ['.chart-only__bar', '.indicator-panel__header']
/** Some hundred buttons take minutes on a busy machine. */
const TIMEOUT_MS = 1_200_000

test.each<{ name: string; options: PageOptions; path?: string; bars?: string[] }>([
  { name: 'signed in', options: {} },
  { name: 'signed out', options: { account: undefined } },
  { name: 'on a phone', options: PHONE },
  { name: 'in a chart tab', options: {}, path: '/?mode=chart', bars: SINGLE_CHART_BARS },
  {
    name: 'in a chart tab, signed out',
    options: { account: undefined },
    path: '/?mode=chart',
    bars: SINGLE_CHART_BARS,
  },
  { name: 'in an embedded chart', options: { account: undefined }, path: '/?mode=embed', bars: SINGLE_CHART_BARS },
])('nothing is dead, $name', { timeout: TIMEOUT_MS }, async ({ options, path, bars }) => {
  const page = await openWorkbench(path, { ...options, reducedMotion: 'reduce' })
  await pressAll(page, bars)
})
