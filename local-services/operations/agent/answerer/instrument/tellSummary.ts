// Puts a summary of bars into words. Each function tells one side of it, in one or a few sentences.
import type { BarSummary } from '#local-services/operations/agent/tools/calculateSummary.ts'
import { countBars } from '#local-services/operations/agent/wording/barNames.ts'
import {
  changeText,
  listText,
  moneyText,
  nameIn,
  percentText,
  priceText,
  volumeText,
} from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import type { ResearchTarget } from '#packages/core/agent/Turn.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'

/** The part of a sentence that says which bars are meant. It stands last in English and first elsewhere. */
const RANGES: Record<ResearchTarget['rangeKind'], Texts> = {
  visible: {
    'zh-CN': '图中 {bars}里',
    'zh-TW': '圖中 {bars}裡',
    en: 'over the {bars} on the chart',
    ja: 'チャート上の{bars}で',
    ko: '차트의 {bars} 동안',
  },
  selected: {
    'zh-CN': '选中的 {bars}里',
    'zh-TW': '選取的 {bars}裡',
    en: 'over the {bars} you selected',
    ja: '選択した{bars}で',
    ko: '선택한 {bars} 동안',
  },
  recent: {
    'zh-CN': '最近 {bars}里',
    'zh-TW': '最近 {bars}裡',
    en: 'over the last {bars}',
    ja: '直近の{bars}で',
    ko: '최근 {bars} 동안',
  },
  dates: {
    'zh-CN': '{from} 至 {to} 的 {bars}里',
    'zh-TW': '{from} 至 {to} 的 {bars}裡',
    en: 'over the {bars} from {from} to {to}',
    ja: '{from}から{to}までの{bars}で',
    ko: '{from}부터 {to}까지 {bars} 동안',
  },
}

/**
 * Replaces the wording for dates when there is one bar, where a range from a day to the same day
 * would read oddly.
 */
const ON_DAY: Texts = { 'zh-CN': '{from}', 'zh-TW': '{from}', en: 'on {from}', ja: '{from}に', ko: '{from}에' }

/**
 * The direction is in the verb, and tellMove picks the entry. The flat wording has no place for a
 * percentage.
 */
const MOVES = {
  up: {
    'zh-CN': '{range}，{name}上涨 {percent} 至 {close}{ref}。',
    'zh-TW': '{range}，{name}上漲 {percent} 至 {close}{ref}。',
    en: '{name} rose {percent} to {close} {range} {ref}.',
    ja: '{range}、{name}は{percent}上昇し、{close}です{ref}。',
    ko: '{range} {name} 종목은 {percent} 상승해 {close}입니다{ref}.',
  },
  down: {
    'zh-CN': '{range}，{name}下跌 {percent} 至 {close}{ref}。',
    'zh-TW': '{range}，{name}下跌 {percent} 至 {close}{ref}。',
    en: '{name} fell {percent} to {close} {range} {ref}.',
    ja: '{range}、{name}は{percent}下落し、{close}です{ref}。',
    ko: '{range} {name} 종목은 {percent} 하락해 {close}입니다{ref}.',
  },
  flat: {
    'zh-CN': '{range}，{name}持平于 {close}{ref}。',
    'zh-TW': '{range}，{name}持平於 {close}{ref}。',
    en: '{name} ended unchanged at {close} {range} {ref}.',
    ja: '{range}、{name}は変わらず{close}です{ref}。',
    ko: '{range} {name} 종목은 {close}에서 변동이 없습니다{ref}.',
  },
} satisfies Record<string, Texts>

/**
 * Goes with a move over several bars; tellLastMove leaves it out for a single one.
 */
const LAST_MOVE: Texts = {
  'zh-CN': '最后一根变动 {change}。',
  'zh-TW': '最後一根變動 {change}。',
  en: 'The last bar alone moved {change}.',
  ja: '直近の足だけでは{change}です。',
  ko: '마지막 봉만 보면 {change}입니다.',
}

/**
 * The third is a word from THIRDS, already in the language of the sentence.
 */
