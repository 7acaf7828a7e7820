import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Pager } from '#app/kit/button/Pager.tsx'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { ResearchLoadError } from '#features/market/research/InfowayResourceGate.tsx'
import { ResearchCard } from '#features/market/research/researchParts.tsx'
import { GLOBAL_CATEGORY } from '#features/picker/categories/categoryRules.ts'
import { PickerInstrumentList } from '#features/picker/list/PickerInstrumentList.tsx'
import { openStockByCode } from '#market-data/instruments/resolveAndOpenStock.ts'
import { marketOverviewLang } from '#market-data/reference/infoway/DataMarketOverviewClient.ts'
import { fetchPlateMembers } from '#market-data/reference/infoway/marketBoards.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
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
  const [page, setPage] = useStateOf(plate, 1)
  const lang = marketOverviewLang(locale)
  const { data, loading, error, retry, isStale } = useMarketBoardsResource(
    `members:${market}:${plate}:${page}:${lang}`,
    (signal) => fetchPlateMembers(plate, page, lang, signal),
  )
  const members = useMemo(
    () =>
      (data?.members ?? []).flatMap(({ symbol, name: memberName, last, changePct }) => {
        const stock = normalizeStockInfo({ code: symbol, name: memberName, market, type: 'stock' })
        return stock ? [{ stock, quote: { last, changePct, delay: false } }] : []
      }),
    [data, market],
  )
  const stocks = useMemo(() => members.map(({ stock }) => stock), [members])
  const pageCount = Math.min(MAX_MEMBER_PAGES, Math.max(1, Math.ceil((data?.total ?? 0) / MEMBER_PAGE_ROWS)))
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
      {isStale && <p className="market-note">{t('marketIntel.common.dataStale')}</p>}
      {error !== undefined && <ResearchLoadError error={error} retry={retry} />}
      {(data || loading) && (
        <div className="board-members">
          <PickerInstrumentList
            categoryKey={GLOBAL_CATEGORY}
            categoryLabel={name}
            subcategoryKey={`members:${plate}:${page}`}
            providedItems={stocks}
            providedQuotes={new Map(members.map(({ stock, quote }) => [toQualifiedCode(stock), quote]))}
            providedLoading={loading}
            onSelect={(stock) => openStockByCode({ code: toQualifiedCode(stock), market: stock.market })}
          />
        </div>
      )}
    </ResearchCard>
  )
}
