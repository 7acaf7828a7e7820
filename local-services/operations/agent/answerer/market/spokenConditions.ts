// How people describe the stocks that they look for, put into the names of the screener's fields.
import { NUMERALS, toDigits, type Rewording } from '#local-services/operations/canvases/sentences/spokenWords.ts'

/** "New highs", "at a 52-week low". The screener knows those of a year, which the answer tells with its conditions. */
const NEW_EXTREMES: readonly Rewording[] = [
  [extremeOf('高', 'high', '高値', '(?:최고가|신고가)(?: ?찍은)?'), '距一年高点至少-1%'],
  [extremeOf('低', 'low', '安値', '(?:최저가|신저가)'), '距一年低点至多1%'],
]

/**
 * Builds one expression out of four alternatives, one for each language, so a single row of
 * NEW_EXTREMES covers "创新高", "new high", "新高値" and "신고가". As a function declaration it is hoisted,
 * which is why the table above can already call it while the module loads. The arguments are
 * pieces of pattern and are not escaped: the Korean one brings its own alternatives and must keep
 * them within a group, since a bare "|" would break out into the joined expression. The rows come
 * last but two in SPOKEN, after "接近新高" has already become -5%, so the stricter -1% can't take hold
 * of it.
 */
function extremeOf(chinese: string, english: string, japanese: string, korean: string): RegExp {
  // In the Chinese pattern "(?!値)" leaves "新高値" to the Japanese one, which would otherwise lose
  // its last character. The English one is in String.raw because "\b" in a plain template is a
  // backspace. Its lookbehind refuses a high that a figure already measures: in "3% of their
  // yearly high" a match can start neither at "their" nor at "yearly", so the typed 3% isn't
  // replaced by 1%. The repeated group takes stacked words such as "new all-time high" in one
  // piece, so that no stray word stays in the clause.
  const patterns = [
    `(?:创[出下了]{0,2}|[涨跌]到)?(?:历史|52周|一年|年内)?新${chinese}(?!値)`,
    String.raw`(?<!\d%? of (?:an? |the |their |its )?)(?:\b(?:hit(?:ting)?|at|made|making|reach(?:ed|ing)?) )?(?:an? |their )?(?:\b(?:new|all[- ]time|52[- ]week|yearly|record) )+${english}s?\b`,
    `(?:上場来|年初来|昨年来|史上最|新)${japanese}(?:を?(?:更新|付け|つけ)(?:した|た|ている|てる)?)?`,
    `(?:사상 ?|역대 ?|52주 ?)?${korean}`,
  ]
  // Joining at the top level keeps each lookaround within its own language, so the English
  // lookbehind doesn't bind the other three. At one position the earlier pattern wins. The "g"
  // makes a replacement reach every mention in the clause, and replaceAll throws a TypeError
  // without it. The same flag makes exec and test remember lastIndex between calls, so these
  // shared expressions suit replacing and not testing.
  return new RegExp(patterns.join('|'), 'gi')
}

/** Figures that may stand behind "的": "5%的涨幅" is one condition, and "10亿以下的央企" are two. */
const FIGURE_BEHIND = '(?!\\s*(?:[涨跌]|总?市值|股[息价]|换手|振幅|成交|量比|市盈|市净|本益|殖利|净流|收益|回撤))'

/** What is put otherwise before a question is cut: a comma where people pause without a sign, and counts in figures. */
export const BEFORE_CUTTING: readonly Rewording[] = [
  // "市净率低于1的央企", but not "5%的涨幅".
  [
    new RegExp(
      String.raw`(?<=\d\s*(?:%|倍|[万亿]+元?|元|块钱?|点)?(?:以[上下内])?)的${FIGURE_BEHIND}(?=[\u4e00-\u9fff]{2})`,
      'g',
    ),
    '，',
  ],
  [/(?<=[\u4e00-\u9fff]{2})(?<!那|这|哪)里(?:[面头]|边)?(?=[^\s，。？?]{2})(?![有哪])/g, '，'],
  [/(?<=[高低大小多])又(?=[\u4e00-\u9fff]{2})/g, '，'],
  [/(?<=股票|的票|公司|个股|小市值票)\s+(?=[\u4e00-\u9fff])/g, '，'],
  [/(?<=\d)\s+(?=(?:roe|rsi|pe|pb|ps|macd|kdj)\b)/gi, '，'],
  [/:\s*(?=(?:up|down|under|over|above|below|rsi|p\/?e)\b)/gi, ', '],
  [/\bten (?=largest|biggest|smallest)/gi, '10 '],
  // "Small caps with rising volume", "stocks over 100 billion that fell this week".
  [
    / with (?<=\b(?:\d[^,]*|(?:caps|cheap|oversold|average|days?|green|high|low|utilities) with ))(?!the (?:highest|lowest|most|biggest))(?=[a-z])/gi,
    ', ',
  ],
  [/ (?:that|which) (?<=\d.*)(?:(?:are|is|have|has) |(?=(?:rose|fell|gained|lost)\b))/gi, ', '],
]

