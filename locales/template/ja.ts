/**
 * Gives each script template its Japanese title and description, keyed by template id.
 * `viewTexts.ts` takes the default export in through its eager glob over `template`, so the object
 * must stay the default export. The ids are the same as in the Korean and Chinese files beside it,
 * and an id changed in one language alone would no longer match the others. The first four entries
 * describe lines drawn on the chart; those ending in `-strategy` state a buy rule and a sell rule.
 * RSI, CCI, Williams %R, BIAS and PSY sell on a fall through the overbought line, which a weak
 * market may not reach, hence their note about long holding.
 */
export default {
  'pine-click-anchored-vwap': {
    title: 'アンカーVWAP（クリック指定）',
    description:
      'ブレイクアウトや出来高を伴う安値など、選んだ足からの平均取得価格を示します。足を右クリックすると起点を変更できます。',
  },
  'pine-stochastic': {
    title: 'ストキャスティクス',
    description:
      'スローストキャスティクス（14,3,3。KDJとは異なります）。買われすぎ・売られすぎ圏での%Kと%Dの交差を示します。',
  },
  'pine-pivot-points': {
    title: 'クラシックピボット',
    description: '前営業日の高値・安値・終値からPP、S1〜S3、R1〜R3を計算します。ラインは終日変わりません。',
  },
  'pine-chandelier-exit': {
    title: 'ATRトレーリングストップ',
    description:
      '高値・安値（シャンデリア）または終値からATRの倍数だけ離れて追従するストップラインです。トレンドの転換を示します。',
  },
  'pine-ma-crossover-strategy': {
    title: '移動平均クロス',
    description: '短期EMAが長期EMAを上抜けたら買い、下抜けたら売ります。',
  },
  'pine-rsi-strategy': {
    title: 'RSI逆張り',
    description:
      'RSIが売られすぎラインを上抜けたら買い、買われすぎラインを下抜けたら売ります。弱い相場では長く保有し続けることがあります。',
  },
  'pine-stochastic-strategy': {
    title: 'ストキャスティクス・クロス',
    description: '%Kが%Dを上抜けたら買い、下抜けたら売ります。',
  },
  'pine-macd-strategy': {
    title: 'MACDシグナルクロス',
    description: 'MACDがシグナルを上抜けたら買い、下抜けたら売ります。',
  },
  'pine-supertrend-strategy': {
    title: 'SuperTrend',
    description: 'SuperTrendが上昇に転じたら買い、下降に転じたら売ります。',
  },
  'pine-kdj-strategy': {
    title: 'KDJクロス',
    description: 'KがDを上抜けたら買い、下抜けたら売ります。',
  },
  'pine-cci-strategy': {
    title: 'CCI逆張り',
    description:
      'CCIが売られすぎラインを上抜けたら買い、買われすぎラインを下抜けたら売ります。弱い相場では長く保有し続けることがあります。',
  },
  'pine-wr-strategy': {
    title: 'ウィリアムズ%R',
    description:
      'Williams %Rが売られすぎラインを上抜けたら買い、買われすぎラインを下抜けたら売ります。弱い相場では長く保有し続けることがあります。',
  },
  'pine-obv-strategy': {
    title: 'OBV',
    description: 'OBVが移動平均線を上抜けたら買い、下抜けたら売ります。',
  },
  'pine-roc-strategy': {
    title: 'ROC',
    description: 'ROCがゼロラインを上抜けたら買い、下抜けたら売ります。',
  },
  'pine-trix-strategy': {
    title: 'TRIX',
    description: 'TRIXがシグナルを上抜けたら買い、下抜けたら売ります。',
  },
  'pine-sar-strategy': {
    title: 'パラボリックSAR',
    description: '価格がSARを上抜けたら買い、下抜けたら売ります。',
  },
  'pine-bias-strategy': {
    title: '移動平均乖離率',
    description:
      'BIASが売られすぎラインを上抜けたら買い、買われすぎラインを下抜けたら売ります。弱い相場では長く保有し続けることがあります。',
  },
  'pine-psy-strategy': {
    title: 'サイコロジカルライン',
    description:
      'PSYが売られすぎラインを上抜けたら買い、買われすぎラインを下抜けたら売ります。弱い相場では長く保有し続けることがあります。',
  },
  'pine-emv-strategy': {
    title: 'EMV',
    description: 'EMVがゼロラインを上抜けたら買い、下抜けたら売ります。',
  },
}
