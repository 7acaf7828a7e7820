/*
 * Shows one day's listings below a bar with pickers for date, filter and order, a switch between
 * cards and table, and an export. Filter, sort and mode live in one preferences object, read at
 * mount and written at each change, while the date belongs to the parent. `arrange` derives the
 * shown rows, and the list and the export both use that one result. `DailyList` then settles what
 * to draw: skeleton, error, one of two empty states, table or cards, tested in that order.
 */
import { Download, LayoutList, Search, Table2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useLatestAsk } from '#agent/asking/entry/useLatestAsk.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { QuietSelect } from '#app/kit/form/field/QuietSelect.tsx'
import { useBeginAtTop } from '#app/kit/loading/useBeginAtTop.ts'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { requestLogin } from '#features/account/requestLogin.ts'
import { asksForSignIn } from '#features/rankings/describeFailure.ts'
import { openListedShare } from '#features/rankings/listedShares.ts'
import { toTsCode } from '#market-data/reference/toTsCode.ts'
import { supportsChipData } from '#market-data/reference/companies/coverage.ts'
import { isExchangeOpenOn } from '#packages/core/markets/calendars/tradingDays.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { DragonSeatRow } from '#packages/core/wire/dragonTiger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { askAboutListing } from './askAboutDragon.ts'
import { CompactSortHead, DailyCompactRow } from './DailyCompactTable.tsx'
import {
  compareDailyEntries,
  DAILY_FILTERS,
  DAILY_SORT_KEYS,
  matchesDailyFilter,
  type DailyEntryView,
  type DailyFilter,
  type DailySortKey,
  type DailyViewModel,
} from './dailyEntries.ts'
import {
  readDailyListPreferences,
  writeDailyListPreferences,
  type DailyListPreferences,
} from './dailyListPreferences.ts'
import { computeDragonSignals } from './dragonSignals.ts'
import { exportDailyList } from './exportDragon.ts'
import { DailyEntryCard } from './ListingCard.tsx'

/** How many trading days can be picked. A mark on the chart also leads to older ones. */
const OFFERED_DAYS = 30
const SKELETON_ROWS = 5

/**
 * Made once outside the component, so it keeps its identity between renders. The selector takes
 * cards and table rows but leaves out the head, which carries the `compact-listing` class too.
 */
const listingsAsOneStop = asOneStop('.listing, .compact-listing:not(.compact-listing--head)')

interface DragonDailyViewProps {
  state: DailyViewModel
  expandedEntryId: string | null
  isDetailLoading: boolean
  /**
   * Undefined when no day was picked; the picker then shows the day of the loaded state.
   */
  selectedDate: string | undefined
  onSelectDate: (date: string | undefined) => void
  onOpenSeat: (seatName: string) => void
  /** Takes the stock's code. */
  onToggleEntry: (tsCode: string) => void
  /**
   * May resolve to undefined, which the board does for a code that it has no entry for.
   */
  onLoadSeats: (tsCode: string) => Promise<readonly DragonSeatRow[] | undefined>
  onRefresh: () => void
}