const BETWEEN: Texts = {
  'zh-CN': '价格在 {low} 至 {high} 之间波动，最后位于区间{third}。',
  'zh-TW': '價格在 {low} 至 {high} 之間波動，最後位於區間{third}。',
  en: 'It traded between {low} and {high}, and the last price lies in the {third} third of that range.',
  ja: '値幅は{low}〜{high}で、直近の価格はその{third}にあります。',
  ko: '가격은 {low}~{high} 사이에서 움직였고, 마지막 가격은 구간의 {third}에 있습니다.',
}

/** From the bottom up. */
const THIRDS: Texts<[string, string, string]> = {
  'zh-CN': ['下部', '中部', '上部'],
  'zh-TW': ['下部', '中部', '上部'],
  en: ['lower', 'middle', 'upper'],
  ja: ['下部', '中ほど', '上部'],
  ko: ['하단', '중간', '상단'],
}

/**
 * Both lists hold periods, not prices. The entry none is for a summary without averages, which
 * differs from a price that is above or below all of them.
 */
const AVERAGES = {
  above: {
    'zh-CN': '价格高于 {above} 周期均线。',
    'zh-TW': '價格高於 {above} 週期均線。',
    en: 'The price is above its moving average over {above} bars.',
    ja: '価格は{above}本移動平均線を上回っています。',
    ko: '가격은 {above}봉 이동평균선보다 높습니다.',
  },
  below: {
    'zh-CN': '价格低于 {below} 周期均线。',
    'zh-TW': '價格低於 {below} 週期均線。',
    en: 'The price is below its moving average over {below} bars.',
    ja: '価格は{below}本移動平均線を下回っています。',
    ko: '가격은 {below}봉 이동평균선보다 낮습니다.',
  },
  mixed: {
    'zh-CN': '价格高于 {above} 周期均线，低于 {below} 周期均线。',
    'zh-TW': '價格高於 {above} 週期均線，低於 {below} 週期均線。',
    en: 'The price is above its moving average over {above} bars, and below it over {below}.',
    ja: '価格は{above}本移動平均線を上回り、{below}本移動平均線を下回っています。',
    ko: '가격은 {above}봉 이동평균선보다 높고 {below}봉 이동평균선보다 낮습니다.',
  },
  none: {
    'zh-CN': 'K 线太少，还没有均线。',
    'zh-TW': 'K 棒太少，還沒有均線。',
    en: 'There are too few bars for an average.',
    ja: 'ローソク足が少なく、移動平均線はまだありません。',
    ko: '봉이 적어 아직 이동평균선이 없습니다.',
  },
} satisfies Record<string, Texts>

const AVERAGE_VALUES: Texts = {
  'zh-CN': '均线位于：{list}。',
  'zh-TW': '均線位於：{list}。',
  en: 'The averages: {list}.',
  ja: '移動平均線：{list}。',
  ko: '이동평균선: {list}.',
}

/**
 * Here down is the distance from the high and up the distance from the low, each as a change in
 * percent.
 */
const DISTANCES: Texts = {
  'zh-CN': '最后的价格 {close}，距最高 {down}，距最低 {up}。',
  'zh-TW': '最後的價格 {close}，距最高 {down}，距最低 {up}。',
  en: 'The last price of {close} is {down} from the high and {up} from the low.',
  ja: '直近の価格{close}は、高値から{down}、安値から{up}です。',
  ko: '마지막 가격 {close}, 고가 대비 {down}, 저가 대비 {up}입니다.',
}

const EXTREMES: Texts = {
  'zh-CN': '{range}，{name}最高 {high}，最低 {low}{ref}。',
  'zh-TW': '{range}，{name}最高 {high}，最低 {low}{ref}。',
  en: '{name} reached {high} at the highest and {low} at the lowest {range} {ref}.',
  ja: '{range}、{name}の高値は{high}、安値は{low}です{ref}。',
  ko: '{range} {name} 종목의 고가는 {high}, 저가는 {low}입니다{ref}.',
}

/**
 * Names neither the instrument nor its evidence, so it has to follow a sentence that does.
 */
const PRICES: Texts = {
  'zh-CN': '开盘 {open}，最高 {high}，最低 {low}。',
  'zh-TW': '開盤 {open}，最高 {high}，最低 {low}。',
  en: 'Open {open}, high {high}, low {low}.',
  ja: '始値{open}、高値{high}、安値{low}。',
  ko: '시가 {open}, 고가 {high}, 저가 {low}.',
}

