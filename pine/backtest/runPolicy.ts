// Merges the three sources of a run's settings. A script's own `strategy(…)` governs, except where the user has set a
// field explicitly; the instrument always governs its steps; what nobody names is the broker's default.
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { PineScriptMeta } from '#packages/core/scripts/PineScriptResult.ts'
import type { StrategyRejectReason } from '#packages/core/scripts/StrategyExecutionReport.ts'
import type { StrategyRunConfig } from '#pine/strategy/StrategyRunConfig.ts'
import {
  DEFAULT_BACKTEST_CONFIG as DEFAULTS,
  OVERRIDING_FIELDS,
  type BacktestConfig,
  type BacktestProjectionConfig,
  type BacktestTradeDirection,
} from './BacktestConfig.ts'
import { withTradeRule, type TradeRule } from './tradeRule.ts'

/**
 * `qty_below_lot` and `market_sim_limit_down` stand in both lists, because entries and closes are
 * counted apart. A reason that is missing from a list has no zero to start from.
 */
const ENTRY_REJECT_REASONS = [
  'risk_drawdown_stop',
  'risk_daily_loss',
  'risk_direction_blocked',
  'risk_position_size',
  'invalid_entry_price',
  'qty_below_lot',
  'pyramiding_limit',
  'market_sim_short_blocked',
  'market_sim_limit_up',
  'market_sim_limit_down',
] as const
const CLOSE_REJECT_REASONS = ['no_position', 'qty_below_lot', 'market_sim_t1', 'market_sim_limit_down'] as const

export type ScriptStrategyMeta = Partial<PineScriptMeta>
export type RejectReasonCounters = ReturnType<typeof createRejectReasonCounters>
type ExplicitFields = readonly string[] | undefined

export interface StrategyRunPolicy {
  strategyConfig: StrategyRunConfig
  mintick?: number
  projectionConfig: BacktestProjectionConfig
}

interface ProjectionInput {
  config: BacktestConfig
  /**
   * Only a fallback for the tick size, read when the config has no positive one.
   */
  rules?: Pick<TradeRule, 'tickSize'>
  meta?: ScriptStrategyMeta
  symbolCode?: string
  explicitFields?: ExplicitFields
}

interface PolicyInput {
  backtestConfig: BacktestConfig
  explicitFields?: ExplicitFields
  marketRule: TradeRule
  tradeDirection: BacktestTradeDirection
  symbolCode?: string
  liquidateAtEnd?: boolean
  /** Absent before the script's first run. */
  scriptMeta?: ScriptStrategyMeta
}

/**
 * The trade rule goes into the config first, so that both results see the same steps of the
 * instrument. The projection is built before the strategy config, which takes its lot size from
 * there.
 */
export function resolveStrategyRunPolicy(input: PolicyInput): StrategyRunPolicy {
  const { backtestConfig, explicitFields, marketRule, tradeDirection, liquidateAtEnd = true } = input
  const symbolCode = input.symbolCode ?? backtestConfig.symbolCode
  const config = { ...withTradeRule(backtestConfig, marketRule, tradeDirection), symbolCode }
  const projectionConfig = buildBacktestProjectionConfig({ config, meta: input.scriptMeta, symbolCode, explicitFields })
  const overrides = pickExplicitStrategyOverrides(config, explicitFields)
  // Keys after the spread win over the overrides. The commission type is set only beside an
  // explicit commission, which is a percentage; otherwise it stays out, and the type that the
  // script declares is not overridden.
  const strategyConfig = withoutUndefined<StrategyRunConfig>({
    ...overrides,
    pointValueMissing: marketRule.pointValueMissing || undefined,
    lotSize: projectionConfig.lotSize,
    marketSimMode: 'off',
    allowedEntryDirection: tradeDirection,
    tickSize: config.tickSize,
    liquidateAtEnd,
    commissionType: overrides?.commission === undefined ? undefined : 'percent',
  })
  return { strategyConfig, mintick: config.tickSize, projectionConfig }
}

/** Returns undefined when there is nothing to override. */
export function pickExplicitStrategyOverrides(config: BacktestConfig, explicitFields: ExplicitFields) {
  // Steps, lot size and symbol code come along even when the user has set nothing explicitly. Only
  // the first spread depends on `explicitFields`.
  const overrides = withoutUndefined<StrategyRunConfig>({
    ...explicitSettingsOf(config, explicitFields),
    ...stepsOf(config),
    lotSize: positiveOr(config.lotSize, 0) || undefined,
    symbolCode: config.symbolCode || undefined,
  })
  return Object.keys(overrides).length > 0 ? overrides : undefined
}

