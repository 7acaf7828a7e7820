import { useMemo, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import './citations.css'

const REFERENCE = /\[(ref-[\w-]{1,120})\]/g

/** The evidence that a text refers to, in the order of first use. A citation's number is its place in this list. */
export function citedEvidenceIds(text: string): string[] {
  return [...new Set(Array.from(text.matchAll(REFERENCE), ([, id]) => id!))]
}

/**
 * The function stays the same while the text only grows by words, so that its lines are not rendered again. The numbers
 * go on from those of the web pages that the answer cites.
 */
export function useEvidenceCitations(text: string, onOpen?: (evidenceId: string) => void, webReferences = 0) {
  const cited = citedEvidenceIds(text).join(' ')
  return useMemo(() => {
    const ids = cited.split(' ')
    return (evidenceId: string): ReactNode => (
      <Citation number={webReferences + ids.indexOf(evidenceId) + 1} onOpen={onOpen && (() => onOpen(evidenceId))} />
    )
  }, [cited, onOpen, webReferences])
}

export function Citation({ number, onOpen }: { number: number; onOpen?: (() => void) | undefined }) {
  const { t } = useI18n()
  if (!onOpen) return <span className="citation">{number}</span>
  return (
    <button
      type="button"
      className="citation"
      aria-label={t('chartAgent.answer.citation', { number })}
      onClick={onOpen}
    >
      {number}
    </button>
  )
}
