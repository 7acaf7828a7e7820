/*
 * Shows one board in detail: its figures, a sortable list of its stocks and a short news brief.
 * `SectorPane` loads the snapshot and keeps the sort order in local state, while the focus mark
 * lives in the review workflow, where `toggleMark` changes it. The sort buttons report a key to
 * `sortBy`, and the list is sorted and cut again on each render. The smaller components below draw
 * from props alone, apart from the button that moves the review to its news step.
 */
import { Star } from 'lucide-react'
import { useState } from 'react'
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { sanitizeAnswerLink } from '#app/kit/markdown/sanitizeAnswerLink.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { signedYiText, yiText } from '#app/i18n/numbers/yiTexts.ts'
import { DataNote } from '#features/review/data/DataNote.tsx'
import { WatchableStock } from '#features/review/stocks/WatchableStock.tsx'
import { review, useReviewWorkflow } from '#features/review/window/reviewDay.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { BoardFlowRow, BoardKind } from '#market-data/reference/boardMoneyFlow.ts'
import { languageOfBoardName, useBoardNames } from '#market-data/reference/boardNames.ts'
import type { NewsItem } from '#market-data/reference/news/newsReaders.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { formatFixed, MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { reviewToneClass } from '#state/review/model/model.ts'
import { sortSectorStocks, type SectorDetail, type SectorSort } from './sectorDetail.ts'
import { useSectorDetailSnapshot } from './useSectorData.ts'

/** The heads of the list, in the order of its columns. The first two share one. */
const SORTS = [
  { key: 'score', labelKey: 'reviewFlow.sectorStep.sort.score' },
  { key: 'name', labelKey: 'reviewFlow.sectorStep.sort.name' },
  { key: 'price', labelKey: 'reviewFlow.common.price' },
  { key: 'flow', labelKey: 'reviewFlow.common.capital' },
  { key: 'change', labelKey: 'reviewFlow.common.change' },
] as const

/**
 * Used for prices above zero. A price of 0 counts as missing: the row shows the sign for a missing
 * number, and the origin passed along with the stock leaves the price out.
 */
const PRICE_DECIMALS = 2
/** Of all members, once they are in order. */
const SHOWN_MEMBERS = 30

interface SectorPaneProps {
  /**
   * The two amounts come from the board's row in the list, not from the loaded detail. Either may
   * be undefined, and then `SectorFigures` drops the split of buys and sells.
   */
  board: Pick<BoardFlowRow, 'code' | 'name' | 'netBuyAmount' | 'netSellAmount'>
  kind: BoardKind
  days: number
}

/** The stocks of one board, the strongest first. */
export function SectorPane({ board, kind, days }: SectorPaneProps) {
  const { t } = useI18n()
  // For display only. The snapshot and the origin of a stock use `board.name`, which doesn't
  // change with the language shown.
  const boardName = useBoardNames()(board.name)
  const { nameOf } = useInstrumentNames()
  const { name, code } = board
  const { value: detail, isLoading, dataState } = useSectorDetailSnapshot({ id: code, name }, kind, days)
  const [sort, setSort] = useState<SectorSort>({ key: 'score', direction: 'desc' })
  // A board without a mark gives undefined here, so the star is drawn empty and the button isn't
  // pressed.
  const isMarked = useReviewWorkflow().sectorMarks[code] === 'focus'

  // A new column starts descending, and another click on the same one flips it. From the initial
  // score order, clicking price gives price descending, then ascending, then descending again.
  function sortBy(key: SectorSort['key']): void {
    setSort({ key, direction: sort.key === key && sort.direction === 'desc' ? 'asc' : 'desc' })
  }
  // The order matters: sorting comes before the cut, so the sort decides which stocks are shown,
  // not just how they are arranged. With 80 members, change ascending lists the 30 lowest of all
  // 80, not the 30 highest reversed. Names are sorted with `nameOf`, so that the order can follow
  // the names on screen. While there is no detail, this stays empty too.
  const shown = detail && sortSectorStocks(detail.members, sort, nameOf).slice(0, SHOWN_MEMBERS)
  return (
    <section className="sector-pane">
      <div className="sector-pane__head">
        <h4 lang={languageOfBoardName(boardName)}>{boardName}</h4>
        <Button
          size="xs"
          variant="ghost"
          icon={<Icon icon={Star} size="sm" fill={isMarked ? 'currentColor' : 'none'} />}
          aria-pressed={isMarked}
          onClick={() => toggleMark(code)}
        >
          {t('reviewFlow.sectorStep.focus')}
        </Button>
      </div>
      {isLoading && <SkeletonRows />}
      <DataNote dataState={dataState} />
      {detail && (
        <>
          <SectorFigures detail={detail} board={board} />
          <div className="sector-pane__sorts" role="group" aria-label={t('reviewFlow.sectorStep.sortAria')}>
            {SORTS.map(({ key, labelKey }) => (
              <SortHeaderButton key={key} label={t(labelKey)} sortKey={key} sort={sort} onSort={sortBy} />
            ))}
          </div>
          <ol ref={listAsOneStop} className="watchable-list sector-stocks">
            {shown?.map(({ stock, price, changePercent, netInflow, tags, trader }) => (
              <WatchableStock
                key={toQualifiedCode(stock)}
                stock={stock}
                source="sector"
                origin={{ sourceId: code, sourceLabel: name, price: price || undefined, changePercent }}
                changePercent={changePercent}
                detail={
                  tags.length > 0 && (
                    <>
                      {tags.join(' · ')} {trader && <span lang="zh-CN">{trader}</span>}
                    </>
                  )
                }
                hasWatchlistToggle
              >
                <span>{price > 0 ? formatFixed(price, PRICE_DECIMALS) : MISSING_NUMBER}</span>
                <span className={reviewToneClass(netInflow)}>{signedYiText(netInflow)}</span>
              </WatchableStock>
            ))}
          </ol>
          <SectorNewsBrief items={detail.news} />
        </>
      )}
    </section>
  )
}