/**
 * Returns a share of the capital, not a percentage: a script's 10 percent of equity becomes 0.1. A
 * script that orders a fixed quantity or an amount of cash gets 0, which `priceOneLot` reads as
 * the whole capital.
 */
export function resolvePositionSizePct(
  config: BacktestConfig,
  meta: ScriptStrategyMeta,
  explicitFields: ExplicitFields,
) {
  const explicit = explicitSettingsOf(config, explicitFields).positionSizePct
  if (explicit !== undefined) return explicit
  const { defaultQtyType: type, defaultQtyValue: value } = meta
  if (type === 'percent_of_equity' && value !== undefined) return value / 100
  if ((type === 'fixed' || type === 'cash') && (value ?? meta.defaultQty) !== undefined) return 0
  // With a list of explicit fields, a size in the config that is not on it was not chosen by the
  // user, and the default applies. Without a list, the config's size counts.
  return (explicitFields ? undefined : config.positionSizePct) ?? DEFAULTS.positionSizePct
}

export function buildBacktestProjectionConfig(input: ProjectionInput): BacktestProjectionConfig {
  const { config, rules, meta = {}, symbolCode, explicitFields } = input
  const explicit = explicitSettingsOf(config, explicitFields)
  // Applies only while the commission itself is not explicit. A user's 0.002 beside a script's
  // `cash_per_order` must not turn into an amount per order.
  const declaredType = meta.commissionType ?? config.commissionType ?? DEFAULTS.commissionType
  // Capital, commission, slippage and the fill on close take the config's value only when it is
  // explicit: an unlisted capital of 5 gives way to a script's 7000. Margins and the limit
  // assumption prefer the config's value whether listed or not.
  return withoutUndefined({
    initialCapital: explicit.initialCapital ?? meta.initialCapital ?? DEFAULTS.initialCapital,
    commission: explicit.commission ?? meta.commission ?? DEFAULTS.commission,
    commissionType: explicit.commission === undefined ? declaredType : 'percent',
    slippage: explicit.slippage ?? meta.slippage ?? DEFAULTS.slippage,
    processOrdersOnClose: explicit.processOrdersOnClose ?? meta.processOrdersOnClose ?? DEFAULTS.processOrdersOnClose,
    lotSize: positiveOr(config.lotSize, DEFAULTS.lotSize),
    marketSimMode: 'off',
    positionSizePct: resolvePositionSizePct(config, meta, explicitFields),
    allowShort: config.allowShort ?? DEFAULTS.allowShort,
    riskFreeRate: config.riskFreeRate ?? DEFAULTS.riskFreeRate,
    tickSize: positiveOr(config.tickSize, positiveOr(rules?.tickSize, 0)) || undefined,
    ...stepsOf(config),
    marginLong: config.marginLong ?? meta.marginLong ?? DEFAULTS.marginLong,
    marginShort: config.marginShort ?? meta.marginShort ?? DEFAULTS.marginShort,
    fillLimitsAssumptionTicks:
      config.fillLimitsAssumptionTicks ?? meta.fillLimitsAssumptionTicks ?? DEFAULTS.fillLimitsAssumptionTicks,
    symbolCode,
    market: config.market,
    onProgress: config.onProgress,
  })
}

/**
 * Each call makes new objects, so that two runs never add to the same counters.
 */
export function createRejectReasonCounters() {
  const zeros = <Reason extends StrategyRejectReason>(reasons: readonly Reason[]) =>
    Object.fromEntries(reasons.map((reason) => [reason, 0])) as Record<Reason, number>
  return { entry: zeros(ENTRY_REJECT_REASONS), close: zeros(CLOSE_REJECT_REASONS) }
}

/**
 * Names outside `OVERRIDING_FIELDS` are ignored, and without a list the result is empty. A listed
 * field that the config leaves undefined stays undefined, so the `??` chains of the callers move
 * on to the next source.
 */
function explicitSettingsOf(
  config: BacktestConfig,
  explicitFields: ExplicitFields,
): Pick<BacktestConfig, (typeof OVERRIDING_FIELDS)[number]> {
  const fields = OVERRIDING_FIELDS.filter((field) => explicitFields?.includes(field))
  return Object.fromEntries(fields.map((field) => [field, config[field]]))
}

/** What each run must know of its instrument, so that a strategy trades alike in a backtest, on a chart and in an alert. */
export function stepsOf({ pointValue, qtyStep, minQty }: Pick<BacktestConfig, 'pointValue' | 'qtyStep' | 'minQty'>) {
  // A trade rule says 0 for a step that does not exist. Here it becomes undefined, so that it does
  // not count as an override.
  const known = (step: number | undefined) => positiveOr(step, 0) || undefined
  return { pointValue: known(pointValue), qtyStep: known(qtyStep), minQty: known(minQty) }
}
