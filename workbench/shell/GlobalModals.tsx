/*
 * Mounts the dialogs that the modal rows describe, each only while its own `useIsOpen` says so. A
 * closed one renders nothing, but may fetch its code ahead of time. The row's `close` serves the
 * slot, the Escape key during loading and the dialog itself.
 */
import { useEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { LateDialogSlot } from '#app/kit/dialog/LateDialog.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import { whenIdle } from '#app/platform/whenIdle.ts'
import { useIsPastFirstBars } from '#chart/host/firstBars.ts'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import type { ModalRow } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'

export function GlobalModals({ rows }: { rows: readonly ModalRow[] }) {
  return useShownRows(rows).map((row) => <Modal key={row.id} row={row} />)
}

function Modal({ row: { id, screen, useIsOpen, close, loadingKey, loadsWhenIdle } }: { row: ModalRow }) {
  const { t } = useI18n()
  const isOpen = useIsOpen()
  // The hook stands first because `&&` would skip it on some renders if it came after
  // `loadsWhenIdle`. An open dialog needs no preload, as rendering it loads the screen.
  const mayPreload = useIsPastFirstBars() && loadsWhenIdle && !isOpen
  useEffect(() => (mayPreload ? whenIdle(screen.preload) : undefined), [mayPreload, screen])
  if (!isOpen) return null
  const loading = loadingKey && <LoadingFallback variant="modal" label={t(loadingKey)} />
  return (
    <LateDialogSlot onClose={close}>
      <PaneErrorBoundary pane={id}>
        <LateBoundary screen={screen} fallback={loading} onEscape={close}>
          <screen.Component open onClose={close} />
        </LateBoundary>
      </PaneErrorBoundary>
    </LateDialogSlot>
  )
}