const TURNOVER: Texts = {
  'zh-CN': '{range}，{name}成交额为 {amount}{ref}。',
  'zh-TW': '{range}，{name}成交金額為 {amount}{ref}。',
  en: 'The turnover of {name} was {amount} {range} {ref}.',
  ja: '{range}、{name}の売買代金は{amount}です{ref}。',
  ko: '{range} {name} 종목의 거래대금은 {amount}입니다{ref}.',
}

/**
 * The entry last is a second sentence: its "times that" refers to the average told at the end of
 * total, so it cannot stand alone.
 */
const VOLUME = {
  one: {
    'zh-CN': '{range}，{name}成交 {total}{ref}。',
    'zh-TW': '{range}，{name}成交 {total}{ref}。',
    en: '{name} traded {total} {range} {ref}.',
    ja: '{range}、{name}の出来高は{total}です{ref}。',
    ko: '{range} {name} 종목의 거래량은 {total}입니다{ref}.',
  },
  total: {
    'zh-CN': '{range}，{name}共成交 {total}，平均每根 {average}{ref}。',
    'zh-TW': '{range}，{name}共成交 {total}，平均每根 {average}{ref}。',
    en: '{name} traded {total} {range}, {average} a bar on average {ref}.',
    ja: '{range}、{name}の出来高は合計{total}、1本平均{average}です{ref}。',
    ko: '{range} {name} 종목의 거래량은 총 {total}, 봉당 평균 {average}입니다{ref}.',
  },
  last: {
    'zh-CN': '最后一根收盘的K线成交 {last}，是均值的 {ratio} 倍；最多的一根是 {mostRatio} 倍。',
    'zh-TW': '最後一根收盤的K棒成交 {last}，是均值的 {ratio} 倍；最多的一根是 {mostRatio} 倍。',
    en: 'The last closed bar had {last}, {ratio} times that; the busiest had {mostRatio} times as much.',
    ja: '直近に確定した足は{last}で平均の{ratio}倍、最も多い足は{mostRatio}倍です。',
    ko: '마지막으로 마감한 봉은 {last}, 평균의 {ratio}배입니다. 가장 많은 봉은 {mostRatio}배입니다.',
  },
  none: {
    'zh-CN': '{range}，{name}没有成交量数据{ref}。',
    'zh-TW': '{range}，{name}沒有成交量資料{ref}。',
    en: 'There is no volume for {name} {range} {ref}.',
    ja: '{range}、{name}の出来高はありません{ref}。',
    ko: '{range} {name} 종목의 거래량이 없습니다{ref}.',
  },
} satisfies Record<string, Texts>

/**
 * The first three entries differ in what is compared: a day with a day, a day with the average of
 * several, or two daily averages. The entry isOpen is added behind them. Each side carries its own
 * evidence, as ref and refBefore.
 */
