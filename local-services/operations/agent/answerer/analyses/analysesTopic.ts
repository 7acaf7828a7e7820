// What the analyses on the user's chart show. Their results depend on the user's settings, so they are the page's own.
import { priceText } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import type { CitedResearchResult, ClientResearchResult, ResearchKind } from '#packages/core/agent/clientResearch.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { tellLessons } from '#local-services/operations/agent/answerer/help/helpTopic.ts'
import { tellResonance } from './patternTopics.ts'
import { isAnalysisAlone, saysOnly } from '#local-services/operations/agent/requests/reading/saysOnly.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'
import { ASKS_MEANING } from '#local-services/operations/agent/answerer/question/topicWords.ts'
import { anyWordOf, holdsAny } from '#local-services/operations/agent/answerer/question/words.ts'

/**
 * `ANALYSES` is mapped over this type, so a new kind of research doesn't compile until it has an
 * entry there.
 */
type AnalysisKind = Exclude<ResearchKind, 'patterns'>

/**
 * Looked up by the `trend` of three analyses and by the `direction` of resonance, which is why
 * both sets of words are here.
 */
const TRENDS = {
  up: { 'zh-CN': '向上', 'zh-TW': '向上', en: 'up', ja: '上向き', ko: '상승' },
  down: { 'zh-CN': '向下', 'zh-TW': '向下', en: 'down', ja: '下向き', ko: '하락' },
  sideways: { 'zh-CN': '盘整', 'zh-TW': '盤整', en: 'sideways', ja: '横ばい', ko: '횡보' },
  unknown: { 'zh-CN': '方向不明', 'zh-TW': '方向不明', en: 'no clear direction', ja: '方向不明', ko: '방향 불명' },
  bullish: { 'zh-CN': '偏多', 'zh-TW': '偏多', en: 'bullish', ja: '強気', ko: '강세' },
  bearish: { 'zh-CN': '偏空', 'zh-TW': '偏空', en: 'bearish', ja: '弱気', ko: '약세' },
  neutral: { 'zh-CN': '中性', 'zh-TW': '中性', en: 'neutral', ja: '中立', ko: '중립' },
} satisfies Record<string, Texts>

/**
 * Looked up by the type of a ChanLun point. The keys say buy and sell, while the texts speak of
 * turns in the price.
 */
const POINTS = {
  '1buy': {
    'zh-CN': '第一类向上转折',
    'zh-TW': '第一類向上轉折',
    en: 'upward turn of type 1',
    ja: '第1種の上昇転換',
    ko: '1유형 상승 전환',
  },
  '2buy': {
    'zh-CN': '第二类向上转折',
    'zh-TW': '第二類向上轉折',
    en: 'upward turn of type 2',
    ja: '第2種の上昇転換',
    ko: '2유형 상승 전환',
  },
  '3buy': {
    'zh-CN': '第三类向上转折',
    'zh-TW': '第三類向上轉折',
    en: 'upward turn of type 3',
    ja: '第3種の上昇転換',
    ko: '3유형 상승 전환',
  },
  '1sell': {
    'zh-CN': '第一类向下转折',
    'zh-TW': '第一類向下轉折',
    en: 'downward turn of type 1',
    ja: '第1種の下降転換',
    ko: '1유형 하락 전환',
  },
  '2sell': {
    'zh-CN': '第二类向下转折',
    'zh-TW': '第二類向下轉折',
    en: 'downward turn of type 2',
    ja: '第2種の下降転換',
    ko: '2유형 하락 전환',
  },
  '3sell': {
    'zh-CN': '第三类向下转折',
    'zh-TW': '第三類向下轉折',
    en: 'downward turn of type 3',
    ja: '第3種の下降転換',
    ko: '3유형 하락 전환',
  },
} satisfies Record<string, Texts>

/**
 * Looked up by the `action` of a main force signal.
 */
const PHASES = {
  accumulation: { 'zh-CN': '吸筹', 'zh-TW': '吸籌', en: 'accumulation', ja: '買い集め', ko: '매집' },
  probe: { 'zh-CN': '试盘', 'zh-TW': '試盤', en: 'probing', ja: '試し', ko: '시험' },
  shakeout: { 'zh-CN': '洗盘', 'zh-TW': '洗盤', en: 'shakeout', ja: 'ふるい落とし', ko: '흔들기' },
  rally: { 'zh-CN': '拉升', 'zh-TW': '拉抬', en: 'rally', ja: '吊り上げ', ko: '상승 주도' },
  distribution: { 'zh-CN': '出货', 'zh-TW': '出貨', en: 'distribution', ja: '売り抜け', ko: '분산' },
} satisfies Record<string, Texts>

