import type { Candle } from '#packages/core/bars/Candle.ts'

export function percentFromBase(price: number, base: number): number {
  return (price / base - 1) * 100
}

/** What a bar's change is measured against; 0 when nothing is known. Futures go by the previous settlement. */
export function changeReferencePrice(
  bar: Pick<Candle, 'prevClose' | 'prevSettle'>,
  previous: Pick<Candle, 'close' | 'settle'> | null | undefined,
  isFuturesLike: boolean,
): number {
  return (isFuturesLike && (bar.prevSettle || previous?.settle)) || bar.prevClose || previous?.close || 0
}
