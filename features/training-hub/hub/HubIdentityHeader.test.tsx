/*
 * Opens and closes a long bio in a real browser and checks by its measured height whether all of
 * it shows.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { parseUserPage } from '#features/training-hub/model/hubModel.ts'
import './hub.css'
import { HubIdentityHeader } from './HubIdentityHeader.tsx'

test('what a player has written about themselves shows in part, and as a whole on request', async () => {
  await speak('en')
  // The sentence has 22 characters with its space; seven times makes 154, too long for the folded
  // bio at 200 px.
  const player = parseUserPage({ userId: 'ada', name: 'Ada', isSelf: true, bio: 'I wait for the close. '.repeat(7) })
  await render(
    <div style={{ width: 200 }}>
      <HubIdentityHeader page={player} />
    </div>,
  )
  const bio = document.querySelector<HTMLElement>('.hub-bio')!
  // One pixel of tolerance absorbs rounding of the two heights.
  const isWhole = () => bio.scrollHeight <= bio.clientHeight + 1
  // The order matters, as "Less" appears only after "More" was pressed.
  for (const [name, next] of [
    ['More', true],
    ['Less', false],
  ] as const) {
    await page.getByRole('button', { name }).click()
    await expect.poll(isWhole).toBe(next)
  }
})
