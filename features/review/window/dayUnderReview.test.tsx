/*
 * Renders the countdown banner and the news step side by side at a fixed time, and checks that
 * both fit the day under review. Each row sets the clock and the review date, then reads the two
 * texts from the page.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { EodCountdownBanner } from './EodCountdownBanner.tsx'
import { ReviewStepHost } from './ReviewStepHost.tsx'

// All times are on 3 March. The review of 2 March still has its news step at 08:00 but no longer
// at 18:00, when that of 3 March shows one hour left.
test.each([
  { time: '18:00', reviewDate: '2026-03-03', banner: 'Final figures in 01:00:00', isShown: true },
  { time: '21:00', reviewDate: '2026-03-03', banner: 'Final figures', isShown: true },
  { time: '08:00', reviewDate: '2026-03-02', banner: 'Final figures', isShown: true },
  { time: '18:00', reviewDate: '2026-03-02', banner: 'Final figures', isShown: false },
])('at $time, the review of $reviewDate says "$banner"', async ({ time, reviewDate, banner, isShown }) => {
  // Only Date is faked, so the timers that rendering and waiting rely on keep running. The offset
  // pins the moment, whatever zone the test machine is in.
  vi.useFakeTimers({ now: Date.parse(`2026-03-03T${time}+08:00`), toFake: ['Date'] })
  // Requests stay pending for good, so no reply can change the page during the test.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  // Registered before anything is awaited, so the clock and fetch are also restored when the case
  // fails.
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  await Promise.all([speak('en'), openWorkspace()])
  useReviewWorkspaceStore.setState({ reviewDate, reviewMarket: 'CN' })
  const { container } = await render(
    <>
      <EodCountdownBanner />
      <ReviewStepHost activeStep="news" hasTooMany={false} />
    </>,
  )
  expect({
    banner: container.querySelector('.review-header__note')?.textContent,
    step: container.querySelector('.review-step h3')?.textContent,
  }).toEqual({ banner, step: isShown ? 'What happened' : `This step is not shown for ${reviewDate}` })
})
