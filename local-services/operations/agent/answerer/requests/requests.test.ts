// Requests as traders type them, in a workspace that holds more than they are about.
import { afterAll, expect, test } from 'vitest'
import { chartOf } from '#local-services/operations/agent/agent.testing.ts'
import { answerByRules } from '#local-services/operations/agent/answerer/answerByRules.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import { offerOf } from './requestKinds.ts'
import { changesOf, openWorkspace } from './requests.testing.ts'

/**
 * The workspace is opened once, by a top-level await, before the first test is registered, and all
 * tests below share it. `ask` sends a text and gives back the turn, whose changes `changesOf` puts
 * into the short strings that the tables list.
 */
const { services, ask } = await openWorkspace()
// Closing has to wait for the last test, since all of them use these services and the last one
// even restarts them.
afterAll(() => services.close())

// The expected changes presuppose a daily chart of 600519.SH with MA 5 10 20, KDJ and RSI, an
// hourly one of AAPL to its right, a trend line, a level at 2000, and the alerts `own` at 2100 and
// `other` (AAPL) at 150. So "Remove MA 20" leaves "MA open 5 10", and moving all alerts up 2%
// gives 2142 and 153. No row counts on an earlier one: KDJ is there to be closed again and again.
// A prefix such as "1: " is the place of a chart, counted from 0; the first chart has none.
test.each<[string, string[]]>([
  // Several requests in one sentence
  ['去掉KDJ，画条趋势线', ['KDJ close', 'ray 2211.69 2099.44']],
  ['打开峤墨软件，加自选', ['open AAPL', 'add AAPL']],
  ['Add AAPL to my watchlist and alert me when it falls below 50', ['add AAPL', 'alert AAPL price_below 50']],
  ['Open AAPL, alert me under 50', ['open AAPL', 'alert AAPL price_below 50']],
  ['Open AAPL and add OBV', ['open AAPL', 'OBV open']],
  ['切到周线，改成空心K线', ['1w', 'hollow']],
  ['Switch to weekly for the last 3 months', ['1w', 'zoom_range']],
  ['这只加自选，顺便设个1650的提醒', ['add 600519.SH', 'alert 600519.SH price_below 1650']],
  ['加上CCI，把CCI参数改成9', ['CCI open', 'CCI open 9']],
  ['切到月线，不对，周线', ['1w']],
  ['月K，对数坐标', ['1mo', 'set_scale']],
  ['Make it a line chart with percent scale', ['line', 'set_scale']],
  ['kdj不要了，换成obv，顺便切4小时', ['KDJ close', 'OBV open', '4h']],
  ['KDJ 빼고 볼밴 넣어줘', ['KDJ close', 'BOLL open']],
  ['Add MACD and RSI 21', ['MACD open', 'RSI open 21']],
  ['Set RSI to 9, MACD to 5 35 5', ['MACD open 5 35 5', 'RSI open 9']],
  ['Give me hollow candles on a log scale', ['hollow', 'set_scale']],
  ['Swap RSI for MACD', ['RSI close', 'MACD open']],
  ['KDJ 말고 MACD로', ['KDJ close', 'MACD open']],
  ['KDJじゃなくてMACDにして', ['KDJ close', 'MACD open']],
  ['不要KDJ，要MACD', ['KDJ close', 'MACD open']],
  ['KDJ랑 RSI 빼고 볼밴 넣어줘', ['RSI close', 'KDJ close', 'BOLL open']],
  ['KDJを消してボリンジャーバンドを出して', ['KDJ close', 'BOLL open']],
  ['指标太多了，都去掉', ['clear indicators']],
  ['Remove MA 20 and add EMA 50', ['MA open 5 10', 'EMA open 50']],
  ['移動平均線を25日と75日にして', ['MA open 25 75']],
  ['20日線を30日に変えて', ['MA open 5 10 30']],
  [
    'Set stop alert 1950 and take profit alert 2300',
    ['alert 600519.SH price_below 1950', 'alert 600519.SH price_above 2300'],
  ],
  ['主图叠加BOLL，副图加MACD', ['BOLL open', 'MACD open']],
  ['先切到周线看看支撑在哪', ['1w']],
  ['Weekly chart on a log scale', ['1w', 'set_scale']],
  ['Show me the weekly chart with Bollinger bands', ['1w', 'BOLL open']],
  ['Show Bollinger bands on the weekly chart', ['1w', 'BOLL open']],
  ['Open BTC with OBV and MACD', ['open BTC/USDT', 'MACD open', 'OBV open']],
  ['周线加布林带', ['1w', 'BOLL open']],
  ['1時間足でEMA20と50入れて', ['1h', 'EMA open 20 50']],
  ['调到15分钟 加ema20', ['15m', 'EMA open 20']],
  ['Add SMA 20, 50 and 200', ['MA open 5 10 20 50 200']],
  ['切到周线并显示布林带', ['1w', 'BOLL open']],
  ['成交量别显示了，网格也关了', ['set_volume_pane', 'showGrid false']],
  ['把AAPL从自选里去掉，加上BTC', ['add BTC/USDT']],
  ['把以太坊、比特币加入自选', ['add BTC/USDT', 'add ETH/USDT']],
  ['Add AAPL to my watchlist and open BTC', ['add AAPL', 'open BTC/USDT']],
  ['Change the percent scale to log', ['set_scale']],
  // What is forbidden, kept or conditional
  ['先不加OBV', []],
  ['以后可能会加个OBV', []],
  ['不要把RSI换成MACD', []],
  ['RSIを消してはいけません', []],
  ['加不加OBV', []],
  ['OBVは追加しない', []],
  ['翻译一下：close MACD', []],
  ['KDJ不删，RSI删掉', ['RSI close']],
  ['RSI는 두고 KDJ만 지워줘', ['KDJ close']],
  ['先别加MACD，加个OBV', ['OBV open']],
  ['不要日线了，换月线', ['1mo']],
  ['只留RSI和MACD', ['MA close', 'KDJ close']],
  ['RSI는 남기고 KDJ 지워줘', ['KDJ close']],
  ['删掉所有指标，KDJ留着', ['MA close', 'RSI close']],
  ['除了KDJ，其他指标都删掉', ['MA close', 'RSI close']],
  ['指标留RSI，别的都不要', ['MA close', 'KDJ close']],
  ['Add EMA 200 and remove the rest', ['EMA open 200', 'MA close', 'KDJ close', 'RSI close']],
  // A verb that is forbidden, whatever else is asked for
  ['切到周线，不要停我的提醒', ['1w']],
  ['不要删我画的线', []],
  ['アラートの停止は不要', []],
  ['알림 삭제는 필요 없어요', []],
  ["I don't want to delete my alerts, just pause them", ['pause own', 'pause other']],
  ['アラートは削除しないで、一時停止して', ['pause own', 'pause other']],
  ['Without deleting my lines, remove all indicators', ['clear indicators']],
  ['全部のインジケーターを削除して。RSIは消さないで', ['MA close', 'KDJ close']],
  ['모든 지표를 삭제해 줘. RSI는 지우지 마', ['MA close', 'KDJ close']],
  ['隐藏所有指标，但不要删RSI', ['MA hide', 'KDJ hide', 'RSI hide']],
  ["Remove all indicators, don't delete the last one", []],
  ["Make all my lines red but don't touch the trend line", ['update level {"color":"#f23645"}']],
  ["Delete all my alerts, don't delete the AAPL one", ['delete own']],
  // Details that belong to a part of what is named
  ['均线只留20和60的', ['MA open 20 60']],
  ['Keep only the 20 day average', ['MA open 20']],
  ['Add ema 21 in orange', ['EMA open 21 {"colors":["#ff6d00"]}']],
  ['加ma60,红色', ['MA open 5 10 20 60 {"colors":[null,null,null,"#f23645"]}']],
  [
    'Alert me if it breaks above 2200 or below 1900',
    ['alert 600519.SH price_above 2200', 'alert 600519.SH price_below 1900'],
  ],
  ['把那些乱七八糟的线都去掉,就留K线', ['remove line', 'remove level', 'clear indicators']],
  // Nothing happens to the chart in place of one that isn't there
  ['隆基图上加个KDJ', []],
  ['gme 5 min chart', []],
  ['Send me an alert if GE falls below 150', []],
  ['万华到60块钱提醒我，到55也提醒我', []],
  ['Lock the drawings', []],
  ['Remove every indicator except for the RSI and add MACD', ['MA close', 'KDJ close', 'MACD open']],
  ['除了KDJ，MA，其他都删掉', ['RSI close']],
  ['KDJ以外のインジケーターを全部消して', ['MA close', 'RSI close']],
  ['KDJ 빼고 지표 다 지워줘', ['MA close', 'RSI close']],
  ['别动KDJ，剩下的全关掉', ['MA close', 'RSI close']],
  ['Clear all indicators and drawings except RSI', ['MA close', 'KDJ close', 'remove line', 'remove level']],
  ['Remove all indicators besides RSI', ['MA close', 'KDJ close']],
  ['Remove all indicators, not the RSI', ['MA close', 'KDJ close']],
  ['Remove all indicators but keep the last one', []],
  ['Delete all my lines but keep the one at 2000', []],
  ['Delete all drawings except the trend line', ['remove level']],
  ['Hide everything but RSI', ['MA hide', 'KDJ hide']],
  ['Delete all alerts but keep AAPL', ['delete own']],
  ['Delete all alerts but keep Tesla', []],
  ['只留2100的，其他提醒都删', ['delete other']],
  ['Too many lines, clear them', []],
  ['除RSI外的指标都删掉', ['MA close', 'KDJ close']],
  ['清除除RSI以外的所有指标和画线', ['MA close', 'KDJ close', 'remove line', 'remove level']],
  ['除了AAPL，其他提醒都删掉', ['delete own']],
  ['刪掉所有指標，但是留下RSI', ['MA close', 'KDJ close']],
  ['インジケーターと描画を全部削除して。ただしRSIは残して', ['MA close', 'KDJ close', 'remove line', 'remove level']],
  ['AAPL以外のアラートをすべて削除して', ['delete own']],
  ['RSI만 남기고 지표랑 드로잉 다 지워줘', ['MA close', 'KDJ close', 'remove line', 'remove level']],
  ['모든 지표를 삭제하되 RSI는 남겨줘', ['MA close', 'KDJ close']],
  ['暂停所有提醒，除了AAPL的', ['pause own']],
  ['Delete all lines except the red one', []],
  ['Drop the 200 MA', []],
  ['Open Tesla, alert me under 50', []],
  ['收盘站上1900就加个OBV', []],
  ['Once it falls to 190 go to weekly', []],
  ['RSI低于30，并且跌破1700时提醒我', []],
  ['Notify me when MACD makes a golden cross and RSI is below 50', []],
  // Only asked about
  ['Volume on February 13', []],
  ['看看月线走势', []],
  ['Show me the monthly RSI', []],
  ['By Dow theory, was the last swing a lower high?', []],
  ["Weekly chart, where's the 10 week average", []],
  ['两个低点在1900附近，是双底吗', []],
  ['成交量突然放大，是不是出了什么新闻', []],
  ['不看均线，就说前高前低', []],
  // Indicators and analyses
  ['删掉KDJ的标记', []],
  ['指标全都清掉吧', ['clear indicators']],
  ['RSI换OBV', ['RSI close', 'OBV open']],
  ['Drop the RSI', ['RSI close']],
  ['去掉10日线', ['MA open 5 20']],
  ['加上MACD 6 13 5', ['MACD open 6 13 5']],
  ['Change MACD to 8 21 5', ['MACD open 8 21 5']],
  ['给我加个布林', ['BOLL open']],
  ['볼린저 추가', ['BOLL open']],
  ['随机RSI加到最下面', ['STOCHRSI open']],
  ['Hide the KDJ', ['KDJ hide']],
  ['Show the KDJ', ['KDJ show']],
  ['把隐藏的均线放出来', ['MA show']],
  ['Turn the moving averages off for a moment', ['MA hide']],
  ['先把指标藏起来', ['MA hide', 'KDJ hide', 'RSI hide']],
  ['均线挡住K线了，先隐藏', ['MA hide']],
  ['把MACD打开，隐藏KDJ', ['MACD open', 'KDJ hide']],
  ['只显示RSI，其他先隐藏着', ['RSI show', 'MA hide', 'KDJ hide']],
  ['hdie the rsi', ['RSI hide']],
  ['opne BTC', ['open BTC/USDT']],
  ['先把KDJ关掉，等下再开', ['KDJ close']],
  ['25日線と10日線を隠して', ['MA configure {"lineVisibility":[null,false]}']],
  ['均线粗细改成2个像素', ['MA configure {"lineWidth":2}']],
  ['请将均线的粗细调整为两个像素', ['MA configure {"lineWidth":2}']],
  ['20日线改成红色虚线', ['MA configure {"colors":[null,null,"#f23645"],"lineStyles":[null,null,"dashed"]}']],
  ['把红色那条均线删了', []],
  ['删掉趋势类的指标', []],
  ['Remove the indicators from the weekly chart', []],
  ['スーパートレンドやめて', []],
  ['ストキャス外して', ['KDJ close']],
  ['还是不要RSI了', ['RSI close']],
  ['加条年线', ['MA open 5 10 20 250']],
  ['把KDJ的J线去掉', ['KDJ configure {"lineVisibility":[null,null,false]}']],
  ['Calculate the moving average from the highs', ['MA configure high']],
  ['均线只在日线上显示', ['MA configure 1d']],
  ['布林带宽度到3倍标准差', ['BOLL open 3']],
  ['筹码分布放左边', []],
  ['macd不要动,我要对着看面积', []],
  ['搞个指标代码，把布林带和KC叠一起', []],
  ['MACD만 남기고 다른 지표는 숨겨줘', ['MA hide', 'KDJ hide', 'RSI hide']],
  ['Raise the upper level of the RSI to 75', []],
  ['Swap the RSI and the MACD panels', []],
  ['Switch the SMA to an RSI', []],
  ['均线往后移3根', []],
  ['把KDJ的底色去掉', []],
  ['把它从图上移走', []],
  ['VWAP颜色换成橙色', []],
  ['Make the EMA line thicker', []],
  ['Turn Wyckoff off', ['WYCKOFF close']],
  ['缠论不看了', ['CHANLUN close']],
  ['缠论换成道氏', ['CHANLUN close', 'DOW_THEORY open']],
  ['Hide the centers of ChanLun', ['CHANLUN configure']],
  ['Show the Dow theory', ['DOW_THEORY open']],
  ['在茅台上开缠论', []],
  // Charts
  ['切到大盘日线', ['open 000300.SH']],
  ['Open the Nikkei index', ['open JPN225']],
  ['九宫格', ['3x3']],
  ['换30分钟', ['30m']],
  ['Monthly please', ['1mo']],
  ['以周为单位显示', ['1w']],
  ['换成SOL/BTC', []],
  ['加载沪深300股指期货', []],
  ['加个成交量均线', ['volumeMaEnabled true']],
  ['成交量均线改成10', ['set_chart_params']],
  ['十字线关掉', ['showCrosshair false']],
  ['Un-invert the scale', ['invertScale false']],
  ['显示十字光标旁边的数据面板', ['showCrosshairInfoPanel true']],
  ['Sync the crosshairs', []],
  ['Renko', ['renko']],
  ['Point and figure with a box size of 5', ['point_figure', 'set_chart_params']],
  ['Show the price as a line instead of candles', ['line']],
  ['换成线图，蜡烛太花了', ['line']],
  ['用美国线显示茅台', []],
  ['월봉으로', ['1mo']],
  ['5分钟图', ['5m']],
  ['15m chart instead', ['15m']],
  ['切到60分', ['1h']],
  ['Weekly instead of monthly', ['1w']],
  ['级别降一级', ['4h']],
  ['Too noisy, go weekly', ['1w']],
  ['切换到7分钟', ['custom_7m']],
  ['再加一个图表', ['1x3']],
  ['Add another chart', ['1x3']],
  ['Open the daily review', ['review']],
  ['Open the Dragon-Tiger list', ['dragon']],
  ['把右边的图换成月线', ['1: 1mo']],
  ['Put the other chart on 5m', ['1: 5m']],
  ['Put BTC on the right chart', ['1: open BTC/USDT']],
  ['Right chart to 15m and left to weekly', ['1: 15m', '1w']],
  ['两个图都换成周线', ['1: 1w', '1w']],
  ['右边放比特币', ['1: open BTC/USDT']],
  ['左边BTC右边ETH', ['open BTC/USDT', '1: open ETH/USDT']],
  ['Put ETH on the right and go to 15 min', ['1: open ETH/USDT', '1: 15m']],
  ['Close the right chart', ['1x1']],
  ['1h on the left, 5m on the right', ['1h', '1: 5m']],
  ['第三个图单独放大', []],
  ['四个图联动周期', []],
  ['Stack ETH on the BTC chart', []],
  ['4 charts: BTC 1h, ETH 4h, AAPL daily', ['2x2', '2: open BTC/USDT', '2: 1h', '3: open ETH/USDT', '3: 4h', '1: 1d']],
  ['jump to last Friday', ['scroll_to']],
  ['Zoom out a bit', ['zoom_range']],
  ['右边的图画条230的线', ['1: horizontalLine 230']],
  ['第一个图表切换到周线', ['1w']],
  ['Remove KDJ from the hourly chart', ['1: KDJ close']],
  ['チャートを2つにして右にBTC', ['1: open BTC/USDT']],
  ['show me 4 charts with BTC, ETH, AAPL', ['2x2', '2: open BTC/USDT', '3: open ETH/USDT']],
  ['add a second chart with AAPL on 15m', ['1: 15m']],
  ['add a third chart with BTC on 15m', ['1x3', '2: open BTC/USDT', '2: 15m']],
  ['三个图，最右边的图用周线', ['1x3', '2: open 600519.SH', '2: 1w']],
  ['scroll to yesterday 14:45', ['scroll_to']],
  ['右边那只涨到300提醒我', ['alert AAPL price_above 300']],
  // Panels and settings
  ['打开盘口', ['orderflow']],
  ['盘口', []],
  ['ニュース欄を閉じる', []],
  ['紅綠顏色對調', ['price_colors']],
  ['以后新开图都用平均K线', ['default_chart_type']],
  ['陽線を赤、陰線を青にして', ['price_colors']],
  ['字太小了，放大点', []],
  ['指标默认颜色换亮点的', []],
  ['别响了，静音', []],
  ['还是用15分钟，别改', []],
  // Replays
  ['Replay from March 2025', ['replay from 2025-02-28']],
  ['Replay from 2025-06-10', ['replay from 2025-06-09']],
  ['麻烦帮我打开回放，从2025年2月18日起', ['replay from 2025-02-17']],
  ["Replay yesterday's session on the 5 minute", ['5m', 'replay from 2026-03-04']],
  ['从MACD金叉那天开始回放', []],
  ['Replay Tesla from its split', []],
  ['리플레이 시작해줘', ['replay from 2026-02-03']],
  ['快捷键改一下，回放用R键', []],
  // Drawings
  ['隐藏全部画线', ['update line {"visible":false}', 'update level {"visible":false}']],
  ['画线先藏起来', ['update line {"visible":false}', 'update level {"visible":false}']],
  ['Turn my drawings off', ['update line {"visible":false}', 'update level {"visible":false}']],
  ['把刚才隐藏的那条趋势线显示出来', ['update line {"visible":true}']],
  ['Remove all my drawings', ['remove line', 'remove level']],
  ['清除画线', ['remove line', 'remove level']],
  // Some of them, which nobody can tell from the others
  ['Delete my stop line', []],
  ['昨天画的线都隐藏', []],
  ['只留支撑线，其他画线都删', []],
  ['AI画的线帮我删掉', []],
  ['Clear all drawings and indicators', ['remove line', 'remove level', 'clear indicators']],
  ['清空所有指标和绘图', ['clear indicators', 'remove line', 'remove level']],
  ['Delete my alerts and lines', ['delete own', 'delete other', 'remove line', 'remove level']],
  ['删除趋势线和KDJ指标', ['remove line', 'KDJ close']],
  ['Hide my trend lines and the KDJ and RSI indicators', ['update line {"visible":false}', 'RSI hide', 'KDJ hide']],
  ['Delete all drawings, not the indicators', ['remove line', 'remove level']],
  ['画一条1680的支撑线', ['horizontalLine 1680']],
  ['Mark 1800 and 1750 on the chart', ['horizontalLine 1800, horizontalLine 1750']],
  ['画一条水平线在11块5', ['horizontalLine 11.5']],
  ['Draw a resistance line at 2150', ['horizontalLine 2150']],
  ['在最高点画条线', ['horizontalLine 2211.69']],
  ['高値に水平線を引いて', ['horizontalLine 2211.69']],
  ['Draw a line at yesterdays high', ['horizontalLine 2043.3']],
  ['在一千九画条线，标上压力', ['horizontalLine 1900']],
  ["Label it 'base 2'", []],
  ['止损1650止盈1900画上去', ['horizontalLine 1650, horizontalLine 1900']],
  ['Draw a rectangle from 1950 to 2000', ['rectangle 1950 2000']],
  // Another shape, place or direction than can be drawn
  ['在最高点加个箭头', []],
  ['Fib from the March low to the July high', []],
  ['沿着低点画上升趋势线', []],
  ['从最高点到最低点画条趋势线', ['trendLine 2211.69 1972.57']],
  ['把那条水平线挪到2080', ['update level {"price":2080}']],
  ['Move the trend line to 2080', []],
  ['Draw a line at the top', ['horizontalLine 2211.69']],
  ['Delete my line at 2000 and the one at 2100', []],
  ['Move the line up 20', ['update level {"price":2020}']],
  ['把水平线下移1%', ['update level {"price":1980}']],
  ['Move the 2000 line up 20', ['update level {"price":2020}']],
  ['Hide the 2000 line', ['update level {"visible":false}']],
  ['2000那条给我标红', ['update level {"color":"#f23645"}']],
  ['一万四那条给我标红', []],
  ['我画的趋势线不要了', ['remove line']],
  [
    'Make the trend line red and the horizontal one blue',
    ['update line {"color":"#f23645"}', 'update level {"color":"#2962ff"}'],
  ],
  // Alerts and lists
  ['Draw a line at 1950 and alert me there', ['horizontalLine 1950', 'alert 600519.SH price_below 1950']],
  [
    '2200円になったら知らせて。あと1900円でも',
    ['alert 600519.SH price_above 2200', 'alert 600519.SH price_below 1900'],
  ],
  [
    'alert me if RSI goes over 70 or under 30',
    ['alert 600519.SH indicator RSI crossing_up 70', 'alert 600519.SH indicator RSI crossing_down 30'],
  ],
  ['RSI超过70或跌破1900提醒我', []],
  ['AAPL跌5%或者涨5%提醒我', ['alert AAPL price_below 220.04', 'alert AAPL price_above 243.2']],
  ['Alert me if AAPL drops over 5%', ['alert AAPL price_below 220.04']],
  ['把AAPL的提醒打开', []],
  ['帮我设个止损提醒，跌到1900', ['alert 600519.SH price_below 1900']],
  ['Ping me when AAPL falls under 50', ['alert AAPL price_below 50']],
  ['比特币到十万叫醒我', ['alert BTC/USDT price_below 100000']],
  ['1900円割れでお知らせください', ['alert 600519.SH price_below 1900']],
  ['把提醒关掉', ['pause own', 'pause other']],
  ['Only pause my AAPL alerts', ['pause other']],
  ['跌到1900提醒我，只提醒一次', ['alert 600519.SH price_below 1900']],
  ['顺便把提醒也停了', ['pause own', 'pause other']],
  ['出门了，提醒先停', ['pause own', 'pause other']],
  ['Delete the alert', ['delete own']],
  ['Make it 21', []],
  ['Move all my alerts up 2%', ['set_threshold own 2142', 'set_threshold other 153']],
  // They run already
  ['提醒取消静音', []],
  ['Mute the alerts for an hour', []],
  ['Unmute the gold one, that alert', []],
  ['最後のアラートを削除して', []],
  ['把它的提醒取消', ['delete own']],
  ['这只的提醒不要了', ['delete own']],
  ['Move my AAPL alert up to 190', ['set_threshold other 190']],
  ['盯着点，破10块喊我', ['alert 600519.SH price_below 10']],
  ['Keep an eye on it and tell me when it hits 80', ['alert 600519.SH price_below 80']],
  ['涨到一千八百提醒我', []],
  ['跌到一千八叫我一声', ['alert 600519.SH price_below 1800']],
  ['RSI到70提醒我', ['alert 600519.SH indicator RSI crossing_up 70']],
  ['帮我看着茅台，到1500吱一声', []],
  ['Stop alerting me', ['pause own', 'pause other']],
  ['提醒别响了', ['pause own', 'pause other']],
  ['관심종목에 좀 넣어줘', ['add 600519.SH']],
  ['Star it', ['add 600519.SH']],
  ['把图上这只收进收藏夹', ['add 600519.SH']],
  ['还有格力，也放进自选', []],
  ['Add it to the trades', []],
  ['把右边图那只加自选', ['add AAPL']],
  ['Add all of these to the watchlist', []],
  ['I want to follow bitcoin, add it', ['add BTC/USDT']],
])('"%s"', async (text, changes) => {
  // `toEqual` wants these changes in this order and no others. The order need not be that of the
  // sentence: "Set RSI to 9, MACD to 5 35 5" gives MACD first. An empty list says that nothing may
  // change, but not why. In a list such as `[null,null,"#f23645"]` the place is that of the line,
  // so the third one of MA 5 10 20 turns red, and null stands for the lines that were not named.
  expect(changesOf(await ask(text))).toEqual(changes)
})

