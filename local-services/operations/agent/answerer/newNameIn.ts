// How people say what a group or a script is to be called: "Create a group called Banks", "把龙头组改名为核心".
import { changesIn } from './requests/verbs.ts'

/** Letters of a script that nobody here writes in. Each name gets one, as often as it has characters, so places stay. */
export const FIRST_SIGN = 0xa000
const SIGN = /[\ua000-\ua48c]/
export const QUOTED = /["“「『«]([^"”」』»]+)["”」』»]/gu
const ANY_QUOTED = RegExp(String.raw`${QUOTED.source}|(?<![a-z])['‘]([^'’]+)['’](?![a-z])`, 'giu')
/** What the user can give a name to. */
const NAMED_THINGS = /\b(?:group|(?:watch ?)?list|folder|script|strategy)\b|组|分类|脚本|策略|グループ|그룹/i
export const RENAMES =
  /\brename\b|\bchange the name\b|\bchange\b.*\b(?:group|list|folder)(?:['’]s)? name\b|改[名叫成]|重命名|更名|名前を|改名|リネーム|グループ(?:名を|を[^を、。]+に(?:変|名前))|이름|그룹[을를] .+로 (?:바꿔|변경)/iu
/** In Japanese and Korean, a new name stands before the verb. */
const NAMED_BEFORE =
  /を([^を、。]+?)に(?:名前|改名|リネーム|変え|変更|して)|(?:[을를]|그룹) ((?:\S+[와과] )*\S+?)(?:으로|로) (?:이름 ?)?(?:바꿔|변경)/u
/** Elsewhere, it stands behind one of these: "Create a group called Banks", "新分组：龙头", "make a group for REITs". */
const NAMES_NEXT =
  /\b(?:called|named|(?:with|by) the name(?: of)?)\s+|(?:\b(?:create|make|add|start)\s+(?:an?\s+)?(?:new\s+)?|^\W*new\s+)(?:watch ?list\s+)?group:?\s+(?!(?:called|named|just|for|and|with|by|in|of|to)\b)|\bgroup (?:just )?for (?!me\b|.*\b(?:called|named)\b)|\b(?:rename|change (?=.*\bname\b)).*?\s(?:to|as|->|→)\s+|(?:改名|重命名|更名|(?<=组|名字?|名称)改)[叫成为]*\s*|(?:[组类][，,]?(?:叫做?|名为)|名[字称]?[，,]?(?:叫做?|为|是))\s*|(?:新[建增]?|建)(?:一?个?)[分群]?组(?:[\s:：]+|放|(?![并把给吧里中和然了吗，,叫名]))/iu
/** "Create a Banks group". */
const BEFORE_GROUP =
  /([^\s、。]+?)(?:って(?:いう)?|という)(?:グループ|組)|((?:\S+[와과] )*\S+?)이?라는 그룹|叫做?([^\s，。]+?)的[分群]?[组类]|그룹 (\S+?)[을를]? (?:만들|추가)|\b(?:create|make)\s+(?:(?:me|us|an?|the|new|another|watch ?list)\s+)*(?!(?:me|us|an?|the|new|another|watch ?list)\b)(?!.*\bdefault\b)(\S.*?)\s+group\b|(?:新建|创建|建立|新增)(?:[一个]|新的)*(?:叫做?|名为)?([^\s，。一个新分群]{1,20}?)的?[分群]?组|([^\s、。にへ]{1,20}?)の?グループを?(?:新しく)?(?:作|追加)|((?:\S+[와과] )*[^\s에]{1,20}) ?그룹을? ?(?:만들|추가)/iu
/** It ends at one of these if a verb follows there: "Oil and gas", but "Banks and add AAPL". */
const JOINTS =
  /\s+(?:and|then|but|&)\s+|(?<=\p{Script=Han})(?:然后|接着|再|并)|\s*[,，、]\s*(?:(?:and|then|but)\s+|但)?|(?<=\p{Script=Han})\s+(?=\p{Script=Han})/gu
const SENTENCE_END =
  /[。!！?？\n]|\.(?!\d)|(?<=\p{Script=Han})(?:然后|接着|再|并)?[把将](?=\S+[放加])|\s+with\b|的[分群]?组\s*$/u
const POLITE =
  /(?:[\s,，]*(?:[吧呗哦啊&]|(?:谢谢|麻烦|拜托)[你您]?了?|[好行可以]+吗|\b(?:please|pls|thanks|thank you|for me|(?:to|in|on) my watch ?list)\b))+\s*$/iu
const NO_NAME = /^(?:新しい|新規|새로?운?)$/
const NEXT_REQUEST =
  /^(?:然后|接着|顺便|并且?|把|将|再|放|置顶|提醒|(?:put|then|go|pin|star|follow|create|rename|alert|notify|tell|show me|(?:an?(?:other)? )?(?:group|one)|another|(?:keep|leave|use|show) (?:my|the|an?)|do not|don['’]?t)\b)|^[^，。]{1,30}放进/i

/** The name that a group or a script is to have, without what stands around it. */
export function newNameIn(written: string): string | undefined {
  if (!NAMED_THINGS.test(written) && !RENAMES.test(written)) return undefined
  // In quotation marks, a name is a single word to whatever follows.
  const quoted: string[] = []
  const text = written.replaceAll(ANY_QUOTED, (_, ...names: string[]) => {
    return String.fromCharCode(FIRST_SIGN + quoted.push(names.find(Boolean)!) - 1)
  })
  const name = nameToGive(text)
  const [sign = ''] = SIGN.exec(name ?? '') ?? []
  return quoted[sign.charCodeAt(0) - FIRST_SIGN] ?? (name || undefined)
}

function nameToGive(text: string): string | undefined {
  const isRenamed = RENAMES.test(text)
  const next = isRenamed && NAMED_BEFORE.test(text) ? null : NAMES_NEXT.exec(text)
  const ways = isRenamed ? [NAMED_BEFORE] : [BEFORE_GROUP, SIGN]
  const around = next ? undefined : ways.map((words) => words.exec(text)).find(Boolean)
  if (!next) return around?.reverse().find(Boolean)?.replace(NO_NAME, '').trim()
  return nameAtStartOf(text.slice(next.index + next[0].length))
}

/** A name without quotation marks goes on to the end of its sentence, unless another request follows. */
export function nameAtStartOf(text: string): string {
  const [rest = ''] = text.split(SENTENCE_END)
  const joint = [...rest.matchAll(JOINTS)].find(({ index, 0: words }) => {
    const behind = rest.slice(index + words.length)
    const [part = ''] = behind.split(JOINTS)
    // "Target and stop" asks to stop nothing.
    return NEXT_REQUEST.test(behind) || (!/^[a-z]+$/i.test(part) && changesIn(part).length > 0)
  })
  return rest.slice(0, joint?.index).replace(POLITE, '').trim()
}
