import { writtenCodeText } from './coinVenues.ts'
import type { StockInfo } from './StockInfo.ts'

/**
 * Returns the word by which traders know an instrument, and the other of name and code. They say AAPL and BTC/USDT, but
 * nobody says 600519. The subtitle is empty when it would repeat the title.
 */
export function instrumentTitle(stock: StockInfo): { title: string; subtitle: string } {
  const { name, code, displaySymbol } = stock
  const displayCode = writtenCodeText(stock)
  if (!name || [displayCode, displaySymbol, code].includes(name)) return { title: displayCode, subtitle: '' }
  return /^\d+(\.|$)/.test(code) ? { title: name, subtitle: displayCode } : { title: displayCode, subtitle: name }
}
