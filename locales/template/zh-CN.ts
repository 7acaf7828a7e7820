/**
 * Gives each script template its Simplified Chinese title and description, loaded through the
 * eager `template` glob of `viewTexts.ts`. Every title here starts with the marker 【Pine】, which
 * the Japanese, Korean and Traditional Chinese titles do not carry, so titles cannot be matched
 * across languages and the id has to serve for that. The wording follows mainland usage: the MACD
 * entry speaks of DIF and DEA where the Japanese and Korean texts speak of MACD and its signal.
 * The stochastic indicator is expressly set apart from KDJ, which has a strategy entry of its own.
 * The five oversold and overbought strategies also say that the exit needs a fall through the
 * overbought line, so a position can stay open for long in a weak market.
 */
export default {
  'pine-click-anchored-vwap': {
    title: '【Pine】Anchored VWAP 点锚版',
    description: '右键图表当前K线即可重设锚点的 AVWAP 版本，适合把启动阳线、突破点、放量低点直接视为机构成本中枢。',
  },
  'pine-stochastic': {
    title: '【Pine】Stochastic 随机振荡器',
    description: '西方 Slow Stochastic 随机指标（14,3,3，不是中国式 KDJ），通过 %K/%D 交叉判断超买超卖转折',
  },
  'pine-pivot-points': {
    title: '【Pine】经典 Pivot 支撑阻力',
    description:
      '经典枢轴点（Pivot Point）：用前一交易日最高/最低/收盘价计算 PP 与 S1-S3 / R1-R3，日内全天不变，日内交易常用',
  },
  'pine-chandelier-exit': {
    title: '【Pine】ATR 跟踪止损',
    description:
      '基于 ATR 的跟踪止损线，支持吊灯模式（基于高低点）和波动止损模式（基于收盘价），趋势反转时给出离场信号。',
  },
  'pine-ma-crossover-strategy': {
    title: '【Pine】均线交叉策略',
    description: 'EMA 快线上穿慢线买入，快线下穿慢线卖出，最基础的均线金叉死叉策略',
  },
  'pine-rsi-strategy': {
    title: '【Pine】RSI 超买超卖策略',
    description:
      'RSI 上穿超卖线买入，下穿超买线卖出，基础 RSI 超买超卖策略；需 RSI 下穿超买线才出场，弱势市场可能长期持仓',
  },
  'pine-stochastic-strategy': {
    title: '【Pine】Stochastic 随机振荡器策略',
    description: 'Stochastic %K 上穿 %D 买入，%K 下穿 %D 卖出，基础随机振荡器策略',
  },
  'pine-macd-strategy': {
    title: '【Pine】MACD 信号交叉策略',
    description: 'MACD DIF 上穿 DEA 买入，DIF 下穿 DEA 卖出，最基础的 MACD 金叉死叉策略',
  },
  'pine-supertrend-strategy': {
    title: '【Pine】SuperTrend 趋势策略',
    description: 'SuperTrend 翻多买入，翻空卖出，基础趋势翻转策略',
  },
  'pine-kdj-strategy': {
    title: '【Pine】KDJ 金叉死叉策略',
    description: 'KDJ K 线上穿 D 线买入，K 线下穿 D 线卖出，基础 KDJ 金叉死叉策略',
  },
  'pine-cci-strategy': {
    title: '【Pine】CCI 超买超卖策略',
    description:
      'CCI 上穿超卖线买入，下穿超买线卖出，基础 CCI 超买超卖策略；需 CCI 下穿超买线才出场，弱势市场可能长期持仓',
  },
  'pine-wr-strategy': {
    title: '【Pine】WR 威廉指标策略',
    description:
      'Williams %R 上穿超卖线买入，下穿超买线卖出，基础 WR 超买超卖策略；需 WR 下穿超买线才出场，弱势市场可能长期持仓',
  },
  'pine-obv-strategy': {
    title: '【Pine】OBV 能量潮策略',
    description: 'OBV 上穿信号均线买入，下穿信号均线卖出，基础量能趋势策略',
  },
  'pine-roc-strategy': {
    title: '【Pine】ROC 变动率策略',
    description: 'ROC 上穿零轴买入，下穿零轴卖出，基础动量策略',
  },
  'pine-trix-strategy': {
    title: '【Pine】TRIX 三重指数策略',
    description: 'TRIX 上穿信号线买入，下穿信号线卖出，基础 TRIX 金叉死叉策略',
  },
  'pine-sar-strategy': {
    title: '【Pine】SAR 抛物线策略',
    description: '价格上穿 SAR 买入，下穿 SAR 卖出，基础抛物线转向策略',
  },
  'pine-bias-strategy': {
    title: '【Pine】BIAS 乖离率策略',
    description: 'BIAS 上穿超卖线买入，下穿超买线卖出，基础乖离率策略；需 BIAS 下穿超买线才出场，弱势市场可能长期持仓',
  },
  'pine-psy-strategy': {
    title: '【Pine】PSY 心理线策略',
    description: 'PSY 上穿超卖线买入，下穿超买线卖出，基础心理线策略；需 PSY 下穿超买线才出场，弱势市场可能长期持仓',
  },
  'pine-emv-strategy': {
    title: '【Pine】EMV 简易波动策略',
    description: 'EMV 上穿零轴买入，下穿零轴卖出，基础量价动量策略',
  },
}
