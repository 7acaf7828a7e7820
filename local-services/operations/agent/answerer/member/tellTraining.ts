/*
 * Turns the trades of a finished training question into short sentences in the user's language.
 * The data is first reduced to well-formed trades, which are then ranked by result and filtered
 * once for each kind of remark. Every remark takes its text from one table and contributes a line
 * only when its condition holds. Without a usable trade a plain sentence is returned, and
 * otherwise a bulleted list.
 */
import { changeText, listText } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatPlainNumber } from '#packages/core/numbers/decimals.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import type { EvaluatedTrade } from '#packages/core/training/TrainingEvaluation.ts'

/** A loss this far beyond the planned one is more than fees and rounding. */
const OVERRUN = 1.1
/** A winner that gave back more than half of its best moment is worth a word. */
const KEPT_WELL = 0.5

/**
 * The names in braces must be the same in all five languages, as a sentence is filled with one set
 * of values whatever the language.
 */
const SENTENCES = {
  noTrade: {
    'zh-CN': '这道题没有成交的交易，所以没有可以评价的内容。',
    'zh-TW': '這道題沒有成交的交易，所以沒有可以評價的內容。',
    en: 'No trade was made in this question, so there is nothing to compare.',
    ja: 'この問題では取引が成立していないため、比べられるものがありません。',
    ko: '이 문제에서는 체결된 거래가 없어 비교할 내용이 없습니다.',
  },
  best: {
    'zh-CN': '成绩主要来自第 {n} 笔，账户 {pct}。',
    'zh-TW': '成績主要來自第 {n} 筆，帳戶 {pct}。',
    en: 'Trade {n} made the result: {pct} of the account.',
    ja: '成績を作ったのは取引{n}で、口座の{pct}です。',
    ko: '성과를 만든 것은 {n}번 거래로, 계좌의 {pct}입니다.',
  },
  worst: {
    'zh-CN': '拖累最大的是第 {n} 笔，账户 {pct}。',
    'zh-TW': '拖累最大的是第 {n} 筆，帳戶 {pct}。',
    en: 'Trade {n} cost the most: {pct} of the account.',
    ja: '最も足を引っ張ったのは取引{n}で、口座の{pct}です。',
    ko: '가장 크게 깎은 것은 {n}번 거래로, 계좌의 {pct}입니다.',
  },
  nearStop: {
    'zh-CN': '第 {list} 笔的止损距离小于一个平均真实波幅，其中 {hit} 笔被触发。',
    'zh-TW': '第 {list} 筆的停損距離小於一個平均真實區間，其中 {hit} 筆被觸發。',
    en: 'Stops nearer than one average true range: trade {list}. {hit} of them hit.',
    ja: '損切りがATRの1倍より近かったのは取引{list}で、うち{hit}回が約定しました。',
    ko: '손절이 평균 진폭 1배보다 가까웠던 거래: {list}번. 그중 {hit}번이 체결되었습니다.',
  },
  kept: {
    'zh-CN': '第 {n} 笔最多曾盈利 {best}，最后保留了其中的 {share}。',
    'zh-TW': '第 {n} 筆最多曾獲利 {best}，最後保留了其中的 {share}。',
    en: 'Trade {n} was up {best} at its best moment and kept {share} of that.',
    ja: '取引{n}は最大で{best}の含み益があり、そのうち{share}を確保しました。',
    ko: '{n}번 거래는 최대 {best}까지 올랐고 그중 {share}를 지켰습니다.',
  },
  overrun: {
    'zh-CN': '第 {n} 笔亏损是计划风险的 {times} 倍。',
    'zh-TW': '第 {n} 筆虧損是計劃風險的 {times} 倍。',
    en: 'Trade {n} lost {times} times what its plan risked.',
    ja: '取引{n}の損失は、プランのリスクの{times}倍でした。',
    ko: '{n}번 거래의 손실은 계획한 위험의 {times}배였습니다.',
  },
  moved: {
    'zh-CN': '入场后改动过止损或止盈：第 {list} 笔。',
    'zh-TW': '進場後改動過停損或停利：第 {list} 筆。',
    en: 'Exits moved after the entry: trade {list}.',
    ja: 'エントリー後に損切りか利確を動かした取引：{list}。',
    ko: '진입 후 손절이나 익절을 옮긴 거래: {list}번.',
  },
  unfilled: {
    'zh-CN': '从未成交的委托：第 {list} 回合。',
    'zh-TW': '從未成交的委託：第 {list} 回合。',
    en: 'Orders that never filled: round {list}.',
    ja: '約定しなかった注文：ラウンド{list}。',
    ko: '체결되지 않은 주문: {list}라운드.',
  },
} satisfies Record<string, Texts>

