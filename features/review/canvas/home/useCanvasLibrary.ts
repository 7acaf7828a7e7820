/*
 * Reads the canvas library on mount, when the language changes and when `reload` is called. A
 * failure sets `failed` and the code beside whatever library is at hand, so callers must check
 * both to tell "nothing to show" from "out of date".
 */
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import type { ReviewCanvasLibrary } from '#packages/core/canvas/ReviewCanvas.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { parseReviewApiError } from '#state/review/model/reviewErrors.ts'

interface LibraryState {
  library: ReviewCanvasLibrary | null
  failed: boolean
  errorCode: string | null
}

/** What canvases can be made of. The last library stays while a newer one can't be read. */
export function useCanvasLibrary() {
  const { locale } = useI18n()
  const [attempt, setAttempt] = useState(0)
  const [state, setState] = useState<LibraryState>({ library: null, failed: false, errorCode: null })
  useEffect(() => {
    return readThroughOutage(
      () => reviewCanvasApi.library({ fresh: true }),
      (library) => setState({ library, failed: false, errorCode: null }),
      (failure) => {
        const errorCode = parseReviewApiError(failure).code
        setState(({ library }) => ({ library, failed: true, errorCode }))
      },
    )
  }, [attempt, locale])
  // Clears `failed` so that callers show loading again, but keeps `errorCode` until the next
  // answer. A feature that is off thus does not seem to be on in between.
  const reload = () => {
    setState((known) => ({ ...known, failed: false }))
    setAttempt((count) => count + 1)
  }
  return { ...state, reload }
}
