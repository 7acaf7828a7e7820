/*
 * Shows the results of the opening auction as a ranked table with tabs, board filters and paging.
 * The data hook supplies a phase, and only the ready phase mounts the results, which filter and
 * sort the entries and show them page by page. The view is held above the results because the tabs
 * and the column heads both change it. From a row, the user can open the share's intraday chart
 * or, once its record is known, ask about its figures.
 */
import { Clock, ListOrdered } from 'lucide-react'
import { memo, useCallback, useMemo, useState } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { ToggleChips } from '#app/kit/form/choice/Chips.tsx'
import { useBeginAtTop } from '#app/kit/loading/useBeginAtTop.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { useKeptChoice } from '#features/market/useKeptChoice.ts'
import { listedShareOf, resolveListedShare } from '#features/rankings/listedShares.ts'
import { buildMarketRowEntry } from '#features/rankings/marketRowEntry.ts'
import { SortHeader } from '#features/rankings/SortHeader.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import { openStockPicker } from '#market-data/instruments/resolveAndOpenStock.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { formatFixed, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { openLookedUpSymbol } from '#state/workspace/symbols/openSymbol.ts'
import {
  arrangeAuction,
  AUCTION_VIEWS,
  MARKET_GROUPS,
  type AuctionRow,
  type AuctionState,
  type AuctionView,
  type MarketGroup,
} from './auctionRows.ts'
import { useAuctionBoard } from './useAuctionBoard.ts'

const PAGE_ROWS = 50
const STORAGE_KEY = 'auction-markets'

/**
 * Leaves out the head, which shares the class of the rows. Created once for the module, because
 * React detaches and reattaches a ref whose function changes between renders.
 */
const rowsAsOneStop = asOneStop('.auction-row:not(.auction-row--head)')

const nameOfGroup = (group: MarketGroup) => `market${group[0]!.toUpperCase()}${group.slice(1)}`
/**
 * Builds a translation key, so "volumeRatio" becomes "tabVolumeRatio".
 */
const nameOfView = (view: AuctionView) => `tab${view[0]!.toUpperCase()}${view.slice(1)}`

/** What the opening call auction has made of each A-share. */
export function AuctionBoard({ visible = true }: { visible?: boolean }) {
  const { t } = useI18n()
  const { state, directory, reload } = useAuctionBoard(visible)
  // Kept here and not in the results, whose state is lost whenever the phase leaves ready.
  const [view, setView] = useKeptChoice<AuctionView>('auction view', 'change')
  return (
    <div className="auction">
      <div className="rankings-tabs">
        <Tabs value={view} onValueChange={setView}>
          <TabList aria-label={t('auction.viewTabsAria')}>
            {AUCTION_VIEWS.map((value) => (
              <Tab key={value} value={value} hasPanel={false}>
                {t(`auction.${nameOfView(value)}`)}
              </Tab>
            ))}
          </TabList>
        </Tabs>
      </div>
      {state.phase === 'loading' && <SkeletonRows count={10} label={t('auction.loading')} />}
      {state.phase === 'error' && (
        <ErrorState message={t('auction.loadFailed')} detail={state.detail} onRetry={reload} />
      )}
      {state.phase === 'pending' && (
        <EmptyState
          icon={<Icon icon={Clock} size="lg" />}
          title={t('auction.pendingTitle')}
          description={t('auction.pendingDesc')}
        />
      )}
      {state.phase === 'empty' && (
        <EmptyState icon={<Icon icon={ListOrdered} size="lg" />} title={t('auction.empty')} />
      )}
      {state.phase === 'ready' && <Results results={state} view={view} onView={setView} directory={directory} />}
    </div>
  )
}

interface ResultsProps {
  results: Extract<AuctionState, { phase: 'ready' }>
  view: AuctionView
  onView: (view: AuctionView) => void
  /**
   * Keyed by the share's code as it stands in the row. A code without an entry is normal until the
   * names have loaded.
   */
  directory: ReadonlyMap<string, StockInfo>
}

