/*
 * Answers questions about using the program from short help texts and returns those that share the
 * most telling words with the question. One list per language is put together from the locale
 * catalogs, the shortcut table and the terms written out below, and each text is scored against
 * the question. When nothing matches and the question is written in another language, that
 * language's texts are searched, and the hits are carried back by their ids. The ids must
 * therefore be the same in every language. The lookup of a single lesson by id reads the same
 * catalog files.
 */
import { z } from 'zod'
import { loadCatalogFiles, type CatalogFiles } from '#app/i18n/catalog/catalogLoaders.ts'
import type { Turns } from '#local-services/http/turns.ts'
import { defineTool } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { readSyncedValue } from '#local-services/operations/workspace/syncRoutes.ts'
import type { LocaleCatalog } from '#locales/assembleCatalog.ts'
import { EDITION, hasEditionFeature } from '#packages/core/markets/edition.ts'
import { fieldsOf, type Fields } from '#packages/core/records/readFields.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import {
  getEffectiveShortcut,
  UNBOUND_SHORTCUT,
  type CustomShortcuts,
} from '#packages/core/shortcuts/customShortcuts.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { shortcutsOfEdition } from '#packages/core/shortcuts/shortcutTable.ts'

/**
 * Applies to the first steps, to the direct matches and to the matches in another language.
 */
const MAX_FOUND = 8
/**
 * Only lessons are cut to this; the other kinds keep their full text.
 */
const MAX_TEXT_LENGTH = 600
/** A word of the title says more about a help text than one of its body. */
const TITLE_WEIGHT = 3
/** Of the best score. */
const LEAST_PART = 0.4

/**
 * Without `eager`, `import.meta.glob` gives loader functions, so a locale file is imported only
 * when its loader is called. Vite resolves the patterns at build time, which is why they are
 * literals. A settings tab has texts to search only if its folder is named here.
 */
const FILES = {
  ...import.meta.glob('/locales/{platformUi/firstRunTask,shortcutItems}/*.ts', { import: 'default' }),
  ...import.meta.glob('/locales/settings/{tabs,appearance,chart,drawing,alerts,review,language}/*.ts', {
    import: 'default',
  }),
  ...import.meta.glob('/locales/learningCenter/*.ts', { import: 'learningCenter' }),
} as CatalogFiles

/**
 * One shape for all sources, so that they can be ranked against each other. The ids stay apart by
 * their form: `lesson …`, `shortcut …`, `tab.key` for a setting, the English title for a term and
 * the bare task id for a first step.
 */
export interface HelpText {
  /** The same in every language. */
  id: string
  /**
   * Two kinds steer the code: 'first step' is what comes back without a question, and a 'term' can
   * move to the front of the ranking.
   */
  kind: 'first step' | 'term' | 'shortcut' | 'setting' | 'lesson'
  title: string
  text: string
  /** Such as "Alt+W". */
  keys?: string
  /** In the language of the question, for a text that was only found there. */
  asAsked?: HelpText
}

const args = z.object({
  question: z
    .string()
    .min(1)
    .max(200)
    .optional()
    .describe('What the user wants to do, in the language of the question. Without it, the first steps.'),
})

export const searchHelp = defineTool({
  purpose:
    'How this program is used: first steps, keyboard shortcuts, settings and lessons. Name buttons and keys as they are named here, in bold.',
  args,
  gives: undefined,
  hasOthersWords: false,
  // Tries the user's language first and goes on to the language of the question only when that
  // found nothing.
  async run({ question }: z.output<typeof args>, { language, docs, turns }) {
    const texts = await readHelp(language, docs)
    if (!question) return { data: { found: texts.filter(({ kind }) => kind === 'first step').slice(0, MAX_FOUND) } }
    const found = await rank(texts, question, turns)
    const spoken = languageOf(question)
    // With the same language on both sides, a second search would go over the same texts, so an
    // empty list is the answer.
    if (found.length > 0 || spoken === language) return { data: { found: found.slice(0, MAX_FOUND) } }
    // "布林带怎么用" on an English page
    const foreign = (await rank(await readHelp(spoken, docs), question, turns)).slice(0, MAX_FOUND)
    // The user gets the text in their own language, and `asAsked` holds the one that matched. A
    // match whose id is absent from the user's language is dropped.
    return {
      data: {
        found: foreign.flatMap((asAsked) => {
          const shown = texts.find(({ id }) => id === asAsked.id)
          return shown ? { ...shown, asAsked } : []
        }),
      },
    }
  },
  // Leaves out `id` and `asAsked`, so a digest holds only the texts in the user's language.
  digest: ({ found }) => ({ found: found.map(({ kind, title, text, keys }) => ({ kind, title, text, keys })) }),
})

