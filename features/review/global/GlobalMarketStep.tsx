/*
 * Draws the page of a market from two sources. The index quotes follow the day under review, while
 * the market overview describes the present and is asked for only when the day isn't past and the
 * market's profile lists a card that needs it. Breadth, summary and leaders each appear on their
 * own when the overview brings them. The quotes feed both the grid and the facts at the side, and
 * their latest date is shown in the heading and passed on by an effect.
 */
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { groupBreadthRows } from '#features/market/intelligence/breadthRows.ts'
import { ReviewMarketAskButton } from '#features/review/asking/ReviewStepAskButton.tsx'
import { DataNote } from '#features/review/data/DataNote.tsx'
import { MarketChecklist } from '#features/review/market/MarketChecklist.tsx'
import { BreadthTrack } from '#features/review/market/BreadthTrack.tsx'
import { ReviewIndexGrid, ReviewSkeletonGrid } from '#features/review/market/ReviewIndexCard.tsx'
import { noteArrivedDate } from '#features/review/market/settledFigures.ts'
import { useIsPastReview, useReviewDay } from '#features/review/window/reviewDay.ts'
import { ReviewSide, SideFact, SideSection } from '#features/review/window/ReviewSide.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { MarketOverview } from '#market-data/reference/infoway/DataMarketOverviewClient.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { reviewMarketProfile } from '#packages/core/review/reviewMarkets.ts'
import { formatSignedPercent, reviewToneClass, toReviewInstrument } from '#state/review/model/model.ts'
import { useEffect } from 'react'
import { useGlobalIndexQuotes, type GlobalIndexQuote } from './indexQuotes.ts'
import { OverviewNote } from './OverviewNote.tsx'
import { useMarketOverview } from './useMarketOverview.ts'
import '#features/review/market/MarketStep.css'

const SHOWN_LEADERS = 6
/**
 * A profile with at least one of these cards makes the page ask for the overview; a profile with
 * none never causes that request.
 */
const OVERVIEW_CARDS = ['breadth', 'summary', 'leaders']

type Breadth = NonNullable<MarketOverview['breadth']>

/** Another market's day: its indices, and how the whole of it stands. */
export function GlobalMarketStep() {
  const { t } = useI18n()
  const { reviewDate, reviewMarket } = useReviewDay()
  const isPast = useIsPastReview()
  const { cards, timeZone, indices } = reviewMarketProfile(reviewMarket)
  const { value: quotes = [], isLoading, dataState, tradeDate } = useGlobalIndexQuotes()
  const hasOverview = cards.some((card) => OVERVIEW_CARDS.includes(card))
  // Called on each render, as hooks must be, and switched off through the flag. For a past day the
  // value would belong to another date than the quotes, so a note says that the overview exists
  // for the latest day alone.
  const overview = useMarketOverview({ enabled: hasOverview && !isPast })
  // Until the overview has arrived, or while it is switched off, the empty object leaves each part
  // undefined and the leaders an empty list, so their sections are left out without further
  // checks.
  const { breadth, summary, asOfMs, leaders = [] } = overview.value ?? {}
  const marketName = t(`reviewFlow.globalMarket.markets.${reviewMarket}`)
  // Indices may have traded last on different days, so the latest date stands for the page: with
  // one quote from Friday and one from Sunday it is Sunday's. Dates are compared as text, which
  // needs the year first. With no quotes the reduce gives an empty string, and the date asked for
  // is used instead.
  const shownDate = quotes.reduce((latest, { asOfDate }) => (asOfDate > latest ? asOfDate : latest), '') || tradeDate
  // Waits for quotes, since before that the shown date is merely the one asked for and no figures
  // have arrived for it. It depends on the length and not on the list, because the default empty
  // list is a new array on each render and would run the effect again every time.
  useEffect(() => {
    if (quotes.length > 0) noteArrivedDate(reviewMarket, shownDate)
  }, [quotes.length, reviewMarket, shownDate])

  // The assertions on the overview's value below hold because a summary or a leader can come from
  // nowhere else: when either is there, so is the value.
  return (
    <div className="review-columns">
      <section className="review-columns__main market-step" aria-label={t('reviewFlow.globalMarket.boardAria')}>
        <div className="review-page__head">
          <h3>{marketName}</h3>
          <span>
            {isPast
              ? t('reviewFlow.globalMarket.historyReplay', { date: shownDate })
              : t('reviewFlow.globalMarket.dataThrough', { date: shownDate })}
          </span>
          <span className="review-page__actions">
            {!isPast && <ReviewMarketAskButton scene="review.market" market={marketName} date={reviewDate} />}
          </span>
        </div>
        <GlobalIndexGrid
          title={t(`reviewFlow.globalMarket.${cards.includes('assets') ? 'assetsTitle' : 'indicesTitle'}`)}
          quotes={quotes}
          shownDate={shownDate}
          loading={isLoading}
          error={dataState.status === 'error'}
          expected={indices.length}
        />
        {quotes.length > 0 && <DataNote dataState={dataState} />}
        {breadth && <GlobalBreadthCard breadth={breadth} timeZone={timeZone} />}
        {summary && (
          <section>
            <h4>
              {t('reviewFlow.globalMarket.summaryTitle')}{' '}
              {asOfMs && (
                <small>
                  {t('reviewFlow.globalMarket.summaryAsOf', { time: formatDateTimeInZone(asOfMs, timeZone) })}
                </small>
              )}
            </h4>
            <p lang={overview.value!.lang}>{summary}</p>
          </section>
        )}
        {leaders.length > 0 && <GlobalLeadersCard leaders={leaders} lang={overview.value!.lang} />}
        {isPast && hasOverview && (
          <p className="review-page__note">{t('reviewFlow.globalMarket.overviewLatestOnly')}</p>
        )}
        {!isPast && <OverviewNote overview={overview} />}
      </section>
      <ReviewSide label={t('reviewFlow.marketStep.sideAria')}>
        <GlobalFactsCard quotes={quotes} breadth={breadth} />
        <MarketChecklist isReplay={isPast} />
      </ReviewSide>
    </div>
  )
}