// Each list begins with a layout, because there is no second chart yet: "1x2" puts one beside the
// first, "2x1" one below it. A new chart is given an instrument before its timeframe, and when the
// sentence names none, it is the one of the first chart, 600519.SH. "Daily and weekly side by
// side" changes nothing on the first chart, which is daily already.
test.each([
  { text: '把图分成两个，右边放BTC', changes: ['1x2', '1: open BTC/USDT'] },
  { text: 'Add a second chart with AAPL on 15m', changes: ['1x2', '1: open AAPL', '1: 15m'] },
  { text: 'Two charts, the right one weekly', changes: ['1x2', '1: open 600519.SH', '1: 1w'] },
  {
    text: '3 charts: BTC 1h, ETH 4h, AAPL daily',
    changes: ['1x3', '1: open ETH/USDT', '1: 4h', 'open BTC/USDT', '1h', '2: open AAPL', '2: 1d'],
  },
  { text: '左边BTC右边ETH', changes: ['1x2', 'open BTC/USDT', '1: open ETH/USDT'] },
  { text: 'Daily and weekly side by side', changes: ['1x2', '1: open 600519.SH', '1: 1w'] },
  { text: '上面日线下面周线', changes: ['2x1', '1: open 600519.SH', '1: 1w'] },
  { text: '加一个图看5分钟', changes: ['1x2', '1: open 600519.SH', '1: 5m'] },
  {
    text: '5分钟、15分钟、日线分三个图',
    changes: ['1x3', '1: open 600519.SH', '1: 15m', '2: open 600519.SH', '2: 1d', '5m'],
  },
])('beside a single chart, "$text" fills the one that it adds', async ({ text, changes }) => {
  // The explicit undefined takes the place of the two charts that the big table starts from. That
  // is why "左边BTC右边ETH" needs "1x2" here and no layout there, and why adding a chart ends in "1x2"
  // here and in "1x3" there.
  expect(changesOf(await ask(text, { layout: undefined }))).toEqual(changes)
})

