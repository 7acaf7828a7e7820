/** Only a small "m" means minutes; a capital one is months. */
const INTRADAY_ID = /^(?:custom_)?(\d+)(m|h|H)$/

/** Null for daily and longer timeframes, and for those that are not counted in minutes or hours. */
export function intradayTimeframeMinutes(timeframe: string): number | null {
  const match = INTRADAY_ID.exec(timeframe)
  return (match && Number(match[1]) * (match[2] === 'm' ? 1 : 60)) || null
}
