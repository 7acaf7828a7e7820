/** Which price of a bar a calculation reads. */
export const PRICE_SOURCES = ['close', 'open', 'high', 'low', 'hl2', 'hlc3', 'ohlc4'] as const

export type PriceSourceName = (typeof PRICE_SOURCES)[number]
