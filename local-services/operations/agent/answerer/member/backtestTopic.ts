// Questions about what a strategy of the user's would have earned.
import {
  findStrategy,
  hasStrategy,
  readScripts,
  strategiesOf,
  type StrategyRun,
} from '#local-services/operations/agent/tools/runStrategy.ts'
import { changeText, nameIn, percentText } from '#local-services/operations/agent/wording/figures.ts'
import { problemText } from '#local-services/operations/agent/wording/problemText.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { whyByRules } from '#local-services/operations/agent/wording/whyByRules.ts'
import { fillText, joinList, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { TRADE_DIRECTIONS, type BacktestTradeDirection } from '#pine/backtest/BacktestConfig.ts'
import { readScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { dateWordsIn, withoutDates } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { namesInQuestion } from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import { readyScriptFor } from './scriptCommand.ts'
import { tellRisk } from '#local-services/operations/agent/answerer/instrument/riskFigures.ts'
import { withHistory } from '#local-services/operations/agent/answerer/suits.ts'
import { findTimeframe } from '#local-services/operations/agent/answerer/question/dates/timeframesInQuestion.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'
import { joinSentences } from '#local-services/operations/agent/answerer/instrument/tellSummary.ts'
import { mentionedIn } from '#local-services/operations/agent/answerer/question/typedQuestion.ts'

const MAX_OFFERED = 3
/**
 * Offered as follow-ups when there is neither a matching ready strategy nor a saved one to name.
 */
const READY_NAMES = ['MACD', 'RSI', 'KDJ']

/**
 * The keys are the possible statuses of a run, and tellResult picks the sentence by them. Each
 * sentence has only the placeholders that make sense for its status.
 */
const RESULT = {
  completed: {
    'zh-CN':
      '「{title}」在{name}上的收益率为 {total}，同期买入持有为 {holding}；最大回撤 {drawdown}，共 {count} 笔交易 {ref}。',
    'zh-TW':
      '「{title}」在{name}上的報酬率為 {total}，同期買進持有為 {holding}；最大回撤 {drawdown}，共 {count} 筆交易 {ref}。',
    en: '"{title}" would have returned {total} on {name}, against {holding} for holding it. Its largest drawdown was {drawdown}; trades: {count} {ref}.',
    ja: '「{title}」を{name}で動かした場合の収益率は{total}、買い持ちは{holding}です。最大ドローダウンは{drawdown}、取引は{count}回です {ref}。',
    ko: "'{title}' 전략의 {name} 수익률은 {total}, 매수 후 보유는 {holding}입니다. 최대 낙폭 {drawdown}, 거래 {count}회 {ref}.",
  },
  no_trades: {
    'zh-CN': '「{title}」在{name}上没有产生交易 {ref}。',
    'zh-TW': '「{title}」在{name}上沒有產生交易 {ref}。',
    en: '"{title}" made no trade on {name} {ref}.',
    ja: '「{title}」は{name}で取引がありませんでした {ref}。',
    ko: "'{title}' 전략은 {name} 종목에서 거래가 없었습니다 {ref}.",
  },
  failed: {
    'zh-CN': '「{title}」没有运行成功：{problem} {ref}。',
    'zh-TW': '「{title}」沒有執行成功：{problem} {ref}。',
    en: '"{title}" could not run: {problem} {ref}.',
    ja: '「{title}」を実行できませんでした：{problem} {ref}。',
    ko: "'{title}' 전략을 실행하지 못했습니다: {problem} {ref}.",
  },
} satisfies Record<string, Texts>

const CHOOSE: Texts = {
  'zh-CN': '要回测哪个策略？',
  'zh-TW': '要回測哪個策略？',
  en: 'Which strategy should be backtested?',
  ja: 'どのストラテジーをバックテストしますか？',
  ko: '어떤 전략을 백테스트할까요?',
}

/** One that was chosen behind "@", and deleted since. */
const MISSING: Texts = {
  'zh-CN': '「{title}」已经不在了。',
  'zh-TW': '「{title}」已經不在了。',
  en: '"{title}" no longer exists.',
  ja: '「{title}」はもうありません。',
  ko: "'{title}' 스크립트는 더 이상 없습니다.",
}
const NO_STRATEGY: Texts = {
  'zh-CN': '你还没有保存的策略。在脚本工作室里写一个并保存，就可以在这里回测。',
  'zh-TW': '你還沒有儲存的策略。在腳本工作室裡寫一個並儲存，就可以在這裡回測。',
  en: 'You have no saved strategy. Write one in the script studio and save it, then it can be backtested here.',
  ja: '保存済みのストラテジーがありません。スクリプトスタジオで作成して保存すると、ここでバックテストできます。',
  ko: '저장된 전략이 없습니다. 스크립트 스튜디오에서 작성해 저장하면 여기서 백테스트할 수 있습니다.',
}

const OFFER: Texts = {
  'zh-CN': '回测 {title}',
  'zh-TW': '回測 {title}',
  en: 'Backtest {title}',
  ja: '{title}をバックテスト',
  ko: '{title} 백테스트',
}

/**
 * The reason is filled in ahead of the sentence, so each language carries the punctuation that
 * links the two.
 */
const ONLY_READY: Texts = {
  'zh-CN': '{reason}，只能回测已保存的策略和现成的策略，不能按描述的规则回测。',
  'zh-TW': '{reason}，只能回測已儲存的策略和現成的策略，不能依描述的規則回測。',
  en: '{reason}, so only saved and ready strategies can be backtested, and not the rules of a sentence.',
  ja: '{reason}、バックテストできるのは保存済みと用意済みのストラテジーだけで、文章で書いたルールは試せません。',
  ko: '{reason} 저장된 전략과 준비된 전략만 백테스트할 수 있고, 문장으로 쓴 규칙은 테스트할 수 없습니다.',
}
const CLOSEST: Texts = {
  'zh-CN': '最接近的是「{title}」（{settings}）。',
  'zh-TW': '最接近的是「{title}」（{settings}）。',
  en: 'The closest is "{title}" ({settings}).',
  ja: '最も近いのは「{title}」（{settings}）です。',
  ko: "가장 가까운 것은 '{title}'({settings})입니다.",
}

/** What only a strategy of the user's own could do. */
export const RULES =
  /买[入进]|卖出|做多|做空|放空|开仓|平仓|[止停][损盈利]|\b(?:buy|sell|short|stop|take profit|entry|exit)\b|買い|売り|損切り|利確|매수|매도|손절|익절/i
/**
 * Spans of time are taken out before digits are looked for, so "近3年" isn't held for a rule. The
 * lookahead after 日 keeps the number in "20日均线", which is the length of an average. The global
 * flag is required, as replaceAll throws on a pattern without it.
 */
const TIME_SPAN =
  /\d+\s*个?(?:年|月|周|週|天|日(?!线|線|均)|小时|分钟|か月|ヶ月|時間|分|년|개월|주|일|시간|분)|\d+[\s-]*(?:y|yr|years?|mo|months?|w|weeks?|d|days?|h|hours?|m|min|minutes?)\b/gi

/** On which side of the market the strategy may open positions, where the question says so. */
const DIRECTIONS = {
  both: /多空都做|多空都可|双向|\bboth (?:directions|sides)\b|両方向|양방향/i,
  long_only: /[只仅]做多|\blong[- ]only\b|\bonly (?:go )?long\b|(?:買い|ロング)(?:のみ|だけ)|(?:매수|롱)만/i,
  short_only:
    /[只仅](?:做空|放空)|\bshort[- ]only\b|\bonly (?:go )?short\b|(?:売り|ショート)(?:のみ|だけ)|(?:매도|숏)만/i,
} satisfies Record<BacktestTradeDirection, RegExp>

/** What a run would take from the strategy's own settings. */
export const COSTS =
  /(?:[\d.]+ ?%? ?|[万千百][一二三四五六七八九\d.]+的?)?(?:手续费|佣金|滑点|印花税|(?:初始|起始|启动)?(?:资金|本金))[率是为按用]*(?:[万千百][一二三四五六七八九\d.]+|\d[\d.,]*[万千%‰]?[元块点]?|[一二两三四五六七八九十百千]+万[元块]?)?|(?:用|拿|投)?\d[\d.,]*[万千]?(?:元|块钱?|美[元金])|[$€£] ?\d[\d.,]*[km]?|\b\d[\d.,]*[km]? (?:dollars|usd|bucks|yuan|euros?)\b|(?:\b\d[\d.]* ?(?:%|bps?|percent) )?\b(?:fees?|commissions?|slippage|(?:initial |starting )?capital)\b(?: (?:of |at |is )?\d[\d.,]*[km%]?)?|(?:手数料|スリッページ|元手|初期資金)は?[\d.]*[%万]?円?|(?:수수료|슬리피지|초기 ?자금|자본금?)[은는]? ?[\d.]*[%만]?원?/gi

function directionIn(question: string): BacktestTradeDirection | undefined {
  // Undefined where the question names no side. The first match in the order of TRADE_DIRECTIONS
  // wins.
  return TRADE_DIRECTIONS.find((direction) => DIRECTIONS[direction].test(question))
}

/** "RSI低于20买入，高于80卖出，止损5%". The numbers of a time span and of an instrument's code are no rules. */
function describesRules({ question: asked, reading }: Answering): boolean {
  // Directions and costs go first, because a run handles them apart from the rules. Otherwise
  // "只做多" would match RULES through 做多, and the digits of "初始资金10万" would count as a rule's
  // number.
  const question = [...Object.values(DIRECTIONS), COSTS].reduce((text, words) => text.replace(words, ' '), asked)
  if (RULES.test(question)) return true
  const { names } = namesInQuestion(question, reading.markets.catalogue)
  // Names and dates may hold digits too, such as an instrument's code, so they are blanked before
  // the last test. A space takes their place to keep the words on either side from running
  // together.
  const rest = names.reduce((text, name) => text.replace(name, ' '), withoutDates(question))
  // Any digit that is still there counts as a rule. This catches a sentence such as "MA5 over
  // MA20", which has no word of buying or selling.
  return /\d/.test(rest.replaceAll(TIME_SPAN, ' '))
}

/** Tells which of the scripts that a part of the question mentions are gone, such as those that another device has deleted. */
export async function tellMissingScripts(answering: Answering, text: string): Promise<boolean> {
  const mentioned = mentionedIn(text, answering.reading.request, 'script')
  // The saved scripts are read only if the text mentions one.
  const scripts = mentioned.length > 0 ? await readScripts(answering.reading) : []
  const missing = mentioned.filter((script) => !scripts.some(({ id }) => id === script.id))
  for (const { name } of missing) {
    answering.startLine()
    answering.say(MISSING, { title: answering.asWritten(plainText(name)) })
  }
  // True tells the caller that something was written to the answer.
  return missing.length > 0
}

/** "RSI length 14, oversold 30" */
function tellSettings(code: string, language: Language): string {
  // Finds inputs whose first argument is a plain number and whose second is a title in double
  // quotes: `input.int(14, "RSI length")` gives "RSI length 14". Other inputs, such as switches,
  // are left out of the list.
  const inputs = [...code.matchAll(/\binput\.\w+\((-?[\d.]+), "([^"]+)"/g)]
  return joinList(
    inputs.map(([, value, name]) => `${name} ${value}`),
    language,
  )
}

/**
 * Declines to test the described rules, then names the closest ready strategy if `code` holds one
 * with a title. Without it, the closing sentence is empty and the follow-ups offer READY_NAMES
 * instead.
 */
function offerReady(answering: Answering, code: string | undefined): void {
  const { language } = answering.reading
  const title = code && readScriptDeclarationTitle(code)
  const closest = title ? fillText(CLOSEST[language], { title, settings: tellSettings(code, language) }) : ''
  const reason = whyByRules(answering.reading)
  answering.write(joinSentences([fillText(ONLY_READY[language], { reason }), closest], language))
  answering.followUps = (title ? [title] : READY_NAMES).map((name) => fillText(OFFER[language], { title: name }))
}

export const backtestTopic: Topic = {
  suits: (instrument, asker) => withHistory(instrument, asker) && hasStrategy(asker.docs),
  example: {
    'zh-CN': '回测我的策略',
    'zh-TW': '回測我的策略',
    en: 'Backtest my strategy',
    ja: 'ストラテジーをバックテストして',
    ko: '내 전략을 백테스트해 줘',
  },
  async titles(reading) {
    // Each direction gives the words as they stand in the question. One that isn't there gives an
    // empty array, which flatMap drops.
    const directions = Object.values(DIRECTIONS).flatMap((words) => words.exec(reading.request.question)?.[0] ?? [])
    // These names come from the request and not from the saved scripts, so a script that has since
    // been deleted is still among them.
    const mentioned = (reading.request.mentions ?? []).flatMap(({ kind, name }) => (kind === 'script' ? name : []))
    return [...directions, ...mentioned, ...strategiesOf(await readScripts(reading)).map(({ title }) => title)]
  },
  async answer(answering, instrumentId) {
    // A true result means that the question was about risk and has been answered, so no backtest
    // may follow.
    if (await tellRisk(answering, instrumentId)) return
    const { question, reading } = answering
    // With scripts mentioned, each id is run on its own. With none, the whole question becomes
    // `own` and `others` is empty, which leaves finding the strategy by its title to tellBacktest.
    const [own = question, ...others] = mentionedIn(question, reading.request, 'script').map(({ id }) => id)
    await tellBacktest(answering, instrumentId, own)
    for (const other of others) {
      // The runs go one after another because they write into the same answer. Each may also set
      // the follow-ups, where a later one replaces what an earlier one set.
      answering.startParagraph()
      await tellBacktest(answering, instrumentId, other)
    }
  },
}

/** `own` is the id of a saved strategy, or a text that may name one. */
async function tellBacktest(answering: Answering, instrumentId: string | undefined, own: string): Promise<void> {
  const { question, reading } = answering
  const { language } = reading
  // Looked up here, ahead of the tool, because the title decides how the rest of the question is
  // understood.
  const named = findStrategy(strategiesOf(await readScripts(reading)), own)
  const isNamed = named !== undefined
  // The words of "Weekly stop" ask for nothing.
  if (named && findTimeframe(named.title)) answering.details.take('timeframe')
  // The same holds for a title with a date in it: its words don't ask for a range of days.
  if (named && dateWordsIn(named.title).length > 0) answering.details.take('days')
  // Goes by the whole question even when `own` is an id, since an id has no words to match.
  const ready = readyScriptFor(question, language)
  // A named strategy skips this check, so numbers beside its name don't turn the request down. A
  // ready script is passed on as the closest only if it is a strategy, as an indicator can't be
  // backtested.
  if (!isNamed && describesRules(answering)) return offerReady(answering, ready?.isStrategy ? ready.code : undefined)
  // If nothing was recognized, no strategy is passed, and the reply may end in asking which one is
  // meant.
  const strategy = isNamed || ready ? own : undefined
  // Shared by all three attempts below, so that falling back to another script changes neither the
  // instrument nor the side of the market.
  const how = { instrumentId, tradeDirection: directionIn(question) }
  // The attempts go from the saved strategies to the draft of the conversation and then to a ready
  // script. Each later one runs only if the one before it left no result, and overwrites `run`.
  let run = await answering.use('run_backtest', { strategy, ...how })
  // Whoever has saved none may mean the one that the conversation has just brought.
  const draft = run?.titles.length === 0 ? answering.reading.draft()?.draft : undefined
  // A draft that isn't a strategy is passed over here, which leaves the way open for the ready
  // script.
  if (draft?.kind === 'strategy') run = await answering.use('run_backtest', { code: draft.source, ...how })
  // "Backtest a moving average crossover" means a strategy that anybody knows.
  if (run && !run.result && ready?.isStrategy) run = await answering.use('run_backtest', { code: ready.code, ...how })
  if (!run) return tellUnreadable(answering, answering.instrument(instrumentId))
  if (run.result) {
    // The run uses the strategy's own costs and capital, so each such phrase in the question is
    // noted as not followed. COSTS needs its global flag here, since matchAll throws without it.
    for (const [cost] of question.matchAll(COSTS)) answering.details.leaveOut(cost)
    // Doubts about the result follow it, each on its own line.
    answering.write([tellResult(run.result, language), ...run.result.doubts].join('\n'))
    return answering.writeBlocks()
  }
  // Reached when the tool answered without a result. The titles it gave show whether the user has
  // strategies to choose from or none at all.
  answering.say(run.titles.length > 0 ? CHOOSE : NO_STRATEGY)
  // Without enough history no backtest could be run on this instrument, so none is offered.
  if (!withHistory(answering.instrument(instrumentId), reading)) return
  // Whoever has saved none can try one that is ready.
  const offered = run.titles.length > 0 ? run.titles.slice(0, MAX_OFFERED) : READY_NAMES
  answering.followUps = offered.map((title) => fillText(OFFER[language], { title }))
}

function tellResult({ evidence, title, series }: NonNullable<StrategyRun['result']>, language: Language): string {
  const { metrics, status, errors = [], id } = evidence
  // Metrics that are missing are filled in as 0. This doesn't show for a failed run or one without
  // trades, because those sentences have no placeholder for the figures. Of several errors, the
  // first is told.
  return fillText(RESULT[status][language], {
    // The user may have taken the script over from somebody else.
    title: plainText(title),
    name: nameIn(series.instrument, language),
    total: changeText(metrics?.totalReturnPct ?? 0),
    holding: changeText(metrics?.buyHoldReturnPct ?? 0),
    drawdown: percentText(metrics?.maxDrawdownPct ?? 0),
    count: metrics?.totalTrades ?? 0,
    problem: plainText(errors[0] ? problemText(errors[0].message, language) : ''),
    ref: `[${id}]`,
  })
}