/** The stocks on the dragon-tiger list of one day. */
export function DragonDailyView({ state, selectedDate, onSelectDate, ...props }: DragonDailyViewProps) {
  const { t } = useI18n()
  const watchlist = useAppStore((app) => app.watchlist)
  // The watched instruments are brought into the code form of `list.tsCode`, so that a row can be
  // looked up directly. Those that `supportsChipData` rejects are dropped before they are
  // converted.
  const watched = useMemo(() => new Set(watchlist.filter(supportsChipData).map(toTsCode)), [watchlist])
  // The reader is passed as a function and not called here, so React runs it for the first render
  // and not for each one.
  const [preferences, setPreferences] = useState(readDailyListPreferences)
  const { filter, sort, mode } = preferences
  // Gives the same merged object to the state and to the store. The merge starts from the
  // preferences of this render, so fields that change together belong in one call, as `sortBy`
  // does with key and direction.
  const prefer = (change: Partial<DailyListPreferences>) => {
    setPreferences({ ...preferences, ...change })
    writeDailyListPreferences({ ...preferences, ...change })
  }
  // A click on the heading that is sorted descending turns it to ascending, and any other click
  // gives descending. From 'net' descending, 'net' leads to 'net' ascending, and 'pct' leads to
  // 'pct' descending. The picker in the bar has no such toggle and sets descending each time.
  const sortBy = (key: DailySortKey) =>
    prefer({ sort: { key, direction: sort.key === key && sort.direction === 'desc' ? 'asc' : 'desc' } })

  // Filtering computes the signals of each entry, so the result is kept while its inputs stay the
  // same. A switch between cards and table, for instance, changes only `mode` and reuses it.
  const shown = useMemo(() => arrange(state.entries, filter, sort, watched), [state.entries, filter, sort, watched])
  // Counts among all entries of the day and not among the shown ones, so each option tells how
  // many rows it would give. The sort is left out because only the length matters.
  const countOf = (one: DailyFilter) => arrange(state.entries, one, undefined, watched).length
  const isCard = mode === 'card'
  // The key names what makes this another list: the day, the filter or the order. The mode is not
  // part of it, so changing between cards and table leaves the key as it is.
  const list = useBeginAtTop<HTMLDivElement>(`${state.tradeDate} ${filter} ${sort.key} ${sort.direction}`)
  const listRef = useMergedRef(list, listingsAsOneStop)
  // A picked day goes before the day of the data, so the picker shows the choice at once, even
  // while the old rows are still there. The export uses `state.tradeDate` instead, the day that
  // the rows belong to. The labels drop the first five characters of the date, its year and dash.
  return (
    <>
      <div className="rankings-bar">
        <QuietSelect
          label={t('panelExtras.dragonDaily.dateAria')}
          value={selectedDate ?? state.tradeDate}
          options={offeredDays(selectedDate ?? state.tradeDate).map((date) => ({ value: date, label: date.slice(5) }))}
          onChange={onSelectDate}
        />
        <QuietSelect
          label={t('panelExtras.dragonDaily.filterAria')}
          value={filter}
          options={DAILY_FILTERS.map((value) => ({
            value,
            label: `${t(`panelExtras.dragonDaily.filters.${value}`)} ${countOf(value)}`,
          }))}
          onChange={(chosen) => prefer({ filter: chosen })}
        />
        <QuietSelect
          label={t('panelExtras.dragonDaily.sortAria')}
          value={sort.key}
          options={DAILY_SORT_KEYS.map((value) => ({ value, label: t(`panelExtras.dragonDaily.sorts.${value}`) }))}
          onChange={(key) => prefer({ sort: { key, direction: 'desc' } })}
        />
        <span className="rankings-bar__actions">
          <IconButton
            size="sm"
            icon={<Icon icon={isCard ? Table2 : LayoutList} />}
            aria-label={t(`panelExtras.dragonDaily.${isCard ? 'showTable' : 'showCards'}`)}
            title={t(`panelExtras.dragonDaily.${isCard ? 'showTable' : 'showCards'}`)}
            onClick={() => prefer({ mode: isCard ? 'compact' : 'card' })}
          />
          <IconButton
            size="sm"
            icon={<Icon icon={Download} />}
            aria-label={t('panelExtras.dragonDaily.export')}
            title={t('panelExtras.dragonDaily.export')}
            disabled={shown.length === 0}
            onClick={() => exportDailyList(shown, state.tradeDate, t)}
          />
        </span>
      </div>
      {state.partialReason && <InlineNotice className="rankings-notice">{state.partialReason}</InlineNotice>}
      <div ref={listRef} className="rankings-list" aria-busy={state.loading}>
        <DailyList {...props} state={state} shown={shown} preferences={preferences} watched={watched} onSort={sortBy} />
      </div>
    </>
  )
}

/**
 * The date props stay with the parent. The list gets the arranged rows and also the full `state`,
 * because it needs both to tell a day without listings from a filter without matches.
 */
interface DailyListProps extends Omit<DragonDailyViewProps, 'selectedDate' | 'onSelectDate'> {
  shown: readonly DailyEntryView[]
  preferences: DailyListPreferences
  watched: ReadonlySet<string>
  onSort: (key: DailySortKey) => void
}

