// Tells a request from a sentence that has the same words and only asks, doubts, forbids or tells: "Delete my alerts", but
// not "What happens if I delete my alerts?" or "我昨天删了提醒".
import { ANY_CHANGE, changesIn, hasChartVerb } from './verbs.ts'

/** "Could you …", "I'd like you to …", "Don't forget to …": what follows is the request. */
const POLITE_START = anyPattern(
  String.raw`^\W*(?:(?:hi|hello|hey|ok|okay|so|now|then|also|and|just|well|yes|please)\b[,\s]+)*(?:(?:can|could|would|will) (?:you|u|ya|we)(?: please| pls| plz| kindly)?(?! not\b)|would you mind|can I(?: have| get|(?= see (?!how\b|wh)))|let['’]?s|I(?:['’]d| would) (?:like|love)(?: you)? to|I (?:want|need)(?! (?:only|just)\b|[^.]*\bnot the\b)(?: you)?(?: to)?|I (?:told|asked) you to|go ahead and|(?:don['’]?t|do not) (?:forget|hesitate) to|(?:why don['’]?t|can['’]?t|couldn['’]?t|won['’]?t) (?:you|we)(?: just)?|you (?:can|may)(?= (?:delet|remov|hid|clear|drop)\w*\b)|please|pls|plz)\s+`,
  // Of one change alone, "can I" may only ask.
  String.raw`^\W*can I (?=(?:add|remove|hide|show|switch|go|change) [^?]+ and (?:add|remove|hide|show|switch|go|change) [^?]*$)`,
  '^[\\s，]*(?:那|好的?|现在|顺便)*(?:别忘了|不要忘了|别忘记|记得)',
  '^[\\s，]*(?:那|好的?|现在|顺便)*你?(?:能不能|可不可以|能否|可否|可以|能|麻烦|请)+你?(?=[帮替]|给我|把|将|加(?:[个上一]|\\s?[a-z\\d]))',
)
/** Ends such a question, and no other request. */
const POLITE_END = /(?:好不好|好吗|行吗|可以吗|[吗么吧])?[?？。！!\s]*$/u
/** "…してくれますか", "… 주시겠어요?": these ask for something to be done as well. */
const POLITE_ENDING =
  /(?:くれますか|くれる|くれませんか|もらえますか|もらえる|もらえませんか|いただけますか|いただけませんか|줄래요?|주실래요|주시겠어요|주시겠습니까|줄 수 있[^\s]*|주세요|주십시오|(?:行|好|可以)吗|好不好|行不行)[?？。\s]*$/u

/** What was done, or is done now and then. Some verbs have a past of their own. */
const CHANGED = String.raw`(?:${ANY_CHANGE}|\b(?:hid|hidden|made|drew|drawn|undid|undone|saved|wrote|watch(?:ed)?|moved?|reverted|cancel\w*)\b|[画写]了|(?:保|储)存了)`

/** "Every alert that isn't for AAPL" makes an exception, and forbids nothing. */
export const THAT_IS_NOT = String.raw`(?<=\b(?:all|any|each|every)(?:thing|(?: \w+){1,3})) (?:that|which) (?:is|are)(?:n['’]?t| not) `
/** "Add ETH not BTC to my watchlist", "pause rather than delete my alerts", "remove the RSI, nothing else" */
export const NOT_THE_OTHER =
  /(?<=\w )(?:rather than|instead of) (?:delet|remov|eras|clear|clos|hid|paus)\w*(?= \w)|(?<=\b(?:add|put|take|remove|delete|show|hide) [\w ]{1,20}),? not (?:the )?\w+,?(?= (?:to|from|off|on) )|(?<=\w),? (?:and |but )?nothing else\W*$/i
/** "Delete KDJ if it's not useful" */
const IF_NOT = String.raw`\bif (?:it|they|that|this|you)\b(?=[^,.]*\b(?:not|think|\w+n['’]?t)\b)[^,.]*`
/** "Alert me at 1900 so I don't miss it" */
export const SO_THAT_NOT = String.raw`\bso (?:that )?(?:I|we) (?:don['’]?t|do not|won['’]?t)(?! (?:want|need|like)\b)[^,.]*`
const EXCEPTS_THOSE = RegExp(`${THAT_IS_NOT}|${NOT_THE_OTHER.source}|${IF_NOT}|${SO_THAT_NOT}`, 'i')

