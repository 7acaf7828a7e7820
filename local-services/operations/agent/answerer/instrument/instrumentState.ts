// Why an instrument has no figures of a day: it was suspended, has expired, or was not listed yet.
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { statusOn, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { MarketMoment } from '#local-services/operations/agent/tools/MarketMoment.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { readersZoneOf } from '#local-services/operations/agent/answerer/QuestionDetails.ts'

const STATES = {
  suspended: {
    'zh-CN': '{name}自 {date} 起停牌。',
    'zh-TW': '{name}自 {date} 起暫停交易。',
    en: '{name} has been suspended since {date}.',
    ja: '{name}は{date}から売買停止中です。',
    ko: '{name} 종목은 {date}부터 거래정지 상태입니다.',
  },
  expired: {
    'zh-CN': '{name}已在 {date} 到期。',
    'zh-TW': '{name}已在 {date} 到期。',
    en: '{name} expired on {date}.',
    ja: '{name}は{date}に満期を迎えました。',
    ko: '{name} 종목은 {date}에 만기되었습니다.',
  },
  delisted: {
    'zh-CN': '{name}已在 {date} 退市。',
    'zh-TW': '{name}已在 {date} 下市。',
    en: '{name} was delisted on {date}.',
    ja: '{name}は{date}に上場廃止となりました。',
    ko: '{name} 종목은 {date}에 상장폐지되었습니다.',
  },
  listed: {
    'zh-CN': '{name}在 {date} 才上市。',
    'zh-TW': '{name}在 {date} 才上市。',
    en: '{name} was only listed on {date}.',
    ja: '{name}の上場日は{date}です。',
    ko: '{name} 종목의 상장일은 {date}입니다.',
  },
  upcoming: {
    'zh-CN': '{name}将在 {date} 开始交易。',
    'zh-TW': '{name}將在 {date} 開始交易。',
    en: '{name} begins to trade on {date}.',
    ja: '{name}の取引開始は{date}です。',
    ko: '{name} 종목은 {date}에 거래를 시작합니다.',
  },
} satisfies Record<string, Texts>

/** In calendar days. After so long, nobody misses figures of the time before the listing. */
const NEW_FOR_DAYS = 90

/** When trading begins, on the morning of the first day. */
export function openingAhead({ listedDay, schedule }: Instrument, { endMs }: MarketMoment): number | undefined {
  const [opening] = schedule.windowsOf(listedDay)
  return opening && opening.startMs > endMs ? opening.startMs : undefined
}

/** One sentence on an instrument that doesn't trade any more, or hasn't for long. Undefined for any other. */
export function tellState(instrument: Instrument | undefined, { markets, language }: Reading): string | undefined {
  if (!instrument) return undefined
  const { day } = markets.catalogue
  const { lastDay, listedDay, schedule, futures } = instrument
  const status = statusOn(instrument, day)
  const [state, date] =
    status === 'suspended'
      ? (['suspended', schedule.nextTradingDay(lastDay)] as const)
      : status === 'inactive'
        ? ([futures ? 'expired' : 'delisted', lastDay] as const)
        : (['listed', listedDay] as const)
  if (state === 'listed' && day - listedDay > NEW_FOR_DAYS) return undefined
  const openingMs = openingAhead(instrument, markets)
  if (openingMs !== undefined) {
    const time = formatDateTimeInZone(openingMs, readersZoneOf(instrument))
    return fillText(STATES.upcoming[language], { name: nameIn(instrument, language), date: time })
  }
  return fillText(STATES[state][language], { name: nameIn(instrument, language), date: dateKeyOfDay(date) })
}

/** Whether its newest figures are not those of today. */
export function isAtRest(instrument: Instrument, { markets }: Reading): boolean {
  return statusOn(instrument, markets.catalogue.day) !== 'active'
}
