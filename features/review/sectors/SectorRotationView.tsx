import { useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { signedYiText } from '#features/review/data/amounts.ts'
import { DataNote } from '#features/review/data/DataNote.tsx'
import type { BoardKind } from '#market-data/reference/boardMoneyFlow.ts'
import { dashedTradeDate } from '#packages/core/markets/zones/tradeDates.ts'
import { reviewToneClass } from '#state/review/model/model.ts'
import { rotationRankChange, summarizeRotation, type RotationColumn } from './rotation.ts'
import { useReviewBoardRotation } from './useSectorData.ts'
import './SectorRotationView.css'

const TOP_RANK = 3
/** In percent, so that the smallest flow can be seen. */
const LEAST_BAR = 8

interface SectorRotationViewProps {
  kind: BoardKind
  onSelectSector: (code: string) => void
}

/** The leading boards of each day, side by side. A click follows one through all days. */
export function SectorRotationView({ kind, onSelectSector }: SectorRotationViewProps) {
  const { t } = useI18n()
  const { value: columns = [], isLoading, dataState } = useReviewBoardRotation(kind)
  const [pinned, setPinned] = useState<string>()
  // A board that has left the list counts again when it returns.
  const pin = columns.some(({ boards }) => boards.some(({ code }) => code === pinned)) ? pinned : undefined
  const { maxAbs, focusSummary: focus, conclusion } = summarizeRotation(columns, pin, kind, t)
  const latest = columns.at(-1)?.tradeDate
  const board = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    board.current?.scrollTo({ left: board.current.scrollWidth })
  }, [columns.length, latest])

  if (columns.length === 0) {
    return (
      <p className="review-page__note" role="status">
        {t(isLoading ? 'reviewFlow.sectorStep.rotation.syncing' : 'reviewFlow.sectorStep.rotation.empty')}
      </p>
    )
  }
  return (
    <>
      <DataNote dataState={dataState} />
      <p className="rotation-brief">
        <strong>{conclusion}</strong>
        {focus && (
          <>
            <span className={reviewToneClass(focus.totalNet)}>
              {t('reviewFlow.sectorStep.rotation.totalNet')} {signedYiText(focus.totalNet)}
            </span>
            <span>{t('reviewFlow.sectorStep.rotation.streakDays', { count: focus.streak })}</span>
            <Button size="xs" onClick={() => onSelectSector(focus.code)}>
              {t('reviewFlow.sectorStep.rotation.openRank')}
            </Button>
          </>
        )}
      </p>
      <div
        ref={board}
        className="rotation"
        tabIndex={0}
        role="group"
        aria-label={t('reviewFlow.sectorStep.view.rotation')}
      >
        {columns.map((column, index) => (
          <section key={column.tradeDate}>
            <h4>{dashedTradeDate(column.tradeDate).slice(5)}</h4>
            {column.boards.length === 0 && <p>{t('reviewFlow.sectorStep.rotation.emptyDay')}</p>}
            {column.boards.map((own) => (
              <RotationCard
                key={own.code}
                board={own}
                columns={columns}
                columnIndex={index}
                maxAbs={maxAbs}
                pin={pin}
                onPin={() => setPinned(own.code === pinned ? undefined : own.code)}
              />
            ))}
          </section>
        ))}
      </div>
    </>
  )
}

interface RotationCardProps {
  board: RotationColumn['boards'][number]
  columns: readonly RotationColumn[]
  columnIndex: number
  maxAbs: number
  pin: string | undefined
  onPin: () => void
}

function RotationCard({ board, columns, columnIndex, maxAbs, pin, onPin }: RotationCardProps) {
  const { t } = useI18n()
  const { code, name, rank, netAmount } = board
  const change = rotationRankChange(columns, columnIndex, board, t)
  const isPinned = code === pin
  const money = signedYiText(netAmount)
  const action = t(`reviewFlow.sectorStep.rotation.${isPinned ? 'unpin' : 'pin'}`)
  return (
    <button
      type="button"
      aria-pressed={isPinned}
      aria-label={t('reviewFlow.sectorStep.rotation.pinAria', { action, name })}
      title={t('reviewFlow.sectorStep.rotation.cardTooltip', {
        name,
        rank,
        change: change?.title ?? t('reviewFlow.sectorStep.rotation.firstDay'),
        money,
      })}
      data-top={rank <= TOP_RANK || undefined}
      data-muted={(pin !== undefined && !isPinned) || undefined}
      onClick={onPin}
    >
      <span>
        <small>{String(rank).padStart(2, '0')}</small> {name}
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
