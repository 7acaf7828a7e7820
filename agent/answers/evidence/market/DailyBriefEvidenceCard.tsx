/*
 * Lists up to five daily briefs in the order they arrive in, each with its date, session, title,
 * summary and, where it can be read, its time of publication.
 */
import { readingTimeText } from '#agent/answers/evidence/cards/evidenceTimes.ts'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { DailyBriefEvidence } from '#packages/core/agent/evidence/marketEvidence.ts'

const MOST_BRIEFS = 5

export function DailyBriefEvidenceCard({ turnId, item }: { turnId: string; item: DailyBriefEvidence }) {
  const { t } = useI18n()
  const text = (key: string) => t(`chartAgent.marketEvidence.dailyBrief.${key}`)
  // A missing publishedAt becomes an empty string, which does not parse as a date, so its line is
  // dropped as it is for malformed text. The index in the key keeps two briefs of the same date
  // and session apart. A session other than noon is labelled as the close.
  return (
    <MarketEvidenceFrame turnId={turnId} item={item} title={text('title')}>
      <ul className="evidence__lines">
        {item.items.slice(0, MOST_BRIEFS).map(({ briefDate, session, title, summary, publishedAt = '' }, index) => (
          <li key={`${briefDate}-${session}-${index}`}>
            <small className="evidence__aside">
              {briefDate} · {text(session === 'noon' ? 'noon' : 'close')}
            </small>
            <div>{title}</div>
            <p>{summary.trim() || text('noSummary')}</p>
            {!Number.isNaN(Date.parse(publishedAt)) && (
              <p>{t('chartAgent.marketEvidence.dailyBrief.published', { time: readingTimeText(publishedAt) })}</p>
            )}
          </li>
        ))}
      </ul>
    </MarketEvidenceFrame>
  )
}
