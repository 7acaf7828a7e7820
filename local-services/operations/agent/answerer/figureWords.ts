// Which figures a question asks for that its answer doesn't tell.
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { holdsWord } from './words.ts'

/**
 * The figures and properties that people ask for, a row for each, with its words in five languages. Words behind a ">" tell
 * the figure in an answer, and never ask for it. Ordinary words stay out, such as "gap", and so does what every answer tells,
 * such as the price.
 */
const FIGURES: readonly string[] = [
  'margin requirement|initial margin|maintenance margin|保证金|証拠金|증거금',
  'expiry|expire|expires|expiration|last trading day|delivery date|到期|最后交易日|交割日|満期|最終売買日|만기|최종거래일',
  'settlement price|settlement|settled at|结算价|结算|清算値|精算値|정산가',
  'open interest|持仓量|未平仓|建玉|미결제약정',
  'tick size|最小变动|呼値|호가 단위',
  'lot size|contract size|per lot|one lot|一手|每手|1手|一张合约|合约乘数|単元株|売買単位|계약 단위',
  'basis|contango|backwardation|基差|升水|贴水|베이시스',
  'spread|价差|スプレッド|스프레드',
  'funding rate|funding|资金费率|資金調達率|펀딩비',
  'rollover|换月|移仓|限月交代',
  'vwap|average price|均价|平均価格|平均約定|평균가',
  'premarket|pre-market|after hours|after-hours|盘前|盘后|時間外|시간외',
  'turnover rate|换手率|换手|週轉率|売買回転率|회전율',
  'volume ratio|量比>倍|times|배',
  'volatility|annualized volatility|波动率|ボラティリティ|변동성',
  'beta|贝塔|ベータ|베타',
  'correlation|correlated|相关性|相关系数|相関|상관',
  'sharpe|夏普|シャープ|샤프',
  'drawdown|回撤|ドローダウン|낙폭',
  'price target|target price|目标价|目標株価|목표주가',
  'rating|ratings|analysts|analyst|评级|分析师|アナリスト|格付け|애널리스트|투자의견',
  'fair value|intrinsic value|内在价值|合理价|合理股价|適正株価|적정주가',
  'fee|fees|commission|手续费|佣金|手数料|수수료',
  'tax|taxes|stamp duty|印花税|税金|세금',
  'exchange rate|in dollars|in yen|in euros|in usd|汇率|為替|환율|换成美元|折合',
  'gross margin|gross margins|gross profit|毛利率|毛利|粗利|粗利率|매출총이익률|매출총이익',
  'operating margin|operating income|operating profit|营业利润率|营业利润|營業利益率|營業利益|営業利益率|営業利益|영업이익률|영업이익',
  'net margin|profit margin|净利率|純利益率|순이익률',
  'roe|return on equity|净资产收益率|股東權益報酬率|自己資本利益率|자기자본이익률',
  'roa|roic|return on assets|总资产收益率|總資產報酬率|총자산이익률',
  'debt|debts|debt ratio|leverage|debt to equity|负债率|资产负债率|负债|负債比|自己資本比率|有利子負債|부채비율|부채',
  'current ratio|quick ratio|流动比率|速动比率|유동비율',
  'free cash flow|fcf|自由现金流|フリーキャッシュフロー|잉여현금흐름',
  'cash flow|operating cash flow|现金流|キャッシュフロー|현금흐름',
  'capex|capital expenditure|资本开支|資本支出|設備投資|설비투자',
  'r&d|research spending|研发|研究開発|연구개발',
  'goodwill|商誉|のれん|영업권',
  'inventory|inventories|存货|库存|在庫|재고',
  'receivables|应收|売掛金|매출채권',
  'total assets|总资产|総資産|총자산',
  'eps|earnings per share|每股收益|每股盈余|1株利益|一株利益|주당순이익',
  'book value|每股净资产|每股淨值|純資産|주당순자산',
  'ebitda|扣非|扣非净利润',
  'p/e|pe|pe ratio|earnings multiple|市盈率|本益比|per|주가수익비율',
  'p/b|pb|市净率|股價淨值比|pbr|주가순자산비율',
  'p/s|ps|市销率|股價營收比|psr',
  'peg',
  'market cap|market value|market capitalization|市值|時価総額|시가총액',
  'float|free float|流通股|流通市值|浮動株|유통주식',
  'shares outstanding|总股本|股本|発行済株式|발행주식',
  'dividend yield|yield|股息率|殖利率|配当利回り|배당수익률',
  'dividend|dividends|分红|派息|股息|股利|配息|配当|배당금|배당',
  'payout ratio|分红率|派息率|配当性向|배당성향',
  'ex-dividend|ex dividend|record date|除权|除息|股权登记日|権利落ち|権利確定|배당락|배당기준일',
  'buyback|buybacks|repurchase|回购|库藏股|自社株買い|자사주',
  'stock split|split|拆股|拆分|送股|高送转|株式分割|액면분할',
  'pledge|pledged|质押|担保|담보',
  'employees|headcount|员工|従業員|직원',
  'ceo|chairman|founder|董事长|总经理|创始人|創辦人|社長|会長|대표이사|회장',
  'founded|成立时间|成立於|哪年成立|設立|설립',
  'headquarters|headquartered|总部|本社|본사',
  'ipo|ipo price|listed since|上市时间|发行价|哪年上市|上場日|公募価格|상장일|공모가',
  'earnings date|report date|next earnings|财报日期|什么时候出财报|什么时候发财报|決算発表日|決算日|실적발표일',
  'guidance|指引|业绩预告|業績予想|가이던스',
  'short interest|short ratio|shorted|做空|空头仓位|融券|空売り|공매도',
  'margin balance|融资余额|信用残|신용잔고',
  'northbound|北向|北上资金',
  'foreign investors|foreigners|外资|三大法人|投信|自營商|外国人|외국인',
  'options|option chain|calls|puts|期权|選擇權|认购|认沽|オプション|옵션',
  'implied volatility|iv|隐含波动率|インプライド|내재변동성',
  'liquidations|liquidation|liquidated|爆仓|清算額|청산',
  'bond yield|treasury yield|国债收益率|公債殖利率|国債利回り|국채금리',
  'fed|fomc|interest rate|interest rates|rate cut|rate hike|美联储|聯準會|议息|降息|加息|升息|利率|利下げ|利上げ|金利|금리|연준',
  'nav|net asset value|净值|基準価額|순자산가치',
  'premium|discount|溢价|折价|乖離プレミアム|프리미엄|할인율',
  'expense ratio|管理费|信託報酬|운용보수',
  'constituents|components|成分股|成份股|構成銘柄|구성종목',
  'weight|weighting|权重|ウエイト|비중',
  'circulating supply|supply|供应量|流通量|供給量|공급량|유통량',
  'halving|减半|半減期|반감기',
  'gas fee|gas fees|staking|质押收益|ステーキング|스테이킹',
  'hash rate|hashrate|算力|ハッシュレート|해시레이트',
  'dominance|市占率|ドミナンス|도미넌스',
  'fear and greed|fear & greed|恐惧贪婪|恐慌指数|vix|恐怖指数|공포지수',
  'deviation from|distance from the average|乖离率|乖离|이격도|괴리율',
  '缺口|跳空',
  'cost basis|成本价|取得単価|평단|평균단가>成本|cost|コスト|원가',
  'win rate|胜率',
  'market share|市场份额|市占|シェア|점유율',
  'orders backlog|backlog|在手订单|订单量|受注残|수주잔고',
  'competitors|competitor|rivals|竞争对手|競合|경쟁사',
  'esg|环保|評分|信用评级|credit rating',
  'lawsuit|lawsuits|penalty|处罚|诉讼|소송',
  'delisting|delisted|退市|下市|上場廃止|상장폐지',
  'suspension|halted|停牌|复牌|売買停止|거래정지',
  'lock-up|lockup|lockup expiry|lock-up expiry|解禁|限售|ロックアップ|보호예수>lock-ups|restricted',
  'block trade|block trades|大宗交易|鉅額交易|大口取引|대량매매',
  'money flow|inflow|inflows|outflow|outflows|资金流|净流入|流入|流出|資金フロー|자금 흐름|순유입',
  'limit order|market order|stop order|限价单|市价单|指値|成行|지정가|시장가',
  't+1|t+0|t0',
]

