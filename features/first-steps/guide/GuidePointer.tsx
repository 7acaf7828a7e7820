/*
 * Draws a ring and a label over the page for a control that it does not own. A hook measures the
 * control on a timer and yields no rectangle while it is out of sight or a modal layer is open, in
 * which case nothing is drawn. Otherwise the placement is computed from that rectangle and
 * rendered into the body.
 */
import { ArrowLeft, ArrowRight, ArrowUp } from 'lucide-react'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { Icon } from '#app/kit/button/Icon.tsx'
import { isModalLayerOpen } from '#app/kit/dialog/openWhenCalm.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import {
  growRect,
  GUIDE_RING_MARGIN,
  guideTargetBounds,
  isSameRect,
  isTargetCovered,
  placeGuidePointer,
  unzoomRect,
  type GuideRect,
  type GuideTarget,
} from './guideGeometry.ts'
import './guide.css'

const GUIDE_REMEASURE_MS = 200
/**
 * Keyed by the side on which the label stands, so the arrow points back at the control: a label on
 * the left has an arrow to the right.
 */
const ARROWS = { below: ArrowUp, left: ArrowRight, right: ArrowLeft }
/** A menu opens below these, and a label there would cover it. */
const SIDE_ONLY_TARGETS = ['chart-type-btn', 'advanced-indicators-btn']

/** A ring around a control, and a label beside it. It follows the control, and hides while that is out of sight. */
export function GuidePointer({ target, label }: { target?: GuideTarget | undefined; label?: string }) {
  const rect = useTargetRect(target)
  const ring = rect && growRect(rect, GUIDE_RING_MARGIN)
  // The last rectangle stays in the state after the target is taken away, so the target has to be
  // tested as well.
  if (!target || !ring) return null
  const zoom = readZoomFactor()
  // Placement works in measured pixels, and the zoom is divided out only in the styles: 500 at a
  // zoom of 1.25 is written as 400.
  const { side, left, top } = placeGuidePointer(rect, { sideOnly: SIDE_ONLY_TARGETS.includes(target) })
  return createPortal(
    <div aria-hidden>
      <div className="guide-ring" style={unzoomRect(ring, zoom)} />
      {label && (
        <div className="guide-pointer" data-side={side} style={{ left: left / zoom, top: top / zoom }}>
          <Icon icon={ARROWS[side]} size="sm" />
          {label}
        </div>
      )}
    </div>,
    document.body,
  )
}

function useTargetRect(target: GuideTarget | undefined): GuideRect | undefined {
  const [rect, setRect] = useState<GuideRect>()
  useEffect(() => {
    if (!target) return undefined
    const measure = () => {
      const bounds = isModalLayerOpen() ? undefined : guideTargetBounds([target])
      const measured = bounds && !isTargetCovered(target, bounds) ? bounds : undefined
      // Keeping the old object when nothing has moved spares a render at each of the five
      // measurements a second.
      setRect((last) => (isSameRect(last, measured) ? last : measured))
    }
    // Without this first call, the pointer would appear only after the first interval.
    measure()
    const timer = setInterval(measure, GUIDE_REMEASURE_MS)
    return releaseAll(() => clearInterval(timer), listen(window, 'resize', measure))
  }, [target])
  return rect
}
