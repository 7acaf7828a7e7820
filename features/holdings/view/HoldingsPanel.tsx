import { useEffect, useRef, type ComponentProps } from 'react'
import { createPortal } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { FloatingPanel } from '#app/kit/dialog/FloatingPanel.tsx'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { HoldingsView } from './HoldingsView.tsx'

interface HoldingsPanelProps extends Pick<ComponentProps<typeof HoldingsView>, 'startRecording' | 'onConfirmed'> {
  onClose: () => void
}

/** The holdings as a panel over the workbench, which stays usable beside it. */
export function HoldingsPanel({ onClose, ...recording }: HoldingsPanelProps) {
  const { t } = useI18n()
  const panel = useRef<HTMLDivElement>(null)
  useEffect(() => panel.current?.focus({ preventScroll: true }), [])
  useEscapeClose(onClose, true, panel)
  return createPortal(
    <FloatingPanel
      ref={panel}
      role="region"
      tabIndex={-1}
      className="holdings-panel is-fixed"
      title={t('holdingDay.view.title')}
      onClose={onClose}
    >
      <HoldingsView variant="panel" ask onAsked={onClose} {...recording} />
    </FloatingPanel>,
    document.body,
  )
}