/**
 * There is one of these for each asking word, not for each row. All words of a row share the same
 * telling words, so a question for "ROE" counts as answered by "return on equity".
 */
interface Figure {
  /** The word in lower case, and in simplified characters. */
  word: string
  /** All words that tell the figure. */
  telling: readonly string[]
}

/** The longest word first, since "free cash flow" holds "cash flow". */
const ASKED: readonly Figure[] = FIGURES.flatMap((row) => {
  // In "volume ratio|量比>倍|times|배", the first two words ask, and the last three can only tell. A
  // row without ">" leaves telling empty. Rows go through readable too, since they hold
  // traditional characters that would otherwise never match a converted question.
  const [asking = '', telling = ''] = row.split('>').map((words) => readable(words))
  const words = asking.split('|')
  // Splitting an empty text gives one empty word, which filter(Boolean) removes so that it can't
  // pass for a word that tells the figure.
  return words.map((word) => ({ word, telling: [...words, ...telling.split('|').filter(Boolean)] }))
}).toSorted((a, b) => b.word.length - a.word.length)

/** The words for figures that stand in a question, and for which the answer has none, as the question has them. */
export function figuresNotTold(question: string, answer: string): string[] {
  // The answer is converted just as the words and the question are, so capitals or traditional
  // characters don't make a told figure look missing.
  const told = readable(answer)
  // This copy is used up as words are found, so the callback below depends on the order of ASKED.
  // Without longest first, "cash flow" would be taken out of "free cash flow" and reported as a
  // figure of its own.
  let rest = readable(question)
  return ASKED.flatMap(({ word, telling }) => {
    // The includes test also guarantees that indexOf below finds a place and never gives -1.
    if (!rest.includes(word) || !holdsWord(rest, word)) return []
    // The place is found in the converted text but used to cut the original one, so it relies on
    // both having their characters at the same places. In "What is the ROE?", "roe" is at 12, and
    // the slice from 12 to 15 gives "ROE" as the user wrote it.
    const place = rest.indexOf(word)
    // Blanks keep the places of all that follows.
    rest = rest.replaceAll(word, ' '.repeat(word.length))
    // A single telling word in the answer is enough. flatMap drops the empty list and keeps the
    // text as one entry. A question that uses two words of one row, such as "ROE" and "return on
    // equity", gets both back when neither is told.
    return telling.some((one) => holdsWord(told, one)) ? [] : question.slice(place, place + word.length)
  })
}

/**
 * The one form in which words, questions and answers are compared. A change here must keep the
 * length of the text, or figuresNotTold cuts the wrong part out of the question.
 */
function readable(text: string): string {
  return simplifiedText(text.toLowerCase())
}
