/*
 * Repeats the composer's text up to its last mention, marks the mentions in it, and moves the copy
 * along with the field's scrolling.
 */
import { useEffect, useRef } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import { findMentionRanges } from './mentionRanges.ts'

interface MentionMarksProps {
  text: string
  mentions: readonly Mention[]
  input: HTMLTextAreaElement | null
}

/** The grounds under the mentions of the composer's text. It lies below the field, with the same lines. */
export function MentionMarks({ text, mentions, input }: MentionMarksProps) {
  const linesRef = useRef<HTMLDivElement>(null)
  // The slices below rely on ranges in ascending order without overlap. In "ask Gold now", a range
  // from 4 to 8 gives "ask " and a marked "Gold".
  const ranges = findMentionRanges(text, mentions)
  const isShown = ranges.length > 0
  useEffect(() => {
    if (!input || !isShown) return undefined
    // Scrolling by 40 pixels shifts the copy by -40. The first call covers marks that appear in a
    // field already scrolled.
    const follow = () => void (linesRef.current!.style.translate = `0 ${-input.scrollTop}px`)
    follow()
    return listen(input, 'scroll', follow)
  }, [input, isShown])
  if (!isShown) return null
  return (
    <div className="agent-composer__marks" aria-hidden>
      <div ref={linesRef}>
        {ranges.map(({ start, end }, index) => (
          <span key={start}>
            {text.slice(ranges[index - 1]?.end ?? 0, start)}
            <mark>{text.slice(start, end)}</mark>
          </span>
        ))}
      </div>
    </div>
  )
}