/** Compares the figures of a finished question. Each sentence names its trades, and none gives an opinion. */
export function tellTraining({ question }: EntryData, language: Language): string {
  const { trades: given, unfilledRounds } = fieldsOf(question)
  // Malformed entries are dropped one by one, so a single bad trade doesn't cost the user the
  // rest.
  const trades = listOf(given).filter(isTrade)
  const say = (name: keyof typeof SENTENCES, values: Record<string, string | number> = {}) =>
    fillText(SENTENCES[name][language], values)
  const numbers = (list: readonly number[]) => listText(list.map(String), language)
  const unfilled = listOf(unfilledRounds).filter(isFiniteNumber)
  // Built before the early return, because orders can stay unfilled in a question without any
  // trade.
  const unfilledLine = unfilled.length > 0 ? [say('unfilled', { list: numbers(unfilled) })] : []
  if (trades.length === 0) return [say('noTrade'), ...unfilledLine].join('\n\n')

  // The sort is stable and works on a copy: among equal results the earliest trade is the best and
  // the latest the worst, while the remarks below keep the given order.
  const byResult = trades.toSorted((a, b) => resultOf(b) - resultOf(a))
  // Both exist, since the list isn't empty here. A single trade is best and worst at once, but its
  // result can't be above and below zero, so it is told once.
  const [best, worst] = [byResult[0]!, byResult.at(-1)!]
  // A trade that lacks either figure is left out rather than counted as near.
  const near = trades.filter(({ stopPct, atrPct }) => stopPct !== undefined && atrPct !== undefined && stopPct < atrPct)
  const moved = trades.filter(({ ops }) => listOf(ops).some((op) => fieldsOf(op)['kind'] === 'amend'))
  // The order here is the order of the bullets. For the share that was kept, a gain above zero and
  // below half of the best moment means that the best moment is above zero too, so the division
  // holds: 1 of 6 gives 17%. A trade without a realized R counts as 0 and is never an overrun,
  // while −1.5 is told as 1.5 times.
  const lines = [
    ...(resultOf(best) > 0 ? [say('best', { n: best.n, pct: changeText(resultOf(best)) })] : []),
    ...(resultOf(worst) < 0 ? [say('worst', { n: worst.n, pct: changeText(resultOf(worst)) })] : []),
    ...(near.length > 0
      ? [
          say('nearStop', {
            list: numbers(near.map(({ n }) => n)),
            hit: near.filter(({ exit }) => exit.reason === 'stop').length,
          }),
        ]
      : []),
    ...trades
      .filter(({ returnPct, mfePct }) => returnPct > 0 && returnPct < mfePct * KEPT_WELL)
      .map(({ n, returnPct, mfePct }) =>
        say('kept', { n, best: changeText(mfePct), share: `${formatPlainNumber((returnPct / mfePct) * 100, 0)}%` }),
      ),
    ...trades
      .filter(({ realizedR = 0 }) => realizedR < -OVERRUN)
      .map(({ n, realizedR = 0 }) => say('overrun', { n, times: formatPlainNumber(-realizedR, 1) })),
    ...(moved.length > 0 ? [say('moved', { list: numbers(moved.map(({ n }) => n)) })] : []),
    ...unfilledLine,
  ]
  // A result of nothing, neither won nor lost, is one too.
  const told = lines.length > 0 ? lines : [say('best', { n: best.n, pct: changeText(resultOf(best)) })]
  return told.map((line) => `- ${line}`).join('\n')
}

/**
 * Ranking and printed percentage both come from here, so they can't disagree. An account return of
 * 0 is kept, as only a missing one falls back to the trade's own.
 */
function resultOf({ accountReturnPct, returnPct }: EvaluatedTrade): number {
  return accountReturnPct ?? returnPct
}

/** The page has sent it, so it is read like anything else from outside. */
function isTrade(value: unknown): value is EvaluatedTrade {
  // Checks what the sentences read without a fallback: the number, the two percentages and an exit
  // whose reason can be looked up. Null needs its own test, as its type is "object" too.
  const { n, returnPct, mfePct, exit } = fieldsOf(value)
  return (
    isFiniteNumber(n) &&
    isFiniteNumber(returnPct) &&
    isFiniteNumber(mfePct) &&
    exit !== null &&
    typeof exit === 'object'
  )
}