/**
 * What the grid needs to tell loading, failed and empty apart, besides the quotes themselves.
 */
interface GlobalIndexGridProps {
  title: string
  quotes: readonly GlobalIndexQuote[]
  shownDate: string
  loading: boolean
  error: boolean
  /** How many there will be. */
  expected: number
}

/**
 * Shows one of three states below the title. Quotes at hand win, so a reload keeps the old cards
 * instead of going back to the skeleton. With none, it shows the skeleton while loading, then a
 * note, which is announced as an alert if the read failed.
 */
function GlobalIndexGrid({ title, quotes, shownDate, loading, error, expected }: GlobalIndexGridProps) {
  const { t } = useI18n()
  return (
    <section>
      <h4>{title}</h4>
      {loading && quotes.length === 0 && <ReviewSkeletonGrid count={expected} />}
      {quotes.length > 0 && <ReviewIndexGrid items={quotes} shownDate={shownDate} />}
      {!loading && quotes.length === 0 && (
        <p className="review-page__note" role={error ? 'alert' : undefined}>
          {t(`reviewFlow.globalMarket.${error ? 'indexFailed' : 'noIndexData'}`)}
        </p>
      )}
    </section>
  )
}

/**
 * Draws the counts, the track and the bars per size of move for one reading of the market's
 * breadth. The time is that of the breadth itself, which the overview keeps apart from its own,
 * and is written in the market's zone.
 */
function GlobalBreadthCard({ breadth, timeZone }: { breadth: Breadth; timeZone: string }) {
  const { t } = useI18n()
  const { rise, fall, flat, buckets, asOfMs } = breadth
  // Unchanged stocks are left out of the ratios: 300 up, 100 down and 50 flat give 0.75 and 0.25.
  // If nothing moved, both are set to 0, as dividing by the total would give NaN and an invalid
  // width.
  const total = rise + fall
  const [upRatio, downRatio] = total > 0 ? [rise / total, fall / total] : [0, 0]
  // Both sides are measured against the same largest count, so bars can be compared across rows
  // and across directions. With a largest of 200, a count of 50 is drawn 25% wide.
  const { rows, largest } = groupBreadthRows(buckets)
  // Halted stocks sit in two buckets, either of which may be missing. Their sum is written beside
  // the flat count, and not at all when it is 0.
  const halted = (buckets['rise_halted'] ?? 0) + (buckets['fall_halted'] ?? 0)
  return (
    <section className="breadth-bar">
      <h4>
        {t('reviewFlow.globalMarket.breadthTitle')}{' '}
        {asOfMs && (
          <small>{t('reviewFlow.globalMarket.breadthAsOf', { time: formatDateTimeInZone(asOfMs, timeZone) })}</small>
        )}
      </h4>
      <p>
        <span className="review-tone-up">
          {t('reviewFlow.globalMarket.rise')} {rise.toLocaleString('en')}
        </span>
        <span>
          {t('reviewFlow.globalMarket.flat')} {flat.toLocaleString('en')}
          {halted > 0 && ` · ${t('reviewFlow.globalMarket.bucketHalted')} ${halted}`}
        </span>
        <span className="review-tone-down">
          {t('reviewFlow.globalMarket.fall')} {fall.toLocaleString('en')}
        </span>
      </p>
      <BreadthTrack upRatio={upRatio} downRatio={downRatio} />
      {rows.map(({ label, rise: up = 0, fall: down = 0 }) => (
        <div key={label} className="breadth-bucket">
          <span>{up}</span>
          <i data-tone="up" style={{ width: `${(up / largest) * 100}%` }} />
          <small>{label}</small>
          <i data-tone="down" style={{ width: `${(down / largest) * 100}%` }} />
          <span>{down}</span>
        </div>
      ))}
    </section>
  )
}

