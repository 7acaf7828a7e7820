// The optimiser before, during and after a sweep, and with a walk-forward report.
import { test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { AVERAGES_WITH_INPUTS, openOptimizer, setRange } from './optimizerJourney.ts'

const WIDE = { width: 1440, height: 900 }
const NARROW = { width: 420, height: 860 }
/**
 * Five minutes, used both as the limit of the whole test and for the waits inside it, since a
 * sweep may outlast the usual limits.
 */
const PATIENTLY = { timeout: 300_000 }

/** It knows each week's close on the week's first day, so its report is as good as one can be. */
const SEER = AVERAGES_WITH_INPUTS.replace('ta.crossover(fast, slow)', 'ahead > close')
  .replace('ta.crossunder(fast, slow)', 'ahead <= close')
  .replace(
    'slow = ',
    'ahead = request.security(syminfo.tickerid, "W", close, lookahead = barmerge.lookahead_on)\nslow = ',
  )

// A slow step of 2 gives 21 slow lengths from 20 to 60, while 30 gives two, 20 and 50. With three
// fast lengths and two kinds of average that is 126 combinations against 12.
test.each([
  { theme: 'classic-dark', language: 'en', code: AVERAGES_WITH_INPUTS, viewport: WIDE, slowStep: 2 },
  { theme: 'classic-light', language: 'zh-CN', code: SEER, viewport: WIDE, slowStep: 30 },
  { theme: 'eye-dark', language: 'zh-CN', code: AVERAGES_WITH_INPUTS, viewport: NARROW, slowStep: 30 },
  { theme: 'eye-light', language: 'en', code: SEER, viewport: NARROW, slowStep: 30 },
] as const)('$theme, $language', PATIENTLY, async ({ theme, language, code, viewport, slowStep }) => {
  // The page opens wide whatever the row says. The way to the optimiser is walked at that size,
  // and the narrow one is set once the dialog is open.
  const page = await openWorkbench('/', { viewport: WIDE, language, deviceScaleFactor: 1 })
  const shoot = (name: string) => photograph(page, `optimizer/${theme}-${name}`, { animations: 'disabled' })
  await page.evaluate((id) => workspaceState().setTheme(id), theme)
  const dialog = await openOptimizer(page, code)
  await page.setViewportSize(viewport)
  // Two run areas are addressed by position: 0 starts the sweep and 1 the walk-forward check.
  const start = (index: number) => dialog.locator('.optimizer__run > button:first-child').nth(index).click()
  // The fast length has a minimum of 2 in the script, so a range starting at 1 is photographed as
  // one that is not allowed. The next call sets it right, to 4, 8 and 12.
  await setRange(dialog, 0, [1, 12, 4])
  await shoot('ranges')

  await setRange(dialog, 0, [4, 12, 4])
  await setRange(dialog, 1, [20, 60, slowStep])
  await dialog.getByRole('checkbox').last().check()
  await start(0)
  // Nothing is waited for here, because the picture is meant to catch the sweep under way.
  await shoot('running')
  await dialog.locator('.optimizer__summary').waitFor(PATIENTLY)
  await shoot('results')

  // Slow lengths of 20, 40 and 60 replace the earlier ones, which makes 3 × 3 × 2 = 18
  // combinations for the check.
  await setRange(dialog, 1, [20, 60, 20])
  await start(1)
  await dialog.locator('.walk-forward').waitFor(PATIENTLY)
  await shoot('walk-forward')
})
