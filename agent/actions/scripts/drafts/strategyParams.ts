// The settings that a strategy declares. This loads the script engine, so the card asks for it in its own time.
import { formatPlainNumber } from '#packages/core/numbers/decimals.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import type { PineScriptMeta } from '#packages/core/scripts/PineScriptResult.ts'
import { PineEngine } from '#pine/engine/PineEngine.ts'

const DECIMALS = 8
const QUANTITY_KEYS = { percent_of_equity: 'qtyPercent', cash: 'qtyCash', fixed: 'qtyFixed' } as const

const engine = new PineEngine()

export type StrategyParams = Pick<
  PineScriptMeta,
  'initialCapital' | 'commission' | 'commissionType' | 'defaultQtyType' | 'defaultQtyValue'
>

/** Undefined for anything but a strategy that can be read. */
export function strategyParamsOf(source: string): StrategyParams | undefined {
  const meta = engine.extractMeta(source)
  return meta.kind === 'strategy' ? meta : undefined
}

/** Only what the script itself says. */
export function pineRunParamsText(params: StrategyParams, t: Translate): string {
  const { initialCapital, commission, commissionType, defaultQtyType = 'fixed', defaultQtyValue } = params
  const part = (name: string, value: number) =>
    t(`agentCards.pineRun.params.${name}`, { value: formatPlainNumber(Number(value.toPrecision(12)), DECIMALS) })
  const isPercent = commissionType === 'percent'
  return [
    initialCapital !== undefined && part('capital', initialCapital),
    commission === 0 && t('agentCards.pineRun.params.commissionNone'),
    commission && part(isPercent ? 'commissionPercent' : 'commissionCash', isPercent ? commission * 100 : commission),
    defaultQtyValue !== undefined && part(QUANTITY_KEYS[defaultQtyType], defaultQtyValue),
  ]
    .filter(Boolean)
    .join(' · ')
}