/**
 * Judges by script alone, and the order matters: Japanese mixes kana with Han characters, so kana
 * has to be looked for before Han. A question in Han characters only counts as 'zh-CN', also when
 * it is Japanese or traditional Chinese. Whatever has none of these scripts counts as English.
 */
function languageOf(question: string): Language {
  if (/[\p{Script=Hiragana}\p{Script=Katakana}]/u.test(question)) return 'ja'
  if (/\p{Script=Hangul}/u.test(question)) return 'ko'
  return /\p{Script=Han}/u.test(question) ? 'zh-CN' : 'en'
}

/**
 * Collects all help texts of one language. Their order here decides between equal scores later,
 * because the sort in `rank` is stable: first steps come before terms, then lessons, shortcuts and
 * settings.
 */
async function readHelp(language: Language, docs: Documents): Promise<HelpText[]> {
  const catalog = await loadCatalogFiles(language, FILES)
  // Walks down the catalog one name at a time and passes each level through `fieldsOf`, as the
  // catalog's type promises nothing about what is inside.
  const groupAt = (...names: string[]) => names.reduce((group, name) => fieldsOf(group[name]), fieldsOf(catalog))
  const steps = Object.entries(groupAt('platformUi', 'firstRunTask', 'tasks')).flatMap(([id, task]): HelpText[] => {
    const { label, description } = fieldsOf(task)
    const isHere = id !== DRAGON_TASK || hasEditionFeature('dragon-tiger')
    return isHere ? [{ id, kind: 'first step', title: String(label), text: String(description) }] : []
  })
  // The title is taken out of the body so that its words do not count there as well. The cut comes
  // before the ranking, so a word beyond it cannot find the lesson.
  const lessons = Object.entries(groupAt('learningCenter', 'lessons')).map(([id, lesson]): HelpText => {
    const { title, ...rest } = lesson as LocaleCatalog & { title: string }
    return { id: `lesson ${id}`, kind: 'lesson', title, text: cutText(joinTexts(textsIn(rest)), MAX_TEXT_LENGTH) }
  })
  // The user's own key bindings, so that an answer names the keys that work for them.
  const custom = fieldsOf(readSyncedValue(docs, 'customShortcuts')) as CustomShortcuts
  const items = groupAt('shortcutItems')
  const shortcuts = shortcutsOfEdition(EDITION).flatMap(({ id }): HelpText[] => {
    const { label, description } = fieldsOf(items[id])
    const keys = getEffectiveShortcut(id, custom)
    // A shortcut without keys would have nothing to tell, so it is left out.
    if (keys === UNBOUND_SHORTCUT) return []
    return [{ id: `shortcut ${id}`, kind: 'shortcut', title: String(label), text: String(description), keys }]
  })
  // The English title serves as the id in every language; changing it changes the id.
  const terms = TERMS.map(({ title, text }): HelpText => {
    return { id: title.en, kind: 'term', title: title[language], text: text[language] }
  })
  return [...steps, ...terms, ...lessons, ...shortcuts, ...settingsIn(fieldsOf(catalog['settings']), language)]
}

interface LessonTexts {
  title: string
  brief: string
  explanation?: Record<string, string>
  keyPoints?: Record<string, string>
}

