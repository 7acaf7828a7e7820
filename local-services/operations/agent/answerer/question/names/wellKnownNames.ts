/*
 * Recognises instruments in a question by their wording alone, through patterns for listed names,
 * for Chinese company names of a typical form, for pairs of currencies and for whole markets. The
 * names are pieces of regular expressions, and their lookarounds keep ordinary uses out: 美元走强
 * counts as the dollar, but 兑美元走强 doesn't, since 兑 stands before it. `COMPANY` takes 星河材料, but not
 * 星河材料板块, which is a sector. `COMPANY` and `CURRENCY_PAIR` are global, so `test` and `exec` would
 * go on from the `lastIndex` of the call before. `UNLISTED_INDEX` is bound to the start only, and
 * takes 코스피200 as well.
 */
import type { Texts } from '#local-services/operations/api/languages.ts'
import { traditionalName } from '#packages/core/instruments/traditionalName.ts'
import { anyWordOf } from '#local-services/operations/agent/answerer/question/words.ts'

/**
 * Companies, indices and coins that people ask about and that the catalogue lacks. Without this list, figures of the chart
 * would pass for theirs. A name that is also an ordinary word stays out, such as 理想 or "snap".
 */
const NAMES: Texts = {
  'zh-CN':
    '海天|海螺水泥|海螺|大秦铁路|大秦|黄金(?!交叉)(?!分割)(?!坑)(?!率)|白银(?!时代)|原油|铜价|(?<![江西陵南黄青白废州])铜(?![陵仁业梁锣锅矿箔冠管线材版牌铝板概期钱])|茅台|茅子|五粮液|泸州老窖|老窖|洋河|汾酒|古井贡|青岛啤酒|宁德时代|宁王|比亚迪|迪王|中国平安|招商银行|招行|工商银行|工行|建设银行|建行|农业银行|农行|中国银行|交通银行|邮储银行|兴业银行|浦发银行|民生银行|光大银行|华夏银行|宁波银行|江苏银行|南京银行|中信证券|中信建投|华泰证券|国泰君安|海通证券|东方财富|东财|同花顺|中国人寿|中国太保|新华保险|中石油|中石化|中国石油|中国石化|中海油|中国神华|陕西煤业|长江电力|中国核电|三峡能源|中国移动|中移动|中国电信|中国联通|中国中车|中国建筑|中国中铁|中国中免|中免|中远海控|中芯国际|中芯|寒武纪|海光信息|韦尔股份|北方华创|兆易创新|立讯精密|立讯|歌尔股份|京东方|工业富联|海康威视|海康|大华股份|科大讯飞|讯飞|中兴通讯|金山办公|用友网络|三六零|浪潮信息|中科曙光|紫光国微|澜起科技|通富微电|长电科技|隆基绿能|隆基|通威股份|阳光电源|天合光能|晶澳科技|赣锋锂业|赣锋|天齐锂业|天齐|亿纬锂能|恩捷股份|紫金矿业|紫金|洛阳钼业|北方稀土|山东黄金|包钢股份|宝钢股份|万华化学|恒力石化|荣盛石化|美的集团|格力电器|格力|海尔智家|伊利股份|伊利|海天味业|双汇发展|牧原股份|牧原|温氏股份|新希望六和|片仔癀|云南白药|同仁堂|恒瑞医药|恒瑞|药明康德|药明生物|药明|爱尔眼科|迈瑞医疗|迈瑞|智飞生物|长春高新|复星医药|万科|保利发展|碧桂园|中国恒大|恒大|招商蛇口|上汽集团|长安汽车|长城汽车|江淮汽车|赛力斯|广汽集团|福耀玻璃|三一重工|徐工机械|顺丰控股|顺丰|分众传媒|万达电影|永辉超市|牧原|爱美客|贵州百灵|中航沈飞|航发动力|腾讯|阿里巴巴|阿里|京东|美团|拼多多|百度|网易|小米|快手|哔哩哔哩|B站|携程|蔚来|小鹏|理想汽车|滴滴|贝壳找房|泡泡玛特|安踏|李宁股票|海底捞|农夫山泉|友邦保险|汇丰|港交所|吉利汽车|联想集团|舜宇光学|百济神州|特斯拉|苹果(?= *[公股昨今现高低开收])|华为|英伟达|微软|谷歌|亚马逊|奈飞|英特尔|高通|博通|甲骨文公司|美光|超威半导体|台积电|阿斯麦|伯克希尔|摩根大通|高盛|可口可乐|星巴克|麦当劳|沃尔玛|耐克|迪士尼|波音|辉瑞|强生|礼来|诺和诺德|埃克森美孚|丰田|索尼|任天堂|软银|三星电子|海力士|现代汽车|富时A50|美元指数|恐慌指数|费城半导体|费半|加权指数|韩国综合指数|币安币|波卡币|艾达币|波场|(?<![兑换])美元(?=最?近?走?[强弱贬升])|(?<![兑换])日元(?=最?近?走?[强弱贬升])|(?<![兑换])欧元(?=最?近?走?[强弱贬升])|(?<![兑换])英镑(?=最?近?走?[强弱贬升])|(?<![兑换])人民币(?=最?近?走?[强弱贬升])',
  'zh-TW':
    '台积|鸿海|联发科|联电|台达电|广达|纬创|纬颖|华硕|宏碁|技嘉|微星|大立光|日月光|南亚科|华邦电|联咏|瑞昱|国巨|友达|群创|长荣海运|长荣航|长荣|阳明海运|万海|星宇航空|星宇|中钢|台塑|南亚塑胶|台化|统一超|中华电信|台湾大哥大|远传|国泰金|富邦金|中信金|玉山金|兆丰金|元大金|开发金|台湾50|辉达|超微|艾司摩尔|波克夏|贵州茅台|柜买指数|台指期',
  en: "tsla|msft|nvda|googl|goog|amzn|nflx|intc|amd|jpm|bac|wmt|baba|bidu|pdd|a50|pltr|mstr|gme|sofi|avgo|orcl|crm|smci|arm holdings|unh|xom|cvx|tsm|nio|gold(?! cross)(?! standard)|silver|crude oil|crude|oil(?! stocks)(?! shares)(?! compan)(?! producers)(?! sector)(?! industry)(?! and gas)|natural gas|copper|apple stock|apple shares|apple|tesla|nvidia|microsoft|google|alphabet|amazon|netflix|facebook|meta platforms|intel|amd|qualcomm|broadcom|micron|oracle stock|salesforce|adobe|cisco|ibm|palantir|snowflake stock|shopify|spotify|uber|lyft|airbnb|doordash|paypal|coinbase|robinhood|microstrategy|gamestop|rivian|lucid motors|general motors|general electric|ford|boeing|lockheed|lockheed martin|caterpillar|john deere|3m|honeywell|exxon|exxonmobil|chevron|conocophillips|occidental petroleum|berkshire|berkshire hathaway|jpmorgan|jp morgan|goldman|goldman sachs|morgan stanley|bank of america|wells fargo|citigroup|citibank|american express|mastercard|blackrock|walmart|costco|home depot|lowe's|mcdonald's|mcdonalds|starbucks|chipotle|coca cola|coca-cola|pepsi|pepsico|procter & gamble|nike|disney|comcast|verizon|at&t|t-mobile|pfizer|moderna|johnson & johnson|merck|eli lilly|abbvie|amgen|gilead|unitedhealth|novo nordisk|novartis|roche|astrazeneca|glaxosmithkline|sanofi|bayer|basf|siemens|volkswagen|bmw|mercedes|porsche|ferrari|stellantis|airbus|lvmh|hermes|l'oreal|nestle|nestlé|unilever|diageo|heineken|danone|royal dutch shell|totalenergies|rolls royce|rolls-royce|barclays|hsbc|lloyds|ubs|credit suisse|deutsche bank|santander|vodafone|asml|nokia|ericsson|spacex|toyota|honda|nissan|sony|nintendo|softbank|panasonic|hitachi|mitsubishi|samsung|samsung electronics|sk hynix|hyundai|kia motors|kakao|naver|tsmc|taiwan semiconductor|foxconn|mediatek|tencent|alibaba|jd.com|pinduoduo|baidu|netease|xiaomi|meituan|byd|geely|catl|moutai|kweichow moutai|ping an|icbc|lenovo|smic|evergrande|country garden|reliance industries|infosys|tata motors|tata steel|hdfc|icici|wipro|bhp|rio tinto|vale|petrobras|glencore|cardano|polkadot|avalanche coin|chainlink|polygon coin|tron coin|pepe coin|pepe|binance coin|bnb|russell 2000|sensex|nifty|kospi|kosdaq|topix|vix|dollar index|(?<=the )us dollar(?![a-z])|(?<=the )dollar(?![a-z])|(?<=the )yen(?![a-z])|(?<=the )euro(?![a-z])|dxy|ftse 250|tsx composite|bovespa|meta|visa|dell|azn|gsk|dkng|nikola|adidas|altria|amat|anz|axon|capitaland|celh|crwd|daimler|dbs|draftkings|easyjet|enbridge|itochu|jnj|jollibee|komatsu|lmt|mercadolibre|midea|mufg|naspers|nordex|novo|orsted|paccar|pfe|rheinmetall|ryanair|safaricom|singtel|traton|vestas|volvo|pep|luxshare|wuliangye|vanke|orlen|galp|nextera|(?<=the )usd(?![a-z/])|(?<=the )eur(?![a-z/])|(?<=the )gbp(?![a-z/])|(?<=the )jpy(?![a-z/])|(?<=the )yuan(?![a-z])|(?<=the )pound(?![a-z])|usd(?= [swudrf])",
  ja: '(?<![資現基賃料])金の?価格|金相場|(?<![一-龠ぁ-んァ-ー])[金銀銅](?=[はがのをとも、 ])(?!の?[価相])|(?<=[^おこそあ]の)[金銀銅](?=[はがのをとも、 ])(?!の?[価相])|ゴールド(?=[はの])|トヨタ|ホンダ|日産|ソニー|任天堂|ソフトバンク|キーエンス|ファーストリテイリング|ユニクロ|三菱UFJ|三井住友|みずほ|三菱商事|三菱重工|三井物産|伊藤忠|日立製作所|東芝|パナソニック|東京エレクトロン|アドバンテスト|レーザーテック|信越化学|村田製作所|デンソー|楽天グループ|リクルート|オリエンタルランド|KDDI|NTT|日本製鉄|日本郵船|商船三井|武田薬品|第一三共|キヤノン|ブリヂストン|テスラ|アップル|エヌビディア|マイクロソフト|グーグル|アマゾン|ネットフリックス|インテル|テンセント|アリババ|サムスン電子|TOPIX|マザーズ指数|グロース250|カルダノ|貴州茅台|ファナック|塩野義|川崎重工|メルカリ|サイバーエージェント|スクエニ|エーザイ|東京電力|日本たばこ|富士通|花王|資生堂|ドル(?=[はが]?[強弱])|ユーロ(?=[はが]?[強弱])|(?<![\\d替為高安])円(?=[はが]?[強弱])',
  ko: '(?<![가-힣])이더(?=[ 가는은])|(?<![가-힣])[금은] ?가격|(?<![가-힣])[금은] ?시세|(?<![가-힣])[금은] ?값|(?<![가-힣])금(?![가-힣])(?! ?[가시값])|(?<![가-힣])[금은](?=이랑)|구리|(?<![가-힣])[금은](?=하고)|삼성전자|삼성|삼전|하이닉스|SK하이닉스|현대차|현대자동차|기아차|네이버|카카오|셀트리온|셀트|LG에너지솔루션|LG화학|LG전자|삼성SDI|삼성바이오로직스|삼성바이오|포스코|에코프로|에코프로비엠|한화에어로스페이스|한화에어로|두산에너빌리티|한국전력|한전|KB금융|신한지주|하나금융|현대모비스|크래프톤|엔씨소프트|하이브 주가|대한항공|HMM|SK텔레콤|SK이노베이션|테슬라|애플|엔비디아|마이크로소프트|구글|아마존|넷플릭스|인텔|팔란티어|텐센트|알리바바|비야디|마오타이|코스피|코스닥|코스피200|에이다|원달러|달러 환율|원달러 환율|카뱅|카카오뱅크|오클로|쿠팡|엔켐|달러(?=[가는]? ?[강약])|엔화(?=[가는]? ?[강약])|유로(?=[가는]? ?[강약])',
}

