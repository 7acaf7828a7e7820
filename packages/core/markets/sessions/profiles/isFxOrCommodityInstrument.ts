/*
 * Decides whether an instrument is a currency or commodity: a CME profile is enough by itself,
 * otherwise the market must be FX and the symbol must match a known root or currency pair.
 */
import { CME_PROFILES } from '#packages/core/markets/calendars/builtinCalendars.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { beforeFirstDot } from '#packages/core/markets/codes/splitSuffix.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { GROUP_BY_ROOT, isJoinedCurrencyPair } from './internationalSymbols.ts'
import { resolveSessionProfile } from './resolveSessionProfile.ts'

export function isFxOrCommodityInstrument(instrument: SessionInstrument): boolean {
  if (CME_PROFILES.includes(resolveSessionProfile(instrument))) return true
  const symbol = upperText(instrument.symbol ?? instrument.code)
  if (upperText(instrument.market) !== 'FX' || symbol.endsWith('USDT')) return false
  const root = beforeFirstDot(symbol)
  // Only six-letter codes are split, so WTIUSD is found through WTI, while other lengths must
  // match a root or pair whole.
  const group = root.length === 6 ? GROUP_BY_ROOT.get(root.slice(0, 3)) : undefined
  return GROUP_BY_ROOT.has(root) || group === 'metals' || group === 'energy' || isJoinedCurrencyPair(root)
}