function Results({ results: { date, entries }, view, onView, directory }: ResultsProps) {
  const { t } = useI18n()
  // Passed as a function, so storage is read when the results mount and not at each render.
  const [groups, setGroups] = useState(readStoredGroups)
  // The count can exceed the ranked rows: ordered by change, shares without a price limit are
  // counted and reported as excluded but not listed.
  const { count, excluded, ranked } = useMemo(() => arrangeAuction(entries, view, groups), [entries, view, groups])
  // Names the list on show by view, date and boards. The paging and the scroll position both hang
  // on it, so a new order or filter begins again at the first page.
  const question = `${view} ${date} ${groups.join()}`
  // Grows by a page at a time and may pass the end: with 110 rows it goes 50, 100, 150, and the
  // button disappears at the last step.
  const [shownCount, setShownCount] = useStateOf(question, PAGE_ROWS)
  const list = useBeginAtTop<HTMLDivElement>(question)
  // Each change of the filter goes through here, so that the state and the stored choice stay the
  // same.
  const choose = (next: readonly MarketGroup[]) => {
    setGroups(next)
    writeStoredJson(STORAGE_KEY, next)
  }
  // An empty choice means all boards, so "all" is never stored as a group. Pressing a chosen board
  // removes it and pressing another adds it; releasing the last one returns to all.
  const toggle = (group: MarketGroup | 'all') => {
    if (group === 'all') choose([])
    else choose(groups.includes(group) ? groups.filter((other) => other !== group) : [...groups, group])
  }
  // Stays the same function while the date and view do, so showing more rows does not render the
  // memoized ones again.
  const ask = useCallback(
    (row: AuctionRow, rank: number, stock: StockInfo) => askAboutRow({ row, rank, stock, date, view }),
    [date, view],
  )
  // The head of the change column switches between two views: it goes from "change" to "fall", and
  // from any other view to "change". The other sortable heads only go from high to low. A rank is
  // the place in the whole sorted list, so paging does not alter it.
  return (
    <>
      <ToggleChips
        className="auction__markets"
        aria-label={t('auction.marketFilterAria')}
        options={(['all', ...MARKET_GROUPS] as const).map((value) => ({
          value,
          label: t(`auction.${value === 'all' ? 'marketAll' : nameOfGroup(value)}`),
        }))}
        pressed={groups.length === 0 ? ['all'] : groups}
        onToggle={toggle}
      />
      <p className="rankings-note">
        {t('auction.subject', { date: date.slice(5) })} · {t('auction.count', { count })}
      </p>
      <div ref={list} className="rankings-list">
        <div ref={rowsAsOneStop} role="table" aria-label={t('auction.subject', { date })}>
          <div className="auction-row auction-row--head" role="row">
            <span />
            <span role="columnheader">{t('auction.colName')}</span>
            <span role="columnheader">{t('auction.colPrice')}</span>
            <SortHeader
              label={t('auction.colChange')}
              direction={view === 'change' ? 'desc' : view === 'fall' ? 'asc' : undefined}
              onSort={() => onView(view === 'change' ? 'fall' : 'change')}
            />
            <span role="columnheader" aria-label={t('auction.colCode')} />
            <SortHeader
              label={t('auction.colAmount')}
              direction={view === 'amount' ? 'desc' : undefined}
              onSort={() => onView('amount')}
            />
            <SortHeader
              label={t('auction.colVolumeRatio')}
              direction={view === 'volumeRatio' ? 'desc' : undefined}
              onSort={() => onView('volumeRatio')}
            />
          </div>
          {ranked.slice(0, shownCount).map((row, place) => (
            <AuctionRowView key={row.tsCode} row={row} rank={place + 1} known={directory.get(row.tsCode)} onAsk={ask} />
          ))}
        </div>
        {count === 0 && <p className="rankings-note">{t('auction.emptyFiltered')}</p>}
        {excluded > 0 && <p className="rankings-note">{t('auction.excludedNoLimit', { count: excluded })}</p>}
        {shownCount < ranked.length && (
          <Button
            className="rankings-more"
            variant="ghost"
            size="sm"
            onClick={() => setShownCount(shownCount + PAGE_ROWS)}
          >
            {t('auction.showMore', { shown: shownCount, total: ranked.length })}
          </Button>
        )}
      </div>
    </>
  )
}

interface AuctionRowViewProps {
  row: AuctionRow
  rank: number
  /** The share's whole record, once the names have loaded. */
  known: StockInfo | undefined
  /**
   * Takes the share's record as a required argument, so a row can call it only once that record is
   * known.
   */
  onAsk: (row: AuctionRow, rank: number, stock: StockInfo) => void
}

