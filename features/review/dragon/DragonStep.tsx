/*
 * Shows the Dragon-Tiger list of one trading day, with a side panel of the seats behind it.
 * `DragonStep` loads the entries through `useReviewData` and hands the same array to both parts.
 * The main list is cut to the user's limit, while the seats are added up from all entries. Both
 * parts print their net amounts through `signedYuan`.
 */
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { seatNameText } from '#features/rankings/dragon/dragonTexts.ts'
import { readableDragonReason } from '#features/rankings/dragon/listingReasons.ts'
import { ReviewStepAskButton } from '#features/review/asking/ReviewStepAskButton.tsx'
import { readDragonBoard } from '#features/review/data/convergeFacts.ts'
import { DataNote } from '#features/review/data/DataNote.tsx'
import { useReviewData } from '#features/review/data/useReviewData.ts'
import { WatchableStock } from '#features/review/stocks/WatchableStock.tsx'
import { useFiguresDate } from '#features/review/window/reviewDay.ts'
import { ReviewSide, SideSection } from '#features/review/window/ReviewSide.tsx'
import { dragonReasonText, readDragonMetric } from '#market-data/reference/dragon-tiger/dragonClient.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { DragonBoardEntry } from '#packages/core/wire/dragonTiger.ts'
import { reviewMarketOfSymbol, reviewToneClass, toReviewInstrument } from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { aggregateDragonTigerSeats, type SeatStock } from './seats.ts'

const SHOWN_SEATS = 12

/** The day's Dragon-Tiger list, and the seats behind it. */
export function DragonStep() {
  const { t } = useI18n()
  const tradeDate = useFiguresDate()
  const limit = useReviewWorkspaceStore((state) => state.preferences.candidateLimit)
  // The date is part of the key, so another day loads its own list. No series is given, so entries
  // of the previous day don't stay in view meanwhile.
  const {
    value: entries = [],
    isLoading,
    dataState,
  } = useReviewData(`review:dragon-step:${tradeDate}`, async () => {
    const listed = await readDragonBoard(tradeDate)
    // An empty list counts as late, not as failed. It is asked for again after 5 seconds, then 10,
    // then 20, up to 5 minutes apart, until entries arrive.
    return { value: listed, failures: [], isLate: listed.length === 0 }
  })
  // Lateness doesn't change the status, so an empty answer is still "ready" and gets the note
  // about an empty list. A failed read without earlier entries has the status "error", and then
  // only `DataNote` speaks.
  return (
    <div className="review-columns">
      <div className="review-columns__main">
        <div className="review-page__head">
          <h3>{t('reviewDomain.steps.dragon.title')}</h3>
          <span>{t('reviewFlow.marketStep.dataThrough', { date: tradeDate })}</span>
          <span className="review-page__actions">
            <ReviewStepAskButton scene="review.dragon" date={tradeDate} />
          </span>
        </div>
        <DataNote dataState={dataState} />
        {isLoading && <SkeletonRows />}
        {dataState.status === 'ready' && entries.length === 0 && (
          <p className="review-page__note">{t('reviewFlow.dragonStep.empty')}</p>
        )}
        <ul ref={listAsOneStop} className="watchable-list">
          {entries.slice(0, limit).map((entry) => (
            <ListedStock key={entry.entryId} entry={entry} />
          ))}
        </ul>
      </div>
      {entries.length > 0 && <Seats entries={entries} />}
    </div>
  )
}

function ListedStock({ entry }: { entry: DragonBoardEntry }) {
  const { t } = useI18n()
  const { symbol, subjectId, displayName } = entry.subject
  // An empty symbol falls back to the subject's id, as `readDragonCodes` does, so that the row
  // still has a code to derive its market from.
  const code = symbol || subjectId
  const reason = readableDragonReason(dragonReasonText(entry), t)
  // A missing figure becomes null and is shown as "--", while a real 0 stays a number.
  const netBuy = readDragonMetric(entry, 'netBuy') ?? null
  const changePercent = readDragonMetric(entry, 'pctChange')
  return (
    <WatchableStock
      stock={toReviewInstrument(code, displayName, reviewMarketOfSymbol(code))}
      source="dragon"
      origin={{ sourceId: entry.entryId, changePercent }}
      changePercent={changePercent}
      detail={<span title={reason}>{reason}</span>}
    >
      <span className={reviewToneClass(netBuy)}>{signedYuan(netBuy)}</span>
    </WatchableStock>
  )
}

function Seats({ entries }: { entries: readonly DragonBoardEntry[] }) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const nameStock = ({ tsCode, name }: SeatStock) =>
    nameOf(toReviewInstrument(tsCode, name, reviewMarketOfSymbol(tsCode)))
  // The cut to `SHOWN_SEATS` comes after the aggregation, so a seat's total covers its entries
  // beyond the cut too. Seats of the kind "inst" share one translated label, and the others show
  // their own name, marked as Chinese for screen readers and fonts. The stocks of a seat appear in
  // the row's tooltip.
  return (
    <ReviewSide label={t('reviewFlow.dragonStep.seats')}>
      <SideSection title={t('reviewFlow.dragonStep.seats')}>
        <ul>
          {aggregateDragonTigerSeats(entries)
            .slice(0, SHOWN_SEATS)
            .map(({ seat, kind, netBuy, reps }) => (
              <li key={seat} title={reps.map(nameStock).join(', ')} className="review-side__row">
                {kind === 'inst' ? (
                  <span>{t('reviewFlow.dragonStep.institution')}</span>
                ) : (
                  <span lang="zh-CN">{seatNameText(seat, t)}</span>
                )}
                <span className={reviewToneClass(netBuy)}>{signedYuan(netBuy)}</span>
              </li>
            ))}
        </ul>
      </SideSection>
    </ReviewSide>
  )
}

function signedYuan(amount: number | null): string {
  // Null has to leave first, since it would otherwise be formatted as an amount.
  if (amount === null) return '--'
  // Only amounts above zero get a plus here, so 0 stays unsigned. A negative amount keeps the sign
  // that the formatter gives it.
  return withRealMinus((amount > 0 ? '+' : '') + formatCompactAmount(amount))
}