const VOLUMES = {
  days: {
    'zh-CN': '{name} {to} 成交 {now}{ref}，前一交易日 {before}{refBefore}，是前一日的 {ratio} 倍。',
    'zh-TW': '{name} {to} 成交 {now}{ref}，前一交易日 {before}{refBefore}，是前一日的 {ratio} 倍。',
    en: '{name} traded {now} on {to} {ref}, and {before} on the trading day before {refBefore}: {ratio} times as much.',
    ja: '{name}の{to}の{measure}は{now}{ref}、前取引日は{before}{refBefore}で、前日の{ratio}倍です。',
    ko: '{name} 종목의 {to} {measure}은 {now}{ref}, 전 거래일은 {before}{refBefore}입니다. 전일의 {ratio}배입니다.',
  },
  dayAmong: {
    'zh-CN': '{name} {to} 成交 {now}{ref}，此前 {count} 个交易日日均 {before}{refBefore}，是其 {ratio} 倍。',
    'zh-TW': '{name} {to} 成交 {now}{ref}，此前 {count} 個交易日日均 {before}{refBefore}，是其 {ratio} 倍。',
    en: '{name} traded {now} on {to} {ref}, {ratio} times the average of the {count} trading days before, which was {before} {refBefore}.',
    ja: '{name}の{to}の{measure}は{now}{ref}で、その前の{count}取引日の平均{before}{refBefore}の{ratio}倍です。',
    ko: '{name} 종목의 {to} {measure}은 {now}{ref}입니다. 직전 {count}거래일 평균은 {before}{refBefore}, 그 {ratio}배입니다.',
  },
  spans: {
    'zh-CN': '{name}自 {from} 起日均成交 {now}{ref}，此前一段日均 {before}{refBefore}，是其 {ratio} 倍。',
    'zh-TW': '{name}自 {from} 起日均成交 {now}{ref}，此前一段日均 {before}{refBefore}，是其 {ratio} 倍。',
    en: '{name} has traded {now} a day since {from} {ref}, and {before} a day in the time before {refBefore}: {ratio} times as much.',
    ja: '{name}の{from}以降の1日平均{measure}は{now}{ref}、その前の期間は{before}{refBefore}で、{ratio}倍です。',
    ko: '{name} 종목의 {from} 이후 일평균 {measure}은 {now}{ref}, 그 이전은 {before}{refBefore}입니다. 그 {ratio}배입니다.',
  },
  isOpen: {
    'zh-CN': '当天还没有收盘。',
    'zh-TW': '當天還沒有收盤。',
    en: 'The day is not over yet.',
    ja: '当日の取引はまだ終わっていません。',
    ko: '당일 거래가 아직 끝나지 않았습니다.',
  },
} satisfies Record<string, Texts>

/** Only these languages name what was traded. */
const MEASURES = {
  volume: { ja: '出来高', ko: '거래량' },
  turnover: { ja: '売買代金', ko: '거래대금' },
}

/** The volumes of a day or of a longer time, and of the one before it. */
export function tellVolumes(now: BarSummary, before: BarSummary, language: Language): string {
  // The later summary goes first; swapping the two would turn the ratio upside down.
  return tellTraded('volume', now, before, language)
}

export function tellTurnovers(now: BarSummary, before: BarSummary, language: Language): string {
  return tellTraded('turnover', now, before, language)
}

/**
 * Compares two summaries by their amounts per bar, so that spans of different lengths can be set
 * side by side. The wording speaks of days, so the bars are expected to be daily ones.
 */
function tellTraded(measure: 'volume' | 'turnover', now: BarSummary, before: BarSummary, language: Language): string {
  const { instrument, barCount } = now
  // These are the amounts of closed bars only, and may be empty when the sole bar is still
  // running.
  const closed = measure === 'volume' ? now.closedVolumes : now.closedTurnovers
  const amountText = (amount: number) =>
    measure === 'volume' ? volumeText(instrument, amount, language) : moneyText(amount, instrument.currency, language)
  const isOfDay = barCount === 1
  // One bar now and one before gives days, one now and 20 before gives dayAmong. Several bars now
  // give spans, however many came before.
  const wording = !isOfDay ? 'spans' : before.barCount === 1 ? 'days' : 'dayAmong'
  // The last day counts with what it has traded so far, which would pull the average of a week down.
  const closedSum = closed.reduce((sum, amount) => sum + amount, 0)
  // With closed days of 100 and 120 and a running day of 10, the average is 220 / 2 = 110, and not
  // 230 / 3. A single day tells its own amount, as barCount is 1. A span without closed bars falls
  // back to everything traded, which also avoids dividing by zero.
  const own = isOfDay || closed.length === 0 ? now[measure] / barCount : closedSum / closed.length
  // The earlier time is averaged over all its bars, with no regard to closed ones.
  const earlier = before[measure] / before.barCount
  // The dates and the name are those of the later summary; from the earlier one only the evidence
  // is needed.
  const { from, to, name, ref } = subjectOf(now, language)
  // The measure is empty outside Japanese and Korean, whose sentences alone have a place for it.
  // If nothing was traded before, a dash stands for the ratio, since there is nothing to divide
  // by.
  const told = fillText(VOLUMES[wording][language], {
    name,
    measure: language === 'ja' || language === 'ko' ? MEASURES[measure][language] : '',
    from,
    to,
    count: before.barCount,
    now: amountText(own),
    before: amountText(earlier),
    ratio: earlier > 0 ? formatFixed(own / earlier, 2) : '—',
    ref,
    refBefore: subjectOf(before, language).ref,
  })
  // A single day without a closed amount is still trading, so its figure may grow. The reader is
  // told, because the ratio compares it with complete days.
  return joinSentences([told, isOfDay && closed.length === 0 ? VOLUMES.isOpen[language] : ''], language)
}

