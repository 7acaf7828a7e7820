/**
 * Holds the fixed list of editor completions, built once when the module loads. Short tables give
 * the label and texts of each item, and two helpers turn their rows into items of this shape: one
 * for functions, with a signature and a snippet, the other for plain words that insert themselves.
 * The marks in the function rows and loop templates pass through one more helper, which numbers
 * them as tab stops. The finished items are then joined in one array, in the order in which the
 * tables are spread.
 */
export interface PineCompletionItem {
  label: string
  kind: 'function' | 'variable' | 'constant' | 'keyword'
  /** A function's signature, or a short description. */
  detail: string
  /** A snippet, in which "${1:close}" is the first tab stop with its default. */
  insertText: string
}

/** Each function with its parameters, and its snippet's arguments. A value in «» becomes the next tab stop. */
const SCRIPT_FUNCTIONS = functions({
  indicator: ['title, overlay, ...', '"«My Script»", overlay=false'],
  strategy: ['title, overlay, ...', '"«My Strategy»", overlay=true'],
  plot: ['series, title, color, ..., force_overlay', '«close», title="«Plot»"'],
  plotshape: [
    'series, style, location, ..., force_overlay',
    '«condition», style=shape.triangleup, location=location.belowbar',
  ],
  plotcandle: ['open, high, low, close, ..., force_overlay', '«open», «high», «low», «close»'],
  plotbar: ['open, high, low, close, ..., force_overlay', '«open», «high», «low», «close»'],
  bgcolor: ['color, ..., force_overlay', '«color.new(color.green, 90)»'],
  hline: ['price, title, color', '«0», title="«Zero»"'],
  'ta.sma': ['source, length', '«close», «14»'],
  'ta.ema': ['source, length', '«close», «14»'],
  'ta.rsi': ['source, length', '«close», «14»'],
  'ta.macd': ['source, fast, slow, signal', '«close», «12», «26», «9»'],
  'ta.bb': ['source, length, mult', '«close», «20», «2»'],
  'ta.atr': ['length', '«14»'],
  'ta.crossover': ['source1, source2', '«fast», «slow»'],
  'ta.crossunder': ['source1, source2', '«fast», «slow»'],
  'ta.highest': ['source, length', '«high», «20»'],
  'ta.lowest': ['source, length', '«low», «20»'],
  'ta.linreg': ['source, length, offset', '«close», «14», «0»'],
  'ta.dema': ['source, length', '«close», «14»'],
  'ta.tema': ['source, length', '«close», «14»'],
  'ta.kama': ['source, length', '«close», «14»'],
  'ta.cmo': ['source, length', '«close», «14»'],
  'ta.cog': ['source, length', '«close», «14»'],
  'ta.fisher': ['source, length', '«hl2», «10»'],
  'ta.vidya': ['source, length, cmoLen', '«close», «14», «9»'],
  'strategy.entry': ['id, direction, qty, ...', '"«Long»", strategy.long'],
  'strategy.close': ['id', '"«Long»"'],
  'strategy.exit': ['id, from_entry, ...', '"«Exit»", "«Long»", profit=«100», loss=«50»'],
  input: ['defval, title, ...', '«14», title="«Length»"'],
  'input.int': ['defval, title, ...', '«14», title="«Length»", minval=1'],
  'input.float': ['defval, title, ...', '«1.0», title="«Multiplier»"'],
  'input.bool': ['defval, title', '«true», title="«Enable»"'],
})

/**
 * The key is both the label and the inserted text, so it must be spelled exactly as a script
 * writes it. The value is only the description shown beside it.
 */