/**
 * Both sentence parts with placeholders and plain names. The four divergence names are found by a
 * key put together from kind and direction, so renaming one means changing that lookup as well.
 */
const FACTS = {
  pivotZone: {
    'zh-CN': '中枢 {low} 至 {high}',
    'zh-TW': '中樞 {low} 至 {high}',
    en: 'last pivot zone {low} to {high}',
    ja: '直近の中枢 {low}〜{high}',
    ko: '최근 중추 {low}~{high}',
  },
  latestAt: {
    'zh-CN': '最近信号：{signal} {price}',
    'zh-TW': '最近訊號：{signal} {price}',
    en: 'latest {signal} at {price}',
    ja: '直近の{signal} {price}',
    ko: '최근 {signal} {price}',
  },
  phase: {
    'zh-CN': '最近阶段为{phase}，{low} 至 {high}',
    'zh-TW': '最近階段為{phase}，{low} 至 {high}',
    en: 'latest phase: {phase}, {low} to {high}',
    ja: '直近の局面は{phase}、{low}〜{high}',
    ko: '최근 국면 {phase}, {low}~{high}',
  },
  votes: {
    'zh-CN': '{bullish} 个指标看多，{bearish} 个看空',
    'zh-TW': '{bullish} 個指標看多，{bearish} 個看空',
    en: 'votes up: {bullish}, down: {bearish}',
    ja: '強気の指標{bullish}、弱気{bearish}',
    ko: '강세 지표 {bullish}개, 약세 {bearish}개',
  },
  profile: {
    'zh-CN': '成交最密集在 {poc}，价值区 {val} 至 {vah}',
    'zh-TW': '成交最密集在 {poc}，價值區 {val} 至 {vah}',
    en: 'most traded at {poc}, value area {val} to {vah}',
    ja: '最も取引が多い価格は{poc}、バリューエリアは{val}〜{vah}',
    ko: '최다 거래 가격 {poc}, 밸류 영역 {val}~{vah}',
  },
  nothing: { 'zh-CN': '没有发现', 'zh-TW': '沒有發現', en: 'nothing found', ja: '検出なし', ko: '발견 없음' },
  hidden_bull: {
    'zh-CN': '隐藏底背离',
    'zh-TW': '隱藏底背離',
    en: 'hidden bullish divergence',
    ja: '強気のヒドゥンダイバージェンス',
    ko: '상승 히든 다이버전스',
  },
  hidden_bear: {
    'zh-CN': '隐藏顶背离',
    'zh-TW': '隱藏頂背離',
    en: 'hidden bearish divergence',
    ja: '弱気のヒドゥンダイバージェンス',
    ko: '하락 히든 다이버전스',
  },
  bull: {
    'zh-CN': '底背离',
    'zh-TW': '底背離',
    en: 'bullish divergence',
    ja: '強気ダイバージェンス',
    ko: '상승 다이버전스',
  },
  bear: {
    'zh-CN': '顶背离',
    'zh-TW': '頂背離',
    en: 'bearish divergence',
    ja: '弱気ダイバージェンス',
    ko: '하락 다이버전스',
  },
} satisfies Record<string, Texts>

/**
 * What the `facts` functions get beside the data. `price` is already bound to the instrument, so
 * they needn't know how its prices are written.
 */
interface Teller {
  language: Language
  question: string
  price: (value: number) => string
}

/**
 * Returns the parts of one line in their order. A part may be an empty string, which `tellResult`
 * drops.
 */
type Facts<Kind extends AnalysisKind> = (data: ClientResearchResult<Kind>['data'], teller: Teller) => string[]

