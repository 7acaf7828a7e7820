/*
 * Lays out the daily board rankings as columns of cards and lets the user follow one board across
 * them. The loaded days are copied with display names for drawing, while the originals are kept
 * for reporting a selection to the parent. `summarizeRotation` turns the columns and the followed
 * code into the conclusion, the recurring boards, the summary of the followed board and the scale
 * of the bars. A click on a card changes the pinned code, from which the summary and the
 * highlighting of all cards are derived again.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { nameWithShownText } from '#app/kit/button/nameWithShownText.ts'
import { signedYiText } from '#app/i18n/numbers/yiTexts.ts'
import { DataNote } from '#features/review/data/DataNote.tsx'
import type { BoardKind } from '#market-data/reference/boardMoneyFlow.ts'
import { languageOfBoardName, useBoardNames } from '#market-data/reference/boardNames.ts'
import { reviewToneClass } from '#state/review/model/model.ts'
import { rotationRankChange, summarizeRotation, type RotationColumn, type RotationFocus } from './rotation.ts'
import { useReviewBoardRotation } from './useSectorData.ts'
import './SectorRotationView.css'

/**
 * Cards ranked 1 to 3 get the `data-top` attribute. For the others the value is undefined, so
 * React leaves the attribute out.
 */
const TOP_RANK = 3
/** In percent, so that the smallest flow can be seen. */
const LEAST_BAR = 8

interface SectorRotationViewProps {
  kind: BoardKind
  /**
   * Gets the board under its own name, not the translated one on the card. It is called when a
   * board is pinned, not when it is unpinned.
   */
  onSelectSector: (board: { code: string; name: string }) => void
  /** Shows the stocks of the selected board. */
  onOpenRank: () => void
}

/** The leading boards of each day, side by side. A click follows one through all days. */
export function SectorRotationView({ kind, onSelectSector, onOpenRank }: SectorRotationViewProps) {
  const { t } = useI18n()
  const { value: days = [], isLoading, dataState } = useReviewBoardRotation(kind)
  const boardNameOf = useBoardNames()
  // Copies instead of changing `days`, because `choose` needs the original names later. Codes,
  // ranks and amounts are carried over as they are.
  const columns = days.map(({ tradeDate, boards }) => {
    return { tradeDate, boards: boards.map((own) => ({ ...own, name: boardNameOf(own.name) })) }
  })
  // This is what the user chose, and it may name a board that is in none of the current columns.
  // Drawing uses `pin` below, which is undefined in that case; otherwise all cards would be muted
  // with none of them highlighted.
  const [pinned, setPinned] = useState<string>()
  // A board that has left the list counts again when it returns.
  const pin = columns.some(({ boards }) => boards.some(({ code }) => code === pinned)) ? pinned : undefined
  const { maxAbs, recurringBoards, focusSummary, conclusion } = summarizeRotation(columns, pin, kind, t)
  // Takes the last column as the newest day, so the days must come in ascending order. The
  // scrolling to the right end relies on the same order.
  const latest = columns.at(-1)?.tradeDate
  const board = useRef<HTMLDivElement>(null)
  // Brings the newest day into view before the browser paints, so the columns don't visibly jump.
  // It depends on the number of columns and the last date only: pinning a board renders again but
  // leaves the user's scroll position alone. While one of the early returns below is shown, the
  // ref is null and nothing scrolls.
  useLayoutEffect(() => {
    board.current?.scrollTo({ left: board.current.scrollWidth })
  }, [columns.length, latest])

  // These returns must stay below the hooks, which have to run in the same order on each render.
  // An error replaces the view only if there are no columns; otherwise the note appears above the
  // days already there.
  if (columns.length === 0 && dataState.status === 'error') return <DataNote dataState={dataState} />
  if (columns.length === 0) {
    return (
      <p className="review-page__note" role="status">
        {t(isLoading ? 'reviewFlow.sectorStep.rotation.syncing' : 'reviewFlow.sectorStep.rotation.empty')}
      </p>
    )
  }
  const choose = (code: string) => {
    // A second click on the followed board lets go of it, and the parent keeps its last selection.
    if (code === pinned) return setPinned(undefined)
    // The code comes from a card drawn from these same days, so the search below finds a board,
    // the one in the earliest column that has it.
    setPinned(code)
    // The stocks and the news of a board are found by its own name.
    onSelectSector(days.flatMap(({ boards }) => boards).find((own) => own.code === code)!)
  }
  const count = columns.length
  const kindWord = t(`reviewFlow.common.${kind === 'industry' ? 'industry' : 'sector'}`)
  return (
    <>
      <DataNote dataState={dataState} />
      <div className="rotation-head">
        <span>
          {t('reviewFlow.sectorStep.rotation.meta', {
            count,
            latest: latest!,
            scope: t(`reviewFlow.sectorStep.rotation.scope${kind === 'industry' ? 'Industry' : 'Concept'}`),
          })}
        </span>
        <span data-line="up">{t('reviewFlow.common.netInflow')}</span>
        <span data-line="down">{t('reviewFlow.common.netOutflow')}</span>
      </div>
      <div className="rotation-brief">
        <p>
          <span>{t('reviewFlow.sectorStep.rotation.conclusion')}</span> <strong>{conclusion}</strong>
        </p>
        {recurringBoards.length > 0 && (
          <ul aria-label={t('reviewFlow.sectorStep.rotation.recurringAria')}>
            {recurringBoards.map(({ code, name, count: days }) => (
              <li key={code}>{t('reviewFlow.sectorStep.rotation.recurringItem', { name, count: days })}</li>
            ))}
          </ul>
        )}
      </div>
      <div className="rotation-focus">
        {focusSummary ? (
          <FollowedBoard focus={focusSummary} onOpenRank={onOpenRank} />
        ) : (
          <p>{t('reviewFlow.sectorStep.rotation.scrollTip')}</p>
        )}
      </div>
      <div
        ref={board}
        className="rotation"
        tabIndex={0}
        role="group"
        aria-label={t('reviewFlow.sectorStep.view.rotation')}
      >
        {columns.map((column, index) => (
          <section key={column.tradeDate}>
            <h4>
              {column.tradeDate.slice('YYYY-'.length)}{' '}
              <small>
                {formatDate(column.tradeDate, 'weekday', { timeZone: 'UTC' })}
                {column.tradeDate === latest && t('residualUi.review.latestSuffix')}
              </small>
            </h4>
            {column.boards.length === 0 && (
              <p>
                {t('reviewFlow.sectorStep.rotation.emptyDay')}
                <small>{t('reviewFlow.sectorStep.rotation.waitingFlow')}</small>
              </p>
            )}
            {column.boards.map((own) => (
              <RotationCard
                key={own.code}
                board={own}
                columns={columns}
                columnIndex={index}
                maxAbs={maxAbs}
                pin={pin}
                onChoose={() => choose(own.code)}
              />
            ))}
          </section>
        ))}
      </div>
      <details className="rotation-method">
        <summary>{t('reviewFlow.sectorStep.rotation.methodTitle')}</summary>
        <p>{t('reviewFlow.sectorStep.rotation.methodBody', { count, kind: kindWord })}</p>
      </details>
    </>
  )
}

