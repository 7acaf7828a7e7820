// Names that the user has given or gives: of groups, in quotation marks, behind "called". Nothing else may read their words.
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { readWatchlistGroups } from '#local-services/operations/agent/tools/member/watchlistGroups.ts'
import { ownWordsOf } from './requestIn.ts'
import { changesIn } from './verbs.ts'

/** Letters of a script that nobody here writes in. Each name gets one, as often as it has characters, so places stay. */
const FIRST_SIGN = 0xa000
const SIGNS = /([\ua000-\ua48c])\1*/g
const QUOTED = /["“「『]([^"”」』]+)["”」』]/gu
/** What the user can give a name to. */
const NAMED_THINGS = /\b(?:group|(?:watch ?)?list|folder|script|strategy)\b|组|分类|脚本|策略|グループ|그룹/i
export const RENAMES = /\brename\b|\bchange the name\b|改[名叫成]|重命名|更名|名前を|改名|이름/iu
/** A new name stands behind one of these, but before the verb in Japanese and Korean. */
const NAMES_NEXT =
  /\b(?:called|named)\s+|\b(?:create|make)\s+(?:an?\s+)?(?:new\s+)?group\s+(?!(?:called|named|just|for|and|with|in|of|to)\b)|\b(?:rename|change the name of)\b.*?\s(?:to|as|->|→)\s+|(?:改名|重命名|更名|(?<=组)改)[叫成为]*\s*|(?:组|分类|名字?|名称)(?:叫做?|为|是)\s*/iu
const NAMED_BEFORE = /を([^を、。]+?)に(?:改名|リネーム|変え|変更)|[을를] ([^\s]+?)(?:으로|로) (?:바꿔|변경)/u
/** "新分组：龙头", "make a group for REITs" */
const BEHIND_GROUP =
  /(?:新[建增]?|建)(?:一?个)?[分群]?组(?:[\s:：]+|放|(?![并把给吧里中和然了吗]))([^\s，。、,.!！]+(?: [^\s，。、,.!！]+)*)|그룹 (\S+?)[을를]? (?:만들|추가)|\bgroup (?:just )?for ([^,.!]+?)(?: please)?\W*$|([^\s、。]+?)(?:って(?:いう)?|という)(?:グループ|组|組)|((?:\S+[와과] )*\S+?)이?라는 그룹|叫做?([^\s，。]+?)的[分群]?[组類类]/iu
/** "Create a Banks group". */
const BEFORE_GROUP =
  /\b(?:create|make)\s+(?:(?:me|us|an?|the|new|another|watch ?list)\s+)*(?!(?:me|us|an?|the|new|another|watch ?list)\b)(?!.*\bdefault\b)(\S.*?)\s+group\b|(?:新建|[创創]建|建立|新增)(?:[一个個]|新的)*([^\s，。一个個新分群]{1,20}?)的?[分群]?[组組]|([^\s、。にへ]{1,20})グループを?(?:新しく)?(?:作|追加)|([^\s에]{1,20}) ?그룹을? ?(?:만들|추가)/iu
/** It ends at one of these if a verb follows there: "Oil and gas", but "Banks and add AAPL". */
const JOINTS = /\s+(?:and|then)\s+|\s*[,，、]\s*|(?<=\p{Script=Han})\s+(?=\p{Script=Han})/gu
const SENTENCE_END = /[。.!！?？\n]|\s+with\b/u
const IN_QUOTES = /["“「『]([^"”」』]+)["”」』]|(?<![a-z])['‘]([^'’]+)['’](?![a-z])/iu
const POLITE = /[吧呗哦啊]*(?:\s+(?:for me|(?:to|in|on) my watch ?list))?\s*$/iu
const NEXT_REQUEST =
  /^(?:然后|接着|顺便|把|将|再|放|置顶|提醒|(?:put|then|pin|star|follow|create|rename|alert|notify|tell)\b)|^[^，。]{1,30}放[进進]/i
const FIRST_WORDS = 12
/** A group may be called "Daily" or "均线", which mean something else without such a word behind them. */
const BESIDE = String.raw`(?=["”」』]?\s*(?:group|list|folder|分?组|分类|グループ|그룹))`

interface NameSigns {
  text: string
  /** Puts the names back into a part of the text. */
  withNames: (part: string) => string
}

/** Puts signs in the place of such names, which count as words but mean nothing. */
export function withNameSigns(written: string, { docs }: Pick<Reading, 'docs'>): NameSigns {
  const quoted = ownWordsOf(written) === written ? [] : [...written.matchAll(QUOTED)].map(([, name]) => name!)
  const groups = readWatchlistGroups(docs).map(({ name }) => name)
  const names = [...quoted, newNameIn(written), ...groups].filter((name) => name !== undefined && name.trim() !== '')
  const found: string[] = []
  let text = written
  for (const name of names as string[]) {
    const spelt = name.replaceAll(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`)
    const isClear = !groups.includes(name) || /\S\s+\S/.test(name)
    const own = quoted.includes(name) ? `(?<=["“「『])${spelt}` : isClear ? spelt : spelt + BESIDE
    const place = text.search(RegExp(own, 'i'))
    if (place < 0) continue
    const end = place + name.length
    const sign = String.fromCharCode(FIRST_SIGN + found.length)
    found.push(written.slice(place, end))
    text = text.slice(0, place) + sign.repeat(name.length) + text.slice(end)
  }
  const nameOf = (_: string, sign: string) => found[sign.charCodeAt(0) - FIRST_SIGN] ?? ''
  return { text, withNames: (part) => part.replaceAll(SIGNS, nameOf) }
}

/** The name that a group or a script is to have, without what stands around it. */
export function newNameIn(written: string): string | undefined {
  if (!NAMED_THINGS.test(written) && !RENAMES.test(written)) return undefined
  const start = NAMED_BEFORE.test(written) ? null : NAMES_NEXT.exec(written)
  if (!start) {
    const ways = RENAMES.test(written) ? [NAMED_BEFORE] : [IN_QUOTES, BEHIND_GROUP, BEFORE_GROUP]
    const found = ways.map((words) => words.exec(written)).find(Boolean)
    return found?.slice(1).find(Boolean)?.trim()
  }
  const behind = written.slice(start.index + start[0].length)
  const quoted = /^["“「『'‘]/u.test(behind) && IN_QUOTES.exec(behind)
  if (quoted) return quoted.slice(1).find(Boolean)
  const [rest = ''] = behind.split(SENTENCE_END)
  const joint = [...rest.matchAll(JOINTS)].find(({ index, 0: words }) => {
    const next = rest.slice(index + words.length)
    return NEXT_REQUEST.test(next) || changesIn(next.slice(0, FIRST_WORDS)).length > 0
  })
  return rest.slice(0, joint?.index).replace(POLITE, '').trim() || undefined
}