/**
 * The position is the value: a word's index plus one, so "three" at index 2 gives 3, and a word
 * may only be added at the end, in sequence. The row for "three straight days" builds its pattern
 * from this list and follows it by itself. The row for "three times their usual volume" spells out
 * its own words and has to be widened by hand. There, typed digits aren't found, -1 plus one is 0,
 * and the "||" falls back to what was typed: "12 times" stays 12. "Twenty" and "sixty" have rows
 * of their own because they don't fit the sequence.
 */
const ENGLISH_DIGITS = ['one', 'two', 'three', 'four', 'five', 'six', 'seven']

/** Trading days of the spans that people name: the screener knows the change over 5, 20 and 60 of them. */
const SPANS: readonly Rewording[] = [
  [/(?:最近|过去|近)?(?:一|1)个?(?:周|星期|礼拜)(?=[涨跌上下])/g, '5日'],
  [/(?:最近|过去|近)?(?:一|1)个月(?=[涨跌上下])/g, '20日'],
  [/(?:最近|过去|近)?(?:三|3)个月(?=[涨跌上下])/g, '60日'],
]

/** Traders say in a few words what takes a figure and a number here. Such a choice is told with the answer. */
const CHINESE: readonly Rewording[] = [
  ...SPANS,
  [
    /[这本]?(?:周|週|个?星期)(?:内|在|里)?([涨跌])了?的?(?=$|[^\p{L}\d])/gu,
    (_, move) => `5日涨幅${move === '跌' ? '低于' : '大于'}0%`,
  ],
  [/\s?个点(?<=[涨跌][幅了超过]*[\d到至.~-]*\d\s?个点)/g, '%'],
  [/(?<=涨[幅了]*(?:排名)?)(?:排在?前面|靠前|居前)/g, '排名前10%'],
  [/(?<=\d日涨幅?)翻倍/g, '至少100%'],
  [/连续([一二两三四五六七八九\d])[天日]放量上涨/g, (_, days) => `连涨天数至少${toDigits(days!)},量比至少1.5`],
  [
    /([一二两三四五六七八九])([二三四五六七八九十])块钱?(?:一股)?/g,
    (words, low, high) => {
      // Two numerals side by side are read as two bounds and not as the digits of one number:
      // "七八块钱一股" gives 7 and 8. Neither group of the pattern is optional, so both captures are
      // there whenever this runs. They have to become numbers before the next line, since adding 1
      // to a string would append a digit and the comparison would never hold.
      const [from, to] = [low, high].map((numeral) => Number(toDigits(numeral!)))
      // Only neighbours that ascend by one are a spoken range: 7 and 8 become "股价7到8元", while
      // "三五块" gives 3 and 5 and comes back as it was typed. Returning the whole match is how a
      // callback declines a replacement. A numeral that didn't convert would be NaN, which fails
      // the comparison as well, so the text stays untouched then too. The field's name is written
      // along with the range because a bare amount of money doesn't say what it measures.
      return to === from! + 1 ? `股价${from}到${to}元` : words
    },
  ],
  [/(?:股价|价格)?(?:还)?没怎?么?涨(?!停|跌)/g, '涨幅至多0%'],
  [/缩量下跌/g, '下跌,量比至多0.8'],
  [/每年(?=分红)/g, ''],
  [/MACD\s*翻红/gi, 'MACD大于0'],
  [/缩量(?![回上下])/g, '量比至多0.8'],
  [/(?:今[天日])?微涨/g, '涨幅0%到1%'],
  [/(?:最近)?(?:刚上市|新上市)(?:不久)?|次?新股/g, '上市天数至多250'],
  [/站稳(?=\d+日)/g, '站上'],
  [/低价低市值/g, '股价排名后10%,总市值排名后30%'],
  [/市值(?:倒数|垫底)的?/g, '总市值最低'],
  [/周转率/g, '换手率'],
  [/股息(?=高一)/g, '股息率'],
  [/(?<=[高低大小多])一点些?/g, ''],
  [/(?:特别|非常|较|挺|很)(?=[高低大小多]的?(?!\d))/g, ''],
  [/刚+(?=突破|站上|跌破|放量|爆量)/g, ''],
  [/(?<=市值|股价|换手率?|市盈率|本益比|股息率|殖利率)要(?=[大小高低]|不|超|在)/g, ''],
  [/没有?(?:超过|过|到)(?=\d)/g, '不超过'],
  [/(?:[把将])([^，,]{1,8}?)(?:去掉|剔除|排除|拿掉)/g, '排除$1'],
  [/(?<!\d)(\d+(?:\.\d+)?)([万亿元块倍%]*钱?)左右/g, (_, amount, unit) => aroundAmount(Number(amount), unit!)],
  [/腰斩|[从距]?(?:最?高点|高位)跌了?(?:一半|50%)/g, '距一年高点至多-50%'],
  [/([一二两三四五六七八九\d])成(?=以上|以下|以内|的|$|\s|[^\p{L}])/gu, (_, digit) => `${toDigits(digit!)}0%`],
  [/往上|(?<=\d%?)上面/g, '以上'],
  [/^涨的?$/g, '上涨'],
  [/往下/g, '以下'],
  // "100亿市值以内", "10块以下的"
  [/(?<!\d)(\d+(?:\.\d+)?[万亿兆]+)的?(总?市值)(以[内上下])/g, '$2$1$3'],
  [/(?<=市值|成交额|换手率?)过(?=\d|[百千万])/g, '超过'],
  [/(?:最近|近)?(?<!\d)(\d+)[日天]([涨跌])[了掉幅]*(?=(?:超过?|超过|大于|至少|不到)?\s*\d)/g, '$1日$2幅'],
  [
    /(?:连续?(?:着|著)?|连)(?:收)?(涨)了?([一二两三四五六七八九\d])[天日](以上)?/g,
    (_, _up, days) => `连涨天数至少${toDigits(days!)}`,
  ],
  [/连续(?:收)?([二两三四五六七八九\d])[天日](?:都|收)?红/g, (_, days) => `连涨天数至少${toDigits(days!)}`],
  [/([二两三四五六七八九\d])连[阳涨]/g, (_, days) => `连涨天数至少${toDigits(days!)}`],
  [/(?:市净率)?跌?破净(?:资产|股)?|股价比每?股?净资产还?低/g, '市净率低于1'],
  [/(市盈率|本益比|pe)(?:是|在)?个位数/gi, '$1低于10'],
  [/市赢率/g, '市盈率'],
  [/股息(?!率)(?=\s*\d|最)/g, '股息率'],
  [/(?<!\p{L})日?成交(?![额量])(?=不到|超|大|小|低|高|\s*\d)/gu, '成交额'],
  [/(?:成交|交易)?最活跃/g, '成交额最大'],
  [/KD(?!J)\s*值?\s*在?\s*(?=\d)/g, 'KDJ K '],
  [/(?:高股息|高殖利|高分红)(?:率)?(?!概念)|(?:股息率?|分红率?|殖利率)(?:比较)?[高多](?!于)/g, '股息率排名前10%'],
  [/低价股|铜板股/g, '股价排名后10%'],
  [/(?:小市值|小盘股?|小型[股株])|市值(?:比较|要)?小(?!于)|市值(?:不大|小一点)|小票/g, '总市值排名后30%'],
  [/大市值|大型[股株]|大盘(?:蓝筹|股)|市值(?:比较|要)?大(?!于)/g, '总市值排名前10%'],
  [/(?:估值)?最?便宜(?:一?[点些])?|低估值/g, '市盈率业内排名后15%,市净率业内排名后40%'],
  [/(?:RSI\s*)?超卖/gi, 'RSI不超过32'],
  [/(?:RSI\s*)?超买/gi, 'RSI至少70'],
  [
    /(?:接近|离|靠近)(?:52周|一年|年内)?(?:新|前)高(?:附近|不远)?(?!点|\s*不|\s*\d)|(?:52周|一年|年内)?新高附近/g,
    '距一年高点至少-5%',
  ],
  [/[离距]前高/g, '距一年高点'],
  [/(?:接近|靠近)(?:52周|一年|年内)?新低|(?:52周|一年|年内)?新低附近/g, '距一年低点至多5%'],
  [/放量上涨|量增价涨/g, '涨幅至少2%,量比至少1.5'],
  [/(?:突然|明显)?(?:放量|爆量|(?:成交)?量(?:能)?放大|量增)(?![上滞突価价])/g, '量比至少1.5'],
  [/(?:均线)?多头排列/g, '5日均线高于10日均线,10日均线高于20日均线,20日均线高于60日均线'],
  [/(?:均线)?空头排列/g, '5日均线低于10日均线,10日均线低于20日均线,20日均线低于60日均线'],
  [/(?:碰到?|触及|触碰|摸到)(布林)?下轨/g, '不高于布林下轨'],
  [/(?:碰到?|触及|触碰|摸到)(布林)?上轨/g, '不低于布林上轨'],
  [/在(\d+)日(?:均)?线上(?:面|方运行)?(?=的|$|[^\p{L}])/gu, '高于$1日均线'],
  [/(?<=突破|站上|跌破|高于|低于)月线/g, '20日均线'],
  [/(?<!半)年线/g, '250日均线'],
  [/半年线/g, '120日均线'],
  [/季线/g, '60日均线'],
  [/(?:主力|[资資]金)在?(?:净)?流入(?![^，。]{0,4}\d|最)/g, '净流入大于0'],
  [/大(?=[涨跌]超?过?\s*\d)/g, ''],
  [/(?<=今[天日]|当[天日]|还在|现在)[有在]?[涨红](?=的|$|[^\p{L}\d])/gu, '上涨'],
  [/(?<=今[天日]|当[天日]|还在|现在)[有在]?跌(?=的|$|[^\p{L}\d])/gu, '下跌'],
  // A company with losses has no P/E.
  [/(?:不要|别给我|不|排除)亏[损钱]|赚钱(?=的|$)/g, '市盈率大于0'],
  [/医药(?!生物)/g, '医药生物'],
  [/煤炭(?!石油)/g, '煤炭石油'],
  [/券商/g, '非银金融'],
  [/(?<!国防)军工/g, '国防军工'],
  [/(?<!基础)化工/g, '基础化工'],
  [/家电/g, '家用电器'],
  [/(?<!非银)金融(?!服务|科技)/g, '银行非银金融'],
  [/科技(?=股|公司|企业|[里类]|$)/g, '半导体计算机通信'],
  [/(?<!房)地产(?=股|公司|里)/g, '房地产'],
  [/有色(?!金)/g, '有色金属'],
  [/芯片|晶片/g, '半导体'],
  [/(?:单价|一股)(?=\d)/g, '股价'],
  [/低(pe(?!r)|pb(?!r)|市盈率|本益比|市净率)(?!于)/gi, '$1排名后20%'],
  [/(pe(?!r)|pb(?!r)|市盈率|本益比|市净率)(?:比较|又|要)?低(?!于)/gi, '$1排名后20%'],
  [
    /(换手率?|振幅|量比|成交[额量])(?:比较|又|要)?([高低大小])(?![于达过概约]|\s*\d)/g,
    (_, figure, side) => `${figure}排名${/[高大]/.test(side!) ? '前' : '后'}20%`,
  ],
  [/(?<=\d%?|[\u4e00-\u9fff]{2})又(?=\p{Script=Han}{2})/gu, ','],
]

