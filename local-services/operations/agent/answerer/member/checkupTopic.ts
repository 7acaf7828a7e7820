/*
 * Checks the user's watchlist, or one group of it, and tells how it moved. A snapshot gives the
 * day's moves and a closer look at some instruments. If the question sets a condition on the day's
 * change, the answer lists what meets it and stops there. Otherwise it names the largest moves on
 * the side asked about, adds notes on yearly highs, lows and volume, and puts any facts about
 * membership or size in front. Conditions that can't be applied to the list are noted as left out
 * of the answer.
 */
import {
  groupNamedIn,
  groupsBeside,
  readWatchlistGroups,
} from '#local-services/operations/agent/tools/member/watchlistGroups.ts'
import {
  watchedInstruments,
  type Move,
  type WatchedInstrument,
} from '#local-services/operations/agent/tools/member/watchlistSnapshot.ts'
import { changeText, listText, nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { term } from '#local-services/operations/agent/wording/terms.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { readWatchlist } from '#local-services/operations/workspace/watchlistRoutes.ts'
import { OWN_MARKET } from '#packages/core/markets/edition.ts'
import type { ScreenLeaf, ScreenOperator } from '#packages/core/screen/ScreenSpec.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import {
  companiesMissing,
  idsNamedIn,
  namesInQuestion,
} from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import { leavesOf } from '#local-services/operations/agent/answerer/market/searchStocks.ts'
import { readStockConditions, tellSearch } from '#local-services/operations/agent/answerer/market/stockConditions.ts'
import { joinSentences } from '#local-services/operations/agent/answerer/instrument/tellSummary.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'

/**
 * Limits the largest moves as well as each note on highs, lows and volume.
 */
const MAX_NAMED = 3
/** Of those that meet a condition. The table below the text has more of them. */
const MAX_MET = 10
/** In percent of the year's range. */
const NEAR_END = 5
/** Twice the usual volume is rare enough to be told. */
const UNUSUAL_VOLUME = 2

/**
 * Several keys are looked up by value: `fell`, `rose` and `moved` match those of RANKS, while
 * `high`, `low` and `volume` are the keys that note accepts. Renaming one means renaming it there
 * too.
 */