/**
 * Companies that are named by what they make: two characters and one of these words, such as 星河材料. In ten thousand
 * questions of traders, some thirty words look like that and name no company.
 */
export const COMPANY =
  /(?![\p{Script=Han}]?[的是了在么什哪多这那还除要放做到没有个和跟以看我你几各股消])\p{Script=Han}{2}(?:科技|食品|重工|光电|机电|电气|材料|生物|股份|集团|证券|药业|传媒|矿业|酒业|微电|电子|化工|控股|实业|农业|航空|通信|重机|机械|钢铁|水泥|转债|电器|医疗|精密|电力|電子|電機)(?!板块|行业|产业|概念|股|类|類|ETF|指数)/giu

/**
 * Stands on both sides of the joining word in `CURRENCY_PAIR`, so the group around the
 * alternatives is needed: without it, each | would split the whole pattern, and a single currency
 * would pass for a pair. In "港币兑人民币", 港[元币] takes 港币, 兑换? takes 兑, and 人民币 ends the match.
 * "美元能换多少日元" matches too, by 能换 and 多少. No space may stand between the parts. A bare 元 is no
 * alternative, so "100元换美元" names no pair.
 */
const CURRENCY =
  '(?:人民币|美元|美金|欧元|英镑|日[元币]|港[元币]|澳元|纽元|加元|韩元|新?台币|新加坡元|瑞郎|法郎|卢布|泰铢)'