/** "30亿左右" becomes a range around it, which the answer tells. */
function aroundAmount(amount: number, unit: string): string {
  // Takes 10% off and puts 10% on, then rounds to six significant digits to drop the noise of
  // binary fractions: 3 × 1.1 is 3.3000000000000003 and would be put into the clause that way, but
  // comes out as 3.3. Number() around it removes the padding zeros of "3.30000" and turns an
  // exponent, which toPrecision writes from a million on, back into plain digits. The pattern of
  // the row lets no sign through, so the lower bound can't end up above the upper one.
  const [low, high] = [0.9, 1.1].map((part) => Number((amount * part).toPrecision(6)))
  // The unit is written once, behind the upper bound, and counts for both: "30亿左右" becomes
  // "27到33亿". It may be empty, as in "市盈率15左右", which gives "13.5到16.5". The "到" also protects the
  // range from the later row of SPOKEN that puts "至少" before a percentage: "涨5%左右" is "涨4.5到5.5%"
  // by then, where no "%" follows the first figure, so it doesn't turn into a minimum.
  return `${low}到${high}${unit}`
}

/**
 * Trading days, with the same lengths as SPANS has for Chinese. The keys are lower case because
 * the capture is lowered before the lookup. "Down this month" becomes "20日涨幅低于0%": the field stays
 * the rise, and the direction goes into the comparison. The row's pattern admits exactly these
 * three words, and a fourth added there without an entry here would write "undefined日涨幅" into the
 * clause.
 */
