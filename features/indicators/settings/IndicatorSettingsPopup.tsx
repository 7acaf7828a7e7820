/*
 * Shows the settings form in a draggable panel, rendered through a portal into the document body.
 * On opening, the panel is placed relative to the chart's container and takes the focus; on
 * closing, it gives the focus back unless another element has it by then.
 */
import { useEffect } from 'react'
import { createPortal } from 'react-dom'
import { FloatingPanel } from '#app/kit/dialog/FloatingPanel.tsx'
import { useFloatingPanel } from '#app/kit/interaction/usePanelDrag.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorNames.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { IndicatorSettingsForm } from './IndicatorSettingsForm.tsx'
import './IndicatorSettingsPopup.css'

/** CSS px from the chart's top left: below the legend, and far from the newest bars, where edits are watched. */
const START_OFFSET = { x: 12, y: 112 }

export interface SettingsFrameProps {
  indicator: IndicatorConfig
  onClose: () => void
}

/** The settings as a panel that floats over the chart and leaves it usable. */
export function IndicatorSettingsPopup({ indicator, onClose }: SettingsFrameProps) {
  const { container } = useHostedChart()
  const { panelRef, dragStyle, handleDragStart } = useFloatingPanel(true, onClose, {
    resolveInitialPosition() {
      const { left, top } = container.getBoundingClientRect()
      // The measured edges are divided by the zoom before the offset is added, so the offset
      // itself stays unscaled: a left edge of 200 at zoom 2 gives 200 / 2 + 12 = 112.
      return { x: left / readZoomFactor() + START_OFFSET.x, y: top / readZoomFactor() + START_OFFSET.y }
    },
  })

  useEffect(() => {
    // This must be read before the panel takes the focus, or the panel would be remembered as its
    // own opener.
    const opener = document.activeElement
    panelRef.current?.focus({ preventScroll: true })
    return () => {
      // Removing the focused element leaves the body active. Another active element means that the
      // user has moved on, and the focus stays there.
      if (opener instanceof HTMLElement && document.activeElement === document.body) opener.focus()
    }
  }, [panelRef])

  return createPortal(
    <FloatingPanel
      ref={panelRef}
      className="indicator-popup"
      style={dragStyle}
      tabIndex={-1}
      title={localizedIndicatorName(indicator.type)}
      onGrab={handleDragStart}
      onClose={onClose}
    >
      <IndicatorSettingsForm indicator={indicator} />
    </FloatingPanel>,
    document.body,
  )
}
