/*
 * Draws the plan as a poster from data that buildBattlePosterData has already cut, trimmed and
 * partly translated. The root lays out header, mood, sectors, stocks, quote and footer, and leaves
 * out each of the middle parts when its data is empty. Mood and Target draw the market's state and
 * one stock. Nothing here changes the plan, and the ref exposes the root element so that a caller
 * can turn it into a picture.
 */
import type { CSSProperties, Ref } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ProductMark } from '#app/kit/ProductMark.tsx'
import { useBoardNames } from '#market-data/reference/boardNames.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatSignedPercent, reviewToneClass } from '#state/review/model/model.ts'
import type { BattlePosterData, PosterTarget } from './buildBattlePosterData.ts'
import './BattlePlanPoster.css'

/**
 * Each mark is both the printed number and its left position in percent, so it lines up with the
 * bar, whose width is the score in percent.
 */
const SCALE_MARKS = [0, 30, 50, 70, 100]
/**
 * The data may hold more facts than this. The rest are cut when the mood is drawn, not when the
 * data is built.
 */
const SHOWN_FACTS = 4
/** With as many written plans, the poster sets its stocks smaller. */
const COMPACT_FROM = 6

interface BattlePlanPosterProps {
  data: BattlePosterData
  ref?: Ref<HTMLDivElement>
}

/** The day's plan as a tall picture that explains itself. */
export function BattlePlanPoster({ data, ref }: BattlePlanPosterProps) {
  const { t } = useI18n()
  const { market, sectors, targets, quote } = data
  // Only stocks with a price or a condition count, as these add lines to an entry. Ten stocks of
  // which five have such lines keep the normal size, and a sixth makes the poster compact.
  const isCompact = targets.filter(({ priceLevel, condition }) => priceLevel || condition).length >= COMPACT_FROM
  const boardNameOf = useBoardNames()
  const text = (name: string) => t(`reviewFlow.battlePlan.${name}`)
  // The number of rows is half the stocks, rounded up: 7 stocks give 4 rows and 10 give 5. It goes
  // to the stylesheet as a custom property, which the style type doesn't know, hence the cast.
  // Sectors are keyed by name and stocks by symbol, so both must be distinct within a plan.
  return (
    <div
      ref={ref}
      className="plan-poster"
      data-testid="battle-plan-poster"
      data-market={market?.tone ?? 'flat'}
      data-compact={isCompact}
    >
      <header>
        <ProductMark size={66} />
        <p>
          {t('residualUi.brand.posterPrefix')}
          <b>Kestrune</b>
          <strong>{text('posterBrandSub')}</strong>
        </p>
        <p>
          {data.dateLabel}
          <small>{data.weekdayLabel}</small>
        </p>
      </header>
      {market && <Mood market={market} facts={data.facts} />}
      {sectors.length > 0 && (
        <section>
          <h2>
            {t('reviewFlow.recap.mainline')} <small>{text('posterMainlineMeta')}</small>
          </h2>
          <ul className="plan-poster__sectors">
            {sectors.map(({ name, meta }) => (
              <li key={name}>
                <b>{boardNameOf(name)}</b>
                {meta && <small>{meta}</small>}
              </li>
            ))}
          </ul>
        </section>
      )}
      {targets.length > 0 && (
        <section>
          <h2>
            {text('posterWatchTitle')} <small>{data.watchMetaLabel}</small>
          </h2>
          <ol className="plan-poster__targets" style={{ '--rows': Math.ceil(targets.length / 2) } as CSSProperties}>
            {targets.map((target, index) => (
              <Target key={target.symbol} target={target} number={index + 1} />
            ))}
          </ol>
        </section>
      )}
      {quote && <blockquote>{quote}</blockquote>}
      <footer>
        <p>
          {text('posterFollowCta')}
          <small>{text('posterFollowSub')}</small>
        </p>
        <p>
          <small>{text('posterSiteLabel')}</small>
          {data.siteUrl}
        </p>
        <small>{data.disclaimer}</small>
      </footer>
    </div>
  )
}

/**
 * Is drawn only when the market's mood is known, and the facts are part of it. Without a mood the
 * poster therefore shows no facts either.
 */
function Mood({
  market,
  facts,
}: {
  market: NonNullable<BattlePosterData['market']>
  facts: BattlePosterData['facts']
}) {
  const { t } = useI18n()
  const { score, label } = market
  // The bar is held between 0 and 100 percent so that it can't leave its track: 67 fills 67% and
  // 104 would fill 100%. The printed score isn't held. Facts are keyed by their label, so two with
  // the same text would clash.
  return (
    <section className="plan-poster__mood">
      <div>
        <p>
          <small>{t('reviewFlow.battlePlan.posterMarketCap')}</small>
          <strong>{label}</strong>
        </p>
        <p>
          <small>{t('reviewFlow.battlePlan.posterScoreCap')}</small>
          <span>
            <strong>{score}</strong>/100
          </span>
        </p>
      </div>
      <div className="plan-poster__bar">
        <i style={{ width: `${Math.min(100, Math.max(0, score))}%` }} />
      </div>
      <div className="plan-poster__scale">
        {SCALE_MARKS.map((mark) => (
          <small key={mark} style={{ left: `${mark}%` }}>
            {mark}
          </small>
        ))}
      </div>
      <ul>
        {facts.slice(0, SHOWN_FACTS).map(({ label: fact, tone }) => (
          <li key={fact} className={`review-tone-${tone}`}>
            {fact}
          </li>
        ))}
      </ul>
    </section>
  )
}

function Target({ target, number }: { target: PosterTarget; number: number }) {
  const { t } = useI18n()
  // The raw stance goes into a data attribute for styling, while the label beside it is already
  // translated.
  const { name, symbol, tag, pct, stance, stanceLabel, priceLevel, condition } = target
  // An empty value is returned as it is, and React draws nothing for an empty string. The builder
  // trims price and condition, so blanks count as empty too.
  const line = (label: string, value: string) =>
    value && (
      <p>
        <small>{t('reviewFlow.battlePlan.posterLine', { label: t(`reviewFlow.recap.${label}`) })}</small>
        {value}
      </p>
    )
  // Numbers are padded to two digits: 1 becomes 01 and 10 stays 10. An unknown change shows a
  // dash, while a change of 0 is finite and shows as a percentage.
  return (
    <li>
      <small>{String(number).padStart(2, '0')}</small>
      <div>
        <p className="plan-poster__name">
          <b>{name}</b>
          <span className={reviewToneClass(pct)}>{isFiniteNumber(pct) ? formatSignedPercent(pct) : '—'}</span>
        </p>
        <p>
          <small>{[symbol, tag].filter(Boolean).join(' · ')}</small>
        </p>
        <p data-stance={stance}>{stanceLabel}</p>
        {line('planPricePlaceholder', priceLevel)}
        {line('planConditionPlaceholder', condition)}
      </div>
    </li>
  )
}
