/*
 * Draws the top row of a sheet, made of a heading and one action. Both are settled first, so the
 * row can be left out when neither would show. A press on the row goes to the `onPointerDown` it
 * is given.
 */
import type { PointerEventHandler, ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon } from '#app/kit/button/Icon.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { isShown } from '#app/kit/isShown.ts'

export interface SheetHeaderProps {
  onClose: () => void
  title?: ReactNode
  /** Compact has a lower header and closes by an icon. */
  density?: 'standard' | 'compact'
  /** Replaces the heading of a compact sheet. */
  headerContent?: ReactNode
  /**
   * Has no effect on a `headerAction`, which is shown either way.
   */
  hideDismissButton?: boolean
  /** Stands in place of the close button. */
  headerAction?: ReactNode
}

export function SheetHeader({
  onClose,
  title,
  density,
  headerContent,
  hideDismissButton = false,
  headerAction,
  onPointerDown,
}: SheetHeaderProps & { onPointerDown: PointerEventHandler }) {
  const isCompact = density === 'compact'
  // `headerContent` counts only in a compact sheet; a standard one keeps its title.
  const heading =
    isCompact && isShown(headerContent) ? headerContent : isShown(title) && <h3 className="m-sheet__title">{title}</h3>
  const action = isShown(headerAction)
    ? headerAction
    : !hideDismissButton && <DismissButton isCompact={isCompact} onClose={onClose} />
  // Without this row the sheet can still be dragged by its handle, which is drawn separately.
  if (!isShown(heading) && !isShown(action)) return null
  return (
    <div
      className={classNames('m-sheet__header', isCompact && 'm-sheet__header--compact')}
      onPointerDown={onPointerDown}
    >
      {heading}
      {action}
    </div>
  )
}

function DismissButton({ isCompact, onClose }: { isCompact: boolean; onClose: () => void }) {
  const { t } = useI18n()
  // The icon has no text, so the compact button needs a label of its own.
  const content = isCompact
    ? { 'aria-label': t('common.close'), icon: <CloseIcon size="lg" /> }
    : { children: t('miscUi.overlay.sheetDone') }
  return <Button variant="ghost" size="sm" className="m-sheet__dismiss" onClick={() => onClose()} {...content} />
}
