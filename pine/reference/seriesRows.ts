// Technical analysis, arithmetic and time. `functionTable.ts` explains the rows.
export const SERIES_ROWS = `
ta.sma(source, length) series float | 简单移动平均。 | The simple moving average.
ta.ema(source, length) series float | 指数移动平均。 | The exponential moving average.
ta.rma(source, length) series float | Wilder 平滑平均，RSI 和 ATR 使用它。 | Wilder's moving average, which RSI and ATR use.
ta.wma(source, length) series float | 线性加权移动平均。 | The linearly weighted moving average.
ta.vwma(source, length) series float | 成交量加权移动平均。 | The moving average weighted by volume.
ta.hma(source, length) series float | Hull 移动平均。 | The Hull moving average.
ta.dema(source, length) series float | 双重指数移动平均。 | The double exponential moving average.
ta.tema(source, length) series float | 三重指数移动平均。 | The triple exponential moving average.
ta.kama(source, length) series float | Kaufman 自适应移动平均。 | Kaufman's adaptive moving average.
ta.vidya(source, length, cmoLen?) series float | 随动量调整速度的动态平均。 | An average whose speed follows the momentum.
ta.alma(source, length, offset:float?, sigma?) series float | Arnaud Legoux 移动平均。 | The Arnaud Legoux moving average.
ta.swma(source) series float | 四根 K 线的对称加权平均。 | The symmetrically weighted average of four bars.
ta.linreg(source, length, offset=0) series float | 线性回归线的值。 | The value of the linear regression line.
ta.vwap(source?) series float | 成交量加权平均价。 | The volume-weighted average price.
ta.rsi(source, length) series float | 相对强弱指数，0 到 100。 | The relative strength index, from 0 to 100.
ta.macd(source, fast, slow, signal) [macd, signal, histogram] | MACD 线、信号线和柱状值。 | The MACD line, its signal line and the histogram.
ta.stoch(source, high, low, length) series float | 未经平滑的随机指标，0 到 100。 | The raw stochastic, from 0 to 100.
ta.stochrsi(source, rsiLength?, stochLength?, smoothK?, smoothD?) [k, d] | RSI 的随机指标。 | The stochastic of the RSI.
ta.kdj(close, high, low, length?, smoothK?, smoothD?) [k, d, j] | KDJ，采用递归平滑，与内置 KDJ 一致。 | KDJ with recursive smoothing, as the built-in KDJ has it.
ta.cci(source, length) series float | 顺势指标。 | The commodity channel index.
ta.cmo(source, length) series float | 钱德动量摆动指标。 | The Chande momentum oscillator.
ta.cog(source, length) series float | 重心指标。 | The center of gravity.
ta.fisher(source, length) series float | Fisher 变换。 | The Fisher transform.
ta.mfi(source, length) series float | 资金流量指标。 | The money flow index.
ta.tsi(source, short, long) series float | 真实强度指数。 | The true strength index.
ta.wpr(length) series float | 威廉指标，-100 到 0。 | Williams %R, from -100 to 0.
ta.willr(length) series float | 同 ta.wpr。 | The same as ta.wpr.
ta.williamsR(length) series float | 同 ta.wpr。 | The same as ta.wpr.
ta.mom(source, length) series float | 与 length 根 K 线之前的差。 | The difference from the value "length" bars ago.
ta.roc(source, length) series float | 变动率（百分比）。之前的值为 0 时返回 0。 | The rate of change in percent. It is 0 where the earlier value is 0.
ta.change(source, length=1) series float | 与之前的值的差。 | The difference from an earlier value.
ta.atr(length) series float | 平均真实波幅。 | The average true range.
ta.tr(handle_na?) series float | 真实波幅。也可以不带括号使用。 | The true range. It may also be read without parentheses.
ta.bb(source, length, mult) [middle, upper, lower] | 布林带。 | The Bollinger bands.
ta.boll(source, length, mult) [middle, upper, lower] | 同 ta.bb。 | The same as ta.bb.
ta.bbw(source, length, mult) series float | 布林带宽度。 | The width of the Bollinger bands.
ta.kc(source, length, mult, useTrueRange=true) [middle, upper, lower] | 肯特纳通道。 | The Keltner channels.
ta.donchian(length) [middle, upper, lower] | 唐奇安通道。 | The Donchian channels.
ta.dmi(diLength, adxSmoothing) [plus, minus, adx] | 动向指标。 | The directional movement index.
ta.adx(diLength, adxSmoothing?) series float | 平均趋向指数。 | The average directional index.
ta.sar(start, increment, maximum) series float | 抛物线转向。 | The parabolic SAR.
ta.psar(start, increment, maximum) series float | 同 ta.sar。 | The same as ta.sar.
ta.supertrend(factor, atrPeriod) [line, direction] | 超级趋势。上升趋势的方向为 -1，下降趋势为 1。 | SuperTrend. The direction is -1 in an uptrend and 1 in a downtrend.
ta.obv series float | 能量潮。 | On-balance volume.
ta.accdist series float | 累积/派发线。 | The accumulation/distribution line.
ta.wvad series float | 威廉变异离散量。 | Williams' variable accumulation/distribution.
ta.cum(source) series float | 从第一根已加载 K 线起的累计和。 | The sum since the first loaded bar.
ta.highest(source, length) series float | 区间最高值。只给 length 时使用 high。 | The highest value of the last bars. With the length alone it reads "high".
ta.lowest(source, length) series float | 区间最低值。只给 length 时使用 low。 | The lowest value of the last bars. With the length alone it reads "low".
ta.highestbars(source, length) series int | 到区间最高值的偏移。 | The offset to the highest value.
ta.lowestbars(source, length) series int | 到区间最低值的偏移。 | The offset to the lowest value.
ta.range(source, length) series float | 区间最高值与最低值之差。 | The highest value less the lowest.
ta.pivothigh(source, leftbars, rightbars) series float | 波段高点，在其后第 rightbars 根 K 线上才返回，否则为 na。 | A pivot high. It is returned "rightbars" bars after its bar, and is na otherwise.
ta.pivotlow(source, leftbars, rightbars) series float | 波段低点，在其后第 rightbars 根 K 线上才返回，否则为 na。 | A pivot low. It is returned "rightbars" bars after its bar, and is na otherwise.
ta.crossover(source1, source2) series bool | 第一个序列上穿第二个。 | Whether the first series has just crossed above the second.
ta.crossunder(source1, source2) series bool | 第一个序列下穿第二个。 | Whether the first series has just crossed below the second.
ta.cross(source1, source2) series bool | 两个序列交叉。 | Whether the two series have just crossed.
ta.rising(source, length) series bool | 是否已连续上升 length 次。 | Whether the series has risen length times in a row.
ta.falling(source, length) series bool | 是否已连续下降 length 次。 | Whether the series has fallen length times in a row.
ta.barssince(condition) series int | 距条件上次成立的 K 线根数。 | The bars since the condition last held.
ta.valuewhen(condition, source, occurrence=0) series float | 条件成立时的值，0 为最近一次。 | The value at a bar where the condition held. 0 is the latest.
ta.stdev(source, length, biased=true) series float | 标准差。 | The standard deviation.
ta.variance(source, length, biased=true) series float | 方差。 | The variance.
ta.dev(source, length) series float | 平均绝对偏差。 | The mean absolute deviation.
ta.median(source, length) series float | 中位数。 | The median.
ta.mode(source, length) series float | 众数。 | The most frequent value.
ta.correlation(source1, source2, length) series float | 相关系数。 | The correlation coefficient.
ta.covariance(source1, source2, length, biased=true) series float | 协方差。 | The covariance.
ta.percentrank(source, length) series float | 当前值的百分位排名。 | The percent rank of the current value.
ta.percentile_nearest_rank(source, length, percentage) series float | 百分位数（最近秩）。 | A percentile, by the nearest rank.
ta.percentile_linear_interpolation(source, length, percentage) series float | 百分位数（线性插值）。 | A percentile, by linear interpolation.
math.abs(number) float | 绝对值。 | The absolute value.
math.sign(number) float | 符号：-1、0 或 1。 | The sign: -1, 0 or 1.
math.max(a, b, …) float | 最大值。 | The largest argument.
math.min(a, b, …) float | 最小值。 | The smallest argument.
math.avg(a, b, …) float | 各参数的平均值。 | The mean of the arguments.
math.sum(source, length) series float | 最近 length 根 K 线之和。 | The sum over the last bars.
math.round(number, precision=0) float | 四舍五入。 | Rounds to a number of decimals.
math.round_to_mintick(number, tick?) float | 取整到最小变动价位。 | Rounds to the tick size.
math.floor(number) int | 向下取整。 | Rounds down.
math.ceil(number) int | 向上取整。 | Rounds up.
math.pow(base, exponent) float | 幂。 | A power.
math.sqrt(number) float | 平方根。 | The square root.
math.exp(number) float | e 的幂。 | A power of e.
math.log(number) float | 自然对数。 | The natural logarithm.
math.log10(number) float | 常用对数。 | The logarithm to base 10.
math.sin(number) float | 正弦（弧度）。 | The sine of an angle in radians.
math.cos(number) float | 余弦（弧度）。 | The cosine of an angle in radians.
math.tan(number) float | 正切（弧度）。 | The tangent of an angle in radians.
math.asin(number) float | 反正弦。 | The arcsine.
math.acos(number) float | 反余弦。 | The arccosine.
math.atan(number) float | 反正切。 | The arctangent.
math.todegrees(number) float | 弧度转角度。 | Turns radians into degrees.
math.toradians(number) float | 角度转弧度。 | Turns degrees into radians.
math.random(min=0, max=1, seed?) float | 随机数。 | A random number.
na(x:any) bool | 值是否为空。 | Whether the value is missing.
nz(source, replacement:float=0) float | 用替代值代替空值。 | The value, or the replacement where it is missing.
fixnan(source) float | 用最近的非空值代替空值。 | The value, or the last one that was not missing.
int(x:any) int | 转为整数。 | Turns the value into a whole number.
float(x:any) float | 转为小数。 | Turns the value into a decimal number.
bool(x:any) bool | 转为布尔值。 | Turns the value into true or false.
string(x:any) string | 转为文本。 | Turns the value into a text.
time(timeframe?, session?, timezone?) int | 当前 K 线在该周期中的开始时间；在时段之外为 na。 | The start of the period that holds the bar. It is na outside the session.
time_close(timeframe?, session?, timezone?) int | 当前 K 线在该周期中的收盘时间；在时段之外为 na。 | The close of the period that holds the bar. It is na outside the session.
timenow int | 当前时间。 | The present time.
timestamp(year, month, day, hour=0, minute=0, second=0) int | 日期对应的毫秒时间戳。也可以先给时区，或只给一段日期文本。 | The time of a date in milliseconds. A time zone may come first, or a date text alone.
year(time?, timezone?) int | 年份。 | The year.
month(time?, timezone?) int | 月份，1 到 12。 | The month, from 1 to 12.
weekofyear(time?, timezone?) int | 一年中的第几周。 | The week of the year.
dayofmonth(time?, timezone?) int | 一月中的第几天。 | The day of the month.
dayofweek(time?, timezone?) int | 星期，周日为 1。 | The day of the week. Sunday is 1.
hour(time?, timezone?) int | 小时。 | The hour.
minute(time?, timezone?) int | 分钟。 | The minute.
second(time?, timezone?) int | 秒。 | The second.
timeframe.change(timeframe) series bool | 当前 K 线是否开始了该周期的新一段。 | Whether the bar begins a new period of the timeframe.
session.regular string | 常规交易时段。 | The regular session.
session.extended string | 延长交易时段。 | The extended session.
`
