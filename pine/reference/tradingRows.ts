// Strategies, other bars and ChanLun. `functionTable.ts` explains the rows.
const TRADE_FACTS = [
  ['entry_price', 'float', '入场价', 'entry price'],
  ['entry_time', 'int', '入场时间', 'entry time'],
  ['entry_bar_index', 'int', '入场 K 线索引', 'entry bar'],
  ['size', 'float', '数量', 'quantity'],
  ['profit', 'float', '盈亏', 'P&L'],
  ['commission', 'float', '手续费', 'fees'],
  ['max_drawdown', 'float', '最大浮亏', 'largest open loss'],
  ['max_runup', 'float', '最大浮盈', 'largest open gain'],
]
/**
 * These stand apart from `TRADE_FACTS` because only a closed trade has an exit. The columns are
 * the same: name, result type, Chinese words, English words.
 */
const EXIT_FACTS = [
  ['exit_price', 'float', '出场价', 'exit price'],
  ['exit_time', 'int', '出场时间', 'exit time'],
  ['exit_bar_index', 'int', '出场 K 线索引', 'exit bar'],
]

/**
 * Gives eleven rows, eight shared and three for the exit. `exit_price` becomes
 * `strategy.closedtrades.exit_price(trade_num) float`, with "The exit price of a closed trade." as
 * its English text. The namespace ends at the first dot, so these rows belong to `strategy` and
 * their short names keep the middle part, as in `closedtrades.exit_price`. That keeps them apart
 * from the same facts of open trades.
 */
const CLOSED_TRADES = [...TRADE_FACTS, ...EXIT_FACTS].map(
  ([name, type, zh, en]) =>
    `strategy.closedtrades.${name}(trade_num) ${type} | 已平仓交易的${zh}。 | The ${en} of a closed trade.`,
)
/**
 * `entry_id` is put in front here and not in `TRADE_FACTS`, so it is described for open trades
 * only.
 */
const OPEN_TRADES = [['entry_id', 'string', '入场委托 id', 'entry id'], ...TRADE_FACTS].map(
  ([name, type, zh, en]) =>
    `strategy.opentrades.${name}(trade_num) ${type} | 未平仓交易的${zh}。 | The ${en} of an open trade.`,
)
/**
 * These names still get rows so that a lookup finds them and can tell the user that they give na.
 * The lone `…` is a parameter name that `PARAMETER` accepts explicitly, and it counts as optional,
 * so the signature reads `request.seed(…?) → na`.
 */
const UNSUPPORTED_REQUESTS = ['currency_rate', 'dividends', 'earnings', 'economic', 'quandl', 'seed', 'splits'].map(
  (name) => `request.${name}(…) na | 不受支持，始终返回 na。 | Not supported. It always gives na.`,
)
/**
 * Kept apart from the next group because the outcome differs: a request with one of these codes
 * still gets bars, only ordinary ones.
 */
const PLAIN_TICKERS = ['standard', 'modify'].map(
  (name) =>
    `ticker.${name}(symbol, …) string | 原样返回代码：请求得到的仍是普通 K 线。 | Returns the code as it is, so a request still gets ordinary bars.`,
)
const UNSUPPORTED_TICKERS = ['renko', 'kagi', 'linebreak', 'pointfigure'].map(
  (name) =>
    `ticker.${name}(symbol, …) string | 不受支持：用它发起的请求得不到 K 线。 | Not supported: a request with it finds no bars.`,
)
/**
 * `flatMap` puts the two rows of a kind side by side, so the order is `bp1Buy`, `bp1Sell`,
 * `bp2Buy` and so on, six rows in all. The empty parentheses matter: they make a function without
 * parameters, while a name without them would be read as a variable.
 */
const CHANLUN_POINTS = [
  ['1', '第一类', 'first'],
  ['2', '第二类', 'second'],
  ['3', '第三类', 'third'],
].flatMap(([kind, zh, en]) => [
  `chanlun.bp${kind}Buy() series bool | 是否出现${zh}买点。 | Whether a buy point of the ${en} kind appears.`,
  `chanlun.bp${kind}Sell() series bool | 是否出现${zh}卖点。 | Whether a sell point of the ${en} kind appears.`,
])

/**
 * A `*` makes the parameters after it name-only, and so optional. In `strategy.order` it stands at
 * index 3; once it is taken out, `limit` moves to index 3 and `stop` to 4, and both are shown as
 * `limit=` and `stop=`. In `strategy.close_all` it stands first, so nothing can be given by
 * position. The row `strategy(…)` has no dot and is listed with the bare names, not in the
 * `strategy` module. The generated rows must be joined with line breaks, since an array put
 * straight into the template would run together with commas into one row.
 */