/** Undefined for an id that no lesson has. */
export async function findLesson(language: Language, id: string): Promise<LessonTexts | undefined> {
  const { lessons } = fieldsOf((await loadCatalogFiles(language, FILES))['learningCenter'])
  // `Object.hasOwn` keeps an id such as "constructor" from finding something on the prototype. The
  // cast checks nothing, so the shape of a lesson rests on the locale files.
  return Object.hasOwn(fieldsOf(lessons), id) ? (fieldsOf(lessons)[id] as LessonTexts) : undefined
}

/** Its list is the mainland's. */
const DRAGON_TASK = 'viewDragonList'

/** Figures that people ask about and that no lesson explains. */
const TERMS: readonly { title: Texts; text: Texts }[] = [
  {
    title: { 'zh-CN': '市盈率（PE）', 'zh-TW': '本益比（PE）', en: 'P/E ratio (PE)', ja: 'PER（PE）', ko: 'PER(PE)' },
    text: {
      'zh-CN': '股价除以每股收益：按现在的利润，多少年赚回股价。TTM 用最近四个季度的利润。亏损的公司没有市盈率。',
      'zh-TW': '股價除以每股盈餘：按現在的獲利，多少年賺回股價。TTM 用最近四季的獲利。虧損的公司沒有本益比。',
      en: 'The price divided by the earnings per share: how many years of the present profit the price equals. TTM counts the last four quarters. A company with a loss has none.',
      ja: '株価を1株当たり利益で割った値で、今の利益の何年分かを示します。TTMは直近4四半期の利益を使います。赤字の会社にはありません。',
      ko: '주가를 주당순이익으로 나눈 값으로, 현재 이익의 몇 년 치인지 나타냅니다. TTM은 최근 4개 분기 이익을 씁니다. 적자 기업에는 없습니다.',
    },
  },
  {
    title: { 'zh-CN': '量比', 'zh-TW': '量比', en: 'Volume ratio', ja: '出来高倍率', ko: '거래량 비율' },
    text: {
      'zh-CN': '今天每分钟的平均成交量，除以过去 5 个交易日每分钟的平均成交量。大于 1 说明比平时活跃。',
      'zh-TW': '今天每分鐘的平均成交量，除以過去 5 個交易日每分鐘的平均成交量。大於 1 表示比平時活躍。',
      en: "Today's average volume a minute divided by that of the last 5 trading days. Above 1, there is more trade than usual.",
      ja: '今日の1分当たり平均出来高を、過去5取引日の平均で割った値です。1を超えると普段より活発です。',
      ko: '오늘의 분당 평균 거래량을 지난 5거래일 평균으로 나눈 값입니다. 1보다 크면 평소보다 활발합니다.',
    },
  },
  {
    title: { 'zh-CN': '成交量', 'zh-TW': '成交量', en: 'Volume', ja: '出来高', ko: '거래량' },
    text: {
      'zh-CN': '一段时间里成交了多少股、多少手。量大说明参与的人多，不说明价格往哪边走。',
      'zh-TW': '一段時間裡成交了多少股、多少張。量大表示參與的人多，不表示價格往哪邊走。',
      en: 'How many shares, lots or coins changed hands in a time. High volume means that many take part, and not which way the price goes.',
      ja: '一定の期間に売買が成立した数量です。多いほど参加者が多いことを示しますが、価格の方向は示しません。',
      ko: '일정 기간에 거래가 체결된 수량입니다. 많을수록 참여자가 많다는 뜻이며, 가격의 방향을 알려 주지는 않습니다.',
    },
  },
  {
    title: {
      'zh-CN': '顶背离、底背离',
      'zh-TW': '頂背離、底背離',
      en: 'Bearish divergence, bullish divergence',
      ja: '弱気ダイバージェンス、強気ダイバージェンス',
      ko: '하락 다이버전스, 상승 다이버전스',
    },
    text: {
      'zh-CN':
        '顶背离：价格创新高，MACD 等指标却没有，上涨的力气在变小。底背离：价格创新低，指标却没有，下跌的力气在变小。背离可以持续很久。',
      'zh-TW':
        '頂背離：價格創新高，MACD 等指標卻沒有，上漲的力道在變小。底背離：價格創新低，指標卻沒有，下跌的力道在變小。背離可以持續很久。',
      en: 'Bearish: the price makes a new high, and an indicator such as the MACD does not, so the rise loses strength. Bullish: the same at a new low, so the fall does. It may last long.',
      ja: '弱気は、価格が高値を更新してもMACDなどの指標が更新せず、上昇の勢いが弱まっている状態です。強気は、安値で同じことが起き、下落の勢いが弱まっている状態です。長く続くこともあります。',
      ko: '하락은 가격이 신고가를 내도 MACD 같은 지표는 그렇지 않아 상승 힘이 약해지는 상태입니다. 상승은 신저가에서 같은 일이 생겨 하락 힘이 약해지는 상태입니다. 오래 이어질 수 있습니다.',
    },
  },
  {
    title: { 'zh-CN': '主力', 'zh-TW': '主力', en: 'Main force', ja: '主力（大口資金）', ko: '주력자금' },
    text: {
      'zh-CN': '下大单和特大单的资金。主力净流入是它们买入的金额减去卖出的金额。期货的主力合约，是成交最多的那个合约。',
      'zh-TW': '下大單和特大單的資金。主力淨流入是它們買進的金額減去賣出的金額。期貨的主力合約，是成交最多的那個合約。',
      en: 'The money behind large and very large orders. Its net inflow is what these bought, less what they sold.',
      ja: '大口・超大口の注文を出す資金です。純流入額は、その買いから売りを引いた金額です。',
      ko: '대형·초대형 주문을 내는 자금입니다. 순유입액은 그 매수액에서 매도액을 뺀 금액입니다.',
    },
  },
]

