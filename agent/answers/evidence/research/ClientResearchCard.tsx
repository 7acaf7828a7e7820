/*
 * Lists the analyses that a turn carries in clientResearch, one line each, with a summary and the
 * number of bars. The card wraps its list in CitedEvidence, which gets the cited ids. Each summary
 * comes from clientResearchSummary, which picks a function out of SUMMARIES by the result's kind
 * and hands it that result's data. These functions only count, pick and format what the data
 * holds; the wording comes from translation keys, several of them built from values in the data.
 */
import { formatPrice } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { CitedEvidence } from '#agent/answers/evidence/cards/CitedEvidence.ts'
import { EvidenceNumber } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { evidenceAnchorId } from '#agent/answers/evidence/evidenceAnchors.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import type { ClientResearchResult, ResearchKind } from '#packages/core/agent/clientResearch.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'

interface ClientResearchCardProps {
  turn: Turn
  citedIds?: readonly string[]
}

/** What this page has told of its analyses, as the answer has used it. */
export function ClientResearchCard({ turn, citedIds = [] }: ClientResearchCardProps) {
  const { t } = useI18n()
  const { id: turnId, clientResearch = [] } = turn
  // A turn without such analyses gets no card at all, not even a title.
  if (clientResearch.length === 0) return null
  const title = t('chartAgent.clientResearch.title')
  // Each line's id is built from the turn and the result, so the same result id in two turns gives
  // separate anchors. A tabIndex of -1 lets a script focus the line without adding it to the tab
  // order.
  return (
    <CitedEvidence value={citedIds}>
      <section className="evidence" aria-label={title}>
        <header className="evidence__head">
          <h5>{title}</h5>
          <Badge>{t('chartAgent.clientResearch.localBadge')}</Badge>
        </header>
        <ul className="evidence__lines">
          {clientResearch.map((result) => (
            <li
              key={result.id}
              id={evidenceAnchorId(turnId, result.id)}
              className="evidence-analysis"
              tabIndex={-1}
              data-evidence-id={result.id}
            >
              <EvidenceNumber id={result.id} />
              {t(`chartAgent.clientResearch.kind.${result.kind}`)}
              <span className="evidence__aside">
                {[
                  clientResearchSummary(result, t),
                  t('chartAgent.clientResearch.bars', { count: result.barCount }),
                ].join(' · ')}
              </span>
            </li>
          ))}
        </ul>
        <p>{t('chartAgent.clientResearch.note')}</p>
      </section>
    </CitedEvidence>
  )
}

/**
 * Mapped over each ResearchKind, so a new kind does not compile until it has a summary here, and
 * each function sees the data type of its own kind.
 */
type Summaries = { [Kind in ResearchKind]: (data: ClientResearchResult<Kind>['data'], t: Translate) => string }

/** One line for each kind: its verdict, how much it has found, and the latest of that. */
const SUMMARIES: Summaries = {
  chanlun({ trend, strokes, pivots, points }, t) {
    const counts = { trend: trendLabel(trend, t), strokes: strokes.length, pivots: pivots.length }
    // The last point is taken as the latest, which relies on the list running from oldest to
    // newest. An empty list leaves the addition out.
    const last = points.at(-1)
    const latest = last ? latestText(t(`chartAgent.clientResearch.point.${last.type}`), last.price, t) : ''
    // The addition is joined without a separator, so any space or punctuation between the two has
    // to come from the translated text.
    return t('chartAgent.clientResearch.summary.chanlun', counts) + latest
  },
  smc: ({ trend, structureBreaks, orderBlocks, fairValueGaps }, t) =>
    t('chartAgent.clientResearch.summary.smc', {
      bias: biasLabel(trend, t),
      breaks: structureBreaks.length,
      blocks: orderBlocks.length,
      gaps: fairValueGaps.length,
    }),
  dow_theory: ({ trend, swings, signals }, t) =>
    t('chartAgent.clientResearch.summary.dow_theory', {
      trend: trendLabel(trend, t),
      swings: swings.length,
      signals: signals.length,
    }),
  main_force: ({ signals }, t) => t('chartAgent.clientResearch.summary.main_force', { count: signals.length }),
  resonance: ({ direction, score, votes }, t) =>
    t('chartAgent.clientResearch.summary.resonance', { bias: biasLabel(direction, t), score, votes: votes.length }),
  // Works as chanlun does: the count of all items, then the last one with its indicator, kind and
  // direction. The price told is toPrice, where the divergence ends. With no items, only the count
  // of 0 is told.
  divergence({ items }, t) {
    const last = items.at(-1)
    const signal =
      last && `${last.indicator} ${t(`chartAgent.clientResearch.divergence.${last.kind}.${last.direction}`)}`
    const latest = last && signal ? latestText(signal, last.toPrice, t) : ''
    return t('chartAgent.clientResearch.summary.divergence', { count: items.length }) + latest
  },
  volume_profile: ({ poc, val, vah }, t) =>
    t('chartAgent.clientResearch.summary.volume_profile', {
      poc: formatPrice(poc),
      val: formatPrice(val),
      vah: formatPrice(vah),
    }),
  // Only the first support and the first resistance are told, so their order in the data matters.
  // An empty list passes undefined to formatPrice.
  patterns: ({ patterns, supports, resistances }, t) =>
    t('chartAgent.clientResearch.summary.patterns', {
      patterns: patterns.length,
      support: formatPrice(supports[0]?.price),
      resistance: formatPrice(resistances[0]?.price),
    }),
}

export function clientResearchSummary({ kind, data }: ClientResearchResult, t: Translate): string {
  // Once kind and data are separate variables, TypeScript no longer knows that they belong
  // together, hence the cast. It also switches off the check, so a result must carry the data of
  // its own kind.
  return (SUMMARIES[kind] as (data: unknown, t: Translate) => string)(data, t)
}

function latestText(signal: string, price: number, t: Translate): string {
  return t('chartAgent.clientResearch.summary.latest', { signal, price: formatPrice(price) })
}

function trendLabel(trend: string, t: Translate): string {
  return t(`chartAgent.clientResearch.trend.${trend}`)
}

/**
 * Used for smc and resonance, while chanlun and dow_theory take their words from trendLabel. The
 * two have separate keys, so a new value needs its text under the right one.
 */
function biasLabel(bias: string, t: Translate): string {
  return t(`chartAgent.clientResearch.bias.${bias}`)
}
