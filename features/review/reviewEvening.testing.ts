import { onTestFinished, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'

/** The review of a mainland trading day, on its evening, in an empty workspace whose requests get no answer. */
export async function openReviewEvening(day: string): Promise<void> {
  vi.useFakeTimers({ now: Date.parse(`${day}T21:00+08:00`), toFake: ['Date'] })
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  await Promise.all([speak('en'), openWorkspace()])
  useReviewWorkspaceStore.setState({ reviewDate: day, notesDate: day, reviewMarket: 'CN', holdings: [] })
}