/** What a verb begins with that takes something away. */
const TAKES_AWAY = '(?:[删撤]|停(?!地)|关(?![注心系键])|清(?!楚)|去掉|隐藏|移除)'
/** What one begins with that puts something on the chart, or sets it. */
const PUTS = '(?:切[换到成回]|换[成到]|[把将]|加(?![权密仓])|添加|画(?!布)|在[左右\\d])'
/** The change is forbidden, or said not to be needed. */
const FORBIDS = anyPattern(
  String.raw`\b(?:do|does|did|is|are|was|were|has|have|had|would|should|could|ca|must|need|wo)n['’]?t\b|\b(?:not|donot|dnt|never|neither|nor|cannot|nobody|no one|avoid|without|refuse|forbid(?:den)?|resist|hate for|off limits|too early to|mistake to|would be a mistake)\b|\bhands off\b|\bno (?:need|reason|point|way|means|account|circumstances|permission|intention|wish|longer allowed|(?:more )?(?:deletions?|removals?|changes|(?:add|remov|delet|eras|clear|hid|paus|mut|chang|switch|sett|show|draw|us)ing(?= [a-z\d])))\b|\b(?:hold off(?: on)?|skip|quit|against|refrain from|forget(?: about)?) \w+ing\b|\w+ing\b[^,.]* (?:is|are|seems) (?:unnecessary|unneeded|pointless)\b|\bstop (?!watching|following|tracking|alerting|notifying|pinging|messaging|showing|displaying)\w+ing\b`,
  // "先关掉，等下再开": the agent can't wait.
  String.raw`^\W*(?:but )?I(?:(?:['’]ll| will) (?:need|want|use)| might| may)\b|^\W*I(?:['’]ll| will|['’]?m (?:going to|gonna)) .*\blater\b`,
  '^[\\s，]*我?(?:待会|等[会下]|等一下|明[天早]|[下本]周.?|一会|[回晚]头|稍后|晚点)儿?我?(?:再|还要?)(?:[打开显隐放看用恢加删清去关停]|弄)|^\\s*(?:나중에|이따가?) 다시|^[\\s、]*(?:あとで|後で)',
  // "刚加的不要了" asks for it to go.
  `不要(?!了)|(?<![的个条根])不要了|不用(?!了)|不需要(?!了)|不想|不必|不[准许]|不应?该|不是[让叫要]|无需|没有?必要|(?<=^[^，。我怎什]{0,10})(?<!能)不能再?(?=动|${TAKES_AWAY}|${PUTS})|没有?[让叫要说]|勿|(?:(?<![删关停清去行要好能可加切换画何])不(?:可以?|[得应]|打算|同意|建议|赞成|允许|希望你?|急着)?|[用犯]不着|[甭莫]|何必|休想|少给我|[严禁]禁?止?|避免|防止|拒绝|反对|(?:以后|改天)再)再?(?=${TAKES_AWAY}|${PUTS})|(?<![特分区级类个识辨差告])别(?![的人处])`,
  // "Rather than delete the RSI, hide it"
  String.raw`^\W*(?:rather than|instead of) (?:delet|remov|eras|clear|clos|hid|paus)\w*|^[\s，]*与其(?![他它余])`,
  // "删掉KDJ就不用了", while "刚加的KDJ不用了" wants it to go. "删掉算了" asks for it.
  `(?<=(?:${ANY_CHANGE}|[提通叫][醒知]?我)(?!的)[^，。]{0,20})(?:就不[用要必]了|就不需要了|就免了|(?<!行)不行(?=[\\s。！]*$)|先等[一等]|先放一?放)|(?:[^，。\\s掉了]就|还是)算了`,
  '(?:停止|取消|放弃)(?=删|移除|清[空除])|(?<=的删除|的清空)取消|(?<=削除)を取り消',
  '(?:(?<=[うくすむる])の|(?<=削除|消去|停止|非表示|[变変]更|追加))[はをも]?(?:やめ|[止と]め|なし|[い要]らない|[い要]りません|禁止|避け|反対|困|後で|勘弁|NG|まだ|(?:ちょっと|少し)?待)|(?<=[うくすむる])(?:代わりに|つもりは?な)',
  // "KDJじゃなくてMACDに" asks for the second one.
  // "KDJは消さずに", but neither まず nor とりあえず
  '(?<!忘れ)ないで|[せさえらかけめわれ]ずに|(?<![a-z\\dァ-ヶー\\p{Script=Han}](?:じゃ|では))なくて|必要(?:は|が)?(?:ない|ありません)|不要(?!了)|覚えは|(?:ては|ちゃ)(?:いけ|だめ|ダメ|なら|困)|て[ほ欲]しく(?:な|あり)|て(?:とは?|なんて)(?:言|頼)\\S*な|(?<!見)たく(?:ない|ありません)|(?:하고 ?)?싶[지진] ?않\\S*|안 ?\\S{1,3}(?: 줘)?도 ?(?:돼|되|괜찮)\\S*|(?<!잊)지[는도]? ?(?:마|말|않아도 )|(?<=추가|삭제|제거|변경|중지|숨김) ?(?:없이|금지)|라고 (?:한 적|안 [하했])|[할울길끌출] (?:생각|이유|거|것)[은는이가도]? ?없|는 (?:건|것은) (?:싫|나중|반대|안)|필요 ?없(?!으면)|필요(?:가|는) 없(?!으면)|(?<![가-힣])[안못] (?=지[우워]|삭제|제거|없애|[끄꺼]|빼|숨|멈|건드)',
  // "週足にして、RSIは除いて"
  'は除いて(?:ください)?[\\s。]*$',
  // "不是删除，是暂停", "削除じゃなく停止", "삭제 말고 일시정지"
  `不是(?=${ANY_CHANGE})|(?<=${ANY_CHANGE})(?:(?:し?たい|する?)?[のん]?(?:じゃ|では)なく|し?ない(?![とか])|(?:する|る)?な(?:よ|ってば)?(?=[\\s、。！!]|$)|(?:하고 싶은|하?려?는|고 싶은|라는) ?게 ?아니|하?는 대신|(?:하지|[은는])? ?말고|(?<!표시)하?지[는도]? ?않(?!으면)|하?면 (?:안 ?[돼됩되]|곤란))`,
)

