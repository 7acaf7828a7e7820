import { CRYPTO_BASE_SYMBOLS } from '#packages/core/markets/codes/cryptoSymbols.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'

const VENUE_AND_SYMBOL = /^([^:]+):([^:]+)$/
/** Not ".A", although some vendors mean an exchange by it: BRK.A is a share class. */
const US_SUFFIXED = /^([A-Z\d.&-]{1,24})\.(?:US|O|N)$/
const PAIR_BASE = /^[A-Z\d]{1,20}$/
const QUOTE_CURRENCIES = ['USDT', 'USDC', 'USD', 'EUR', 'BTC', 'ETH', 'BNB']

interface GlobalTickerOptions {
  /** Whether a ticker that ends in a quote currency is a pair. Unless told, that goes by the list of known coins. */
  isCrypto?: boolean
}

export function normalizeGlobalTicker(value: unknown, { isCrypto }: GlobalTickerOptions = {}): string {
  const text = upperText(value)
  const venue = VENUE_AND_SYMBOL.exec(text)
  if (venue) return `${venue[1]!.toLowerCase()}:${venue[2]}`
  const usTicker = US_SUFFIXED.exec(text)?.[1]
  if (usTicker) return usTicker

  const quote = QUOTE_CURRENCIES.find((currency) => text.endsWith(currency))
  const base = quote ? text.slice(0, -quote.length) : ''
  return PAIR_BASE.test(base) && (isCrypto ?? CRYPTO_BASE_SYMBOLS.has(base)) ? `${base}/${quote}` : text
}
