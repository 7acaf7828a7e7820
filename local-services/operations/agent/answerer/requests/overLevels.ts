/** Where overbought and oversold begin for each indicator, as in the editor of the alerts panel. */
export const OVER_LEVELS: Partial<Record<string, { rises_to: number; falls_to: number }>> = {
  RSI: { rises_to: 80, falls_to: 20 },
  KDJ: { rises_to: 80, falls_to: 20 },
  CCI: { rises_to: 100, falls_to: -100 },
  WR: { rises_to: -20, falls_to: -80 },
}
