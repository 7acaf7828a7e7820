/*
 * Turns an instrument into the session profile whose weekly schedule the window and status code
 * works with. The resolver first picks a profile id and the table supplies its standard hours. For
 * mainland futures the product's own day and night segments then replace the weekdays, and the
 * result is kept per product. A separate check, built on the same resolver, tells currencies and
 * commodities from other instruments.
 */
import { CME_PROFILES } from '#packages/core/markets/calendars/builtinCalendars.ts'
import { beforeFirstDot } from '#packages/core/markets/codes/splitSuffix.ts'
import {
  getFuturesSessionInfo,
  type FuturesSessionInfo,
} from '#packages/core/markets/sessions/futures/getFuturesSessionInfo.ts'
import { COMMODITY_EXCHANGES } from '#packages/core/markets/sessions/futures/mainlandFutures.ts'
import type {
  SessionInstrument,
  SessionProfile,
  SessionProfileId,
  WeeklySchedule,
} from '#packages/core/markets/sessions/SessionProfile.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { GROUP_BY_ROOT, isJoinedCurrencyPair } from './internationalSymbols.ts'
import { resolveSessionProfile } from './resolveSessionProfile.ts'
import { SESSION_PROFILE_TABLE, toSessionSegments } from './sessionProfileTable.ts'

const EXCHANGES_BY_PROFILE = new Map<SessionProfileId, ReadonlySet<string>>([
  ['cn-futures-commodity', COMMODITY_EXCHANGES],
  ['cn-futures-cffex', new Set(['CFX'])],
  ['cn-futures-sge', new Set(['SGE'])],
])

/** Windows are cached by profile object, so each product keeps one. */
const productProfiles = new Map<FuturesSessionInfo, SessionProfile>()

/** The instrument's profile; for mainland futures with the product's own day and night hours. */
export function getSessionProfile(instrument: SessionInstrument): SessionProfile {
  const profile = SESSION_PROFILE_TABLE[resolveSessionProfile(instrument)]
  const exchanges = EXCHANGES_BY_PROFILE.get(profile.label)
  const symbol = instrument.symbol ?? instrument.code
  // Profiles outside the map above have no exchange set, so they skip the product lookup and
  // return the table's object unchanged.
  const info = exchanges && getFuturesSessionInfo(symbol)
  if (!info) return profile
  // Works because the product record is the same object on each lookup. The key leaves out the
  // profile, which holds as long as the resolver derives it from that same product's exchange.
  let productProfile = productProfiles.get(info)
  if (!productProfile) {
    productProfile = applyFuturesProductSessions(profile, symbol, exchanges)
    productProfiles.set(info, productProfile)
  }
  return productProfile
}

export function applyFuturesProductSessions(
  profile: SessionProfile,
  symbol: unknown,
  exchanges: ReadonlySet<string>,
): SessionProfile {
  const info = getFuturesSessionInfo(symbol)
  if (!info || !exchanges.has(info.exchange)) return profile
  // Copies the profile instead of changing it, since the table entry is shared by all products of
  // that profile.
  return { ...profile, weeklySchedule: productWeek(profile.weeklySchedule, info) }
}

function productWeek(
  { sat, sun }: WeeklySchedule,
  { daySegments, nightSegment: night }: FuturesSessionInfo,
): WeeklySchedule {
  // A night past midnight is split over two calendar days. For 21:00 to 02:30 the evening part is
  // 1260 to 1440 and the small hours, 0 to 150, go to the following day.
  const evening = night
    ? [{ startMinute: night.start, endMinute: night.crossesMidnight ? MINUTES_PER_DAY : night.end }]
    : []
  const smallHours = night?.crossesMidnight ? [{ startMinute: 0, endMinute: night.end }] : []
  const mon = [...toSessionSegments(daySegments), ...evening]
  const weekday = [...smallHours, ...mon]
  // Monday gets no small hours because no night opens on Sunday evening, while Saturday starts
  // with the rest of Friday's night. Within a day the segments stay in order of time.
  return { sun, mon, tue: weekday, wed: weekday, thu: weekday, fri: weekday, sat: [...smallHours, ...sat] }
}

export function isFxOrCommodityInstrument(instrument: SessionInstrument): boolean {
  if (CME_PROFILES.includes(resolveSessionProfile(instrument))) return true
  const symbol = upperText(instrument.symbol ?? instrument.code)
  if (upperText(instrument.market) !== 'FX' || symbol.endsWith('USDT')) return false
  const root = beforeFirstDot(symbol)
  // Catches metals and energy quoted in a currency: XAUUSD is cut to XAU, which is in the metals
  // group.
  const group = root.length === 6 ? GROUP_BY_ROOT.get(root.slice(0, 3)) : undefined
  return GROUP_BY_ROOT.has(root) || group === 'metals' || group === 'energy' || isJoinedCurrencyPair(root)
}
