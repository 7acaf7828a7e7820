/*
 * Holds complete Pine indicator scripts, each a function that takes `say` and returns the source
 * text. No skeleton wraps them, so each text carries its own version line, `indicator` call,
 * inputs and plots. The `${…}` parts are filled in once, when the function runs, and supply labels
 * and colours; everything else is Pine, which runs again on each bar. A Pine variable is therefore
 * never visible to TypeScript, nor the other way round.
 */
import {
  AVWAP_ANCHOR_INPUT_TITLE,
  colorNote,
  TEMPLATE_DOWN_COLOR as DOWN,
  TEMPLATE_UP_COLOR as UP,
  tints,
  type TemplateCode,
} from './templateCode.ts'

/**
 * Divides the running sum of price times volume by the running sum of volume. Bars of 10 with
 * volume 100 and 12 with volume 300 give 4600 / 400 = 11.5. A starting bar replaces the sums
 * instead of adding to them, so nothing earlier leaks in. An anchor of 0 means none; otherwise the
 * start is the first bar at or after it, or the first bar of the chart if the anchor is older.
 * Before the anchor the sums are na and nothing is drawn. The bands are hidden by plotting na,
 * since Pine doesn't allow `plot` inside an `if`.
 */
export const anchoredVwap: TemplateCode = (say) => `//@version=5
indicator("${say('Anchored VWAP 点锚版', 'Anchored VWAP (Click Anchor)')}", overlay=true)

// ${say('在图表上右键一根 K 线即可重设锚点', 'Right-click a bar on the chart to move the anchor')}
anchorTime = input.int(0, "${say(AVWAP_ANCHOR_INPUT_TITLE.zh, AVWAP_ANCHOR_INPUT_TITLE.en)}")
showBands = input.bool(true, "${say('显示 ATR 通道', 'Show ATR bands')}")
atrLength = input.int(14, "${say('ATR周期', 'ATR length')}", minval=1)
bandMultiplier = input.float(1.0, "${say('ATR通道倍数', 'ATR band multiplier')}", minval=0.1, step=0.1)
showAnchor = input.bool(true, "${say('显示锚点标记', 'Show anchor marker')}")

// ${say('未设锚点时，分钟图每个交易日重新开始，日线及以上从第一根 K 线开始', 'Without an anchor, intraday charts restart each trading day and the others start at the first bar')}
hasAnchor = anchorTime > 0
dayChanged = ta.change(time("D")) != 0
isDailyOrLonger = timeframe.isdaily or timeframe.isweekly or timeframe.ismonthly
defaultStart = bar_index == 0 or (not isDailyOrLonger and dayChanged)
manualStart = time >= anchorTime and (bar_index == 0 or time[1] < anchorTime)
starts = hasAnchor ? manualStart : defaultStart
isActive = not hasAnchor or time >= anchorTime

var float priceVolumeSum = na
var float volumeSum = na
if starts
    priceVolumeSum := hlc3 * volume
    volumeSum := volume
else if isActive
    priceVolumeSum := nz(priceVolumeSum) + hlc3 * volume
    volumeSum := nz(volumeSum) + volume
else
    priceVolumeSum := na
    volumeSum := na

avwap = isActive and volumeSum > 0 ? priceVolumeSum / volumeSum : na
bandOffset = bandMultiplier * ta.atr(atrLength)

plot(avwap, "Click Anchored VWAP", color=color.orange, linewidth=2)
upperPlot = plot(showBands ? avwap + bandOffset : na, "Upper ATR", color=color.new(color.red, 45), linewidth=1)
lowerPlot = plot(showBands ? avwap - bandOffset : na, "Lower ATR", color=color.new(color.green, 45), linewidth=1)
fill(upperPlot, lowerPlot, color=color.new(color.orange, 92), title="${say('AVWAP通道', 'AVWAP band')}")
${colorNote(say)}
bgcolor(na(avwap) ? na : close >= avwap ? ${tints(96).up} : ${tints(97).down}, title="${say('价格相对AVWAP', 'Price vs AVWAP')}")
plotshape(showAnchor and starts ? avwap : na, title="${say('锚点', 'Anchor')}", style=shape.circle, location=location.absolute, color=color.yellow, size=size.small, text="${say('锚点', 'Anchor')}")
`