/**
 * The start of the path that opens a setting's text, before the name of its tab.
 */
const SETTINGS: Texts = { 'zh-CN': '设置', 'zh-TW': '設定', en: 'Settings', ja: '設定', ko: '설정' }

/** Those that the dialog explains, each with the tab that holds it. */
function settingsIn(catalog: Fields, language: Language): HelpText[] {
  return Object.entries(fieldsOf(catalog['tabs'])).flatMap(([tab, name]) => {
    const texts = fieldsOf(catalog[tab])
    const place = `${SETTINGS[language]} › ${String(name)}`
    return Object.entries(texts).flatMap(([key, title]): HelpText[] => {
      // A key is explained by its neighbour with `Desc` at the end: `theme` by `themeDesc`. The
      // neighbour does not become an entry of its own, unless there were a `themeDescDesc`.
      const explained = texts[`${key}Desc`]
      if (typeof title !== 'string' || (explained === undefined && !UNEXPLAINED.includes(`${tab}.${key}`))) return []
      // `filter(Boolean)` drops a missing explanation, so that a setting from `UNEXPLAINED` shows
      // its place without a separator behind it.
      return [{ id: `${tab}.${key}`, kind: 'setting', title, text: [place, explained].filter(Boolean).join(' · ') }]
    })
  })
}

/** Their names say enough. */
const UNEXPLAINED = ['appearance.theme', 'language.displayLanguage', 'alerts.sound', 'alerts.systemNotif']

/** Headings and points have no full stop. */
function joinTexts(texts: readonly string[]): string {
  // Joins everything with " · " and then turns the separator into a space where a sentence has
  // ended: "Setup", "Wait for it." and "Then act" become "Setup · Wait for it. Then act".
  return texts.join(' · ').replaceAll(/(?<=[.!?。！？]) · /g, ' ')
}

/**
 * Flattens nested groups depth first, so the texts keep the order in which the catalog lists them.
 */
function textsIn(catalog: LocaleCatalog): string[] {
  return Object.values(catalog).flatMap((part) => (typeof part === 'string' ? part : textsIn(part)))
}

