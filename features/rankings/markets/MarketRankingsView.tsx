/*
 * Shows one ranking of a market, with tabs for its categories, heads that sort and a pager; a row
 * opens a stock's chart or a board's members. The categories load first, and the chosen one goes
 * to `Ranking`, which asks for a single page by category, sort and order. What the user asks for
 * lives in `useKeptChoice`, while the rows on screen are held apart, together with the page, sort
 * and order they came with. Heads, ranks and scrolling follow those shown rows, so they change
 * when an answer arrives and not at the click.
 */
import { ChevronLeft } from 'lucide-react'
import { useState } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Pager } from '#app/kit/button/Pager.tsx'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { useBeginAtTop } from '#app/kit/loading/useBeginAtTop.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { usePhoneBackClose } from '#app/platform/back/useOverlayBackClose.ts'
import { MarketBoardMembers } from '#features/market/boards/MarketBoardMembers.tsx'
import { useMarketBoardsResource } from '#features/market/boards/useMarketBoardsResource.ts'
import { ResearchLoadError } from '#features/market/research/InfowayResourceGate.tsx'
import { useKeptChoice } from '#features/market/useKeptChoice.ts'
import { buildMarketRowEntry } from '#features/rankings/marketRowEntry.ts'
import { SortHeader, type SortDirection } from '#features/rankings/SortHeader.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { useShownRow } from '#market-data/quotes/useShownQuote.ts'
import { marketOverviewLang } from '#market-data/reference/infoway/DataMarketOverviewClient.ts'
import {
  fetchMarketRank,
  fetchRankCategories,
  type MarketRankPage,
  rankRowToInstrument,
  type MarketRankCategory,
  type MarketRankRow,
  type RankedMarket,
} from '#market-data/reference/infoway/marketBoards.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { DAY_MS, dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { MISSING_NUMBER, withRealMinus, type MaybeNumber } from '#packages/core/numbers/decimals.ts'
import { MAX_RANK_PAGES, RANK_PAGE_ROWS } from '#packages/core/wire/marketBoards.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'

/** The fields that the service's sorts stand for. */
const SORTED_FIELDS: Record<string, keyof MarketRankRow> = {
  chg_pct: 'changePct',
  turnover: 'turnover',
  market_cap: 'marketCap',
  popularity: 'popularity',
}

/**
 * Made once for the module, so the table gets the same `ref` on each render. One made during a
 * render would be new every time, and React would detach and attach it again.
 */
const rowsAsOneStop = asOneStop('.market-row:not(.market-row--head)')

interface MarketRankingsViewProps {
  market: RankedMarket
  /**
   * Picks the categories on offer by their type: `stocks` keeps "ST" and `plates` keeps "BK".
   */
  kind: 'stocks' | 'plates'
  /**
   * While false, the ranking's resource gets an empty key and the members of an open board are not
   * mounted. The categories load either way.
   */
  active: boolean
}

/** One ranking of a market at a time, which the heads of its columns sort. */
export function MarketRankingsView({ market, kind, active }: MarketRankingsViewProps) {
  const { t, locale } = useI18n()
  const lang = marketOverviewLang(locale)
  // The language is part of the key because the request depends on it. The list is asked for again
  // once a day.
  const categories = useMarketBoardsResource(
    `categories:${market}:${lang}`,
    (signal) => fetchRankCategories(market, lang, signal),
    { pollMs: DAY_MS },
  )
  // The name holds the kind too, so stocks and plates of one market each remember their own tab.
  const [chosenKey, setChosenKey] = useKeptChoice(`category ${market} ${kind}`, '')
  const offered = categories.data?.filter(({ type }) => type === (kind === 'stocks' ? 'ST' : 'BK')) ?? []
  // A kept key that is no longer offered falls back to the first category, so an old choice needs
  // no cleaning up.
  const category = offered.find(({ key }) => key === chosenKey) ?? offered[0]
  // An error takes the whole view only while there is no category to show.
  if (!category) {
    if (categories.error !== undefined) return <ResearchLoadError error={categories.error} retry={categories.retry} />
    return <SkeletonRows count={10} label={t('marketIntel.common.loading')} />
  }
  // The key of `Ranking` holds market and category, so a change of either mounts a new one. Its
  // kept rows, total and open board are plain state and would otherwise appear under the wrong
  // category.
  return (
    <>
      {offered.length > 1 && (
        <div className="rankings-tabs">
          <Tabs value={category.key} onValueChange={setChosenKey}>
            <TabList aria-label={t('marketIntel.boards.categoriesAria')}>
              {offered.map(({ key }) => (
                <Tab key={key} value={key} hasPanel={false}>
                  {t(`marketIntel.boards.categories.${key}`)}
                </Tab>
              ))}
            </TabList>
          </Tabs>
        </div>
      )}
      <Ranking key={`${market} ${category.key}`} market={market} category={category} active={active} />
    </>
  )
}

