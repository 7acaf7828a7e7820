// Why a stock is on the list: what the exchange says, and whether it stood at its price limit.
import { getLocale, type Translate } from '#app/i18n/i18n.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import {
  classifyDragonReason,
  DRAGON_REASON_NAMES,
  type DragonReasonClass,
} from '#packages/core/markets/dragonReasons.ts'

/** Where a stock stood at the end of the day. `times` counts the days in a row. */
export type LimitClass =
  | { kind: 'limit-up-first' | 'limit-down' | 'limit-broken' }
  | { kind: 'limit-up-consec'; times: number }

export function dragonReasonLabel(reasonClass: DragonReasonClass, t: Translate): string | undefined {
  const name = DRAGON_REASON_NAMES[reasonClass]
  return name && t(`panelExtras.dragonDaily.${name}`)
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