// A number in words counts like one in digits, and no number means a single candle: "Forward five
// candles" is "step 5" and "Step forward" is "step 1".
test.each([
  { text: '往前走5根', changes: ['step 5'] },
  { text: 'Step forward', changes: ['step 1'] },
  { text: '回放先暂停', changes: ['pause'] },
  { text: '回放再快点', changes: ['set_speed 2'] },
  { text: '两倍速', changes: ['set_speed 2'] },
  { text: 'Forward five candles', changes: ['step 5'] },
  { text: '回到实时行情', changes: ['exit'] },
  // It runs forwards, and no further than it is told.
  { text: 'Go back three bars in the replay', changes: [] },
  { text: 'Fast forward to the earnings', changes: [] },
  { text: 'One bar per second', changes: [] },
])('in a replay, "$text" steers it', async ({ text, changes }) => {
  // The offset in the date pins the cursor to one instant, 16:00 UTC on the day before, whatever
  // the time zone of the machine. "回放再快点" names no speed and goes on from the one given here, from
  // 1 to 2, so a change of `speed` may need another expectation in that row.
  const replay = { chartId: 'chart-0', cursorMs: Date.parse('2026-02-02T00:00:00+08:00'), speed: 1 }
  // The replay is handed over with the text, so each row starts from the same cursor and speed,
  // whatever the row before it asked for.
  expect(changesOf(await ask(text, { replay }))).toEqual(changes)
})

