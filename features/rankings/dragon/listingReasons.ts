// Why a stock is on the list: what the exchange says, and whether it stood at its price limit.
import { getLocale, type Translate } from '#app/i18n/i18n.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'

const DRAGON_REASON_CLASSES = [
  'no-limit',
  'st',
  'turnover',
  'amplitude',
  'drop',
  'rise',
  'trend',
  'trend-down',
  'other',
] as const
type DragonReasonClass = (typeof DRAGON_REASON_CLASSES)[number]

/** Where a stock stood at the end of the day. `times` counts the days in a row. */
export type LimitClass =
  | { kind: 'limit-up-first' | 'limit-down' | 'limit-broken' }
  | { kind: 'limit-up-consec'; times: number }

const REASON_LABEL_KEYS: Partial<Record<DragonReasonClass, string>> = {
  'no-limit': 'panelExtras.dragonDaily.reasonNoLimit',
  st: 'panelExtras.dragonDaily.reasonSt',
  turnover: 'panelExtras.dragonDaily.reasonTurnover',
  amplitude: 'panelExtras.dragonDaily.reasonAmplitude',
  drop: 'panelExtras.dragonDaily.reasonDrop',
  rise: 'panelExtras.dragonDaily.reasonRise',
  trend: 'panelExtras.dragonDaily.reasonTrend',
  'trend-down': 'panelExtras.dragonDaily.reasonTrendDown',
}

/** Reads the reason as the exchange words it. */
export function classifyDragonReason(reason: string): DragonReasonClass {
  if (!reason.trim()) return 'other'
  if (reason.includes('无价格涨跌幅限制')) return 'no-limit'
  // Both phrases only say which shares a rule covers, and hold words that the rules below look for.
  const rule = reason.replaceAll('有价格涨跌幅限制的', '').replaceAll(/非[*ST、和及]+/g, '')
  if (rule.includes('ST')) return 'st'
  if (rule.includes('换手率')) return 'turnover'
  if (rule.includes('振幅')) return 'amplitude'
  const isTrend = rule.includes('累计')
  if (rule.includes('跌幅')) return isTrend ? 'trend-down' : 'drop'
  if (rule.includes('涨幅')) return isTrend ? 'trend' : 'rise'
  return 'other'
}

export function dragonReasonLabel(reasonClass: DragonReasonClass, t: Translate): string | undefined {
  const key = REASON_LABEL_KEYS[reasonClass]
  return key && t(key)
}

/** The exchange words its reasons in simplified Chinese. All other readers are told what kind of reason it is. */
export function readableDragonReason(reason: string, t: Translate): string {
  if (getLocale() === 'zh-CN') return reason
  return dragonReasonLabel(classifyDragonReason(reason), t) ?? reason
}

/** The figures of such a listing add up three days. */
export function isThreeDayReason(reason: string): boolean {
  return /(?:3|三)个交易日/.test(reason)
}

export function limitClassOf({
  limit,
  limitTimes,
}: Pick<LimitListRow, 'limit' | 'limitTimes'>): LimitClass | undefined {
  switch (limit) {
    case 'U':
      return limitTimes >= 2 ? { kind: 'limit-up-consec', times: limitTimes } : { kind: 'limit-up-first' }
    case 'D':
      return { kind: 'limit-down' }
    case 'Z':
      return { kind: 'limit-broken' }
    default:
      return undefined
  }
}

export function limitUpReasonLabel(limit: LimitClass, t: Translate): string {
  switch (limit.kind) {
    case 'limit-up-first':
      return t('panelExtras.dragonDaily.reasonLimitUpFirst')
    case 'limit-up-consec':
      return t('panelExtras.dragonDaily.consecutiveBoards', { count: limit.times })
    case 'limit-down':
      return t('panelExtras.dragonDaily.reasonLimitDown')
    case 'limit-broken':
      return t('panelExtras.dragonDaily.limitBroken')
  }
}