/** Each analysis: its name on the chart, the words that ask for it alone, and what is told of it. */
const ANALYSES: { [Kind in AnalysisKind]: { name: Texts; words: Texts; facts: Facts<Kind> } } = {
  chanlun: {
    name: { 'zh-CN': '缠论', 'zh-TW': '纏論', en: 'ChanLun', ja: '纏論', ko: '전론' },
    words: { 'zh-CN': '缠论|中枢', 'zh-TW': '', en: 'chanlun|chan theory', ja: '纏論', ko: '전론|중추' },
    // The lists end with the newest entry. Either may be empty, and then its part is an empty
    // string and the trend stands without it.
    facts({ trend, pivots, points }, teller) {
      const { language, price } = teller
      const [pivot, point] = [pivots.at(-1), points.at(-1)]
      return [
        TRENDS[trend][language],
        pivot ? fillText(FACTS.pivotZone[language], { low: price(pivot.zd), high: price(pivot.zg) }) : '',
        point ? tellLatest(POINTS[point.type][language], point.price, teller) : '',
      ]
    },
  },
  smc: {
    name: { 'zh-CN': '聪明钱', 'zh-TW': '聰明錢', en: 'Smart money', ja: 'スマートマネー', ko: '스마트 머니' },
    words: {
      'zh-CN': '聪明钱|订单块',
      'zh-TW': '',
      en: 'smart money|smc|order block|order blocks',
      ja: 'スマートマネー',
      ko: '스마트 머니',
    },
    // The type of the break is written as it comes from the data, the same in each language.
    facts({ trend, structureBreaks }, teller) {
      const latest = structureBreaks.at(-1)
      return [TRENDS[trend][teller.language], latest ? tellLatest(latest.type, latest.price, teller) : '']
    },
  },
  dow_theory: {
    name: { 'zh-CN': '道氏理论', 'zh-TW': '道氏理論', en: 'Dow theory', ja: 'ダウ理論', ko: '다우 이론' },
    words: { 'zh-CN': '道氏', 'zh-TW': '道氏', en: 'dow theory', ja: 'ダウ理論', ko: '다우 이론' },
    // Without swings the trend isn't told either. With swings but no primary one, the trend stands
    // alone.
    facts({ trend, swings }, teller) {
      if (swings.length === 0) return [FACTS.nothing[teller.language]]
      // Only these are labelled on every chart, and the trend is made of them.
      const latest = swings.findLast(({ level }) => level === 'primary')
      return [TRENDS[trend][teller.language], latest ? tellLatest(latest.label, latest.price, teller) : '']
    },
  },
  main_force: {
    name: { 'zh-CN': '主力行为', 'zh-TW': '主力行為', en: 'Main force', ja: '大口資金', ko: '주력자금' },
    words: { 'zh-CN': '主力行为', 'zh-TW': '主力行為', en: 'main force', ja: '大口資金', ko: '주력자금' },
    facts({ signals }, { language, price }) {
      const latest = signals.at(-1)
      // Must come before the destructuring, which would throw on an empty list.
      if (!latest) return [FACTS.nothing[language]]
      const { action, low, high } = latest
      return [fillText(FACTS.phase[language], { phase: PHASES[action][language], low: price(low), high: price(high) })]
    },
  },
  resonance: {
    name: { 'zh-CN': '共振', 'zh-TW': '共振', en: 'Resonance', ja: 'シグナル一致', ko: '신호 일치' },
    words: { 'zh-CN': '共振', 'zh-TW': '共振', en: 'resonance', ja: 'シグナル一致', ko: '신호 일치' },
    facts({ direction, votes }, { language }) {
      // Votes with any other bias go uncounted: of six votes with three bullish, one bearish and
      // two neutral, the line tells 3 and 1.
      const count = (wanted: string) => votes.filter(({ bias }) => bias === wanted).length
      const counts = { bullish: count('bullish'), bearish: count('bearish') }
      return [TRENDS[direction][language], fillText(FACTS.votes[language], counts)]
    },
  },
  divergence: {
    name: { 'zh-CN': '背离', 'zh-TW': '背離', en: 'Divergences', ja: 'ダイバージェンス', ko: '다이버전스' },
    words: {
      'zh-CN': '背离',
      'zh-TW': '背離',
      en: 'divergence|divergences|diverge|diverging',
      ja: 'ダイバージェンス',
      ko: '다이버전스',
    },
    facts({ items }, teller) {
      // A question that names an indicator gets the latest divergence of that indicator, even if
      // another one has a newer divergence. Otherwise the latest of all is told.
      const named = items.findLast((item) => teller.question.includes(item.indicator))
      const latest = named ?? items.at(-1)
      if (!latest) return [FACTS.nothing[teller.language]]
      const { indicator, kind, direction, toPrice } = latest
      // A hidden divergence with direction `bull` reads `hidden_bull`; one of any other kind reads
      // `bull`. `as const` keeps the key a literal type, so a missing name is a compile error.
      const signal = FACTS[kind === 'hidden' ? (`hidden_${direction}` as const) : direction][teller.language]
      return [tellLatest(`${indicator} ${signal}`, toPrice, teller)]
    },
  },
  volume_profile: {
    name: {
      'zh-CN': '成交量分布',
      'zh-TW': '分價量圖',
      en: 'Volume profile',
      ja: '価格帯別出来高',
      ko: '매물대',
    },
    words: {
      'zh-CN': '成交量分布|筹码峰',
      'zh-TW': '分价量图',
      en: 'volume profile|value area|point of control',
      ja: '価格帯別出来高',
      ko: '매물대',
    },
    facts: ({ poc, val, vah }, { language, price }) => [
      fillText(FACTS.profile[language], { poc: price(poc), val: price(val), vah: price(vah) }),
    ],
  },
}

