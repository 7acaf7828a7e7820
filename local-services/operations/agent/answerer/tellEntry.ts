/*
 * Turns the data that another screen attached to a question into a short list of labelled lines in
 * the reader's language. A table gives, for each kind of entry, which places in the data are told,
 * in what order and in what form. tellEntry first adds a few derived fields to a copy of the data,
 * then reads each path, formats what it finds and drops the lines that come out empty. Absent or
 * unusable fields therefore shorten the list instead of breaking it. No state is kept between
 * calls.
 */
import { changeText } from '#local-services/operations/agent/wording/figures.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import type { EntryData, EntryKind } from '#packages/core/agent/TurnRequest.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatPlainNumber } from '#packages/core/numbers/decimals.ts'
import { formatMagnitude } from '#packages/core/numbers/magnitudes.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'

/**
 * Caps text values alone, such as titles and error messages; numbers are never cut.
 */
const MAX_VALUE_LENGTH = 120
/**
 * The 'plain' form serves counts and line numbers as well as prices, so this limit holds for them
 * too.
 */
const PRICE_DECIMALS = 8

const INTRO: Texts = {
  'zh-CN': '提问附带的数据：',
  'zh-TW': '提問附帶的資料：',
  en: 'This came with the question:',
  ja: '質問に添えられたデータ：',
  ko: '질문에 첨부된 데이터:',
}

const LINE: Texts = {
  'zh-CN': '{label}：{value}',
  'zh-TW': '{label}：{value}',
  en: '{label}: {value}',
  ja: '{label}：{value}',
  ko: '{label}: {value}',
}

/**
 * `satisfies` keeps the exact keys, so a row in the tables below that names an unknown label
 * doesn't compile.
 */
const LABELS = {
  title: { 'zh-CN': '标题', 'zh-TW': '標題', en: 'Title', ja: 'タイトル', ko: '제목' },
  source: { 'zh-CN': '来源', 'zh-TW': '來源', en: 'Source', ja: '出典', ko: '출처' },
  alert: { 'zh-CN': '预警', 'zh-TW': '警示', en: 'Alert', ja: 'アラート', ko: '시세 알림' },
  instrument: { 'zh-CN': '标的', 'zh-TW': '標的', en: 'Instrument', ja: '銘柄', ko: '종목' },
  price: { 'zh-CN': '价格', 'zh-TW': '價格', en: 'Price', ja: '価格', ko: '가격' },
  change: { 'zh-CN': '涨跌幅', 'zh-TW': '漲跌幅', en: 'Change %', ja: '騰落率', ko: '등락률' },
  turnover: { 'zh-CN': '成交额', 'zh-TW': '成交金額', en: 'Turnover', ja: '売買代金', ko: '거래대금' },
  trades: { 'zh-CN': '交易次数', 'zh-TW': '交易次數', en: 'Trades', ja: '取引回数', ko: '거래 횟수' },
  return: { 'zh-CN': '收益率', 'zh-TW': '報酬率', en: 'Return', ja: '収益率', ko: '수익률' },
  holding: {
    'zh-CN': '买入持有收益率',
    'zh-TW': '買進持有報酬率',
    en: 'Return of buying and holding',
    ja: '買い持ちの収益率',
    ko: '매수 후 보유 수익률',
  },
  winRate: { 'zh-CN': '胜率', 'zh-TW': '勝率', en: 'Win rate', ja: '勝率', ko: '승률' },
  drawdown: {
    'zh-CN': '最大回撤',
    'zh-TW': '最大回撤',
    en: 'Max drawdown',
    ja: '最大ドローダウン',
    ko: '최대 낙폭',
  },
  entry: { 'zh-CN': '入场', 'zh-TW': '進場', en: 'Entry', ja: 'エントリー', ko: '진입' },
  exit: { 'zh-CN': '出场', 'zh-TW': '出場', en: 'Exit', ja: 'エグジット', ko: '청산' },
  result: { 'zh-CN': '盈亏', 'zh-TW': '損益', en: 'P&L', ja: '損益', ko: '손익' },
  bars: { 'zh-CN': '持仓K线数', 'zh-TW': '持倉K棒數', en: 'Bars held', ja: '保有本数', ko: '보유 봉 수' },
  warning: { 'zh-CN': '注意', 'zh-TW': '注意', en: 'Note', ja: '注意', ko: '주의' },
  reason: { 'zh-CN': '原因', 'zh-TW': '原因', en: 'Reason', ja: '理由', ko: '이유' },
  consistency: {
    'zh-CN': '样本外一致性（满分 100）',
    'zh-TW': '樣本外一致性（滿分 100）',
    en: 'Consistency on unseen bars (of 100)',
    ja: '未使用データでの一貫性（100点満点）',
    ko: '미사용 봉에서의 일관성(100점 만점)',
  },
  script: { 'zh-CN': '脚本', 'zh-TW': '腳本', en: 'Script', ja: 'スクリプト', ko: '스크립트' },
  line: { 'zh-CN': '行', 'zh-TW': '行', en: 'Line', ja: '行', ko: '줄' },
  error: { 'zh-CN': '错误', 'zh-TW': '錯誤', en: 'Error', ja: 'エラー', ko: '오류' },
  unseen: {
    'zh-CN': '样本外（未参与挑选的K线）',
    'zh-TW': '樣本外（未參與挑選的K棒）',
    en: 'On unseen bars',
    ja: '未使用データでの結果',
    ko: '미사용 봉에서의 결과',
  },
  searched: {
    'zh-CN': '样本内（挑选参数所用的K线）',
    'zh-TW': '樣本內（挑選參數所用的K棒）',
    en: 'On the bars that were searched',
    ja: '値の選択に使ったデータでの結果',
    ko: '값을 고른 봉에서의 결과',
  },
} satisfies Record<string, Texts>