interface RankingProps {
  market: RankedMarket
  category: MarketRankCategory
  active: boolean
}

function Ranking({ market, category, active }: RankingProps) {
  const { t, locale } = useI18n()
  const lang = marketOverviewLang(locale)
  // The place that is asked for, which may be ahead of the rows on screen. Each category of a
  // market keeps its own, and starts on page 1 with its default sort, highest first.
  const [{ sort, order, page }, setPlace] = useKeptChoice<{ sort: string; order: SortDirection; page: number }>(
    `place ${market} ${category.key}`,
    { sort: category.defaultSort, order: 'desc', page: 1 },
  )
  // The board whose members are open. The ranking is hidden meanwhile but stays mounted.
  const [board, setBoard] = useState<MarketRankRow>()
  usePhoneBackClose(active && board !== undefined, () => setBoard(undefined))
  // The key names all that the request depends on, so a new page, sort, order or language asks
  // again.
  const {
    data: answer,
    loading,
    error,
    retry,
    isStale,
  } = useMarketBoardsResource(
    active ? ['rank', market, category.key, page, sort, order, lang].join(':') : '',
    (signal) => fetchMarketRank({ market, category, page, sort, order, lang }, signal),
  )
  // The last rows stay until the next page or order has come or failed. They keep their ranks, and the arrow above them.
  const [kept, setKept] = useState<{ answer: MarketRankPage; page: number; sort: string; order: SortDirection }>()
  // Held apart from the kept rows, so the pager still knows its page count after a failure has
  // dropped them.
  const [total, setTotal] = useState(0)
  // State set during a render makes React render again at once, before anything is painted. The
  // comparison by identity ends this: in the next pass the answer is already the kept one.
  if (answer && answer !== kept?.answer) {
    setKept({ answer, page, sort, order })
    setTotal(answer.total)
  } else if (!answer && error !== undefined && kept) {
    // Only a failure without an answer drops the rows. One that comes beside an answer leaves
    // them, with the error above.
    setKept(undefined)
  }
  // Without kept rows, the heads and the pager follow the place that is asked for.
  const shown = kept ?? { page, sort, order }
  // Made from the shown place: while rows are kept, it changes only when new ones replace them,
  // not at the click.
  const list = useBeginAtTop<HTMLDivElement>(`${shown.page} ${shown.sort} ${shown.order}`)
  // Turns the order that the user sees, not the one asked for. With turnover shown descending, a
  // click asks for ascending, and a second click before the answer asks for the same again.
  // Another column starts descending, and the page goes back to 1.
  const sortBy = (key: string) => {
    setPlace({ sort: key, order: shown.sort === key && shown.order === 'desc' ? 'asc' : 'desc', page: 1 })
  }
  // The first figure stands above the price, and the others share a column.
  const [main = '', ...others] = category.sorts.filter((key) => Object.hasOwn(SORTED_FIELDS, key))
  const head = (key: string) => (
    <SortHeader
      key={key}
      label={t(`marketIntel.boards.sorts.${key}`)}
      direction={shown.sort === key ? shown.order : undefined}
      onSort={() => sortBy(key)}
    />
  )
  // At least one page, even for a total of 0, and at most `MAX_RANK_PAGES`. With 20 rows a page, a
  // total of 41 would give 3.
  const pageCount = Math.min(MAX_RANK_PAGES, Math.max(1, Math.ceil(total / RANK_PAGE_ROWS)))
  // Skeletons appear only when no rows are kept; otherwise the old rows stay and `aria-busy` tells
  // of the loading. The pager gets both the shown and the asked page. Turning a page keeps the
  // asked sort and order.
  const ranking = (
    <div ref={list} className="rankings-list" hidden={board !== undefined} aria-busy={loading}>
      {isStale && <p className="rankings-note">{t('marketIntel.common.dataStale')}</p>}
      {error !== undefined && <ResearchLoadError error={error} retry={retry} />}
      <div ref={rowsAsOneStop} role="table">
        <div className="market-row market-row--head" role="row">
          <span role="columnheader">{t('marketIntel.common.name')}</span>
          <div>
            {head(main)}
            {category.type === 'ST' && <span role="columnheader">{t('marketIntel.boards.price')}</span>}
          </div>
          <div>{others.map(head)}</div>
        </div>
        {kept?.answer.rows.map((row, place) => (
          <RankedRow
            key={row.symbol}
            row={row}
            rank={(shown.page - 1) * RANK_PAGE_ROWS + place + 1}
            market={market}
            categoryKey={category.key}
            sort={shown.sort}
            main={main}
            others={others}
            onOpenBoard={setBoard}
          />
        ))}
      </div>
      {!kept && loading && <SkeletonRows count={10} label={t('marketIntel.common.loading')} />}
      <Pager
        className="rankings-pages"
        page={shown.page}
        askedPage={page}
        pageCount={pageCount}
        previousLabel={t('marketIntel.boards.previous')}
        nextLabel={t('marketIntel.boards.next')}
        onPage={(next) => setPlace({ sort, order, page: next })}
      />
    </div>
  )
  // The code of the board is there, because a row calls `onOpenBoard` only if it has one.
  return (
    <>
      {/* It keeps its place while the user looks at a board's members. */}
      {ranking}
      {board && (
        <div className="rankings-list">
          <Button
            size="sm"
            variant="ghost"
            icon={<Icon icon={ChevronLeft} size="sm" />}
            onClick={() => setBoard(undefined)}
          >
            {t('marketIntel.boards.backToRanking')}
          </Button>
          <div className="rankings-board">
            {active && (
              <MarketBoardMembers
                market={market}
                plate={board.plateCode!}
                name={board.localizedNames[locale] ?? board.name}
              />
            )}
          </div>
        </div>
      )}
    </>
  )
}