/**
 * Tells the reader that the figures are the page's. `tellAnalyses` puts it between the `lead` and
 * the lines.
 */
const INTRODUCTION: Texts = {
  'zh-CN': '图上打开的分析（由页面计算）：',
  'zh-TW': '圖上開啟的分析（由頁面計算）：',
  en: 'The analyses on the chart, as the page has computed them:',
  ja: 'チャートで開いている分析（ページで計算）：',
  ko: '차트에 켜진 분석(페이지에서 계산):',
}

/**
 * For an analysis that was asked for but has no result to tell. `NOTHING_OPEN` is for a question
 * that names none.
 */
const NONE_OPEN: Texts = {
  'zh-CN': '图上还没有这项分析的结果。打开后再问。',
  'zh-TW': '圖上還沒有這項分析的結果。開啟後再問。',
  en: 'This analysis is not on the chart yet. Ask again once it is.',
  ja: 'チャートにこの分析の結果はまだありません。表示してからもう一度質問してください。',
  ko: '차트에 이 분석의 결과가 아직 없습니다. 켠 후 다시 질문하세요.',
}

const NOTHING_OPEN: Texts = {
  'zh-CN': '图上没有打开任何分析。要打开一个吗？',
  'zh-TW': '圖上沒有開啟任何分析。要開啟一個嗎？',
  en: 'No analysis is open on the chart. Would you like to open one?',
  ja: 'チャートに分析は表示されていません。どれかを表示しますか？',
  ko: '차트에 켜진 분석이 없습니다. 하나 켤까요?',
}
/** On a button. */
const SHOW: Texts = {
  'zh-CN': '显示{analysis}',
  'zh-TW': '顯示{analysis}',
  en: 'Show {analysis}',
  ja: '{analysis}を表示して',
  ko: '{analysis} 표시해 줘',
}
/** They say something about every chart. */
const OFFERED = ['dow_theory', 'smc', 'volume_profile'] as const

/**
 * `{ref}` takes the id of the result in square brackets, which is how the answer cites its source.
 */
const LINE: Texts = {
  'zh-CN': '{name}：{facts} {ref}',
  'zh-TW': '{name}：{facts} {ref}',
  en: '{name}: {facts} {ref}',
  ja: '{name}：{facts} {ref}',
  ko: '{name}: {facts} {ref}',
}

/**
 * `Object.keys` returns plain strings, hence the cast. The order is that of the table above, and
 * `asked` in the topic inherits it.
 */
const KINDS = Object.keys(ANALYSES) as AnalysisKind[]