/** The button has the name that it bears in the optimizer. */
const UNTESTED: Texts = {
  'zh-CN': '以下数字来自挑选参数所用的K线。优化中的「开始验证」会用其他K线检验。',
  'zh-TW': '以下數字來自挑選參數所用的K棒。最佳化中的「開始驗證」會用其他K棒檢驗。',
  en: 'These figures are of the very bars that were searched. "Validate" in the optimizer tests others.',
  ja: '以下は値の選択に使ったデータでの数字です。最適化の「検証を開始」で別のデータを試せます。',
  ko: '아래 수치는 값을 고른 봉에서 나온 것입니다. 최적화의 ‘검증 시작’은 다른 봉으로 검증합니다.',
}

/**
 * How a value that is no string gets its text. 'run' expects a record of figures and makes one
 * line of it, while the others expect a finite number.
 */
type Form = 'plain' | 'percent' | 'change' | 'amount' | 'run'

/** What is told of one backtest in a single line. */
const RUN_FIGURES: [label: keyof typeof LABELS, field: string, form: Form][] = [
  ['return', 'totalReturnPct', 'change'],
  ['winRate', 'winRatePct', 'percent'],
  ['drawdown', 'maxDrawdownPct', 'percent'],
  ['trades', 'totalTrades', 'plain'],
]

/** What is told of each kind, by its place in the data. A kind without a row tells nothing. */
const FIELDS: Partial<Record<EntryKind, [label: keyof typeof LABELS, path: string, form?: Form][]>> = {
  news: [
    ['title', 'title'],
    ['source', 'source'],
  ],
  alert_trigger: [
    ['alert', 'name'],
    ['instrument', 'symbol.code'],
    ['price', 'triggerPrice'],
  ],
  market_row: [
    ['instrument', 'symbol.code'],
    ['price', 'quote.price'],
    ['change', 'quote.changePct', 'change'],
    ['turnover', 'quote.amount', 'amount'],
  ],
  backtest: [
    ['instrument', 'symbol.code'],
    ['warning', 'warning'],
    ['trades', 'metrics.totalTrades'],
    ['return', 'metrics.totalReturnPct', 'change'],
    ['holding', 'metrics.buyHoldReturnPct', 'change'],
    ['winRate', 'metrics.winRatePct', 'percent'],
    ['drawdown', 'metrics.maxDrawdownPct', 'percent'],
    ['reason', 'zeroTrade.summary'],
    ['entry', 'focus.entryPrice'],
    ['exit', 'focus.exitPrice'],
    ['result', 'focus.returnPct', 'change'],
    ['bars', 'focus.holdingBars'],
  ],
  optimization: [
    ['unseen', 'walkForward.outOfSample', 'run'],
    ['consistency', 'walkForward.consistency'],
    ['warning', 'untested'],
    ['searched', 'best', 'run'],
    ['script', 'script.title'],
    ['instrument', 'symbol.code'],
    ['warning', 'warning'],
  ],
  script: [
    ['script', 'script.title'],
    ['line', 'focus.line'],
    ['error', 'focus.message'],
  ],
}