const VARIABLES = plainItems('variable', {
  close: '收盘价',
  open: '开盘价',
  high: '最高价',
  low: '最低价',
  volume: '成交量',
  bar_index: 'K线索引',
  'barstate.isfirst': '是否第一根K线',
  'barstate.islast': '是否最后一根K线',
  'barstate.ishistory': '是否历史K线',
  'barstate.isrealtime': '是否实时K线',
  'barstate.isconfirmed': '是否已确认',
  'barstate.isnew': '是否新K线',
  'syminfo.ticker': '股票代码',
  'syminfo.tickerid': '完整代码',
  'syminfo.currency': '货币',
  'syminfo.type': '品种类型',
  'syminfo.mintick': '最小价格变动',
  'syminfo.pointvalue': '点值',
  'syminfo.session': '交易时段',
  'syminfo.timezone': '时区',
  'timeframe.period': '当前周期',
  'timeframe.multiplier': '周期倍数',
  'timeframe.isdaily': '是否日线',
  'timeframe.isweekly': '是否周线',
  'timeframe.ismonthly': '是否月线',
  'timeframe.isintraday': '是否日内',
  'strategy.position_size': '当前持仓大小',
  'strategy.position_avg_price': '持仓平均价',
  'strategy.equity': '当前权益',
  'strategy.netprofit': '净利润',
  'strategy.openprofit': '浮动盈亏',
  'strategy.closedtrades': '已平仓交易数',
})

/**
 * An empty pair of marks still makes a tab stop, one without a default. The snippet of
 * `ticker.new` thus stops first between the quotes of the prefix and then at the ticker.
 */
const RARER_FUNCTIONS = functions({
  'runtime.error': ['message', '"«message»"'],
  'runtime.log': ['message', '"«message»"'],
  'ticker.new': ['prefix, ticker', '"«»", "«600519»"'],
  'matrix.new': ['rows, columns, initial_value', '«3», «3», «0»'],
  'matrix.get': ['m, row, column', '«m», «0», «0»'],
  'matrix.set': ['m, row, column, value', '«m», «0», «0», «value»'],
})

/** The same items for every text and cursor position. Choosing among them is the caller's work. */
export const PINE_COMPLETIONS: readonly PineCompletionItem[] = [
  ...SCRIPT_FUNCTIONS,
  ...VARIABLES,
  ...RARER_FUNCTIONS,
  ...plainItems('constant', { 'color.red': '红色', 'color.green': '绿色', 'color.blue': '蓝色' }),
  { label: 'for', kind: 'keyword', detail: 'for 循环', insertText: snippet('for «i» = «0» to «10»\n    «»') },
  { label: 'for...in', kind: 'keyword', detail: 'for...in 遍历', insertText: snippet('for «elem» in «arr»\n    «»') },
  ...plainItems('keyword', { break: '跳出循环', continue: '跳过当前迭代' }),
]

/**
 * The row `ta.sma` gets the detail `ta.sma(source, length)` and the text `ta.sma(${1:close},
 * ${2:14})`. The two parts of a row are independent: the first is only shown, so it may have dots
 * for further parameters, while the second is inserted and must be valid code.
 */
function functions(rows: Record<string, [parameters: string, args: string]>): PineCompletionItem[] {
  return Object.entries(rows).map(([label, [parameters, args]]) => ({
    label,
    kind: 'function',
    detail: `${label}(${parameters})`,
    insertText: snippet(`${label}(${args})`),
  }))
}

/**
 * The text is inserted without passing through `snippet`, so marks in a key would reach the editor
 * as they are.
 */
function plainItems(kind: PineCompletionItem['kind'], details: Record<string, string>): PineCompletionItem[] {
  return Object.entries(details).map(([label, detail]) => ({ label, kind, detail, insertText: label }))
}

/**
 * Replaces the marked values from left to right, and leaves text without marks unchanged.
 */
function snippet(text: string): string {
  // The count starts again for each text, so the first stop of an item is number 1.
  let stop = 0
  // The lazy `.*?` ends a value at the nearest closing mark; a greedy one would swallow everything
  // between the first and last marks of `«close», «14»`. The dot doesn't match a line break, so a
  // value must stand on one line. The escaped `\${` writes the two characters themselves, and the
  // braces after it insert the number and the value.
  return text.replace(/«(.*?)»/g, (_, value: string) => `\${${++stop}:${value}}`)
}
