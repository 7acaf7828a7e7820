// Nothing can be bought or sold here, and who asks for it is told so.

/** Something is to be bought or sold: "帮我买0.1个比特币", "sell half my holdings", "成行で100株買い". */
const ORDERS = anyPattern(
  // Neither "买点" nor 买一, the best bid.
  '^[\\s，]*(?:请|麻烦|帮我|给我|替我|全部?|现在|马上|直接|然后|顺便|再|下单|[跌涨突]?[到等破][^，。买卖]{0,6}\\d[\\d.万]*[元块]?(?:就|时|的时候|自动)*，?|(?:市|限)价|把[^，。]{1,12}|[用按][^，。]{1,8})*(?:买(?![卖点盘方家力量啥单菜])|买点(?![是有在画标出和都]|$)|卖(?![买点盘方家压啥])|做[空多](?!头|数|比例|量|余额|情况)|抄底|梭哈|补仓)(?![入出]?价|[一二三四五](?![百千万手股点些只个份半])).+',
  '^[^，。]{0,12}(?:[平清]仓|下单|平掉[^，。]{0,8}[仓单]位?|[仓单](?:位|子)?[都全]?(?:给我)?平(?:了|掉)|止[损盈](?:价?[设挂放调]|单)[^，。]{0,3}\\d[\\d.]*|挂[^，。]{0,8}[买卖]?单|挂单[^，。]{0,10}[买卖][入出]?|(?<!昨.*|[记了].*)[买卖][掉入出]?(?:一半|\\d[\\d.]*[股手个枚]))吧?[\\s。！]*$',
  String.raw`^\W*(?:(?:please|pls|now|just|go|and|then|can you|could you)\s+)*(?:(?:buy|sell|short)\b(?!\W*(?:points?|sides?|volumes?|orders?|pressure|zones?|ratings?|interest|ratio|squeeze|terms?|or\b|stop)\b)\s+|go (?:long|short)\b).+`,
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

/** Matches whatever one of the patterns does. */
function anyPattern(...patterns: string[]): RegExp {
  return new RegExp(patterns.join('|'), 'iu')
}
