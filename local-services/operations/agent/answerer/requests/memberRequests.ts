// Requests about the watchlist.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { checkWatchlist } from '#local-services/operations/agent/answerer/checkupTopic.ts'
import { namesInQuestion } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import { newNameIn, RENAMES } from '#local-services/operations/agent/answerer/newNameIn.ts'
import { WELL_KNOWN } from '#local-services/operations/agent/answerer/wellKnownNames.ts'
import { anyWord, anyWordOf, holdsAny } from '#local-services/operations/agent/answerer/words.ts'
import {
  groupNamedIn,
  groupsBeside,
  leavesGroupOpen,
  readWatchlistGroups,
} from '#local-services/operations/agent/tools/member/watchlistGroups.ts'
import { watchedInstruments } from '#local-services/operations/agent/tools/member/watchlistSnapshot.ts'
import { REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import type { ClauseRequest, RequestHandler } from './ClauseRequest.ts'
import { ONLY } from './indicatorsInRequest.ts'
import { findNamed, instrumentsMeantIn, listedInstrumentsIn, namesNothing } from './instrumentsInRequest.ts'
import { withoutQuotations } from './requestIn.ts'
import { KEEPS } from './spared.ts'
import { ADD, changesIn, OTHERS, REMOVE, saysOnly } from './verbs.ts'

export const WATCHLIST = anyWord('自选股?|观察列表|观察清单|关注列表|watch ?list|ウォッチ(?:リスト)?|관심(?: ?종목)?')
const EMPTIES = /\b(?:clear|empty|wipe)\b|清空|空に|비[우워]/gi
/** Before a name. "Star it" names no index. */
const WATCH_FIRST =
  /\b(?:watch|follow|track|keep an eye on|bookmark|favou?rite|save|star(?! ?(?:50|market|board)))\b|关注|追踪|标星号?|收藏|盯[着一]?下?/gi
/** The list, its place and the chart's own instrument in other words: "丢进收藏夹", "add this ticker to my favourites". */
const AROUND_WATCHED = anyWordOf({
  'zh-CN':
    '从|把|将|由|收藏夹|收藏|股票池|观察名单|观察|单子|名单|列表|星标|星号|小星星|星星|红心|星|打|点|丢|扔|塞|搁|存|归|收|踢|剔|拉|请|撤|拿|移|取关|取消|重新|回|进|到|里头|里面|里|中|图表|图|上|当前|现在看|看|这只|这股票|股票|标的|票|只|出|下|走|先|以后|之后|盯|不|放|清单|目前|这档|档|追踪',
  en: "list|lists|favorites|favourites|favorite|favourite|fav|symbol|ticker|stock|chart's|current|one|stick|drop|throw|save|keep|for later|into|off|out|unwatch|unfollow|unstar|remove|re-add|take|wrong|watch|do",
  ja: 'リスト|お気に入り|銘柄|登録|今|見てる|スター|星|つけ|付け|監視|入れ|とい|株|これ',
  ko: '목록|즐겨찾기|즐찾|별표|종목|등록|이거|지금|저장|담아|올려|넣어|찍어|실래요|줄래요?',
})
/** "The previous one", "另一张图上的", "这几只": others than the chart's own. */
const NOT_THE_CHARTS =
  /\b(?:these|those|them|all|both|other|others|previous|last|first|second|third|top|compared|every\w*|whole|whatever|results?|holdings|duplicates|again)\b|[几一两二三四五六七八九十\d]\s*[只支档个]|那|都|全|上一|第|另|其[他它余]|别的|对比|[刚昨]|重[复複]|旧|持仓|搜|すべて|全部|他の|さっき|前の|다른|모두|전부|방금/i
const ANOTHER = /那[只支档个]|\b(?:the|that) one\b/i
const OF_LISTS =
  /自选|关注|收藏|列表|观察|名单|清单|星|池|取关|追踪|盯|组|\b(?:un-?)?(?:watch\w*|lists?|fav\w*|follow\w*|star\w*|heart|track\w*|groups?)\b|リスト|ウォッチ|お気に入り|グループ|관심|목록|즐겨찾기|별표|그룹/i
/** "Unwatch BTC" */
const UNWATCHES =
  /\bun-?(?:watch|follow|star|fav\w*|heart)\b|\bstop (?:watching|following|tracking)\b|取消[^，。]{0,8}(?:关注|自选|收藏|星|追踪)|取关|不再?(?:关注|追踪|盯)|별표 ?해제|星を外/i
/** "Delete my watchlist" */
const LIST_ITSELF = /\b(?:remove|delete|drop) (?:my |the )?(?:whole |entire )?watch ?list\b/i

const TO_TOP =
  /置顶|[放移排挪钉拖提换][^，。]{0,8}最[前上][面头]?|[拖排放提移]到?第一[位个]?(?![^，。]*第)|提到前面来?|顶上去|\bpin\b|\b(?:to|at|on) (?:the )?(?:very )?top\b|最上|(?:一番|いちばん)上|맨 ?위/iu
/** Also "基金组". */
const GROUP = /\bgroups?\b|[分群]组|组(?![合件成])|グループ|그룹/iu
/** "The forex list" is a group as well, and so is whatever stands in quotation marks. */
const NAMED_LIST =
  /\b(?!(?:watch|my|the|your|this|that|an?|our|favou?rites?|fav|stocks?|whole|entire|to|in|on|from|off|into)\b)[a-z]+ list\b|(?:\b(?:in|into|to) (?:my |the )?|[放加][到进入])["“「](?!自选|(?:my )?watch)/i
/** "Remove it from Drinks", also without the "it", is about the chart's instrument, but "Delete Drinks" about the group. */
const OUT_OF_GROUP =
  /\b(?:it|this)\b|[它这]|これ|이 종목|\b(?:from|out of|off)\b(?!\s+(?:my |the )?watch)|从(?!自)|(?<!自选股?)里|(?<!リスト)から|(?<!종목)에서/iu
/** "Delete the group called Drinks" */
const CALLED = String.raw`\b(?:called|named)\b|叫做?|名为|という|이?라는`
export const NEW_GROUP =
  /(?:新建|创建|建立|新增|建|开|加(?![到入进密])|[搞弄整]一?个)[^，。]{0,20}(?:组|分[类類])|新分?组|\b(?:create|make|new|add(?!.* to (?:(?:\S+ ){0,4}?group|an? new)\b)|set up|need)\b.*\b(?:group|folder|(?:watch ?)?list (?:called|named))\b|[组类][^，。]{0,4}[建创]|新しいグループ|새 그룹|(?:グループ|という組)\s*[もを]?(?:新しく)?(?:作(?:って)?|追加)|그룹(?!에)[을도]? ?(?:\S+ ){0,4}?(?:만들고?|추가)/iu
const TO_END =
  /(?:[放移排挪拖]|沉到)[^，。]{0,8}(?:最[后下底][面下]?|底部)|\b(?:to|at) (?:the )?(?:very )?(?:bottom|end)\b|一番下|いちばん下|맨 ?(?:아래|밑)/iu
export const INTO_IT = /\b(?:to|in|into|on|onto|from|out of|off|with) it\b|放?进去|里面/iu

export const watch: RequestHandler = async (answering, request) => {
  if (UNWATCHES.test(request.text)) return unwatch(answering, request)
  // "Add AAPL to a new watchlist named Tech"
  const isNew = NEW_GROUP.test(withoutQuotations(request.text)) && newNameIn(request.text)
  if (isNew) return arrangeWatchlist(answering, request)
  request.details.passOver(WATCH_FIRST)
  return changeList(answering, request, 'add')
}

export const unwatch: RequestHandler = async (answering, request) => {
  const { text } = request
  // "把它从图上移走" is about no list.
  if (!OF_LISTS.test(text) && listedInstrumentsIn(answering, text).length === 0) return false
  return changeList(answering, request, 'remove')
}

/** Puts instruments on the list or into a group of it, or takes them out. "Delete Drinks" is about the group itself. */
async function changeList(answering: Answering, request: ClauseRequest, op: 'add' | 'remove'): Promise<void> {
  const { text } = request
  const { quote } = answering
  const named = groupMeantIn(answering, request)
  const isWhole = holdsAny(text, WATCHLIST) && (holdsAny(text, OTHERS, EMPTIES) || LIST_ITSELF.test(text))
  const isForAll = op === 'remove' && !named && isWhole && listedInstrumentsIn(answering, text).length === 0
  // "Keep only AAPL in my watchlist" would take all others off.
  if (isForAll || (KEEPS.test(quote) && ONLY.test(quote))) {
    const isEmpty = watchedInstruments(answering.reading).length === 0
    return isEmpty ? checkWatchlist(answering) : answering.say(REFUSALS.oneByOne)
  }
  // "Keep AAPL in my watchlist"
  if (op === 'remove' && KEEPS.test(quote) && changesIn(quote).length === 0) return answering.say(REFUSALS.nothingAsked)
  // "Add Azure Dragon Group to my watchlist" names only a company.
  const besides = namesInQuestion(text, answering.reading.markets.catalogue).rest
  if (!named && (NAMED_LIST.test(text) || GROUP.test(besides))) return tellNoGroup(answering, text)
  const groups = named ? groupsBeside(named, text, answering.reading) : []
  for (const { written } of groups) request.details.passOver(written)
  const rest = groups.at(-1)?.rest.replaceAll(RegExp(`${GROUP.source}|${CALLED}`, 'giu'), ' ') ?? text
  const isOfGroup = op === 'remove' && !OUT_OF_GROUP.test(rest)
  if (named && isOfGroup && namesNothing(rest, WATCHLIST, REMOVE, EMPTIES)) {
    for (const { id: groupId } of groups.map(({ group }) => group)) {
      // What leaves a group stays in the watchlist.
      const instrumentIds = watchedInstruments(answering.reading, groupId).map(({ instrumentId }) => instrumentId)
      if (!holdsAny(rest, EMPTIES)) await answering.use('manage_watchlist_group', { op: 'delete', groupId })
      else if (instrumentIds.length === 0) await checkWatchlist(answering, groupId)
      else await answering.use('change_watchlist', { op: 'remove', groupId, instrumentIds })
    }
    return
  }
  const instrumentIds = await watchedInstrumentsIn(answering, { ...request, text: rest })
  if (instrumentIds.length === 0) return
  if (!named) await answering.use('change_watchlist', { op, instrumentIds })
  for (const { group, way = op } of groups)
    await answering.use('change_watchlist', { op: way, instrumentIds, groupId: group.id })
}

/**
 * Those that a request names, or that were just spoken of: "茅台不看了，从自选里去掉". It is the chart's own only when nothing
 * else could be meant.
 */
async function watchedInstrumentsIn(answering: Answering, request: ClauseRequest): Promise<string[]> {
  const { text, before, namesChart } = request
  const words = [WATCHLIST, ADD, REMOVE, WATCH_FIRST]
  // "把右边图那只加自选" is about that chart's.
  const isOfOthers = !namesChart && NOT_THE_CHARTS.test(text)
  const isPlain = !isOfOthers && (saysOnly(text, ...words, AROUND_WATCHED) || namesNothing(text, ...words))
  // "画了线的那只不看了，取关吧", "全部加起来"
  const isUnclear = isPlain ? ANOTHER.test(before) : isOfOthers && namesNothing(text, ...words)
  if (isUnclear) return findNamed(answering, [])
  if (!isPlain) return instrumentsMeantIn(answering, text, ...words)
  const { names } = namesInQuestion(before, answering.reading.markets.catalogue)
  const unlisted = holdsAny(before, WELL_KNOWN) ? before : ''
  return instrumentsMeantIn(answering, names.join('、') || unlisted, ...words)
}

/** "510300这个ETF加自选" puts it into no group "ETF". */
function groupMeantIn({ reading }: Answering, { text, before }: ClauseRequest): ReturnType<typeof groupNamedIn> {
  const named = groupNamedIn(text, reading)
  // "Rename my Tech group to Chips and add AAPL to it"
  const spokenOf = !named && INTO_IT.test(text) ? groupNamedIn(before, reading) : undefined
  if (spokenOf) return { ...spokenOf, rest: text.replace(INTO_IT, ' it ') }
  if (!named || !holdsAny(named.rest, WATCHLIST) || GROUP.test(text)) return named
  const [, behind = ''] = text.split(named.written)
  return /^["”」』]?\s*[里中]/.test(behind) ? named : undefined
}

/** Instruments to the top or into a group, and new or deleted groups. Nothing else about the list's order can be done. */
export const arrangeWatchlist: RequestHandler = async (answering, request) => {
  const { text } = request
  if (RENAMES.test(text)) {
    const name = newNameIn(text)
    const named = name && groupNamedIn(text.slice(0, text.lastIndexOf(name)), answering.reading)
    if (!named) return name && GROUP.test(text) ? tellNoGroup(answering, text) : false
    for (const own of [named.written, name]) request.details.passOver(own)
    const newName = answering.asWritten(name)
    return answering.use('manage_watchlist_group', { op: 'rename', groupId: named.group.id, name: newName })
  }
  const name = NEW_GROUP.test(withoutQuotations(text)) ? newNameIn(text) : undefined
  if (name) {
    const rest = text.replace(name, ' ')
    const made = NEW_GROUP.exec(text)?.[0] ?? ''
    const behind = text.slice(Math.max(...[name, made].map((part) => text.indexOf(part) + part.length)))
    const isAdded = changesIn(rest.replace(made, ' ')).includes('add') || INTO_IT.test(rest)
    // Only the user opens a group.
    request.details.leaveOut(/\bopen (?:it|that)\b|打开\p{L}*|開いて|열어\p{L}*/iu.exec(behind)?.[0] ?? '')
    const isFilled = isAdded || listedInstrumentsIn(answering, rest).length > 0
    const about = (listedInstrumentsIn(answering, behind).length > 0 ? behind : rest.replace(made, ' '))
      .replace(INTO_IT, ' ')
      .replaceAll(/\b(?:with|called|named)\b/gi, ' ')
    const instrumentIds = isFilled ? await watchedInstrumentsIn(answering, { ...request, text: about }) : []
    request.details.passOver(name)
    const created = { name: answering.asWritten(name), ...(instrumentIds.length > 0 && { instrumentIds }) }
    await answering.use('manage_watchlist_group', { op: 'create', ...created })
    const [, next] = ONE_MORE.exec(text.slice(text.indexOf(name) + name.length)) ?? []
    return next ? arrangeWatchlist(answering, { ...request, text: `create a group ${next}` }) : undefined
  }
  const named = groupNamedIn(text, answering.reading)
  if (!named && NEW_GROUP.test(text)) return answering.say(REFUSALS.nameGroup)
  // "Daily group" asks for nothing.
  if (named && !/\p{L}/u.test(named.rest.replace(GROUP, ' '))) return false
  if (named) return changeList(answering, request, holdsAny(named.rest, REMOVE, EMPTIES) ? 'remove' : 'add')
  // "Delete all my groups"
  const areAll =
    (holdsAny(text, OTHERS) || /groups/i.test(text)) && saysOnly(text, RegExp(GROUP, 'giu'), REMOVE, OTHERS)
  if (areAll && GROUP.test(text) && holdsAny(text, REMOVE) && !holdsAny(text, EMPTIES)) {
    const { question, reading } = answering
    const kept = groupNamedIn(question, reading)
    // "Delete all groups, but keep the last one"
    if (!kept && (request.spared.isAny || KEEPS.test(question))) return false
    const ids = kept ? groupsBeside(kept, question, reading).map(({ group }) => group.id) : []
    for (const { id: groupId } of readWatchlistGroups(reading.docs).filter(({ id }) => !ids.includes(id)))
      await answering.use('manage_watchlist_group', { op: 'delete', groupId })
    return undefined
  }
  if (GROUP.test(text) && holdsAny(text, REMOVE, EMPTIES)) return tellNoGroup(answering, text)
  const position = TO_TOP.test(text) ? 'first' : TO_END.test(text) ? 'last' : undefined
  if (!position) return false
  const about = text.replace(TO_TOP, ' ').replace(TO_END, ' ')
  const instrumentIds = await watchedInstrumentsIn(answering, { ...request, text: about })
  return instrumentIds.length > 0 ? answering.use('reorder_watchlist', { instrumentIds, position }) : undefined
}

/** "… and another one called Chips" */
const ONE_MORE = /^\W*(?:and |then )*(?:an?(?:other)?|one more)(?: group| one)? ((?:called|named) .+)/i

function tellNoGroup(answering: Answering, text: string): void {
  answering.say(leavesGroupOpen(text, answering.reading.docs) ? REFUSALS.whichGroup : REFUSALS.noGroup)
}
