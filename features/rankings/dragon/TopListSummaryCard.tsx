/*
 * Shows when the stock in view was last on the dragon-tiger list, with that day's change, net
 * buying, seats and reason. A history is loaded through `useAnswer` only for a signed-in user with
 * a subject, and a subscription for the same subject is given `reload` to call. The card then
 * settles on one screen: sign-in, failure, loading, the latest listing, or a note on why there is
 * none. The button below passes the day on to the full list, so that it can open where the card
 * left off.
 */
import { useCallback, useEffect } from 'react'
import { formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useAnswer } from '#app/kit/loading/useAnswer.ts'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { useMarketInstrument } from '#features/market/MarketInstrument.ts'
import { FactList, FundamentalLoading, SectionNote } from '#features/market/panelParts.tsx'
import { describeFailure } from '#features/rankings/describeFailure.ts'
import { dragonReasonText, readDragonMetric } from '#market-data/reference/dragon-tiger/dragonClient.ts'
import {
  dragonMissingDates,
  dragonStockSubjectId,
  isDragonTodayPending,
  loadDragonListingHistory,
  subscribeDragonStockHistory,
  type DragonListingHistory,
} from '#market-data/reference/dragon-tiger/dragonListingHistory.ts'
import { MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { requestDragonTradeDate } from './dragonTradeDate.ts'
import { formatDragonAmount, signedDragonAmount } from './dragonTexts.ts'
import { readableDragonReason } from './listingReasons.ts'

/**
 * Without a date, as after an empty history, only the tab is switched and no day is asked for.
 */
function openFullList(date: string | undefined): void {
  if (date) requestDragonTradeDate(date)
  eventBus.emit('switch-right-panel-tab', { tab: 'dragon' })
}

/** When the stock was last on the dragon-tiger list, or why there is nothing to tell. */
export function TopListSummaryCard() {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const subject = dragonStockSubjectId(useMarketInstrument())
  // The function changes only with the subject or the sign-in state; written inline, it would be a
  // new one at each render. Signed out or without a subject it resolves to undefined and sends no
  // request.
  const load = useCallback(
    async () => (subject && isSignedIn ? loadDragonListingHistory(subject).catch(throwDescribed) : undefined),
    [subject, isSignedIn],
  )
  const { value: history, error, isLoading, reload } = useAnswer(load)
  // What the subscription returns is the effect's cleanup, which React runs before it subscribes
  // for another stock and on unmount.
  useEffect(() => (subject ? subscribeDragonStockHistory(subject, reload) : undefined), [subject, reload])
  // The early returns start only here, below the last hook, because React needs the same hooks to
  // run in each render.
  if (!isSignedIn) return <LoginToViewState />
  if (error !== undefined) {
    return <ErrorState message={t('marketIntel.topList.loadFailed')} detail={error} onRetry={reload} />
  }
  // After a change of stock the old history may still be at hand while the new one loads.
  // Comparing the subjects hides it, whereas a reload of the same stock keeps its facts on screen.
  if (!history || (isLoading && history.subjectId !== subject)) {
    return <FundamentalLoading label={t('marketIntel.topList.loading')} />
  }
  return (
    <>
      {history.items.length > 0 ? (
        <LatestListing history={history} />
      ) : (
        <p className="market-note">{whyEmpty(history, t)}</p>
      )}
      <button
        type="button"
        className="market-table__more"
        title={t(`marketIntel.topList.${history.items.length > 0 ? 'openFullTooltip' : 'openPanel'}`)}
        onClick={() => openFullList(history.items[0]?.asOf)}
      >
        {t(`marketIntel.topList.${history.items.length > 0 ? 'viewFull' : 'openPanelArrow'}`)}
      </button>
    </>
  )
}

/**
 * Needs at least one item, which the card checks before it renders this, and takes the first as
 * the latest.
 */
function LatestListing({ history }: { history: DragonListingHistory }) {
  const { t } = useI18n()
  const latest = history.items[0]!
  const metric = (name: string) => readDragonMetric(latest, name)
  const [change, net, traded] = [metric('pctChange'), metric('netBuy'), metric('lAmount')]
  const [buySeats, sellSeats] = [metric('buySeatCount'), metric('sellSeatCount')]
  // The traded sum is bought plus sold and the net is bought less sold, so half of their sum is
  // what was bought: (90M - 30M) / 2 = 30M.
  const bought = net === undefined || traded === undefined ? undefined : (traded + net) / 2
  const reason = dragonReasonText(latest)
  // Dates written year first sort as text. Only gaps after the latest listing matter, since an
  // older missing day cannot change which listing is the last.
  const newerCount = dragonMissingDates(history).filter((date) => date > latest.asOf).length
  return (
    <>
      <SectionNote>
        <span title={t('marketIntel.topList.latestListing')}>{latest.asOf}</span>
      </SectionNote>
      <FactList
        facts={[
          {
            label: t('marketIntel.topList.dayChange'),
            value: <span data-sign={percentSign(change)}>{withRealMinus(formatPercentLabel(change))}</span>,
          },
          {
            label: t('marketIntel.common.netBuy'),
            value: <span data-sign={net === undefined ? undefined : net < 0 ? -1 : 1}>{signedDragonAmount(net)}</span>,
            ...(bought !== undefined && {
              hint: t('marketIntel.topList.buyTooltip', { amount: formatDragonAmount(bought) }),
            }),
          },
          {
            label: t('marketIntel.topList.seats'),
            value:
              buySeats === undefined || sellSeats === undefined
                ? MISSING_NUMBER
                : t('marketIntel.topList.seatsValue', { buy: buySeats, sell: sellSeats }),
          },
        ]}
      />
      {reason && (
        <p className="market-note" title={readableDragonReason(reason, t)}>
          {t('marketIntel.topList.reason')} {readableDragonReason(reason, t)}
        </p>
      )}
      {newerCount > 0 && <p className="market-note">{t('marketIntel.topList.newerPending', { count: newerCount })}</p>}
    </>
  )
}

/**
 * The order of the checks matters: while days are missing, nobody can say that the stock was not
 * listed in the whole range. A list of today that is merely still to come gets a milder text.
 */
function whyEmpty(history: DragonListingHistory, t: ReturnType<typeof useI18n>['t']): string {
  const missing = dragonMissingDates(history).length
  if (missing > 0) return t('marketIntel.topList.warmingEmpty', { covered: history.coveredDays, missing })
  const name = isDragonTodayPending(history) ? 'notListedTodayPending' : 'notListedInRange'
  return t(`marketIntel.topList.${name}`, { days: history.rangeDays })
}

/**
 * Returning `never` lets `catch` keep the type of the loaded history. The first failure stays
 * reachable as the cause.
 */
function throwDescribed(failure: unknown): never {
  throw new Error(describeFailure(failure), { cause: failure })
}