/** Those that share words with the question, the best first. A word that stands in many texts says little. */
async function rank(texts: readonly HelpText[], question: string, turns: Turns): Promise<HelpText[]> {
  // `words[i]` belongs to `texts[i]`; the scoring below relies on the two having the same order.
  const words = await turns.map(texts, ({ title, text }) => ({ title: wordsIn(title), text: wordsIn(text) }))
  const asked = wordsIn(question)
  const weights = [...asked].map((word) => {
    const holders = words.filter(({ title, text }) => title.has(word) || text.has(word)).length
    // The rarer a word, the heavier. Among 99 texts, a word in 9 of them weighs ln(100 / 10),
    // about 2.3, and one in all of them ln(100 / 100) = 0. The added ones keep a word that no text
    // has from dividing by zero.
    return [word, Math.log((texts.length + 1) / (holders + 1))] as const
  })
  const scoreOf = ({ title, text }: (typeof words)[number]) =>
    weights.reduce((sum, [word, weight]) => {
      // A word in the body counts once, in the title three times, and in both four times its
      // weight.
      return sum + weight * (Number(text.has(word)) + TITLE_WEIGHT * Number(title.has(word)))
    }, 0)
  // A text that shares only words of weight 0 goes out here with those that share none. What
  // remains is sorted, so `found[0]` has the best score: if that is 10, scores below 4 are dropped
  // next. With nothing found, that filter has no element to visit and never reads `found[0]`.
  const found = texts
    .map((text, index) => ({ text, words: words[index]!, score: scoreOf(words[index]!) }))
    .filter(({ score }) => score > 0)
    .toSorted((a, b) => b.score - a.score)
  // Texts that share only a common word with the question would bury the one that answers it.
  const best = found.filter(({ score }) => score >= found[0]!.score * LEAST_PART)
  // "What is volume?" names that term, and many a lesson has a "what" as well.
  const named = best.filter(
    ({ text, words: { title } }) => text.kind === 'term' && [...title].every((word) => asked.has(word)),
  )
  // The set keeps the first place of each text, so a named term moves to the front and does not
  // appear twice. This works because both lists hold the same objects.
  return [...new Set([...named, ...best])].map(({ text }) => text)
}

/** One word for one thing, also where people and the settings write it differently. */
const SAME_WORDS: readonly [written: string, meant: string][] = [
  ['colour', 'color'],
  ['配色', '颜色'],
  ['提醒', '预警'],
  ['警示', '预警'],
  ['画线', '绘图'],
]

/**
 * Chinese, Japanese and Korean words have no safe borders, so each pair of characters counts as one. Katakana words are
 * longer, and many share two.
 */
export function wordsIn(text: string): Set<string> {
  // Question and help texts both go through here, so a rough rule does no harm as long as it
  // treats both alike. The synonyms are replaced last, since their list is written in lower case
  // and simplified characters.
  const words = new Set<string>()
  const plain = SAME_WORDS.reduce(
    (rest, [written, meant]) => rest.replaceAll(written, meant),
    simplifiedText(text.toLowerCase()),
  )
  // Cuts the text into runs of one script and skips spaces and punctuation: "macd指标" gives "macd"
  // and "指标". Han and Hiragana share a run.
  for (const [run] of plain.matchAll(
    /[\p{Script=Han}\p{Script=Hiragana}]+|[\p{Script=Katakana}ー]+|\p{Script=Hangul}+|[\p{Script=Latin}\p{N}]+/gu,
  )) {
    // Drops a plural "s" after at least three word characters: "averages" becomes "average", while
    // "gas" stays.
    if (/^[\p{Script=Latin}\p{N}]+$/u.test(run)) words.add(run.replace(/(?<=\w{3})s$/, ''))
    else {
      const length = /^[\p{Script=Katakana}ー]/u.test(run) ? 3 : 2
      // The window moves by one character, so "布林带" gives "布林" and "林带". `Math.max` grants one
      // round to a run shorter than the window, which would otherwise yield nothing.
      for (let start = 0; start < Math.max(1, run.length - length + 1); start++) {
        words.add(run.slice(start, start + length))
      }
    }
  }
  return words
}
