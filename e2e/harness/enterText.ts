import type { Locator } from 'playwright'

/**
 * Fills a field and presses Enter there. A dialog or a sheet takes the focus in the frame after it could first be seen, and
 * a key that is pressed on the page would then miss the field.
 */
export async function enterText(field: Locator, text: string): Promise<void> {
  await field.fill(text)
  await field.press('Enter')
}