const CALENDAR_SPANS: Record<string, number> = { week: 5, month: 20, quarter: 60 }
/**
 * "Quarter" is a share here and a span of time above. It counts as a share only after "a" or "one"
 * and before "in" or "over". "Lost a third in 60 days" first becomes "lost 33% in 60 days", which
 * a later row can then read as "60日跌幅至少33%", so this row has to stand before that one. "Half"
 * takes no article in the pattern and leaves the capture undefined, and the callback then looks up
 * the whole match instead.
 */
const PARTS: Record<string, string> = { half: '50%', third: '33%', quarter: '25%' }

const ENGLISH: readonly Rewording[] = [
  [
    /\b(?:a|one) (third|quarter)\b(?= (?:in|over)\b)|\bhalf\b(?= (?:in|over)\b)/gi,
    (words, part) => PARTS[(part ?? words).toLowerCase()]!,
  ],
  [
    /\b(up|rose|risen|gained|green|down|fell|fallen|lost|red)(?: (?:over|in))?(?: the| this| the last| the past)+ (week|month|quarter)\b/gi,
    (_, move, span) =>
      `${CALENDAR_SPANS[span!.toLowerCase()]}日涨幅${/^(?:up|rose|risen|gained|green)/i.test(move!) ? '大于' : '低于'}0%`,
  ],
  [/\bcheap (?:vs\.?|versus|compared (?:with|to)|for|within) (?:their|its|the) (?:sector|industry|peers)/gi, 'cheap'],
  [
    /\b(?:trading )?(?:at )?(two|three|four|five|\d+) times (?:their|its|the) (?:normal|usual|average) volume/gi,
    (_, times) => `量比至少${ENGLISH_DIGITS.indexOf(times!.toLowerCase()) + 1 || times}`,
  ],
  [/\b(?:recently|newly) listed\b|\b(?:recent|new) (?:ipos?|listings)\b/gi, '上市天数至多250'],
  [/\bfalling prices?\b/gi, 'fell'],
  [/\brising prices?\b/gi, 'rose'],
  [
    /\b(?<!\d )(?:the )?(largest|biggest|smallest) (?:stocks|companies)(?: by market cap)?/gi,
    (_, end) => `${/^s/i.test(end!) ? 'lowest' : 'highest'} market cap`,
  ],
  [/\b(?:worth the most|most valuable)\b/gi, 'highest market cap'],
  [/\bmost (?:active|(?:actively |heavily )?traded)\b/gi, 'highest turnover'],
  [/\bbucks\b/gi, 'dollars'],
  [/\bmkt cap\b/gi, 'market cap'],
  [/(?<=\d ?)pct\b/gi, '%'],
  [/\bprice[- ]to[- ]book(?: ratio)?/gi, 'P/B'],
  [/\bprice[- ]to[- ]earnings(?: ratio)?/gi, 'P/E'],
  [/\b(?:relative volume|rvol)\b/gi, 'volume ratio'],
  [/\b(highest|lowest|high|low) yield(?:s|ing)?\b/gi, '$1 dividend yield'],
  [/\bcheapest\b(.*?)\bby (p\/?[eb])\b/gi, '$1 lowest $2'],
  [/\b(?:small|mid|large)[- ]?caps? (?=(?:between|under|over|above|below) \$?\d[\d.]* ?[bm])/gi, 'market cap '],
  [
    /\b(under|below|over|above|less than|more than|at least|at most) (\d[\d.]* ?(?:%|percent|x|[bm]n?)?) (turnover(?: rate)?|p\/?e|p\/?b|rsi|(?:dividend )?yield|volume ratio)\b(?! (?:under|below|over|above|of|less|more|at))/gi,
    '$3 $1 $2',
  ],
  [
    /\b(?:down|fallen|off) (\d+ ?(?:%|percent))(?: or more)? from (?:the|their|its|a) (?:\w+ )?(?:peak|high)s?/gi,
    '距一年高点至多-$1',
  ],
  [/\btouching (?:the |their )?(?=lower boll)/gi, 'at or below '],
  [/\btouching (?:the |their )?(?=upper boll)/gi, 'at or above '],
  [/\b(lower|upper) bollinger bands?/gi, '$1 Bollinger band'],
  [/\btech(?:nology)?\b/gi, '半导体计算机通信'],
  [/\bretailers\b/gi, 'Retail'],
  [/\blow[- ]float\b/gi, '流通市值排名后20%'],
  [/\bpenny stocks?\b/gi, '股价排名后10%'],
  [
    /\b(under|below|over|above|less than|more than|at most|up to) (\$?\d[\d.,]* ?(?:[bmt]n?|[bm]illion|trillion)) (?:market cap|in market cap|market value)\b/gi,
    'market cap $1 $2',
  ],
  [
    /\b(?:priced? |trading |going for )?(under|below|over|above|less than|more than|at most|up to) (\d[\d.]* ?(?:dollars|yuan|rmb)\b|\$\d[\d.]*(?![\d.]| ?[bmtk]))/gi,
    'price $1 $2, ',
  ],
  [
    new RegExp(String.raw`\b(?:${ENGLISH_DIGITS.join('|')})(?= (?:straight |trading )?days)`, 'gi'),
    (word) => String(ENGLISH_DIGITS.indexOf(word.toLowerCase()) + 1),
  ],
  [/\btwenty(?= days)/gi, '20'],
  [/\bsixty(?= days)/gi, '60'],
  [
    /(?:risen|rose|rising|up|gained|closed higher)(?: for)? (\d+) (?:straight days|days(?: in a row| running| straight)?)|(?:on )?an? (\d+)[- ]day winning streak/gi,
    (_, one, other) => `rising days at least ${one ?? other}`,
  ],
  [
    /\b(rose|risen|gained|up|jumped|fell|fallen|lost|down|dropped) ((?:more than|over|at least) )?(\d+(?:\.\d+)? ?(?:%|percent))( or more)? (?:in|over) (?:the )?(?:last |past )?(\d+) days/gi,
    (_, move, least = '', part, more = '', days) =>
      `${days}日${/fell|fallen|lost|down|dropped/i.test(move!) ? '跌' : '涨'}幅${more ? '至少' : least || '至少'}${part}`,
  ],
  [
    /\b(?:pay(?:s|ing)? )?(?:an? )?dividends?(?= (?:of |over |above |more than |at least |under |below )?\d[\d.]* ?(?:%|percent))/gi,
    'dividend yield',
  ],
  [
    /\b(?<!dividend )yield(?:s|ing)?(?=\s*[<>]|,? (?:of |over |above |more than |at least |under |below )?\d)/gi,
    'dividend yield',
  ],
  [/\b(?:(?<!most )profitable|making money)(?: only)?/gi, '市盈率大于0'],
  [/\bpharma(?:ceuticals?)?\b/gi, 'Health care'],
  [/\bgapped up\b/gi, '高开'],
  [/\bgapped down\b/gi, '低开'],
  [/\bswung\b/gi, 'amplitude'],
  [
    /\bhigh[- ](?:dividends?(?: yields?)?|yield(?:ing)?)\b|\b(?:pay(?:s|ing)? )?(?:the |an? )?(?:fat|big)(?:test|gest)? dividends?/gi,
    '股息率排名前10%',
  ],
  [/\b(?:trad(?:es?|ing) )?(?:under|below) (?:their |its )?book(?: value)?/gi, '市净率低于1'],
  [/(?<!\d)(\d+(?:\.\d+)?)x earnings/gi, '市盈率$1'],
  [/\b(?:a )?(?:p\/?e|per) in (?:the )?single digits/gi, '市盈率低于10'],
  [
    /\b(?:near|close to)(?: an?| their| its| the)?(?: new| 52[- ]week| yearly| all[- ]time)* highs?/gi,
    '距一年高点至少-5%',
  ],
  [
    /\b(?:near|close to)(?: an?| their| its| the)?(?: new| 52[- ]week| yearly| all[- ]time)* lows?/gi,
    '距一年低点至多5%',
  ],
  [/\bchip(?= (?:stocks|shares))/gi, 'Semiconductors'],
  [
    /\b(\d{1,2}) (largest|biggest|smallest) (?:stocks|companies)(?: by ([a-z/]+(?: [a-z]+)?))?/gi,
    (_, count, end, figure = 'market cap') => `${count} stocks ${/^s/i.test(end!) ? 'lowest' : 'highest'} ${figure}`,
  ],
  [/\b(?:\d{1,2}|two|three|four|five|ten) (?=(?:(?!million|billion)[a-z]+ )?(?:stocks|companies|names)\b)/gi, ''],
  [/\b(?:large|big)[- ]caps?|\b(?:large|big) companies/gi, '总市值排名前10%'],
  [/\bsmall[- ]caps?|\bsmall companies/gi, '总市值排名后30%'],
  [/\b(?:cheap(?:est)?|undervalued|low valuations?)\b/gi, '市盈率业内排名后15%,市净率业内排名后40%'],
  [/\boversold(?: by RSI)?/gi, 'RSI不超过32'],
  [/\boverbought(?: by RSI)?/gi, 'RSI至少70'],
  [
    /\bris(?:ing|en) on (?:heavy|big|high) volume|\b(?:rose|up) on (?:heavy|big|high) volume/gi,
    '涨幅至少2%,量比至少1.5',
  ],
  [/\b(?:with |on )?(?:heavy|big|high|crazy|unusual|huge|rising|growing) volume/gi, ',量比至少1.5'],
  [/\b(\d+)(?:-| )?(?:dma|day(?: moving average| line| ma)?)(?=$|\W+(?:$|with|and|but|or))/gi, '$1-day average'],
  [/\b(?:green|in the green)\b/gi, 'rose'],
  [/\b(?:red|in the red)\b/gi, 'fell'],
  [/\bworth (?=(?:less|more|under|over|below|above|at)\b)/gi, 'market cap '],
]

