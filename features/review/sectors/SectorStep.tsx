/*
 * Shows the boards of one kind in three views: ranked by money flow, by rotation, and by momentum.
 * The kind and the selected id live in the review store, while the view and the days are kept
 * choices of this step. A board picked in any view goes through one select function, and the
 * ranking then resolves the id to a row and opens its stocks beside the list. Since the views draw
 * on different data, a picked board may have no row in the ranking, and the step then puts one on
 * top for it.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { useKeptChoice } from '#features/market/useKeptChoice.ts'
import { ReviewStepAskButton } from '#features/review/asking/ReviewStepAskButton.tsx'
import { signedYiText } from '#app/i18n/numbers/yiTexts.ts'
import { DataNote } from '#features/review/data/DataNote.tsx'
import { review, useFiguresDate, useReviewWorkflow } from '#features/review/window/reviewDay.ts'
import type { BoardFlowRow, BoardKind } from '#market-data/reference/boardMoneyFlow.ts'
import { languageOfBoardName, useBoardNames } from '#market-data/reference/boardNames.ts'
import { dashedTradeDate } from '#packages/core/markets/zones/tradeDates.ts'
import { reviewToneClass } from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { SectorMomentum } from './SectorMomentum.tsx'
import { SectorPane } from './SectorPane.tsx'
import { SectorRotationView } from './SectorRotationView.tsx'
import { useReviewBoardFlows, useReviewBoardMomentum } from './useSectorData.ts'
import './SectorStep.css'

/**
 * Each value is also the last part of the translation key of its label, so a new view needs a text
 * as well as a branch below.
 */
const VIEWS = ['rank', 'rotation', 'momentum'] as const
/**
 * Kept as strings for the segmented control and turned into numbers where the flows and the pane
 * need them.
 */
const WINDOWS = ['1', '5', '10'] as const

