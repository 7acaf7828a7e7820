// What a Chinese question is about when no list has its name: "今世缘多少钱", "昨天吉比特涨了吗".
import { isRareWord } from '#local-services/operations/agent/classifier/classify.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { withoutTimes } from './datesInQuestion.ts'
import { figuresNotTold } from './figureWords.ts'
import { correctSpelling } from './spelling.ts'
import { takeTimeframe } from './timeframesInQuestion.ts'
import { TOPIC_WORDS } from './topicWords.ts'
import { anyWord, BEYOND_FIGURES } from './words.ts'

/** What may stand before a name. */
const LEAD_INS =
  '请问|问一?下|想问|想知道|想了解|我想|我|帮忙|帮|给我|看看|看一?下|查看|查一?下|查查|查询|最近|现在|目前|为什么|为啥|怎么|你?觉得|你说|说说|说一?下|讲讲|聊聊|谈谈|告诉我|麻烦|那么?|还有|分析一?下|介绍一?下|以来|截至|关于|如果|听说|话说'
/** What may follow one: particles, and the first characters of whatever is asked. */
const ENDS =
  '[的了吗呢吧啊呀是有没不我你他她它这那哪谁什么怎咋几要就也还又再从到被把给让请说看跟和与比在上下前后近最收开涨跌买卖低价量线位率额每为做着过只加删切算离会能可都打站破撑突除年月周]|[高大贵](?=[不吗吧了点低涨跌])|[连全](?=[续涨跌红绿阴阳部是几])|多少|现在|目前|股票|公司|如何|表现|属于|今[年天]|昨|便宜|基本|技术|历史|净|毛|营'
/** These stand in no name, or in next to none. */
const NO_NAME = '[的了吗呢吧啊呀是没我你他她它这那哪谁么怎咋几要就也还又从被把给让请说看跟都很别想往换不着什値]'
/** Besides, no name begins with these. */
const NO_START = '[到最涨跌买卖有站离收线量再只里内带挂拿画算能顶逆杀个在做开停选摸切拉跳们张条波段价破轮]'
const LED_IN = new RegExp(String.raw`^[^\p{L}\d|]*(?:(?:${LEAD_INS})[^\p{L}\d|]*)*`, 'u')
const SUBJECT = new RegExp(
  String.raw`^(?!${NO_START}|连(?!云))((?:(?!${NO_NAME})\p{Script=Han}){2,6}?)(?=${ENDS}|\P{Script=Han}|$)`,
  'u',
)
/** Words that questions begin with, beside those that ask for something. */
const ORDINARY = anyWord(
  [
    // Times and counts
    '年中|两市|万一|两点|三点|早上|早晨|午盘|午间|下午|尾盘|盘中|明年|每月|每年|全年|整月|天里|一半|一年里|一直|上一[次波根]|下一?[次根波]|以前|前一根|前期|近期|日内|总共|所有|每[次股]|第[一二三]|暂停|节[前后]|近四个季度|同一|最后|最新|刚刚|刚才|已经|自打|有史以来|一开盘|倒计时|多少|多远|剩下|半个|一天|一个|两个|三个|十个|两只|每个|各个|各条|各项',
    // People and places
    '群里|书上|网传|外媒|同事|同学|朋友|室友|专家|博主|记者|老师|老板|老铁|老弟|哥们|劳驾|大伙儿?|大家|散户|韭菜|庄家|庄在|主力|机构|高管|股东|董监事|游资|大行|券商|基金|社保|养老金|私募|幕后|背后|股市|北交所|科创板|创业板|主板|中小板|港股|美股|日股|台股|榜单',
    // Companies
    '公司|该股|业外|主营|全称|全名|曾用名|总公司|所属|细分|光模块|新能源车?|上市|业务|法人|注册|英文名|利润|现金|挂牌|计提|扭亏|亏损|亏钱|翻倍|年增|年减|十派|首发|宣布|增收|进口|出口|收入|成长性|效益|单季|负债|千亿|百亿|超额|发行|流通|盘子|流动性|静态|动态|滚动|强赎',
    // Charts
    '[一二三类][买卖二]|[上下中]轨|[上下][涨跌行限方面档]|大[涨跌阴阳]|阴跌|假跌|涨势|跌势|前[三五十波]|新[高低]|高位|低档|[日周快慢斜长短中阴阳]线|日周|中长|短中|破位|爆大|年化|斜率|满分|副图|图[里上]|头顶|脚底|顶部|底部|箱体|箱型|通道|波段|级别|周期|方向|拐点|回[调档踩落本]|冲[高进]|走[完平]|收复|企稳|筑底|见顶|触底|零轴|绿柱|红柱|[地天爆均]量|放巨量|量价|日均|横向|倾斜|斜着|抛物线|斐波|费波|转换|光标|多头|空头|偏[多空]|牛熊|一阳穿三|单[日月周]|强度|平均|反弹|震荡|突破|控制点|柱状体|隐藏|整体|差距|相对|比平时|十日',
    // Trades
    '资金面|大资金|大部分|大环境|国家队|赚钱|限价|集合竞价|市场预期|[加减平持补底]仓|[空多小大废封]单|[吸抢浮]筹|浮额|洗盘|解[套盘]|套牢|割肉|[封打]板|板开|板价|破发|平盘|追高|[进离]场|止盈|停利|停损|成本|人气|交投|冷冷清清|温和|突然|闪崩|顺大势',
    // Requests
    '标[出注]|.{1,2}一下|报个|重做|拉[长远]',
  ].join('|'),
)

/** Other languages write Chinese characters, too, and Japanese has some that are never left in a Chinese question. */
const isChinese = (text: string) =>
  !/[\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u.test(text) && simplifiedText(text) === text

const words = new Intl.Segmenter('zh', { granularity: 'word' })

/** Longer names may be made of ordinary words, such as 平安银行 and 新东方. */
const SHORT = 2

/** A Chinese question begins with what it is about, so whatever stands there and is no word that is known is a name. */
export function chineseSubjectIn(question: string): string[] {
  if (!isChinese(question)) return []
  const rest = takeTimeframe(withoutTimes(question)).rest.replace(LED_IN, '')
  const asked = figuresNotTold(rest, '')
    .reduce((left, figure) => left.replace(figure, '|'), rest)
    .replaceAll(TOPIC_WORDS, '|')
    .replaceAll(BEYOND_FIGURES, '|')
    .replaceAll(ORDINARY, '|')
  const name = SUBJECT.exec(asked)?.[1]
  if (!name || (name.length === SHORT && words.segment(name).containing(0)!.segment === name && !isRareWord(name)))
    return []
  // Sounding out a question takes a while, which few need.
  const corrected = correctSpelling(question)
  return corrected === question ? [name] : chineseSubjectIn(corrected)
}
