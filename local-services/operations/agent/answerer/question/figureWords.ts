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
  'open interest|持仓量|增仓|未平仓|建玉|미결제약정',
  'tick size|最小变动|呼値|호가 단위',
  'lot size|contract size|per lot|one lot|一手|每手|1手|一张合约|合约乘数|単元株|売買単位|계약 단위',
  'basis|contango|backwardation|基差|升水|贴水|베이시스',
  'spread|点差|买卖价差|跨期价差|期现价差|スプレッド|스프레드>offered|卖一|売気配|매도호가',
  'funding rate|funding|资金费率|資金調達率|펀딩비',
  'rollover|换月|移仓|限月交代',
  'vwap|average price|avg price|均价|平均価格|平均約定|평균가',
  'premarket|pre-market|after hours|after-hours|盘前|盘后|時間外|시간외>regular hours',
  'turnover rate|换手率|换手|周转率|売買回転率|回転率|회전율',
  'volume ratio|量比>倍|times|배',
  'amplitude|振幅|진폭',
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
  'exchange rate|汇率|為替|환율',
  'gross margin|gross margins|gross profit|毛利率|毛利|粗利|粗利率|매출총이익률|매출총이익',
  'revenue|sales|营收|营业收入|売上高|売上|매출액|매출',
  '成交额|成交金额|売買代金|거래대금>亿|億|억',
  'operating margin|operating income|operating profit|营业利润率|营业利润|营业利益率|营业利益|営業利益率|営業利益|영업이익률|영업이익',
  'net margin|profit margin|净利率|純利益率|순이익률',
  'margin|margins|利润率|利益率|マージン|이익률|마진',
  'pretax profit|pretax income|profit before tax|税前利润|利润总额|税引前利益|経常利益|経常利益率|세전이익|경상이익',
  'roe|return on equity|return on capital|资本回报率|净资产收益率|股东权益报酬率|自己資本利益率|자기자본이익률',
  'roa|roic|return on assets|总资产收益率|总资产报酬率|资产回报率|総資産利益率|총자산이익률',
  'debt|debts|owe|owes|leveraged|debt ratio|leverage|debt to equity|负债率|资产负债率|负债|负债比率|负债比|欠债|欠了多少|借了多少|欠多少|自己資本比率|有利子負債|借金|부채비율|부채|빚',
  'current ratio|quick ratio|流动比率|速动比率|유동비율',
  'free cash flow|fcf|自由现金流|フリーキャッシュフロー|잉여현금흐름',
  'cash flow|operating cash flow|现金流|キャッシュフロー|현금흐름',
  'capex|capital expenditure|资本开支|資本支出|設備投資|설비투자',
  'r&d|research spending|研发|研究開発|연구개발',
  'goodwill|商誉|のれん|영업권',
  'inventory|inventories|存货|库存|在庫|재고',
  'receivables|应收|売掛金|매출채권',
  'total assets|总资产|総資産|총자산',
  'balance sheet|资产负债表|貸借対照表|バランスシート|재무상태표|대차대조표',
  'eps|earnings per share|每股收益|每股盈余|1株利益|一株利益|주당순이익',
  'book value|每股净资产|每股净值|純資産|주당순자산',
  'ebitda|扣非|扣非净利润',
  'forward p/e|forward pe|forward earnings|预测市盈率|动态市盈率|静态市盈率|予想PER',
  'p/e|pe|pe ratio|earnings multiple|市盈率|本益比|PER|주가수익비율',
  'p/b|pb|市净率|股价净值比|pbr|주가순자산비율',
  'rsi',
  'macd',
  'kdj',
  'oversold|overbought|超卖|超买|売られ過ぎ|売られすぎ|買われ過ぎ|買われすぎ|과매도|과매수>rsi|kdj|cci|willr|boll|mfi|stoch',
  'support level|near support|支撑|支持線|지지>lowest|最低|安値|최저',
  'resistance|阻力|压力位|抵抗線|저항>highest|最高|高値|최고',
  'moving average|moving averages|均线|5日线|10日线|20日线|30日线|60日线|120日线|250日线|移動平均|이동평균>average|平均',
  'p/s|ps|市销率|股价营收比|psr',
  'peg',
  'market cap|market value|market capitalization|市值|時価総額|시가총액',
  'float|free float|流通盘|流通股|流通市值|浮動株|유통주식',
  'shares outstanding|总股本|股本|発行済株式|발행주식>shares',
  'dividend yield|div yield|yield|股息率|殖利率|配当利回り|배당수익률',
  'dividend|dividends|cash dividend|cash dividends|分红|现金分红|现金股利|現金配当|현금배당|현금 배당|派息|股息|股利|配息|配当|배당금|배당',
  'payout ratio|分红率|派息率|股息支付率|配当性向|배당성향',
  'payment date|pay date|派息日|配当支払日|배당지급일|지급일',
  'ex-dividend|ex dividend|ex-date|ex date|record date|除权|除息|股权登记日|権利落ち|権利確定|배당락|배당기준일',
  'buyback|buybacks|repurchase|回购|库藏股|自社株買い|자사주',
  'stock split|split|拆股|拆分|送股|高送转|株式分割|액면분할',
  'pledge|pledged|质押|担保|담보',
  'employees|headcount|员工|従業員|직원',
  'ceo|chairman|founder|董事长|总经理|创始人|创办人|社長|会長|대표이사|회장',
  'founded|什么时候成立|何时成立|成立多久|成立时间|成立于|哪年成立|設立|설립>成立',
  'headquarters|headquartered|总部|本社|본사',
  'par value|面值|額面|액면가',
  'ipo price|发行价|上市价格|上市价|公募価格|공모가',
  'ipo|listed since|上市时间|哪年上市|上場日|상장일>listed|上市',
  'earnings date|report date|next earnings|财报日期|什么时候出财报|什么时候发财报|決算発表日|決算日|실적발표일>next report|下一次财报',
  'guidance|earnings forecast|指引|业绩预告|业绩预测|盈利预测|業績予想|가이던스|실적 전망',
  'estimates|expectations|surprise|consensus|超预期|不及预期|低于预期|市场预期|一致预期|コンセンサス|市場予想|컨센서스|예상치',
  'short interest|short ratio|shorted|做空|空头仓位|融券|空売り|공매도>short balance|貸株残高|대주 잔액',
  '融资比例|信用倍率|貸借倍率|신용비율',
  'margin balance|融资余额|信用残|신용잔고>融資残高|융자 잔액',
  'northbound|北向|北上资金',
  'foreign investors|foreigners|外资|三大法人|投信|自营商|外国人|외국인',
  'options|option chain|calls|puts|期权|选择权|认购|认沽|オプション|옵션',
  'implied volatility|implied vol|iv|隐含波动率|インプライド|내재변동성',
  'liquidations|liquidation|liquidated|爆仓|清算額|청산',
  'bond yield|treasury yield|国债收益率|公債殖利率|国債利回り|국채금리',
  'fed|fomc|interest rate|interest rates|rate cut|rate hike|美联储|联准会|议息|降息|加息|升息|利率|利下げ|利上げ|金利|금리|연준',
  'nav|net asset value|净值|基準価額|순자산가치',
  'premium|discount|溢价|折价|乖離プレミアム|프리미엄|할인율',
  'expense ratio|expenses|费率|管理费|信託報酬|経費率|운용보수',
  'constituents|components|成分股|成份股|構成銘柄|구성종목',
  'weight|weighting|权重|ウエイト|비중',
  'circulating supply|total supply|max supply|供应量|流通量|供給量|공급량|유통량',
  'halving|减半|半減期|반감기',
  'gas fee|gas fees|staking|质押收益|ステーキング|스테이킹',
  'hash rate|hashrate|算力|ハッシュレート|해시레이트',
  'dominance|市占率|ドミナンス|도미넌스',
  'fear and greed|fear & greed|恐惧贪婪|恐慌指数|vix|恐怖指数|공포지수',
  'deviation from|distance from the average|乖离率|乖离|이격도|괴리율',
  '缺口|跳空',
  'cost basis|买入均价|持仓均价|成本价|取得単価|평단|평균단가>成本|cost|コスト|원가',
  'win rate|胜率',
  'industry average|行业平均|同行平均|业内平均|業界平均|업종 평균|업계 평균',
  'percentile|历史分位|百分位|分位|パーセンタイル|백분위',
  '排第几|排名第几|第几名|rank|ranks|何位|몇 위>排第|number|位です|위입니다',
  'market share|市场份额|市占|シェア|점유율',
  'orders backlog|backlog|在手订单|订单量|受注残|수주잔고',
  'competitors|competitor|rivals|竞争对手|競合|경쟁사',
  'esg|环保|評分|信用评级|credit rating',
  'lawsuit|lawsuits|penalty|处罚|诉讼|소송',
  'delisting|delisted|退市|下市|上場廃止|상장폐지',
  'suspension|suspended|halted|停牌|复牌|売買停止|거래정지>trading now|正在交易|不在交易时间|取引中|取引時間外|거래 중|거래 시간',
  'lock-up|lockup|lockup expiry|lock-up expiry|解禁|限售|ロックアップ|보호예수>lock-ups|restricted',
  'block trade|block trades|大宗交易|钜额交易|大口取引|대량매매',
  'money flow|inflow|inflows|outflow|outflows|主力资金|资金流入|资金流出|资金流|净流入|流入|流出|净买入|净卖出|买超|卖超|資金フロー|買い越し|売り越し|자금 흐름|순유입|순매수|순매도',
  'limit order|market order|stop order|限价单|市价单|指値|成行|지정가|시장가',
  't+1|t+0|t0',
  'strike|strike price|行权价|履约价|行使価格|権利行使価格|행사가',
  'theta|gamma|vega|greeks|希腊值|希腊字母',
  'warehouse receipts|仓单|注册仓单|창고증권',
  'swap rate|swap points|隔夜利息|隔夜费|スワップ|스왑',
  '杠杆|杠杆率|レバレッジ|레버리지>leverage',
  'max pain|最大痛点|マックスペイン',
  'days to cover|回补天数',
  'long/short ratio|long short ratio|多空比|ロングショート比率|롱숏비율|롱숏 비율',
  'interest coverage|利息保障倍数|インタレストカバレッジ|이자보상배율',
  'borrowings|bank loans|借款|有息负债|借入金|차입금',
  'cash|货币资金|现金|手元资金|現預金|현금',
  'asset turnover|inventory turnover|周转率|周转天数|在庫回転|재고자산회전율>换手',
  'contract liabilities|deferred revenue|合同负债|预收款|预收账款|前受金|선수금',
  'depreciation|折旧|減価償却|감가상각',
  'impairment|write-down|减值|減損|손상차손',
  '销售费用|管理费用|财务费用|期间费用|费用率|sg&a|販管費|판관비',
  'enterprise value|ev/ebitda|企业价值倍数|企業価値|기업가치',
  '市现率|price to cash flow|pcfr',
  'dcf|discounted cash flow|现金流折现|割引キャッシュフロー|현금흐름할인',
  'new orders|order intake|新签订单|新订单|受注高|신규수주|신규 수주',
  '产量|生産量|産出量|생산량',
  'capacity utilization|产能利用率|产能|設備稼働率|稼働率|가동률',
  'same-store sales|same store sales|同店销售|既存店売上|동일점포매출',
  'deliveries|units sold|交付量|销量|出货量|出荷台数|販売台数|판매량|인도량',
  'active users|subscribers|subscriber count|月活|日活|用户数|会員数|利用者数|가입자수|이용자수',
  'insider buying|insider selling|insider ownership|insiders|增持|减持|内部人|インサイダー|내부자>insider trades|大株主の売買|주요 주주 매매',
  'institutional ownership|机构持仓|机构持股|基金持仓|基金持股|機関投資家|기관 보유',
  'number of shareholders|股东人数|股东户数|株主数|주주수|주주 수',
  'largest shareholder|major shareholders|大股东|流通股东|控股股东|实际控制人|实控人|大株主|筆頭株主|최대주주|대주주>largest shareholders|股东|주요 주주',
  'convertible bond|convertible bonds|convertibles|可转债|转债|転換社債|전환사채',
  'secondary offering|share issue|定增|增发|配股|增资|増資|유상증자',
  'merger|mergers|acquisition|acquisitions|takeover|并购|收购|重组|合併|買収|인수합병|합병',
  'government subsidies|subsidies|政府补助|政府补贴|補助金|보조금',
  'revenue breakdown|revenue by segment|by segment|收入构成|营收构成|主营构成|セグメント別|사업부문별',
  'overseas revenue|海外收入|海外营收|海外売上|해외매출|해외 매출',
  "net assets|shareholders' equity|净资产|股东权益|株主資本|자기자본",
  'working capital|营运资金|营运资本|運転資本|운전자본',
  'retained earnings|未分配利润|利益剰余金|이익잉여금',
  'registered capital|注册资本|資本金|자본금',
  'subsidiary|subsidiaries|子公司|子会社|자회사',
  'patents|专利|特許|특허',
  'salary|salaries|薪酬|年薪|工资|平均年収|연봉',
  'auditor|会计师事务所|审计机构|監査法人|감사인',
  '董秘|董事会秘书',
  'shareholder perks|株主優待|優待|주주우대',
  'underwriter|underwriters|保荐|承销商|主幹事|주관사',
  'suppliers|供应商|仕入先|공급업체|협력사',
  'website|官网|公司网站|ホームページ|홈페이지',
  'phone number|联系电话|投资者热线|電話番号|전화번호',
  'non-performing loans|npl ratio|不良率|不良贷款|拨备覆盖率|不良債権|부실채권',
  'net interest margin|净息差|利ざや|순이자마진',
  'capital adequacy|资本充足率|自己資本規制比率|자본적정성',
  'solvent|solvency|偿付能力|综合成本率|combined ratio|ソルベンシー|지급여력',
  '中签率|中签|抽签|当選確率|청약 경쟁률|경쟁률',
  '申购日|申购日期|申购时间|subscription date|청약일|청약 일정',
  '暗盘|grey market|gray market|グレーマーケット|그레이마켓',
  '零股|odd lot|odd lots|単元未満株|端株|단주',
  'settlement date|交收日|交割时间|受渡日|결제일',
  'fund size|assets under management|aum|基金规模|純資産総額|운용규모',
  'fund manager|基金经理|ファンドマネージャー|펀드매니저',
  'tracking error|跟踪误差|トラッキングエラー|추적오차',
  'coupon|票面利率|クーポン|표면금리',
  'value at risk|在险价值|バリューアットリスク',
  'sortino|information ratio|索提诺|信息比率|ソルティノ|소르티노',
  'skewness|kurtosis|偏度|峰度|歪度|왜도',
  'seasonality|季节性|季節性|계절성',
  'fully diluted|fdv|完全稀释',
  'token unlock|token unlocks|代币解锁|トークンアンロック|토큰 언락',
  'mining difficulty|挖矿难度|採掘難易度|채굴 난이도|채굴난이도',
  'active addresses|活跃地址|アクティブアドレス|활성 주소',
  'exchange reserves|交易所余额|取引所残高|거래소 보유량',
  'whales|whale|巨鲸|クジラ|고래',
  'kimchi premium|泡菜溢价|キムチプレミアム|김치프리미엄|김프',
  'pmi|采购经理指数|購買担当者|구매관리자',
  'ppi|生产者价格|工业品出厂价格|生産者物価|企業物価|생산자물가',
  'nonfarm|non-farm|payrolls|nfp|非农|雇用統計|비농업|고용지표',
  'unemployment|jobless claims|jobless rate|失业率|初请|실업률',
  'retail sales|社零|社会消费品零售|小売売上高|소매판매',
  'industrial production|工业增加值|鉱工業生産|산업생산',
  'trade balance|贸易顺差|贸易逆差|进出口|貿易収支|무역수지',
  'money supply|m2|货币供应|マネーサプライ|통화량',
  'reserve requirement|rrr|lpr|mlf|降准|存款准备金|预备金率|預金準備率|지준율',
  '社融|社会融资|total social financing',
  'house prices|home prices|房价|住宅価格|집값',
  'ecb|boj|boe|pboc|欧洲央行|日本央行|日銀|한국은행',
  'opec|欧佩克|石油输出国',
  'rig count|钻井平台数|リグ稼働数',
  'which ipo|which ipos|next ipo|upcoming ipo|upcoming ipos|ipo calendar|新股|打新|ipo予定|공모주',
  'total value locked|tvl|锁仓量|総預かり資産|총예치금',
]

