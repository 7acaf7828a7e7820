import { useEffect, useEffectEvent, useRef, useState, type KeyboardEvent } from 'react'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { joinLines } from '#packages/core/records/joinLines.ts'
import { registerNoteEditFlush } from '#state/review/pendingNoteEdits.ts'

interface DraftOptions {
  /**
   * Also saves in a pause of the typing, for longer texts. Escape then drops nothing. Lines that arrive from another
   * device meanwhile stay.
   */
  savesInPauses?: boolean
}

const PAUSE_MS = 800

/**
 * A field that is saved when it is left, by Enter, and before another day or market is shown, so that a text stays with
 * the day that it was typed for.
 */
export function useDraft(saved: string, save: (text: string) => void, { savesInPauses = false }: DraftOptions = {}) {
  const [draft, setDraft] = useState<string | null>(null)
  // A flush may come before the last key has been rendered, and a second one before the first has.
  const latest = useRef<string | null>(null)
  const madeFrom = useRef(saved)

  function change(text: string | null): void {
    if (latest.current === null) madeFrom.current = saved
    latest.current = text
    setDraft(text)
  }
  function commit(): void {
    if (latest.current === null) return
    const text = savesInPauses ? joinLines(saved, latest.current, madeFrom.current) : latest.current
    change(null)
    if (text !== saved) save(text)
  }
  const commitLatest = useEffectEvent(commit)
  useEffect(() => {
    const release = registerNoteEditFlush(() => commitLatest())
    return () => {
      release()
      commitLatest()
    }
  }, [])
  useEffect(() => {
    if (!savesInPauses || draft === null) return undefined
    const pause = setTimeout(() => commitLatest(), PAUSE_MS)
    return () => clearTimeout(pause)
  }, [savesInPauses, draft])

  return {
    value: draft ?? saved,
    onChange: ({ target }: { target: { value: string } }) => change(target.value),
    onBlur: commit,
    onKeyDown(event: KeyboardEvent) {
      if (savesInPauses || isComposingKeyEvent(event)) return
      if (event.key === 'Enter') commit()
      if (event.key !== 'Escape' || latest.current === null) return
      // The window's own Escape would put the window away.
      event.preventDefault()
      change(null)
    },
  }
}
