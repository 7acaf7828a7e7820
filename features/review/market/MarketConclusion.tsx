import { useI18n } from '#app/i18n/useI18n.ts'
import { SideFact } from '#features/review/window/ReviewSide.tsx'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { buildMarketFacts } from './marketFacts.ts'
import type { ReviewMarketOverview } from './overview.ts'

/** The day's one message, the facts behind it, and how it is worked out for whoever asks. */
export function MarketConclusion({ overview }: { overview: ReviewMarketOverview }) {
  const { t } = useI18n()
  const { score, labelKey, components } = overview.sentiment
  const facts = buildMarketFacts(overview, t).filter(({ kind }) => kind !== 'sentiment')
  const [lead] = buildMarketFacts(overview, t)
  return (
    <section aria-label={t('reviewFlow.marketStep.conclusionAria')}>
      <h4 className="review-side__caption">{t('reviewFlow.marketStep.temperature')}</h4>
      <strong className={`review-tone-${lead!.tone}`} title={t('reviewDomain.marketFact.sentimentHint')}>
        {score} · {t(labelKey)}
      </strong>
      <ul>
        {facts.map(({ kind, label, tone }) => (
          <SideFact key={kind} tone={tone}>
            {label}
          </SideFact>
        ))}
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
  const rounded = Math.round(points)
  return withRealMinus(rounded > 0 ? `+${rounded}` : String(rounded))
}
