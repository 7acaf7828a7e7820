/*
 * Draws the industries or concepts of a market as a heat map and as two ranked lists, with the
 * members of one chosen board between them. All boards come from the market overview, and
 * switching the kind picks another list from the same value without a new request. Map and lists
 * share one toggle, which keeps the code of the open board. Members are fetched separately, once a
 * board is opened.
 */
import { useState } from 'react'
import { AnswerHeatmapView } from '#agent/answers/blocks/figures/AnswerHeatmapView.tsx'
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { useKeptChoice } from '#features/market/useKeptChoice.ts'
import { ReviewMarketAskButton } from '#features/review/asking/ReviewStepAskButton.tsx'
import { DataNote } from '#features/review/data/DataNote.tsx'
import { useReviewData } from '#features/review/data/useReviewData.ts'
import { WatchableStock } from '#features/review/stocks/WatchableStock.tsx'
import { useReviewDay } from '#features/review/window/reviewDay.ts'
import { marketOverviewLang, type MarketOverview } from '#market-data/reference/infoway/DataMarketOverviewClient.ts'
import { fetchPlateMembers } from '#market-data/reference/infoway/marketBoards.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { reviewMarketProfile } from '#packages/core/review/reviewMarkets.ts'
import { formatSignedPercent, reviewToneClass, toReviewInstrument } from '#state/review/model/model.ts'
import { OverviewNote } from './OverviewNote.tsx'
import { useMarketOverview } from './useMarketOverview.ts'
import '#agent/answers/blocks/figures/figures.css'
import '#features/review/sectors/SectorStep.css'

type Board = MarketOverview['industries'][number]

const LISTED_BOARDS = 8
/**
 * Passed as the lifetime of a board's members, so that opening the same board again soon can use
 * what was read before.
 */
const MEMBERS_TTL_MS = 5 * MINUTE_MS

/** The boards of another market, and the stocks of a chosen one. */
export function GlobalSectorStep() {
  const { t } = useI18n()
  const { reviewMarket } = useReviewDay()
  const { timeZone } = reviewMarketProfile(reviewMarket)
  const overview = useMarketOverview()
  const { value, isLoading, dataState } = overview
  // The market is part of the key, so the choice between industries and concepts is kept for each
  // market by itself.
  const [kind, setKind] = useKeptChoice<'industries' | 'concepts'>(`sectors ${reviewMarket}`, 'industries')
  const [openCode, setOpenCode] = useState<string>()
  // Empty until a value has arrived. A board in this list therefore proves that the value exists,
  // which the assertions on it below rely on.
  const boards = value?.[kind] ?? []
  const { strong, weak } = splitBoards(boards, LISTED_BOARDS)
  // Looked up among the boards on show, so the pane goes away when the list changes to one without
  // this code, and no reset is needed. The code stays in state, and returning to the former list
  // opens the pane again.
  const open = boards.find(({ code }) => code === openCode)
  // A second click on the open board closes it, whether it comes from the map or from a list.
  // Clicking another board moves the pane there.
  const toggle = (code: string) => setOpenCode(code === openCode ? undefined : code)
  // An error is left to the overview's note, so the text for an empty list is held back then;
  // otherwise a failed read would also claim that there are no boards.
  return (
    <div className="review-page sector-step">
      <div className="review-page__head">
        <h3>{t('reviewDomain.steps.sector.title')}</h3>
        {value?.asOfMs && (
          <span>
            {t('reviewFlow.globalMarket.breadthAsOf', { time: formatDateTimeInZone(value.asOfMs, timeZone) })}
          </span>
        )}
        <span className="review-page__actions">
          <ReviewMarketAskButton scene="review.sector" market={t(`reviewFlow.globalMarket.markets.${reviewMarket}`)} />
        </span>
      </div>
      <div className="sector-step__bar">
        <Segmented
          aria-label={t('reviewFlow.sectorStep.kindAria')}
          options={[
            { value: 'industries', label: t('marketIntel.boards.industry') },
            { value: 'concepts', label: t('marketIntel.boards.concept') },
          ]}
          value={kind}
          onChange={setKind}
        />
      </div>
      <p className="review-page__note">{t('reviewFlow.globalMarket.sectorHint')}</p>
      {value?.meta?.stale && <p className="review-page__note">{t('marketIntel.common.dataStale')}</p>}
      <OverviewNote overview={overview} />
      {isLoading && <SkeletonRows />}
      {!isLoading && boards.length === 0 && dataState.status !== 'error' && (
        <p className="review-page__note">{t('reviewFlow.globalMarket.sectorEmpty')}</p>
      )}
      {boards.length > 0 && (
        <div lang={value!.lang}>
          <AnswerHeatmapView
            label={t('marketIntel.boards.heatmap')}
            cells={boards.map((board) => heatCell(board, toggle))}
          />
        </div>
      )}
      {open && <BoardMembers board={open} nameLang={value!.lang} />}
      {boards.length > 0 && (
        <div className="sector-lists">
          <GlobalSectorList
            title={t('reviewFlow.globalMarket.sectorStrongTitle')}
            rows={strong}
            lang={value!.lang}
            onExpand={toggle}
          />
          <GlobalSectorList
            title={t('reviewFlow.globalMarket.sectorWeakTitle')}
            rows={weak}
            lang={value!.lang}
            onExpand={toggle}
          />
        </div>
      )}
    </div>
  )
}