// Here the words of the answer count. Not each row is refused outright: "Draw a thick line at
// 1900" is only told that "thick" was left out, and "Add RSI and tell me what it means" gets an
// explanation. A pattern that begins with `^` wants the reason at the very start, and one that
// also ends with `$` allows nothing besides it. The others may match anywhere in the answer.
test.each([
  { text: '把AAPL叠加到图上', tells: /工具栏的「对比」里添加和移除/ },
  { text: '取消对比', tells: /工具栏的「对比」里添加和移除/ },
  { text: '收盘站上1900就加个OBV', tells: /^只有预警可以等条件/ },
  { text: '涨到1800提醒我', tells: /^价格已经到了 1800\.00/ },
  { text: 'Delete my rectangles', tells: /^Nothing has changed, since it is so already/ },
  { text: 'Empty my watchlist', tells: /it is so already/ },
  { text: '清除所有标注', tells: /「Agent 标注」/ },
  { text: '删掉KDJ的标记', tells: /^这里只能清除.*「Agent 标注」/ },
  { text: 'Change the language to Chinese', tells: /Settings › Language/ },
  { text: '在1700画条红色的虚线', tells: /^没有考虑：红色。$/ },
  { text: 'Draw a thick line at 1900', tells: /^Not taken into account: thick\.$/ },
  { text: 'Alert me above 1900 or below 1800', tells: /^The price is at 1900.00 already/ },
  { text: '跌破1700提醒我，3月20日前有效', tells: /^预警的最后有效日在它的编辑窗口里设置/ },
  { text: '明天早上九点提醒我看盘', tells: /^预警可以等/ },
  { text: 'Sell half my holdings', tells: /^No orders can be placed here/ },
  { text: 'Replay from June 10, 2027', tells: /^It is not clear on which day/ },
  { text: '从2月30日开始回放', tells: /^还不清楚从哪一天开始回放/ },
  { text: 'Delete my Breakout script', tells: /^Scripts are renamed and deleted/ },
  { text: 'Rename my Breakout strategy to Turtle', tells: /^Scripts are renamed and deleted/ },
  { text: 'Export my trades to excel', tells: /"Your data"/ },
  { text: '把图切到周线，再买100股岚川酒业', tells: /^这里不能下单/ },
  { text: 'Add RSI and tell me what it means', tells: /RSI: high and low/ },
  { text: '记一笔卖出，300股', tells: /「持仓」里记录/ },
  { text: '把提示音关了', tells: /「设置 › 预警通知」/ },
  { text: 'Open the order flow', code: '000300.SH', tells: /^An index has no order flow\.$/ },
])('"$text" is refused with the way that there is, or the reason', async ({ text, code = '600519.SH', tells }) => {
  // The patterns are in the language of the text, so the answer has to be asked for in that
  // language. One Han character is enough for zh-CN, and everything else is English. A Japanese
  // row with kanji would therefore be answered in Chinese, and a row in Hangul in English.
  const responseLanguage = /\p{Script=Han}/u.test(text) ? 'zh-CN' : 'en'
  // Only the row about the index brings a `code` of its own. The others are asked on 600519.SH,
  // whose price is already above 1800 and 1900, which the rows about alerts at these prices rely
  // on.
  const turn = await ask(text, { responseLanguage, context: chartOf(services, code) })
  // The changes are not looked at, so a row that must also leave the workspace alone belongs in
  // the big table as well. "收盘站上1900就加个OBV" stands in both: there with an empty list, here with
  // the reason that only alerts can wait for a condition.
  expect(turn.answer.interpretation).toMatch(tells)
})

