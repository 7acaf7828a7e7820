import type { Locator, Page } from 'playwright'
import { expect } from 'vitest'

export function button(scope: Page | Locator, name: string): Locator {
  return scope.getByRole('button', { name, exact: true })
}

/** Compares markup, so that a failure says where the focus is instead. */
export async function expectFocus(target: Locator): Promise<void> {
  const focusedInstead = () =>
    target.evaluate((element) => element !== document.activeElement && document.activeElement?.outerHTML.slice(0, 200))
  await expect.poll(focusedInstead).toBe(false)
}
