// Every button and menu item of the frame does something. The buttons are painted from the tables of
// `workbench/places/`, so a new row is pressed here without further work.
import { test } from 'vitest'
import { PHONE, type PageOptions } from '#e2e/harness/openPage.ts'
import { eachBarButton, eachMenuItem, press } from './frameButtons.ts'
import { openWorkbench } from './openWorkbench.ts'

/** Some hundred buttons take minutes on a busy machine. */
const TIMEOUT_MS = 1_200_000

test.each<{ name: string; options: PageOptions }>([
  { name: 'signed in', options: {} },
  { name: 'signed out', options: { account: undefined } },
  { name: 'on a phone', options: PHONE },
])('nothing is dead, $name', { timeout: TIMEOUT_MS }, async ({ options }) => {
  const page = await openWorkbench('/', { ...options, reducedMotion: 'reduce' })
  for await (const button of eachBarButton(page)) {
    const hasMenu = (await button.getAttribute('aria-haspopup')) !== null
    await press(button)
    if (hasMenu) for await (const item of eachMenuItem(button)) await press(item)
  }
})
