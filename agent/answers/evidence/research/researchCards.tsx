// What a research tool has read about one instrument: news, figures of the company, announcements.
import { AnswerMetricGridView } from '#agent/answers/blocks/figures/AnswerMetricGridView.tsx'
import { plainCellText } from '#agent/answers/evidence/reference/ReferenceCell.tsx'
import { formatPct } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { agentDateText, agentDisplayTimeZone, agentTimeLabel, agentTimeZoneFor } from '#agent/asking/data/agentTimes.ts'
import { evidenceSourceLabel } from '#agent/registry/answerSections.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { WAN } from '#packages/core/numbers/magnitudes.ts'
import type {
  AnnouncementEvidence,
  CompanyFinancialEvidence,
  FundamentalEvidence,
  NewsEvidence,
} from './researchRecords.ts'
import { SourceFacts, SourceTitle } from './SourceLine.tsx'

/**
 * Shared by the cards below, each with its own type of evidence.
 */
interface CardProps<Evidence> {
  turnId: string
  evidence: Evidence
}

/**
 * The news found for one instrument. The time zone applies to the search window and to each item's
 * time alike; a caller that gives none gets the agent's display zone.
 */
export function NewsEvidenceCard({
  turnId,
  evidence,
  rangeLabel,
  timeZone = agentDisplayTimeZone(),
}: CardProps<NewsEvidence> & { rangeLabel: string; timeZone?: string }) {
  const { t } = useI18n()
  // Shortens the keys in this card: text('newsEmpty') reads chartAgent.research.newsEmpty.
  const text = (key: string, params?: Record<string, string | number>) => t(`chartAgent.research.${key}`, params)
  const { stockName, symbol, instrumentId, query, retentionDays: days, returnedCount, matchedCount, items } = evidence
  const time = (timeMs: number) => formatDateTimeInZone(timeMs, timeZone)
  // The title falls back from the stock's name to its symbol and then to the instrument id, also
  // where the name is an empty string. The window is told only if its start is above 0. Its zone
  // gets the agent's own label if it is the display zone, and otherwise its plain name. An item
  // without a source is told as unknown rather than left out.
  return (
    <MarketEvidenceFrame
      turnId={turnId}
      item={{ id: evidence.id }}
      title={text('newsTitle', { name: stockName || symbol || instrumentId })}
    >
      <p>{text('newsMeta', { query, days, returned: returnedCount, matched: matchedCount, range: rangeLabel })}</p>
      {evidence.windowFromMs > 0 && (
        <p>
          {text('newsWindow', {
            from: time(evidence.windowFromMs),
            to: time(evidence.windowToMs),
            timezone: timeZone === agentDisplayTimeZone() ? agentTimeLabel() : timeZone,
          })}
        </p>
      )}
      {items.length === 0 && <p>{text('newsEmpty')}</p>}
      <ul className="evidence__lines">
        {items.map(({ title, url, source, publishedAtMs, matchedIn }, index) => (
          <li key={index}>
            <SourceTitle title={title} url={url} />
            <SourceFacts
              url={url}
              noLink={text('noLink')}
              facts={[
                source || text('unknownSource'),
                time(publishedAtMs),
                text(matchedIn === 'title' ? 'matchedTitle' : 'matchedBody'),
              ]}
            />
          </li>
        ))}
      </ul>
    </MarketEvidenceFrame>
  )
}

/**
 * The default time zone is worked out from the evidence, so evidence has to stand before timeZone
 * in the parameter list: defaults are evaluated from left to right. The zone decides which
 * calendar date the cutoff falls on.
 */
export function FundamentalEvidenceCard({
  turnId,
  evidence,
  timeZone = agentTimeZoneFor(evidence.instrumentId),
}: CardProps<FundamentalEvidence> & { timeZone?: string }) {
  const { t } = useI18n()
  const { metrics, quality, eligibleCount, returnedCount, source, cutoffMs, missing } = evidence
  // Metrics without a number keep their row here and are told as not provided, unlike in
  // CompanyFinancialEvidenceCard, which drops them. The last row sets the eligible count against
  // the returned one, such as "3 / 5".
  const rows = [
    periodRow(evidence, t),
    ...metrics.map((metric) => ({ label: metric.label, text: metricText(metric, t) })),
    { label: t('chartAgent.research.quality'), text: t(`chartAgent.evidence.quality.${quality}`) },
    { label: t('chartAgent.research.eligible'), text: `${eligibleCount} / ${returnedCount}` },
  ]
  // The line names the source by its label, and the tooltip keeps the source value as it came.
  return (
    <MarketEvidenceFrame turnId={turnId} item={{ id: evidence.id }} title={t('chartAgent.research.fundamentals')}>
      <Rows rows={rows} />
      <Tooltip content={source}>
        <p>
          {t('chartAgent.research.cutoff', {
            date: agentDateText(cutoffMs, timeZone),
            source: evidenceSourceLabel(source),
          })}
        </p>
      </Tooltip>
      {missing.length > 0 && (
        <p>{t('chartAgent.research.missingItems', { items: missing.join(t('chartAgent.common.listSeparator')) })}</p>
      )}
    </MarketEvidenceFrame>
  )
}

