import { A_SHARE_PROFILE } from '#packages/core/markets/tradingProfiles.ts'
import { DAY_MS, HOUR_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import type { TradeDirection } from '#packages/core/scripts/PineStrategyCommand.ts'
import { quantizeQtyToStep, roundToDecimalsOf } from './quantities.ts'

export type MarketSimMode = 'off' | 'ashare'
export type SimRefusal =
  | 'qty_below_lot'
  | 'short_blocked'
  | 'limit_up_block_buy'
  | 'limit_down_block_sell'
  | 't1_not_sellable'

export interface SimFillRequest {
  /** The price after slippage. */
  price: number
  qty: number
  side: TradeDirection
  /** Before the fill; below 0 for a short position. */
  positionSize: number
  tradingDayKey: Day
}

export type SimFillDecision = { ok: true; qty: number } | { ok: false; reason: SimRefusal }

interface TradeFeeRequest {
  price: number
  qty: number
  side: TradeDirection
  /** What the strategy's own commission setting gives. */
  baseCommission: number
}

/** A market's trading rules. The broker asks its model whether each fill is allowed, how large, and at what fee. */
export interface MarketSimModel {
  readonly mode: MarketSimMode
  /** Short names of the rules in force, and sentences that explain them, for the backtest report. */
  readonly labels: readonly string[]
  readonly ruleTips: readonly string[]
  resolveLotSize(lot: number): number
  filterFill(request: SimFillRequest, qtyStep: number): SimFillDecision
  onFill(side: TradeDirection, qty: number, dayKey: Day): void
  noteBarClose(close: number, dayKey: Day): void
  resolveTradeFee(request: TradeFeeRequest): number
}

interface AShareSimOptions {
  defaultLotSize?: number
  /** A fraction; 0 turns the check off. Without it, the limit of the code's board applies. */
  limitPct?: number
  commissionRate?: number
  minCommission?: number
  stampDutyRate?: number
  priceTick?: number
  symbolCode?: string
}

const CHINA_OFFSET_MS = 8 * HOUR_MS
const MIN_COMMISSION_YUAN = 5

/** The broker's days change at midnight in China, in every market. */
export function tradingDayKey(time: number): Day {
  return Math.floor((time + CHINA_OFFSET_MS) / DAY_MS)
}

export function createMarketSimModel(options: AShareSimOptions & { mode?: MarketSimMode }): MarketSimModel {
  return options.mode === 'ashare' ? createAShareSimModel(options) : createResearchSimModel()
}

/** Returns a model that applies no market rule. */
export function createResearchSimModel(): MarketSimModel {
  return {
    mode: 'off',
    labels: ['KS 研究'],
    ruleTips: ['研究模式：按标准撮合规则成交，不套用 T+1、涨跌停、A股整手和A股费率。'],
    resolveLotSize: (lot) => positiveOr(lot, 1),
    filterFill: ({ qty }) => (qty > 0 ? { ok: true, qty } : { ok: false, reason: 'qty_below_lot' }),
    onFill() {},
    noteBarClose() {},
    resolveTradeFee: ({ baseCommission }) => baseCommission,
  }
}

export function createAShareSimModel(options: AShareSimOptions): MarketSimModel {
  return new AShareSimModel(options)
}

/** The mainland stock exchanges: whole lots, no short sales, no sale on the day of purchase, and daily price limits. */
class AShareSimModel implements MarketSimModel {
  readonly mode = 'ashare'
  private readonly lotSize: number
  private readonly limitPct: number
  private readonly commissionRate: number
  private readonly minCommission: number
  private readonly stampDutyRate: number
  private readonly priceTick: number

  private day: Day | undefined
  /** These shares can be sold only from the next trading day on. */
  private boughtToday = 0
  private lastClose: number | undefined
  private prevClose: number | undefined

  constructor(options: AShareSimOptions) {
    const atLeastZero = (value = -1, fallback: number) => (value >= 0 ? value : fallback)
    this.lotSize = positiveOr(options.defaultLotSize, A_SHARE_PROFILE.lotSize)
    this.limitPct = resolveLimitPct(options)
    this.commissionRate = atLeastZero(options.commissionRate, A_SHARE_PROFILE.defaultCommission)
    this.minCommission = atLeastZero(options.minCommission, MIN_COMMISSION_YUAN)
    this.stampDutyRate = atLeastZero(options.stampDutyRate, A_SHARE_PROFILE.stampDutyRate)
    this.priceTick = positiveOr(options.priceTick, 0.01)
  }

  get labels(): string[] {
    return ['A股仿真', 'T+1', `整手${this.lotSize}`, '禁空', 'A股费率']
  }

  get ruleTips(): string[] {
    const rate = (this.commissionRate * 10_000).toFixed(1)
    const stamp = (this.stampDutyRate * 100).toFixed(2)
    return [
      'A股仿真：T+1（当日买入不可卖）、默认整手 100、禁止开空。',
      this.limitPct > 0 ? `涨跌停：${describeLimitPct(this.limitPct)}（按代码推断；相对前收）。` : '涨跌停检查已关闭。',
      `费率：佣金默认${rate}‱（单边最低 ${this.minCommission} 元）+ 卖出印花税 ${stamp}%。`,
      '此模式与研究模式的默认撮合规则不同，报告会标注为A股仿真。',
    ]
  }

  /** A lot of 1 is the broker's default, and means that nobody has named one. */
  resolveLotSize(lot: number): number {
    return Number.isFinite(lot) && lot > 1 ? lot : this.lotSize
  }

  filterFill({ price, qty, side, positionSize, tradingDayKey }: SimFillRequest, qtyStep: number): SimFillDecision {
    this.enterDay(tradingDayKey)
    const lots = quantizeQtyToStep(qty, qtyStep)
    if (lots === 0) return { ok: false, reason: 'qty_below_lot' }
    if (side === 'long')
      return this.isAtLimit(price, 1) ? { ok: false, reason: 'limit_up_block_buy' } : { ok: true, qty: lots }

    if (positionSize <= 0) return { ok: false, reason: 'short_blocked' }
    if (this.isAtLimit(price, -1)) return { ok: false, reason: 'limit_down_block_sell' }
    const sellable = quantizeQtyToStep(Math.min(lots, positionSize - this.boughtToday), qtyStep)
    return sellable > 0 ? { ok: true, qty: sellable } : { ok: false, reason: 't1_not_sellable' }
  }

  onFill(side: TradeDirection, qty: number, dayKey: Day): void {
    this.enterDay(dayKey)
    if (side === 'long') this.boughtToday += qty
  }

  noteBarClose(close: number, dayKey: Day): void {
    this.enterDay(dayKey)
    if (positiveOr(close, 0) > 0) this.lastClose = close
  }

  /** A commission that the strategy sets replaces the usual rate, but not the minimum. */
  resolveTradeFee({ price, qty, side, baseCommission }: TradeFeeRequest): number {
    if (!(qty > 0 && price > 0)) return Math.max(0, baseCommission)
    const value = price * qty
    const commission = Math.max(positiveOr(baseCommission, value * this.commissionRate), this.minCommission)
    return commission + (side === 'short' ? value * this.stampDutyRate : 0)
  }

  private enterDay(day: Day): void {
    if (day === this.day) return
    this.day = day
    this.boughtToday = 0
    this.prevClose = this.lastClose
  }

  /** `sign` is 1 for the upper limit and -1 for the lower. */
  private isAtLimit(price: number, sign: 1 | -1): boolean {
    const { prevClose, limitPct, priceTick } = this
    if (prevClose === undefined || limitPct === 0) return false
    const ticks = Math.floor((prevClose * (1 + sign * limitPct)) / priceTick + 0.5 + 1e-9)
    const tolerance = Math.max(prevClose * 1e-8, 1e-6)
    return sign * (price - roundToDecimalsOf(ticks * priceTick, priceTick)) >= -tolerance
  }
}

function resolveLimitPct({ limitPct, symbolCode }: AShareSimOptions): number {
  return limitPct === undefined ? A_SHARE_PROFILE.inferPriceLimitPct(symbolCode) : Math.max(0, limitPct)
}

function describeLimitPct(fraction: number): string {
  if (fraction >= 0.29) return '北交所约±30%'
  return fraction >= 0.19 ? '创业板/科创板±20%' : '主板±10%'
}