interface RankedRowProps {
  row: MarketRankRow
  /**
   * Counted from 1 through the whole ranking, not the page. With 20 rows a page, the first row of
   * page 3 has (3 - 1) × 20 + 0 + 1 = 41.
   */
  rank: number
  market: RankedMarket
  categoryKey: string
  sort: string
  main: string
  others: readonly string[]
  /**
   * Called only for a row that is no stock and has a plate code.
   */
  onOpenBoard: (row: MarketRankRow) => void
}

function RankedRow({ row: ranked, rank, market, categoryKey, sort, main, others, onOpenBoard }: RankedRowProps) {
  const { t, locale } = useI18n()
  const { nameOf } = useInstrumentNames()
  // Undefined for a row that stands for no stock. Name, click, price and question all branch on
  // it.
  const stock = rankRowToInstrument(ranked, market)
  // The figures below are read from this row, but rank and order stay those of the fetched page.
  const row = useShownRow(stock, ranked)
  const boardName = row.localizedNames[locale]
  const name = stock ? nameOf(stock) : (boardName ?? row.name)
  // A stock opens its chart and a board its members. A row with neither does nothing, and its
  // button is disabled.
  const open = () => (stock ? void selectChartSymbol(stock) : row.plateCode && onOpenBoard(row))
  const asked = stock && instrumentMentionFor(stock)
  // Takes the figures of the current render, so the question says what the row shows. The date is
  // worked out at the click, from the trading schedule of the stock.
  const ask = () => {
    if (!stock || !asked) return
    const { last, changePct, turnover } = row
    openAskAi({
      scene: 'rankings.row',
      values: {
        symbol: asked.label,
        price: formatInstrumentPrice(last, stock.market, stock.code),
        change: formatPercentLabel(changePct),
      },
      mentions: asked.mentions,
      data: buildMarketRowEntry({
        instrumentId: stock.instrumentId,
        symbol: { code: stock.code, market },
        board: { kind: 'ranking', category: categoryKey, sortKey: sort, rank },
        quote: { price: last, changePct, amount: turnover },
        dataDate: dateKeyOfDay(tradingScheduleOf({ ...stock, symbol: stock.code }).lastOpenedDay(Date.now())),
      }),
      object: entryObjectKey('stock-flow', stock.instrumentId),
    })
  }
  // Only the change is a percentage and carries `data-sign`; the other figures are amounts.
  const figure = (key: string) => {
    const value = row[SORTED_FIELDS[key]!] as MaybeNumber
    const isChange = key === 'chg_pct'
    return (
      <span key={key} role="cell" data-sign={isChange ? percentSign(value) : undefined}>
        {isChange ? withRealMinus(formatPercentLabel(value)) : amountText(value)}
      </span>
    )
  }
  // The cells follow the head: the price stands under the main figure for stocks only, and the
  // other figures share the last column.
  return (
    <div className="market-row" role="row">
      <span className="rank-row__name" role="cell">
        <button type="button" disabled={!stock && !row.plateCode} onClick={open}>
          {/* The names of boards come in Chinese and English only. */}
          <span lang={stock || boardName ? undefined : marketOverviewLang(locale)} title={name}>
            {name}
          </span>
        </button>
        <small>
          {stock ? toQualifiedCode(stock) : t('marketIntel.boards.openMembers')}
          {row.delay && ` · ${t('marketIntel.boards.delayed')}`}
          {asked && <AskAiButton mark className="rankings-ask" scene="rankings.row" target={name} onAsk={ask} />}
        </small>
      </span>
      <div>
        {figure(main)}
        {stock && <small role="cell">{formatInstrumentPrice(row.last, stock.market, stock.code)}</small>}
      </div>
      <div>{others.map(figure)}</div>
    </div>
  )
}

/**
 * Anything but a finite number becomes the placeholder, so a figure the service left out does not
 * read as zero.
 */
function amountText(value: MaybeNumber): string {
  return isFiniteNumber(value) ? formatCompactAmount(value, 1) : MISSING_NUMBER
}
