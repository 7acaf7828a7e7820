import { clamp } from '#packages/core/math/clamp.ts'

/** In CSS px. The gap holds a connector with its count. */
export const CARD_GAP = 48
const LEAST_CARD_WIDTH = 112
const WIDEST_CARD = 240

export interface CardLineLayout {
  cardsPerRow: number
  cardWidth: number
}

/** `width` is 0 until the line has been measured. */
export function layoutCardLine(width: number, slots: number): CardLineLayout {
  const fitting = Math.floor((width + CARD_GAP) / (LEAST_CARD_WIDTH + CARD_GAP))
  const cardsPerRow = clamp(fitting, 1, Math.max(1, slots))
  const room = Math.floor((width - CARD_GAP * (cardsPerRow - 1)) / cardsPerRow)
  return { cardsPerRow, cardWidth: clamp(room, LEAST_CARD_WIDTH, WIDEST_CARD) }
}