/**
 * The two stems that don't simply take "은" when a joining "고" is turned into the form that stands
 * before a noun. "낮고" follows the rule and becomes "낮은,", while "크고" becomes "큰,". The comma is
 * what parts the two conditions of "시총 크고 PBR 1 미만인", and "큰" is a form that the ordering pattern
 * in stockConditions.ts knows, whereas it doesn't know "크고". A stem added to that row needs an
 * entry here if its ending is irregular.
 */
const KOREAN_ENDINGS: Record<string, string> = { 크: '큰', 있: '있는' }

/** The industries' own names are Chinese and English. */
const INDUSTRIES: readonly Rewording[] = Object.entries({
  银行: '[银銀]行株?|은행주?',
  半导体: '半導体|반도체주?',
  汽车: '自動車|자동차주?',
  医药生物: '製薬|医薬品?|바이오|제약주?',
  非银金融: '証券|증권주?|보험주?',
  房地产: '不動産|부동산',
  商贸零售: '小売|유통주',
  通信: '通信株|통신주',
  食品饮料: '食品株|식품주|白酒(?:股|企)?|酒企|\\bliquor\\b',
}).map(([industry, words]) => [new RegExp(words, 'gi'), industry])

/**
 * These rows run after the Chinese and English ones, so they have to write the fields' final
 * wording: "ボロ株" is put as "股价排名后10%", because "低价股" would no longer be translated. Order counts
 * within the list too. "円" becomes "元" first, and only then can "1000元台" be read as "1000到2000元".
 * "오르고 " with its blank comes before the bare "오르고", or the comma between two conditions would be
 * lost. The lookbehind at "利回り" keeps "配当利回り" from getting its first half twice.
 */
