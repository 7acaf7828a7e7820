import { CME_PROFILES } from '#packages/core/markets/calendars/builtinCalendars.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { beforeFirstDot } from '#packages/core/markets/codes/splitSuffix.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { CURRENCY_CODES, GROUP_BY_ROOT } from './internationalSymbols.ts'
import { resolveSessionProfile } from './resolveSessionProfile.ts'

export function isFxOrCommodityInstrument(instrument: SessionInstrument): boolean {
  if (CME_PROFILES.includes(resolveSessionProfile(instrument))) return true
  const symbol = upperText(instrument.symbol ?? instrument.code)
  if (upperText(instrument.market) !== 'FX' || symbol.endsWith('USDT')) return false
  const root = beforeFirstDot(symbol)
  return GROUP_BY_ROOT.has(root) || (root.length === 6 && isSpotPair(root.slice(0, 3), root.slice(3)))
}

function isSpotPair(base: string, quote: string): boolean {
  const group = GROUP_BY_ROOT.get(base)
  return group === 'metals' || group === 'energy' || (CURRENCY_CODES.has(base) && CURRENCY_CODES.has(quote))
}
