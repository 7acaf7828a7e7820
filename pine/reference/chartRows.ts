// Declarations, inputs, and what a script draws. `functionTable.ts` explains the rows.
export const CHART_ROWS = `
indicator(title, shorttitle?, *, overlay=false) void | 声明指标。overlay=true 时画在主图上，否则画在副图。 | Declares an indicator. With overlay=true it draws on the main chart, otherwise in a pane.
plot(series, title?, color?, linewidth=1, style?, *, histbase, offset, display, force_overlay, linestyle) plot | 画出一个序列。颜色为 na 的 K 线不画。 | Draws a series. A bar whose color is na is left out.
plotshape(series, title?, style?, location?, color?, offset?, text?, textcolor?, *, size, display, force_overlay) void | 在条件成立的 K 线上画标记。shape.labelup 画在其位置的下方。 | Marks the bars at which the series is true. shape.labelup hangs below its point.
plotchar(series, title?, char?, location?, color?, offset?, text?, textcolor?, *, size, display, force_overlay) void | 在条件成立的 K 线上画带字符的标记。 | Marks the bars at which the series is true with a character.
plotarrow(series, title?, colorup?, colordown?, offset?, *, display, force_overlay) void | 正值画向上箭头，负值画向下箭头。 | Draws an up arrow for a positive value and a down arrow for a negative one.
plotcandle(open, high, low, close, title?, color?, wickcolor?, *, bordercolor, display, force_overlay) void | 画蜡烛。上涨的蜡烛为空心。 | Draws candles. Rising ones are hollow.
plotbar(open, high, low, close, title?, color?, *, display, force_overlay) void | 画美国线。 | Draws OHLC bars.
hline(price, title?, color?, linestyle?, linewidth=1, *, display) hline | 画水平线。价格取自第一次调用。 | Draws a horizontal line. It keeps the price of its first call.
fill(plot1:plot, plot2:plot, color?, *, opacity=0.5, display) void | 填充两条 plot 或 hline 之间的区域。颜色的不透明度会再乘以 opacity。 | Fills between two plots or horizontal lines. The color's opacity is multiplied by "opacity".
bgcolor(color, offset?, *, title, display, force_overlay) void | 为当前 K 线的背景着色。不透明度最高为 4%。 | Tints the background of the bar. No tint is stronger than 4%.
barcolor(color) void | 为图表的 K 线着色。 | Colors the chart's own bar.
alert(message, freq?) void | 记录一条预警事件。 | Records an alert event.
alertcondition(condition, title?, message?, freq?) void | 在条件成立时记录预警事件。 | Records an alert event where the condition holds.
input(defval, title?, *, options) any | 声明一个输入。输入以标题区分，标题相同即为同一个输入。 | Declares an input. An input is known by its title, so two with one title are one.
input.int(defval:int, title?, minval?, maxval?, step?) int | 整数输入。 | An input for a whole number.
input.float(defval:float, title?, minval?, maxval?, step?) float | 小数输入。 | An input for a decimal number.
input.bool(defval:bool, title?) bool | 开关输入。 | An input for yes or no.
input.string(defval:string, title?, options?) string | 文本或选项输入。 | An input for a text or a choice.
input.enum(defval, title?, options?) enum | 枚举成员输入。 | An input for a member of an enum.
input.color(defval:color, title?) color | 颜色输入。 | An input for a color.
input.source(defval:series float, title?) series float | 数据源输入。 | An input for a series.
input.price(defval:float, title?) float | 价格输入。 | An input for a price.
input.time(defval:int, title?) int | 时间输入。 | An input for a time.
input.timeframe(defval:string, title?) string | 周期输入。 | An input for a timeframe.
input.session(defval:string, title?) string | 交易时段输入。 | An input for a session.
input.symbol(defval:string, title?) string | 标的输入。 | An input for an instrument.
input.text_area(defval:string, title?) string | 多行文本输入。 | An input for a text of several lines.
color.new(color, transp) color | 设置颜色的透明度。 | The color with another transparency.
color.rgb(red, green, blue, transp=0) color | 由 0 到 255 的三个分量组成颜色。 | A color from three parts between 0 and 255.
color.from_gradient(value:float, bottom_value, top_value, bottom_color, top_color) color | 按数值在两种颜色之间取色。 | A color between two others, by where the value lies.
color.r(color) float | 红色分量。 | The red part.
color.g(color) float | 绿色分量。 | The green part.
color.b(color) float | 蓝色分量。 | The blue part.
color.t(color) float | 透明度。 | The transparency.
label.new(x, y, text?, *, color, textcolor, style, size, tooltip, xloc, yloc, text_font_family, text_halign, text_valign, force_overlay) label | 创建标签。label.style_label_up 画在其位置的上方，label_down 在下方。 | Makes a label. label.style_label_up stands above its point, and label_down below it.
label.delete(id:label) void | 删除标签。 | Deletes the label.
label.all array<label> | 现有的全部标签。 | All labels that exist.
label.get_x(id:label) int | 标签的横坐标。 | The label's x.
label.get_y(id:label) float | 标签的价格。 | The label's price.
label.get_text(id:label) string | 标签的文字。 | The label's text.
label.set_x(id:label, x) void | 横向移动标签。 | Moves the label sideways.
label.set_y(id:label, y) void | 设置标签的价格。 | Sets the label's price.
label.set_xy(id:label, x, y) void | 移动标签。 | Moves the label.
label.set_text(id:label, text) void | 设置文字。 | Sets the text.
label.set_color(id:label, color) void | 设置底色。 | Sets the color of the box.
label.set_textcolor(id:label, textcolor) void | 设置文字颜色。 | Sets the text's color.
label.set_size(id:label, size) void | 设置字号。tiny、small 和 normal 一样大。 | Sets the size. tiny, small and normal look the same.
label.set_style(id:label, style) void | 设置样式。 | Sets the style.
label.set_textalign(id:label, textalign) void | 设置文字对齐。 | Sets the text's alignment.
label.set_text_font_family(id:label, text_font_family) void | 设置字体。 | Sets the font.
label.set_tooltip(id:label, tooltip) void | 设置悬停提示。 | Sets the tooltip.
line.new(x1, y1, x2, y2, color?, style?, width?, *, extend, xloc, force_overlay) line | 创建线段，也可以传入两个 chart.point。第五个位置参数是颜色。 | Makes a line, also from two chart.point values. The fifth positional argument is the color.
line.delete(id:line) void | 删除线段。 | Deletes the line.
line.all array<line> | 现有的全部线段。 | All lines that exist.
line.get_x1(id:line) int | 起点的横坐标。 | The x of the first point.
line.get_y1(id:line) float | 起点的价格。 | The price of the first point.
line.get_x2(id:line) int | 终点的横坐标。 | The x of the second point.
line.get_y2(id:line) float | 终点的价格。 | The price of the second point.
line.set_xy1(id:line, x, y) void | 移动起点。 | Moves the first point.
line.set_xy2(id:line, x, y) void | 移动终点。 | Moves the second point.
line.set_color(id:line, color) void | 设置颜色。 | Sets the color.
line.set_width(id:line, width) void | 设置线宽。 | Sets the width.
line.set_style(id:line, style) void | 设置线型。 | Sets the style.
line.set_extend(id:line, extend) void | 设置延长方向。 | Sets the sides to which it extends.
line.set_xloc(id:line, xloc) void | 设置横坐标按索引还是按时间解释。 | Sets whether x is an index or a time.
linefill.new(line1, line2, color) linefill | 填充两条线段之间的区域。 | Fills between two lines.
linefill.delete(id:linefill) void | 删除填充。 | Deletes the fill.
linefill.all array<linefill> | 现有的全部填充。 | All fills that exist.
linefill.get_line1(id:linefill) line | 第一条线段。 | The first line.
linefill.get_line2(id:linefill) line | 第二条线段。 | The second line.
linefill.set_color(id:linefill, color) void | 设置颜色。 | Sets the color.
box.new(left, top, right, bottom, border_color?, bgcolor?, border_width?, extend?, *, text, text_color, text_size, text_halign, text_valign, text_wrap, text_font_family, xloc, force_overlay) box | 创建矩形。第六个位置参数是底色。 | Makes a box. The sixth positional argument is the background color.
box.copy(id:box) box | 复制矩形。 | Copies the box.
box.delete(id:box) void | 删除矩形。 | Deletes the box.
box.all array<box> | 现有的全部矩形。 | All boxes that exist.
box.get_left(id:box) int | 左边。 | The left edge.
box.get_right(id:box) int | 右边。 | The right edge.
box.get_top(id:box) float | 上边。 | The top edge.
box.get_bottom(id:box) float | 下边。 | The bottom edge.
box.set_left(id:box, left) void | 移动左边。 | Moves the left edge.
box.set_right(id:box, right) void | 移动右边。 | Moves the right edge.
box.set_top(id:box, top) void | 移动上边。 | Moves the top edge.
box.set_bottom(id:box, bottom) void | 移动下边。 | Moves the bottom edge.
box.set_bgcolor(id:box, color) void | 设置底色。 | Sets the background color.
box.set_border_color(id:box, color) void | 设置边框颜色。 | Sets the border's color.
box.set_border_width(id:box, width) void | 设置边框宽度。 | Sets the border's width.
box.set_extend(id:box, extend) void | 设置延长方向。 | Sets the sides to which it extends.
box.set_text(id:box, text) void | 设置文字。 | Sets the text.
box.set_text_color(id:box, text_color) void | 设置文字颜色。 | Sets the text's color.
box.set_text_font_family(id:box, text_font_family) void | 设置字体。 | Sets the font.
box.set_text_wrap(id:box, text_wrap) void | 设置是否换行。 | Sets whether the text wraps.
polyline.new(points:array<chart.point>, *, closed, line_color, line_width) polyline | 创建折线。只画直线段，不填充。 | Makes a line through points. Its segments are straight, and it is never filled.
polyline.delete(id:polyline) void | 删除折线。 | Deletes the polyline.
polyline.all array<polyline> | 现有的全部折线。 | All polylines that exist.
polyline.get_points(id:polyline) array<chart.point> | 折线的各点。 | The polyline's points.
table.new(position, columns, rows, bgcolor?, frame_color?, frame_width?, border_color?, border_width?) table | 在主图上创建表格。底色由主题决定。 | Makes a table on the main chart. Its background is the theme's.
table.cell(id:table, column, row, text?, width?, height?, text_color?, text_halign?, text_valign?, text_size?, bgcolor?) void | 写入单元格。只有文字和两种颜色会生效。 | Writes a cell. Only the text and the two colors have an effect.
table.merge_cells(id:table, start_column, start_row, end_column, end_row) void | 合并单元格。 | Merges cells.
table.clear(id:table, start_column?, start_row?, end_column?, end_row?) void | 清空单元格。 | Empties cells.
table.delete(id:table) void | 删除表格。 | Deletes the table.
table.set_position(id:table, position) void | 移动表格。 | Moves the table.
table.set_border_color(id:table, border_color) void | 设置边框颜色。 | Sets the border's color.
table.set_border_width(id:table, border_width) void | 设置边框宽度。 | Sets the border's width.
table.set_bgcolor(id:table, …) void | 可以调用，但没有效果。 | Accepted, but has no effect.
table.set_frame_color(id:table, …) void | 可以调用，但没有效果。 | Accepted, but has no effect.
table.set_frame_width(id:table, …) void | 可以调用，但没有效果。 | Accepted, but has no effect.
chart.point.new(time, index, price) chart.point | 由时间、索引和价格组成的点。 | A point from a time, an index and a price.
chart.point.from_index(index, price) chart.point | 某根 K 线上的点。 | A point at a bar.
chart.point.from_time(time, price) chart.point | 某个时间上的点。 | A point at a time.
chart.point.now(price?) chart.point | 当前 K 线上的点。 | A point at the current bar.
chart.point.copy(id:chart.point) chart.point | 复制点。 | Copies the point.
chart.left_visible_bar_time int | 第一根已加载 K 线的时间，与可见范围无关。 | The time of the first loaded bar, whatever is in view.
chart.right_visible_bar_time int | 最后一根已加载 K 线的时间，与可见范围无关。 | The time of the last loaded bar, whatever is in view.
log.info(message) void | 写一条日志。 | Writes a line to the log.
log.warning(message) void | 写一条警告。 | Writes a warning to the log.
log.error(message) void | 写一条错误日志。 | Writes an error to the log.
runtime.log(message) void | 写一条日志。 | Writes a line to the log.
runtime.error(message) void | 报告错误并结束当前 K 线的计算。 | Reports an error and ends the current bar.
max_bars_back(…) void | 可以调用，但没有效果：全部历史始终可用。 | Accepted, but has no effect: the whole history is always there.
`