/** Where the money went, which boards lead, and the stocks of a chosen one. */
export function SectorStep() {
  const { t } = useI18n()
  const kind = useReviewWorkspaceStore((state) => state.selectedSectorKind)
  const selectedId = useReviewWorkspaceStore((state) => state.selectedSectorId)
  const [view, setView] = useKeptChoice<(typeof VIEWS)[number]>('sector view', 'rank')
  const [days, setDays] = useKeptChoice<(typeof WINDOWS)[number]>('sector days', '1')
  const figuresDate = useFiguresDate()
  // This runs in every view, not only in the ranking, because the heading takes its date from the
  // flow in the rotation view too.
  const { value: flow, isLoading, dataState } = useReviewBoardFlows(kind, Number(days))
  const boards = flow?.boards ?? []
  // The store is handed only the code of a board, so its name is remembered here for a row the
  // flows can't supply.
  const [chosen, setChosen] = useState<NamedBoard>()
  // An empty id matches no board, which leaves the choice to the fallbacks below.
  const ranked = boards.find(({ code }) => code === selectedId)
  // The other views know boards that no money flow is known of.
  const unranked = !ranked && chosen?.code === selectedId ? chosen : undefined
  // The order matters: a row with figures wins, then the remembered board, then the top of the
  // list. If "x" was picked under momentum and the flows don't list it, "x" stays selected without
  // figures. If nothing was remembered for the id, the first board is shown, and with no boards at
  // all there is no pane.
  const selected = ranked ?? unranked ?? boards[0]
  // Outside its own view the hook gets a null key, so momentum is not asked for until the view is
  // opened.
  const momentum = useReviewBoardMomentum(kind, view === 'momentum')
  // The momentum of today's boards is known hours before the money flows are.
  const shown = view === 'momentum' ? momentum.value : flow
  // The || also catches an empty date, so the heading falls back to the day of the figures while
  // nothing is loaded.
  const shownDate = dashedTradeDate(shown?.tradeDate ?? '') || figuresDate
  // Both places must be set together: the remembered board counts only while its code equals the
  // id in the store. Changing the kind empties that id, and so a board of the other kind drops out
  // without being cleared here.
  const select = (board: NamedBoard) => {
    setChosen(board)
    review().selectSector(kind, board.code)
  }
  const openRank = () => setView('rank')
  return (
    <div className="review-page sector-step">
      <div className="review-page__head">
        <h3>{t('reviewDomain.steps.sector.title')}</h3>
        {shown && <span>{t('reviewFlow.marketStep.dataThrough', { date: shownDate })}</span>}
        <span className="review-page__actions">
          <ReviewStepAskButton scene="review.sector" date={shownDate} />
        </span>
      </div>
      <div className="sector-step__bar">
        <Segmented<BoardKind>
          aria-label={t('reviewFlow.sectorStep.kindAria')}
          options={[
            { value: 'industry', label: t('reviewFlow.common.industry') },
            { value: 'concept', label: t('reviewFlow.common.sector') },
          ]}
          value={kind}
          onChange={(next) => review().selectSector(next, '')}
        />
        <Segmented
          aria-label={t('reviewFlow.sectorStep.viewAria')}
          options={VIEWS.map((value) => ({ value, label: t(`reviewFlow.sectorStep.view.${value}`) }))}
          value={view}
          onChange={setView}
        />
        {view === 'rank' && (
          <Segmented
            aria-label={t('reviewFlow.sectorStep.windowAria')}
            options={WINDOWS.map((value) => ({ value, label: t('reviewFlow.sectorStep.window', { count: value }) }))}
            value={days}
            onChange={setDays}
          />
        )}
      </div>
      {view === 'rotation' && <SectorRotationView kind={kind} onSelectSector={select} onOpenRank={openRank} />}
      {view === 'momentum' && (
        <SectorMomentum
          {...momentum}
          onSelectSector={(board) => {
            select(board)
            // The stocks of a board are shown only beside the ranking, so picking one here has to
            // change the view as well.
            openRank()
          }}
        />
      )}
      {view === 'rank' && (
        <>
          <DataNote dataState={dataState} />
          {isLoading && <SkeletonRows />}
          <div className="sector-step__rank">
            <ol ref={listAsOneStop} className="sector-list">
              {unranked && (
                <li>
                  <SectorFlowRow board={unranked} isSelected onSelect={() => select(unranked)} />
                </li>
              )}
              {boards.map((board, index) => (
                <li key={board.code}>
                  <SectorFlowRow
                    rank={index + 1}
                    board={board}
                    isSelected={board === selected}
                    onSelect={() => select(board)}
                  />
                </li>
              ))}
            </ol>
            {selected && <SectorPane key={selected.code} board={selected} kind={kind} days={Number(days)} />}
          </div>
        </>
      )}
    </div>
  )
}

/**
 * The least that every view can tell of a board, and enough to select it and name it.
 */
type NamedBoard = Pick<BoardFlowRow, 'code' | 'name'>

interface SectorFlowRowProps {
  /** Absent when no money flow of the board is known. */
  rank?: number
  /**
   * The flow figures are optional, because a board picked elsewhere may come with its code and
   * name alone.
   */
  board: NamedBoard & Partial<BoardFlowRow>
  isSelected: boolean
  onSelect: () => void
}

function SectorFlowRow({ rank, board, isSelected, onSelect }: SectorFlowRowProps) {
  const { t } = useI18n()
  const boardName = useBoardNames()(board.name)
  // Marks are looked up by board code, so the star doesn't depend on the selected kind or days.
  const isMarked = useReviewWorkflow().sectorMarks[board.code] === 'focus'
  // Either may be undefined. A missing amount is passed on as null rather than 0, so that unknown
  // isn't told as no flow, and a missing or zero count gives no tooltip.
  const { netAmount, memberCount } = board
  return (
    <button type="button" aria-pressed={isSelected} onClick={onSelect}>
      <small title={rank === undefined ? t('reviewFlow.sectorStep.unrankedTip') : undefined}>{rank ?? '–'}</small>
      <span title={memberCount ? t('reviewFlow.sectorStep.memberCount', { count: memberCount }) : undefined}>
        <span lang={languageOfBoardName(boardName)}>{boardName}</span>
        {isMarked && ' ★'}
      </span>
      <span className={reviewToneClass(netAmount)}>{signedYiText(netAmount ?? null)}</span>
    </button>
  )
}
