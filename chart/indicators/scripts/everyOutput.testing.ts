/** On the price pane. */
export const EVERY_OVERLAY_OUTPUT = `//@version=5
indicator("Every output", overlay=true)
basis = ta.sma(close, 20)
spread = ta.stdev(close, 20)
upper = plot(basis + 2 * spread, "Upper", color=color.teal)
lower = plot(basis - 2 * spread, "Lower", color=color.teal)
fill(upper, lower, color=color.new(color.teal, 85))
plot(basis, "Basis", color=basis > basis[1] ? color.orange : color.purple, linewidth=2)
plot(ta.lowest(low, 30), "Floor", color=color.gray, style=plot.style_stepline)
plot(bar_index % 7 == 0 ? high + spread : na, "Dots", color=color.blue, style=plot.style_circles)
bgcolor(close > basis ? color.new(color.green, 95) : na)
barcolor(bar_index % 31 == 0 ? color.yellow : na)
plotshape(ta.crossover(close, basis), style=shape.triangleup, location=location.belowbar, color=color.teal, size=size.tiny, text="Up")
plotshape(ta.crossunder(close, basis), style=shape.labeldown, location=location.abovebar, color=color.red, textcolor=color.white, size=size.small, text="Dn")
var board = table.new(position.top_right, 2, 2)
table.cell(board, 0, 0, "Bar")
table.cell(board, 1, 0, str.tostring(bar_index))
table.cell(board, 0, 1, "<b>Close</b>")
table.cell(board, 1, 1, str.tostring(close, "#.##"), text_color=color.white, bgcolor=color.blue)
if barstate.islast
    one = line.new(bar_index - 30, low[30], bar_index - 10, low[10], color=color.blue, extend=extend.right)
    other = line.new(bar_index - 30, low[30] - spread, bar_index - 10, low[10] - spread, color=color.blue, style=line.style_dashed)
    linefill.new(one, other, color.new(color.blue, 90))
    line.new(bar_index - 50, close, bar_index - 49, 1e300, color=color.gray)
    box.new(bar_index - 25, high[20] + spread, bar_index - 15, high[20], border_color=color.orange, bgcolor=color.new(color.orange, 90), text="Supply", text_color=color.orange)
    label.new(bar_index - 5, high[5], "Last swing", color=color.blue, textcolor=color.white, style=label.style_label_up, tooltip="Five bars ago")
`

/** In a panel. */
export const EVERY_PANEL_OUTPUT = `//@version=5
indicator("Small values")
change = ta.roc(close, 5) / 100000
plot(change, "Change", color=change > 0 ? color.teal : color.red, style=plot.style_columns)
plot(ta.sma(change, 5), "Mean", color=color.orange, style=plot.style_area)
plotcandle(change[1], math.max(change, change[1]), math.min(change, change[1]), bar_index % 9 == 0 ? change : na)
hline(0)
`
