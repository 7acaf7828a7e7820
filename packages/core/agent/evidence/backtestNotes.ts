// What the service notes about a backtest. It writes these sentences in Chinese whatever the language of the answer,
// because the page recognises them and says the same in the user's own.

interface BacktestNote {
  /** With one placeholder at most. */
  sentence: string
  /** The text that the page shows instead. Its placeholder has the same name. */
  key: string
  role: 'position' | 'warning'
}

const NOTES = {
  lookahead: {
    sentence: '脚本可能读取了未来价格（request.security 开启了 lookahead），实盘无法获得这样的结果。',
    key: 'scriptingUi.backtest.lookahead',
    role: 'warning',
  },
  capitalLost: {
    sentence: '账户在 {date} 已亏光本金，实盘无法继续交易。',
    key: 'scriptingUi.backtest.capitalLost',
    role: 'warning',
  },
  capitalNeeded: {
    sentence: '条件曾经满足，但资金不足一手，一手约需资金 {value}。',
    key: 'chartAgent.backtest.capitalNeeded',
    role: 'warning',
  },
  engineWarning: {
    sentence: '脚本有一部分未按原意执行：{message}',
    key: 'scriptingUi.backtest.engineWarning',
    role: 'warning',
  },
  defaultSize: {
    sentence: '仓位：脚本未声明下单量，按权益 {pct}% 下单',
    key: 'chartAgent.backtest.position.default',
    role: 'position',
  },
  equityPercent: {
    sentence: '仓位：按权益 {pct}% 下单',
    key: 'chartAgent.backtest.position.equity',
    role: 'position',
  },
  declaredEquityPercent: {
    sentence: '仓位：按脚本声明的权益 {pct}% 下单',
    key: 'chartAgent.backtest.position.declaredEquity',
    role: 'position',
  },
  declaredFixed: {
    sentence: '仓位：按脚本声明每笔固定 {qty} 股/张',
    key: 'chartAgent.backtest.position.declaredFixed',
    role: 'position',
  },
  declaredCash: {
    sentence: '仓位：按脚本声明每笔固定金额 {amount}',
    key: 'chartAgent.backtest.position.declaredCash',
    role: 'position',
  },
  commissionPerOrder: {
    sentence: '佣金按脚本声明的每笔订单固定金额计（{value}），不是百分比。',
    key: 'chartAgent.backtest.commission.perOrder',
    role: 'warning',
  },
  commissionPerContract: {
    sentence: '佣金按脚本声明的每股/每合约固定金额计（{value}），不是百分比。',
    key: 'chartAgent.backtest.commission.perContract',
    role: 'warning',
  },
} as const satisfies Record<string, BacktestNote>

/** Stands among the warnings of every backtest. The card always shows its own line about the same rules. */
export const BACKTEST_RULES_SENTENCE = '按脚本引擎的撮合规则成交；未模拟 T+1、涨跌停、最小交易单位和 A 股费用。'

const PLACEHOLDER = /\{(\w+)\}/
const VALUE_PATTERNS: Record<string, string> = { value: '[^）。]+', date: String.raw`[\d-]+`, message: '.+' }
const NUMBER_PATTERN = String.raw`[\d.]+`

export interface BacktestNotePattern extends Pick<BacktestNote, 'key' | 'role'> {
  /** Matches the whole sentence. Its one group is the value, if the sentence has one. */
  pattern: RegExp
  placeholder?: string
}

/** In the order in which they are tried. */
export const BACKTEST_NOTE_PATTERNS: readonly BacktestNotePattern[] = Object.values(NOTES).map(
  ({ sentence, key, role }) => {
    const [before, placeholder, after] = sentence.split(PLACEHOLDER)
    if (placeholder === undefined) return { pattern: new RegExp(`^${before}$`), key, role }
    const value = VALUE_PATTERNS[placeholder] ?? NUMBER_PATTERN
    return { pattern: new RegExp(`^${before}(${value})${after}$`), placeholder, key, role }
  },
)

export function writeBacktestNote(name: keyof typeof NOTES, value = ''): string {
  return NOTES[name].sentence.replace(PLACEHOLDER, () => value)
}