/**
 * Lists industries with the stock that leads each. The language is set on the list because the
 * names come in the overview's language, which needn't be the reader's.
 */
function GlobalLeadersCard({ leaders, lang }: Pick<MarketOverview, 'leaders' | 'lang'>) {
  const { t } = useI18n()
  // Sorts a copy, so the overview's own list, which other readers may share, keeps its order. The
  // cut comes after the sort; before it, a strong industry late in the list would be lost. On a
  // weak day the list can include falling ones.
  const shown = leaders.toSorted((a, b) => b.changePct - a.changePct).slice(0, SHOWN_LEADERS)
  return (
    <section>
      <h4>{t('reviewFlow.globalMarket.leadersTitle')}</h4>
      <ul ref={listAsOneStop} className="watchable-list" lang={lang}>
        {shown.map(({ code, name, changePct, leaderName, leaderChangePct, rise, fall }) => (
          <li key={code} className="watchable">
            <span className="watchable__main">
              {name}{' '}
              {leaderName && (
                <small>
                  {t('reviewFlow.globalMarket.leaderStock', { name: leaderName })}{' '}
                  {isFiniteNumber(leaderChangePct) && formatSignedPercent(leaderChangePct)}
                </small>
              )}
            </span>
            <small>{t('reviewFlow.globalMarket.industryCounts', { rise, fall })}</small>
            <span className={`watchable__change ${reviewToneClass(changePct)}`}>{formatSignedPercent(changePct)}</span>
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * Sums up the quotes in a few sentences, and adds the breadth if there is one. It works from the
 * same quotes as the grid but passes over those without a change.
 */
function GlobalFactsCard({ quotes, breadth }: { quotes: readonly GlobalIndexQuote[]; breadth: Breadth | undefined }) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // The change is null for an index with no earlier close to compare with. Dropping those here is
  // what lets the code below assert that a change is present, and sorting makes the first the
  // strongest and the last the weakest.
  const known = quotes
    .filter(({ changePercent }) => isFiniteNumber(changePercent))
    .toSorted((a, b) => b.changePercent! - a.changePercent!)
  // A single index is named as the strongest and not again as the weakest. With none, both are
  // undefined and the pending note is shown.
  const [strongest, weakest] = [known[0], known.length > 1 ? known.at(-1) : undefined]
  // A translation key takes precedence; otherwise the name is looked up by instrument, with the
  // quote's own name handed over.
  const nameOfQuote = ({ code, name, nameKey, instrumentId }: GlobalIndexQuote) =>
    nameKey ? t(nameKey) : nameOf(toReviewInstrument(code, name, '', 'index', { instrumentId, displaySymbol: code }))
  // The tone follows the sign of the change, not the role: with changes of 1.2 and 0.4 the weakest
  // index is still toned as up.
  const fact = (key: string, quote: GlobalIndexQuote) => (
    <SideFact tone={quote.changePercent! > 0 ? 'up' : quote.changePercent! < 0 ? 'down' : 'flat'}>
      {t(`reviewFlow.globalMarket.${key}`, {
        name: nameOfQuote(quote),
        change: formatSignedPercent(quote.changePercent),
      })}
    </SideFact>
  )
  // An unchanged index is in neither count, so changes of 1.2, 0 and -0.5 read as one up and one
  // down.
  return (
    <SideSection title={t('reviewFlow.globalMarket.factsTitle')}>
      <ul>
        {strongest ? (
          <SideFact tone="flat">
            {t('reviewFlow.globalMarket.factsIndicesUpDown', {
              up: known.filter(({ changePercent }) => changePercent! > 0).length,
              down: known.filter(({ changePercent }) => changePercent! < 0).length,
            })}
          </SideFact>
        ) : (
          <li className="review-page__note">{t('reviewFlow.globalMarket.factsPending')}</li>
        )}
        {strongest && fact('factsStrongest', strongest)}
        {weakest && fact('factsWeakest', weakest)}
        {breadth && (
          <SideFact tone="flat">
            {t('reviewFlow.globalMarket.factsBreadth', {
              rise: breadth.rise.toLocaleString('en'),
              fall: breadth.fall.toLocaleString('en'),
            })}
          </SideFact>
        )}
      </ul>
    </SideSection>
  )
}