/**
 * Chinese words that ask for no figure, though their last character begins the word for one with whatever comes next: MACD
 * 出现金叉 holds 现金.
 */
const NO_FIGURES = '出现|最新|稳定|一下|开盘|收盘|成交量|高点|低点|数量|手机|大盘'

/**
 * There is one entry for each word, not for each row. The entries of a row share one list of
 * telling words, so a question may use one word of the row and the answer another, even in another
 * language.
 */
interface Figure {
  /** The word in lower case, and in simplified characters. */
  word: string
  /** Written so it is "PER", while "per" says nothing. */
  isInCapitals: boolean
  /** All words that tell the figure. Undefined for a word that asks for none. */
  telling?: readonly string[]
}

/** The longest word first, since "free cash flow" holds "cash flow". */
const ASKED: readonly Figure[] = [
  ...NO_FIGURES.split('|').map((word): Figure => ({ word, isInCapitals: false })),
  ...FIGURES.flatMap((row): Figure[] => {
    // Most rows have no ">", and then telling is an empty string. Only the first two parts are
    // read, so a second ">" in a row would drop what follows it. At least one word has to stand
    // before the ">", as an empty one would be found in every question.
    const [asking = '', telling = ''] = row.split('>')
    // The row is made readable as a whole and split afterwards, while the map below splits the row
    // as it is written. Both lists must keep the same order and length, since a word finds its
    // readable form by its index: "PER" is at 6 in its row, and words[6] is "per".
    const words = readable(asking).split('|')
    // A word that asks for a figure also tells it, so only the additional ones need to stand
    // behind the ">". Splitting an empty string gives one empty word, which the filter drops so
    // that it is never looked for in an answer.
    const all = [...words, ...readable(telling).split('|').filter(Boolean)]
    // The capitals are tested on the word as the row has it, because the readable form has lost
    // them. The whole word must be Latin capitals: "PER" passes, but "予想PER" doesn't and is found
    // in either case.
    return asking
      .split('|')
      .map((word, at) => ({ word: words[at]!, isInCapitals: /^[A-Z]+$/.test(word), telling: all }))
  }),
].toSorted((a, b) => b.word.length - a.word.length)

