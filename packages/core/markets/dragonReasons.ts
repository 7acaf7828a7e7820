// Why the exchange lists a stock for its unusual trading.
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
export type DragonReasonClass = (typeof DRAGON_REASON_CLASSES)[number]

/** What each kind is called, by the key in the texts `panelExtras.dragonDaily`. */
export const DRAGON_REASON_NAMES = {
  'no-limit': 'reasonNoLimit',
  st: 'reasonSt',
  turnover: 'reasonTurnover',
  amplitude: 'reasonAmplitude',
  drop: 'reasonDrop',
  rise: 'reasonRise',
  trend: 'reasonTrend',
  'trend-down': 'reasonTrendDown',
  other: undefined,
} as const satisfies Record<DragonReasonClass, string | undefined>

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
