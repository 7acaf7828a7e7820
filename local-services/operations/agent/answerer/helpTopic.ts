// How the program itself is used, for whoever asks without a language model.
import type { HelpText } from '#local-services/operations/agent/tools/member/searchHelp.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import type { Topic } from './Topic.ts'
import { anyWordOf, holdsAny } from './words.ts'

/**
 * Findings after the fifth are dropped, and the answer doesn't mention them.
 */
const MAX_TOLD = 5
/** A lesson is longer than an answer should be. */
const MAX_TEXT_LENGTH = 160

const FIRST_STEPS: Texts = {
  'zh-CN': '可以从这些开始，「帮助」里的新手任务会指出每一项的位置：',
  'zh-TW': '可以從這些開始，「說明」裡的新手任務會指出每一項的位置：',
  en: 'Begin with these. The first steps under "Help" show where each is done:',
  ja: 'まずはここから始めてください。「ヘルプ」のはじめの一歩で、それぞれの場所が分かります：',
  ko: "여기부터 시작하세요. '도움말'의 시작하기에서 각각의 위치를 볼 수 있습니다:",
}

const FOUND: Texts = {
  'zh-CN': '帮助里有这些相关内容：',
  'zh-TW': '說明裡有這些相關內容：',
  en: 'The help says on this:',
  ja: 'ヘルプには次の説明があります：',
  ko: '도움말에 다음 내용이 있습니다:',
}

const NOTHING: Texts = {
  'zh-CN': '帮助里没有相关内容。可以换个说法，或在「帮助」里查看快捷键。',
  'zh-TW': '說明裡沒有相關內容。可以換個說法，或在「說明」裡查看快速鍵。',
  en: 'The help has nothing on this. Ask in other words, or see the keyboard shortcuts under "Help".',
  ja: 'ヘルプに該当する説明がありません。別の言葉で聞くか、「ヘルプ」のショートカットを確認してください。',
  ko: "도움말에 관련 내용이 없습니다. 다른 말로 묻거나 '도움말'에서 단축키를 확인하세요.",
}

/** They ask about the program as a whole. */
const ABOUT_ALL = anyWordOf({
  'zh-CN': '工作区|这个软件|这个程序|能做什么',
  'zh-TW': '工作區|這個軟體|這個程式|能做什麼',
  en: 'workspace|program|app|get started|what can you do',
  ja: 'ワークスペース|このソフト|このアプリ|何ができ',
  ko: '작업 공간|이 프로그램|이 앱|무엇을 할 수',
})

/** What stands in every such question says nothing of what it is about. */
const ASKING: Texts = {
  'zh-CN': '怎么用|怎么使用|如何使用|怎么操作|快捷键|怎么画|怎么添加|怎么设置|能做什么',
  'zh-TW': '怎麼用|怎麼使用|如何使用|怎麼操作|快速鍵|怎麼畫|怎麼新增|怎麼設定|能做什麼',
  en: 'how do i|how can i|how to|where do i|shortcut|shortcuts|which key|which keys|what can you do',
  ja: '使い方|操作方法|ショートカット|どうやって|何ができ',
  ko: '사용법|사용하나요|단축키|어떻게 하|무엇을 할 수',
}

/**
 * The ASKING phrases do two jobs: they are this topic's words, and answerMarket strips them before
 * it searches. A phrase added there changes both.
 */
export const helpTopic: Topic = {
  words: ASKING,
  example: {
    'zh-CN': '这个工作区怎么用？',
    'zh-TW': '這個工作區怎麼用？',
    en: 'How do I use this workspace?',
    ja: 'このワークスペースの使い方は？',
    ko: '이 작업 공간은 어떻게 사용하나요?',
  },
  // Searches the help and lists what is found. A question about the whole program searches without
  // a text and gets the FIRST_STEPS heading, others get FOUND.
  async answerMarket(answering) {
    const { language, request } = answering.reading
    const isAboutAll = holdsAny(request.question, ABOUT_ALL)
    const asked = request.question.replaceAll(new RegExp(anyWordOf(ASKING), 'gi'), ' ').trim()
    // A question such as "快捷键" is nothing but an asking phrase, so stripping leaves it empty and
    // the original wording is searched instead.
    const question = isAboutAll ? undefined : cutText(asked || request.question, 200)
    // A search that returns nothing is treated like one with an empty list, so both end in
    // NOTHING.
    const { found = [] } = (await answering.use('search_help', { question })) ?? {}
    if (found.length === 0) return answering.write(NOTHING[language])
    const lines = found.slice(0, MAX_TOLD).map((text) => `- ${tell(text, language)}`)
    // The empty entry puts a blank line between the heading and the list.
    answering.write([(isAboutAll ? FIRST_STEPS : FOUND)[language], '', ...lines].join('\n'))
  },
}

/**
 * Chinese and Japanese take the full-width colon without a space. A text of exactly
 * MAX_TEXT_LENGTH stays whole, and the ellipsis marks a longer one as cut.
 */
function tell({ title, text, keys }: HelpText, language: Language): string {
  const isWide = language !== 'en' && language !== 'ko'
  const name = keys ? `**${title}** (${keys})` : `**${title}**`
  const told = text.length > MAX_TEXT_LENGTH ? `${cutText(text, MAX_TEXT_LENGTH)}…` : text
  return `${name}${isWide ? '：' : ': '}${told}`
}