/**
 * A cross is marked only if `k` is still in the outer zone on the bar where it crosses. With the
 * oversold level at 20, a cross that leaves `k` at 18 is marked, but one that carries it from 15
 * to 25 is not. The two outer `hline` results are kept in variables because `fill` needs them.
 */
export const stochastic: TemplateCode = (say) => {
  // Serves as both the title and the text of its shape, so the two can't drift apart.
  const golden = say('低位金叉', 'Low-zone golden cross')
  const death = say('高位死叉', 'High-zone death cross')
  return `//@version=5
indicator("${say('Stochastic 随机振荡器', 'Stochastic Oscillator')}", overlay=false)

kLength = input.int(14, "${say('%K 周期', '%K length')}", minval=1)
kSmoothing = input.int(3, "${say('%K 平滑', '%K smoothing')}", minval=1)
dSmoothing = input.int(3, "${say('%D 平滑', '%D smoothing')}", minval=1)
overbought = input.int(80, "${say('超买线', 'Overbought level')}")
oversold = input.int(20, "${say('超卖线', 'Oversold level')}")

k = ta.sma(ta.stoch(close, high, low, kLength), kSmoothing)
d = ta.sma(k, dSmoothing)

plot(k, "%K", color=color.blue, linewidth=2)
plot(d, "%D", color=color.orange, linewidth=2)
upperLine = hline(overbought, "${say('超买', 'Overbought')}", color=color.red, linestyle=hline.style_dashed)
lowerLine = hline(oversold, "${say('超卖', 'Oversold')}", color=color.green, linestyle=hline.style_dashed)
hline(50, "${say('中轴', 'Midline')}", color=color.gray, linestyle=hline.style_dotted)
fill(upperLine, lowerLine, color=color.new(color.purple, 92))

goldenCross = ta.crossover(k, d) and k < oversold
deathCross = ta.crossunder(k, d) and k > overbought
${colorNote(say)}
plotshape(goldenCross, title="${golden}", style=shape.triangleup, location=location.bottom, color=${UP}, size=size.tiny, text="${golden}")
plotshape(deathCross, title="${death}", style=shape.triangledown, location=location.top, color=${DOWN}, size=size.tiny, text="${death}")
`
}

/**
 * `[1]` and `lookahead_on` belong together. With lookahead but no `[1]`, past bars would show the
 * final values of a period still in progress; with `[1]` but no lookahead, they would get the
 * levels a period late. Charts below daily use the previous day, the others their own previous
 * bar. A high of 110, low of 100 and close of 105 give PP 105, R1 110, S1 100, R2 115, S2 95, R3
 * 120 and S3 90.
 */
export const pivotPoints: TemplateCode = (say) => `//@version=5
indicator("${say('经典 Pivot 支撑阻力', 'Classic Pivot Support / Resistance')}", overlay=true)

// ${say('取上一根已完成 K 线的数据，因此不会用到未来的价格', 'The values are those of the last completed bar, so no later price is used')}
pivotTimeframe = timeframe.isdaily or timeframe.isweekly or timeframe.ismonthly ? timeframe.period : "D"
previousHigh = request.security(syminfo.tickerid, pivotTimeframe, high[1], lookahead=barmerge.lookahead_on)
previousLow = request.security(syminfo.tickerid, pivotTimeframe, low[1], lookahead=barmerge.lookahead_on)
previousClose = request.security(syminfo.tickerid, pivotTimeframe, close[1], lookahead=barmerge.lookahead_on)

pp = (previousHigh + previousLow + previousClose) / 3
r1 = 2 * pp - previousLow
s1 = 2 * pp - previousHigh
r2 = pp + (previousHigh - previousLow)
s2 = pp - (previousHigh - previousLow)
r3 = previousHigh + 2 * (pp - previousLow)
s3 = previousLow - 2 * (previousHigh - pp)

plot(pp, "PP", color=color.blue, linewidth=2, style=plot.style_stepline)
plot(r1, "R1", color=color.red, linewidth=1, style=plot.style_stepline)
plot(r2, "R2", color=color.red, linewidth=1, style=plot.style_stepline)
plot(r3, "R3", color=color.maroon, linewidth=1, style=plot.style_stepline)
plot(s1, "S1", color=color.green, linewidth=1, style=plot.style_stepline)
plot(s2, "S2", color=color.green, linewidth=1, style=plot.style_stepline)
plot(s3, "S3", color=color.teal, linewidth=1, style=plot.style_stepline)
`

