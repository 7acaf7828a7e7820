import { useEffect, useRef, useState, type ComponentProps } from 'react'
import { createPortal } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { classNames } from '#app/kit/classNames.ts'
import { FloatingPanel } from '#app/kit/dialog/FloatingPanel.tsx'
import { guardEscapeInInputs } from '#app/kit/focus/guardEscapeInInputs.ts'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { usePhoneBackClose } from '#app/platform/back/useOverlayBackClose.ts'
import { HoldingsView } from './HoldingsView.tsx'

/** The root of the review canvases. */
const CANVAS_APP = '.ac-app'

interface HoldingsPanelProps extends Pick<
  ComponentProps<typeof HoldingsView>,
  'initiallyListed' | 'startRecording' | 'onConfirmed'
> {
  onClose: () => void
  /** "canvas" lies over the review canvases while they are on the screen. */
  host?: 'canvas' | 'page'
}

/** The holdings as a panel over the workbench, which stays usable beside it, or over the review canvases. */
export function HoldingsPanel({ onClose, host = 'canvas', ...view }: HoldingsPanelProps) {
  const { t } = useI18n()
  const [canvasApp] = useState(() => (host === 'canvas' ? findCanvasApp() : undefined))
  const panel = useRef<HTMLDivElement>(null)
  useEffect(() => panel.current?.focus({ preventScroll: true }), [])
  useEscapeClose(onClose, true, panel)
  usePhoneBackClose(true, onClose)
  return createPortal(
    <FloatingPanel
      ref={panel}
      role="region"
      tabIndex={-1}
      className={classNames('holdings-panel', !canvasApp && 'is-fixed')}
      title={t('holdingDay.view.title')}
      onKeyDown={guardEscapeInInputs}
      onClose={onClose}
    >
      <HoldingsView variant="panel" ask onAsked={onClose} {...view} />
    </FloatingPanel>,
    canvasApp ?? document.body,
  )
}

function findCanvasApp(): Element | undefined {
  return [...document.querySelectorAll(CANVAS_APP)].find((app) => app.checkVisibility())
}