const JAPANESE_AND_KOREAN: readonly Rewording[] = [
  ...INDUSTRIES,
  [/(?<=\d) ?(?:円|원)/g, '元'],
  [/で買える|関連(?:で|の)/g, ' '],
  [/最近上場した|최근 ?상장(?:한|된)/g, '上市天数至多250,'],
  [/(?<!\d)(\d)(0{2,4})元台/g, (_, digit, zeros) => `${digit}${zeros}到${Number(digit) + 1}${zeros}元`],
  [/만 ?원/g, '10000元'],
  [/(?:売買代金|出来高)(?:ランキング|上位|トップ)|거래(?:대금|량) ?(?:상위|순위|랭킹)/g, '成交额最大'],
  [/割安な/g, '割安'],
  [/과매도인/g, '과매도'],
  [/(高|小さ|低|大き|安|多|少な)くて/g, '$1い,'],
  [/(크|작|높|낮|많|적|있)고 /g, (_, stem) => `${KOREAN_ENDINGS[stem!] ?? `${stem}은`}, `],
  [/넘고 /g, '초과, '],
  [/오르고 /g, '오른, '],
  [/を?上抜けた|를? ?돌파한/g, 'の上'],
  [/(?<!\d)(\d+)일선/g, '$1일 이동평균'],
  [/밑에/g, '아래'],
  [/(?<=RSI)\s*(\d+)(?=\s*(?:超|割|より|未満|넘|초과|미만|아래))/gi, ': $1'],
  [/出来高が?(?:普段の|平均の)?(\d+(?:\.\d+)?)倍(?:以上)?(?:になって(?:い)?る|になった)?/g, '量比至少$1,'],
  [/거래량(?:이)? ?(?:평소(?:보다|의)? ?)?(\d+(?:\.\d+)?)배(?: ?이상)? ?(?:넘는|터진|된|늘어난)?/g, '量比至少$1 '],
  [/高値から半値(?:になった)?|고점 대비 반토막 ?난?/g, '距一年高点至多-50%'],
  [/ボロ株|동전주/g, '股价排名后10%'],
  [/(?<=이상 |초과 )주는/g, ''],
  [/기술주/g, '半导体计算机通信'],
  [/(?<!\d)(\d+)日(?:间|間)?で(\d+(?:\.\d+)?%)(?:以上)?(?:上がった|上昇した)/g, '$1日騰落率$2以上'],
  [
    /(?<!\d)(\d+)일 ?(?:동안|간) ?(\d+(?:\.\d+)?)(?:%|프로|퍼센트)(?: ?이상)? ?(?:오른|상승한)/g,
    '$1일 등락률 $2% 이상',
  ],
  [/上がって(?:い)?る|上昇して(?:い)?る/g, '上がった'],
  [/下げた|下げて(?:い)?る|下がって(?:い)?る/g, '下がった'],
  [/超え(?=の|$|[^\p{L}])/gu, '超'],
  [/トップ(?=\d)/g, '上位'],
  [/프로(?=[^\p{L}])/gu, '%'],
  [/넘게/g, '초과'],
  [/빠진/g, '하락한'],
  [/오르고/g, '오른'],
  [/(?:52주 ?)?신고가 ?근처/g, '距一年高点至少-5%'],
  [/大型株|대형주/g, '总市值排名前10%'],
  [/小型株|소형주/g, '总市值排名后30%'],
  [/高配当株?|配当利回り(?:が)?高い?|고배당주?/g, '股息率排名前10%'],
  [/(?<!配当)利回り/g, '配当利回り'],
  [/割安(?:株)?|저평가/g, '市盈率业内排名后15%,市净率业内排名后40%'],
  [/(?:RSI\s*)?(?:売られ(?:すぎ|過ぎ)|과매도)/g, 'RSI不超过32'],
  [/(?:RSI\s*)?(?:買われ(?:すぎ|過ぎ)|과매수)/g, 'RSI至少70'],
  [/(?<!\d)(\d+)日(?:続伸|連続で?上昇)(?:している|してる|した)?/g, '连涨天数至少$1 '],
  [/出来高(?:が)?急増(?:している|してる|した)?|거래량(?:이)? ?(?:터진|급증한?|늘어난|늘은|증가한)/g, '量比至少1.5'],
  [/配当(?=\d)/g, '配当利回り'],
  [/배당(?!수익률|락)(?:이|을|률)?(?= ?\d)/g, '배당수익률'],
  [/시총/g, '시가총액'],
]