/**
 * Tells the change over all the bars and the close it led to.
 */
export function tellMove(summary: BarSummary, language: Language): string {
  const percent = percentText(summary.changePercent)
  // What rounds to zero has not moved.
  const isFlat = Number.parseFloat(percent) === 0
  // The flat case has to be decided first, on the rounded text. A change of 0.001 that is written
  // as 0.00% would otherwise be told as a rise of zero.
  const move = isFlat ? 'flat' : summary.changePercent > 0 ? 'up' : 'down'
  const close = priceText(summary.instrument, summary.close)
  return fillText(MOVES[move][language], { ...subjectOf(summary, language), percent, close })
}

/**
 * With one bar this would repeat the move of the whole, so the result is empty and joinSentences
 * drops it.
 */
export function tellLastMove({ barCount, lastChangePercent }: BarSummary, language: Language): string {
  return barCount > 1 ? fillText(LAST_MOVE[language], { change: changeText(lastChangePercent) }) : ''
}

export function tellExtremes(summary: BarSummary, language: Language): string {
  const { instrument, high, low } = summary
  const prices = { high: priceText(instrument, high), low: priceText(instrument, low) }
  return fillText(EXTREMES[language], { ...subjectOf(summary, language), ...prices })
}

/** The others beside the close, which `tellMove` tells. */
export function tellPrices({ instrument, open, high, low }: BarSummary, language: Language): string {
  // The order of the destructured names must follow that of the prices in the list.
  const [first, highest, lowest] = [open, high, low].map((price) => priceText(instrument, price))
  return fillText(PRICES[language], { open: first!, high: highest!, low: lowest! })
}

/**
 * Sorts the averages by the side of the close they lie on, and tells their periods. With a close
 * of 100, an MA5 of 98 and an MA20 of 103, the price is above 5 and below 20, which is the mixed
 * wording.
 */
export function tellAverages({ close, averages }: BarSummary, language: Language): string {
  const periodsWhere = (matches: (price: number) => boolean) =>
    averages.filter(({ price }) => matches(price)).map(({ period }) => period)
  // An average equal to the close counts as below the price. The two conditions complement each
  // other, so no period is told twice or lost.
  const [above, below] = [periodsWhere((price) => close >= price), periodsWhere((price) => close < price)]
  // Two empty lists mean that there are no averages, and must be told apart from a price below
  // them all.
  const position = above.length === 0 ? (below.length === 0 ? 'none' : 'below') : below.length === 0 ? 'above' : 'mixed'
  const lists = { above: listText(above, language), below: listText(below, language) }
  return fillText(AVERAGES[position][language], lists)
}

/**
 * Tells the values themselves, where tellAverages tells only positions. Without averages it is
 * empty, as that sentence already says that there are none.
 */
export function tellAverageValues({ instrument, averages }: BarSummary, language: Language): string {
  const list = averages.map(({ period, price }) => `MA${period} ${priceText(instrument, price)}`)
  return list.length > 0 ? fillText(AVERAGE_VALUES[language], { list: listText(list, language) }) : ''
}

export function tellDistances({ instrument, close, high, low }: BarSummary, language: Language): string {
  // Both distances are measured from the extreme, not from the close. With a close of 95, a high
  // of 100 and a low of 80, they are -5 and 18.75 percent.
  const [down, up] = [high, low].map((price) => changeText((close / price - 1) * 100))
  return fillText(DISTANCES[language], { close: priceText(instrument, close), down: down!, up: up! })
}

/**
 * Tells the total and the average per bar, then how the last closed bar and the busiest one
 * compare with that average.
 */