interface SortHeaderButtonProps {
  label: string
  sortKey: SectorSort['key']
  sort: SectorSort
  onSort: (key: SectorSort['key']) => void
}

/**
 * Holds no state: the pane owns the sort, so at most one button is active at a time. The arrow
 * shows the current direction, or both directions on an inactive column.
 */
function SortHeaderButton({ label, sortKey, sort, onSort }: SortHeaderButtonProps) {
  const { t } = useI18n()
  const isActive = sort.key === sortKey
  return (
    <button
      type="button"
      aria-pressed={isActive}
      aria-label={t('reviewFlow.sectorStep.controls.sort', { label })}
      onClick={() => onSort(sortKey)}
    >
      {label}
      <i>{isActive ? (sort.direction === 'desc' ? '↓' : '↑') : '↕'}</i>
    </button>
  )
}

function SectorFigures({ detail, board }: { detail: SectorDetail; board: SectorPaneProps['board'] }) {
  const { t } = useI18n()
  const { netBuyAmount: bought, netSellAmount: sold } = board
  const { upRatio, limitUpCount, leaderLimitTimes, sealedAmount } = detail
  // Each entry is either a text or false, and the false ones are filtered out before joining. The
  // tests differ on purpose of meaning: a ratio of 0 is a known figure and is shown as 0, while a
  // count of 0 limit-ups is left out. With no amounts, a ratio of 0.634, 2 limit-ups, a leader at
  // 1 and no sealed amount, two texts remain: 63 percent and 2 limit-ups.
  const figures = [
    bought !== undefined &&
      sold !== undefined &&
      t('reviewFlow.sectorStep.flowSplit', { buy: yiText(bought), sell: yiText(sold) }),
    upRatio !== null && t('reviewFlow.marketStep.breadthUpPercent', { value: Math.round(upRatio * 100) }),
    limitUpCount > 0 && t('reviewFlow.sectorStep.limitUps', { count: limitUpCount }),
    leaderLimitTimes > 1 && t('reviewDomain.market.sentimentValue.limitTimes', { count: leaderLimitTimes }),
    sealedAmount !== null && t('reviewFlow.sectorStep.sealed', { amount: formatCompactAmount(sealedAmount) }),
  ]
  return <p className="review-page__note">{figures.filter(Boolean).join(' · ')}</p>
}

/**
 * The folded summary shows the first item, which the opened list then repeats among the others.
 * The `items[0]!` assertions hold because they are reached only when the list isn't empty. The
 * button to the news step is shown in both cases.
 */
function SectorNewsBrief({ items }: { items: readonly NewsItem[] }) {
  const { t } = useI18n()
  return (
    <div className="sector-news">
      {items.length > 0 ? (
        <details>
          <summary>
            {t('reviewFlow.sectorStep.newsBrief.title')} <small>{items.length}</small>{' '}
            <span>
              <NewsTime item={items[0]!} /> <span lang="zh-CN">{items[0]!.title}</span>
            </span>
          </summary>
          <ul>
            {items.map((item) => (
              <NewsLine key={item.id} item={item} />
            ))}
          </ul>
        </details>
      ) : (
        <span className="review-page__note">{t('reviewFlow.sectorStep.newsBrief.empty')}</span>
      )}
      <Button size="xs" variant="ghost" onClick={() => review().setActiveStep('news')}>
        {t('reviewFlow.sectorStep.newsBrief.go')}
      </Button>
    </div>
  )
}

function NewsTime({ item: { datetime } }: { item: NewsItem }) {
  // The sample strings serve as lengths: 5 and 16. So '2026-06-10 09:35:00' becomes '06-10 09:35',
  // without year and seconds. With no datetime the element is left empty.
  return <small>{datetime?.slice('YYYY-'.length, 'YYYY-MM-DD HH:mm'.length)}</small>
}

function NewsLine({ item }: { item: NewsItem }) {
  const { title, url } = item
  // News addresses come from outside, so they pass through the sanitizer before being used as a
  // link. If there is no address, or the sanitizer gives nothing back, the title is shown as plain
  // text.
  const link = url && sanitizeAnswerLink(url)
  return (
    <li>
      <NewsTime item={item} />{' '}
      {link ? (
        <a href={link} target="_blank" rel="noopener noreferrer">
          <span lang="zh-CN">{title}</span>
        </a>
      ) : (
        <span lang="zh-CN">{title}</span>
      )}
    </li>
  )
}

function toggleMark(code: string): void {
  review().updateWorkflow((workflow) => {
    // Takes the board's mark out and keeps the rest in a new object, so the stored one isn't
    // mutated. With marks on A and B, toggling A leaves B alone; toggling C then gives B and C.
    const { [code]: mark, ...others } = workflow.sectorMarks
    return { ...workflow, sectorMarks: mark ? others : { ...others, [code]: 'focus' } }
  })
}