/** The words that forbid, together with the ending of the verb before them: "削除しないで", "삭제하지 마". */
export const FORBIDDING = RegExp(`(?:し|하)?(?:${FORBIDS.source})`, 'iu')

export function forbids(text: string): boolean {
  return FORBIDS.test(ownWordsOf(text).replace(EXCEPTS_THOSE, ' '))
}

/** The change is asked about, told, heard of or imagined. */
const TALKS = anyPattern(
  String.raw`^\W*(?:(?:and|so|but|or|ok|okay|hey|please|tell me|explain|just curious)\b[,\s]+)*(?:who|whose|where|which|what|why|how|do|does|did|is|are|was|were|has|have|had|am|should|shall|will|would|could|can|may|might|any way|any chance)\b`,
  String.raw`\b(?:should I|how to|way to|able to|possible to|trying to|tried to|used to|about to|forgot to|supposed to|was going to|do I|wonder\w*|whether|not sure|what if|suppos(?:e|ing)|imagine|thinking (?:of|about)|teach|learn)\b`,
  '本来想|什么|啥|干嘛|为何|怎|如何|哪(?<![标画].*哪)|谁|是不是|(?<twice>\\p{Script=Han})不\\k<twice>|是否|会不会|有没有|要不要|该不该|好不好|行不行|对不对|需不需要|能不能|可不可以|能否|可否|区[别別]|影[响響]|意思|合适|应该|好处',
  '(?:[吗么]|没有?|不|否|对吧|是吧)[?？。\\s]*$',
  'ますか|ですか|でしょうか|どう(?!ぞ)|なぜ|どこ|谁|誰|いつ|べき|方法|とは|나요|까요|가요|습니까|어디|누가|어떻|어때|왜|방법|언제',
  '[消外隠]す(?:前|つもり|かも|と)|背[离驰]了(?!的)|说好|^(?!.*[把将]).*加起来[\\s，]*$|可能会|也许|自己|打开了|看起来|看[来好涨跌似]',
  String.raw`[?？]\s*$`,
  String.raw`\b(?:I|we|he|she|they|you|somebody|someone|people|friend|colleague|boss|wife|husband|teacher|app|program)(?:['’](?:ve|d|ll))?\s+(?:(?:have|had|accidentally|already|just|also|ever|always|often|only|once|usually|sometimes|will|would|can|could)\s+)*${CHANGED}`,
  String.raw`\b(?:said|says|advised|suggest\w*|recommend\w*|heard|wants)\b|\b(?:told|tells|asked) (?:me|us|him|her|them)\b|\b(?:went|gone|goes) off\b|\b(?:if|before|after|when|whenever|while|since) (?:I|we|you)\b(?! (?:can|could|don['’]?t mind)\b)`,
  `不小心|误删|被[^，。]{0,4}${CHANGED}`,
  `(?:昨天|昨晚|刚才|刚刚|上次|之前|以前|已经|每次)(?:我|你|又)*(?:把[^，。]{1,12})?${CHANGED}(?!的)`,
  `(?<![帮给替把将叫让跟和的])我(?!想|要|的|需要|希望|叫你|让你)(?=[^，。]*了)[^，。]{0,12}${CHANGED}`,
  `^[\\s，]*你又?${CHANGED}了`,
  `${CHANGED}[^，。]{0,12}(?:之后|以后|的时候)`,
  `(?:朋友|同事|老师|别人|(?<!其)他|她|有人|客服)[^，。]{0,4}(?:[说让叫把]|建议)|听说|据说`,
  `(?:如果|要是|假如|假设|万一)[我你]?(?:把[^，。]{1,12})?${CHANGED}`,
  '(?:削除|追加|変更|設定|消去|切り替え|解除)(?:してしま|しちゃ|されて|され|しました|した|すると|すれば|ると|たら|れば)|(?:消|外|閉|変え|開い|消し|外し)(?:した|えた|たら)|間違|(?:했|됐|되었|겼|꿨|웠|렸)(?:어|습|는데|다(?!고 (?:적|기록))|지)|실수로|(?:삭제|추가|변경|제거|설정)하면|(?:바꾸|지우|끄|열)면',
)