/**
 * People say it shorter than the names of the fields, and leave it to the search which figures are high. Each row is applied
 * to what the ones above it have made.
 */
export const SPOKEN: readonly Rewording[] = [
  NUMERALS,
  // "小型株ない？" asks for some, and denies nothing.
  [/(?<=株|銘柄|やつ|もの)(?:は|って)?(?:ない|ありません)か?\s*$/g, ''],
  [/涨幅?得?最[多大高好猛](?<=(?:创业板|科创板|北交所|主板).*)/g, '涨幅排名前5%'],
  ...CHINESE,
  ...ENGLISH,
  ...JAPANESE_AND_KOREAN,
  ...NEW_EXTREMES,
  // Who asks for those that rose 5 % doesn't mean 5.00 %.
  [/([涨跌][幅了]?)\s*(\d+(?:\.\d+)?\s*%)(?!\s*(?:以|左右|到|至|-|~))/g, '$1至少$2'],
  [
    /\b(rose|risen|gained|up|jumped|fell|fallen|lost|down|dropped)\s+(\d+(?:\.\d+)?\s*%)(?!\s*(?:to\b|or\b|-|~))/gi,
    '$1 at least $2',
  ],
]
/**
 * Sorted by length because an alternation takes the first entry that fits, not the longest: with
 * "探して" before "探してください", the "ください" would be left in the clause and count as something asked for.
 * The length is that of the pattern's source, brackets included. Everything is split at "|", so an
 * entry can't hold alternatives in a group without being torn apart. Short entries such as "找" or
 * "都" match anywhere in a clause, so a new one must not occur within the name of a field or an
 * industry.
 */
