// What a Chinese question is about when no list has its name: "今世缘多少钱", "昨天吉比特涨了吗".
import { isRareWord } from '#local-services/operations/agent/classifier/classify.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { withoutTimes } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { figuresNotTold } from '#local-services/operations/agent/answerer/question/figureWords.ts'
import { correctSpelling } from '#local-services/operations/agent/answerer/question/spelling.ts'
import { takeTimeframe } from '#local-services/operations/agent/answerer/question/dates/timeframesInQuestion.ts'
import { TOPIC_WORDS } from '#local-services/operations/agent/answerer/question/topicWords.ts'
import { anyWord, BEYOND_FIGURES } from '#local-services/operations/agent/answerer/question/words.ts'

/** What may stand before a name. */
const LEAD_INS =
  '请问|问一?下|想问|想知道|想了解|我想|我|帮忙|帮|给我|看看|看一?下|查看|查一?下|查查|查询|最近|现在|目前|为什么|为啥|怎么|你?觉得|你说|说说|说一?下|讲讲|聊聊|谈谈|告诉我|麻烦|那么?|还有|分析一?下|介绍一?下|以来|截至|关于|如果|听说|话说|跪求|求问|求助|求|坐等|坐看|新手|小白|萌新|插眼|码住|蹲一?个'
/** These stand in no name, or in next to none. */
const NO_NAME =
  '[的了吗呢吧啊呀是没我你他她它这那哪谁么怎咋几要就也还又从被把给让请说看跟都很别想往换不着什値过完诱坑仓抛崩危靠扛守套埋亏赚差坏怕慌惨弱骗砸逃躲死醒傻该透躺爆啥借猜踩磨梭框]'
/** Before these stands what somebody or something does: "洗完了吗". */
const DONE = '[了吗吧啊呀着过完没不]'
/** What may follow one: whatever stands in no name, and the first characters of what is asked. */
const ENDS = String.raw`(?!${DONE})${NO_NAME}|[没不](?!$)|(?<twice>..?)[没不]\k<twice>|[有再到和与比下前后近最收开涨跌买卖低价量线位率额每为做只加删切算离会可打站破撑突除年月周]|[高大贵](?=[不吗吧了点低涨跌])|[连全](?=[着续涨跌红绿阴阳部是几|贬])|在(?!线)|上(?!海)|能(?=[不否买追拿卖进抄上站破到突撑]|涨(?!了))|多少|现在|目前|股票|公司|如何|表现|属于|今[年天]|昨|便宜|基本|技术|历史|净|毛|营|封|报`
/** Besides, no name begins with these. */
const NO_START =
  '[到最涨跌买卖有站离收线量再只里内带挂拿画算能顶逆杀个在做开停选摸切拉跳们张条波段价破轮接妖猛归刚按放设]'