const SENTENCES = {
  moved: {
    'zh-CN': '{of}中 {up} 只上涨，{down} 只下跌，变动最大的是{list} {ref}。',
    'zh-TW': '{of}中 {up} 檔上漲，{down} 檔下跌，變動最大的是{list} {ref}。',
    en: 'Of {of}, {up} rose and {down} fell. The largest moves: {list} {ref}.',
    ja: '{of}では値上がり{up}、値下がり{down}です。変動が大きいのは{list}です {ref}。',
    ko: '{of} 중 상승 {up}개, 하락 {down}개입니다. 가장 크게 움직인 종목: {list} {ref}.',
  },
  fell: {
    'zh-CN': '{of}中 {up} 只上涨，{down} 只下跌，表现最弱的是{list} {ref}。',
    'zh-TW': '{of}中 {up} 檔上漲，{down} 檔下跌，表現最弱的是{list} {ref}。',
    en: 'Of {of}, {up} rose and {down} fell. The weakest: {list} {ref}.',
    ja: '{of}では値上がり{up}、値下がり{down}です。最も弱いのは{list}です {ref}。',
    ko: '{of} 중 상승 {up}개, 하락 {down}개입니다. 가장 약한 종목: {list} {ref}.',
  },
  rose: {
    'zh-CN': '{of}中 {up} 只上涨，{down} 只下跌，表现最强的是{list} {ref}。',
    'zh-TW': '{of}中 {up} 檔上漲，{down} 檔下跌，表現最強的是{list} {ref}。',
    en: 'Of {of}, {up} rose and {down} fell. The strongest: {list} {ref}.',
    ja: '{of}では値上がり{up}、値下がり{down}です。最も強いのは{list}です {ref}。',
    ko: '{of} 중 상승 {up}개, 하락 {down}개입니다. 가장 강한 종목: {list} {ref}.',
  },
  met: {
    'zh-CN': '{of}中符合「{condition}」的有 {count} 只：{list} {ref}。',
    'zh-TW': '{of}中符合「{condition}」的有 {count} 檔：{list} {ref}。',
    en: 'In {of}, "{condition}" holds for {count}: {list} {ref}.',
    ja: '{of}で「{condition}」に当てはまるのは{count}銘柄です：{list} {ref}。',
    ko: "{of} 중 '{condition}'에 맞는 종목 {count}개: {list} {ref}.",
  },
  noneMet: {
    'zh-CN': '{of}中没有符合「{condition}」的标的 {ref}。',
    'zh-TW': '{of}中沒有符合「{condition}」的標的 {ref}。',
    en: 'In {of}, "{condition}" holds for none {ref}.',
    ja: '{of}に「{condition}」に当てはまる銘柄はありません {ref}。',
    ko: "{of} 중 '{condition}'에 맞는 종목이 없습니다 {ref}.",
  },
  high: {
    'zh-CN': '接近一年高点：{list}。',
    'zh-TW': '接近一年高點：{list}。',
    en: 'Near the high of a year: {list}.',
    ja: '1年の高値圏：{list}。',
    ko: '1년 고점 부근: {list}.',
  },
  low: {
    'zh-CN': '接近一年低点：{list}。',
    'zh-TW': '接近一年低點：{list}。',
    en: 'Near the low of a year: {list}.',
    ja: '1年の安値圏：{list}。',
    ko: '1년 저점 부근: {list}.',
  },
  volume: {
    'zh-CN': '成交量明显放大：{list}。',
    'zh-TW': '成交量明顯放大：{list}。',
    en: 'Unusual volume: {list}.',
    ja: '出来高が急増：{list}。',
    ko: '거래량 급증: {list}.',
  },
  quiet: {
    'zh-CN': '没有标的处于一年高低点，成交量也都正常。',
    'zh-TW': '沒有標的處於一年高低點，成交量也都正常。',
    en: 'None stands at a high or low of the year, and no volume is unusual.',
    ja: '1年の高値・安値圏の銘柄はなく、出来高も通常どおりです。',
    ko: '1년 고점·저점에 있는 종목은 없고 거래량도 평소 수준입니다.',
  },
  partly: {
    'zh-CN': '一年高低点和成交量只看了变动最大的 {count} 只。',
    'zh-TW': '一年高低點和成交量只看了變動最大的 {count} 檔。',
    en: 'For highs, lows and volumes, only the {count} that moved most were looked at.',
    ja: '1年の高値・安値と出来高は、変動が大きい{count}銘柄だけを調べました。',
    ko: '1년 고점·저점과 거래량은 가장 크게 움직인 {count}개만 살펴보았습니다.',
  },
  isIn: {
    'zh-CN': '是的，{name}在{of}里。',
    'zh-TW': '是的，{name}在{of}裡。',
    en: 'Yes, {name} is in {of}.',
    ja: 'はい、{name}は{of}にあります。',
    ko: '네, {name} 종목은 {of}에 있습니다.',
  },
  isNotIn: {
    'zh-CN': '没有，{name}不在{of}里。',
    'zh-TW': '沒有，{name}不在{of}裡。',
    en: 'No, {name} is not in {of}.',
    ja: 'いいえ、{name}は{of}にありません。',
    ko: '아니요, {name} 종목은 {of}에 없습니다.',
  },
  count: {
    'zh-CN': '{of}里共有 {count} 只。',
    'zh-TW': '{of}裡共有 {count} 檔。',
    en: 'Instruments in {of}: {count}.',
    ja: '{of}には{count}銘柄あります。',
    ko: '{of}에는 종목이 {count}개 있습니다.',
  },
  empty: {
    'zh-CN': '这里还没有自选股。右键图表上方的标的名称，或在选股窗口点星标，即可加入。',
    'zh-TW': '這裡還沒有自選股。在選股視窗點星號即可加入。',
    en: 'There is nothing in this list yet. Star an instrument in the search to add it.',
    ja: 'このリストにはまだ銘柄がありません。検索で星を押すと追加できます。',
    ko: '이 목록에는 아직 종목이 없습니다. 검색에서 별을 누르면 추가됩니다.',
  },
} satisfies Record<string, Texts>

const EMPTY_GROUP: Texts = {
  'zh-CN': '{of}里还没有标的。',
  'zh-TW': '{of}裡還沒有標的。',
  en: 'There is nothing in {of} yet.',
  ja: '{of}にはまだ銘柄がありません。',
  ko: '{of}에는 아직 종목이 없습니다.',
}
const WHOLE: Texts = {
  'zh-CN': '自选股',
  'zh-TW': '自選股',
  en: 'your watchlist',
  ja: 'ウォッチリスト',
  ko: '관심종목',
}
const GROUP: Texts = {
  'zh-CN': '“{name}”分组',
  'zh-TW': '「{name}」群組',
  en: 'the group "{name}"',
  ja: 'グループ「{name}」',
  ko: '"{name}" 그룹',
}

