/*
 * Plays a short training run, builds its review timeline and checks the figures that the panel
 * shows at two cursor positions. The same rendered panel is moved from the first bar to the third,
 * so rows must appear and vanish with the state of the bar.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { figuresIn, miscoloredIn } from '#agent/answers/blocks/blocks.testing.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { buildReviewTimeline } from '#features/training/review/buildReviewTimeline.ts'
import { reviewOf } from '#features/training/review/review.testing.ts'
import { openTestRun, play, type TestBar } from '#packages/core/training/training.testing.ts'
import { ReviewHud } from './ReviewHud.tsx'

test('a review tells each price and result of the account, bar by bar', async () => {
  await speak('en')
  const bars: TestBar[] = [10, 10, 11, 9].map((price) => [price, price, price, price])
  const plan = { side: 'short', entryCents: 1000, stopCents: 1200, targetCents: 800, entryMode: 'next_open' } as const
  const run = play(
    openTestRun(bars),
    { type: 'set_plan', plan: { ...plan, size: 0.5 } },
    { type: 'advance' },
    { type: 'place_scale_order', scale: 'add', priceCents: 1150, fraction: 0.1 },
    { type: 'reduce', fraction: 0.5 },
    { type: 'advance' },
  )
  const timeline = buildReviewTimeline(reviewOf(run))
  const { container, rerender } = await render(<ReviewHud timeline={timeline} cursor={0} />)
  expect(figuresIn(container)).toEqual(['Position Waiting', 'Entry Next open', 'Round 0.00%', 'Question 0.00%'])
  // Half of the account is sold short at 10 and then halved, which leaves 25%. At a price of 11
  // that is a loss of 10% on a quarter, so −2.50%. Reducing at cost realizes nothing, hence no row
  // for it.
  await rerender(<ReviewHud timeline={timeline} cursor={2} />)
  expect(figuresIn(container)).toEqual([
    'Position Short 25%',
    'Cost 10.00',
    'Stop 12.00',
    'Target 8.00',
    'Add at 11.50',
    'Round −2.50%',
    'Question −2.50%',
  ])
  expect(miscoloredIn(container)).toEqual([])
})
