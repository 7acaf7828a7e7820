import { useEffect, useRef } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import { whenIdle } from '#app/platform/whenIdle.ts'
import { useIsPastFirstBars } from '#chart/host/firstBars.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import type { ModalRow } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'

const FAILURE = ':scope > :is(.ks-lazy-error, .pane-failure)'

export function GlobalModals({ rows }: { rows: readonly ModalRow[] }) {
  return useShownRows(rows).map((row) => <Modal key={row.id} row={row} />)
}

function Modal({ row: { id, screen, useIsOpen, close, loadingKey, loadsWhenIdle } }: { row: ModalRow }) {
  const { t } = useI18n()
  const isOpen = useIsOpen()
  const slotRef = useRef<HTMLDivElement>(null)
  const mayPreload = useIsPastFirstBars() && loadsWhenIdle && !isOpen
  useEffect(() => (mayPreload ? whenIdle(screen.preload) : undefined), [mayPreload, screen])
  // A dialog answers Escape itself. What says that it has failed is no dialog, so the slot answers for it.
  useEffect(() => {
    if (!isOpen) return undefined
    const closeFailure = ({ key }: KeyboardEvent) =>
      key === 'Escape' && slotRef.current?.querySelector(FAILURE) && close()
    return listen(document, 'keydown', closeFailure, { capture: true })
  }, [isOpen, close])
  if (!isOpen) return null
  const loading = loadingKey && <LoadingFallback variant="modal" label={t(loadingKey)} />
  return (
    <div ref={slotRef} id={`global-${id}`} className="modal-slot">
      <PaneErrorBoundary pane={id}>
        <LateBoundary screen={screen} fallback={loading} onEscape={close}>
          <screen.Component open onClose={close} />
        </LateBoundary>
      </PaneErrorBoundary>
      <IconButton className="modal-slot__close" aria-label={t('common.close')} icon={<CloseIcon />} onClick={close} />
    </div>
  )
}
