/*
 * Shows a tip beside the mouse with the action and the price at that height. Each pointer movement
 * is turned into chart coordinates and then a price, and the text, place and visibility are
 * written straight to the elements, so following the mouse causes no render. React renders only
 * the frame and the action text.
 */
import { useEffect, useRef } from 'react'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { centsText, toCents } from '#packages/core/training/position.ts'
import { distanceText } from './PlanLines.tsx'
import { plotAreaOf } from './trainingViewportTicker.ts'

/** Closer to an edge than this, the tip opens towards the middle. */
const EDGE_PX = { right: 180, bottom: 48 }

interface TrainingPickTipProps {
  action: string
  refCents: number | null
  scale: number
}

/** Follows the mouse with the price that a click would take. */
export function TrainingPickTip({ action, refCents, scale }: TrainingPickTipProps) {
  const chart = useHostedChart()
  const tipRef = useRef<HTMLDivElement>(null)
  const priceRef = useRef<HTMLSpanElement>(null)

  useEffect(() => {
    const { container, controller } = chart
    const tip = tipRef.current!
    const hide = () => (tip.hidden = true)
    const follow = ({ clientX, clientY, buttons, pointerType }: PointerEvent) => {
      const area = plotAreaOf(chart)
      const box = container.getBoundingClientRect()
      // Pointer and box are in zoomed pixels, the chart's own measures are not. At a zoom of 1.25,
      // a pointer at 350 over a box starting at 100 gives an x of 200.
      const zoom = readZoomFactor()
      const [x, y] = [(clientX - box.left) / zoom, (clientY - box.top) / zoom]
      const isInside = area && x >= area.left && x < area.right && y >= area.top && y < area.bottom
      // NaN stands for no price, outside the plot or when there is no plot area.
      const price = isInside ? controller.getViewport().yToPrice(y) : NaN
      // Written as a negation so that NaN is caught as well as zero and negative prices. A held
      // button means a press or a drag, and touch has no hovering pointer to follow.
      if (buttons !== 0 || pointerType !== 'mouse' || !(price > 0)) return hide()
      const cents = toCents(price, scale)
      // The trim removes the space left over when the distance is empty.
      priceRef.current!.textContent = [centsText(cents, scale), distanceText(cents, refCents)].join(' ').trim()
      tip.hidden = false
      // In a container 800 wide, the tip changes to the left once x is over 620.
      tip.dataset['side'] = x > container.clientWidth - EDGE_PX.right ? 'left' : 'right'
      tip.dataset['edge'] = y > container.clientHeight - EDGE_PX.bottom ? 'above' : 'below'
      Object.assign(tip.style, { left: `${x}px`, top: `${y}px` })
    }
    return releaseAll(
      listen(container, 'pointermove', follow, { passive: true }),
      listen(container, 'pointerdown', hide, { passive: true }),
      listen(container, 'pointerleave', hide),
    )
  }, [chart, refCents, scale])

  return (
    <div ref={tipRef} hidden className="training-pick-tip">
      <span>{action}</span>
      <span ref={priceRef} />
    </div>
  )
}