/**
 * While the direction is 1 the stop can only rise, and while it is -1 it can only fall, because
 * each bar takes the `max` or `min` with the previous stop. A flip needs a close strictly beyond
 * that previous stop. Say it is 100, the distance 6, the lowest low 98 and the close 99: the
 * direction turns to -1 and the stop becomes max(104, 105) = 105. The signals compare the
 * direction with that of the bar before, so they last one bar.
 */
export const trailingStop: TemplateCode = (say) => {
  // The same text is the default of `mode`, one of its options and the value that the stops
  // compare with. All of them must stay identical, or the chandelier branch would never be chosen.
  const chandelier = say('吊灯', 'Chandelier')
  return `//@version=5
indicator("${say('ATR 跟踪止损', 'ATR Trailing Stop')}", overlay=true)

mode = input.string("${chandelier}", "${say('模式', 'Mode')}", options=["${chandelier}", "${say('波动止损', 'Volatility stop')}"])
length = input.int(22, "${say('回溯周期', 'Lookback length')}", minval=1)
multiplier = input.float(3.0, "${say('ATR倍数', 'ATR multiplier')}", step=0.1)

distance = multiplier * ta.atr(length)
highest = ta.highest(high, length)
lowest = ta.lowest(low, length)
longStop = (mode == "${chandelier}" ? highest : close) - distance
shortStop = (mode == "${chandelier}" ? lowest : close) + distance

// ${say('反转时把新的止损线限制在收盘价的正确一侧，避免下一根 K 线立即反转回去', 'On a flip the new stop is kept on its side of the close, or the next bar would flip it back')}
var float stop = na
var int direction = 1
previousStop = nz(stop[1], longStop)
previousDirection = nz(direction[1], 1)
if bar_index == 0
    stop := longStop
    direction := 1
else if previousDirection == 1
    direction := close < previousStop ? -1 : 1
    stop := direction == -1 ? math.max(shortStop, close + distance) : math.max(previousStop, longStop)
else
    direction := close > previousStop ? 1 : -1
    stop := direction == 1 ? math.min(longStop, close - distance) : math.min(previousStop, shortStop)

buySignal = direction == 1 and previousDirection == -1
sellSignal = direction == -1 and previousDirection == 1

${colorNote(say)}
plot(stop, "${say('止损线', 'Stop line')}", color=direction == 1 ? ${UP} : ${DOWN}, linewidth=2, style=plot.style_linebr)
bgcolor(direction == 1 ? ${tints(95).up} : ${tints(95).down}, title="${say('方向背景', 'Direction background')}")
plotshape(buySignal, title="${say('转多', 'Flip to long')}", style=shape.labelup, location=location.belowbar, color=${UP}, textcolor=color.white, size=size.small, text="${say('多', 'Up')}")
plotshape(sellSignal, title="${say('转空', 'Flip to short')}", style=shape.labeldown, location=location.abovebar, color=${DOWN}, textcolor=color.white, size=size.small, text="${say('空', 'Dn')}")
`
}
