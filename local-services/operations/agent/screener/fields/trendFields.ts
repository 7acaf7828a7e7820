/*
 * Declares the screener's conditions on averages, momentum and price bands as data, together with
 * the readers that work out their values. Most of the numeric fields spread the result of
 * `readLine` into themselves; its callback asks the bars for an indicator and picks one line by
 * name. `indicatorLine` wraps that for the fields which `momentum` and `band` build. The order of
 * the averages and the ATR share go to the daily bars of a `StockDay` themselves, because they
 * combine several figures into one.
 */
import { type Texts, sameText, text } from '#local-services/operations/api/languages.ts'
import type { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import {
  lastOf,
  percent,
  PERCENT,
  PERIOD,
  readLine,
  type FieldParameter,
  type NumberField,
  type StockField,
} from './Field.ts'

const AVERAGES = [5, 10, 20, 30, 60, 120, 250]

/**
 * Lengths run from 2 to 250 unless a caller gives another minimum, and the longest of `AVERAGES`
 * sits exactly on that maximum. `MACD` spreads the result to put its own labels in place of the
 * general one.
 */
const period = (usual: number, min = 2): FieldParameter => ({ label: PERIOD, usual, min, max: 250 })

/** A line of one of the chart's indicators. `named` gives the parameters their names in the indicator. */
function indicatorLine(
  type: string,
  line: string,
  named: (parameters: readonly number[]) => Record<string, number | number[]>,
): Pick<NumberField, 'line' | 'read'> {
  // One indicator can hold several lines, such as the upper, middle and lower ones of BOLL, so its
  // result is indexed by name. A name it does not hold gives an empty series instead of an error.
  return readLine((bars, parameters) => bars.indicator(type, named(parameters))[line] ?? [])
}

function momentum(
  id: string,
  label: string,
  [type, line]: readonly [type: string, line: string],
  { parameters, names, aliases }: { parameters: readonly FieldParameter[]; names: readonly string[]; aliases?: string },
): NumberField {
  // Names and values pair up by position, so `names` must follow the order of `parameters`. The
  // usual MACD lengths 12, 26 and 9 become `{ fast: 12, slow: 26, signal: 9 }`. Swapping two names
  // would still run, but with the lengths exchanged.
  const named = (values: readonly number[]) => Object.fromEntries(names.map((name, place) => [name, values[place]!]))
  return {
    id,
    label: sameText(label),
    ...(aliases && { aliases }),
    place: 'momentum',
    kind: 'number',
    parameters,
    ...indicatorLine(type, line, named),
  }
}

/**
 * The DIF, DEA and histogram fields share this, so they start from the same lengths. Each label
 * stands after the spread, since the later key wins.
 */
const MACD = {
  parameters: [
    { ...period(12), label: text('快线', '快線', 'Fast', '短期', '단기') },
    { ...period(26), label: text('慢线', '慢線', 'Slow', '長期', '장기') },
    { ...period(9), label: text('信号', '訊號', 'Signal', 'シグナル', '시그널') },
  ],
  names: ['fast', 'slow', 'signal'],
}
const KDJ = { parameters: [period(9)], names: ['period'] }

function band(id: string, label: Texts, line: string, aliases: string): NumberField {
  return {
    id,
    label,
    aliases,
    place: 'band',
    kind: 'number',
    isPrice: true,
    parameters: [period(20)],
    ...indicatorLine('BOLL', line, ([length]) => ({ period: length! })),
  }
}

/** Whether the averages of 5, 10, 20 and 60 days lie in their order, the shortest on top or at the bottom. */
function orderOfAverages(stock: StockDay): string | undefined {
  const lines = stock.on('1d').indicator('MA', { periods: [5, 10, 20, 60] })
  // The values are kept from the shortest average to the longest, which the comparison of
  // neighbours below depends on.
  const values = [5, 10, 20, 60].map((length) => lastOf(lines[`ma${length}`] ?? []))
  // One missing average leaves the order unknown, which is not the same as mixed.
  if (!values.every((value) => value !== undefined)) return undefined
  // Each value is taken from the one of the next shorter average, and the sign turns the direction
  // round. Averages of 12, 11, 10 and 9 differ by 1 each time and count as rising. With 12, 12, 10
  // and 9 the first difference is 0, which fails for either sign, so they are mixed.
  const isOrdered = (sign: number) =>
    values.every((value, place) => place === 0 || sign * (values[place - 1]! - value) > 0)
  if (isOrdered(1)) return 'rising'
  return isOrdered(-1) ? 'falling' : 'mixed'
}

export const TREND_FIELDS: readonly StockField[] = [
  {
    id: 'ma',
    label: text('均线', '均線', 'Moving average', '移動平均', '이동평균'),
    aliases:
      '{n}日均线|{n}日均線|{n}日线|{n}日線|{n}日均价|{n}日均價|{n}日移动平均|MA{n}|{n}-day average|{n} day average|{n}-day moving average|{n}-day MA|{n}-day SMA|{n}日移動平均|{n}일 이동평균',
    place: 'average',
    kind: 'number',
    isPrice: true,
    parameters: [period(20)],
    screened: {
      prefix: 'ma',
      values: AVERAGES,
      label: text('{n} 日均线', '{n} 日均線', '{n}-day average', '{n}日移動平均', '{n}일 이동평균'),
    },
    ...readLine((bars, [length]) => bars.indicator('MA', { periods: [length!] })[`ma${length}`] ?? []),
  },
  {
    id: 'ema',
    label: text('指数均线', '指數均線', 'Exponential average', '指数平滑移動平均', '지수이동평균'),
    aliases: 'EMA{n}|{n}日指数均线|{n}日指數均線|{n}-day exponential average',
    place: 'average',
    kind: 'number',
    isPrice: true,
    parameters: [period(20)],
    screened: { prefix: 'ema', values: [], label: sameText('EMA {n}') },
    ...readLine((bars, [length]) => bars.indicator('EMA', { periods: [length!] })[`ema${length}`] ?? []),
  },
  {
    id: 'maOrder',
    label: text('均线排列', '均線排列', 'Order of the averages', '移動平均の並び', '이동평균 배열'),
    note: text(
      '5、10、20、60 日均线',
      '5、10、20、60 日均線',
      'Of 5, 10, 20 and 60 days',
      '5・10・20・60日',
      '5·10·20·60일',
    ),
    place: 'average',
    kind: 'state',
    states: {
      rising: text('多头排列', '多頭排列', 'Shortest on top', '短期が上', '정배열'),
      falling: text('空头排列', '空頭排列', 'Shortest at the bottom', '短期が下', '역배열'),
      mixed: text('交错', '交錯', 'Mixed', '混在', '혼조'),
    },
    read: orderOfAverages,
  },
  momentum('macdDif', 'MACD DIF', ['MACD', 'dif'], { ...MACD, aliases: 'DIF' }),
  momentum('macdDea', 'MACD DEA', ['MACD', 'dea'], { ...MACD, aliases: 'DEA' }),
  momentum('macdHist', 'MACD', ['MACD', 'histogram'], { ...MACD, aliases: 'MACD柱|MACD histogram' }),
  momentum('rsi', 'RSI', ['RSI', 'rsi'], { parameters: [period(14)], names: ['period'], aliases: 'RSI{n}' }),
  momentum('kdjK', 'KDJ K', ['KDJ', 'k'], { ...KDJ, aliases: 'K值' }),
  momentum('kdjD', 'KDJ D', ['KDJ', 'd'], { ...KDJ, aliases: 'D值' }),
  momentum('kdjJ', 'KDJ J', ['KDJ', 'j'], { ...KDJ, aliases: 'J值' }),
  band(
    'bollUpper',
    text('布林上轨', '布林上軌', 'Upper Bollinger band', 'ボリンジャー上限', '볼린저 상단'),
    'upper',
    '布林带上轨|上轨|上軌|BOLL上轨|BOLL上軌|upper BOLL band',
  ),
  band(
    'bollMiddle',
    text('布林中轨', '布林中軌', 'Middle Bollinger band', 'ボリンジャー中央', '볼린저 중단'),
    'middle',
    '布林带中轨|中轨|中軌|BOLL中轨|BOLL中軌|middle BOLL band',
  ),
  band(
    'bollLower',
    text('布林下轨', '布林下軌', 'Lower Bollinger band', 'ボリンジャー下限', '볼린저 하단'),
    'lower',
    '布林带下轨|下轨|下軌|BOLL下轨|BOLL下軌|lower BOLL band',
  ),
  {
    id: 'atrPct',
    label: text('ATR 占价格', 'ATR 占價格', 'ATR of the price', '価格に対するATR', '가격 대비 ATR'),
    aliases: 'ATR|波动率|波動率|volatility',
    unit: PERCENT,
    place: 'band',
    kind: 'percent',
    parameters: [period(14)],
    // The ATR is an amount of price, so only its share of the last price compares between stocks:
    // 0.5 on a price of 20 is 2.5 percent. NaN stands in for a missing ATR and keeps the result
    // from looking like a real figure.
    read: (stock, [length]) =>
      percent(lastOf(stock.on('1d').indicator('ATR', { period: length! })['atr'] ?? []) ?? NaN, stock.quote.last),
  },
]
