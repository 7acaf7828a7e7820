/**
 * Gives each script template its Traditional Chinese title and description, loaded through the
 * eager `template` glob of `viewTexts.ts`. The texts are more than a change of characters from
 * `zh-CN.ts`: they use Taiwanese market terms, such as 買進 for buying, 當沖 for day trading and 停損
 * for a stop, and their titles carry no 【Pine】 marker. A text copied over from the Simplified file
 * therefore needs rewording as well as conversion. The ids must stay equal to those of the other
 * languages. A change to a described rule, such as the pivots being worked out from the previous
 * trading day's high, low and close, has to be made in each language.
 */
export default {
  'pine-click-anchored-vwap': {
    title: 'Anchored VWAP 點錨版',
    description: '在圖表的 K 棒上按右鍵即可重設錨點的 AVWAP，適合把起漲紅K、突破點、爆量低點視為法人成本中樞。',
  },
  'pine-stochastic': {
    title: 'Stochastic 隨機震盪',
    description: 'Slow Stochastic 隨機指標（14,3,3，不是 KDJ），以 %K/%D 交叉判斷超買超賣轉折',
  },
  'pine-pivot-points': {
    title: '經典 Pivot 支撐壓力',
    description: '經典樞軸點（Pivot Point）：以前一交易日最高/最低/收盤價計算 PP 與 S1-S3 / R1-R3，全天不變，當沖常用',
  },
  'pine-chandelier-exit': {
    title: 'ATR 移動停損',
    description:
      '以 ATR 計算的移動停損線，支援吊燈模式（依高低點）與波動停損模式（依收盤價），趨勢反轉時給出出場訊號。',
  },
  'pine-ma-crossover-strategy': {
    title: '均線交叉',
    description: 'EMA 快線上穿慢線買進，下穿慢線賣出，最基礎的均線交叉策略',
  },
  'pine-rsi-strategy': {
    title: 'RSI 超買超賣',
    description:
      'RSI 上穿超賣線買進，下穿超買線賣出，基礎 RSI 超買超賣策略；需 RSI 下穿超買線才出場，弱勢市場可能長期持股',
  },
  'pine-stochastic-strategy': {
    title: 'Stochastic 交叉',
    description: 'Stochastic %K 上穿 %D 買進，下穿 %D 賣出，基礎隨機震盪策略',
  },
  'pine-macd-strategy': {
    title: 'MACD 訊號交叉',
    description: 'MACD DIF 上穿 DEA 買進，下穿 DEA 賣出，最基礎的 MACD 交叉策略',
  },
  'pine-supertrend-strategy': {
    title: 'SuperTrend 趨勢',
    description: 'SuperTrend 翻多買進，翻空賣出，基礎趨勢翻轉策略',
  },
  'pine-kdj-strategy': {
    title: 'KDJ 交叉',
    description: 'KDJ K 線上穿 D 線買進，下穿 D 線賣出，基礎 KDJ 交叉策略',
  },
  'pine-cci-strategy': {
    title: 'CCI 超買超賣',
    description:
      'CCI 上穿超賣線買進，下穿超買線賣出，基礎 CCI 超買超賣策略；需 CCI 下穿超買線才出場，弱勢市場可能長期持股',
  },
  'pine-wr-strategy': {
    title: 'WR 威廉指標',
    description:
      'Williams %R 上穿超賣線買進，下穿超買線賣出，基礎 WR 超買超賣策略；需 WR 下穿超買線才出場，弱勢市場可能長期持股',
  },
  'pine-obv-strategy': {
    title: 'OBV 能量潮',
    description: 'OBV 上穿訊號均線買進，下穿訊號均線賣出，基礎量能趨勢策略',
  },
  'pine-roc-strategy': {
    title: 'ROC 變動率',
    description: 'ROC 上穿零軸買進，下穿零軸賣出，基礎動能策略',
  },
  'pine-trix-strategy': {
    title: 'TRIX 三重指數',
    description: 'TRIX 上穿訊號線買進，下穿訊號線賣出，基礎 TRIX 交叉策略',
  },
  'pine-sar-strategy': {
    title: 'SAR 拋物線',
    description: '價格上穿 SAR 買進，下穿 SAR 賣出，基礎拋物線轉向策略',
  },
  'pine-bias-strategy': {
    title: 'BIAS 乖離率',
    description: 'BIAS 上穿超賣線買進，下穿超買線賣出，基礎乖離率策略；需 BIAS 下穿超買線才出場，弱勢市場可能長期持股',
  },
  'pine-psy-strategy': {
    title: 'PSY 心理線',
    description: 'PSY 上穿超賣線買進，下穿超買線賣出，基礎心理線策略；需 PSY 下穿超買線才出場，弱勢市場可能長期持股',
  },
  'pine-emv-strategy': {
    title: 'EMV 簡易波動',
    description: 'EMV 上穿零軸買進，下穿零軸賣出，基礎量價動能策略',
  },
}