/** Something is to be bought or sold: "帮我买0.1个比特币", "sell half my holdings", "成行で100株買い". */
const ORDERS = anyPattern(
  // Neither "买点" nor 买一, the best bid.
  '^[\\s，]*(?:请|麻烦|帮我|给我|替我|全部?|现在|马上|直接|然后|顺便|再|下单|[跌涨突]?[到等破][^，。买卖]{0,6}\\d[\\d.万]*[元块]?(?:就|时|的时候|自动)*，?|(?:市|限)价|把[^，。]{1,12}|[用按][^，。]{1,8})*(?:买(?![卖点盘方家力量啥单菜])|买点(?![是有在画标出和都]|$)|卖(?![买点盘方家压啥])|做[空多](?!头|数|比例|量|余额|情况)|抄底|梭哈|补仓)(?![入出]?价|[一二三四五](?![百千万手股点些只个份半])).+',
  '^[^，。]{0,12}(?:[平清]仓|下单|平掉[^，。]{0,8}[仓单]位?|[仓单](?:位|子)?[都全]?(?:给我)?平(?:了|掉)|止[损盈](?:价?[设挂放调]|单)[^，。]{0,3}\\d[\\d.]*|挂[^，。]{0,8}[买卖]?单|挂单[^，。]{0,10}[买卖][入出]?|(?<!昨.*|[记了].*)[买卖][掉入出]?(?:一半|\\d[\\d.]*[股手个枚]))吧?[\\s。！]*$',
  String.raw`^\W*(?:(?:please|pls|now|just|go|and|then|can you|could you)\s+)*(?:(?:buy|sell|short)\b(?!\W*(?:points?|sides?|volumes?|orders?|pressure|zones?|ratings?|interest|ratio|squeeze|or\b|stop)\b)\s+|go (?:long|short)\b).+`,
  // "Trade BTC for ETH"
  String.raw`^\W*(?:please )?(?:trade|exchange|(?:convert|swap) (?:my|\d\S*)) (?!.*\bchart\b).+ (?:for|to|into) \w+\W*$`,
  // "If it falls to 1900 buy 100 shares"
  String.raw`^\W*(?:if|when|once|at)\b[^,]*\d[^,]*?,? (?:then )?(?:buy|sell|short) (?:me |it\b|\d|some\b|all\b|half\b)`,
  String.raw`^\W*(?:please )?(?:(?:place|put in|enter|submit) an? (?:\w+ ){0,2}(?:order|buy|sell)\b|(?:market|limit) (?:buy|sell)\b|(?:close|exit|flatten|liquidate)\b[^,.]*\b(?:positions?|holdings)(?: (?:in|on) [\w/]+)?(?: now)?\W*$|(?:set|put|place) (?:an? |my )?(?:stop(?:[- ]loss)?|take[- ]profit) (?:at|to) |(?:close|exit|dump) (?:out )?(?:half|\d+ ?%) (?:of )?(?:my|the) )`,
  '^[\\s，]*我?想(?:要)?(?:买入?|卖[出掉]?)(?![点盘方家]).+|^[^，。]{1,12}帮我(?:买|卖)[了掉入出]?[\\s。]*$',
  '^[^、。]{1,20}(?:買い|売り)たい(?:です)?[\\s。]*$|^[^,.]{1,20}(?:사|팔)고 싶[어습]\\S*[\\s.]*$',
  '(?:買|売)って(?:おいて)?(?:ください|くれ\\S*|ほしい)?[\\s。]*$|(?:成行|指値)で[^、。]*(?:買|売)|(?:\\d[株枚口]?|全部|すべて|ポジション)[をの]?(?:買い|買う|売り|売る|売却|決済)(?:して\\S*|注文\\S*)?[\\s。]*$',
  '(?:사 ?(?:줘|주세요)|(?:팔아|매수해|매도해|청산해) ?(?:줘|주세요)?)[\\s.]*$|(?:시장가|지정가)로[^,.]*(?:매수|매도|사|팔)|(?:\\d ?(?:주|개)|전량|전부)(?:만|를|을)? ?(?:매수|매도)(?:해\\S*)?[\\s.]*$',
)
/** "买多少合适" only asks, and an alert may wait until it is time to buy. */
const NO_ORDER =
  /^[\s，]*(?:别|不[要用])|^\W*(?:do not|don['’]?t|no|without)\b|什么|啥|意思|哪|[谁誰]|怎|多少|[吗呢?？]|언제|얼마|信号|提醒|预警|规则|记[一下录]|理由|回测|金额|\b(?:alerts?|signals?|strategy)\b|ですか|ますか|シグナル|アラート|신호|알림/i

export function isOrder(text: string): boolean {
  return ORDERS.test(text) && !NO_ORDER.test(text)
}

/** Removes what stands in quotation marks, from the innermost ones on. */
export function withoutQuotations(text: string): string {
  const rest = text.replaceAll(/["“「『][^"“「『”」』]*["”」』]/gu, ' ')
  return rest === text ? text : withoutQuotations(rest)
}

/** Without quotations. Alone within the marks, a request was copied from an example. */
export function ownWordsOf(text: string): string {
  const rest = withoutQuotations(text)
  return /[\p{L}\d]/u.test(rest) ? rest : text
}

/**
 * The part of a text that asks for something to be done, without what politeness has put around it. Undefined when it asks
 * for nothing.
 */
export function requestIn(text: string): string | undefined {
  const spoken = ownWordsOf(text)
  // Whoever quotes a request doesn't make it.
  if (!GIVES_NAME.test(text) && hasChartVerb(text) && !hasChartVerb(spoken)) return undefined
  return forbids(withoutPoliteness(spoken)) || onlyTalks(spoken) ? undefined : withoutPoliteness(text)
}

/** Whether a text asks about a change, or tells of one, and doesn't want it: "No alerts?", "Can I trade without the RSI?" */
export function onlyTalks(text: string): boolean {
  const plain = text.replace(CAN_YOU_NOT, '$1')
  const request = withoutPoliteness(ownWordsOf(plain)).replace(WHAT_WAS_DONE, ' ').replace(EXCEPTS_THOSE, ' ')
  return TALKS.test(request) && !POLITE_ENDING.test(request)
}
/** "Can you not show the grid" asks for it to go. */
const CAN_YOU_NOT = /^(\W*(?:can|could|would|will) you) not\b/i

/** A new name may hold a verb: `Create a group called "Add later"`. */
const GIVES_NAME = /(?:\b(?:called|named)|\brename\b.*\bto|叫做?|改名[为成]?|重命名为)\s*["“「『]/i

/** "Delete what you drew" tells of nothing that has been done. */
const WHAT_WAS_DONE =
  /(?<=\S )(?:what(?:ever)?|(?:(?:the|every|each) \w+|those|all|everything)(?: that)?) (?:you|I)(?:['’]ve| have)?(?: just)? (?:added|drawn|drew|made|marked|put|set)\b/i

/** "선은 지우지 말고 주봉으로 바꿔줘" and "線を消さずに週足にして" forbid nothing of what follows. */
const CLAUSE_END =
  /[,，、;；。.!?！？\n]|\b(?:but|instead|just)\b|但|而是|(?<=지 ?(?:말고|않고)|(?<!忘れ)ずに|ないで)(?=.)/i
export const ASIAN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

/** "週足に変えて線は消さないで", "주봉으로 바꾸고 선은 지우지 마": what is forbidden there is something else. */
const OTHER_THING = /^(?!\s*(?:ほし|欲し|싶))\s*[^\s、。,.]{1,12}[はをも은는을를도](?=.)/

/** "Do not, under any circumstances, delete my alerts" */
export const INSERTED = /(?<=\b(?:don['’]?t|do not|never)|千万(?:不要|别))[,，][^,，]*[,，]/gi

/**
 * Whether the words around a quote forbid what it asks for, as in "Please don't add MACD, just tell me what it says". A
 * language model that took only "add MACD" from it may have got it wrong.
 */
export function isForbiddenIn(text: string, quote: string): boolean {
  const plain = text.replaceAll(INSERTED, ' ')
  const pieces = (plain.includes(quote) ? plain : text).split(quote)
  return pieces.slice(1).some((after, index) => {
    const said = pieces.slice(0, index + 1).join(quote)
    const clauses = `${said} `.split(CLAUSE_END)
    // A quote without a verb goes on with a list, as "MACD" does in "Don't add RSI, MACD".
    const hasVerb = hasChartVerb(quote) || changesIn(quote).length > 0 || /^[\s，]*要|^\W*go\b/i.test(quote)
    const before = clauses.slice(hasVerb ? -1 : -2).join(' ')
    // Only Asian languages deny a verb behind it.
    const isEnded = /[,，、;；。.!?！？]\s*$/.test(quote) || (/(?:て|고|줘)\s*$/.test(quote) && OTHER_THING.test(after))
    const [rest = ''] = isEnded ? [] : after.split(CLAUSE_END)
    return FORBIDS.test(withoutPoliteness(before + quote + (ASIAN.test(rest) ? rest : '')).replace(EXCEPTS_THOSE, ' '))
  })
}

/** Removes the frame of "Could you remove MACD and add RSI?", which belongs to both. */
export function withoutPoliteness(text: string): string {
  const start = POLITE_START.exec(text)?.[0]
  return start === undefined ? text : text.slice(start.length).replace(POLITE_END, '')
}

/** Matches whatever one of the patterns does. */
export function anyPattern(...patterns: string[]): RegExp {
  return new RegExp(patterns.join('|'), 'iu')
}