export function tellVolume(summary: BarSummary, language: Language): string {
  const { instrument, volume, barCount, closedVolumes } = summary
  const subject = subjectOf(summary, language)
  // Leaving here for a volume of zero keeps the average below from being zero, which the ratios
  // divide by.
  if (volume === 0) return fillText(VOLUME.none[language], subject)
  const text = (value: number) => volumeText(instrument, value, language)
  // For one bar the total is its average too, and a ratio to itself would say nothing.
  if (barCount === 1) return fillText(VOLUME.one[language], { ...subject, total: text(volume) })
  const closedVolume = closedVolumes.reduce((sum, value) => sum + value, 0)
  // A bar that is still running would pull the average down, so closed bars are preferred. Closed
  // volumes of 100, 300 and 200 average 200: the last is 1.0 times that, the busiest 1.5 times.
  // The total still includes the running bar.
  const average = closedVolume > 0 ? closedVolume / closedVolumes.length : volume / barCount
  const total = fillText(VOLUME.total[language], { ...subject, total: text(volume), average: text(average) })
  // Without closed volume there is no last closed bar to compare. This also keeps the lines below
  // from an empty list.
  if (closedVolume === 0) return total
  const last = closedVolumes.at(-1)!
  const ratios = { ratio: ratioText(last / average), mostRatio: ratioText(Math.max(...closedVolumes) / average) }
  return joinSentences([total, fillText(VOLUME.last[language], { last: text(last), ...ratios })], language)
}

/**
 * Unlike the volume, the turnover is told as one sum, without an average, and an amount of zero is
 * told as it is.
 */
export function tellTurnoverOf(summary: BarSummary, language: Language): string {
  const amount = moneyText(summary.turnover, summary.instrument.currency, language)
  return fillText(TURNOVER[language], { ...subjectOf(summary, language), amount })
}

export function tellRange({ instrument, close, high, low }: BarSummary, language: Language): string {
  // Without a spread the position within it would be zero divided by zero.
  if (high === low) return ''
  // Places the close on a scale from 0 to 3 and cuts it to an index. With a low of 10, a high of
  // 40 and a close of 25, that is 1.5, so the middle. A close at the high gives 3, which the
  // minimum brings back to the upper third.
  const third = THIRDS[language][Math.min(2, Math.floor(((close - low) / (high - low)) * 3))]!
  return fillText(BETWEEN[language], { low: priceText(instrument, low), high: priceText(instrument, high), third })
}

/** What every first sentence names: the instrument, the bars, and the evidence that its figures were read from. */
export function subjectOf({ instrument, target, evidence, barCount }: BarSummary, language: Language) {
  // The exact name decides below whether a space follows it in Chinese.
  const name = nameIn(instrument, language)
  const { schedule } = instrument
  // The end of a coin's day is the next date already.
  const days = [target.fromMs, barCount === 1 ? target.fromMs : target.toMs]
  // The instrument's own schedule says which trading day a moment belongs to. For a single bar
  // both dates come from its start and are equal.
  const [from, to] = days.map((ms) => dateKeyOfDay(schedule.dayOfDailyBar(ms)))
  // Only bars asked for by date get the short wording; a single visible, selected or recent bar
  // keeps that of its kind.
  const range = target.rangeKind === 'dates' && barCount === 1 ? ON_DAY : RANGES[target.rangeKind]
  const bars = countBars(barCount, target.interval, language)
  // Chinese puts a space between its own characters and Latin ones.
  const needsSpace = language.startsWith('zh') && /[\w)]$/.test(name)
  // The tellers spread these into their templates, each of which names just the parts it needs.
  // The range is filled here already, so it goes into a sentence as finished text.
  return {
    from: from!,
    to: to!,
    name: needsSpace ? `${name} ` : name,
    range: fillText(range[language], { bars, from: from!, to: to! }),
    ref: `[${evidence.id}]`,
  }
}

/**
 * One decimal is enough beside an average; tellTraded, where the ratio is the main figure, uses
 * two.
 */
function ratioText(ratio: number): string {
  return formatFixed(ratio, 1)
}

/**
 * Empty sentences are dropped first, so a teller with nothing to say returns an empty string and
 * leaves no stray space. English and Korean need a space between sentences; Chinese and Japanese
 * run on after their full-width stop.
 */
export function joinSentences(sentences: string[], language: Language): string {
  return sentences.filter(Boolean).join(language === 'en' || language === 'ko' ? ' ' : '')
}
