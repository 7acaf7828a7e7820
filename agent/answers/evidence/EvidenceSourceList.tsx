/*
 * Gives each market reading of a turn one row: its place among the citations, a short line of
 * facts, and the details in a tooltip. The list passes the number down, and the row looks up the
 * researched instrument itself by the evidence id. Each row has an anchor id built from turn and
 * evidence, by which a citation can reach it.
 */
import { agentDisplayTimeZone, agentTimeZoneFor } from '#agent/asking/data/agentTimes.ts'
import { evidenceSourceLabel, marketEvidenceOf } from '#agent/registry/answerSections.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { MarketDataEvidence, Turn } from '#packages/core/agent/Turn.ts'
import { evidenceAnchorId } from './evidenceAnchors.ts'
import './EvidenceSourceList.css'

interface EvidenceSourceListProps {
  turn: Turn
  /** The evidence that the answer cites, in the order of its numbers. */
  citedIds?: readonly string[]
}

/** The bars behind an answer, one line for each reading. */
export function EvidenceSourceList({ turn, citedIds = [] }: EvidenceSourceListProps) {
  const { t } = useI18n()
  const items = marketEvidenceOf(turn)
  if (items.length === 0) return null
  return (
    <ul className="evidence-sources" aria-label={t('chartAgent.evidence.aria')}>
      {items.map((item) => (
        <SourceRow key={item.id} turn={turn} item={item} number={citedIds.indexOf(item.id) + 1} />
      ))}
    </ul>
  )
}

/**
 * The number counts from 1. An id that is not cited has indexOf -1, which arrives here as 0 and
 * leaves the number's place empty.
 */
function SourceRow({ turn, item, number }: { turn: Turn; item: MarketDataEvidence; number: number }) {
  const { t } = useI18n()
  const target = turn.researchResults?.find(({ evidence }) => evidence?.id === item.id)?.target
  // An empty time zone falls back too, which ?? would let through.
  const zone = target?.timezone || agentTimeZoneFor(item.instrumentId)
  // Entries that do not apply become false, undefined or empty, and are filtered out before
  // joining, so no separator stands alone. The barCount decides whether bars are mentioned, but
  // the figure told is the visibleBarCount.
  const facts = [
    target && (target.name || target.displaySymbol),
    evidenceSourceLabel(item.source),
    item.barCount > 0 && t('chartAgent.evidence.bars', { count: item.visibleBarCount }),
  ]
  // Two zones meet here: the time of reading is told in the agent's display zone, the latest bar
  // in the zone of its instrument.
  const detail = [
    t('chartAgent.evidence.detail', {
      source: item.source,
      time: formatDateTimeInZone(Date.parse(item.retrievedAt), agentDisplayTimeZone()),
    }),
    item.barCount > 0 &&
      t('chartAgent.evidence.barBoundary', { time: formatDateTimeInZone(item.latestBarMs, zone), timezone: zone }),
  ]
  return (
    <li id={evidenceAnchorId(turn.id, item.id)} data-evidence-id={item.id} tabIndex={-1}>
      <span className="evidence-sources__number">{number > 0 && number}</span>
      <Tooltip content={detail.filter(Boolean).join(' · ')}>
        <span>{facts.filter(Boolean).join(' · ')}</span>
      </Tooltip>
      {item.quality !== 'complete' && <Badge>{t(`chartAgent.evidence.quality.${item.quality}`)}</Badge>}
    </li>
  )
}
