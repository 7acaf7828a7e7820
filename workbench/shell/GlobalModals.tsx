import { Suspense, useEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import type { ModalRow } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'

const IDLE_TIMEOUT_MS = 1500
/** For browsers that have no idle callback. */
const IDLE_SUBSTITUTE_MS = 800

export function GlobalModals({ rows }: { rows: readonly ModalRow[] }) {
  return useShownRows(rows).map((row) => <Modal key={row.id} row={row} />)
}

function Modal({ row: { id, screen, useIsOpen, close, loadingKey, loadsWhenIdle } }: { row: ModalRow }) {
  const { t } = useI18n()
  const isOpen = useIsOpen()
  useEffect(() => (loadsWhenIdle && !isOpen ? whenIdle(screen.preload) : undefined), [loadsWhenIdle, isOpen, screen])
  if (!isOpen) return null
  return (
    <div id={`global-${id}`} className="modal-slot">
      <PaneErrorBoundary pane={id}>
        <Suspense fallback={loadingKey && <LoadingFallback variant="modal" label={t(loadingKey)} />}>
          <screen.Component open onClose={close} />
        </Suspense>
      </PaneErrorBoundary>
      <IconButton className="modal-slot__close" aria-label={t('common.close')} icon={<CloseIcon />} onClick={close} />
    </div>
  )
}

function whenIdle(run: () => void): Release {
  if (typeof requestIdleCallback === 'function') {
    const handle = requestIdleCallback(run, { timeout: IDLE_TIMEOUT_MS })
    return () => cancelIdleCallback(handle)
  }
  const timer = setTimeout(run, IDLE_SUBSTITUTE_MS)
  return () => clearTimeout(timer)
}