const LED_IN = new RegExp(String.raw`^[^\p{L}\d|]*(?:(?:${LEAD_INS})[^\p{L}\d|]*)*`, 'u')
const SUBJECT = new RegExp(
  String.raw`^(?!${NO_START}|连(?!云)|(?!百度)..?.?(?:[度性]|(?<!股)票))((?:(?!${NO_NAME})\p{Script=Han}){2,6}?)(?=${ENDS}|\P{Script=Han}|$)`,
  'u',
)
/** Words that questions begin with, beside those that ask for something. */
const ORDINARY = anyWord(
  [
    // Times and counts
    '年中|[一几]年|重点|两市|一次|[一两几]万块|今个|天数|北京时间|老规矩|万一|两点|三点|早上|早晨|午盘|午间|下午|尾盘|盘中|明年|每月|每年|全年|整月|天里|一半|一年里|一直|上一[次波根]|下一?[次根波]|以前|前一根|前期|近期|[日周]内|礼拜|年[前后]|两会|总共|所有|每[次股]|第[一二三]|暂停|节[前后]|近四个季度|同一|最后|最新|刚刚|刚才|已经|自打|有史以来|一开盘|倒计时|多少|多远|剩下|半个|一天|一个|两个|三个|十个|两只|[一二三四五两几]家|[一三]日[榜游]|年里|前能|隔夜|[今昨明]儿个?|会儿|一句话|每个|各个|各条|各项',
    // People and places
    '群里|书上|网传|外媒|同事|同学|朋友|室友|专家|博主|记者|老师|老[总公婆]|爸|妈|隔壁|领导|群主|老板(?!电)|老[铁弟哥乡]|卧槽|哥们|兄弟|大[神佬票]|小票|劳驾|大伙儿?|大家|散户|韭菜|庄家|庄在|主力|机构|高管|股东|董监事|游资|大行|券商|基金|社保|养老金|私募|幕后|背后|股市|市场|大市|沪深|陆股|创业板(?=这)|科创板(?=这)|北交所(?=这)|大多数|炒股|盟主|新侠|桑田路|溧阳路|主板|中小板|港股|美股|日股|台股|榜单',
    // Companies
    '公司|该股|业外|主营|全称|全名|曾用名|总公司|所属|细分|光模块|新能源车?|上市|业务|蓝筹|主线|政策面|法人|注册|英文名|利润|现金|挂牌|计提|扭亏|亏损|亏钱|翻倍|年增|年减|十派|首发|宣布|增收|进口|出口|收入|成长性|能力|效益|单季|负债|千亿|百亿|超额|发行|流通|盘子|流动性|静态|动态|滚动|强赎',
    // Charts
    '[一二三类][买卖二]|[上下中]轨|[上下][涨跌行限方面档]|大[涨跌阴阳]|阴跌|假跌|涨势|跌势|追涨杀跌|前[三五十波]|新[高低]|高位|低档|[日周快慢斜长短中阴阳黄白]线|长[上下]影|十字|横盘|盘[面势]|打压|[阴阳]包|尖底|关键|心理|[百千万]元|[高低][开走吸]|[牛熊]市|[多空][方军]|九转|狗庄|假摔|主升|鱼尾|变盘|补涨|光头|末班车|评论区|填权|多空|慢牛|快牛|疯牛|金叉|黄金分割|一目均衡|杯柄|江恩|抗跌|[一二三四五六首][浪板]|板上|封成|天板|微[涨跌]|绿油油|上下各|大底|指数(?=[红绿])|分布|飙股|短期|中期|长期|卡在|颈线|枢轴|预期|赛道|股性|研报|传闻|偿债|转增|预[增减]|增速|补跌|外围|港通|汇金|提醒|委[比差]|性价比|见底|反抽|太[贵高低多少]|得住|值得|[上下]车|箱[顶底]|日周|中长|短中|破位|爆大|年化|斜率|满分|副图|图[里上]|头顶|脚底|顶部|底部|箱体|箱型|通道|波段|级别|周期|方向|拐点|回[调档踩落本]|冲[高进]|走[完平]|收复|企稳|筑底|见顶|触底|零轴|绿柱|红柱|[地天爆均]量|放巨量|量价|日均|横向|倾斜|斜着|抛物线|斐波|费波|转换|光标|多头|空头|偏[多空]|牛熊|一阳穿三|单[日月周]|强度|平均|反弹|震荡|突破|控制点|柱状体|隐藏|整体|差距|相对|比平时|十日',
    // Trades
    '资金|大部分|大环境|国家队|赚钱|限价|集合竞价|市场预期|[加减平持补底]仓|摘帽|戴帽|试错|持币|观望|白马|小作文|[空多小大废封压]单|持[股有]|收益|当冲|[吸抢浮]筹|浮额|洗盘|解[套盘]|套牢|割肉|[封打]板|板开|板价|破发|平盘|追高|[进离]场|止盈|停利|停损|成本|人气|交投|冷冷清清|温和|突然|闪崩|顺大势',
    // Requests
    '标[出注]|.{1,2}一下|报个|重做|拉[长远]',
  ].join('|'),
)

/** Other languages write Chinese characters, too, and Japanese has some that are never left in a Chinese question. */
const isChinese = (text: string) =>
  !/[\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}増収価値変発売円営対応戻続銘]/u.test(text) &&
  simplifiedText(text) === text

const words = new Intl.Segmenter('zh', { granularity: 'word' })

/** Words such as 石头 and 天花板 are a name only where nothing else can be asked about. */
const ASKED_OF_SHARES =
  /^(?:现在|最近|目前|今天|昨天|的|没)*(?:股[价票]|多少钱|几块|市[盈值净]|净利|营收|财报|分红|涨|跌|收盘|离?支撑|能不能|[还可]?[能以]?[买追])/
/** 教育股 are many. */
const STOCKS_OF = /(?<!控)股$/
/** Companies have ordinary words for names, too: of where they are, and of what they do. Goods have nothing else. */
const NAMES_OF_WORDS = new RegExp(
  [
    '^(?:长白山|峨眉山|天山|黄山|泰山|海南|云南|西藏|新疆|贵州|四川|湖南|广西|重庆)',
    '^(?:中国|中华|东方|南方|北方|西部|湖北|广东|广州|山东|山西|陕西|福建|浙江|江苏|江西|安徽|河南|河北|甘肃|青海|宁夏|辽宁|吉林|北京|上海|天津|深圳|西安)(?!股).',
    '..(?:(?<![行专企])业|科技|高科|股份|集团|银行|证券|保险|汽车|啤酒|汾酒|食品|饮食|面包|生物|医药|医疗|医学|健康|软件|网络|数据|数码|信息|通信|电子|电气|电器|光电|电缆|电力|能源|环保|重工|机械|精密|防务|材料|建材|化工|化学|钢铁|水泥|轮胎|船舶|旅游|酒店|酒家|电影|传媒|文化|世界|国际|航空|物流|高速|高铁|铁路|发展)$',
    '^(?:棕榈油|铁矿石|螺纹钢|玉米|小麦|大豆|豆油|豆粕|棉花|白糖|鸡蛋|生猪|橡胶|尿素|甲醇|纯碱|焦[煤炭]|沥青|燃油)|.期货$',
  ].join('|'),
)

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
  if (!name || STOCKS_OF.test(name)) return []
  const isWord = [...words.segment(name)].every(({ segment }) => segment.length > 1)
  const behind = rest.slice(rest.indexOf(name) + name.length)
  if (isWord && !NAMES_OF_WORDS.test(name) && !(ASKED_OF_SHARES.test(behind) && isRareWord(name))) return []
  // Sounding out a question takes a while, which few need.
  const corrected = correctSpelling(question)
  return corrected === question ? [name] : chineseSubjectIn(corrected)
}
