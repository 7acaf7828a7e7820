import { isQuotePrice } from '#chart/engine/bars/live/formingBar.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { lastKnownIndex } from '#chart/engine/viewport/lastKnownIndex.ts'
import { clamp } from '#packages/core/math/clamp.ts'

interface CurrentPrice {
  price: number
  isUp: boolean
}

/** The live quote, or the close of the last bar: in replay the last revealed, when following the view the last in it. */
export function currentPrice(context: PassContext): CurrentPrice | undefined {
  const { viewport, isReplay, priceLineFollowsView, latestQuotePrice: quote } = context
  const last = lastKnownIndex(viewport)
  if (last < 0) return undefined
  const { open, close } = viewport.getAllCandles()
  const index = priceLineFollowsView && !isReplay ? clamp(Math.floor(viewport.getEndIndex()), 0, last) : last
  const isLive = !isReplay && !priceLineFollowsView && viewport.getClipIndex() < 0
  const price = isLive && isQuotePrice(quote) ? quote : close[index]!
  return { price, isUp: price >= (close[index - 1] ?? open[index]!) }
}
