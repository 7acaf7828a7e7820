// Without a language model no script can be written to the user's words, but a ready one may be close to them.
import { whyByRules } from '#local-services/operations/agent/wording/whyByRules.ts'
import { fillText, sameText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { readScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'
import { TEMPLATE_CODES } from '#pine/templates/templateCodes.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { wantsNothing } from '#local-services/operations/agent/requests/reading/saysOnly.ts'
import { anyWordOf, ASKS_NOTHING, holdsAny } from '#local-services/operations/agent/answerer/question/words.ts'

const WRITE = anyWordOf({
  'zh-CN':
    '写|编一|创建|生成|做一个|做个|[搞弄整来]一?个(?=[^，。]{0,6}代码)|建立|产生|[搞弄来]一?个(?=[^，。]{0,6}程式码)',
  en: 'write|code|generate|create a|create an|make a|make me a|make an|build a|build me a|build an',
  ja: '書いて|作って|作成して',
  ko: '작성해|써 줘|써줘|만들어',
})
const SAVE = anyWordOf({ 'zh-CN': '保存|储存', en: 'save', ja: '保存して', ko: '저장해' })
const SCRIPT = anyWordOf({
  'zh-CN': '脚本|策略',
  en: 'script|strategy|pine',
  ja: 'スクリプト|ストラテジー|戦略',
  ko: '스크립트|전략',
})
/** One can be written, but not saved: that is said of those on the chart. */
const INDICATOR = anyWordOf({ 'zh-CN': '指标', en: 'indicator', ja: 'インジケーター|指標', ko: '지표' })

/** What leads to each ready script. An average can belong to any of them, so those of averages come last. */
const READY_SCRIPTS = Object.entries({
  'pine-macd-strategy': 'macd',
  'pine-rsi-strategy': 'rsi',
  'pine-kdj-strategy': 'kdj',
  'pine-supertrend-strategy': 'supertrend|super trend|超级趋势',
  'pine-stochastic-strategy': 'stochastic|随机|ストキャスティクス|스토캐스틱',
  'pine-cci-strategy': 'cci',
  'pine-wr-strategy': 'wr|williams|威廉',
  'pine-obv-strategy': 'obv',
  'pine-roc-strategy': 'roc',
  'pine-trix-strategy': 'trix',
  'pine-sar-strategy': 'sar|抛物线',
  'pine-bias-strategy': 'bias|乖离|乖離|이격도',
  'pine-psy-strategy': 'psy|心理线',
  'pine-emv-strategy': 'emv',
  'pine-click-anchored-vwap': 'vwap',
  'pine-pivot-points': 'pivot|pivots|枢轴|ピボット|피벗',
  'pine-chandelier-exit': 'atr|chandelier|trailing stop|跟踪止损|移动止损|移动停损|トレーリング|트레일링',
  'pine-ma-crossover-strategy':
    'ゴールデンクロス|デッドクロス|골든크로스|골든 크로스|데드크로스|golden cross|death cross|crossover|average|averages|ma|ema|sma|均线|均線|金叉|死叉|移动平均|移動平均|이동평균|이평선',
} satisfies Partial<Record<keyof typeof TEMPLATE_CODES, string>>).map(([id, words]) => ({
  code: TEMPLATE_CODES[id as keyof typeof TEMPLATE_CODES],
  words: anyWordOf(sameText(words)),
}))

const READY: Texts = {
  'zh-CN': '{reason}，只能给出现成的脚本。最接近的是「{title}」，参数可以在脚本工作室里修改。',
  'zh-TW': '{reason}，只能提供現成的腳本。最接近的是「{title}」，參數可以在腳本工作室裡修改。',
  en: '{reason}, so only ready scripts can be given. "{title}" comes closest, and its settings can be changed in the script studio.',
  ja: '{reason}、用意済みのスクリプトだけをお渡しできます。最も近いのは「{title}」で、設定はスクリプトスタジオで変更できます。',
  ko: "{reason} 준비된 스크립트만 드릴 수 있습니다. 가장 가까운 것은 '{title}'이며, 설정은 스크립트 스튜디오에서 바꿀 수 있습니다.",
}
const NONE_READY: Texts = {
  'zh-CN': '{reason}，只能给出现成的脚本，其中没有接近的。',
  'zh-TW': '{reason}，只能提供現成的腳本，其中沒有接近的。',
  en: '{reason}, so only ready scripts can be given, and none comes close to this.',
  ja: '{reason}、用意済みのスクリプトだけをお渡しできますが、近いものはありません。',
  ko: '{reason} 준비된 스크립트만 드릴 수 있는데, 가까운 것이 없습니다.',
}
const OFFER: Texts = {
  'zh-CN': '写一个 {name} 策略',
  'zh-TW': '寫一個 {name} 策略',
  en: 'Write a strategy with {name}',
  ja: '{name}のストラテジーを書いて',
  ko: '{name} 전략을 작성해 줘',
}
const OFFERED = ['MACD', 'RSI', 'KDJ']

export function scriptCommandOf(question: string): ((answering: Answering) => Promise<unknown>) | undefined {
  // "保存的策略" is one that has been saved, and "我保存了策略" only tells.
  const isSaved = /(?:保存|储存)[的了过]/.test(question) || wantsNothing(question)
  if (holdsAny(question, SCRIPT) && isToldTo(SAVE, question) && !isSaved)
    return (answering) => answering.use('save_script', { quote: question.trim() })
  return asksForNewScript(question) ? giveReadyScript : undefined
}

export function asksForNewScript(question: string): boolean {
  return (holdsAny(question, SCRIPT) || holdsAny(question, INDICATOR)) && isToldTo(WRITE, question)
}

/** "How do I write a script?" asks for none. The rules of a script may hold such words too, but after the verb. */
function isToldTo(verbs: RegExp, question: string): boolean {
  const [verbAt, askedAt] = [question.search(verbs), question.search(ASKS_NOTHING)]
  return verbAt >= 0 && (askedAt < 0 || verbAt < askedAt)
}

/** The ready script that comes closest to the words. */
export function readyScriptFor(text: string, language: Language): { code: string; isStrategy: boolean } | undefined {
  const ready = READY_SCRIPTS.find(({ words }) => holdsAny(text, words))
  if (!ready) return undefined
  const code = ready.code((chinese, english) => (language.startsWith('zh') ? chinese : english))
  return { code, isStrategy: /^strategy\(/m.test(code) }
}

async function giveReadyScript(answering: Answering): Promise<void> {
  const { language } = answering.reading
  const ready = readyScriptFor(answering.question, language)
  const reason = whyByRules(answering.reading)
  if (!ready) {
    answering.say(NONE_READY, { reason })
    answering.followUps = OFFERED.map((name) => fillText(OFFER[language], { name }))
    return
  }
  const { code } = ready
  answering.say(READY, { reason, title: readScriptDeclarationTitle(code) ?? '' })
  await answering.use('write_pine_script', { code })
}