/** "Which of my watchlist fell the most?" */
const FELL =
  /跌|亏|最[差弱]|\b(?:fell|fall|falling|lost|losers?|worst|weak(?:est)?|drop(?:ped)?|down)\b|下落|下が|値下がり|내린|떨어|하락/i
const ROSE =
  /涨|最[强強好]|\b(?:rose|rise|rising|gained|gainers?|best|strong(?:est)?|up)\b|上昇|上が|値上がり|오른|상승/i
/** "Is AAPL on my watchlist?", but not "Is AAPL up?" */
const ASKS_WHETHER =
  /^\W*(?:is|are|do i|have i|did i)\b|(?:在|有|加).{0,20}吗|有没有|是否|是不是|在不在|(?:あります|入ってい|登録してい).*か|(?:있|들어|추가했)[^\s]*(?:나요|어요?|습니까|지)\W*$/i
const LIST_WORDS =
  /\b(?:(?:stocks?|shares?|names|ones) )?(?:in|of|on|from) my (?:watch ?list|stocks|list)\b|\bmy (?:watch ?list|stocks)\b|\bwatched (?:stocks?|shares?)\b|我?的?自选股?(?:[里中]面?的?)?|我的股票[里中]?|ウォッチリスト(?:の中)?[でのに]?|관심 ?종목 ?(?:중에서?|에서)?/gi
