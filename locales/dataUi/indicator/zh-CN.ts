/**
 * Supplies the Simplified Chinese wording for chart indicators as one default-exported object of
 * plain strings. The outer key selects an indicator, and the record under it gives a display
 * title, a line on what is measured and a line on how to read the result. There are no functions,
 * placeholders or mutable steps, so a lookup yields the same text whatever period or multiplier is
 * in use. The Traditional Chinese table uses the same keys and the same three fields, so adding,
 * renaming or removing an entry has to be done in both to keep them aligned.
 */
export default {
  MA: {
    name: 'MA 移动平均线',
    brief: '多条不同周期的收盘价均值，代表各段时间的平均成本',
    usage: '短期线依次位于长期线上方为多头排列，相互缠绕表示盘整。',
  },
  EMA: {
    name: 'EMA 指数移动平均',
    brief: '越近的收盘价权重越大，比同周期均线转向更早',
    usage: '看斜率和长短线的顺序；盘整时交叉会反复出现。',
  },
  SMA: {
    name: 'SMA 简单移动平均',
    brief: '单一周期内收盘价的等权平均，滞后约半个周期',
    usage: '价格位于上行的均线之上，表示该周期内走势偏强。',
  },
  WMA: {
    name: 'WMA 加权移动平均',
    brief: '权重由旧到新等量递增的收盘价均值',
    usage: '比简单均线更贴近价格，斜率变化出现得更早。',
  },
  HMA: {
    name: 'HMA 赫尔移动均线',
    brief: '用两条加权均线之差抵消滞后，再做平滑',
    usage: '主要看拐头方向；急涨急跌后可能冲过价格。',
  },
  VWMA: {
    name: 'VWMA 成交量加权均线',
    brief: '成交越活跃的 K 线，其收盘价在均值中占比越大',
    usage: '高于同周期简单均线，说明成交集中在较高价位。',
  },
  SAR: {
    name: 'SAR 抛物线转向',
    brief: '跟随价格的止损点，每创新极值就加速靠近',
    usage: '点在价格下方为上升段，被触及后翻到另一侧。',
  },
  SUPERTREND: {
    name: 'Supertrend 超级趋势',
    brief: '距中间价若干倍 ATR、只顺势移动的跟踪线',
    usage: '收盘越过该线即换边；倍数越大，翻转越少。',
  },
  ICHIMOKU: {
    name: 'ICHIMOKU 一目均衡图',
    brief: '三个周期的高低点中值，其中两条前移构成云带',
    usage: '价格在云上偏强、云下偏弱，云中方向不明。',
  },
  ALLIGATOR: {
    name: 'Alligator 鳄鱼线',
    brief: '中间价的三条平滑均线，分别前移 8、5、3 根',
    usage: '三线缠绕为休整，按顺序张开为趋势展开。',
  },
  AROON: {
    name: 'Aroon 阿隆指标',
    brief: '最高价和最低价出现得有多近，0 至 100',
    usage: '上升线高于 70 且下降线低于 30，表示近期不断创新高。',
  },
  DMI: {
    name: 'DMI 动向指标',
    brief: '向上和向下的波动各占真实波幅多少',
    usage: '+DI 与 −DI 谁在上表示方向，ADX 上升表示趋势增强。',
  },
  MACD: {
    name: 'MACD 指数平滑异同',
    brief: '快慢两条指数均线的差距，及其与信号线之差',
    usage: 'DIF 上穿 DEA 为金叉；柱体缩短表示动能减弱。',
  },
  RSI: {
    name: 'RSI 相对强弱指数',
    brief: '平均涨幅在全部涨跌中的占比，0 至 100',
    usage: '高于 70 为超买，低于 30 为超卖；强趋势中可长期停留。',
  },
  KDJ: {
    name: 'KDJ 随机指标',
    brief: '收盘价在近期高低区间中的位置，J 线放大 K、D 之差',
    usage: '80 以上为超买，20 以下为超卖；J 可超出 0 至 100。',
  },
  SLOWKD: {
    name: 'SlowKD 慢速随机指标',
    brief: '对 KDJ 的 K 线再平滑一次，不含 J 线',
    usage: '交叉比 KDJ 更少也更晚，80 和 20 为两端区域。',
  },
  STOCHRSI: {
    name: 'StochRSI 随机RSI',
    brief: 'RSI 在其自身近期区间中的位置',
    usage: '比 RSI 更快触及 80 和 20，反映的是动能而非价格的极值。',
  },
  CCI: {
    name: 'CCI 商品通道指数',
    brief: '典型价格偏离均值多少个平均偏差',
    usage: '超出 ±100 表示价格已离开常态区间；数值没有上下限。',
  },
  WILLR: {
    name: 'WILLR 威廉指标',
    brief: '收盘价距近期最高价多远，0 至 −100',
    usage: '高于 −20 表示贴近区间顶部，低于 −80 表示贴近底部。',
  },
  ROC: {
    name: 'ROC 变动率',
    brief: '收盘价较 N 根之前涨跌了百分之几',
    usage: '零轴上方为上涨；向零轴回落表示速度放缓。',
  },
  MOM: {
    name: 'Momentum 动量',
    brief: '收盘价与 N 根之前的价差，以价格为单位',
    usage: '正负表示方向；数值随价位而变，不宜跨标的比较。',
  },
  BIAS: {
    name: 'BIAS 乖离率',
    brief: '收盘价偏离简单均线的百分比',
    usage: '与该标的以往的极值比较，可看出偏离是否异常。',
  },
  ULTOSC: {
    name: 'Ultimate Oscillator',
    brief: '三个周期的买压与真实波幅之比，按 4:2:1 加权',
    usage: '70 和 30 为两端区域，常与价格对照看背离。',
  },
  TRIX: {
    name: 'TRIX 三重平滑',
    brief: '收盘价三次平滑后的单根变动率',
    usage: '短期波动已被滤掉，穿越零轴表示中期方向改变。',
  },
  VWAP: {
    name: 'VWAP 成交量加权均价',
    brief: '开盘以来按成交量加权的典型价格',
    usage: '价格在其上方，表示当日买入者平均盈利；日线及以上从首根累计。',
  },
  OBV: {
    name: 'OBV 能量潮',
    brief: '收涨加上、收跌减去整根成交量的累计值',
    usage: '只看方向不看数值；价格创新高而它没有，即量价背离。',
  },
  MFI: {
    name: 'MFI 资金流量',
    brief: '上涨 K 线的成交额在涨跌总额中的占比',
    usage: '相当于计入成交量的 RSI，80 以上超买，20 以下超卖。',
  },
  CMF: {
    name: 'CMF 蔡金资金流',
    brief: '收盘在 K 线高低点间的位置，按成交量加权平均',
    usage: '持续为正表示放量时多收在高位；不计跳空。',
  },
  AD: {
    name: 'A/D 累积派发线',
    brief: '按收盘在 K 线中的位置分配成交量并累计',
    usage: '价格横盘而该线上行，表示收盘持续偏向高位。',
  },
  CHAIKIN: {
    name: 'Chaikin Oscillator',
    brief: '累积派发线的快慢指数均线之差',
    usage: '上穿零轴表示累积在加快，下穿表示派发在加快。',
  },
  BOLL: {
    name: 'BOLL 布林带',
    brief: '均线上下各若干倍标准差，随波动收放',
    usage: '收口表示波动降低；沿轨运行表示趋势强，不一定反转。',
  },
  KELTNER: {
    name: 'Keltner 肯特纳通道',
    brief: '指数均线上下各若干倍 ATR',
    usage: '宽度比布林带稳定，收在通道外表示走势超出平常波幅。',
  },
  ZIGZAG: {
    name: 'ZigZag 之字转向',
    brief: '连接反向幅度超过设定百分比的高低点',
    usage: '用于回看波段结构；最后一段会随新 K 线重画。',
  },
  DONCHIAN: {
    name: 'Donchian 唐奇安通道',
    brief: '最近 N 根的最高价、最低价及其中值',
    usage: '上轨抬高即创出 N 根新高，两轨走平为区间震荡。',
  },
  ENVELOPE: {
    name: 'Envelope 包络线',
    brief: '简单均线上下各固定百分比的两条线',
    usage: '宽度不随波动变化，触及即达到设定的乖离幅度。',
  },
  ATR: {
    name: 'ATR 真实波幅',
    brief: '每根 K 线含跳空在内的平均波动幅度',
    usage: '只表示波动大小，不表示方向；单位与价格相同。',
  },
  BBW: {
    name: 'BB Width 布林带宽度',
    brief: '布林带上下轨间距占中轨的百分比',
    usage: '处于长期低位即为收口，但不指示之后的方向。',
  },
  BBP: {
    name: 'BB %B 布林带百分比',
    brief: '收盘价在布林带中的位置，下轨为 0，上轨为 1',
    usage: '大于 1 或小于 0 表示收在带外，0.5 即中轨。',
  },
  ELDERFORCE: {
    name: 'Elder Force Index',
    brief: '涨跌额乘以成交量，再做指数平滑',
    usage: '正负表示哪方占优，尖峰表示价量同时放大。',
  },
  VEGAS: {
    name: 'Vegas 维加斯通道',
    brief: 'EMA 144/169 与 576/676 两条通道，加 EMA 12 过滤线',
    usage: '价格与过滤线同在通道一侧时方向较明确；长通道需要大量 K 线。',
  },
  ALMA: {
    name: 'ALMA Arnaud Legoux 均线',
    brief: '钟形权重的均线，峰值可移向最新 K 线',
    usage: '偏移越接近 1 越灵敏，越小越平滑。',
  },
  KAMA: {
    name: 'KAMA 自适应均线',
    brief: '单边行情中加快、来回震荡时放慢的均线',
    usage: '走平表示行情缺乏效率，开始倾斜表示方向形成。',
  },
  T3: {
    name: 'T3 Tillson 均线',
    brief: '六层指数均线的组合，平滑而滞后较小',
    usage: '看斜率变化；体积因子越大越灵敏，也越容易过冲。',
  },
  LINEARREG: {
    name: 'Linear Regression 线性回归通道',
    brief: '滚动拟合直线的末端，上下为残差的标准差',
    usage: '价格越出通道表示偏离的是趋势线，而不只是均值。',
  },
  STARC: {
    name: 'STARC Bands',
    brief: '简单均线上下各若干倍 ATR 的波动带',
    usage: '靠近上下轨表示短期走势已接近平常波幅的边缘。',
  },
  COPPOCK: {
    name: 'Coppock Curve 科波克曲线',
    brief: '两个周期变动率之和的加权平均',
    usage: '原为月线设计，在零轴下方拐头向上表示长期跌势放缓。',
  },
  CMO: {
    name: 'CMO 钱德动量振荡器',
    brief: '净涨跌占全部涨跌路程的百分比',
    usage: '超出 ±50 表示走势明显单边，接近 0 为来回震荡。',
  },
  DPO: {
    name: 'DPO 去趋势价格振荡器',
    brief: '收盘价减去半个周期前的均线，去掉趋势',
    usage: '峰与峰的间距可用来估计短周期的长度。',
  },
  MASSINDEX: {
    name: 'Mass Index 梅斯线',
    brief: '累计高低价幅度相对自身均值的扩张程度',
    usage: '周期为 25 时，升过 27 再跌破 26.5 称为反转鼓包，不含方向。',
  },
  VORTEX: {
    name: 'Vortex 涡旋指标',
    brief: '本根高低点与前一根相反端的距离，除以真实波幅',
    usage: 'VI+ 在上为上行占优，两线越分开趋势越强。',
  },
  KST: {
    name: 'KST 确然指标',
    brief: '四个周期的平滑变动率之和，周期越长权重越大',
    usage: '穿越信号线表示动能转向，零轴区分大方向。',
  },
  FISHER: {
    name: 'Fisher Transform Fisher 变换',
    brief: '将中间价在区间中的位置变换，使极端值更突出',
    usage: '触发线是它前一根的值，两线交叉即为拐点。',
  },
  CHOPPINESS: {
    name: 'Choppiness Index 震荡指数',
    brief: '各根波幅之和与整段区间之比，不含方向',
    usage: '高于 61.8 为震荡，低于 38.2 为趋势。',
  },
  SQUEEZE: {
    name: '波动挤压动量',
    brief: '布林带是否缩入肯特纳通道，并显示动量柱',
    usage: '零轴亮点表示挤压中，转灰即释放；柱体表示方向。',
  },
  CONNORSRSI: {
    name: 'Connors RSI',
    brief: '短期 RSI、连涨连跌 RSI 与涨跌幅排名的均值',
    usage: '变化很快，以 90 和 10 作为超买与超卖界线。',
  },
  TSI: {
    name: 'TSI 真实强弱指数',
    brief: '两次平滑后的涨跌额占其绝对值的百分比',
    usage: '零轴区分多空，穿越信号线表示动能变化。',
  },
  RVI: {
    name: 'RVI 相对活力指数',
    brief: 'K 线实体占振幅的比例，带涨跌方向',
    usage: '为正表示多数 K 线收高于开盘；与信号线交叉表示力度转变。',
  },
  AO: {
    name: 'AO 动量震荡器',
    brief: '中间价的 5 根与 34 根均线之差',
    usage: '零轴表示方向，柱色表示比前一根升高还是降低。',
  },
  KLINGER: {
    name: 'Klinger 成交量振荡器',
    brief: '按价格方向和振幅加权的成交量，其快慢均线之差',
    usage: '穿越信号线表示量能方向改变，也用于观察背离。',
  },
  NORMDIST: {
    name: 'Normal Distribution 正态分布',
    brief: '收盘价偏离均值多少个标准差，按正态分布衡量',
    usage: '正态假设下超出 ±2 约占 5%，实际行情中更常见。',
  },
  BULLBEAR: {
    name: 'Bull Bear Power 多空力道',
    brief: '最高价和最低价各距指数均线多远',
    usage: '两组柱同在零轴一侧，表示整根 K 线都在均线该侧。',
  },
  WADDAH: {
    name: '趋势爆发动量',
    brief: 'MACD 的单根变化，对照布林带宽度和 ATR 死区',
    usage: '柱体同时高于爆发线和死区，表示动能超出平常波动。',
  },
  QQE: {
    name: 'QQE 量化定性估计',
    brief: '平滑后的 RSI，配一条按其波动跟随的止损线',
    usage: 'RSI 线穿过跟随线表示动能换向，50 区分强弱。',
  },
  QQE_MOD: {
    name: 'QQE MOD 改良版',
    brief: '两组 QQE 以零为中心，用布林带相互确认',
    usage: '两组同向越过阈值时柱体着色，灰柱表示仅一组满足。',
  },
  SCHAFF: {
    name: 'Schaff Trend Cycle',
    brief: '对 MACD 连做两次随机指标运算，0 至 100',
    usage: '上穿 25 和下穿 75 标志循环转向，常长时间贴在两端。',
  },
  WAVETREND: {
    name: 'WaveTrend 波浪趋势',
    brief: '典型价格相对指数均线的偏离，标准化后再平滑',
    usage: '两线在超买线之上或超卖线之下交叉，表示极端动能减退。',
  },
  HURST: {
    name: 'Hurst Exponent 赫斯特指数',
    brief: '用重标极差估计涨跌的延续性',
    usage: '高于 0.5 倾向延续，低于 0.5 倾向回归；短窗口误差较大。',
  },
  MAC: {
    name: 'MA Channel 移动平均通道',
    brief: '简单均线及其上下固定百分比的平行线',
    usage: '中线表示方向，上下轨标出固定幅度的偏离。',
  },
  GMMA: {
    name: 'GMMA 顾比复合均线',
    brief: '短期与长期各六条指数均线',
    usage: '长期组发散表示趋势稳固，两组交织表示分歧。',
  },
  STDERRBANDS: {
    name: 'Standard Error Bands 标准误差带',
    brief: '回归线上下各若干倍标准误差',
    usage: '带越窄，价格越贴合直线趋势；变宽表示趋势松动。',
  },
  ACC: {
    name: 'Accelerator Oscillator 加速振荡器',
    brief: 'AO 与其自身均线之差，即动量的加速度',
    usage: '通常先于 AO 转向；过零表示由加速转为减速或相反。',
  },
  SMIERGODIC: {
    name: 'SMI Ergodic 遍历指标',
    brief: '周期较短的真实强弱指数及其信号线',
    usage: '交叉比 TSI 更频繁，零轴区分多空。',
  },
  BOP: {
    name: 'Balance of Power 力量平衡',
    brief: '实体占振幅比例的均值，−1 至 1',
    usage: '为正表示买方多能把价格从开盘推高到收盘；不含成交量。',
  },
  VOLOSC: {
    name: 'Volume Oscillator 成交量振荡器',
    brief: '成交量快慢均线相差的百分比',
    usage: '为正表示近期放量，为负表示缩量，与涨跌无关。',
  },
  NETVOL: {
    name: 'Net Volume 净成交量',
    brief: '阳线成交量记为正，阴线记为负',
    usage: '整根成交量归于一方，并非真实的主动买卖差。',
  },
  PVT: {
    name: 'PVT 价量趋势',
    brief: '涨跌幅乘以成交量的累计值',
    usage: '与 OBV 读法相同，但小幅涨跌的影响较小。',
  },
  HISTVOL: {
    name: 'Historical Volatility 历史波动率',
    brief: '对数收益率的标准差，按每年 252 根年化',
    usage: '数值越高波动越大；只有在日线上才是真正的年化值。',
  },
  CHAIKINVOL: {
    name: 'Chaikin Volatility 蔡金波动率',
    brief: '平均高低价幅度较 N 根之前的变动率',
    usage: '为正表示 K 线在变长，为负表示在变短；不计跳空。',
  },
  RELVOLIDX: {
    name: 'RVoI 相对波动率指数',
    brief: '波动中发生在上涨 K 线上的比例',
    usage: '高于 50 表示波动主要来自上涨，常用来印证其他指标。',
  },
  EOM: {
    name: 'Ease of Movement 简易波动',
    brief: '中间价的变动相对于所耗成交量的大小',
    usage: '正值越大，表示上涨所需的成交量越少。',
  },
  EMV: {
    name: 'EMV 简易波动（岫云轩）',
    brief: '以均量和平均振幅标准化的简易波动，带均线',
    usage: '零轴上方表示上涨较省力；数值可跨标的比较。',
  },
  ASI: {
    name: 'ASI 累积摆动指数',
    brief: '综合相邻两根开高低收得出摆动值并累计',
    usage: '与价格同时突破前高或前低，表示突破得到印证。',
  },
  CHOPZONE: {
    name: 'Chop Zone 震荡区域',
    brief: '指数均线相对近期区间的倾斜角度',
    usage: '接近 0 为震荡，绝对值越大趋势越陡。',
  },
  TRENDSTRENGTH: {
    name: 'Trend Strength 趋势强度',
    brief: '最近 N 根中阳线所占的百分比',
    usage: '高于 70 或低于 30 表示一边倒；不考虑涨跌大小。',
  },
  ADX: {
    name: 'ADX 平均方向指数',
    brief: '上下两个方向力量的差距，只表示趋势强度',
    usage: '高于 25 通常视为有趋势，下跌趋势中同样会上升。',
  },
  LINREGSLOPE: {
    name: 'Linear Regression Slope 回归斜率',
    brief: '拟合直线每根 K 线上升或下降的价格',
    usage: '正负表示方向，向零回落表示趋势趋缓。',
  },
  STDDEV: {
    name: 'Standard Deviation 标准差',
    brief: '收盘价围绕均值的离散程度，以价格为单位',
    usage: '单边行情和剧烈震荡都会使它上升。',
  },
  RAINBOW: {
    name: 'Rainbow EMA 彩虹均线',
    brief: '周期为基础周期整数倍的一组指数均线',
    usage: '色带展开表示趋势，价格深入色带的程度即回调深度。',
  },
  NADARAYA: {
    name: 'Nadaraya-Watson Envelope 核回归包络',
    brief: '用前后两侧 K 线做高斯平滑，外加 ATR 包络',
    usage: '历史曲线用到了之后的数据，近期数值会重画。',
  },
  MESA: {
    name: 'MESA Adaptive MA 自适应均线',
    brief: '按价格循环的相位变化调节速度的两条均线',
    usage: 'MAMA 在 FAMA 上方为上行，两线交叉较少。',
  },
  AVWAP: {
    name: 'Anchored VWAP 锚定VWAP',
    brief: '从近期最大成交量 K 线起算的加权均价',
    usage: '代表该事件之后入场者的平均成本；锚点会随新 K 线改变。',
  },
  OPENRANGE: {
    name: 'Opening Range 开盘区间',
    brief: '每次开盘后最初若干分钟的最高价和最低价',
    usage: '用于分钟周期，离开区间表示当日方向初步形成。',
  },
  GATOR: {
    name: 'Gator Oscillator 鳄鱼振荡器',
    brief: '鳄鱼线三线之间的两段间距，分画在零轴上下',
    usage: '两侧同时变长表示趋势展开，同时缩短表示休整。',
  },
  ADR: {
    name: 'ADR 日均波幅',
    brief: '每根 K 线高低价之差的均值，不计跳空',
    usage: '在日线上即日均波幅，可对照当天已走出的幅度。',
  },
  POCKETVOL: {
    name: 'Pocket Pivot Volume 口袋枢纽量',
    brief: '标出量能超过近期最大下跌量的上涨 K 线',
    usage: '颜色区分口袋枢纽、放量涨跌和地量，其余为普通成交。',
  },
  CVD: {
    name: 'CVD 累积量差',
    brief: '由收盘位置估算每根的买卖量差并累计',
    usage: '这是基于 K 线的估算，不是逐笔数据；与价格对照看背离。',
  },
  TPO: {
    name: 'TPO 市场概况',
    brief: '价格停留最久的价位及其价值区间',
    usage: 'VAH 与 VAL 之间是被接受的价格；统计的是时间而非成交量。',
  },
  RENKO_IND: {
    name: 'Renko 砖形图叠加',
    brief: '把最新砖块的价位画成阶梯线',
    usage: '走满一块砖才移动，反向需要两块，小幅波动被忽略。',
  },
  RS: {
    name: 'RS 相对强度',
    brief: '收盘价高出自身长期均线的百分比，不与指数比较',
    usage: '为正且高于信号线，表示相对自身历史在走强。',
  },
  CORR: {
    name: 'CORR 滚动相关系数',
    brief: '收益率与自身若干根之前收益率的相关性',
    usage: '为正表示涨跌倾向延续，为负表示倾向交替；不涉及其他标的。',
  },
  BETA: {
    name: 'VolRatio 相对波动比',
    brief: '自身短期波动与长期波动之比，不是对大盘的贝塔',
    usage: '大于 1 表示近期比平时更剧烈，小于 1 表示更平静。',
  },
  CHIPDIST: {
    name: '筹码分布 Chip Distribution',
    brief: '按成交量和衰减估算持仓成本的分布',
    usage: '价格高于平均成本时估算多数持仓盈利；并非真实持仓数据。',
  },
  AUTOFIB: {
    name: 'Auto Fib 自动斐波那契',
    brief: '最近 N 根高低点之间的斐波那契比例位',
    usage: '0% 在较早出现的极值一端，高低点更新后各线随之移动。',
  },
  VPVR: {
    name: 'VPVR 可见范围成交量分布',
    brief: '最近 N 根中成交最密集的价位及 70% 价值区间',
    usage: 'POC 是成交最多的价位；统计窗口固定，不随缩放改变。',
  },
  UTBOT: {
    name: 'UT Bot ATR 跟踪止损',
    brief: '与收盘价保持若干倍 ATR 距离的跟踪线',
    usage: '收盘穿过该线即换向；敏感度数值越小，换向越频繁。',
  },
  DIVERGENCE: {
    name: 'Divergence 通用背离',
    brief: '标出价格创新高或新低而 RSI 未跟随之处',
    usage: '标记要等右侧 K 线确认后才出现，实际比图上位置更晚。',
  },
  MKTBREADTH: {
    name: 'Market Breadth 市场宽度（单标的近似）',
    brief: '把宽度公式用于本标的的涨跌 K 线，不统计全市场',
    usage: '模式可选涨跌累计、其快慢均线差或 TRIN，只反映该标的。',
  },
  SMI: {
    name: 'SMI 随机动量指数',
    brief: '收盘价相对区间中点的位置，经两次平滑',
    usage: '零轴即区间中点，超出 ±40 通常视为极端。',
  },
  PMO: {
    name: 'PMO 价格动量振荡器',
    brief: '单根涨跌幅经两次平滑后放大十倍',
    usage: '读法类似 MACD，但以百分比计，可跨标的比较。',
  },
  WOODIES_CCI: {
    name: 'Woodies CCI',
    brief: '一慢一快两条 CCI',
    usage: '慢线持续在零轴一侧表示趋势，快线先反映短期变化。',
  },
  VOLSTOP: {
    name: 'Volatility Stop 波动率止损',
    brief: '距本段最佳收盘价若干倍 ATR 的跟踪线',
    usage: '只顺势移动，收盘越过后翻到另一侧。',
  },
  TWAP: {
    name: 'TWAP 时间加权均价',
    brief: '每根 K 线权重相同的平均价格，不看成交量',
    usage: '与 VWAP 的差距显示成交偏向高价还是低价。',
  },
  ULCER: {
    name: 'Ulcer Index 溃疡指数',
    brief: '距近期最高收盘价回撤幅度的均方根',
    usage: '只衡量下跌，回撤越深越久数值越高。',
  },
  RCI: {
    name: 'RCI 等级相关指数',
    brief: '价格排名与时间顺序的一致程度，−100 至 100',
    usage: '超出 ±80 表示几乎逐根上涨或下跌，与幅度无关。',
  },
  NVI_PVI: {
    name: 'NVI/PVI 负量正量指数',
    brief: '分别只累计缩量和放量 K 线的涨跌幅',
    usage: '两线都从 1000 起算，分歧显示涨跌发生在清淡还是活跃时。',
  },
  RELVOL_TIME: {
    name: 'RelVol@Time 时段相对成交量',
    brief: '成交量与此前各日同一时刻均量之比',
    usage: '1 为正常水平，已排除开盘和收盘本就放量的影响。',
  },
  PSY: {
    name: 'PSY 心理线',
    brief: '最近 N 根中收盘上涨的比例',
    usage: '高于 75 为情绪偏热，低于 25 为偏冷；不计涨跌大小。',
  },
  ZSCORE: {
    name: 'Z-Score 标准分',
    brief: '收盘价距均值多少个标准差',
    usage: '±2 相当于默认布林带的上下轨，可跨标的比较。',
  },
  BBI: {
    name: 'BBI 多空指标',
    brief: '四条不同周期均线的平均值',
    usage: '用一条线综合长短周期，收在其上为多方占优。',
  },
  HEIKIN_ASHI: {
    name: 'HA 平均K线',
    brief: '用平均价重绘 K 线，滤去单根的反复',
    usage: '连续同色表示趋势延续；所示价格并非实际成交价。',
  },
  HALFTREND: {
    name: '半趋势通道',
    brief: '跟随近期高低点的阶梯线，带 ATR 通道',
    usage: '突破近期最高价或最低价时变色，走平表示趋势暂停。',
  },
  RANGEFILTER: {
    name: '自适应范围过滤',
    brief: '收盘价走出平均波动范围后才移动的线',
    usage: '走平表示波动仍属噪声，连续抬升或下移表示趋势。',
  },
  DMA: {
    name: 'DMA 平行线差',
    brief: '短期与长期简单均线之差及其均线',
    usage: 'DMA 上穿 AMA 表示差距转为向上，零轴即两条均线相交。',
  },
  CR: {
    name: 'CR 中间意愿',
    brief: '以前一根典型价格为基准，上冲与下探力度之比',
    usage: '100 为多空均衡，越高表示向上的力度越大。',
  },
  ARBR: {
    name: 'ARBR 人气意愿',
    brief: '分别以开盘价和前收盘价为基准的多空力度比',
    usage: '100 为均衡；BR 包含跳空，与 AR 的差距反映隔夜情绪。',
  },
  VR: {
    name: 'VR 成交量比率',
    brief: '上涨 K 线与下跌 K 线的成交量之比',
    usage: '100 为均衡，低于 70 为低迷，高于 250 为过热。',
  },
  AROON_OSC: {
    name: 'Aroon OSC 阿隆振荡',
    brief: '阿隆上升线减下降线，−100 至 100',
    usage: '为正表示最高价比最低价出现得更近。',
  },
  SROC: {
    name: 'SROC 平滑变动率',
    brief: '指数均线而非收盘价的变动率',
    usage: '比 ROC 平稳，穿越零轴更少也更晚。',
  },
  NINE_TURN: {
    name: '神奇九转',
    brief: '连续高于或低于 4 根前收盘价的 K 线计数',
    usage: '数到 9 表示单边走势已持续较久，中断则重新计数。',
  },
  WEIS_WAVE: {
    name: 'Weis 波',
    brief: '在每个价格波段内累计成交量',
    usage: '比较相邻波段的量；最后一段在转向确认前可能改变。',
  },
  EFFORT_RESULT: {
    name: '量价努力',
    brief: '对照相对成交量与 K 线振幅，为每根分类',
    usage: '放量窄幅表示遇到承接或抛压，放量宽幅表示推进顺畅。',
  },
  VOL: {
    name: '成交量',
    brief: '每根 K 线内成交的数量，按涨跌着色',
    usage: '与均量线比较，可看出一段走势有多少人参与。',
  },
  DEMA: {
    name: 'DEMA 双重指数均线',
    brief: '两倍 EMA 减去其再平滑值，抵消部分滞后',
    usage: '转向早于 EMA，震荡时反复也更多。',
  },
  TEMA: {
    name: 'TEMA 三重指数均线',
    brief: '组合三层 EMA，进一步抵消滞后',
    usage: '紧贴价格，急变之后可能过冲。',
  },
  PPO: {
    name: 'PPO 百分比价格振荡器',
    brief: '以慢线的百分比表示的 MACD',
    usage: '读法与 MACD 相同，但可跨价位比较。',
  },
  MCGINLEY: {
    name: 'McGinley 动态均线',
    brief: '按价格偏离程度自动调速的均线',
    usage: '跟随下跌比跟随上涨更快。',
  },
  CHANDELIER: {
    name: '吊灯止损',
    brief: '距近期最高价和最低价若干倍 ATR 的两条线',
    usage: '收盘越过表示回撤已超出平常波动。',
  },
  SMMA: {
    name: 'SMMA 平滑移动平均',
    brief: '每根只吸收 1/N 新价格的均线',
    usage: '速度约等于两倍周期的 EMA，适合观察大方向。',
  },
  LSMA: {
    name: 'LSMA 最小二乘均线',
    brief: '最近 N 根收盘价拟合直线的末端',
    usage: '匀速趋势中几乎没有滞后，转折处会过冲。',
  },
  HAMMING: {
    name: '汉明加权均线',
    brief: '窗口中部权重最大的均线',
    usage: '非常平滑，滞后约半个周期。',
  },
  CHANDEKROLL: {
    name: 'Chande Kroll 止损',
    brief: 'ATR 止损位在一段时间内的极值',
    usage: '价格高于两线为上行，低于两线为下行。',
  },
  WEEKHIGHLOW: {
    name: '52 周高低点',
    brief: '最近 252 根的最高价和最低价',
    usage: '只有在日线上才约等于一年。',
  },
  STOCH: {
    name: 'Stochastic 随机振荡器',
    brief: '收盘价在近期区间中的位置，用简单均线平滑',
    usage: '高于 80 贴近区间顶部，低于 20 贴近底部。',
  },
  MACDV: {
    name: 'MACD-V 波动标准化 MACD',
    brief: '以 ATR 的百分比表示的 MACD',
    usage: '数值可跨标的和时期比较，超出 ±150 通常视为极端。',
  },
  FRACTAL: {
    name: '分形',
    brief: '高于或低于两侧相邻 K 线的转折点',
    usage: '要等右侧 K 线走完才出现。',
  },
  PIVOT: {
    name: '枢轴点',
    brief: '由前一根高低收推算的中轴及三档支撑与阻力',
    usage: '价格在中轴上方偏强，各档随每根 K 线更新。',
  },
}