/** The strongest and the weakest boards. None is in both lists, and few boards are shared out evenly. */
export function splitBoards<Ranked extends { changePct: number }>(boards: readonly Ranked[], count: number) {
  // Works on a sorted copy, because the boards belong to the loaded overview and the heat map is
  // drawn from them in their own order.
  const ranked = boards.toSorted((a, b) => b.changePct - a.changePct)
  // Half the boards, rounded up, is the limit for each side. With 20 boards and a count of 8 each
  // side gets 8, and the 4 in the middle are left out.
  const listed = Math.min(count, Math.ceil(ranked.length / 2))
  // The weak side never starts before the strong one ends. With 5 boards the strong side takes 3,
  // and the weak side starts at index 3, not at 5 - 3 = 2, so it gets 2. Reversing puts the
  // weakest first. A single board is strong, and the weak side is empty.
  return { strong: ranked.slice(0, listed), weak: ranked.slice(Math.max(listed, ranked.length - listed)).toReversed() }
}

interface GlobalSectorListProps {
  title: string
  rows: readonly Board[]
  lang: MarketOverview['lang']
  /**
   * Given the board's code; the step decides whether that opens or closes the pane.
   */
  onExpand: (code: string) => void
}

function GlobalSectorList({ title, rows, lang, onExpand }: GlobalSectorListProps) {
  const { t } = useI18n()
  // Leaves out the title too, as for the weak side when there is just one board. It has to stay
  // below the hook, which must run on every render.
  if (rows.length === 0) return null
  return (
    <section>
      <h4>{title}</h4>
      <ul ref={listAsOneStop} className="sector-list" lang={lang}>
        {rows.map(({ code, name, turnover, rise, fall, changePct }) => (
          <li key={code}>
            <button type="button" onClick={() => onExpand(code)}>
              <span>{name}</span>
              <small>
                {turnover !== undefined &&
                  t('reviewFlow.globalMarket.sectorTurnover', { value: formatCompactAmount(turnover) })}
              </small>
              <small>{t('reviewFlow.globalMarket.industryCounts', { rise, fall })}</small>
              <span className={reviewToneClass(changePct)}>{formatSignedPercent(changePct)}</span>
            </button>
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * Reads and lists the stocks of the open board. It is mounted only while a board is open, so
 * nothing is fetched before that. The heading keeps the language of the overview, from which the
 * name comes, while the members are asked for in the reader's.
 */
function BoardMembers({ board: { code, name }, nameLang }: { board: Board; nameLang: MarketOverview['lang'] }) {
  const { locale } = useI18n()
  const { reviewMarket } = useReviewDay()
  const lang = marketOverviewLang(locale)
  // Board and language are both in the key, so members of one board aren't taken for those of
  // another, nor names in one language for names in another. The failure list is empty because the
  // single request either succeeds or throws.
  const { value, isLoading, dataState } = useReviewData(
    `review:plate-members:${code}:${lang}`,
    async () => ({ value: await fetchPlateMembers(code, 1, lang), failures: [] }),
    { ttlMs: MEMBERS_TTL_MS },
  )
  // The list has no rows until members arrive. Each stock carries the board as its origin, and a
  // change of null is turned into undefined there but passed on as it is for display.
  return (
    <section className="sector-pane">
      <h4 lang={nameLang}>{name}</h4>
      <DataNote dataState={dataState} />
      {isLoading && <SkeletonRows />}
      <ul ref={listAsOneStop} className="watchable-list">
        {value?.members.map(({ symbol, name: member, changePct }) => (
          <WatchableStock
            key={symbol}
            stock={toReviewInstrument(symbol, member, reviewMarket)}
            source="sector"
            origin={{ sourceId: code, sourceLabel: name, changePercent: changePct ?? undefined }}
            changePercent={changePct}
            hasWatchlistToggle
          />
        ))}
      </ul>
    </section>
  )
}

/**
 * Turns a board into a cell of the heat map. The number is passed beside its formatted text, and
 * the spoken label joins name and change. The opener binds the board's code, so the map needn't
 * know about boards.
 */
function heatCell({ code, name, changePct }: Board, onOpen: (code: string) => void) {
  const text = formatSignedPercent(changePct)
  const ariaLabel = `${name} ${text}`
  return {
    key: code,
    label: name,
    value: changePct,
    cell: { text },
    ariaLabel,
    open: { label: name, onOpen: () => onOpen(code) },
  }
}
