/*
 * Shows a help card for the hovered indicator row. Rows report to `hover`, which keeps the newest
 * report in a ref and starts the timer only when the indicator changes; the timer then copies that
 * report into state. `IndicatorTooltip` scales the coordinates and leaves the choice of a spot to
 * `placeIndicatorTooltip`.
 */
import { useEffect, useImperativeHandle, useRef, useState, type Ref } from 'react'
import { createPortal } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { INDICATOR_INFO_TEXTS } from '#chart/indicators/catalogue/indicatorTexts.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'

const SHOW_DELAY_MS = 300
const HIDE_DELAY_MS = 200
/** CSS px. `height` is the room that is kept below the card's top edge. */
const CARD = { width: 280, height: 120, margin: 12, gap: 8 }

type RowBox = Pick<DOMRect, 'left' | 'right' | 'top'>

interface IndicatorTooltipProps {
  indicatorType: string
  /**
   * As the mouse event gives it, not yet divided by the zoom.
   */
  mouseX: number
  mouseY: number
  anchorRect?: RowBox
}

export interface HoverCardHandle {
  /** Call it without an argument when the pointer is on no row. */
  hover(hovered?: IndicatorTooltipProps): void
}

/** Shows the card of the hovered row after a rest. The rows report through the handle, so a move renders no list. */
export function HoverCard({ ref }: { ref: Ref<HoverCardHandle> }) {
  const [shown, setShown] = useState<IndicatorTooltipProps>()
  // The initializer makes one timer for the component's whole life.
  const [timer] = useState(() => new Timer())
  const latest = useRef<IndicatorTooltipProps>(undefined)
  // Unmounting, as on a new key, must not leave a timer that would still set state.
  useEffect(() => () => timer.clear(), [timer])
  useImperativeHandle(ref, () => ({
    hover(hovered) {
      // Moves within a row update the report without restarting the delay, so the card opens at
      // the pointer's newest position.
      const hasChanged = hovered?.indicatorType !== latest.current?.indicatorType
      latest.current = hovered
      if (hasChanged) timer.start(hovered ? SHOW_DELAY_MS : HIDE_DELAY_MS, () => setShown(latest.current))
    },
  }))
  return shown && <IndicatorTooltip {...shown} />
}

function IndicatorTooltip({ indicatorType, mouseX, mouseY, anchorRect }: IndicatorTooltipProps) {
  const { t } = useI18n()
  const info = INDICATOR_INFO_TEXTS.get(indicatorType)
  // An indicator without texts gets no card.
  if (!info) return null
  const zoom = readZoomFactor()
  // Pointer, row and window are all divided by the same factor: at a zoom of 1.25, an x of 500
  // becomes 400.
  const position = placeIndicatorTooltip(
    { x: mouseX / zoom, y: mouseY / zoom },
    anchorRect && { left: anchorRect.left / zoom, right: anchorRect.right / zoom, top: anchorRect.top / zoom },
    { width: innerWidth / zoom, height: innerHeight / zoom },
  )
  return createPortal(
    <div
      className="indicator-card"
      role="tooltip"
      aria-label={t('accountUi.common.indicatorTooltip.helpAria', { name: info.name })}
      style={{ ...position, width: CARD.width }}
    >
      <p className="indicator-row__name">
        <span>{info.name}</span> <span>{indicatorType}</span>
      </p>
      <p>{info.brief}</p>
      <p className="indicator-card__usage">{info.usage}</p>
    </div>,
    document.body,
  )
}

/** Right of the row, else left of it, else at the pointer. */
export function placeIndicatorTooltip(
  pointer: Point,
  row: RowBox | undefined,
  viewport: { width: number; height: number },
): { left: number; top: number } {
  const { width, height, margin, gap } = CARD
  // In a window of 1000 by 700 the card's corner may go to 1000 - 280 - 12 = 708 and 700 - 120 -
  // 12 = 568.
  const [maxLeft, maxTop] = [viewport.width - width - margin, viewport.height - height - margin]
  if (row) {
    const top = clamp(row.top, margin, maxTop)
    if (row.right + gap <= maxLeft) return { left: row.right + gap, top }
    // With that window and a row from 400 to 900, the right side needs 908 and fails, while the
    // left gives 400 - 8 - 280 = 112.
    if (row.left - gap - width >= margin) return { left: row.left - gap - width, top }
  }
  // The margin is applied last, so in a window too small for the card its top left corner stays
  // visible.
  return {
    left: Math.max(margin, Math.min(pointer.x + margin, maxLeft)),
    top: Math.max(margin, Math.min(pointer.y + margin, maxTop)),
  }
}
