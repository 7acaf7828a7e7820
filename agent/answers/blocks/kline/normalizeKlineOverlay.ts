/*
 * Turns the bound prices of an overlay, objects that hold a `value`, into plain numbers that a
 * layout can compare. Each list goes through `flatMap` with an array of one item or none, which
 * converts and filters in one step.
 */
import type { AnswerBoundNumber, AnswerKlineData } from '#packages/core/agent/blocks/answerData.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

type Overlay = AnswerKlineData['overlay']
type Plain<Item, Prices extends string> = Omit<Item, Prices> & Record<Prices, number>

/** What the agent points at, with plain prices. */
export interface KlineOverlay {
  lines: Plain<Overlay['lines'][number], 'price'>[]
  zones: Plain<Overlay['zones'][number], 'low' | 'high'>[]
  /**
   * The price stays optional: a mark that came without one is kept, but one whose price isn't a
   * finite number is dropped.
   */
  marks: (Omit<Overlay['marks'][number], 'price'> & { price?: number })[]
  labels: Plain<Overlay['labels'][number], 'price'>[]
  paths: (Omit<Overlay['paths'][number], 'points'> & { points: { time: number | null; price: number }[] })[]
}

/** Leaves out what has no price. A path needs two points. */
export function normalizeKlineOverlay({ lines, zones, marks, labels, paths }: Overlay): KlineOverlay {
  return {
    lines: lines.flatMap(withPrice),
    zones: zones.flatMap((zone) => {
      // Both edges must be finite, so a zone with one usable edge is left out.
      const [low, high] = [zone.low.value, zone.high.value]
      return isFiniteNumber(low) && isFiniteNumber(high) ? [{ ...zone, low, high }] : []
    }),
    marks: marks.flatMap(({ price, ...mark }) => (price ? withPrice({ ...mark, price }) : [mark])),
    labels: labels.flatMap(withPrice),
    paths: paths
      .map((path) => ({ ...path, points: path.points.flatMap(withPrice) }))
      .filter(({ points }) => points.length > 1),
  }
}

function withPrice<Item extends { price: AnswerBoundNumber }>(item: Item): Plain<Item, 'price'>[] {
  const price = item.price.value
  return isFiniteNumber(price) ? [{ ...item, price }] : []
}
