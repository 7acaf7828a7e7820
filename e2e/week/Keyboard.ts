import type { Locator, Page } from 'playwright'
import { expect } from 'vitest'

/** Nobody presses a key more often than this to get from one thing to the next. */
const MOST_PRESSES = 40

/** A person without a mouse, for whom a control exists only if a few keys lead to it. */
export class Keyboard {
  constructor(private readonly page: Page) {}

  /** Presses the key until the control has the focus. */
  async reach(control: Locator, key = 'Tab'): Promise<void> {
    await control.first().waitFor()
    const passed: string[] = []
    while (!(await control.evaluateAll((found) => found.some((element) => element === document.activeElement)))) {
      expect(passed.length, `passed on the way:\n${passed.join('\n')}`).toBeLessThan(MOST_PRESSES)
      await this.page.keyboard.press(key)
      passed.push(await this.page.evaluate(() => document.activeElement!.outerHTML.slice(0, 100)))
    }
  }

  /** Reaches the control and presses it. */
  async choose(control: Locator, key?: string): Promise<void> {
    await this.reach(control, key)
    await this.page.keyboard.press('Enter')
  }

  /** Reaches the field and types into it. A date is typed as its parts stand there: month, day and year. */
  async fill(field: Locator, text: string): Promise<void> {
    await this.reach(field)
    await this.page.keyboard.type(text)
  }

  /** Waits until the focus is on a control, which it must be again when something has closed or given way. */
  async expectPlace(): Promise<void> {
    await expect.poll(() => this.page.evaluate(() => document.activeElement !== document.body)).toBe(true)
  }
}
