/**
 * Supplies the Traditional Chinese wording for the same indicator keys as the Simplified table,
 * again as a default-exported object of fixed strings. A key leads to a title, a description of
 * the measurement and a reading hint, so code that handles one table can handle the other without
 * a special case. The text is localized and not merely converted character by character: trading
 * and statistics terms follow Taiwanese usage. A change of meaning in one table therefore has to
 * be reworded in the other, while thresholds and parameter values are carried over unchanged.
 */
export default {
  MA: {
    name: 'MA 移動平均線',
    brief: '多條不同週期的收盤價平均值，代表各段時間的平均成本',
    usage: '短期線依次位於長期線上方為多頭排列，相互纏繞表示盤整。',
  },
  EMA: {
    name: 'EMA 指數移動平均',
    brief: '越近的收盤價權重越大，比同週期均線轉向更早',
    usage: '看斜率和長短線的順序；盤整時交叉會反覆出現。',
  },
  SMA: {
    name: 'SMA 簡單移動平均',
    brief: '單一週期內收盤價的等權平均，落後約半個週期',
    usage: '價格位於上行的均線之上，表示該週期內走勢偏強。',
  },
  WMA: {
    name: 'WMA 加權移動平均',
    brief: '權重由舊到新等量遞增的收盤價平均值',
    usage: '比簡單均線更貼近價格，斜率變化出現得更早。',
  },
  HMA: {
    name: 'HMA 赫爾移動均線',
    brief: '用兩條加權均線之差抵消落後，再做平滑',
    usage: '主要看轉頭方向；急漲急跌後可能衝過價格。',
  },
  VWMA: {
    name: 'VWMA 成交量加權均線',
    brief: '成交越活躍的 K 棒，其收盤價在平均值中佔比越大',
    usage: '高於同週期簡單均線，說明成交集中在較高價位。',
  },
  SAR: {
    name: 'SAR 拋物線轉向',
    brief: '跟隨價格的停損點，每創新極值就加速靠近',
    usage: '點在價格下方為上升段，被觸及後翻到另一側。',
  },
  SUPERTREND: {
    name: 'Supertrend 超級趨勢',
    brief: '距中間價若干倍 ATR、只順勢移動的追蹤線',
    usage: '收盤越過該線即換邊；倍數越大，翻轉越少。',
  },
  ICHIMOKU: {
    name: 'ICHIMOKU 一目均衡表',
    brief: '三個週期的高低點中值，其中兩條前移構成雲帶',
    usage: '價格在雲上偏強、雲下偏弱，雲中方向不明。',
  },
  ALLIGATOR: {
    name: 'Alligator 鱷魚線',
    brief: '中間價的三條平滑均線，分別前移 8、5、3 根',
    usage: '三線纏繞為休整，按順序張開為趨勢展開。',
  },
  AROON: {
    name: 'Aroon 阿隆指標',
    brief: '最高價和最低價出現得有多近，0 至 100',
    usage: '上升線高於 70 且下降線低於 30，表示近期不斷創新高。',
  },
  DMI: {
    name: 'DMI 動向指標',
    brief: '向上和向下的波動各佔真實波幅多少',
    usage: '+DI 與 −DI 誰在上表示方向，ADX 上升表示趨勢增強。',
  },
  MACD: {
    name: 'MACD 指數平滑異同',
    brief: '快慢兩條指數均線的差距，及其與訊號線之差',
    usage: 'DIF 上穿 DEA 為黃金交叉；柱體縮短表示動能減弱。',
  },
  RSI: {
    name: 'RSI 相對強弱指數',
    brief: '平均漲幅在全部漲跌中的佔比，0 至 100',
    usage: '高於 70 為超買，低於 30 為超賣；強趨勢中可長期停留。',
  },
  KDJ: {
    name: 'KDJ 隨機指標',
    brief: '收盤價在近期高低區間中的位置，J 線放大 K、D 之差',
    usage: '80 以上為超買，20 以下為超賣；J 可超出 0 至 100。',
  },
  SLOWKD: {
    name: 'SlowKD 慢速隨機指標',
    brief: '對 KDJ 的 K 線再平滑一次，不含 J 線',
    usage: '交叉比 KDJ 更少也更晚，80 和 20 為兩端區域。',
  },
  STOCHRSI: {
    name: 'StochRSI 隨機RSI',
    brief: 'RSI 在其自身近期區間中的位置',
    usage: '比 RSI 更快觸及 80 和 20，反映的是動能而非價格的極值。',
  },
  CCI: {
    name: 'CCI 商品通道指數',
    brief: '典型價格偏離平均值多少個平均偏差',
    usage: '超出 ±100 表示價格已離開常態區間；數值沒有上下限。',
  },
  WILLR: {
    name: 'WILLR 威廉指標',
    brief: '收盤價距近期最高價多遠，0 至 −100',
    usage: '高於 −20 表示貼近區間頂部，低於 −80 表示貼近底部。',
  },
  ROC: {
    name: 'ROC 變動率',
    brief: '收盤價較 N 根之前漲跌了百分之幾',
    usage: '零軸上方為上漲；向零軸回落表示速度放緩。',
  },
  MOM: {
    name: 'Momentum 動能',
    brief: '收盤價與 N 根之前的價差，以價格為單位',
    usage: '正負表示方向；數值隨價位而變，不宜跨標的比較。',
  },
  BIAS: {
    name: 'BIAS 乖離率',
    brief: '收盤價偏離簡單均線的百分比',
    usage: '與該標的以往的極值比較，可看出偏離是否異常。',
  },
  ULTOSC: {
    name: 'Ultimate Oscillator',
    brief: '三個週期的買壓與真實波幅之比，按 4:2:1 加權',
    usage: '70 和 30 為兩端區域，常與價格對照看背離。',
  },
  TRIX: {
    name: 'TRIX 三重平滑',
    brief: '收盤價三次平滑後的單根變動率',
    usage: '短期波動已被濾掉，穿越零軸表示中期方向改變。',
  },
  VWAP: {
    name: 'VWAP 成交量加權均價',
    brief: '開盤以來按成交量加權的典型價格',
    usage: '價格在其上方，表示當日買進者平均獲利；日線及以上從首根累計。',
  },
  OBV: {
    name: 'OBV 能量潮',
    brief: '收漲加上、收跌減去整根成交量的累計值',
    usage: '只看方向不看數值；價格創新高而它沒有，即量價背離。',
  },
  MFI: {
    name: 'MFI 資金流量',
    brief: '上漲 K 棒的成交金額在漲跌總額中的佔比',
    usage: '相當於計入成交量的 RSI，80 以上超買，20 以下超賣。',
  },
  CMF: {
    name: 'CMF 蔡金資金流',
    brief: '收盤在 K 棒高低點間的位置，按成交量加權平均',
    usage: '持續為正表示放量時多收在高檔；不計跳空。',
  },
  AD: {
    name: 'A/D 累積派發線',
    brief: '按收盤在 K 棒中的位置分配成交量並累計',
    usage: '價格盤整而該線上行，表示收盤持續偏向高檔。',
  },
  CHAIKIN: {
    name: 'Chaikin Oscillator',
    brief: '累積派發線的快慢指數均線之差',
    usage: '上穿零軸表示累積在加快，下穿表示派發在加快。',
  },
  BOLL: {
    name: 'BOLL 布林通道',
    brief: '均線上下各若干倍標準差，隨波動收放',
    usage: '收口表示波動降低；沿軌運行表示趨勢強，不一定反轉。',
  },
  KELTNER: {
    name: 'Keltner 肯特納通道',
    brief: '指數均線上下各若干倍 ATR',
    usage: '寬度比布林通道穩定，收在通道外表示走勢超出平常波幅。',
  },
  ZIGZAG: {
    name: 'ZigZag 之字轉向',
    brief: '連接反向幅度超過設定百分比的高低點',
    usage: '用於回看波段結構；最後一段會隨新 K 棒重畫。',
  },
  DONCHIAN: {
    name: 'Donchian 唐奇安通道',
    brief: '最近 N 根的最高價、最低價及其中值',
    usage: '上軌抬高即創出 N 根新高，兩軌走平為區間震盪。',
  },
  ENVELOPE: {
    name: 'Envelope 包絡線',
    brief: '簡單均線上下各固定百分比的兩條線',
    usage: '寬度不隨波動變化，觸及即達到設定的乖離幅度。',
  },
  ATR: {
    name: 'ATR 真實波幅',
    brief: '每根 K 棒含跳空在內的平均波動幅度',
    usage: '只表示波動大小，不表示方向；單位與價格相同。',
  },
  BBW: {
    name: 'BB Width 布林通道寬度',
    brief: '布林通道上下軌間距佔中軌的百分比',
    usage: '處於長期低檔即為收口，但不指示之後的方向。',
  },
  BBP: {
    name: 'BB %B 布林通道百分比',
    brief: '收盤價在布林通道中的位置，下軌為 0，上軌為 1',
    usage: '大於 1 或小於 0 表示收在帶外，0.5 即中軌。',
  },
  ELDERFORCE: {
    name: 'Elder Force Index',
    brief: '漲跌額乘以成交量，再做指數平滑',
    usage: '正負表示哪方佔優，尖峰表示價量同時放大。',
  },
  VEGAS: {
    name: 'Vegas 維加斯通道',
    brief: 'EMA 144/169 與 576/676 兩條通道，加 EMA 12 過濾線',
    usage: '價格與過濾線同在通道一側時方向較明確；長通道需要大量 K 棒。',
  },
  ALMA: {
    name: 'ALMA Arnaud Legoux 均線',
    brief: '鐘形權重的均線，峰值可移向最新 K 棒',
    usage: '偏移越接近 1 越靈敏，越小越平滑。',
  },
  KAMA: {
    name: 'KAMA 自適應均線',
    brief: '單邊行情中加快、來回震盪時放慢的均線',
    usage: '走平表示行情缺乏效率，開始傾斜表示方向形成。',
  },
  T3: {
    name: 'T3 Tillson 均線',
    brief: '六層指數均線的組合，平滑而落後較小',
    usage: '看斜率變化；體積因子越大越靈敏，也越容易過衝。',
  },
  LINEARREG: {
    name: 'Linear Regression 線性迴歸通道',
    brief: '滾動擬合直線的末端，上下為殘差的標準差',
    usage: '價格越出通道表示偏離的是趨勢線，而不只是平均值。',
  },
  STARC: {
    name: 'STARC Bands',
    brief: '簡單均線上下各若干倍 ATR 的波動帶',
    usage: '靠近上下軌表示短期走勢已接近平常波幅的邊緣。',
  },
  COPPOCK: {
    name: 'Coppock Curve 科波克曲線',
    brief: '兩個週期變動率之和的加權平均',
    usage: '原為月線設計，在零軸下方轉頭向上表示長期跌勢放緩。',
  },
  CMO: {
    name: 'CMO 錢德動能震盪器',
    brief: '淨漲跌佔全部漲跌路程的百分比',
    usage: '超出 ±50 表示走勢明顯單邊，接近 0 為來回震盪。',
  },
  DPO: {
    name: 'DPO 去趨勢價格震盪器',
    brief: '收盤價減去半個週期前的均線，去掉趨勢',
    usage: '峰與峰的間距可用來估計短週期的長度。',
  },
  MASSINDEX: {
    name: 'Mass Index 梅斯線',
    brief: '累計高低價幅度相對自身平均值的擴張程度',
    usage: '週期為 25 時，升過 27 再跌破 26.5 稱為反轉鼓包，不含方向。',
  },
  VORTEX: {
    name: 'Vortex 渦旋指標',
    brief: '本根高低點與前一根相反端的距離，除以真實波幅',
    usage: 'VI+ 在上為上行佔優，兩線越分開趨勢越強。',
  },
  KST: {
    name: 'KST 確然指標',
    brief: '四個週期的平滑變動率之和，週期越長權重越大',
    usage: '穿越訊號線表示動能轉向，零軸區分大方向。',
  },
  FISHER: {
    name: 'Fisher Transform Fisher 變換',
    brief: '將中間價在區間中的位置變換，使極端值更突出',
    usage: '觸發線是它前一根的值，兩線交叉即為轉折點。',
  },
  CHOPPINESS: {
    name: 'Choppiness Index 震盪指數',
    brief: '各根波幅之和與整段區間之比，不含方向',
    usage: '高於 61.8 為震盪，低於 38.2 為趨勢。',
  },
  SQUEEZE: {
    name: '波動擠壓動能',
    brief: '布林通道是否縮入肯特納通道，並顯示動能柱',
    usage: '零軸亮點表示擠壓中，轉灰即釋放；柱體表示方向。',
  },
  CONNORSRSI: {
    name: 'Connors RSI',
    brief: '短期 RSI、連漲連跌 RSI 與漲跌幅排名的平均值',
    usage: '變化很快，以 90 和 10 作為超買與超賣界線。',
  },
  TSI: {
    name: 'TSI 真實強弱指數',
    brief: '兩次平滑後的漲跌額佔其絕對值的百分比',
    usage: '零軸區分多空，穿越訊號線表示動能變化。',
  },
  RVI: {
    name: 'RVI 相對活力指數',
    brief: 'K 棒實體佔振幅的比例，帶漲跌方向',
    usage: '為正表示多數 K 棒收高於開盤；與訊號線交叉表示力道轉變。',
  },
  AO: {
    name: 'AO 動能震盪器',
    brief: '中間價的 5 根與 34 根均線之差',
    usage: '零軸表示方向，柱色表示比前一根升高還是降低。',
  },
  KLINGER: {
    name: 'Klinger 成交量震盪器',
    brief: '按價格方向和振幅加權的成交量，其快慢均線之差',
    usage: '穿越訊號線表示量能方向改變，也用於觀察背離。',
  },
  NORMDIST: {
    name: 'Normal Distribution 常態分布',
    brief: '收盤價偏離平均值多少個標準差，按常態分布衡量',
    usage: '常態假設下超出 ±2 約佔 5%，實際行情中更常見。',
  },
  BULLBEAR: {
    name: 'Bull Bear Power 多空力道',
    brief: '最高價和最低價各距指數均線多遠',
    usage: '兩組柱同在零軸一側，表示整根 K 棒都在均線該側。',
  },
  WADDAH: {
    name: '趨勢爆發動能',
    brief: 'MACD 的單根變化，對照布林通道寬度和 ATR 死區',
    usage: '柱體同時高於爆發線和死區，表示動能超出平常波動。',
  },
  QQE: {
    name: 'QQE 量化定性估計',
    brief: '平滑後的 RSI，配一條按其波動跟隨的停損線',
    usage: 'RSI 線穿過跟隨線表示動能換向，50 區分強弱。',
  },
  QQE_MOD: {
    name: 'QQE MOD 改良版',
    brief: '兩組 QQE 以零為中心，用布林通道相互確認',
    usage: '兩組同向越過門檻時柱體著色，灰柱表示僅一組滿足。',
  },
  SCHAFF: {
    name: 'Schaff Trend Cycle',
    brief: '對 MACD 連做兩次隨機指標運算，0 至 100',
    usage: '上穿 25 和下穿 75 標誌循環轉向，常長時間貼在兩端。',
  },
  WAVETREND: {
    name: 'WaveTrend 波浪趨勢',
    brief: '典型價格相對指數均線的偏離，標準化後再平滑',
    usage: '兩線在超買線之上或超賣線之下交叉，表示極端動能減退。',
  },
  HURST: {
    name: 'Hurst Exponent 赫斯特指數',
    brief: '用重標極差估計漲跌的延續性',
    usage: '高於 0.5 傾向延續，低於 0.5 傾向回歸；短區間誤差較大。',
  },
  MAC: {
    name: 'MA Channel 移動平均通道',
    brief: '簡單均線及其上下固定百分比的平行線',
    usage: '中線表示方向，上下軌標出固定幅度的偏離。',
  },
  GMMA: {
    name: 'GMMA 顧比複合均線',
    brief: '短期與長期各六條指數均線',
    usage: '長期組發散表示趨勢穩固，兩組交織表示分歧。',
  },
  STDERRBANDS: {
    name: 'Standard Error Bands 標準誤差帶',
    brief: '迴歸線上下各若干倍標準誤差',
    usage: '帶越窄，價格越貼合直線趨勢；變寬表示趨勢鬆動。',
  },
  ACC: {
    name: 'Accelerator Oscillator 加速震盪器',
    brief: 'AO 與其自身均線之差，即動能的加速度',
    usage: '通常先於 AO 轉向；過零表示由加速轉為減速或相反。',
  },
  SMIERGODIC: {
    name: 'SMI Ergodic 遍歷指標',
    brief: '週期較短的真實強弱指數及其訊號線',
    usage: '交叉比 TSI 更頻繁，零軸區分多空。',
  },
  BOP: {
    name: 'Balance of Power 力量平衡',
    brief: '實體佔振幅比例的平均值，−1 至 1',
    usage: '為正表示買方多能把價格從開盤推高到收盤；不含成交量。',
  },
  VOLOSC: {
    name: 'Volume Oscillator 成交量震盪器',
    brief: '成交量快慢均線相差的百分比',
    usage: '為正表示近期放量，為負表示縮量，與漲跌無關。',
  },
  NETVOL: {
    name: 'Net Volume 淨成交量',
    brief: '紅K成交量記為正，黑K記為負',
    usage: '整根成交量歸於一方，並非真實的主動買賣差。',
  },
  PVT: {
    name: 'PVT 價量趨勢',
    brief: '漲跌幅乘以成交量的累計值',
    usage: '與 OBV 讀法相同，但小幅漲跌的影響較小。',
  },
  HISTVOL: {
    name: 'Historical Volatility 歷史波動率',
    brief: '對數報酬率的標準差，按每年 252 根年化',
    usage: '數值越高波動越大；只有在日線上才是真正的年化值。',
  },
  CHAIKINVOL: {
    name: 'Chaikin Volatility 蔡金波動率',
    brief: '平均高低價幅度較 N 根之前的變動率',
    usage: '為正表示 K 棒在變長，為負表示在變短；不計跳空。',
  },
  RELVOLIDX: {
    name: 'RVoI 相對波動率指數',
    brief: '波動中發生在上漲 K 棒上的比例',
    usage: '高於 50 表示波動主要來自上漲，常用來印證其他指標。',
  },
  EOM: {
    name: 'Ease of Movement 簡易波動',
    brief: '中間價的變動相對於所耗成交量的大小',
    usage: '正值越大，表示上漲所需的成交量越少。',
  },
  EMV: {
    name: 'EMV 簡易波動（岫雲軒）',
    brief: '以均量和平均振幅標準化的簡易波動，帶均線',
    usage: '零軸上方表示上漲較省力；數值可跨標的比較。',
  },
  ASI: {
    name: 'ASI 累積擺動指數',
    brief: '綜合相鄰兩根開高低收得出擺動值並累計',
    usage: '與價格同時突破前高或前低，表示突破得到印證。',
  },
  CHOPZONE: {
    name: 'Chop Zone 震盪區域',
    brief: '指數均線相對近期區間的傾斜角度',
    usage: '接近 0 為震盪，絕對值越大趨勢越陡。',
  },
  TRENDSTRENGTH: {
    name: 'Trend Strength 趨勢強度',
    brief: '最近 N 根中紅K所佔的百分比',
    usage: '高於 70 或低於 30 表示一邊倒；不考慮漲跌大小。',
  },
  ADX: {
    name: 'ADX 平均方向指數',
    brief: '上下兩個方向力量的差距，只表示趨勢強度',
    usage: '高於 25 通常視為有趨勢，下跌趨勢中同樣會上升。',
  },
  LINREGSLOPE: {
    name: 'Linear Regression Slope 迴歸斜率',
    brief: '擬合直線每根 K 棒上升或下降的價格',
    usage: '正負表示方向，向零回落表示趨勢趨緩。',
  },
  STDDEV: {
    name: 'Standard Deviation 標準差',
    brief: '收盤價圍繞平均值的離散程度，以價格為單位',
    usage: '單邊行情和劇烈震盪都會使它上升。',
  },
  RAINBOW: {
    name: 'Rainbow EMA 彩虹均線',
    brief: '週期為基礎週期整數倍的一組指數均線',
    usage: '色帶展開表示趨勢，價格深入色帶的程度即回檔深度。',
  },
  NADARAYA: {
    name: 'Nadaraya-Watson Envelope 核迴歸包絡',
    brief: '用前後兩側 K 棒做高斯平滑，外加 ATR 包絡',
    usage: '歷史曲線用到了之後的資料，近期數值會重畫。',
  },
  MESA: {
    name: 'MESA Adaptive MA 自適應均線',
    brief: '按價格循環的相位變化調節速度的兩條均線',
    usage: 'MAMA 在 FAMA 上方為上行，兩線交叉較少。',
  },
  AVWAP: {
    name: 'Anchored VWAP 錨定VWAP',
    brief: '從近期最大成交量 K 棒起算的加權均價',
    usage: '代表該事件之後進場者的平均成本；錨點會隨新 K 棒改變。',
  },
  OPENRANGE: {
    name: 'Opening Range 開盤區間',
    brief: '每次開盤後最初若干分鐘的最高價和最低價',
    usage: '用於分鐘週期，離開區間表示當日方向初步形成。',
  },
  GATOR: {
    name: 'Gator Oscillator 鱷魚震盪器',
    brief: '鱷魚線三線之間的兩段間距，分畫在零軸上下',
    usage: '兩側同時變長表示趨勢展開，同時縮短表示休整。',
  },
  ADR: {
    name: 'ADR 日均波幅',
    brief: '每根 K 棒高低價之差的平均值，不計跳空',
    usage: '在日線上即日均波幅，可對照當天已走出的幅度。',
  },
  POCKETVOL: {
    name: 'Pocket Pivot Volume 口袋樞紐量',
    brief: '標出量能超過近期最大下跌量的上漲 K 棒',
    usage: '顏色區分口袋樞紐、放量漲跌和地量，其餘為普通成交。',
  },
  CVD: {
    name: 'CVD 累積量差',
    brief: '由收盤位置估算每根的買賣量差並累計',
    usage: '這是基於 K 棒的估算，不是成交明細；與價格對照看背離。',
  },
  TPO: {
    name: 'TPO 市場概況',
    brief: '價格停留最久的價位及其價值區間',
    usage: 'VAH 與 VAL 之間是被接受的價格；統計的是時間而非成交量。',
  },
  RENKO_IND: {
    name: 'Renko 磚形圖疊加',
    brief: '把最新磚塊的價位畫成階梯線',
    usage: '走滿一塊磚才移動，反向需要兩塊，小幅波動被忽略。',
  },
  RS: {
    name: 'RS 相對強度',
    brief: '收盤價高出自身長期均線的百分比，不與指數比較',
    usage: '為正且高於訊號線，表示相對自身歷史在走強。',
  },
  CORR: {
    name: 'CORR 滾動相關係數',
    brief: '報酬率與自身若干根之前報酬率的相關性',
    usage: '為正表示漲跌傾向延續，為負表示傾向交替；不涉及其他標的。',
  },
  BETA: {
    name: 'VolRatio 相對波動比',
    brief: '自身短期波動與長期波動之比，不是對大盤的 Beta 值',
    usage: '大於 1 表示近期比平時更劇烈，小於 1 表示更平靜。',
  },
  CHIPDIST: {
    name: '籌碼分布 Chip Distribution',
    brief: '按成交量和衰減估算持股成本的分布',
    usage: '價格高於平均成本時估算多數持股獲利；並非真實持股資料。',
  },
  AUTOFIB: {
    name: 'Auto Fib 自動費波那契',
    brief: '最近 N 根高低點之間的費波那契比例位',
    usage: '0% 在較早出現的極值一端，高低點更新後各線隨之移動。',
  },
  VPVR: {
    name: 'VPVR 可見範圍成交量分布',
    brief: '最近 N 根中成交最密集的價位及 70% 價值區間',
    usage: 'POC 是成交最多的價位；統計區間固定，不隨縮放改變。',
  },
  UTBOT: {
    name: 'UT Bot ATR 移動停損',
    brief: '與收盤價保持若干倍 ATR 距離的追蹤線',
    usage: '收盤穿過該線即換向；敏感度數值越小，換向越頻繁。',
  },
  DIVERGENCE: {
    name: 'Divergence 通用背離',
    brief: '標出價格創新高或新低而 RSI 未跟隨之處',
    usage: '標記要等右側 K 棒確認後才出現，實際比圖上位置更晚。',
  },
  MKTBREADTH: {
    name: 'Market Breadth 市場寬度（單標的近似）',
    brief: '把寬度公式用於本標的的漲跌 K 棒，不統計全市場',
    usage: '模式可選漲跌累計、其快慢均線差或 TRIN，只反映該標的。',
  },
  SMI: {
    name: 'SMI 隨機動能指數',
    brief: '收盤價相對區間中點的位置，經兩次平滑',
    usage: '零軸即區間中點，超出 ±40 通常視為極端。',
  },
  PMO: {
    name: 'PMO 價格動能震盪器',
    brief: '單根漲跌幅經兩次平滑後放大十倍',
    usage: '讀法類似 MACD，但以百分比計，可跨標的比較。',
  },
  WOODIES_CCI: {
    name: 'Woodies CCI',
    brief: '一慢一快兩條 CCI',
    usage: '慢線持續在零軸一側表示趨勢，快線先反映短期變化。',
  },
  VOLSTOP: {
    name: 'Volatility Stop 波動率停損',
    brief: '距本段最佳收盤價若干倍 ATR 的追蹤線',
    usage: '只順勢移動，收盤越過後翻到另一側。',
  },
  TWAP: {
    name: 'TWAP 時間加權均價',
    brief: '每根 K 棒權重相同的平均價格，不看成交量',
    usage: '與 VWAP 的差距顯示成交偏向高價還是低價。',
  },
  ULCER: {
    name: 'Ulcer Index 潰瘍指數',
    brief: '距近期最高收盤價回撤幅度的均方根',
    usage: '只衡量下跌，回撤越深越久數值越高。',
  },
  RCI: {
    name: 'RCI 等級相關指數',
    brief: '價格排名與時間順序的一致程度，−100 至 100',
    usage: '超出 ±80 表示幾乎逐根上漲或下跌，與幅度無關。',
  },
  NVI_PVI: {
    name: 'NVI/PVI 負量正量指數',
    brief: '分別只累計縮量和放量 K 棒的漲跌幅',
    usage: '兩線都從 1000 起算，分歧顯示漲跌發生在清淡還是活躍時。',
  },
  RELVOL_TIME: {
    name: 'RelVol@Time 時段相對成交量',
    brief: '成交量與此前各日同一時刻均量之比',
    usage: '1 為正常水準，已排除開盤和收盤本就放量的影響。',
  },
  PSY: {
    name: 'PSY 心理線',
    brief: '最近 N 根中收盤上漲的比例',
    usage: '高於 75 為情緒偏熱，低於 25 為偏冷；不計漲跌大小。',
  },
  ZSCORE: {
    name: 'Z-Score 標準分數',
    brief: '收盤價距平均值多少個標準差',
    usage: '±2 相當於預設布林通道的上下軌，可跨標的比較。',
  },
  BBI: {
    name: 'BBI 多空指標',
    brief: '四條不同週期均線的平均值',
    usage: '用一條線綜合長短週期，收在其上為多方佔優。',
  },
  HEIKIN_ASHI: {
    name: 'HA 平均K線',
    brief: '用平均價重繪 K 棒，濾去單根的反覆',
    usage: '連續同色表示趨勢延續；所示價格並非實際成交價。',
  },
  HALFTREND: {
    name: '半趨勢通道',
    brief: '跟隨近期高低點的階梯線，帶 ATR 通道',
    usage: '突破近期最高價或最低價時變色，走平表示趨勢暫停。',
  },
  RANGEFILTER: {
    name: '自適應範圍過濾',
    brief: '收盤價走出平均波動範圍後才移動的線',
    usage: '走平表示波動仍屬雜訊，連續抬升或下移表示趨勢。',
  },
  DMA: {
    name: 'DMA 平行線差',
    brief: '短期與長期簡單均線之差及其均線',
    usage: 'DMA 上穿 AMA 表示差距轉為向上，零軸即兩條均線相交。',
  },
  CR: {
    name: 'CR 中間意願',
    brief: '以前一根典型價格為基準，上衝與下探力道之比',
    usage: '100 為多空均衡，越高表示向上的力道越大。',
  },
  ARBR: {
    name: 'ARBR 人氣意願',
    brief: '分別以開盤價和前收盤價為基準的多空力道比',
    usage: '100 為均衡；BR 包含跳空，與 AR 的差距反映隔夜情緒。',
  },
  VR: {
    name: 'VR 成交量比率',
    brief: '上漲 K 棒與下跌 K 棒的成交量之比',
    usage: '100 為均衡，低於 70 為低迷，高於 250 為過熱。',
  },
  AROON_OSC: {
    name: 'Aroon OSC 阿隆震盪',
    brief: '阿隆上升線減下降線，−100 至 100',
    usage: '為正表示最高價比最低價出現得更近。',
  },
  SROC: {
    name: 'SROC 平滑變動率',
    brief: '指數均線而非收盤價的變動率',
    usage: '比 ROC 平穩，穿越零軸更少也更晚。',
  },
  NINE_TURN: {
    name: '神奇九轉',
    brief: '連續高於或低於 4 根前收盤價的 K 棒計數',
    usage: '數到 9 表示單邊走勢已持續較久，中斷則重新計數。',
  },
  WEIS_WAVE: {
    name: 'Weis 波',
    brief: '在每個價格波段內累計成交量',
    usage: '比較相鄰波段的量；最後一段在轉向確認前可能改變。',
  },
  EFFORT_RESULT: {
    name: '量價努力',
    brief: '對照相對成交量與 K 棒振幅，為每根分類',
    usage: '放量窄幅表示遇到承接或賣壓，放量寬幅表示推進順暢。',
  },
  VOL: {
    name: '成交量',
    brief: '每根 K 棒內成交的數量，按漲跌著色',
    usage: '與均量線比較，可看出一段走勢有多少人參與。',
  },
  DEMA: {
    name: 'DEMA 雙重指數均線',
    brief: '兩倍 EMA 減去其再平滑值，抵消部分落後',
    usage: '轉向早於 EMA，震盪時反覆也更多。',
  },
  TEMA: {
    name: 'TEMA 三重指數均線',
    brief: '組合三層 EMA，進一步抵消落後',
    usage: '緊貼價格，急變之後可能過衝。',
  },
  PPO: {
    name: 'PPO 百分比價格震盪器',
    brief: '以慢線的百分比表示的 MACD',
    usage: '讀法與 MACD 相同，但可跨價位比較。',
  },
  MCGINLEY: {
    name: 'McGinley 動態均線',
    brief: '按價格偏離程度自動調速的均線',
    usage: '跟隨下跌比跟隨上漲更快。',
  },
  CHANDELIER: {
    name: '吊燈停損',
    brief: '距近期最高價和最低價若干倍 ATR 的兩條線',
    usage: '收盤越過表示回撤已超出平常波動。',
  },
  SMMA: {
    name: 'SMMA 平滑移動平均',
    brief: '每根只吸收 1/N 新價格的均線',
    usage: '速度約等於兩倍週期的 EMA，適合觀察大方向。',
  },
  LSMA: {
    name: 'LSMA 最小平方均線',
    brief: '最近 N 根收盤價擬合直線的末端',
    usage: '勻速趨勢中幾乎沒有落後，轉折處會過衝。',
  },
  HAMMING: {
    name: '漢明加權均線',
    brief: '區間中部權重最大的均線',
    usage: '非常平滑，落後約半個週期。',
  },
  CHANDEKROLL: {
    name: 'Chande Kroll 停損',
    brief: 'ATR 停損位在一段時間內的極值',
    usage: '價格高於兩線為上行，低於兩線為下行。',
  },
  WEEKHIGHLOW: {
    name: '52 週高低點',
    brief: '最近 252 根的最高價和最低價',
    usage: '只有在日線上才約等於一年。',
  },
  STOCH: {
    name: 'Stochastic 隨機震盪器',
    brief: '收盤價在近期區間中的位置，用簡單均線平滑',
    usage: '高於 80 貼近區間頂部，低於 20 貼近底部。',
  },
  MACDV: {
    name: 'MACD-V 波動標準化 MACD',
    brief: '以 ATR 的百分比表示的 MACD',
    usage: '數值可跨標的和時期比較，超出 ±150 通常視為極端。',
  },
  FRACTAL: {
    name: '分形',
    brief: '高於或低於兩側相鄰 K 棒的轉折點',
    usage: '要等右側 K 棒走完才出現。',
  },
  PIVOT: {
    name: '樞軸點',
    brief: '由前一根高低收推算的中軸及三檔支撐與壓力',
    usage: '價格在中軸上方偏強，各檔隨每根 K 棒更新。',
  },
}