// Each text names some settings of an indicator, and `params` lists just those. "MACD快线10慢线20"
// gives the fast and the slow length and says nothing of the signal line, unlike "MACD 6 13 5" in
// the big table, which sets all three.
test.each([
  { text: 'Supertrend multiplier 2', params: { multiplier: 2 } },
  { text: 'ボリンジャーバンドを3σに変更', params: { stdDev: 3 } },
  { text: 'MACD快线10慢线20', params: { fast: 10, slow: 20 } },
])('"$text" leaves the other settings of the indicator', async ({ text, params }) => {
  // Only the first action of the turn is taken. If none is planned, `action` is undefined and the
  // match below fails.
  const [action] = turnActions(await ask(text))
  // `toMatchObject` compares the length of an array too, so there must be exactly one chart
  // operation. Within `params` it checks only the values that are named, and others may stand
  // beside them.
  expect(action?.chartOps).toMatchObject([{ indicator: { params } }])
})

// `FORBIDS` knows "不要", and still this sentence asks for two changes: in the big table it closes
// KDJ and opens MACD. What is checked here is that the action which carries them does not wait for
// a confirmation.
test('what is not wanted goes without a further click, and comes back with the same undo', async () => {
  const { action } = await ask('不要KDJ，要MACD')
  // `waits` must be false and not just missing: without an action, the optional chaining gives
  // undefined, which `toEqual` does not take for false. The reasons are compared as well, so an
  // action that doesn't wait but still lists one fails.
  expect({ waits: action?.requiresConfirmation, reasons: action?.authority?.reasons }).toEqual({
    waits: false,
    reasons: [],
  })
})