const ASKING_WORDS = [
  '有没有|有哪些|有什么|有谁|哪些|哪几|哪[只档家个位支]|什么|谁|(?<![涨跌][了幅]?)多少',
  '帮我|帮忙|麻烦|给我|其他|其它|给|我要|我想要|想要|想找|看看|可以看看|列出来|列出|列一下|列表|查一下|排一下|找一下|找一找|找找看|找找|找出|找|搜索|搜一下',
  '筛选出来|筛选|筛出来|筛一下|筛|塞选|选股|挑出来|挑挑|挑几|挑|推荐一下|推荐下|推荐|来几只|来几档|几只|几档|一下',
  '再加上|加上|再加|换成|牛股|个股|股票|标的|的票|票|那种|符合条件的|里面|里头|当中|其中|都|呢|吗|啊|呀',
  '検索|探してください|探して|探したい|教えてください|教えて|出してください|出して|一覧で|一覧|ありますか|何がある|ある|どれ|って|さがして|の中から|の中で|何個|スクリーニングして|なやつ|やつ|もの|なもの|会社|ない？',
  '조건 ?검색(?: ?해 ?줘)?|검색해 줘|검색|뭐 있어|뭐있나|있나요|있어|있나|어디야|회사들|회사|주식들|주식|종목들|리스트|추천해줘|추천|중에서|중에|애들|없나요?|없어|좀',
]
  .join('|')
  .split('|')
  .toSorted((a, b) => b.length - a.length)
  .join('|')
/** What asks for stocks, and is no condition. */
export const ASKING = new RegExp(
  [
    String.raw`的?前?(?<![\d一二两三四五六七八九十百])[\d一二两三四五六七八九十百]+[只档支家](?:股票|个股)?`,
    '的?是谁',
    // The list may well hold the chart's own stock.
    String.raw`除了?(?:这[只档家支个]|它)(?:股票)?(?:以?外)?|不是问它|\b(?:besides|other than|not) this (?:one|stock)\b|この銘柄以外(?:で|の)?|이거 말고`,
    '列(?=$)|多吗|又(?=$)|还(?=\\s|$)',
    '(?:都?是|有)?(?:哪|有)?[几哪][只档支家个位]',
    // "How many stocks rose?" has a topic of its own.
    String.raw`有?多少[只档支家个](?<=\d.*)`,
    '股?里[面头]?的?',
    '(?:那|能|可以|再|多|加上?|按|一?个)+条件',
    '我?问?全市场的?',
    '股中的?',
    ASKING_WORDS,
    String.raw`(?<=[은는인큰%]) ?거(?=\s|$)|중(?=\s)`,
    String.raw`(?:찾아|알려|골라|보여|뽑아) ?(?:줘|주세요)`,
    String.raw`(?<!상위 ?|하위 ?|上位|下位|\d)\d+(?:개|銘柄|社)`,
    String.raw`\b(?:of (?:them|those|these)|(?:which|what|who)(?:['’]s| is)?|(?:would|could|can) you|kindly|ok|okay|i mean|in general|combine|add one more condition|intraday|run that screen|are there|there are|any(?:thing|one)?|list|give me|show me|find me|screen(?:er)?(?: for)?|filter stocks|search for|look for|please|currently|right now|now|trading at|trading|trade at|trade|priced at|priced|cost|costing|some|do|did|by|names|got|want|else|I want|also)\b`,
  ].join('|'),
  'gi',
)
