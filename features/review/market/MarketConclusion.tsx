/*
 * Puts the day's market into words: a one-line bar of facts, and a side block with the sentiment
 * score, the breadth and the money flow. Both take their facts from buildMarketFacts, so the score
 * has the same tone in either place. Breadth and flow may be missing from the overview and then
 * get a waiting text, whereas the score is shown in every case.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { yiText } from '#app/i18n/numbers/yiTexts.ts'
import { SideFact } from '#features/review/window/ReviewSide.tsx'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { buildMarketFacts, summarizeBreadth } from './marketFacts.ts'
import type { ReviewMarketOverview } from './overview.ts'

/** What the day's market has to say, in one line. */
export function MarketStanceBar({ overview }: { overview: ReviewMarketOverview }) {
  const { t } = useI18n()
  return (
    <ul className="market-stance" aria-label={t('reviewFlow.marketStep.factsLabel')}>
      {buildMarketFacts(overview, t).map(({ kind, label, tone }) => (
        <SideFact
          key={kind}
          tone={tone}
          title={kind === 'sentiment' ? t('reviewDomain.marketFact.sentimentHint') : undefined}
        >
          {label}
        </SideFact>
      ))}
    </ul>
  )
}

/** The day's mood, the two things that bear it out, and how it is worked out for whoever asks. */
export function MarketConclusion({ overview }: { overview: ReviewMarketOverview }) {
  const { t } = useI18n()
  const { fundNetYi } = overview
  const { score, labelKey, components } = overview.sentiment
  // buildMarketFacts adds the sentiment first and without a condition, so the first fact exists
  // and carries the tone of the score. Putting another fact before it would colour the score
  // wrongly.
  const [lead] = buildMarketFacts(overview, t)
  // Null if either count is unknown or both are 0; the row then falls back to a flat tone and the
  // pending text.
  const breadth = summarizeBreadth(overview, t)
  // Also false for null, but the markup tests for null first. The text names the direction, so the
  // amount is shown without a sign: -12 becomes an outflow of 12.
  const isInflow = fundNetYi !== null && fundNetYi >= 0
  return (
    <section aria-label={t('reviewFlow.marketStep.conclusionAria')}>
      <h4 className="review-side__caption">{t('reviewFlow.marketStep.temperature')}</h4>
      <strong className={`review-tone-${lead!.tone}`} title={t('reviewDomain.marketFact.sentimentHint')}>
        {score} · {t(labelKey)}
      </strong>
      <ul>
        <SideFact tone={breadth?.tone ?? 'flat'}>
          {breadth?.conclusion ?? t('reviewFlow.marketStep.pendingSync')}
        </SideFact>
        {fundNetYi === null ? (
          <SideFact tone="flat">{t('reviewFlow.marketStep.flowPending')}</SideFact>
        ) : (
          <SideFact tone={isInflow ? 'up' : 'down'}>
            {t(`reviewFlow.marketStep.mainNet${isInflow ? 'Inflow' : 'Outflow'}`, {
              amount: yiText(Math.abs(fundNetYi)),
            })}
          </SideFact>
        )}
      </ul>
      <details className="sentiment-parts">
        <summary>{t('reviewFlow.marketStep.temperatureScale')}</summary>
        <ul>
          {components.map(({ key, label, value, contribution, detail }) => (
            <li key={key} className="review-side__row" title={detail}>
              <span>{label}</span>
              <span>
                {value} <small>{signed(contribution)}</small>
              </span>
            </li>
          ))}
        </ul>
      </details>
    </section>
  )
}

function signed(points: number): string {
  // The sign is chosen after rounding, so 0.4 shows as "0" and not "+0", and 2.6 as "+3".
  const rounded = Math.round(points)
  return withRealMinus(rounded > 0 ? `+${rounded}` : String(rounded))
}