// One unknown name doesn't hold up the rest of a list: BTC is added, and the answer speaks only of
// what could not be found.
test('a name that is not listed is told, and the other one of the list is added', async () => {
  const turn = await ask('Add BTC and Foobar to my watchlist')
  // Changes and text are compared in one object, so a failure shows both. The text has to be the
  // whole answer, and a further sentence about BTC would fail.
  expect({ changes: changesOf(turn), text: turn.answer.interpretation }).toEqual({
    changes: ['add BTC/USDT'],
    text: 'It is not clear which instrument this is about.',
  })
})

// The sentence first changes the chart and then asks about it. As the chart is daily before, an
// answer worked out without regard to the change would look for the support on daily candles.
test('a question after a change is about what the chart is to show, and keeps its sources', async () => {
  const turn = await ask('Go to weekly and tell me where the support is')
  // There has to be exactly one result, and it has to be for the weekly timeframe. If the answer
  // came without research, the optional chaining would give undefined and the comparison would
  // fail, which is how lost sources are noticed.
  expect(turn.researchResults?.map(({ target }) => target.interval)).toEqual(['1w'])
})

// Neither half may swallow the other: the question must not keep MACD from being added, and the
// change must not stand in for the answer.
test('a request and a question in one sentence are both done', async () => {
  const turn = await ask('Add MACD and tell me how the volume was')
  // The changes are compared exactly, so the word "volume" in the question must not lead to a
  // change of its own. The pattern leaves the figure open and only wants an amount in lots, which
  // keeps the test independent of the market data.
  expect({ changes: changesOf(turn), text: turn.answer.interpretation }).toEqual({
    changes: ['MACD open'],
    text: expect.stringMatching(/traded .* lots/),
  })
})