/**
 * Figures from a company's reports. Without a currency, only percentages are left, since they mean
 * the same in any currency; if none remain, the card says that there are no metrics. The count is
 * taken after this filter, so that text also appears when metrics came but could not be shown.
 */
export function CompanyFinancialEvidenceCard({ turnId, evidence }: CardProps<CompanyFinancialEvidence>) {
  const { t } = useI18n()
  const { reportCurrency, missing, scopeNote } = evidence
  // Trimmed first, so that a currency of blanks counts as unknown, both in the filter and in the
  // row that names it.
  const currency = reportCurrency.trim()
  // An amount in an unknown currency says nothing.
  const metrics = evidence.metrics.filter(({ value, unit }) => isFiniteNumber(value) && (currency || unit === '%'))
  const rows = [
    periodRow(evidence, t),
    { label: t('chartAgent.research.currency'), text: currency || t('chartAgent.common.notProvided') },
    ...metrics.map((metric) => ({ label: metric.label, text: metricText(metric, t) })),
  ]
  return (
    <MarketEvidenceFrame turnId={turnId} item={{ id: evidence.id }} title={t('chartAgent.research.companyFinancials')}>
      <Rows rows={rows} />
      {metrics.length === 0 && <p>{t('chartAgent.research.noMetrics')}</p>}
      {missing.length > 0 && <p>{t('chartAgent.research.partialMissing')}</p>}
      {scopeNote.trim() && <p>{scopeNote}</p>}
    </MarketEvidenceFrame>
  )
}

/**
 * The announcements of one company, each with its date as it came, without conversion to a time
 * zone. The visible title is general, so the company's name or symbol is only in the label for
 * screen readers.
 */
export function AnnouncementEvidenceCard({ turnId, evidence }: CardProps<AnnouncementEvidence>) {
  const { t } = useI18n()
  const { stockName, symbol = '', items, limitReached } = evidence
  // The remark on the limit follows the count in the same paragraph without a space, so its text
  // has to bring its own separator. With no items, the count of 0 and the empty text both appear.
  return (
    <MarketEvidenceFrame
      turnId={turnId}
      item={{ id: evidence.id }}
      title={t('chartAgent.research.announcements')}
      aria-label={t('chartAgent.research.announcementsAria', { name: stockName || symbol })}
    >
      <p>
        {t('chartAgent.research.announcementsMeta', { count: items.length })}
        {limitReached && t('chartAgent.research.limitReached')}
      </p>
      {items.length === 0 && <p>{t('chartAgent.research.announcementsEmpty')}</p>}
      <ul className="evidence__lines">
        {items.map(({ title, url, announcementDate }, index) => (
          <li key={index}>
            <SourceTitle title={title} url={url} />
            <SourceFacts url={url} noLink={t('chartAgent.research.noValidLink')} facts={[announcementDate]} />
          </li>
        ))}
      </ul>
    </MarketEvidenceFrame>
  )
}

/**
 * Puts plain label and text pairs into the cell shape of the metric grid, without a tone.
 */
function Rows({ rows }: { rows: { label: string; text: string }[] }) {
  return <AnswerMetricGridView items={rows.map(({ label, text }) => ({ label, cell: { text } }))} />
}

/**
 * Partial, so that both kinds of financial evidence can be passed. An empty string counts as
 * missing, like undefined, so both sides of the slash are always filled.
 */
function periodRow({ reportPeriod, announcementDate }: Partial<FundamentalEvidence>, t: Translate) {
  const missing = t('chartAgent.common.missing')
  return {
    label: t('chartAgent.research.periodAndDate'),
    text: `${reportPeriod || missing} / ${announcementDate || missing}`,
  }
}

/**
 * Tries the cases in order: no finite number, a percentage, then amounts by size. The second
 * argument of formatPct is true only for keys that end in "Growth", with a capital G, so the name
 * of a new growth metric matters. Size is judged without the sign, so a loss is written like a
 * gain of the same amount. From WAN upwards the unit is added here instead of by plainCellText,
 * and the trim removes the space left by an empty unit.
 */
function metricText({ key, value, unit }: FundamentalEvidence['metrics'][number], t: Translate): string {
  if (!isFiniteNumber(value)) return t('chartAgent.common.notProvided')
  // A margin is a part of the revenue. Only growth has a direction.
  if (unit === '%') return formatPct(value, key.endsWith('Growth'))
  // As the answer's own text tells a revenue.
  return Math.abs(value) < WAN ? plainCellText(value, unit) : `${plainCellText(value)} ${unit}`.trim()
}