export const analysesTopic: Topic = {
  // A chart with patterns alone doesn't count. The comparison with `true` turns a request without
  // research into `false`.
  suits: (_, { request }) => request.clientResearch?.results.some(isOneOfKinds(KINDS)) === true,
  example: {
    'zh-CN': '图上的分析显示什么？',
    'zh-TW': '圖上的分析顯示什麼？',
    en: 'What do the analyses on the chart show?',
    ja: 'チャートの分析は何を示していますか？',
    ko: '차트의 분석은 무엇을 보여 주나요?',
  },
  // Tries the ways to answer in turn and stops at the first that works: the results on the chart,
  // the resonance topic, an offer to open something, an explanation, and at last the plain word
  // that there is no result.
  async answer(answering, instrumentId) {
    const { question, reading } = answering
    const { context } = reading.request
    const asked = KINDS.filter((kind) => holdsAny(question, anyWordOf(ANALYSES[kind].words)))
    // The page's results belong to the chart's instrument. For another one they must not be told,
    // so the chart is skipped.
    const isOnChart = instrumentId === undefined || instrumentId === context?.instrumentId
    // `tellAnalyses` has written the answer when it returns true. If the question names no
    // analysis, all that are open are told.
    if (isOnChart && (await tellAnalyses(answering, { kinds: asked.length > 0 ? asked : KINDS }))) return
    // Resonance needn't be open on the chart, nor be about its instrument, to be answered.
    if (asked.includes('resonance')) return tellResonance(answering, instrumentId)
    // An analysis that the table doesn't know, asked for by its name alone, must not end here: it
    // gets its own button further down.
    if (asked.length === 0 && isOnChart && !isAnalysisAlone(question)) {
      answering.say(NOTHING_OPEN)
      answering.followUps = OFFERED.map((kind) => {
        return fillText(SHOW[reading.language], { analysis: ANALYSES[kind].name[reading.language] })
      })
      return
    }
    // What it shows isn't known yet, but what it is.
    const analysis = asked[0] && ANALYSES[asked[0]]
    // The conditions run from left to right, so lessons are written only if the question asks for
    // the meaning and says nothing else. When several analyses are named, the first in the order
    // of the table is explained.
    const isExplained =
      analysis &&
      holdsAny(question, ASKS_MEANING) &&
      saysOnly(question, ASKS_MEANING, anyWordOf(analysis.words)) &&
      (await tellLessons(answering, analysis.name[reading.language]))
    if (isExplained) return
    // Also reached by a question about another instrument that names no analysis; that one gets no
    // button.
    answering.say(NONE_OPEN)
    // "Wyckoff" alone may have asked for it to be shown.
    if (!isAnalysisAlone(question) || !isOnChart) return
    // The question is nothing but the name here, so it can fill the placeholder itself: "Wyckoff"
    // leads to "Show Wyckoff".
    answering.followUps = [fillText(SHOW[reading.language], { analysis: answering.asWritten(question.trim()) })]
  },
}

/** Patterns are a result of the page, too, and have a topic of their own. */
function isOneOfKinds(kinds: readonly AnalysisKind[]) {
  // `some` with a comparison accepts any string as the kind, where `includes` on the narrower list
  // would not compile.
  return ({ kind }: { kind: string }) => kinds.some((wanted) => wanted === kind)
}

/** Writes a line for each open analysis of these kinds, below the `lead`. Returns false when there is none. */
export async function tellAnalyses(
  answering: Answering,
  { kinds = KINDS, lead = '' }: { kinds?: readonly AnalysisKind[]; lead?: string },
): Promise<boolean> {
  const { request, language } = answering.reading
  const isWanted = isOneOfKinds(kinds)
  const instrument = answering.instrument()
  // Checked against the request before the tool is used, so a `false` means that nothing has been
  // written and the caller can answer in another way.
  if (!instrument || !request.clientResearch?.results.some(isWanted)) return false
  // The lines are made from what the tool returns, since those results carry the ids to cite.
  const results = (await answering.use('read_chart_analyses', {}))?.results ?? []
  const teller = { language, question: answering.question, price: (value: number) => priceText(instrument, value) }
  const lines = results.filter(isWanted).map((result) => `\n- ${tellResult(result, teller)}`)
  // Each line brings its own line break, so they are joined with nothing between. The `lead` is
  // put directly before the introduction and must bring its own space or break.
  answering.write(lead + INTRODUCTION[language] + lines.join(''))
  return true
}

function tellResult({ kind, data, id }: CitedResearchResult, teller: Teller): string {
  // The kind must be one of `KINDS`, which the filter in `tellAnalyses` ensures. For `patterns`
  // there is no entry, and the destructuring would throw.
  const { name, facts } = ANALYSES[kind as AnalysisKind]
  const { language } = teller
  // The compiler can't tell that `data` belongs to the `facts` of the same kind, hence the casts.
  // Empty parts go before joining, so they leave no double separator.
  const told = (facts as Facts<AnalysisKind>)(data as never, teller).filter(Boolean)
  // Chinese and Japanese have commas of their own, without a space; the others get a comma and a
  // space. The parts "up", "" and "latest X at 12.5" become "up, latest X at 12.5".
  const separator = language.startsWith('zh') ? '，' : language === 'ja' ? '、' : ', '
  return fillText(LINE[language], { name: name[language], facts: told.join(separator), ref: `[${id}]` })
}

/**
 * `signal` must already be in the language of the answer; only the words around it and the price
 * are added here.
 */
function tellLatest(signal: string, at: number, { language, price }: Teller): string {
  return fillText(FACTS.latestAt[language], { signal, price: price(at) })
}
