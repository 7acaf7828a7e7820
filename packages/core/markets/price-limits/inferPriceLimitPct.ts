import { boardOfCode, type AShareBoard } from './board.ts'

const PRESENT_LIMITS: Record<AShareBoard, number> = { main: 0.1, chinext: 0.2, star: 0.2, beijing: 0.3 }

/** Today's daily price limit of an A-share's board, as a fraction. Names and dates matter to `historicalLimitPct` only. */
export function inferPriceLimitPct(code?: string | null): number {
  return PRESENT_LIMITS[boardOfCode(code ?? '')]
}
