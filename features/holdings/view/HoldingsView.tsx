/*
 * Puts together the whole holdings screen, for a panel or inside a page. The ledger is narrowed to
 * the day's market and then to one currency, and from that come the counted and the open holdings,
 * the lists of hidden and removed ones and the empty states. Beside it runs the recording of
 * positions from screenshots, whose last confirmed or chosen past day supplies the changes shown
 * in the tables. Row actions and dialogs go through `useHoldingDialogs`, and changes return
 * through the store. A past day takes the place of the present table while it is chosen.
 */
import { useEffect, useEffectEvent, useMemo, useState, type ReactNode } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { formatHoldingDayLabel } from '#features/holdings/holdingNumbers.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { FilterChips, ToggleChips } from '#app/kit/form/choice/Chips.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { LedgerStatus, LedgerSync } from '#features/holdings/LedgerStatus.tsx'
import { AllHidden } from '#features/holdings/pane/AllHidden.tsx'
import {
  countsInTotals,
  heldInstrumentsOf,
  isFinished,
  isOpenHolding,
} from '#features/holdings/pane/heldInstruments.ts'
import { pricedRowOf } from '#features/holdings/pane/holdingValues.ts'
import { HoldingDayChangeBar } from '#features/holdings/recording/HoldingDayChangeBar.tsx'
import { HoldingsEmptyDrop } from '#features/holdings/recording/HoldingsEmptyDrop.tsx'
import { RecordedTable } from '#features/holdings/recording/RecordedTable.tsx'
import { buildChangeMap, changedRowsOf, countChanges, shotPricesOf } from '#features/holdings/recording/recordedRows.ts'
import { RecordingStatus } from '#features/holdings/recording/RecordingStatus.tsx'
import { recorder, useHoldingDayImport } from '#features/holdings/recording/useHoldingDayImport.ts'
import { useImageDrop } from '#features/holdings/recording/useImageDrop.ts'
import { useRecordedDays } from '#features/holdings/recording/useRecordedDays.ts'
import { useHoldingDialogs } from '#features/holdings/useHoldingDialogs.tsx'
import { askAboutHoldings, HOLDINGS_SCENE } from '#features/review/asking/askAboutHoldings.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { shownQuoteOf } from '#market-data/quotes/useShownQuote.ts'
import { useMobileWatchlistQuotes } from '#market-data/quotes/watchlist/useMobileWatchlistQuotes.ts'
import { decimalProduct } from '#packages/core/math/Decimal.ts'
import {
  CAPITAL_CURRENCY,
  holdingCurrency,
  ledgerTradesOf,
  type Holding,
} from '#packages/core/review/ledger/Holding.ts'
import { isComplete } from '#packages/core/review/records/HoldingDay.ts'
import { countsInReview } from '#packages/core/review/reviewMarkets.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { presentReviewDay, type DayAddress } from '#state/review/fieldsOnDay.ts'
import { useLedgerIsKnown, useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { clearLedger } from './clearLedger.ts'
import { buildHoldingsAskText, type AskHolding } from './holdingsAskText.ts'
import { PresentHoldings } from './PresentHoldings.tsx'
import './HoldingsView.css'

export type Listed = 'hidden' | 'removed'
/**
 * A deleted holding is never in 'hidden', whatever its status. One that is hidden and has no
 * trades left is in both lists.
 */
const LISTED: Record<Listed, (holding: Holding) => boolean> = {
  hidden: ({ deletedAt, status }) => !deletedAt && status === 'hidden',
  // Who removed all entries of a holding finds the way back to them here.
  removed: (holding) => Boolean(holding.deletedAt) || ledgerTradesOf(holding).length === 0,
}

interface HoldingsViewProps {
  /** A panel scrolls by itself. The embedded form grows with its content, inside a page that scrolls. */
  variant?: 'panel' | 'embedded'
  /** The day of the review that shows it, whose market counts only its own holdings. Today's of all unless given. */
  day?: DayAddress
  /** Whether the agent can be asked about the holdings. */
  ask?: boolean
  /** Stands below everything else. */
  footer?: ReactNode
  /** The list that it opens with, in place of the open holdings. */
  initiallyListed?: Listed | undefined
  /** Lets the user choose screenshots at once. */
  startRecording?: boolean
  /** A question is on its way to the agent's panel, which nothing should cover. The review's window minimizes by itself. */
  onAsked?: () => void
  /** The ledger has taken over a recorded day, or was cleared. */
  onConfirmed?: () => void
}

/** All holdings of one currency with what they are worth, how the finished ones ended, and the ways to change them. */
export function HoldingsView(props: HoldingsViewProps) {
  const { variant = 'embedded', day = presentReviewDay(), ask = false, footer, startRecording = false } = props
  const { initiallyListed = null, onAsked, onConfirmed } = props
  const { t } = useI18n()
  // Covers all markets. The foot with the clearing depends on it, so it stays available even when
  // this market has no holdings.
  const ledger = useReviewWorkspaceStore((review) => review.holdings)
  const holdings = useMemo(
    () => ledger.filter((holding) => countsInReview(day.market, holding.market)),
    [ledger, day.market],
  )
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  // `showAdded` is a function declaration further down and so exists here already. It uses `days`,
  // which is set by the time a holding can be added.
  const { act, open, dialogs } = useHoldingDialogs({ day, onAsked, onAdded: showAdded })
  const [chosenCurrency, setCurrency] = useState('')
  // Only a wish: `listed` below ignores it while its list is empty, and follows it again once the
  // list has entries.
  const [chosenList, setListed] = useState<Listed | null>(initiallyListed)
  const currencies = useMemo(() => currenciesOf(holdings), [holdings])
  // Hidden and finished holdings count as kept too. Only deleted ones don't.
  const isKept = (value: string) => holdings.some((own) => !own.deletedAt && holdingCurrency(own) === value)
  // A choice holds only while some holding has that currency. Otherwise the first currency with a
  // holding that isn't deleted is taken, so a currency left with deleted ones alone doesn't open
  // the screen. Without any holdings this is undefined.
  const currency = currencies.includes(chosenCurrency) ? chosenCurrency : (currencies.find(isKept) ?? currencies[0])
  const ofCurrency = useMemo(
    () => holdings.filter((holding) => holdingCurrency(holding) === currency),
    [holdings, currency],
  )
  const recording = useHoldingDayImport(isSignedIn)
  const { lastConfirmed } = recording
  const shotPrices = useMemo(() => shotPricesOf(lastConfirmed), [lastConfirmed])
  // The memos matter beyond the cost of the work: new objects here would reach the memoized table
  // rows and render all of them.
  const counted = useMemo(() => heldInstrumentsOf(ofCurrency, countsInTotals, shotPrices), [ofCurrency, shotPrices])
  // Filtering keeps the very objects of `counted`, so the summary and the table speak of the same
  // instruments.
  const held = useMemo(() => counted.filter(({ holding }) => isOpenHolding(holding)), [counted])
  const countOf = (value: Listed) => ofCurrency.filter(LISTED[value]).length
  // Without its chip, nobody could leave the list again.
  const listed = chosenList && countOf(chosenList) > 0 ? chosenList : null
  // Hidden holdings need quotes as well, since they add to the totals.
  useMobileWatchlistQuotes(counted.map(({ stock }) => stock))

  // Screenshots are of mainland positions, which may be the first in their currency.
  const countsMainland = countsInReview(day.market, 'SH')
  // Without any holdings there is no currency yet, and the screen counts as the mainland one. A
  // first recording would otherwise be impossible.
  const listsMainland = countsMainland && (currency ?? 'CNY') === 'CNY'
  // With only USD holdings kept, `listsMainland` is false but no CNY holding exists, so recording
  // is still offered. Once a CNY holding is kept, it is offered only while CNY is shown.
  const canRecord = isSignedIn && recording.canRead && (listsMainland || (countsMainland && !isKept('CNY')))
  const { rootProps, dragging, notice, choose } = useImageDrop<HTMLDivElement>({
    enabled: canRecord,
    onFiles: (files) => void recorder.upload(files),
  })
  const days = useRecordedDays()
  // Recorded days concern mainland positions, so under another currency neither a chosen past day
  // nor its filter takes effect. The choice itself stays in `days`.
  const past = listsMainland ? days.past : null
  const filter = listsMainland ? days.filter : null
  // A past day that is being looked at comes before the last confirmed one. Changes, counts and
  // the day bar all follow from this one record and so agree with each other.
  const record = past ?? lastConfirmed
  const changes = useMemo(() => buildChangeMap(record?.diff), [record])
  // A whole list is recorded by itself. Of another one, the user sees what there is to put right or to use.
  const draft =
    recording.day?.status === 'draft' && (recording.partial || !isComplete(recording.day)) ? recording.day : null

  // Each condition stands for something that would be shown below. Hidden holdings aren't tested
  // here; `areHidden` decides which invitation an empty screen gives.
  const isEmpty = held.length === 0 && !ofCurrency.some(isFinished) && !listed && !draft && !past
  const areHidden = countOf('hidden') > 0
  // An empty ledger means nothing until it has been loaded. Until then the screen shows a
  // skeleton, or leaves it out when loading has failed.
  const isKnown = useLedgerIsKnown()
  const error = useReviewWorkspaceStore((review) => review.cloudError)
  // This and the next invitation exclude each other through `areHidden`. While either stands, the
  // button for adding steps back to the secondary style, and here the upload button also leaves
  // the bar.
  const invitesDrop = isEmpty && isKnown && canRecord && !areHidden
  const invitesToShow = isEmpty && isKnown && areHidden

  useEffect(() => {
    const review = useReviewWorkspaceStore.getState()
    // Loads only when no day at all has an entry, so opening the screen inside a review that is
    // already loaded makes no further request.
    if (Object.keys(review.hydratedDates).length === 0) void review.hydrateFromCloud()
  }, [])
  // Lets the subscription be made once and still call the `onConfirmed` of the latest render.
  const tellConfirmed = useEffectEvent(() => onConfirmed?.())
  useEffect(() => eventBus.on('review:holding-snapshot-changed', () => tellConfirmed()), [])
  const beginRecording = useEffectEvent(() => startRecording && choose())
  // `void` drops the result, because React would take a returned value for a cleanup function.
  // With no dependencies the chooser opens on mount alone, even if `startRecording` changes later.
  useEffect(() => void beginRecording(), [])

  function showAdded(symbol: string): void {
    // Reads the store directly, since `holdings` in this closure may date from before the
    // addition.
    const sameSymbol = useReviewWorkspaceStore.getState().holdings.filter((holding) => holding.symbol === symbol)
    // The symbol may already have been in the ledger, for instance as a deleted holding. The one
    // changed last is taken for the new one.
    const added = sameSymbol.toSorted((a, b) => b.updatedAt - a.updatedAt)[0]
    // Switches to the currency of the new holding, which would otherwise be filtered out of sight.
    // Closing the list and leaving a past day serve the same end.
    if (added) setCurrency(holdingCurrency(added))
    setListed(null)
    days.onBackToToday()
  }

  // The currency chips appear only with two or more currencies, so `currency` is defined there.
  // The key on `PresentHoldings` starts it afresh for each currency, so none of its state carries
  // over from one to the next.
  return (
    <div
      {...rootProps}
      className={classNames('holdings-view', 'holding-drop', `holdings-view--${variant}`)}
      data-dragging={dragging ? t('holdingDay.drop.here') : undefined}
    >
      <LedgerStatus onOpenTrades={(id) => act(id, 'trades')} />
      <div className="holdings-view__bar">
        {currencies.length > 1 && (
          <FilterChips
            aria-label={t('holdingDay.view.currencyAria')}
            options={currencies.map((value) => ({ value, label: value }))}
            value={currency!}
            onChange={setCurrency}
          />
        )}
        <ToggleChips
          aria-label={t('holdingDay.view.listedAria')}
          options={(['hidden', 'removed'] as const)
            .filter((value) => countOf(value) > 0)
            .map((value) => ({ value, label: t(`holdingDay.view.${value}`), count: countOf(value) }))}
          pressed={listed ? [listed] : []}
          onToggle={(value) => setListed(value === listed ? null : value)}
        />
        <span className="holdings-view__actions">
          {ask && held.length > 0 && (
            <AskAiButton
              size="sm"
              scene={HOLDINGS_SCENE}
              onAsk={() => askAboutHoldings(buildHoldingsAskText(askHoldingsOf(holdings)), day.date, onAsked)}
            />
          )}
          <Button size="sm" onClick={() => open({ kind: 'capital' })}>
            {t('reviewFlow.capital.aria')}
          </Button>
          {canRecord && !invitesDrop && (
            <Button size="sm" loading={recording.reading} onClick={choose}>
              {t('holdingDay.view.upload')}
            </Button>
          )}
          <Button
            size="sm"
            variant={invitesDrop || invitesToShow ? 'secondary' : 'primary'}
            onClick={() => open({ kind: 'add' })}
          >
            {t('reviewFlow.addHolding.title')}
          </Button>
        </span>
      </div>
      {isSignedIn && <RecordingStatus recording={recording} notice={notice} onUploadMore={choose} />}
      {draft && (
        <RecordedTable
          day={draft}
          changes={changes}
          label={t('holdingDay.rows.title', { day: formatHoldingDayLabel(draft.day) })}
        />
      )}
      {isEmpty && !isKnown && !error && <SkeletonRows />}
      {isEmpty && isKnown && !areHidden && (
        <HoldingsEmptyDrop canRecord={canRecord} busy={recording.reading} onUpload={choose} />
      )}
      {isSignedIn && listsMainland && (!isEmpty || record) && (
        <HoldingDayChangeBar
          {...days}
          state={recording.loading ? 'loading' : recording.loadFailed ? 'failed' : 'ready'}
          onRetry={() => void recorder.load()}
          day={record?.day.day ?? null}
          prevDay={record?.previousDay ?? null}
          counts={countChanges(record?.diff)}
          pastDay={past?.day.day ?? null}
        />
      )}
      {past ? (
        <RecordedTable
          {...changedRowsOf(past, changes, filter)}
          label={t('holdingDay.view.pastTag', { day: formatHoldingDayLabel(past.day.day) })}
        />
      ) : (
        <PresentHoldings
          key={currency}
          holdings={ofCurrency}
          counted={counted}
          held={held}
          isListed={listed ? LISTED[listed] : undefined}
          diff={record?.diff}
          changes={changes}
          filter={filter}
          onAction={act}
        />
      )}
      {invitesToShow && <AllHidden onShow={() => setListed('hidden')} />}
      {ledger.length > 0 && (
        <div className="holdings-view__foot">
          <Button size="sm" variant="ghost" onClick={() => void clearLedger()}>
            {t('holdingDay.clear.open')}
          </Button>
          <LedgerSync />
        </div>
      )}
      {footer}
      {dialogs}
    </div>
  )
}

/** All open holdings, of every currency, at the prices of this moment. */
function askHoldingsOf(holdings: readonly Holding[]): AskHolding[] {
  return heldInstrumentsOf(holdings).map((own) => {
    // No closes are passed, so the row is valued from the quote and the holding alone.
    const { marketValue, todayPct, quantity, cost } = pricedRowOf(own, shownQuoteOf(own.stock), Date.now(), undefined)
    const { currency, stock } = own
    // 300 shares at 12.5 give 3,750. An unknown cost gives 0, which therefore doesn't mean that
    // the shares were free.
    const costBasis = decimalProduct(quantity, cost ?? 0)
    return { name: instrumentDisplayName(stock), currency, change: todayPct, marketValue, costBasis }
  })
}

/** The capital's currency first, and with it most people's holdings. */
function currenciesOf(holdings: readonly Holding[]): string[] {
  // The set drops repeated currencies, and the plain sort gives an order that doesn't depend on
  // the ledger's.
  const currencies = [...new Set(holdings.map(holdingCurrency))].sort()
  // Sorting is stable, so the others stay alphabetical. If CNY is the capital's currency,
  // comparing AUD with CNY gives 1 - 0 = 1, and AUD, CNY, USD becomes CNY, AUD, USD.
  return currencies.sort((a, b) => Number(b === CAPITAL_CURRENCY) - Number(a === CAPITAL_CURRENCY))
}
