import type { Page } from 'playwright'

/** A finger that lifts at speed flings the list, and the browser takes the next tap for the one that stops it. */
const REST_MS = 120

/** Draws a finger over the page as a phone's browser reports it, scrolling included. */
export async function dragFinger(
  page: Page,
  from: { x: number; y: number },
  by: { x?: number; y?: number },
  restMs = REST_MS,
) {
  const session = await page.context().newCDPSession(page)
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', share = 0) => {
    const point = { x: from.x + share * (by.x ?? 0), y: from.y + share * (by.y ?? 0) }
    return session.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [point] })
  }
  // On a busy machine, a finger that begins to move with the next command would count as a long press.
  await Promise.all([send('touchStart'), send('touchMove', 0.1)])
  for (const share of [0.4, 0.7, 1]) await send('touchMove', share)
  await page.waitForTimeout(restMs)
  await send('touchMove', 1)
  await send('touchEnd')
  await session.detach()
}
