/*
 * Lays a shade over the revealed bars of the chart, with a tag for either side of the boundary.
 * The store decides whether there is a shade at all; the callback given to usePlaceOnChart then
 * writes visibility, place and size straight to the element, so moving it needs no React render.
 */
import { useRef } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { barIndexOf } from '#features/training/plan/groupTradeMarks.ts'
import { plotAreaOf, usePlaceOnChart } from '#features/training/plan/trainingViewportTicker.ts'
import { useTrainingShades } from '#features/training/plan/trainingShades.ts'
import { useTrainingFutureStore, type RevealedFuture } from '#market-data/charts/research/useTrainingFutureStore.ts'
import './TrainingFutureOverlay.css'

/** Less would cut the word before the boundary. */
const MIN_PAST_WIDTH_PX = 56

/** Shades the bars that were revealed after a question, so that one sees how far it went. */
export function TrainingFutureOverlay() {
  const revealed = useTrainingFutureStore((state) => state.revealed)
  return revealed && <Shade revealed={revealed} />
}

function Shade({ revealed: { boundaryTime, timeframe } }: { revealed: RevealedFuture }) {
  const { t } = useI18n()
  const { future: shade } = useTrainingShades()
  const overlayRef = useRef<HTMLDivElement>(null)
  usePlaceOnChart((chart) => {
    const { time, length } = chart.controller.getViewport().getAllCandles()
    const boundary = barIndexOf(time, length, boundaryTime)
    const area = plotAreaOf(chart)
    // The bar at the boundary still belongs to the past. A slot centred on 100 with a width of 8
    // puts the edge at 96.
    const firstRevealed = chart.controller.slotOfBar(boundary + 1)
    const x = firstRevealed.x - firstRevealed.width / 2
    const overlay = overlayRef.current!
    // In another timeframe, the boundary lies elsewhere until the bars have been built anew.
    const isFresh = chart.session.timeframe === timeframe
    // At least one bar must follow the boundary: of 50 bars, index 48 shows the shade and 49 hides
    // it.
    const isShown = area !== null && isFresh && boundary >= 0 && boundary < length - 1 && x < area.right
    overlay.hidden = !isShown
    if (!isShown) return
    const left = Math.max(x, area.left)
    // With the plot starting at 0, an edge at 80 gives 'shown', at 40 'narrow' and at -5 'none'.
    overlay.dataset['past'] = x - area.left > MIN_PAST_WIDTH_PX ? 'shown' : x > area.left ? 'narrow' : 'none'
    overlay.style.inset = `${area.top}px auto auto ${left}px`
    overlay.style.width = `${area.right - left}px`
    overlay.style.height = `${area.bottom - area.top}px`
  })
  return (
    <div ref={overlayRef} className="training-future" aria-hidden>
      <div style={{ opacity: shade / 100 }} />
      <span>{t('miscUi.training.dock.revealPastTag')}</span>
      <span>{t('miscUi.training.dock.revealFutureTag')}</span>
    </div>
  )
}