/**
 * Memoized because a long list would otherwise render each row again at every press of the paging
 * button. This holds only while the row objects and the callback keep their identity.
 */
const AuctionRowView = memo(function AuctionRowView({ row, rank, known, onAsk }: AuctionRowViewProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const { tsCode, price, changePct, amount, volumeRatio } = row
  // Without a loaded record, the name is looked up by a share derived from the code. If that finds
  // nothing or an empty text, the code itself is shown.
  const name = nameOf(known ?? listedShareOf(tsCode)) || tsCode
  // The button to ask appears only with a known record, since the question needs it, while the
  // name can be pressed at any time. A missing volume ratio shows the placeholder, not zero.
  return (
    <div className="auction-row" role="row">
      <span>{rank}</span>
      <span className="rank-row__name" role="cell">
        <button type="button" title={t('auction.viewChart', { name })} onClick={() => void openIntraday(tsCode, known)}>
          {name}
        </button>
      </span>
      <span role="cell">{formatFixed(price, 2)}</span>
      <span role="cell" data-sign={percentSign(changePct)}>
        {withRealMinus(formatPercentLabel(changePct))}
      </span>
      <span role="cell" className="rank-row__under">
        {tsCode}
        {known && (
          <AskAiButton
            mark
            className="rankings-ask"
            scene="auction.row"
            target={name}
            onAsk={() => onAsk(row, rank, known)}
          />
        )}
      </span>
      <span role="cell" className="rank-row__under">
        {formatCompactAmount(amount, 1)}
      </span>
      <span role="cell" className="rank-row__under">
        {volumeRatio === null ? MISSING_NUMBER : formatFixed(volumeRatio, 2)}
      </span>
    </div>
  )
})

/** The intraday view is the whole workspace's, so the chart keeps its timeframe where the main one has no such view. */
async function openIntraday(tsCode: string, known: StockInfo | undefined): Promise<void> {
  // Read before the lookup, because the user may activate another chart while it runs.
  const { activeChartIndex } = useAppStore.getState()
  // A known record saves the request; otherwise the code is resolved when the lookup is called.
  const lookUp = async () => known ?? resolveListedShare(tsCode)
  // When nothing is found, the picker opens instead. Any outcome other than "opened" leaves the
  // timeframe alone.
  if ((await openLookedUpSymbol(lookUp, { onMissing: openStockPicker })) !== 'opened') return
  // Read again after the wait, since the state from before still holds the previous symbol.
  const { currentSymbol, setChartSessionTimeframe } = useAppStore.getState()
  if (isTimeframeSupported(currentSymbol, 'intraday')) {
    setChartSessionTimeframe(chartIdOf(activeChartIndex), 'intraday')
  }
}

interface AskedRow {
  row: AuctionRow
  rank: number
  stock: StockInfo
  date: string
  view: AuctionView
}

function askAboutRow({ row, rank, stock, date, view }: AskedRow): void {
  // A share that cannot be mentioned gets no question at all.
  const asked = instrumentMentionFor(stock)
  if (!asked) return
  const { tsCode, price, changePct, amount, volumeRatio } = row
  // The figures go along twice: as formatted text in the values, such as "-5.00%", and as plain
  // numbers in the data, such as -5. A volume ratio of null is left out of the values but stays
  // null in the quote passed on.
  openAskAi({
    scene: 'auction.row',
    values: {
      symbol: asked.label,
      date,
      price: formatFixed(price, 2),
      change: formatPercentLabel(changePct),
      ...(volumeRatio !== null && { volumeRatio: formatFixed(volumeRatio, 2) }),
      amount: formatCompactAmount(amount, 1),
    },
    mentions: asked.mentions,
    data: buildMarketRowEntry({
      instrumentId: stock.instrumentId ?? asked.mentions[0]?.id,
      symbol: { code: tsCode, market: stock.market },
      board: { kind: 'auction', category: 'auction', sortKey: view, rank },
      quote: { price, changePct, amount, volumeRatio },
      dataDate: date,
    }),
    object: entryObjectKey('stock-flow', stock.instrumentId),
  })
}

function readStoredGroups(): readonly MarketGroup[] {
  // Stored entries that name no current board are dropped. If none remain, the empty list shows
  // all boards.
  return listOf(readStoredJson(STORAGE_KEY)).filter((group) => isOneOf(group, MARKET_GROUPS))
}