/**
 * Shown only while `summarizeRotation` gives a summary; otherwise a tip takes its place. The
 * button leaves the switch to the stock list to the parent.
 */
function FollowedBoard({ focus, onOpenRank }: { focus: RotationFocus; onOpenRank: () => void }) {
  const { t } = useI18n()
  const { name, appearances, bestRank, latestRank, totalNet, latestNet, streak } = focus
  // The key picks the label's text and the sign of the amount picks its color, so both sums are
  // drawn alike.
  const money = (key: string, amount: number) => (
    <div>
      <dt>{t(`reviewFlow.sectorStep.rotation.${key}`)}</dt>
      <dd className={reviewToneClass(amount)}>{signedYiText(amount)}</dd>
    </div>
  )
  return (
    <>
      <p>
        <span>{t('reviewFlow.sectorStep.rotation.focusTitle')}</span>{' '}
        <strong lang={languageOfBoardName(name)}>{name}</strong>{' '}
        <span>
          {t('reviewFlow.sectorStep.rotation.focusMeta', { count: appearances, best: bestRank, latest: latestRank })}
        </span>
      </p>
      <dl>
        {money('totalNet', totalNet)}
        {money('latestNet', latestNet)}
        <div>
          <dt>{t('reviewFlow.sectorStep.rotation.streak')}</dt>
          <dd>{t('reviewFlow.sectorStep.rotation.streakDays', { count: streak })}</dd>
        </div>
      </dl>
      <Button size="xs" onClick={onOpenRank}>
        {t('reviewFlow.sectorStep.rotation.openRank')}
      </Button>
    </>
  )
}

interface RotationCardProps {
  board: RotationColumn['boards'][number]
  /**
   * The card gets all columns and its own index because a change of rank can't be told from a
   * single day.
   */
  columns: readonly RotationColumn[]
  columnIndex: number
  maxAbs: number
  pin: string | undefined
  onChoose: () => void
}

/**
 * The width of the bar is the amount's share of `maxAbs`, with a floor of 8 percent. With a
 * `maxAbs` of 50, a flow of -20 gives 40 percent, and a flow of 1 gives 8 instead of 2. The sign
 * is lost in the width, so `data-tone` carries it.
 */
function RotationCard({ board, columns, columnIndex, maxAbs, pin, onChoose }: RotationCardProps) {
  const { t } = useI18n()
  const { code, name, rank, netAmount } = board
  // May be missing, hence the optional access below: the label is then left out, and the tooltip
  // uses the text for a first day.
  const change = rotationRankChange(columns, columnIndex, board, t)
  // With nothing followed, `pin` is undefined and no card is pinned or muted. Otherwise the
  // board's card is pressed in each column where it appears, and the rest are muted.
  const isPinned = code === pin
  // Two digits keep the ranks aligned: 3 becomes 03, and 12 stays.
  const rankText = String(rank).padStart(2, '0')
  const money = signedYiText(netAmount)
  const action = t(`reviewFlow.sectorStep.rotation.${isPinned ? 'unpin' : 'pin'}`)
  return (
    <button
      type="button"
      aria-pressed={isPinned}
      aria-label={nameWithShownText(
        t('reviewFlow.sectorStep.rotation.pinAria', { action, name }),
        [rankText, name, change?.label, money].join(' '),
      )}
      title={t('reviewFlow.sectorStep.rotation.cardTooltip', {
        name,
        rank,
        change: change?.title ?? t('reviewFlow.sectorStep.rotation.firstDay'),
        money,
      })}
      data-top={rank <= TOP_RANK || undefined}
      data-muted={(pin !== undefined && !isPinned) || undefined}
      onClick={onChoose}
    >
      <span>
        <small>{rankText}</small> <span lang={languageOfBoardName(name)}>{name}</span>
      </span>
      <span>
        <small>{change?.label}</small> <span className={reviewToneClass(netAmount)}>{money}</span>
      </span>
      <i
        data-tone={netAmount >= 0 ? 'up' : 'down'}
        style={{ width: `${Math.max(LEAST_BAR, (Math.abs(netAmount) / maxAbs) * 100)}%` }}
      />
    </button>
  )
}