/** These results are the page's own. The words of a question about them would lead to other figures of the same name. */
const WHOLE_ANSWERS: readonly EntryKind[] = ['backtest', 'optimization', 'script']

/**
 * Goes by the kind alone, so it is true even for data in which tellEntry finds nothing to tell.
 */
export function isWholeAnswer({ kind }: EntryData): boolean {
  return WHOLE_ANSWERS.includes(kind)
}

/** Restates what another screen has sent along. Nothing is worked out anew, so both say the same. */
export function tellEntry(data: EntryData, language: Language): string {
  // Set for every kind without a walk-forward result, but only the optimization row reads it.
  // There it stands before 'searched', so that the caution comes ahead of the figures it is about.
  const untested = data['walkForward'] ? undefined : UNTESTED[language]
  // The derived fields come after the spread and so replace fields of the same name in the data,
  // even with undefined. Of several warnings, the first alone is told.
  const told = { ...data, focus: focusOf(data), warning: listOf(data['warnings'])[0], untested }
  // The test is on the finished text and not on the value, so a backtest with 0 trades keeps its
  // line, while a missing count gives an empty text and loses it.
  const lines = (FIELDS[data.kind] ?? []).flatMap(([label, path, form = 'plain']) => {
    const value = valueText(readPath(told, path), form, language)
    return value ? `- ${fillText(LINE[language], { label: LABELS[label][language], value })}` : []
  })
  // The introduction never stands alone: with no lines the result is an empty string.
  return lines.length > 0 ? [INTRO[language], ...lines].join('\n') : ''
}

/** What the question is about within its data: one trade, or the first error. */
function focusOf({ trades, errors }: EntryData): unknown {
  // With focusN 3 this finds the row whose own `n` is 3, wherever it stands in the list. If no row
  // has it, the focus is undefined and the entry, exit, result and bars lines drop out. The errors
  // are consulted only when focusN is undefined.
  const { rows, focusN } = fieldsOf(trades)
  return focusN === undefined ? listOf(errors)[0] : listOf(rows).find((row) => fieldsOf(row)['n'] === focusN)
}

function readPath(data: EntryData, path: string): unknown {
  // 'symbol.code' takes `symbol` from the data, then `code` from that. Each step goes through
  // fieldsOf because the values are of unknown shape.
  return path.split('.').reduce<unknown>((value, field) => fieldsOf(value)[field], data)
}

function valueText(value: unknown, form: Form, language: Language): string {
  // Strings are handled before the form is looked at, so a figure sent as text is told as it came,
  // without a sign or unit added. The length is measured on what plainText leaves.
  if (typeof value === 'string') {
    return cutText(plainText(value), MAX_VALUE_LENGTH)
  }
  if (form === 'run') {
    // Calls valueText once more for each figure. This goes no deeper than one level, because no
    // row of RUN_FIGURES has the form 'run'.
    const figures = RUN_FIGURES.map(([label, field, ownForm]) => {
      const text = valueText(fieldsOf(value)[field], ownForm, language)
      return text && `${LABELS[label][language]} ${text}`
    })
    // Figures without a text are left out along with their labels. If none is left, the joined
    // text is empty and tellEntry drops the whole line.
    return figures.filter(Boolean).join(' · ')
  }
  // Stops undefined, null, NaN and infinities here, so the formatters below get real numbers only.
  if (!isFiniteNumber(value)) return ''
  switch (form) {
    case 'plain':
      return formatPlainNumber(value, PRICE_DECIMALS)
    case 'percent':
      // The value is in percent already: 0.5 means half a percent, and multiplying by 100 would be
      // wrong.
      return `${formatPlainNumber(value, 2)}%`
    case 'change':
      return changeText(value)
    case 'amount':
      return formatMagnitude(value, language)
  }
}
