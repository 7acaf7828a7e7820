/*
 * Lists the stocks of one board page by page, with a price, a change and a watchlist star for
 * each. The board, page and language form the key under which a page is loaded, and the pager
 * moves through them by changing the page. One star state is shared by the rows, while each row
 * gets its own displayed quote.
 */
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Pager } from '#app/kit/button/Pager.tsx'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { FundamentalLoading } from '#features/market/panelParts.tsx'
import { ResearchLoadError } from '#features/market/research/InfowayResourceGate.tsx'
import { InstrumentOpenButton, ResearchCard } from '#features/market/research/researchParts.tsx'
import { RowStar } from '#features/picker/list/PickerRows.tsx'
import { usePickerWatchlistStar } from '#features/picker/list/usePickerWatchlistStar.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { marketOverviewLang } from '#market-data/reference/infoway/DataMarketOverviewClient.ts'
import { useShownRow } from '#market-data/quotes/useShownQuote.ts'
import { fetchPlateMembers, type PlateMembersPage } from '#market-data/reference/infoway/marketBoards.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { MAX_MEMBER_PAGES, MEMBER_PAGE_ROWS } from '#packages/core/wire/marketBoards.ts'
import { useMarketBoardsResource } from './useMarketBoardsResource.ts'
import '#features/market/MarketTab.css'

interface MarketBoardMembersProps {
  market: string
  /** The board's code. */
  plate: string
  name: string
}

/** The members of a board, each of which opens on the chart and can join the watchlist. */
export function MarketBoardMembers({ market, plate, name }: MarketBoardMembersProps) {
  const { t, locale } = useI18n()
  const star = usePickerWatchlistStar()
  const [page, setPage] = useStateOf(plate, 1)
  const lang = marketOverviewLang(locale)
  // The key must name everything the loader depends on. An argument added to the fetch but not to
  // the key would let one result stand for another.
  const { data, loading, error, retry, isStale } = useMarketBoardsResource(
    `members:${market}:${plate}:${page}:${lang}`,
    (signal) => fetchPlateMembers(plate, page, lang, signal),
  )
  // Before data arrives the total counts as 0, and the lower bound still gives one page. At 20
  // rows a page, 45 members would make ceil(2.25) = 3 pages; the upper limit is applied last, so
  // it holds for any total.
  const pageCount = Math.min(MAX_MEMBER_PAGES, Math.max(1, Math.ceil((data?.total ?? 0) / MEMBER_PAGE_ROWS)))
  // The placeholder appears only while there is nothing to show; during a reload the rows at hand
  // stay, and a stale note or an error stands above them. The group menu is rendered once, outside
  // the list, because the rows share one `star`.
  return (
    <ResearchCard
      title={name}
      aside={
        <Pager
          size="xs"
          page={page}
          pageCount={pageCount}
          previousLabel={t('marketIntel.boards.previous')}
          nextLabel={t('marketIntel.boards.next')}
          onPage={setPage}
        />
      }
    >
      {loading && !data && <FundamentalLoading label={t('marketIntel.common.loading')} />}
      {isStale && <p className="market-note">{t('marketIntel.common.dataStale')}</p>}
      {error !== undefined && <ResearchLoadError error={error} retry={retry} />}
      <ul className="research-list">
        {data?.members.map((member) => (
          <Member key={member.symbol} member={member} market={market} star={star} />
        ))}
      </ul>
      {star.groupMenu}
    </ResearchCard>
  )
}

interface MemberProps {
  /**
   * Taken from the page type, so a row follows the shape of the fetched data without a second
   * declaration.
   */
  member: PlateMembersPage['members'][number]
  market: string
  star: ReturnType<typeof usePickerWatchlistStar>
}

function Member({ member, market, star }: MemberProps) {
  const { nameOf } = useInstrumentNames()
  const { symbol, name } = member
  // This can come back empty, which the markup allows for: the row then shows the name the board
  // supplied and has no star, but still gets its open button, which needs only the raw code and
  // market.
  const stock = normalizeStockInfo({ code: symbol, name, market, type: 'stock' })
  // The price and change on display come from here and not from `member` directly. The hook runs
  // for every row, even one without a usable `stock`.
  const { last, changePct } = useShownRow(stock, member)
  // The sign goes into a data attribute for styling, apart from the text, and the minus is
  // replaced only once the percent label is finished.
  return (
    <li>
      <span>
        <InstrumentOpenButton code={symbol} name={stock ? nameOf(stock) : name} market={market} />
        <small>{symbol}</small>
      </span>
      <span>{formatInstrumentPrice(last, market, symbol)}</span>
      <span data-sign={percentSign(changePct)}>{withRealMinus(formatPercentLabel(changePct))}</span>
      {stock && <RowStar item={stock} star={star} />}
    </li>
  )
}
