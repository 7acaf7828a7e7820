/*
 * Draws a ranked list of boards from a momentum result that the parent has already loaded. It asks
 * for no data itself: the value, the loading flag and the data state come in as props, and a click
 * hands the chosen board back to the parent.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { DataNote } from '#features/review/data/DataNote.tsx'
import { languageOfBoardName, useBoardNames } from '#market-data/reference/boardNames.ts'
import { formatSignedPercent, reviewToneClass } from '#state/review/model/model.ts'
import { useReviewBoardMomentum } from './useSectorData.ts'

/**
 * Extending the hook's return type keeps these props in step with it, so a parent can spread the
 * result in.
 */
interface SectorMomentumProps extends ReturnType<typeof useReviewBoardMomentum> {
  onSelectSector: (board: { code: string; name: string }) => void
}

/** The boards that gained fastest towards the close. */
export function SectorMomentum({ value, isLoading, dataState, onSelectSector }: SectorMomentumProps) {
  const { t } = useI18n()
  // Only the shown text goes through this. `onSelectSector` gets the board's own `name`.
  const boardNameOf = useBoardNames()
  return (
    <>
      <DataNote dataState={dataState} />
      {isLoading && <SkeletonRows />}
      <ol ref={listAsOneStop} className="sector-list">
        {(value?.boards ?? []).map(({ code, name, rank, avgChangePercent, upRatio }) => (
          <li key={code}>
            <button type="button" onClick={() => onSelectSector({ code, name })}>
              <small>{rank}</small>
              <span lang={languageOfBoardName(boardNameOf(name))}>{boardNameOf(name)}</span>
              <small>
                {upRatio !== null && t('reviewFlow.marketStep.breadthUpPercent', { value: Math.round(upRatio * 100) })}
              </small>
              <span className={reviewToneClass(avgChangePercent)}>{formatSignedPercent(avgChangePercent)}</span>
            </button>
          </li>
        ))}
      </ol>
    </>
  )
}