// Follows an offer through one conversation. The answer to "Offer" carries the button among its
// follow-ups, and a press sends the words of the button as the next question. `pressedOfferIn`
// finds them among the follow-ups of earlier turns and gets the kind "indicator.hide" and the text
// "KDJ" back from them.
test('the button of a request that nobody was sure of needs no further click', async () => {
  // In English this is "Show or hide an indicator: KDJ", the start that belongs to the kind and
  // then the text. `offerOf` gives undefined for a kind without a button, such as "watch.arrange",
  // and the `!` holds because "indicator.hide" has one.
  const button = offerOf('indicator.hide', 'KDJ', 'en')!
  // This replaces the answerer of the shared services, and nothing here puts the former one back,
  // so a test added below has to reckon with it. Whatever isn't "Offer" goes on to
  // `answerByRules`, so both presses are answered by the rules.
  services.surroundings.answerer = async (answering) => {
    if (answering.question !== 'Offer') return answerByRules(answering)
    // Only the follow-ups are set, and no answer is returned. That is enough, as `pressedOfferIn`
    // looks at nothing else in an earlier turn.
    answering.followUps = [button]
  }
  // The restart stands between the new answerer and the first question. Keep this order, or
  // "Offer" may still reach the answerer from before.
  await services.restart()
  // An offer counts only in the conversation that made it, so both presses below have to pass on
  // this id.
  const { conversationId } = await ask('Offer')
  const press = async (text: string) => {
    // `pressedOfferIn` wants two things: this origin, and a question that is, word for word, a
    // follow-up of an earlier turn. The words of the button with another origin are not taken for
    // a press.
    const turn = await ask(text, { conversationId, origin: 'follow_up' })
    // A turn without an action gives undefined here, which meets neither of the two expectations
    // below.
    return { changes: changesOf(turn), waits: turn.action?.requiresConfirmation }
  }
  // The presses run one after the other, since the first `await` ends before the next property is
  // evaluated. "Hide the RSI" comes with the same origin, but no turn has offered it, so it is
  // read like other text and waits for a confirmation. This second case shows that the origin
  // alone doesn't spare the click.
  expect({ offered: await press(button), other: await press('Hide the RSI') }).toEqual({
    offered: { changes: ['KDJ hide'], waits: false },
    other: { changes: ['RSI hide'], waits: true },
  })
})
