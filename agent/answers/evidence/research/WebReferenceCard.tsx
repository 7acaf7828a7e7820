/*
 * Shows one web search: the query as title, a line saying that only summaries were read, and a
 * numbered list of the pages found. Each page's number is firstNumber plus its place in the list,
 * and its anchor is built from that same number. The caller has to count the items of earlier
 * searches, or numbers and anchors would repeat within a turn.
 */
import { readingTimeText } from '#agent/answers/evidence/cards/evidenceTimes.ts'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { evidenceAnchorId, webReferenceId } from '#agent/answers/evidence/evidenceAnchors.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { WebEvidence } from '#packages/core/agent/Turn.ts'
import { SourceFacts, SourceTitle } from './SourceLine.tsx'

/**
 * Counted in Unicode code points, not in UTF-16 units.
 */
const SNIPPET_LENGTH = 180

interface WebReferenceCardProps {
  turnId: string
  evidence: WebEvidence
  /** Of its items: they are numbered through all searches of the answer. */
  firstNumber: number
}

/** Pages that a search has found. Only their summaries were read. */
export function WebReferenceCard({ turnId, evidence, firstNumber }: WebReferenceCardProps) {
  const { t } = useI18n()
  const { query, source, retrievedAt, scopeNote, items } = evidence
  const title = t('chartAgent.research.webTitle', { query })
  return (
    <MarketEvidenceFrame turnId={turnId} item={{ id: evidence.id }} title={title} aria-label={title}>
      <Tooltip content={t('chartAgent.research.readAt', { time: readingTimeText(retrievedAt) })}>
        <p>{t('chartAgent.research.webSummaryOnly', { source })}</p>
      </Tooltip>
      {scopeNote.trim() && <p>{scopeNote}</p>}
      <ol className="evidence__lines">
        {items.map(({ id, title: name, url, snippet, publishedAt }, index) => {
          // Made from the running number, not from the item's own id, which only appears in the
          // tooltip. With a firstNumber of 6, the third item is number 8, both in the visible text
          // and in its anchor.
          const referenceId = webReferenceId(firstNumber + index)
          return (
            <li
              key={referenceId}
              id={evidenceAnchorId(turnId, referenceId)}
              tabIndex={-1}
              data-evidence-id={referenceId}
            >
              [{firstNumber + index}]{' '}
              <SourceTitle title={name} url={url} tooltip={t('chartAgent.research.webSourceTitle', { id })} />
              <SourceFacts
                url={url}
                noLink={t('chartAgent.research.noValidLink')}
                facts={[cutSnippet(snippet), publishedAt]}
              />
            </li>
          )
        })}
      </ol>
    </MarketEvidenceFrame>
  )
}

function cutSnippet(snippet: string): string {
  // Array.from splits by code point, so the cut cannot halve a surrogate pair, as slicing the
  // string could. A text of 180 characters stays whole; one of 181 keeps 180 and gets an ellipsis.
  const characters = Array.from(snippet)
  return characters.length > SNIPPET_LENGTH ? `${characters.slice(0, SNIPPET_LENGTH).join('')}…` : snippet
}
