import { createRequire } from 'node:module'
import type axeCore from 'axe-core'
import type { Page } from 'playwright'
import type { ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import { settle } from './tours.ts'

declare const axe: typeof axeCore

const AXE_PATH = createRequire(import.meta.url).resolve('axe-core/axe.min.js')

/** Only contrast depends on the theme, so the other rules run once. */
const CONTRAST: axeCore.RunOptions = { runOnly: ['color-contrast'] }
/**
 * The warm themes share most of their rules with the classic ones, so each screen is seen in one of the two. Its name says
 * in which, so that a screen that fails does so in every run.
 */
const WARM_THEMES = ['eye-light', 'eye-dark'] as const

/** Pass it as a page's `prepare`. The page's content policy would refuse a script tag. */
export function loadAxe(page: Page): Promise<unknown> {
  return page.addInitScript({ path: AXE_PATH })
}

/** Returns axe-core's serious and critical findings in the page as it stands, in a light, a dark and a warm theme. */
export async function findBarriers(page: Page, screen: string): Promise<string[]> {
  const barriers: string[] = []
  const passes: { theme: ThemeId; options: axeCore.RunOptions }[] = [
    { theme: WARM_THEMES[screen.length % 2]!, options: CONTRAST },
    { theme: 'classic-light', options: CONTRAST },
    { theme: 'classic-dark', options: {} },
  ]
  for (const { theme, options } of passes) {
    await page.evaluate((id) => workspaceState().setTheme(id), theme)
    await page.locator(`html[data-theme-id="${theme}"]`).waitFor({ state: 'attached' })
    // The code editor gives its words the new colours in the next frame, which comes late on a busy machine.
    await settle(page)
    barriers.push(...(await page.evaluate(runAxe, options)))
  }
  return barriers
}

/** Runs in the page. */
async function runAxe(options: axeCore.RunOptions): Promise<string[]> {
  // Text that is fading in has less contrast than it will have.
  const endless = (animation: Animation) => animation.effect?.getComputedTiming().endTime === Infinity
  for (const animation of document.getAnimations()) if (!endless(animation)) animation.finish()
  // What lies behind a modal dialog has been examined before it opened.
  const scope = [...document.querySelectorAll('[aria-modal="true"], [role="menu"]')].at(-1) ?? document
  const { violations } = await axe.run(scope, { ...options, resultTypes: ['violations'], elementRef: true })
  return violations.flatMap(({ id, nodes }) =>
    nodes
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .map(({ element, failureSummary }) => {
        const place = element?.closest('[class]')?.getAttribute('class')
        return `${id}: <${element?.localName}> in "${place}"${element?.ariaLabel ? `, "${element.ariaLabel}"` : ''}. ${failureSummary?.split('\n')[1]?.trim()}`
      }),
  )
}