function DailyList({ state, shown, preferences, watched, onSort, ...props }: DailyListProps) {
  const { t } = useI18n()
  const { busyKey, run } = useLatestAsk()
  const { onLoadSeats, onRefresh, onOpenSeat, onToggleEntry, expandedEntryId, isDetailLoading } = props
  // The skeleton appears only while there are no entries, so a reload leaves the old rows in place
  // and the wrapper's `aria-busy` tells of it. This test has to come before the one for an empty
  // day, which would otherwise be announced during the first load.
  if (state.loading && state.entries.length === 0) return <DailySkeleton mode={preferences.mode} />
  // An error takes the place of the list even when there are entries from before.
  if (state.error) return <DailyError error={state.error} onRetry={onRefresh} />
  if (state.entries.length === 0) {
    return (
      <EmptyState
        icon={<Icon icon={Search} size="lg" />}
        title={t('panelExtras.dragonDaily.emptyTitle')}
        description={t('panelExtras.dragonDaily.emptyDesc')}
      />
    )
  }
  // The day has listings here, but the filter let none through, so the text gives the number of
  // all entries.
  if (shown.length === 0) {
    return (
      <EmptyState
        icon={<Icon icon={Search} size="lg" />}
        title={t('panelExtras.dragonDaily.filterEmptyTitle')}
        description={t('panelExtras.dragonDaily.filterEmptyDesc', { count: state.entries.length })}
      />
    )
  }
  const shared = (entry: DailyEntryView) => ({
    entry,
    isWatchlist: watched.has(entry.list.tsCode),
    isAskBusy: busyKey === entry.list.tsCode,
    onSelectStock: openListedShare,
    // The stock code is the key of a question, and `busyKey` is compared with that same code to
    // disable just this listing's button. The seats are passed as a function, which leaves it to
    // `askAboutListing` when to load them.
    onAskStock: (asked: DailyEntryView) =>
      run(asked.list.tsCode, (isCurrent) => askAboutListing(asked, () => onLoadSeats(asked.list.tsCode), isCurrent)),
  })
  if (preferences.mode === 'compact') {
    return (
      <div role="table" aria-label={t('panelExtras.dragonDaily.listAria')}>
        <CompactSortHead sort={preferences.sort} onSort={onSort} />
        {shown.map((entry) => (
          <DailyCompactRow key={entry.entryId} {...shared(entry)} />
        ))}
      </div>
    )
  }
  // Only the card whose entry id equals `expandedEntryId` is open. Each card is given
  // `isDetailLoading`, but a closed card takes no notice of it.
  return shown.map((entry) => (
    <DailyEntryCard
      key={entry.entryId}
      {...shared(entry)}
      isExpanded={entry.entryId === expandedEntryId}
      isDetailLoading={isDetailLoading}
      onToggleExpand={onToggleEntry}
      onOpenSeat={onOpenSeat}
    />
  ))
}

function DailyError({ error, onRetry }: { error: string; onRetry: () => void }) {
  const { t } = useI18n()
  const text = (name: string) => t(`panelExtras.dragonBoard.${name}`)
  // One string serves two cases. If `asksForSignIn` accepts it, the user gets a permission message
  // with a login button beside the retry; any other string is shown as the detail of a server
  // failure.
  return asksForSignIn(error) ? (
    <ErrorState
      errorType="permission"
      message={text('loginRequired')}
      detail={text('loginRequiredDetail')}
      onRetry={onRetry}
      actionButton={{ label: text('login'), onClick: () => requestLogin() }}
    />
  ) : (
    <ErrorState errorType="server" message={text('loadFailed')} detail={error} onRetry={onRetry} />
  )
}

/**
 * The placeholders follow the chosen mode, with three bars for a card and one for a table row. The
 * bars are decorative, so the wrapper's label has to tell what is going on.
 */
function DailySkeleton({ mode }: Pick<DailyListPreferences, 'mode'>) {
  const { t } = useI18n()
  return (
    <div className="rankings-skeleton" role="status" aria-busy aria-label={t('panelExtras.dragonDaily.loading')}>
      {Array.from({ length: SKELETON_ROWS }, (_, row) => (
        <div key={row}>
          <Skeleton decorative width="42%" height={12} />
          {mode === 'card' && <Skeleton decorative width="100%" height={6} />}
          {mode === 'card' && <Skeleton decorative width="64%" height={10} />}
        </div>
      ))}
    </div>
  )
}

/** The entries that pass the filter, in order. */
export function arrange(
  entries: readonly DailyEntryView[],
  filter: DailyFilter,
  sort: DailyListPreferences['sort'] | undefined,
  watched: ReadonlySet<string>,
): DailyEntryView[] {
  // `filter` returns a new array, so the sort below, which works in place, cannot reorder the
  // caller's entries.
  const kept = entries.filter((entry) => matchesDailyFilter(entry, computeDragonSignals(entry), filter, watched))
  if (!sort) return kept
  // The comparator's own order counts as descending, and ascending negates it. If it returns -5
  // for a and b, descending keeps a first, while ascending gets 5 and puts b first. Entries that
  // compare as 0 keep their incoming order both ways, because the sort is stable.
  const sign = sort.direction === 'desc' ? 1 : -1
  return kept.sort((a, b) => sign * compareDailyEntries(a, b, sort.key))
}

/** The last trading days, the newest first, and the one that is shown. */
function offeredDays(shownDate: string): string[] {
  const dates: string[] = []
  // Steps back from the present day in Beijing, whatever the viewer's own zone is, and takes only
  // days on which the exchange is open. Closed days are passed over without counting, so the loop
  // covers more than 30 calendar days. Today is offered as soon as it begins, if it is a trading
  // day.
  for (let day = zonedDay(Date.now(), BEIJING_TIME_ZONE); dates.length < OFFERED_DAYS; day--) {
    if (isExchangeOpenOn('cn-stock', day)) dates.push(dateKeyOfDay(day))
  }
  // Without this the picker could hold a value that none of its options has. An older day goes to
  // the end, which keeps the newest first. While no day is known, nothing is added.
  return dates.includes(shownDate) || !shownDate ? dates : [...dates, shownDate]
}