export const TRADING_ROWS = `
strategy(title, shorttitle?, *, overlay=false, initial_capital, default_qty_type, default_qty_value, commission_type, commission_value, slippage, pyramiding, process_orders_on_close, calc_on_every_tick) void | 声明策略。回测设置中明确给出的值优先。 | Declares a strategy. What you have set in the backtest settings wins over it.
strategy.entry(id:string, direction, qty?, *, limit, stop, oca_name, oca_type) void | 开仓或反手。市价单默认在下一根 K 线开盘时成交。 | Opens or reverses a position. By default a market order fills at the next bar's open.
strategy.order(id:string, direction, qty?, *, limit, stop) void | 下一笔普通委托。 | Places a plain order.
strategy.exit(id:string, from_entry?, *, qty, qty_percent, profit, loss, limit, stop, profit_pct, loss_pct, trail_price, trail_points, trail_offset) void | 设置止盈、止损或跟踪止损。各价位必须用参数名给出。 | Sets a take profit, a stop loss or a trailing stop. The levels must be given by name.
strategy.exit_pct(from_entry, *, qty, qty_percent, profit_pct, loss_pct) void | 按入场价的百分比设置止盈止损。 | Sets a take profit and a stop loss in percent of the entry price.
strategy.close(id:string, *, immediately) void | 平掉该入场的全部仓位，不支持部分平仓。 | Closes all of an entry's position. It can't close a part.
strategy.close_all(*, immediately) void | 平掉全部仓位。 | Closes the whole position.
strategy.cancel(id:string) void | 撤销未成交的委托。 | Cancels an order that has not filled.
strategy.cancel_all() void | 撤销全部未成交的委托。 | Cancels all orders that have not filled.
strategy.risk.allow_entry_in(value:string) void | 只允许一个方向开仓。 | Allows entries in one direction only.
strategy.risk.max_drawdown(value:float, type?) void | 回撤达到该值后停止交易。 | Stops trading at this drawdown.
strategy.risk.max_intraday_loss(value:float, type?) void | 当日亏损达到该值后停止当日交易。 | Stops the day's trading at this loss.
strategy.risk.max_position_size(value:float) void | 限制仓位大小。 | Limits the size of the position.
strategy.position_size float | 当前仓位，做空时为负。 | The position, which is negative when short.
strategy.position_avg_price float | 持仓均价。 | The position's average price.
strategy.initial_capital float | 初始资金。 | The initial capital.
strategy.equity float | 当前权益。 | The present equity.
strategy.netprofit float | 已平仓交易的净盈亏。 | The net P&L of the closed trades.
strategy.openprofit float | 浮动盈亏。 | The P&L of the open position.
strategy.grossprofit float | 盈利交易的总盈利。 | The gains of all winning trades.
strategy.grossloss float | 亏损交易的总亏损。 | The losses of all losing trades.
strategy.max_drawdown float | 最大回撤。 | The max drawdown.
strategy.wintrades int | 盈利交易的笔数。 | The number of winning trades.
strategy.losstrades int | 亏损交易的笔数。 | The number of losing trades.
strategy.closedtrades int | 已平仓交易的笔数。 | The number of closed trades.
strategy.opentrades int | 未平仓交易的笔数。 | The number of open trades.
${[...CLOSED_TRADES, ...OPEN_TRADES].join('\n')}
request.security(symbol, timeframe, expression, gaps?, lookahead?) any | 在其他周期或标的上计算表达式。更高周期由已加载的 K 线合成；表达式只支持部分函数。 | Computes an expression on another timeframe or instrument. A higher timeframe is built from the loaded bars, and only some functions may stand in the expression.
request.security_lower_tf(symbol, timeframe, expression) array | 当前 K 线内各根更低周期 K 线的值。没有这些 K 线时为空数组。 | The values of the lower bars inside this one. The array is empty when those bars are not loaded.
request.financial(symbol, field_id:string, period:string?) float | 截至当前 K 线已公布的财务数据。 | A financial figure as it was known at the bar.
${UNSUPPORTED_REQUESTS.join('\n')}
ticker.new(prefix, ticker) string | 由交易所和代码组成完整代码。 | A full code from an exchange and a code.
ticker.heikinashi(symbol) string | 用于请求平均 K 线的代码。 | The code with which to request Heikin-Ashi bars.
${[...PLAIN_TICKERS, ...UNSUPPORTED_TICKERS].join('\n')}
${CHANLUN_POINTS.join('\n')}
chanlun.bpAnyBuy() series bool | 是否出现任一类买点。 | Whether a buy point of any kind appears.
chanlun.bpAnySell() series bool | 是否出现任一类卖点。 | Whether a sell point of any kind appears.
chanlun.signalStrength() series float | 信号强度。 | The strength of the signal.
chanlun.divergenceTop() series bool | 是否出现顶背驰。 | Whether a bearish divergence appears.
chanlun.divergenceBottom() series bool | 是否出现底背驰。 | Whether a bullish divergence appears.
chanlun.biDirection() series int | 当前笔的方向。 | The direction of the present stroke.
chanlun.zsUpper() series float | 最近中枢的上沿。 | The top of the latest pivot zone.
chanlun.zsLower() series float | 最近中枢的下沿。 | The bottom of the latest pivot zone.
chanlun.zsBreakUp() series bool | 是否向上突破中枢。 | Whether the price breaks out above the pivot zone.
chanlun.zsBreakDown() series bool | 是否向下跌破中枢。 | Whether the price breaks down below the pivot zone.
`