/** "How is my Drinks group doing?", but not "How do I delete my Drinks group?" */
const ASKS_ABOUT =
  /^\W*(?:check|how(?:'s| is| are| did| has| have| many)|which|what|show)\b|检查|怎么样|如何|哪些|有什么|多少[只档]|点検|どう|どの|何|調子|様子|状況|점검|어때|어떤|어떻|몇/i
const GROUP_WORD = /\bgroups?\b|[分群]组|グループ|그룹/iu
const ASKS_COUNT = /\bhow many\b|(?:多少|几)[只支个档]|いくつ|何(?:銘柄|個|件)|몇 ?(?:개|종목)/i
/**
 * Turns a change into a rank where larger means more of what was asked. For `fell`, -3 ranks as 3
 * and +1 as -1, so a positive rank also shows that the move went the right way.
 */
const RANKS = {
  fell: (change: number) => -change,
  rose: (change: number) => change,
  moved: Math.abs,
}

export const checkupTopic: Topic = {
  example: {
    'zh-CN': '检查我的自选股',
    'zh-TW': '檢查我的自選股',
    en: 'Check my watchlist',
    ja: 'ウォッチリストを点検して',
    ko: '관심종목을 점검해 줘',
  },
  suits: (_, { docs }) => readWatchlist(docs).entries.length > 0,
  titles: async ({ docs }) => readWatchlistGroups(docs).map(({ name }) => name),
  // Without a group in the question, the id is undefined and the whole list is checked.
  answerMarket: (answering) => checkWatchlist(answering, groupNamedIn(answering.question, answering.reading)?.group.id),
}

/** The groups of the watchlist that a question is about, and nothing else but what may be in them. */
export function groupsAskedAbout({ question, reading }: Answering): string[] {
  const hasWord = GROUP_WORD.test(question)
  const asksWhether = hasWord && ASKS_WHETHER.test(question)
  // A group's name alone isn't enough, since it may be an everyday word. The question has to be
  // phrased as one about its contents.
  const named = asksWhether || ASKS_ABOUT.test(question) ? groupNamedIn(question, reading) : undefined
  if (!named) return []
  const groups = groupsBeside(named, question, reading)
  const { catalogue } = reading.markets
  // The rest after the last group is what remains once the names of all groups are taken out.
  const { names, rest } = namesInQuestion(groups.at(-1)!.rest, catalogue)
  // "How is Tech doing?" is about that group, but neither "what is MACD?" nor "what are my alerts?".
  const areNames = groups.every(({ written }) => {
    const said = namesInQuestion(written, catalogue)
    // A group's written name has to hold either an instrument's name or some word that isn't
    // filler, or it is no evidence that the group is meant.
    return said.names.length > 0 || said.rest !== ''
  })
  // No instrument may be named beside the groups. The word "group" then settles it, and without
  // that word nothing else may be left of the question.
  const isAlone = names.length === 0 && (hasWord || (rest === '' && areNames))
  // "Is AAPL in my Tech group?" names an instrument and so isn't alone, but asking whether it is
  // there makes it a question about the group all the same.
  return isAlone || asksWhether ? groups.map(({ group }) => group.id) : []
}

/** The whole list, or one group of it. */
export async function checkWatchlist(answering: Answering, groupId?: string): Promise<void> {
  const { language } = answering.reading
  const found = await answering.use('watchlist_snapshot', groupId === undefined ? {} : { groupId })
  const groupName = readWatchlistGroups(answering.reading.docs).find(({ id }) => id === groupId)?.name
  // An id that fits no group leaves the name undefined, and the list is then called the watchlist.
  const of = groupName === undefined ? WHOLE[language] : fillText(GROUP[language], { name: groupName })
  if (!found) return answering.say(groupName ? EMPTY_GROUP : SENTENCES.empty, { of })
  const { question, reading } = answering
  // Companies that the question names but the catalogue lacks are noted, so that the answer
  // doesn't pass over them in silence.
  for (const name of companiesMissing(question, reading.markets.catalogue)) answering.details.leaveOut(name)
  // `moves` covers the list for the day's change, while `watched` has the instruments with yearly
  // range and volume. The flag tells that these are only some of the list.
  const { moves: all, watched, up, down, isPartlyLookedInto, evidenceId } = found
  const nameOf = ({ instrument }: Move) => nameIn(instrument, language)
  const tellMoves = (list: readonly Move[]) =>
    listText(
      list.map((one) => `${nameOf(one)} ${changeText(one.changePercent!)}`),
      language,
    )
  const asked = changeAskedIn(answering, groupName)
  if (asked) {
    // Filters all moves and not just `watched`, because a condition has to be tested on the whole
    // list.
    const met = all.filter(asked.isMet)
    // The count is that of all matches, though the text names no more than MAX_MET of them.
    answering.say(SENTENCES[met.length > 0 ? 'met' : 'noneMet'], {
      of,
      condition: asked.told,
      count: met.length,
      list: tellMoves(met.slice(0, MAX_MET)),
      ref: `[${evidenceId}]`,
    })
    return answering.writeBlocks()
  }
  // Drops both null and 0: an unknown change can't be ranked, and an unchanged instrument is no
  // move.
  const moves = watched.filter(({ changePercent }) => changePercent)
  // Falling is tested first, so a question with words for both sides is answered with the weakest.
  const side = FELL.test(answering.question) ? 'fell' : ROSE.test(answering.question) ? 'rose' : 'moved'
  const ofSide = moves.filter(({ changePercent }) => RANKS[side](changePercent!) > 0)
  // If nothing moved the way that was asked, all moves are ranked instead. Asked for the weakest
  // of +1 and +3, the ranks are -1 and -3, and +1 comes first.
  const largest = (ofSide.length > 0 ? ofSide : moves)
    .toSorted((a, b) => RANKS[side](b.changePercent!) - RANKS[side](a.changePercent!))
    .slice(0, MAX_NAMED)
  const moved = fillText(SENTENCES[side][language], {
    of,
    up,
    down,
    list: tellMoves(largest),
    ref: `[${evidenceId}]`,
  })
  // With NEAR_END at 5, the high starts at 95 and the low ends at 5, both included. The checks for
  // null matter: in a comparison null counts as 0, so an unknown range would otherwise pass as a
  // low.
  const notes = [
    note(
      'high',
      watched.filter(({ yearRangePercent }) => yearRangePercent !== null && yearRangePercent >= 100 - NEAR_END),
    ),
    note(
      'low',
      watched.filter(({ yearRangePercent }) => yearRangePercent !== null && yearRangePercent <= NEAR_END),
    ),
    note(
      'volume',
      watched.filter(({ volumeRatio }) => volumeRatio !== null && volumeRatio >= UNUSUAL_VOLUME),
    ),
  ]
  const told = notes.map((tell) => tell(language, nameOf)).filter(Boolean)
  const members = factsOfMembers(answering, { of, groupId })
  // The quiet sentence is used only if all three notes are empty, as it denies each of them.
  const notable = told.length > 0 ? told : [SENTENCES.quiet[language]]
  // Qualifies the notes, the quiet sentence included, when they rest on part of the list.
  if (isPartlyLookedInto) notable.push(fillText(SENTENCES.partly[language], { count: watched.length }))
  answering.write(joinSentences([...members, moved, ...notable], language))
  answering.writeBlocks()
}

/**
 * Partial, as an operator without an entry makes limitOf give up on its condition. A range is
 * handled there and needs no entry.
 */
const COMPARISONS: Partial<Record<ScreenOperator, (change: number, limit: number) => boolean>> = {
  '>': (change, limit) => change > limit,
  '>=': (change, limit) => change >= limit,
  '<': (change, limit) => change < limit,
  '<=': (change, limit) => change <= limit,
}

/**
 * Accepts a hyphen or a real minus sign, and the full-width percent sign of East Asian input.
 */
const PERCENT = /[-−]?\d+(?:\.\d+)?\s*[%％]/g

/**
 * `side` is compared with the limit of a move, and `told` is the key of the term that names the
 * condition in the answer.
 */
const AT_LIMIT = [
  { side: 'up', words: /涨停|limit[- ]?up|upper limit|ストップ高|상한가/i, told: 'limitUp' },
  { side: 'down', words: /跌停|limit[- ]?down|lower limit|ストップ安|하한가/i, told: 'limitDown' },
] as const

/** "Which of my watchlist are down more than 2%?" asks for those alone, and not for the weakest three. */
function changeAskedIn(
  answering: Answering,
  groupName: string | undefined,
): { told: string; isMet: (move: Move) => boolean } | undefined {
  const { question, reading } = answering
  const { language } = reading
  // Tested before the conditions are parsed, because standing at the limit is a state of the move
  // and not a percentage to compare with.
  const atLimit = AT_LIMIT.find(({ words }) => words.test(question))
  if (atLimit) return { told: term(atLimit.told, language), isMet: ({ limit }) => limit === atLimit.side }
  // The conditions are those of a search, which knows no list of the user's.
  const unnamed = groupName ? question.replaceAll(answering.read(groupName), ' ') : question
  // The words for the list and the group's name are blanked first, so the parser for searches sees
  // the conditions alone.
  const { where } = readStockConditions(unnamed.replaceAll(LIST_WORDS, ' '), { market: OWN_MARKET, language }) ?? {}
  // Alternatives joined by "any" aren't supported and give no limits, since isMet demands that all
  // limits hold.
  const limits = where && !('any' in where) ? leavesOf(where).map(limitOf) : []
  // One condition on something else than the day's change discards them all, as applying the rest
  // would answer a different question. The percentages are then noted as not followed, and the
  // usual check is told.
  if (!where || limits.length === 0 || limits.includes(undefined)) {
    for (const [percent] of question.matchAll(PERCENT)) answering.details.leaveOut(percent)
    return undefined
  }
  return {
    told: tellSearch({ where }, language),
    // An unknown change never meets a condition. With the limit `< -2`, a change of -2.5 is met
    // and one of -2 isn't.
    isMet: ({ changePercent }) => changePercent !== null && limits.every((isWithin) => isWithin!(changePercent)),
  }
}

/** Undefined for a condition on something else than the day's change. */
function limitOf({ field, op, value }: ScreenLeaf): ((change: number) => boolean) | undefined {
  if (field !== 'pctChg' || !op) return undefined
  if (op === 'between' && Array.isArray(value)) {
    const [from, to] = value.map(Number) as [number, number]
    // Both ends are included, and the lower one has to come first, or nothing can match.
    return (change) => change >= from && change <= to
  }
  const compare = COMPARISONS[op]
  return compare && typeof value === 'number' ? (change) => compare(change, value) : undefined
}

/** What is asked about the list itself: whether it has an instrument, or how many it has. */
function factsOfMembers(answering: Answering, { of, groupId }: { of: string; groupId: string | undefined }): string[] {
  const { question, reading } = answering
  const { language, markets } = reading
  const members = watchedInstruments(reading, groupId)
  // A question of how many gets the count alone, without a sentence on each instrument named.
  if (ASKS_COUNT.test(question)) return [fillText(SENTENCES.count[language], { of, count: members.length })]
  // "Is AAPL up?" also begins like a question of whether, but its word for rising shows that it
  // asks about the price.
  if (!ASKS_WHETHER.test(question) || FELL.test(question) || ROSE.test(question)) return []
  // One sentence for each instrument that is named, and none if the question names none.
  return idsNamedIn(question, markets.catalogue).map((id) => {
    const key = members.some(({ instrumentId }) => instrumentId === id) ? 'isIn' : 'isNotIn'
    return fillText(SENTENCES[key][language], { name: nameIn(markets.catalogue.find(id)!, language), of })
  })
}

/**
 * Gives back a function, so that the instruments can be picked first and the wording done later
 * with one language and one way of naming. An empty selection yields an empty text, which the
 * caller filters out.
 */
function note(key: 'high' | 'low' | 'volume', found: WatchedInstrument[]) {
  return (language: Language, nameOf: (one: WatchedInstrument) => string): string => {
    const list = listText(found.slice(0, MAX_NAMED).map(nameOf), language)
    return found.length > 0 ? fillText(SENTENCES[key][language], { list }) : ''
  }
}