/**
 * Small letters are enough, because `CURRENCY_PAIR` ignores case: "GBP/JPY" matches like "gbp to
 * jpy". Something must stand between the codes, if only a space, so "gbpjpy" in one word isn't
 * found here. The word boundaries around the pair keep longer words out, as in "cad audio", where
 * aud is followed by another letter. Codes pair only with codes and Chinese names only with
 * Chinese names: "美元兑jpy" fits neither branch.
 */
const CODE = '(?:usd|eur|gbp|jpy|cny|cnh|rmb|hkd|aud|nzd|cad|krw|twd|sgd|chf|rub|thb|inr)'
/** The catalogue lacks most pairs without the dollar, such as "港币兑人民币" and "gbp to jpy". */
export const CURRENCY_PAIR = new RegExp(
  `${CURRENCY}(?:兑换?|对|换|/|(?:是|等于|能?[兑换合]|可以换)(?:多少|几))${CURRENCY}|\\b${CODE}(?: to | in | vs | ?/ ?| )${CODE}\\b`,
  'giu',
)

/**
 * The second set of names is a copy in which only the entry for zh-CN differs, so a name added
 * there needs no second spelling by hand. That entry must come after the spread, which would
 * otherwise put the unconverted text back. `traditionalName` gets the whole pattern at once,
 * lookarounds included, so it has to leave signs such as | and (?! as they are, or the expression
 * breaks. `NAMES` itself stays unchanged.
 */
export const WELL_KNOWN = anyWordOf(NAMES, { ...NAMES, 'zh-CN': traditionalName(NAMES['zh-CN']) })

/** Those of `NAMES` that stand for a whole market. */
export const UNLISTED_INDEX = /^(?:kospi|kosdaq|코스피|코스닥|taiex|台股|加权指数|sensex|nifty|topix)/i
