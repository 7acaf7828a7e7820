// The verbs of requests, and the words that go around them and name nothing: politeness, order, time and reference.
import { anyWordOf, holdsAny, withoutWords } from '#local-services/operations/agent/answerer/words.ts'
import type { ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'

/**
 * What a request can ask for, each row with the nouns that mean the same. A verb within another word is none: 换手 is the
 * turnover, and "close" a price as well.
 */
const VERBS = {
  add: {
    'zh-CN':
      '加上|添加|加入|加到|加个|加一个|加了|加|叠加|新增|放上|(?<![未进出过回起下上后从原])来[一两]?[个条](?![月周季])',
    en: 'add|put|overlay',
    ja: '追加|加えて|加えない|入れて|入れない',
    ko: '추가|넣[어지고]',
  },
  on: {
    'zh-CN': '打开|开启|显示|亮出|放出',
    en: 'open(?! interest)|turn on|switch on|display|enable',
    ja: '開いて|開かない|表示して|オンにして|出して',
    ko: '열[어지]|켜|표시[해하]',
  },
  remove: {
    'zh-CN':
      '全撤|去掉|去(?=\\s*[a-z水网])|删除|删掉|删了|删|移除|清除|清空|清掉|清了|清一[清下]|清理|擦掉|拿掉|干掉|取消|撤掉|撤了|作废',
    // "Take the RSI away"
    en: 'deletion|removal|take(?= [^,.]{1,30} away)|take(?= [^,.]{1,30} off)|take off|get rid of|remove|delete|erase|clear|kill|take away|(?<=mind )removing|(?<=mind )deleting|(?<=mind )hiding|(?<=mind )clearing|(?<![a-z])(?<!we )(?<!it )lose the|lose my|lose that|drop the|drop my|drop all|drop that|(?<!\\w\\s)drop(?= \\d)|no longer needed|can go|cancel|scrap|wipe',
    ja: '削除|消しといて|消[しさす]|外[しさす]|消去|取り消|クリア',
    ko: '삭제|제거|지워|지우|없애|취소|빼(?!고)',
  },
  off: {
    'zh-CN': '(?<![开数])关[闭掉了]?(?![注键系于联])',
    // Not "at yesterday's close".
    en: '(?<![a-z])(?<!.s )(?<!the )(?<!at )close\\b|turn off|switch off|turn it off|turn them off|switch it off|switch them off',
    ja: '閉じ|オフ(?!セット)|やめて',
    ko: '꺼|끄|닫[아지고]',
  },
  hide: { 'zh-CN': '隐藏', en: 'hide', ja: '非表示|隠[しさす]', ko: '숨기기|숨겨|숨기' },
  pause: {
    'zh-CN': '暂停|停掉|停了|停用|(?<![涨跌])停(?![损牌盘板止])|静音|别响|禁用|冻结|挂起',
    en: 'pause|snooze|mute|silence|disable|deactivate|suspend|freeze|stop(?![- ]loss)(?! alert)',
    ja: '一時停止|停止|止め|ミュート|無効に',
    ko: '일시 중지|일시중지|일시 정지|일시정지|중지|정지|멈[춰추]|음소거|무음|비활성화',
  },
  resume: {
    'zh-CN': '恢复|(?<![前后])还原|重新|启用|解除',
    en: 'resume|restart|unpause|unmute|reactivate|re-enable',
    ja: '再開|解除|有効に',
    ko: '재개|(?<!비)활성화|해제',
  },
  go: {
    'zh-CN': '切换到|切换成|切到|切成|切换|切回|切(?=\\s*[\\da-z日周月季年])|换成|换到|调到|调成|换(?![手成])',
    en: 'go to|switch to|switch over to|switch it to|switch this chart to|switch the chart to|change to|change it to|change this chart to|change the chart to|change the timeframe to|set to|set the chart to|set the timeframe to|put it on|put the chart on|move to|go back to|take me to',
    ja: '切り替え|にして',
    ko: '전환|로 가',
  },
  set: {
    'zh-CN': '改成|改为|改到|移到|挪到|设成|设为|设置为|调为|设定为',
    en: 'set|change|adjust|make|move it|move the|move my|move them',
    ja: '変え|変更|設定して',
    ko: '바꿔|바꾸|변경|설정해',
  },
  /** These also ask to be told. */
  see: { 'zh-CN': '看|用', en: 'use|show|show me', ja: '見せて', ko: '보여 줘|보여줘|보여|열어 줘|열어줘|열어 주세요' },
  mark: {
    // "画20日均线", "画MACD", "画趋势线", but neither "我画的线" nor "画布".
    'zh-CN':
      '(?<!计)画(?=\\s*[\\da-z均趋支阻压关水斐费布])|画线(?!工具)|加[一两]?[条根](?=[^，。]{0,8}线)|标出|标记|标注|标上|标在|标到|画出|画上|画在|画到|标一下|画一下|画一条|画条|画根|画一根|画个',
    en: 'mark|draw|plot|annotate|put(?= a [a-z ]{0,12}line)|add(?= a [a-z ]{0,12}line)',
    ja: '描画(?=し)|描いて|描かない|引いて|ひいて|引かない|マークして|示して|(?<!矢)印を',
    ko: '표시해|그[려어]|그리(?![드고])|(?<=[을를] )그리고',
  },
} satisfies Record<string, Partial<Texts>>
export type Verb = keyof typeof VERBS

function wordsOf(...verbs: readonly Verb[]): RegExp {
  return anyWordOf(...verbs.map((verb) => VERBS[verb]))
}

/** What a verb describes: "the lines that I added", "我标出的线". It then asks for nothing. */
export const DESCRIBED = String.raw`(?:(?:[了过好上掉]|起来)*的|(?:した|された|ている)(?=\p{L})|(?:한|된|했던)(?= ))`
const IS_DESCRIBED = RegExp(`^${DESCRIBED}`, 'u')
/** "Remove", "removed" and "removing", also with a consonant twice. Longer phrases stay as they are. */
const inAnyForm = (word: string) => {
  if (!/^[a-z]+$/.test(word)) return word
  const [stem, twice] = [word.replace(/e$/, ''), word + word.at(-1)]
  return [word, `${word}s`, ...[stem, twice].flatMap((start) => [`${start}ed`, `${start}ing`])].join('|')
}
const CHANGES = (Object.keys(VERBS) as Verb[])
  .filter((verb) => verb !== 'see')
  .map((verb) => {
    const { en, ...others } = VERBS[verb]
    return { verb, words: anyWordOf({ ...others, en: en.split('|').map(inAnyForm).join('|') }) }
  })

/** The changes that a text speaks of, whether it asks for them or forbids them. */
export function changesIn(text: string): Verb[] {
  return CHANGES.filter(({ words }) => {
    return [...text.matchAll(words)].some(({ index, 0: word }) => !IS_DESCRIBED.test(text.slice(index + word.length)))
  }).map(({ verb }) => verb)
}

/** Any of the verbs, for larger patterns. */
export const ANY_CHANGE = CHANGES.map(({ words }) => words.source).join('|')
/** Of such a verb, also with what forbids it behind: "追加は不要", "추가하지 않아도 되니까" */
export const ENDING = String.raw`(?:[\p{Script=Hiragana}必要不代]+|[가-힣]*(?: (?:줘요?|주세요|주고|말고|대신|(?:싶은 )?게 아니라|(?:필요 ?)?없[가-힣]*|않[가-힣]*(?: [되돼][가-힣]*)?|안 [가-힣]+ [되돼][가-힣]*))?|[了掉])?`

export const ADD = wordsOf('add', 'on')
export const REMOVE = wordsOf('remove', 'off', 'hide')
export const GO = wordsOf('go', 'set', 'see', 'on')
export const SET = wordsOf('set', 'go')
export const MARK = wordsOf('mark')
export const PAUSE = wordsOf('pause', 'resume')

/** For what a text says besides. */
export const ALL_VERBS = [ADD, REMOVE, GO, SET, MARK, PAUSE]

/** Whether something that is there is to go or to rest. */
export function takesAway(text: string): boolean {
  return holdsAny(text, REMOVE, PAUSE)
}

/** "Hidden divergences" and "the line that was hidden" hide nothing. */
export const HIDES =
  /\b(?:hid(?:e|ing)|(?<!\b(?:not|what|is|are|was|were|been|got) )hidden(?= (?:please|pl[sz]|not)\b|\W*$|,)|stop (?:show|display)ing|invisible|conceal|out of (?:sight|view|the way))\b|隐(?!含)(?!藏?了?(?:的|背))|(?<!西)(?<!隐)藏(?!了?的)|[别不][要再]?(?:显示|露)|先别|看不[见到]|不看|收(?:起(?!来的)|一下|着)|遮[住掉]|消失|非表示|隠|見えなく|숨|가려|안 보이/i
/** "The patterns off", "缠论先关", "パターンはやめて". */
const OFF =
  /\b(?:off|disable|deactivate|no more|enough|without)\b|(?<!开|開)关(?![注键系于联])|停|不[看要用]了?(?=$|[\s，,。吧啦!！])|不可见|not visible|\baway\b|眼睛[^，。]*闭|先收|收一收|收掉|清[掉了]|合上|拿掉|撤|やめ|オフ|なし(?=$|[\s、。でに])|切って|끄|꺼|없이/i

/** Whether something is to go from the chart, for good or for now. */
export function turnsOff(text: string): boolean {
  return HIDES.test(text) || OFF.test(text) || holdsAny(text.replaceAll(/隐藏了?(?:的|(?=背))/g, ' '), REMOVE)
}

/** What was hidden is to come back: "Bring the hidden averages back", "取消隐藏", "隠した線を戻して". */
const SHOWS_AGAIN =
  /\bunhide\b|\bstop hiding\b|\bhidden\b.*\b(?:back|visible|again|on|up)\b|\b(?:show|bring|reveal|make|get|turn|display)\b.*\bhidden\b|\bnot hidden\b|(?:取消|解除)[^，。]{0,6}隐藏|隐藏[^，。]{0,2}(?:取消|解除)|藏(?:起来)?[的了着]?的[^，。]*(?:显示|开|放|来|亮|恢复|露|看)|(?:恢复|显示|亮出)[^，。]*藏的?|非表示(?:を解除|の.*表示)|隠した.*(?:出|戻|表示)|숨(?:긴|겨진|겼던).*(?:보[이여]|표시|꺼내|켜)|숨김 ?해제/i
export const SHOWS =
  /\b(?:show|display|visible|reveal|unhide|reappear|bring|back|on(?! (?:the|my|this|every)\b))\b|显示|可见|恢复|出[现来](?!高)|开|[亮放秀调找]出|[叫放][出回]|表示|見え|見せ|戻して|出して|보여|보이|표시|꺼내|켜|띄워/i
export const TOGGLES = /\btoggle\b|切换(?!到|成)|切一下|显示\/隐藏|切り替え|토글|전환/i

/** Whether something is to be seen or not. Undefined when a text says neither. */
export function visibilityAskedIn(text: string): boolean | undefined {
  if (SHOWS_AGAIN.test(text)) return true
  if (turnsOff(text)) return false
  return SHOWS.test(text) ? true : undefined
}

/** Of alerts, "off" and "stop" only pause them. */
const STOPS = /\bstop\b(?!-)|\b(?:off|hold|mute|silence)\b|关(?![注于])|停|静音|止め|オフ|꺼|끄|멈/i
/** They say which alerts are meant: "Delete the paused alerts" pauses none. */
export const PAUSED_ONES =
  /\b(?:paused|muted|stopped|disabled|inactive)\b(?= (?:price )?al(?:ert|arm))|\b(?:that|which)(?: (?:are|were))? (?:paused|muted|stopped|disabled|inactive|off)\b|已?经?(?:暂停|停用|停掉|停|静音)了?的|(?:一[时時])?停止(?:中の|した)|止めた|멈춘|꺼진|关掉的(?=提醒)|(?:일시 ?)?(?:중지|정지)된/i
const UNPAUSES = /(?:取消|解除)(?:提醒|预警|警示)?的?(?:静音|暂停|停用)|\b(?:unmute|unpause)\b/i
const RESUMES =
  /恢复|继续|重新|打开|开[启起回着]|启用|回来|(?:取消|解除)(?:提醒|预警|警示)?的?(?:静音|暂停|停用)|\b(?:resume|restart|unpause|turn (?:back )?on|back on|alerts? on|again|unmute|(?:re-?)?enable|reactivate)\b|再开|再開|オンに|解除|有効|재개|켜|다시|(?<!비)활성화|해제/i

/** What is to be done with things that are there. */
export type Change = 'remove' | 'hide' | 'show' | 'toggle' | 'pause' | 'resume' | 'change'

/** The verb of a request. What it means depends on the kind: "off" pauses an alert and removes an indicator. */
export function changeAskedBy(kind: ClauseKind, text: string): Change | undefined {
  if (kind === 'alert.change') return 'change'
  const isResumed = kind === 'alert.pause' ? RESUMES.test(text) : kind.startsWith('alert') && UNPAUSES.test(text)
  if (isResumed) return 'resume'
  const isStopped = STOPS.test(text.replace(PAUSED_ONES, ' '))
  if (kind.startsWith('alert')) {
    // "Unmute the gold one, that alert": the last words ask for nothing.
    const changes = changesIn(text)
    // "アラートを追加して" deletes none, whatever the classifier takes it for.
    if (!isStopped && changes.every((verb) => /^(?:add|on|mark)$/.test(verb))) return undefined
    // "알림은 지우고" deletes them, whatever the classifier takes it for.
    const isPaused = isStopped || HIDES.test(text) || (kind === 'alert.pause' && changes.join() !== 'remove')
    return isPaused ? 'pause' : 'remove'
  }
  if (kind.endsWith('.remove') && !HIDES.test(text)) return 'remove'
  if (/^(?:indicator|draw)/.test(kind) && TOGGLES.test(text)) return 'toggle'
  const isSeen = visibilityAskedIn(text)
  if (isSeen !== undefined) return isSeen ? 'show' : 'hide'
  return kind.endsWith('.change') ? 'change' : undefined
}

/** Beside what is to stay, these mean all that there is besides. */
export const OTHERS =
  /都|全部?|所有|其[他它余]的?|别的|剩下的?|\b(?:all|every\w*|(?:the )?rest|(?:the )?others?|else)\b|すべて|(?:残り|ほか|他)[はをも]?|모두|모든|전부|나머지|다(?=\s)|다른(?= (?:드로잉|지표|알림|선))/gi

/** "Add EMA 200 and remove the rest": what has just been added is none of it. */
export const REST =
  /其[他它余]|别的|剩下|\b(?:rest|others?|else)\b|残り|ほか|他[のはをも]|나머지|다른 (?:[건거것]|지표|드로잉|알림|선)/i

export const BOTH = /\bboth(?: of them)?\b|两[个只]都?|両方|둘 ?다/i

/** Stands between the things that a text names. */
export const LIST = /[,，、\n&]|\b(?:and|or)\b|[和与跟及]|と|(?<=\S)(?:와|과|랑|하고)\s/i

/** "Delete one of the alerts", "删一条线": nobody says which. */
export const ANY_ONE = /\bone of (?:the|my)\b|(?<=删[掉除]?|去掉)一[条根个](?!不)/i

export function hasChartVerb(text: string): boolean {
  return holdsAny(text, ADD, REMOVE, GO, MARK, SET)
}

/** Something takes the place of what is named first. */
export const REPLACES =
  /[换換]|替|\b(?:replace|swap|switch|instead)\b|代わり|入れ替え|置き換え|を.+に(?:変|し|[\s。]*$)|[은는을를] \S+로[\s.]*$|대신|바꿔|빼고|말고|(?:じゃ|では)なくて?/i

/** What stands right before something that is to go, and right behind it. */
const GOES = {
  before:
    /(?:\b(?:instead of|not|no more|off|enough|without|get rid of|leave|exit)(?: the| them)?|不要|别[用看]?|关掉|退出|去掉|不[看用]|取消|从)\s*$/i,
  behind:
    /^\s*图?\s*(?:(?:换成|换回|改成|改为|变成)(?!用|\s*\d)|看着(?:累|费|花)|太|off\b|to (?:an? |the )?\w+\W*$|不要了|不看了|말고|끄고|じゃなくて|をやめて|やめて|から)/i,
}

/** Both in the order of the text. Of words that share characters, the longest counts. */
export function choicesIn<Choice>(text: string, rows: readonly { choice: Choice; words: RegExp }[]) {
  const found = rows.flatMap(({ choice, words }) => {
    return [...text.matchAll(words)].map(({ index, 0: word }) => ({ choice, index, end: index + word.length }))
  })
  const isWithin = (one: (typeof found)[number], other: (typeof found)[number]) => {
    const isShorter = one.end - one.index < other.end - other.index
    return isShorter && one.index < other.end && one.end > other.index
  }
  const named = found
    .filter((one) => !found.some((other) => isWithin(one, other)))
    .toSorted((one, other) => one.index - other.index)
  const goes = ({ index, end }: (typeof found)[number]) => {
    return GOES.before.test(text.slice(0, index)) || GOES.behind.test(text.slice(end))
  }
  const choicesOf = (some: typeof found) => [...new Set(some.map(({ choice }) => choice))]
  return { wanted: choicesOf(named.filter((one) => !goes(one))), unwanted: choicesOf(named.filter(goes)) }
}

const FILLERS = anyWordOf({
  'zh-CN':
    '然后|接着|最后(?=[把再请将])|顺便|顺手|另外|还有|同时|还是|暂时|临时|现在|马上|立刻|赶紧|直接|统统|通通|一并|一起|一下|一会儿|那么|那些|那几|这些|这几|好的|算了|能不能|可不可以|可以|能否|帮我|帮忙|麻烦你|麻烦|劳驾|烦请|谢谢|想要|我要|图上|图里|图中|图表上|屏幕上|出来|起来|回来|给我|再|也|先|还|都|全|就|把|将|请|能|吧|呗|啊|哦|噢|嘛|呢|啦|了|吗|的|给|让|它们|它|那|这|个|条|根|些|几|想|要|我|你|掉|来|去|在|好|和|跟|与|一|最后(?=[把再请将])|萤幕上|喔|牠',
  en: "please|pls|plz|kindly|can|could|would|will|must|should|you|u|ya|also|and|then|now|ok|okay|just|so|simply|for me|for now|for a moment|for a minute|for a sec|for a bit|temporarily|a bit|a little|again|quickly|quick|too|as well|actually|instead|thanks|thank you|thank|thx|hey|the|a|an|all|any|my|of|on|from|in|to|it|them|they|em|these|those|that|this|there|here|up|out|away|back|both|every|me|we|i|i'd|i’d|want|wanna|need|have|has|had|like|let|let's|let’s|get|is|are|was|be|been|do|go|mate|sir|lol|man|bro|screen|chart|charts",
  ja: 'ついでに|最後に|同時に|お願いします|お願い|ください|下さい|もらえますか|くれますか|それから|それら|そして|あとは|あと|いったん|一旦|とりあえず|ちょっと|今は|今|もう一度|もう|また|やっぱり|やっぱ|それと|それ|この|その|全部|すべて|チャートの|チャート|いいけど|いい|私の|して|しといて|といて|しておいて|おいて|いる|ある|だけ|です|ます|から|まで|よう|は|を|が|に|の|で|と|も|て|た|よ|ね|な|現在',
  ko: '되는데|돼요|돼|는데|해 주고|해주고|주고|해 주세요|해주세요|해 줘|해줘|해 줄래|해줄래|주세요|줘요|줘|해요|해|그리고|그다음|이제|지금|잠깐|잠시|좀|다시|전부|모두|모든|다|도|만|이|그|저|거|것|내가|내|제|은|는|가|을|를|에|의|로|으로|하고|고|차트에|차트',
})

/** Whether a text says nothing besides the known words. Whatever is left may narrow the request, or name something else. */
export function saysOnly(text: string, ...known: readonly RegExp[]): boolean {
  // Without a space between them, two known words may share a character.
  const rest = withoutWords(text, ...known, FILLERS)
  return rest === text ? !/[\p{L}\d]/u.test(rest) : saysOnly(rest, ...known)
}