/** The words for figures that stand in a question, and for which the answer has none, as the question has them. */
export function figuresNotTold(question: string, answer: string): string[] {
  // "EUR 3.20 per share" tells no PER.
  const told = readable(answer.replaceAll(/\bper\b/g, ' '))
  // What is left of the question. Each word that is found gets blanked out here, so the shorter
  // words inside it are no longer there when their turn comes: "free cash flow" becomes 14 blanks,
  // and neither "cash flow" nor "cash" is found after it.
  let rest = readable(question)
  // The callback changes rest, so the result depends on the order of ASKED. Sorting keeps words of
  // the same length in their order, which puts those of NO_FIGURES before the figures. In
  // "MACD出现金叉", 出现 is therefore blanked before 现金 is looked for, and only "macd" is left as a
  // figure.
  return ASKED.flatMap(({ word, isInCapitals, telling }) => {
    // Both checks are needed: includes makes sure that indexOf below finds a place, and holdsWord
    // decides whether the word counts there. A word that fails stays in rest, so a shorter one
    // within it can still be found.
    if (!rest.includes(word) || !holdsWord(rest, word)) return []
    // This place in rest is also used for the question itself. That holds only while readable
    // changes characters one for one, and while found words are replaced by as many blanks.
    const place = rest.indexOf(word)
    // The result quotes the user's own case and script, not the form in the table. In "What's the
    // EPS?" the word "eps" is found at 11, and the slice from 11 to 14 gives "EPS".
    const written = question.slice(place, place + word.length)
    // For "PER" only, "per" and "Per" are passed over as the ordinary word. This comes before the
    // blanking, so such a word stays in rest.
    if (isInCapitals && written !== written.toUpperCase()) return []
    // Blanks keep the places of all that follows.
    rest = rest.replaceAll(word, ' '.repeat(word.length))
    // One telling word in the answer is enough for the whole row: "P/E" there settles a question
    // about 市盈率. The word has been blanked by now even if its figure is told, so a told "free cash
    // flow" doesn't leave "cash flow" to be reported. Each word is returned once at most, the
    // longest first and not in the order of the question: "EPS and dividend yield?" gives
    // "dividend yield" before "EPS" if neither is told. Two words of one row, such as "revenue"
    // and "sales", are both returned.
    return !telling || telling.some((one) => holdsWord(told, one)) ? [] : written
  })
}

/**
 * The table, the question and the answer all pass through here, so they are compared in one form.
 * Japanese words go the same way, and whatever happens to their characters happens on both sides.
 * A new text to compare with these words has to pass through it as well.
 */
function readable(text: string): string {
  // After this, "PER" and "per" can't be told apart. Whatever depends on capitals has to look at
  // the text before: the answer loses its "per" first, and the question is sliced again in its own
  // writing.
  return simplifiedText(text.toLowerCase())
}
