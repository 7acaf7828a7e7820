// Which stocks of a market meet some conditions: those that came with the question, or a ready-made list.
import { OWN_MARKET } from '#local-services/operations/agent/screener/checkSpec.ts'
import { SCREEN_TEMPLATES, templatesOf } from '#local-services/operations/agent/screener/templates.ts'
import type { ToolArguments } from '#local-services/operations/agent/tools/agentTools.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import type { ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import type { Answering } from './Answering.ts'
import { tellUnreadable } from './instrumentTopics.ts'
import type { Topic } from './Topic.ts'
import { anyWordOf, holdsAny, joinWords } from './words.ts'

/**
 * Each wording has the same four slots, and tellScreened fills `ref` with the evidence id in
 * square brackets.
 */
const FOUND: Texts = {
  'zh-CN': '{date}，{searched} 只股票中有 {matched} 只符合条件 {ref}。',
  'zh-TW': '{date}，{searched} 檔股票中有 {matched} 檔符合條件 {ref}。',
  en: 'On {date}, {matched} of {searched} stocks meet the conditions {ref}.',
  ja: '{date}、{searched}銘柄のうち{matched}銘柄が条件に合います {ref}。',
  ko: '{date} 기준 {searched}개 종목 중 {matched}개가 조건에 맞습니다 {ref}.',
}

const CHOOSE: Texts = {
  'zh-CN': '可以按这些条件查找，也可以在「条件选股」中自己设置。',
  'zh-TW': '可以按這些條件尋找，也可以在「條件選股」中自己設定。',
  en: 'Choose one of these searches, or set your own conditions under "Screen stocks".',
  ja: '次の条件から選ぶか、「条件で銘柄を探す」で自分の条件を設定できます。',
  ko: "다음 조건 중에서 고르거나 '조건으로 종목 검색'에서 직접 설정하세요.",
}

const ASK: Texts = {
  'zh-CN': '选股：{label}',
  'zh-TW': '選股：{label}',
  en: 'Find stocks: {label}',
  ja: '銘柄検索：{label}',
  ko: '종목 검색: {label}',
}

/**
 * Built once, for the templates of all markets. The `!` in answerMarket rests on each id that
 * templatesOf returns having an entry here.
 */
const templateWords = new Map(SCREEN_TEMPLATES.map(({ id, words }) => [id, anyWordOf(words)]))

/**
 * The words of each template count as words of the topic too, so a phrase added to a template
 * widens both what this topic covers and what answerMarket picks by.
 */
export const screenTopic: Topic = {
  words: joinWords([
    {
      'zh-CN': '选股|筛选股票|符合条件',
      'zh-TW': '選股|篩選股票|符合條件',
      en: 'find stocks|screen stocks|screen for|stock screener',
      ja: '銘柄検索|スクリーニング|銘柄を探',
      ko: '종목 검색|종목을 찾|스크리닝',
    },
    ...SCREEN_TEMPLATES.map(({ words }) => words),
  ]),
  example: {
    'zh-CN': '哪些小市值股票放量上涨？',
    'zh-TW': '哪些小市值股票放量上漲？',
    en: 'Which small companies rose on heavy volume?',
    ja: '小型株で出来高を伴って上昇したのは？',
    ko: '거래량이 늘며 오른 소형주는?',
  },
  // The first template whose words occur in the question wins, so their order decides when two
  // would fit. Without one, no search is run: the answer is a sentence, with one follow-up
  // question per template.
  async answerMarket(answering) {
    const { language, request } = answering.reading
    const templates = templatesOf(OWN_MARKET)
    const asked = templates.find(({ id }) => holdsAny(request.question, templateWords.get(id)!))
    if (asked) return tellScreened(answering, asked.spec)
    answering.write(CHOOSE[language])
    answering.followUps = templates.map(({ label }) => fillText(ASK[language], { label: label[language] }))
  },
}

/**
 * Passes on just these three parts of a spec. Without a universe the key is left out altogether,
 * not sent as undefined, and `universe` is a shallow copy while `where` is shared with the spec.
 */
export function screenArguments({ market, universe, where }: ScreenSpec): ToolArguments<'screen_stocks'> {
  return { market, ...(universe && { universe: { ...universe } }), where }
}

/**
 * The tool has to answer before anything is written, as the sentence cites its evidence id. A
 * search that matches nothing still returns a result and is told as 0 of the number searched; only
 * a missing result leads to tellUnreadable.
 */
export async function tellScreened(answering: Answering, spec: ScreenSpec): Promise<void> {
  const found = await answering.use('screen_stocks', screenArguments(spec))
  if (!found) return tellUnreadable(answering)
  const { tradeDate: date, searched, matched, evidenceId } = found
  answering.write(fillText(FOUND[answering.reading.language], { date, searched, matched, ref: `[${evidenceId}]` }))
  answering.writeBlocks()
}
