/**
 * What an answer calls the last price of its bars, by language. The service writes this label, and the page finds the
 * price by it, from which the distances of the key levels are measured.
 */
export const LATEST_CLOSE_LABELS = { 'zh-CN': '收盘', 'zh-TW': '收盤', en: 'Close', ja: '終値', ko: '종가' } as const
